import { kindsThat } from '@/lib/sync/outbox/kinds';
import { QUEUE_OWNER_STORE_SQL } from '@/lib/sync/outbox/row-owner';
import { MAX_PUSH_ATTEMPTS } from './outbox-sql';

const sqlList = (types: readonly string[]) => types.map((type) => `'${type}'`).join(', ');

/**
 * A sale may name a customer and a visit that the server doesn't know yet, or stand on a credit limit that was raised for
 * it, so these go with the money, and a cancel with what it takes back on the account. And a new customer may have the
 * number that another one has just given up. By name, so that the table of kinds may be ordered as it reads best.
 */
const PUSH_FIRST = kindsThat(({ money, whilePaused }) => money !== null || whilePaused !== null).toSorted();

/** Money, and what money refers to: when a batch is full, the catalogue waits. */
export function isPushFirstRow(row: { entity_type: string }): boolean {
  return PUSH_FIRST.includes(row.entity_type);
}

/** 0 for those rows, 1 for all others. */
export const PUSH_FIRST_RANK_SQL = `CASE WHEN entity_type IN (${sqlList(PUSH_FIRST)}) THEN 0 ELSE 1 END`;

/** All of them go first, and the rank is what the index knows. */
export const QUARANTINE_EXEMPT_SQL = `(${PUSH_FIRST_RANK_SQL}) = 0 AND (entity_type IN (${sqlList(kindsThat(({ whilePaused }) => whilePaused === 'all'))})
  OR (operation = 'create' AND entity_type IN (${sqlList(kindsThat(({ whilePaused }) => whilePaused === 'new'))})))`;

/** Rows that the sync engine sends by itself, once no hold runs. */
export const SENDABLE_ROW_SQL = `sync_status IN ('pending', 'failed')
  AND COALESCE(retry_policy_reason, '') NOT IN ('non_retriable', 'needs_review', 'store_session_mismatch')
  AND COALESCE(push_attempts, 0) < ${MAX_PUSH_ATTEMPTS}`;

/** Unsent rows that wait for a person. */
export const BLOCKED_ROW_SQL = `(retry_policy_reason IN ('non_retriable', 'needs_review')
  OR (push_attempts >= ${MAX_PUSH_ATTEMPTS} AND COALESCE(retry_policy_reason, '') <> 'store_session_mismatch'))`;

/** Rows that wait for their own outlet to be the one that syncs. */
export const HELD_FOR_OUTLET_SQL = `retry_policy_reason = 'store_session_mismatch'`;

/**
 * Each unsent row is in one of these parts, and each part has its index. Reading the outlet out of a payload is what takes
 * the time: for the sendable rows, which a long queue is made of, the index has done that already.
 */
export const OPEN_PARTS_SQL = [
  SENDABLE_ROW_SQL,
  "sync_status = 'processing'",
  `sync_status IN ('pending', 'failed') AND ${HELD_FOR_OUTLET_SQL}`,
  `sync_status IN ('pending', 'failed') AND ${BLOCKED_ROW_SQL}`,
];

/**
 * With these the next batch is found in the same time whether a hundred or fifty thousand rows wait, and whosever they
 * are. SQLite uses them only for the very expressions above: when one of those changes, the index needs a new name.
 */
export const PUSH_SELECTION_INDEXES = `
CREATE INDEX IF NOT EXISTS idx_sync_queue_next_by_kind
  ON sync_queue(${QUEUE_OWNER_STORE_SQL}, ${PUSH_FIRST_RANK_SQL}, created_at, id, sync_status) WHERE ${SENDABLE_ROW_SQL};
CREATE INDEX IF NOT EXISTS idx_sync_queue_held_outlet
  ON sync_queue(${QUEUE_OWNER_STORE_SQL}, created_at) WHERE ${HELD_FOR_OUTLET_SQL};
`;
