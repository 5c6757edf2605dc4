/*
 * Gives queued changes that name no outlet an owner before they are sent. One transaction reads up
 * to 200 such rows, oldest first, looks for each one's outlet, and writes either a stamp into the
 * payload or a refusal onto the row. Both results take a row out of the query, so calling it again
 * moves on to later rows.
 */
import type { LocalDb } from '@/db';
import { withDbTransaction } from '@/db/db-queue';
import type { OutboxEntry } from '@/lib/sync/outbox-row';
import { OUTBOX_STORE_KEY } from '@/lib/sync/payload-keys';
import { parseQueuePayload } from '@/lib/sync/queue-payload';
import { decodeOutboxAuthorTokenClaims } from '@/lib/sync/row-author';
import { queuedRowOwnerStoreId } from '@/lib/sync/row-owner';
import { resolveQueueStoreId } from './owner';

export const OWNER_STORE_UNKNOWN_MESSAGE = 'Needs review: the store that this change belongs to was not found.';

const ROWS_A_PASS = 200;

type UnstampedRow = Pick<OutboxEntry, 'id' | 'entity_type' | 'entity_id' | 'payload' | 'outbox_author_token'>;

/** Rows whose payload names no outlet at all, told by its text. */
const UNSTAMPED_ROWS_SQL = `
  SELECT id, entity_type, entity_id, payload, outbox_author_token
  FROM (SELECT *, replace(COALESCE(payload, ''), '"store_id":null', '') AS text FROM sync_queue)
  WHERE sync_status IN ('pending', 'failed') AND COALESCE(retry_policy_reason, '') NOT IN ('non_retriable', 'needs_review')
    AND ${[OUTBOX_STORE_KEY, 'tenant_id', 'storeId', 'store_id'].map((key) => `instr(text, '"${key}"') = 0`).join(' AND ')}
  ORDER BY created_at LIMIT ${ROWS_A_PASS}`;

/**
 * Notes in the payload of older rows which outlet they belong to. A row whose outlet can't be found goes to review:
 * it must not be sent to whichever outlet happens to be open.
 */
export function stampQueueOwnerStores(): Promise<{ stamped: number; needsReview: number }> {
  return withDbTransaction(async (db) => {
    const stamps: [payload: string, id: string][] = [];
    const unknown: [message: string, id: string][] = [];
    for (const row of await db.getAllAsync<UnstampedRow>(UNSTAMPED_ROWS_SQL)) {
      const payload = parseQueuePayload(row.payload);
      // A payload that doesn't parse can't take a stamp. If the row still tells its outlet some
      // other way, it is left as it is; otherwise it falls through to review, since `storeId`
      // below is then empty too.
      if (!payload && queuedRowOwnerStoreId(row)) continue;
      const storeId = payload && (await findOwner(db, row));
      if (storeId) stamps.push([JSON.stringify({ ...payload, [OUTBOX_STORE_KEY]: storeId }), row.id]);
      else unknown.push([OWNER_STORE_UNKNOWN_MESSAGE, row.id]);
    }
    await db.runRowsAsync('UPDATE sync_queue SET payload = ? WHERE id = ?', stamps);
    // The query skips `needs_review`, so these rows aren't looked up again on the next pass.
    await db.runRowsAsync(
      `UPDATE sync_queue SET sync_status = 'failed', retry_policy_reason = 'needs_review', last_error = ?,
         processing_started_at = NULL WHERE id = ?`,
      unknown,
    );
    return { stamped: stamps.length, needsReview: unknown.length };
  }, 'stamp-queue-owner-stores');
}

async function findOwner(db: LocalDb, row: UnstampedRow): Promise<string | null> {
  // The author's token is asked only when the lookup through the database gives null or undefined.
  return (await resolveQueueStoreId(db, row)) ?? decodeOutboxAuthorTokenClaims(row.outbox_author_token).storeId;
}
