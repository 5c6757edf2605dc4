import { type LocalDb, withLocalDb } from '@/db';
import { writeAppState } from '@/db/app-state';
import { withDbTransaction } from '@/db/db-queue';
import {
  SERVER_FAULT_COOLDOWN_MS,
  SERVER_FAULT_RETRY_REASON,
  sqlLastErrorLooksLikeServerFault,
} from '@/db/faults/server-fault';
import { onTurn } from '@/db/on-turn';
import { MAX_PUSH_ATTEMPTS } from '@/db/outbox-sql';
import { nowIso } from '@/lib/dates/time';
import { normalizeId } from '@/lib/ids/normalize-id';
import type { OutboxEntry } from '@/lib/sync/outbox/outbox-row';
import { parseQueuePayload, type QueuePayload } from '@/lib/sync/outbox/queue-payload';
import { isRecord } from '@/lib/values/guards';
import { BLAMELESS_ERROR_SQL } from './review/needs-review';

// Passes that the sync engine runs between pushes, so that no row stays stuck for good.

/** How long a push may take. A row that is "processing" for longer was left behind by a run that died. */
export const PROCESSING_LEASE_MS = 5 * 60_000;

/** Device clocks jump. A time this far ahead was written by a wrong one, and nothing waits for it. */
const CLOCK_TOLERANCE_MS = 5000;

const UNSENT_SQL = `sync_status IN ('pending', 'failed')`;

export interface ProcessingDiagnostics {
  count: number;
  oldestStartedAt: string | null;
  maxRetryCount: number;
}

export async function getProcessingDiagnostics(): Promise<ProcessingDiagnostics> {
  const row = await withLocalDb((db) =>
    db.getFirstAsync<ProcessingDiagnostics>(
      `SELECT COUNT(*) AS count, MIN(COALESCE(processing_started_at, created_at)) AS oldestStartedAt,
         COALESCE(MAX(retry_count), 0) AS maxRetryCount
       FROM sync_queue WHERE sync_status = 'processing'`,
    ),
  );
  return row ?? { count: 0, oldestStartedAt: null, maxRetryCount: 0 };
}

export interface ReclaimOptions {
  /** 0 gives back all rows, for a caller that knows of no push under way. */
  leaseMs?: number;
  nowMs?: number;
}

/** Gives back rows that a push took and never marked. */
export async function reclaimStuckProcessing(
  reason = 'Reclaimed after interrupted sync',
  { leaseMs = PROCESSING_LEASE_MS, nowMs = Date.now() }: ReclaimOptions = {},
): Promise<number> {
  const stuck = `sync_status = 'processing' AND (COALESCE(processing_started_at, '') = ''
    OR julianday(processing_started_at) <= julianday(?) OR julianday(processing_started_at) > julianday(?))`;
  const bounds = [nowMs - leaseMs, nowMs + PROCESSING_LEASE_MS].map((ms) => new Date(ms).toISOString());
  return withDbTransaction(async (db) => {
    const found = await db.getFirstAsync<{ maxRetryCount: number }>(
      `SELECT MAX(retry_count) AS maxRetryCount FROM sync_queue WHERE ${stuck}`,
      bounds,
    );
    const { changes } = await db.runAsync(
      `UPDATE sync_queue SET sync_status = 'pending', last_error = ?, processing_started_at = NULL WHERE ${stuck}`,
      [reason, ...bounds],
    );
    if (changes > 0) {
      const details = { count: changes, reason, leaseMs, maxRetryCount: found?.maxRetryCount };
      console.log('[syncService] Reclaimed stuck processing queue rows', details);
    }
    return changes;
  }, 'outbox:reclaim-processing');
}

/** Rows that the server keeps refusing go to a person, unless the fault isn't theirs or they wait for something. */
export async function escalateExhaustedPushRows(maxAttempts = MAX_PUSH_ATTEMPTS): Promise<number> {
  const changes = await withDbTransaction(async (db) => {
    await db.runAsync(
      `UPDATE sync_queue SET retry_policy_reason = 'needs_review'
       WHERE sync_status = 'failed' AND entity_type IN ('inventory', 'inventory_adjustments')
         AND last_error = 'Insufficient stock at location' AND retry_policy_reason IS NULL`,
    );
    // A version conflict stays marked as one: until somebody decides it, no download may run over the money.
    const escalated = await db.runAsync(
      `UPDATE sync_queue SET sync_status = 'failed',
         conflict_resolution = CASE WHEN retry_policy_reason = 'version_conflict' THEN 'needs_review' ELSE conflict_resolution END,
         retry_policy_reason = 'needs_review', processing_started_at = NULL,
         last_error = COALESCE(NULLIF(last_error, ''), 'Needs review: the server rejected this change repeatedly.')
       WHERE ${UNSENT_SQL} AND push_attempts >= ?
         AND COALESCE(retry_policy_reason, '') NOT IN
           ('non_retriable', 'needs_review', 'server_fault', 'local_schema_fault', 'gate_b_waiting', 'auth_required')
         AND ${BLAMELESS_ERROR_SQL}`,
      [maxAttempts],
    );
    return escalated.changes;
  }, 'outbox:escalate-exhausted');
  if (changes > 0) {
    console.log('[syncService] Dead-lettered exhausted outbox rows into Needs review', { count: changes, maxAttempts });
  }
  return changes;
}

