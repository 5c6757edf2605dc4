import type { LocalDb } from '@/db';
import type { OutboxEntry, OutboxRetryReason } from '@/lib/sync/outbox-row';
import { isNeedsReviewPushRejection } from '@/lib/sync/push-rejection';
import { nowIso } from '@/lib/time';
import { onTurn } from './write';

// What became of the rows that were taken for sending. Only the sync engine calls these.

/** Takes rows for sending. A whole batch costs no more than one row. */
export async function markProcessing(ids: string | readonly string[]): Promise<void> {
  const now = nowIso();
  await onTurn('outbox:processing', (db) =>
    db.runRowsAsync(
      `UPDATE sync_queue SET sync_status = 'processing', retry_count = retry_count + 1, last_error = NULL,
         processing_started_at = ?, client_timestamp = COALESCE(NULLIF(client_timestamp, ''), ?)
       WHERE id = ?`,
      [ids].flat().map((id) => [now, now, id]),
    ),
  );
}

export interface SavedRow {
  id: string;
  /** When the server saved it, by the server's clock. */
  serverTimestamp?: string | null;
}

export function markSynced(id: string, serverTimestamp?: string | null): Promise<void> {
  return markAllSynced([{ id, serverTimestamp }]);
}

/** The saved rows of a batch, in one call; with a handle as part of the caller's transaction. */
export async function markAllSynced(rows: readonly SavedRow[], db?: LocalDb): Promise<void> {
  console.log('[syncService] markSynced:', rows);
  const now = nowIso();
  const write = (handle: LocalDb) =>
    handle.runRowsAsync(
      `UPDATE sync_queue SET sync_status = 'synced', server_timestamp = ?, synced_at = ?, retry_count = 0,
         last_error = NULL, retry_policy_reason = NULL, processing_started_at = NULL
       WHERE id = ?`,
      rows.map(({ id, serverTimestamp }) => [serverTimestamp || now, now, id]),
    );
  await (db ? write(db) : onTurn('outbox:synced', write));
}

export interface FailureMetadata {
  lastServerVersion?: number | null;
  lastConflictAt?: string | null;
  retryPolicyReason?: OutboxRetryReason | null;
}

/** The row got no answer, or one that says nothing about it. It keeps waiting for what it waited for, if for anything. */
export async function markFailed(id: string, errorMessage: string, metadata: FailureMetadata = {}): Promise<void> {
  console.log('[syncService] markFailed:', id, errorMessage, metadata);
  await writeFailure(id, errorMessage, metadata, {
    push_attempts: 'push_attempts',
    retry_policy_reason: 'COALESCE(?, retry_policy_reason)',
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
