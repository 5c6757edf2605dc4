import type { LocalDb } from '@/db';
import { withDbTransaction } from '@/db/db-queue';
import { onTurn } from '@/db/on-turn';
import { UNCONFIRMED_SAVED_ROW_MESSAGE } from '@/db/outbox-sql';
import { nowIso } from '@/lib/dates/time';
import { normalizeId } from '@/lib/ids/normalize-id';
import { type OutboxEntry, type OutboxRetryReason, queueRecordId } from '@/lib/sync/outbox/outbox-row';
import { parseQueuePayload, type QueuePayload } from '@/lib/sync/outbox/queue-payload';
import { conflictRowStore } from '@/lib/sync/review/review-rules';
import type { ServerRow } from '@/lib/values/server-row';
import { acknowledgeReviewConflict, moneyConflictMatches, noteAcknowledged } from './review-settlement';

/**
 * The server holds another version of the record. Money that it holds field for field is simply closed; everything else
 * waits for a person, with the server's copy beside it. "changed" says that the row isn't the one any more that was sent.
 */
export async function recordReviewConflict(
  row: OutboxEntry,
  serverRow: ServerRow | null,
  outletId: string | null,
): Promise<'review' | 'acknowledged' | 'changed'> {
  const storeId = normalizeId(outletId);
  const payload = parseQueuePayload(row.payload);
  const sent: OutboxEntry = { ...row, sync_status: 'processing' };
  const outcome = await withDbTransaction(async (db) => {
    if (storeId && payload && serverRow && (await moneyConflictMatches(db, row, payload, serverRow, storeId))) {
      const isClosed = await acknowledgeReviewConflict(db, sent, 'idempotent_money_duplicate', nowIso());
      return isClosed ? 'acknowledged' : 'changed';
    }
    return (await park(db, row, payload, serverRow, storeId)) ? 'review' : 'changed';
  }, 'record-review-conflict');
  if (outcome === 'acknowledged') noteAcknowledged(row);
  return outcome;
}

async function park(
  db: LocalDb,
  row: OutboxEntry,
  payload: QueuePayload | null,
  serverRow: ServerRow | null,
  storeId: string | null,
): Promise<boolean> {
  const server = serverRow && isCopyOfRecord(row, serverRow, storeId) ? serverRow : null;
  const hinted = payload && { ...payload, conflict_hint: { strategy: 'needs_review', server } };
  const { changes } = await db.runAsync(
    `UPDATE sync_queue SET payload = ?, sync_status = 'failed', synced_at = NULL, processing_started_at = NULL,
       retry_policy_reason = 'needs_review', conflict_resolution = 'needs_review', last_error = ?,
       last_server_version = ?, last_conflict_at = ?, push_attempts = COALESCE(push_attempts, 0) + 1
     WHERE id = ? AND sync_status = 'processing' AND payload IS ?`,
    [
      hinted ? JSON.stringify(hinted) : row.payload,
      server ? 'Version conflict' : UNCONFIRMED_SAVED_ROW_MESSAGE,
      Number(serverRow?.version) || null,
      nowIso(),
      row.id,
      row.payload,
    ],
  );
  return changes > 0;
}

/** A copy of something else must never be offered as the online version. Products may belong to a sister outlet. */
function isCopyOfRecord(row: OutboxEntry, copy: ServerRow, storeId: string | null): boolean {
  const copyId = row.entity_type === 'store_settings' ? copy.store_id : copy.id;
  if (String(copyId) !== queueRecordId(row.entity_type, row.entity_id)) return false;
  const copyStore = conflictRowStore(copy);
  return row.entity_type === 'products' || !copyStore || !storeId || copyStore === storeId;
}

export interface MergeOptions {
  lastServerVersion?: number | null;
  lastConflictAt?: string | null;
  retryPolicyReason?: OutboxRetryReason | null;
}

/** The change was merged with the server's copy and goes out again in that form. */
export async function resolveConflictByMerging(
  id: string,
  mergedPayload: object,
  resolution: string,
  { lastServerVersion, lastConflictAt, retryPolicyReason }: MergeOptions = {},
): Promise<void> {
  await onTurn(`outbox:merge:${id}`, (db) =>
    db.runAsync(
      `UPDATE sync_queue SET payload = ?, sync_status = 'pending', conflict_resolution = ?, last_error = NULL,
         server_timestamp = NULL, processing_started_at = NULL,
         client_timestamp = COALESCE(NULLIF(client_timestamp, ''), ?), push_attempts = COALESCE(push_attempts, 0) + 1,
         last_server_version = COALESCE(?, last_server_version), last_conflict_at = COALESCE(?, last_conflict_at),
         retry_policy_reason = ?
       WHERE id = ?`,
      [
        JSON.stringify(mergedPayload),
        resolution,
        nowIso(),
        lastServerVersion ?? null,
        lastConflictAt ?? null,
        retryPolicyReason ?? null,
        id,
      ],
    ),
  );
}
