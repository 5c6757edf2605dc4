/*
 * Sorts the unsent rows of an outlet into two groups after somebody's access ended, and writes
 * both groups in one transaction. The classifier decides row by row; rows that it doesn't freeze
 * get the same update as a single row waiting for a sign-in. The returned counts are the sizes of
 * the two groups.
 */
import { withDbTransaction } from '@/db/db-queue';
import { nowIso } from '@/lib/dates/time';
import { normalizeId } from '@/lib/ids/normalize-id';
import type { OutboxEntry } from '@/lib/sync/outbox/outbox-row';
import { ACCESS_ENDED_UNSENT } from '@/lib/sync/push/push-rejection';
import { classifyMembershipLossRow, type MembershipLoss } from '@/lib/sync/review/membership-loss';
import { resolveQueueStoreId } from '../owner';
import { AUTH_REQUIRED_MESSAGE, HOLD_FOR_AUTH_SQL } from './auth-hold';

/**
 * The fields declared here steer the pass itself. Those inherited from MembershipLoss go on to the
 * classifier as they are.
 */
export interface MembershipLossFreeze extends MembershipLoss {
  /** Rows of other outlets are left alone. */
  storeId?: string | null;
  freezeMessage?: string;
  recoverableMessage?: string;
  /**
   * Counts only for the default query, which takes the oldest rows first. It is ignored when rows
   * are given.
   */
  limit?: number;
  /** By default the unsent rows that nobody has to decide. */
  rows?: readonly OutboxEntry[];
}

/**
 * COALESCE is needed for rows without a reason: NULL NOT IN (...) is NULL in SQL, which would
 * leave them out.
 */
const UNDECIDED_ROWS_SQL = `
  SELECT * FROM sync_queue
  WHERE sync_status IN ('pending', 'failed') AND COALESCE(retry_policy_reason, '') NOT IN ('non_retriable', 'needs_review')
  ORDER BY created_at, id LIMIT ?`;

/**
 * Somebody lost access to the outlet. What they did since then stops for good; all other unsent changes wait for the
 * next person who works there.
 */
export function applyScopedMembershipLossFreeze({
  storeId,
  freezeMessage = ACCESS_ENDED_UNSENT,
  recoverableMessage = AUTH_REQUIRED_MESSAGE,
  limit = 500,
  rows,
  ...loss
}: MembershipLossFreeze): Promise<{ frozenCount: number; keptRecoverableCount: number }> {
  const now = nowIso();
  const wantedStoreId = normalizeId(storeId);
  return withDbTransaction(async (db) => {
    const frozen: string[] = [];
    const kept: string[] = [];
    for (const row of rows ?? (await db.getAllAsync<OutboxEntry>(UNDECIDED_ROWS_SQL, [limit]))) {
      const ownStoreId = await resolveQueueStoreId(db, row);
      // A row is skipped only when both outlets are known and differ. Without a storeId rows of
      // every outlet are taken, and a row whose owner can't be told is classified too.
      if (wantedStoreId && ownStoreId && ownStoreId !== wantedStoreId) continue;
      const isFrozen = classifyMembershipLossRow(row, loss).action === 'freeze_non_retriable';
      (isFrozen ? frozen : kept).push(row.id);
    }
    // The reason written here is one that the default query leaves out, so a later pass doesn't
    // pick up or count these rows again.
    await db.runRowsAsync(
      `UPDATE sync_queue SET sync_status = 'failed', last_error = ?, synced_at = NULL, processing_started_at = NULL,
         last_conflict_at = ?, retry_policy_reason = 'non_retriable' WHERE id = ?`,
      frozen.map((id) => [freezeMessage, now, id]),
    );
    // The values must stay in the order of the placeholders: message, time, id. A row that already
    // waits for another outlet or a parent gets the new message but keeps its reason, tries and
    // time, and still counts as kept.
    await db.runRowsAsync(
      HOLD_FOR_AUTH_SQL,
      kept.map((id) => [recoverableMessage, now, id]),
    );
    return { frozenCount: frozen.length, keptRecoverableCount: kept.length };
  }, 'outbox:membership-loss');
}
