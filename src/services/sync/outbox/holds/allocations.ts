import { withLocalDb } from '@/db';
import { withDbTransaction } from '@/db/db-queue';
import { markCreditReloadOwed } from '@/db/marks/credit-reload-owed';
import { sqliteInPlaceholders } from '@/db/sql-helpers';
import { normalizeId } from '@/lib/ids/normalize-id';
import { ALLOCATION_PARENT_WAIT_REASON, type OutboxEntry } from '@/lib/sync/outbox/outbox-row';
import { ALLOCATION_PARENT_MISSING_SINCE_KEY, STORE_MISMATCH_REFUSED_BY_KEY } from '@/lib/sync/outbox/payload-keys';
import { parseQueuePayload, type QueuePayload } from '@/lib/sync/outbox/queue-payload';
import { AUTO_RESOLVABLE_PARKED_ALLOCATION_MESSAGES } from '@/lib/sync/push/push-rejection';
import { ALLOCATION_PARENT_REVIEW_MESSAGE } from '@/lib/sync/review/allocation-review';
import { reconcilePaymentAllocationAfterPushReject } from '@/services/receivables/refused-allocations';
import { markSynced } from '../marks';

/** The parent may wait in another till that is offline over a weekend; after that a person looks at it. */
export const ALLOCATION_PARENT_PARK_AGE_MS = 3 * 24 * 60 * 60 * 1000;
/** More than the waits between the tries leave room for in that time: only a wrong clock gets so far. */
export const ALLOCATION_PARENT_PARK_RETRIES = 100;

export interface ParentMissingOptions {
  /** The row isn't refused for a missing parent but because it belongs to another outlet. */
  waitingOnOtherStore?: boolean;
  /** The outlet whose session was refused the row. */
  refusedByStoreId?: string | null;
  /** Ask a person now, without waiting any longer. */
  forcePark?: boolean;
  parkMessage?: string;
}

/** The server doesn't know the row's parent yet, or not this outlet's session. "parked" says that a person is asked. */
export function markAllocationParentMissing(
  id: string,
  message: string,
  nowMs: number = Date.now(),
  options: ParentMissingOptions = {},
): Promise<'retry' | 'parked'> {
  return withDbTransaction(async (db) => {
    const row = await db.getFirstAsync<Pick<OutboxEntry, 'retry_count' | 'payload'>>(
      'SELECT retry_count, payload FROM sync_queue WHERE id = ?',
      [id],
    );
    const now = new Date(nowMs).toISOString();
    const payload = parseQueuePayload(row?.payload || '{}');
    const missingSince = Date.parse(String(payload?.[ALLOCATION_PARENT_MISSING_SINCE_KEY]));
    const hasWaitedLong =
      (row?.retry_count ?? 0) >= ALLOCATION_PARENT_PARK_RETRIES ||
      nowMs - missingSince >= ALLOCATION_PARENT_PARK_AGE_MS;
    const isParked = !options.waitingOnOtherStore && (options.forcePark || hasWaitedLong);

    const noted = payload && noteRefusal(payload, Number.isNaN(missingSince) ? now : null, options);
    const outcome = isParked
      ? PARKED
      : options.waitingOnOtherStore
        ? { status: 'pending', reason: 'store_session_mismatch', attempts: 0 }
        : { status: 'failed', reason: ALLOCATION_PARENT_WAIT_REASON, attempts: 0 };
    await db.runAsync(
      `UPDATE sync_queue SET sync_status = ?, retry_policy_reason = ?, push_attempts = COALESCE(push_attempts, 0) + ?,
         last_error = ?, last_conflict_at = ?, synced_at = NULL, processing_started_at = NULL,
         payload = COALESCE(?, payload)
       WHERE id = ?`,
      [
        outcome.status,
        outcome.reason,
        outcome.attempts,
        isParked ? (options.parkMessage ?? ALLOCATION_PARENT_REVIEW_MESSAGE) : message,
        now,
        noted && JSON.stringify(noted),
        id,
      ],
    );
    return isParked ? 'parked' : 'retry';
  }, `outbox:parent-missing:${id}`);
}

const PARKED = { status: 'failed', reason: 'needs_review', attempts: 1 };

function noteRefusal(payload: QueuePayload, missingSince: string | null, options: ParentMissingOptions): QueuePayload {
  const noted = { ...payload };
  if (missingSince) noted[ALLOCATION_PARENT_MISSING_SINCE_KEY] = missingSince;
  if (options.waitingOnOtherStore) {
    const refusedBy = normalizeId(options.refusedByStoreId);
    if (refusedBy) noted[STORE_MISMATCH_REFUSED_BY_KEY] = refusedBy;
    else delete noted[STORE_MISMATCH_REFUSED_BY_KEY];
  }
  return noted;
}

/**
 * Closes refused shares of a payment that settle themselves: the share is taken back and the money stays on the
 * customer's account. Gives the number closed.
 */
export async function autoResolveRefusedAllocationCreates(storeId?: string | null): Promise<number> {
  const messages = AUTO_RESOLVABLE_PARKED_ALLOCATION_MESSAGES;
  const rows = await withLocalDb((db) =>
    db.getAllAsync<{ id: string; allocation_id: string; store_id: string }>(
      `SELECT q.id, a.id AS allocation_id, a.store_id FROM sync_queue q JOIN payment_allocations a ON a.id = q.entity_id
       WHERE q.entity_type = 'payment_allocations' AND q.operation = 'create' AND q.sync_status = 'failed'
         AND q.retry_policy_reason = 'needs_review' AND q.last_error IN (${sqliteInPlaceholders(messages.length)})
         AND (? IS NULL OR lower(a.store_id) = ?)`,
      [...messages, normalizeId(storeId), normalizeId(storeId)],
    ),
  );
  let closed = 0;
  for (const row of rows) {
    try {
      // The row may have been parked because the server has a copy of the share, which then still pays its sale.
      await withDbTransaction((db) => markCreditReloadOwed(db, row.store_id), `outbox:auto-close:${row.id}`);
      await reconcilePaymentAllocationAfterPushReject(row.allocation_id, { operation: 'create' });
      await markSynced(row.id);
      closed += 1;
    } catch (error) {
      console.warn('[syncService] refused allocation auto-close failed; left for review', row.id, error);
    }
  }
  return closed;
}
