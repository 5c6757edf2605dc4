import { type ReadDb, type SqlParams, withLocalDb } from '@/db';
import { MAX_PUSH_ATTEMPTS } from '@/db/outbox-sql';
import {
  HELD_FOR_OUTLET_SQL,
  isPushFirstRow,
  PUSH_FIRST_RANK_SQL,
  QUARANTINE_EXEMPT_SQL,
  SENDABLE_ROW_SQL,
} from '@/db/push-selection';
import { sqliteInPlaceholders } from '@/db/sql-helpers';
import { normalizeId } from '@/lib/ids/normalize-id';
import type { OutboxEntry, OutboxStatus } from '@/lib/sync/outbox/outbox-row';
import { STORE_MISMATCH_REFUSED_BY_KEY } from '@/lib/sync/outbox/payload-keys';
import { QUEUE_OWNER_STORE_SQL, queuedRowOwnerStoreId } from '@/lib/sync/outbox/row-owner';
import { compareText } from '@/lib/text/compare-text';
import { WAITS_AFTER_OWN_REFUSAL_SQL, WAITS_AT_GATE_B_SQL, WAITS_FOR_PARENT_SQL } from './holds/holds';
import { currentSyncStoreId, resolveQueueStoreId } from './owner';

export interface PendingOptions {
  /** The outlet whose rows may be sent; without one nothing may. */
  storeId?: string | null;
  /** When there are more rows than places, money goes before the catalogue. */
  moneyFirst?: boolean;
  /** Rows already handled in this cycle. */
  excludeIds?: ReadonlySet<string>;
  /** Only what the server takes while it keeps this device's changes in quarantine. */
  quarantineExemptOnly?: boolean;
}

const PAGE_SIZE = 50;

const READY_SQL = `SELECT * FROM sync_queue
  WHERE ${SENDABLE_ROW_SQL} AND NOT ${WAITS_FOR_PARENT_SQL} AND NOT ${WAITS_AT_GATE_B_SQL}`;

/** The rows that the next push sends, oldest first. */
export async function getPending(limit = PAGE_SIZE, options?: PendingOptions): Promise<OutboxEntry[]> {
  const storeId = normalizeId(options?.storeId);
  if (options && !storeId) return [];
  const rows = await withLocalDb(async (db) => {
    const only = options && askedFor(options);
    const withNext = limit + 1;
    const ready = storeId
      ? await readyRowsOfOutlet(db, storeId, withNext, options)
      : await db.getAllAsync<OutboxEntry>(`${READY_SQL} ORDER BY created_at, id LIMIT ?`, [withNext]);
    const held = { retryOwnRefusals: true, only, limit: withNext };
    const released = await heldRowsForSyncStore(db, ['pending', 'failed'], held);
    const sendable = released.filter((row) => !storeId || queuedRowOwnerStoreId(row) === storeId);
    return firstInLine([...ready, ...sendable], limit, options?.moneyFirst);
  });
  console.log(
    '[syncService] getPending: Found',
    rows.length,
    'items',
    rows.map(({ id, entity_type, sync_status, retry_count }) => ({ id, entity_type, sync_status, retry_count })),
  );
  return rows;
}

function firstInLine(rows: OutboxEntry[], limit: number, moneyFirst = false): OutboxEntry[] {
  const inOrder = rows.sort(byQueueOrder);
  const moments = momentsOfMoney(inOrder);
  const isFirst = (row: OutboxEntry) => moneyFirst && moments.has(row.created_at);
  const line = [...inOrder.filter(isFirst), ...inOrder.filter((row) => !isFirst(row))];
  // What was written in one moment goes together: random ids would part it, and a charge could arrive before its sale.
  let end = limit;
  while (end > 0 && line[end]?.created_at === line[end - 1]?.created_at) end -= 1;
  return line.slice(0, end || limit).sort(byQueueOrder);
}

const momentsOfMoney = (rows: readonly OutboxEntry[]) =>
  new Set(rows.filter(isPushFirstRow).map((row) => row.created_at));

function byQueueOrder(a: OutboxEntry, b: OutboxEntry): number {
  return compareText(a.created_at ?? '', b.created_at ?? '') || compareText(a.id, b.id);
}

