import { normalizeId } from '@/lib/ids/normalize-id';
import { isRecord } from '@/lib/values/guards';
import { kindsThat } from './kinds';
import { OUTLET_SCOPED_ID_TYPES, queueRecordId } from './outbox-row';
import { OUTBOX_STORE_KEY } from './payload-keys';
import { parseQueuePayload, type QueuePayload } from './queue-payload';
import { isSyncUuid } from './sync-ids';

/** What the owner rules read of a queued row. */
export interface OwnedRow {
  entity_type: string;
  entity_id: string;
  /** JSON text, or the object itself. */
  payload: unknown;
  created_by_user_id?: string | null;
}

type FieldPath = readonly [key: string] | readonly [part: 'data' | 'transaction', key: string];

const STORE_FIELDS: readonly FieldPath[] = [
  ['store_id'],
  ['storeId'],
  ['tenant_id'],
  ['data', 'store_id'],
  ['data', 'storeId'],
  ['data', 'tenant_id'],
  ['transaction', 'store_id'],
  ['transaction', 'tenant_id'],
];

const USER_FIELDS: readonly FieldPath[] = [
  ['cashier_id'],
  ['agent_user_id'],
  ['user_id'],
  ['recorded_by'],
  ['created_by_user_id'],
  ['data', 'cashier_id'],
  ['data', 'agent_user_id'],
  ['data', 'user_id'],
  ['transaction', 'cashier_id'],
  ['transaction', 'user_id'],
];

/** Parts of a product, whose own fields may name another outlet than the one that the change was made for. */
export const OUTBOX_STORE_KEY_TYPES = kindsThat(({ id }) => id === 'product');

function readField(payload: QueuePayload | null, [first, second]: FieldPath): unknown {
  const value = payload?.[first];
  if (second === undefined) return value;
  return isRecord(value) ? value[second] : undefined;
}

function firstId(payload: QueuePayload | null, fields: readonly FieldPath[]): string | null {
  for (const field of fields) {
    const id = normalizeId(readField(payload, field));
    if (id) return id;
  }
  return null;
}

/** The outlet that a queued change belongs to, as far as the row itself tells. */
export function queuedRowOwnerStoreId(row: OwnedRow): string | null {
  const payload = parseQueuePayload(row.payload);
  const notedStoreId = normalizeId(payload?.[OUTBOX_STORE_KEY]);
  if (notedStoreId && OUTBOX_STORE_KEY_TYPES.includes(row.entity_type)) {
    const isTierOfAnOutlet = row.entity_type === 'product_price_tiers' && normalizeId(payload?.store_id);
    if (!isTierOfAnOutlet) return notedStoreId;
  }
  return firstId(payload, STORE_FIELDS) ?? storeIdInEntityId(row) ?? notedStoreId;
}

function storeIdInEntityId(row: OwnedRow): string | null {
  const prefix = row.entity_id.slice(0, Math.max(0, row.entity_id.indexOf(':')));
  const isScoped = queueRecordId(row.entity_type, row.entity_id) !== row.entity_id;
  return isScoped || isSyncUuid(prefix) ? normalizeId(prefix) : null;
}

/** The user who made a queued change. */
export function queuedRowOwnerUserId(row: OwnedRow): string | null {
  return firstId(parseQueuePayload(row.payload), USER_FIELDS) ?? normalizeId(row.created_by_user_id);
}

/**
 * `queuedRowOwnerStoreId` as an SQL expression over `sync_queue`, written from the same lists. Indexes stand on it, so
 * that a till with a long queue of other outlets' changes finds its own at once.
 */
export const QUEUE_OWNER_STORE_SQL = (() => {
  const list = (values: readonly string[]) => values.map((value) => `'${value}'`).join(', ');
  const field = (path: FieldPath) => `nullif(trim(json_extract(payload, '$.${path.join('.')}')), '')`;
  const noted = field([OUTBOX_STORE_KEY]);
  const tierStore = `CASE WHEN entity_type = 'product_price_tiers' THEN ${field(['store_id'])} END`;
  const notedForPart = `CASE WHEN entity_type IN (${list(OUTBOX_STORE_KEY_TYPES)}) THEN ${noted} END`;
  const inPayload = [tierStore, notedForPart, ...STORE_FIELDS.map(field)].join(', ');
  const colon = "instr(entity_id, ':')";
  const isScoped = `entity_type IN (${list(OUTLET_SCOPED_ID_TYPES)}) AND ${colon} BETWEEN 2 AND length(entity_id) - 1`;
  return `lower(coalesce(CASE WHEN json_valid(payload) THEN coalesce(${inPayload}) END,
    CASE WHEN ${colon} = 37 OR (${isScoped}) THEN nullif(trim(substr(entity_id, 1, ${colon} - 1)), '') END,
    CASE WHEN json_valid(payload) THEN ${noted} END))`;
})();