/** A row that is still "pending" though it is blocked would never be shown to anybody. */
export async function promoteBlockedPendingRows(): Promise<number> {
  const { changes } = await onTurn('outbox:promote-blocked', (db) =>
    db.runAsync(
      `UPDATE sync_queue SET sync_status = 'failed', processing_started_at = NULL,
         last_error = COALESCE(NULLIF(last_error, ''), 'This phone is not allowed to upload this change.')
       WHERE sync_status = 'pending' AND retry_policy_reason IN ('non_retriable', 'needs_review')`,
    ),
  );
  if (changes > 0) console.log('[syncService] Moved blocked pending rows into Needs review', { count: changes });
  return changes;
}

/** Sends rows again that met a fault of the server, once it has had time to recover. */
export async function reclaimServerFaultRows(
  cooldownMs = SERVER_FAULT_COOLDOWN_MS,
  maxAttempts = MAX_PUSH_ATTEMPTS,
): Promise<number> {
  const now = Date.now();
  const cutoff = new Date(now - Math.max(0, cooldownMs)).toISOString();
  const future = new Date(now + CLOCK_TOLERANCE_MS).toISOString();
  const looksLikeFault = `last_error IS NOT NULL AND ${sqlLastErrorLooksLikeServerFault()}`;
  const count = await withDbTransaction(async (db) => {
    await db.runAsync(
      `UPDATE sync_queue SET retry_policy_reason = '${SERVER_FAULT_RETRY_REASON}'
       WHERE ${UNSENT_SQL} AND ${looksLikeFault} AND COALESCE(retry_policy_reason, '') NOT IN
         ('non_retriable', 'version_conflict', 'store_session_mismatch', '${SERVER_FAULT_RETRY_REASON}')`,
    );
    const requeued = await db.runAsync(
      `UPDATE sync_queue SET sync_status = 'pending', push_attempts = 0, processing_started_at = NULL
       WHERE ${UNSENT_SQL} AND push_attempts >= ?
         AND (retry_policy_reason = '${SERVER_FAULT_RETRY_REASON}'
           OR (retry_policy_reason = 'store_session_mismatch' AND ${looksLikeFault}))
         AND (last_conflict_at IS NULL OR last_conflict_at <= ? OR last_conflict_at > ?)`,
      [maxAttempts, cutoff, future],
    );
    return requeued.changes;
  }, 'outbox:reclaim-server-faults');
  if (count > 0) console.log('[syncService] Requeued server-fault outbox rows after cooldown', { count, cooldownMs });
  return count;
}

/** Names the repair: a row that has this mark has had its second chance. */
const RECHECK_MARK_PREFIX = 'sync:operational_recheck:2026-10-24:';

const SALE_STOCK_REASONS: readonly unknown[] = [
  'Delivery sale pack (floor)',
  'Delivery sale pack (warehouse)',
  'Field visit fulfill (Van Inventory)',
];

/** Sends changes again that only an older server refused. Each gets this one chance on a device. */
export async function recheckLegacyOperationalRefusals(storeId: string | null | undefined): Promise<number> {
  const wanted = normalizeId(storeId);
  if (!wanted) return 0;
  return withDbTransaction(async (db) => {
    const rows = await db.getAllAsync<Pick<OutboxEntry, 'id' | 'entity_type' | 'payload'>>(
      `SELECT id, entity_type, payload FROM sync_queue
       WHERE sync_status = 'failed'
         AND ((entity_type = 'transactions' AND operation = 'update' AND last_error = 'sale_projection_rejected')
           OR (entity_type = 'inventory' AND last_error = 'Insufficient stock at location')
           OR (entity_type = 'fulfillment_adjustments'
             AND last_error = 'Fulfillment adjustment must target the active store'))
         AND NOT EXISTS (SELECT 1 FROM app_state WHERE key = '${RECHECK_MARK_PREFIX}' || sync_queue.id)
       ORDER BY created_at LIMIT 100`,
    );
    const chosen = rows.filter((row) => {
      const payload = parseQueuePayload(row.payload);
      return payload && outletOf(payload) === wanted && (row.entity_type !== 'inventory' || isStockOfSale(payload));
    });
    for (const { id } of chosen) await giveSecondChance(db, id);
    return chosen.length;
  }, 'recheck-legacy-operational-refusals');
}

const outletOf = (payload: QueuePayload): string | null =>
  normalizeId(payload.store_id) ?? normalizeId(isRecord(payload.transaction) ? payload.transaction.store_id : null);

const isStockOfSale = (payload: QueuePayload): boolean =>
  payload.adjustment_type === 'sale' &&
  payload.reference_type === 'sale' &&
  Boolean(payload.reference_id) &&
  SALE_STOCK_REASONS.includes(payload.reason);

async function giveSecondChance(db: LocalDb, id: string): Promise<void> {
  await db.runAsync(
    `UPDATE sync_queue SET sync_status = 'pending', retry_policy_reason = NULL, push_attempts = 0,
       processing_started_at = NULL WHERE id = ?`,
    [id],
  );
  await writeAppState(db, RECHECK_MARK_PREFIX + id, nowIso());
}
