import type { LocalDb } from '@/db';
import { withDbTransaction } from '@/db/db-queue';
import { HELD_FOR_OUTLET_SQL, SENDABLE_ROW_SQL } from '@/db/push-selection';
import type { OutboxEntry } from '@/lib/sync/outbox/outbox-row';
import { OUTBOX_STORE_KEY } from '@/lib/sync/outbox/payload-keys';
import { parseQueuePayload } from '@/lib/sync/outbox/queue-payload';
import { decodeOutboxAuthorTokenClaims } from '@/lib/sync/outbox/row-author';
import { QUEUE_OWNER_STORE_SQL } from '@/lib/sync/outbox/row-owner';
import { resolveQueueStoreId } from './owner';

export const OWNER_STORE_UNKNOWN_MESSAGE = 'Needs review: the store that this change belongs to was not found.';

const ROWS_A_PASS = 200;

type UnstampedRow = Pick<OutboxEntry, 'id' | 'entity_type' | 'entity_id' | 'payload' | 'outbox_author_token'>;

/** What sync would send or release, but that names no outlet. The conditions are those that an index knows. */
const UNSTAMPED_ROWS_SQL = [SENDABLE_ROW_SQL, `${HELD_FOR_OUTLET_SQL} AND sync_status IN ('pending', 'failed')`]
  .map(
    (waiting) => `SELECT id, entity_type, entity_id, payload, outbox_author_token, created_at FROM sync_queue
      WHERE ${QUEUE_OWNER_STORE_SQL} IS NULL AND ${waiting}`,
  )
  .join(' UNION ALL ');

/**
 * Notes in the payload of rows that don't name their outlet which one it is. A row whose outlet can't be found goes to
 * review: it must not be sent to whichever outlet happens to be open, nor wait for ever without anybody knowing.
 */
export function stampQueueOwnerStores(): Promise<{ stamped: number; needsReview: number }> {
  return withDbTransaction(async (db) => {
    const stamps: [payload: string, id: string][] = [];
    const unknown: [message: string, id: string][] = [];
    const rows = await db.getAllAsync<UnstampedRow>(`${UNSTAMPED_ROWS_SQL} ORDER BY created_at LIMIT ${ROWS_A_PASS}`);
    for (const row of rows) {
      const payload = parseQueuePayload(row.payload);
      const storeId = payload && (await findOwner(db, row));
      if (storeId) stamps.push([JSON.stringify({ ...payload, [OUTBOX_STORE_KEY]: storeId }), row.id]);
      else unknown.push([OWNER_STORE_UNKNOWN_MESSAGE, row.id]);
    }
    await db.runRowsAsync('UPDATE sync_queue SET payload = ? WHERE id = ?', stamps);
    await db.runRowsAsync(
      `UPDATE sync_queue SET sync_status = 'failed', retry_policy_reason = 'needs_review', last_error = ?,
         processing_started_at = NULL WHERE id = ?`,
      unknown,
    );
    return { stamped: stamps.length, needsReview: unknown.length };
  }, 'stamp-queue-owner-stores');
}

async function findOwner(db: LocalDb, row: UnstampedRow): Promise<string | null> {
  return (await resolveQueueStoreId(db, row)) ?? decodeOutboxAuthorTokenClaims(row.outbox_author_token).storeId;
}
