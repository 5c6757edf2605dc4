import { findOwnRow } from '../auth/access';
import { floorOf } from '../books/stock/stock';
import { notYours } from '../data/row-checks';
import type { Json, Row } from '../data/rows';
import { keyOf } from '../data/tables';
import { defuse, type Input } from '../http/input';
import { type Books, type Operation, Refused } from './operation';

const UUID = /^[0-9a-f]{8}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{12}$/i;

/** Placeholder ids of a device mean nothing here; it gives the record a real one and sends it again. */
export function requireRealId(id: unknown): void {
  if (typeof id !== 'string' || !UUID.test(id)) {
    throw new Refused('INVALID_LOCAL_ID', `"${String(id)}" is no id that the server can keep.`, { retriable: true });
  }
}

/** A row that the operation's outlet may see. Other merchants' rows are as good as missing. */
export const rowOf = (table: string, id: unknown, { outlet }: Operation, { store }: Books): Row | undefined =>
  findOwnRow(store, outlet, table, id);

/** An id may name a row that hasn't arrived yet, but none of somebody else's. */
export function refuseForeignRow(table: string, id: unknown, operation: Operation, books: Books): void {
  if (books.store.get(table, String(id)) && !rowOf(table, id, operation, books)) throw notYours();
}

/** A place of this outlet or a warehouse of its merchant. Devices have ids of their own for a floor they don't know. */
export function stockPlaceOf(id: unknown, { outlet }: Operation, { store }: Books): string | undefined {
  const place = store.get('inventory_locations', String(id));
  if (!place) return floorOf(store, outlet.id);
  const isShared = place.location_type === 'warehouse' && place.merchant_id === outlet.merchant_id;
  if (place.store_id !== outlet.id && !isShared) throw notYours();
  return String(place.id);
}

/** The record that this one hangs on is still on some device. */
export function waitFor(type: string, id: unknown): Refused {
  return new Refused(undefined, 'The record that this belongs to has not arrived yet.', {
    retriable: true,
    released_by: 'parent_record',
    parent_entity_type: type,
    parent_entity_id: String(id),
  });
}

/** The stored row, refused when another device changed or deleted it since this one last saw it. */
export function currentRow(
  { table, key }: { table: string; key: string },
  operation: Operation,
  books: Books,
): Row | undefined {
  const { store } = books;
  if (!store.get(table, key)) return undefined;
  const row = rowOf(table, key, operation, books);
  if (!row) throw notYours();
  if (row.deleted_at && operation.kind !== 'create' && !('deleted_at' in operation.payload)) {
    throw new Refused('DELETED_ON_SERVER', 'This record was deleted.', { server_row: row });
  }
  const known = Number(operation.payload.version);
  if (Number.isFinite(known) && known > 0 && store.changedByOthers(table, key, known, operation.deviceId)) {
    const message = 'Another device changed this record.';
    throw new Refused('VERSION_CONFLICT', message, {
      conflicts: [
        {
          id: operation.id,
          entity_id: key,
          server: wholeRow(row, operation),
          client: { ...operation.payload },
          message,
        },
      ],
    });
  }
  return row;
}

/** With its empty columns too: a device takes over only a copy that says something of all that it knows. */
const wholeRow = (row: Row, { payload }: Operation): Row => ({
  ...Object.fromEntries(Object.keys(columnsOf(payload)).map((column) => [column, null])),
  ...row,
});

/** Marks of a device, and a version that the server sets itself. */
const NOT_COLUMNS = [
  'version',
  'synced',
  'upload_intent',
  'tenant_id',
  'changed_fields',
  'conflict_hint',
  'conflict_resolution',
  'merged_from_conflict',
  'review_decision',
];

/** The payload as columns, without what only makes sense on a device or on the way. */
export function columnsOf(payload: Input, leaveOut: readonly string[] = []): Row {
  const kept = Object.entries(payload).filter(([key]) => !NOT_COLUMNS.includes(key) && !leaveOut.includes(key));
  return Object.fromEntries(kept.map(([key, value]) => [key, JSON_COLUMNS.includes(key) ? unpacked(value) : value]));
}

/** A device that sends a row as its database has it sends these as text. */
const JSON_COLUMNS = ['metadata', 'source', 'cheque_details', 'tax_breakdown'];

function unpacked(value: Json | undefined): Json | undefined {
  if (typeof value !== 'string' || !value.startsWith('{')) return value;
  try {
    const parsed: Json = JSON.parse(value);
    defuse(parsed);
    return parsed;
  } catch {
    return value;
  }
}

/** Stores the payload over the row it names; a delete leaves the row with its time of deletion. */
export function putPayload(
  table: string,
  operation: Operation,
  books: Books,
  columns: Row = columnsOf(operation.payload),
): Row {
  const key = keyOf(table, columns);
  currentRow({ table, key }, operation, books);
  if (operation.kind !== 'delete') return books.write.put(table, columns);
  const deletedAt = columns.deleted_at ?? operation.queuedAt;
  return books.write.put(table, { ...columns, deleted_at: deletedAt });
}
