import type { LocalDb } from '@/db';
import { withDbTransaction } from '@/db/db-queue';
import { LOCAL_SCHEMA_FAULT_RETRY_REASON } from '@/db/faults/schema-fault';
import { onTurn } from '@/db/on-turn';
import { nowIso } from '@/lib/dates/time';
import type { OutboxEntry, OutboxRetryReason } from '@/lib/sync/outbox/outbox-row';
import { isNeedsReviewPushRejection } from '@/lib/sync/push/push-rejection';
import { markLocalRecordsSynced, type SavedRow } from './synced-sales';

// What became of the rows that were taken for sending. Only the sync engine calls these.

/**
 * Takes rows for sending and gives the ids of those it got. Only these may go out: since they were chosen, somebody may
 * have given up or settled a change, or another push may have taken it. A whole batch costs no more than one row.
 */
export function markProcessing(ids: string | readonly string[]): Promise<ReadonlySet<string>> {
  const chosen = [ids].flat();
  const now = nowIso();
  return withDbTransaction(async (db) => {
    const open = await db.getAllAsync<{ id: string }>(
      `SELECT id FROM sync_queue WHERE id IN (SELECT value FROM json_each(?)) AND sync_status IN ('pending', 'failed')`,
      [JSON.stringify(chosen)],
    );
    await db.runRowsAsync(
      `UPDATE sync_queue SET sync_status = 'processing', retry_count = retry_count + 1, last_error = NULL,
         processing_started_at = ?, client_timestamp = COALESCE(NULLIF(client_timestamp, ''), ?)
       WHERE id = ?`,
      open.map(({ id }) => [now, now, id]),
    );
    return new Set(open.map(({ id }) => id));
  }, 'outbox:processing');
}

export function markSynced(id: string, serverTimestamp?: string | null): Promise<void> {
  return withDbTransaction(async (db) => {
    const row = await db.getFirstAsync<SavedRow['row']>(
      'SELECT id, entity_type, entity_id FROM sync_queue WHERE id = ?',
      [id],
    );
    if (row) await markAllSynced(db, [{ row, serverTimestamp }]);
  }, `outbox:synced:${id}`);
}

/** The saved rows of a batch, with the sales behind them. Part of the caller's transaction. */
export async function markAllSynced(db: LocalDb, saved: readonly SavedRow[]): Promise<void> {
  for (const { row, serverTimestamp } of saved) console.log('[syncService] markSynced:', row.id, serverTimestamp);
  const now = nowIso();
  // Both times are equal only where the server said none: such a row isn't returned when the server has lost something.
  const closedAt = (time: unknown) => (time === now ? new Date(Date.parse(now) + 1).toISOString() : now);
  await db.runRowsAsync(
    `UPDATE sync_queue SET sync_status = 'synced', server_timestamp = ?, synced_at = ?, retry_count = 0,
       last_error = NULL, retry_policy_reason = NULL, processing_started_at = NULL
     WHERE id = ?`,
    saved.map(({ row, serverTimestamp }) => [serverTimestamp || now, closedAt(serverTimestamp), row.id]),
  );
  await markLocalRecordsSynced(db, saved);
}

export interface FailureMetadata {
  lastServerVersion?: number | null;
  lastConflictAt?: string | null;
  retryPolicyReason?: OutboxRetryReason | null;
}

/**
 * The row got no answer, or one that says nothing about it. It keeps waiting for what it waited for, if for anything, but
 * not for a repair of this device's database: that was made before the row went out again, and no other would follow.
 */
export async function markFailed(id: string, errorMessage: string, metadata: FailureMetadata = {}): Promise<void> {
  console.log('[syncService] markFailed:', id, errorMessage, metadata);
  await writeFailure(id, errorMessage, metadata, {
    push_attempts: 'push_attempts',
    retry_policy_reason: `COALESCE(?, NULLIF(retry_policy_reason, '${LOCAL_SCHEMA_FAULT_RETRY_REASON}'))`,
  });
}

/** The server refused the row. Whatever it waited for before, this refusal is what counts now. */
export async function markPushRejected(id: string, error: string, metadata: FailureMetadata = {}): Promise<void> {
  const retryPolicyReason =
    metadata.retryPolicyReason ?? (isNeedsReviewPushRejection({ error }) ? 'needs_review' : null);
  const refusal = { ...metadata, retryPolicyReason };
  console.log('[syncService] markFailed:', id, error, refusal);
  await writeFailure(id, error, refusal, {
    push_attempts: 'COALESCE(push_attempts, 0) + 1',
    retry_policy_reason: '?',
  });
}

async function writeFailure(
  id: string,
  error: string,
  { lastServerVersion, lastConflictAt, retryPolicyReason }: FailureMetadata,
  columns: Record<keyof Pick<OutboxEntry, 'push_attempts' | 'retry_policy_reason'>, string>,
): Promise<void> {
  await onTurn('outbox:failed', (db) =>
    db.runAsync(
      `UPDATE sync_queue SET sync_status = 'failed', last_error = ?, synced_at = NULL, processing_started_at = NULL,
         last_server_version = COALESCE(?, last_server_version), last_conflict_at = ?,
         push_attempts = ${columns.push_attempts}, retry_policy_reason = ${columns.retry_policy_reason}
       WHERE id = ?`,
      [error, lastServerVersion ?? null, lastConflictAt || nowIso(), retryPolicyReason ?? null, id],
    ),
  );
}