async function readyRowsOfOutlet(
  db: ReadDb,
  storeId: string,
  limit: number,
  options: PendingOptions = {},
): Promise<OutboxEntry[]> {
  const asked = askedFor(options);
  const order = options.moneyFirst ? `${PUSH_FIRST_RANK_SQL}, created_at, id` : 'created_at, id';
  const read = (ownerSql: string, params: SqlParams) =>
    db.getAllAsync<OutboxEntry>(`${READY_SQL} AND ${asked.sql} AND ${ownerSql} ORDER BY ${order} LIMIT ? OFFSET ?`, [
      ...asked.params,
      ...params,
    ]);

  const rows = await read(`${QUEUE_OWNER_STORE_SQL} = ?`, [storeId, limit, 0]);

  // Some rows don't name their outlet: the changed record has to be asked, one by one.
  const pageSize = Math.max(limit, PAGE_SIZE);
  let found = 0;
  for (let offset = 0; found < limit; offset += pageSize) {
    const page = await read(`${QUEUE_OWNER_STORE_SQL} IS NULL`, [pageSize, offset]);
    for (const row of page) {
      if (found < limit && (await resolveQueueStoreId(db, row)) === storeId) {
        rows.push(row);
        found += 1;
      }
    }
    if (page.length < pageSize) break;
  }
  if (!options.moneyFirst || rows.length < limit) return rows;

  // The goods that left with an order: a return is refused where it comes before them.
  const known = new Set(rows.map((row) => row.id));
  const beside = await db.getAllAsync<OutboxEntry>(
    `${READY_SQL} AND ${asked.sql} AND ${QUEUE_OWNER_STORE_SQL} = ? AND ${PUSH_FIRST_RANK_SQL} = 1
       AND created_at IN (SELECT value FROM json_each(?)) LIMIT ?`,
    [...asked.params, storeId, JSON.stringify([...momentsOfMoney(rows)]), limit],
  );
  return [...rows, ...beside.filter((row) => !known.has(row.id))];
}

interface Condition {
  sql: string;
  params: SqlParams;
}

const ANY_ROW: Condition = { sql: 'TRUE', params: [] };

function askedFor({ excludeIds, quarantineExemptOnly }: PendingOptions): Condition {
  const notExcluded = 'id NOT IN (SELECT value FROM json_each(?))';
  return {
    sql: quarantineExemptOnly ? `${notExcluded} AND ${QUARANTINE_EXEMPT_SQL}` : notExcluded,
    params: [JSON.stringify([...(excludeIds ?? [])])],
  };
}

export interface HeldRowsOptions {
  /** Also rows that their own outlet was refused before, once their wait has run out. */
  retryOwnRefusals?: boolean;
  only?: Condition;
  limit?: number;
}

/** Rows that another outlet's session was refused, now that their own outlet is the one that syncs. */
export async function heldRowsForSyncStore(
  db: ReadDb,
  statuses: readonly OutboxStatus[],
  { retryOwnRefusals = false, only = ANY_ROW, limit = -1 }: HeldRowsOptions = {},
): Promise<OutboxEntry[]> {
  const anyHeld = await db.getFirstAsync(`SELECT 1 FROM sync_queue WHERE ${HELD_FOR_OUTLET_SQL} LIMIT 1`);
  const storeId = anyHeld && (await currentSyncStoreId());
  if (!storeId) return [];
  return db.getAllAsync<OutboxEntry>(
    `SELECT * FROM sync_queue
     WHERE ${HELD_FOR_OUTLET_SQL} AND ${QUEUE_OWNER_STORE_SQL} = ?
       AND sync_status IN (${sqliteInPlaceholders(statuses.length)}) AND COALESCE(push_attempts, 0) < ${MAX_PUSH_ATTEMPTS}
       AND (${REFUSED_BY_SQL} IS NOT ? OR (? AND NOT ${WAITS_AFTER_OWN_REFUSAL_SQL})) AND ${only.sql}
     ORDER BY created_at LIMIT ?`,
    [storeId, ...statuses, storeId, Number(retryOwnRefusals), ...only.params, limit],
  );
}

const REFUSED_BY_SQL = `CASE WHEN json_valid(payload)
  THEN lower(trim(json_extract(payload, '$.${STORE_MISMATCH_REFUSED_BY_KEY}'))) END`;
