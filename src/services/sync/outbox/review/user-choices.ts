import { withDbTransaction } from '@/db/db-queue';
import type { OutboxEntry } from '@/lib/sync/outbox/outbox-row';
import { withoutAllocationParentMissingSince } from '@/lib/sync/outbox/payload-keys';
import { parseQueuePayload } from '@/lib/sync/outbox/queue-payload';
import { withoutGateBWaitingMeta } from '@/lib/sync/push/gate-b';
import { noteDroppedChange } from '@/services/sync/server-refresh';
import { resolveQueueStoreId } from '../owner';
import { isNeverDiscarded } from '../wording/upload-rules';
import { dropPartsOfNewProduct } from './new-product';
import { reloadAfterDroppedRow } from './reload-dropped';

/** "Try sending again": the row starts anew, as if it had never been sent. False when it is on its way or gone. */
export function retryOutboundUpload(id: string): Promise<boolean> {
  return withDbTransaction(async (db) => {
    const row = await db.getFirstAsync<Pick<OutboxEntry, 'payload'>>(
      "SELECT payload FROM sync_queue WHERE id = ? AND sync_status IN ('pending', 'failed')",
      [id],
    );
    if (!row) return false;
    await db.runAsync(
      `UPDATE sync_queue SET sync_status = 'pending', push_attempts = 0, retry_count = 0, retry_policy_reason = NULL,
         last_error = NULL, last_conflict_at = NULL, processing_started_at = NULL, payload = ?
       WHERE id = ?`,
      [withoutWaitingNotes(row.payload), id],
    );
    return true;
  }, `outbox:retry:${id}`);
}

/** A payload that can't be read stays as it is. */
function withoutWaitingNotes(payloadText: string | null): string | null {
  if (!parseQueuePayload(payloadText)) return payloadText;
  const released = JSON.stringify(withoutGateBWaitingMeta(payloadText));
  return withoutAllocationParentMissingSince(released) ?? released;
}

/** Gives up an unsent change, never one of money, and loads again what it would have changed. */
export async function discardOutboundUpload(id: string): Promise<boolean> {
  const dropped = await withDbTransaction(async (db) => {
    const row = await db.getFirstAsync<OutboxEntry>(
      "SELECT * FROM sync_queue WHERE id = ? AND sync_status = 'failed'",
      [id],
    );
    if (!row || isNeverDiscarded(row.entity_type)) return null;
    const storeId = await resolveQueueStoreId(db, row).catch(() => null);
    await db.runAsync('DELETE FROM sync_queue WHERE id = ?', [id]);
    await noteDroppedChange(db, row, storeId);
    await dropPartsOfNewProduct(db, row, storeId);
    return { entityType: row.entity_type, storeId };
  }, `outbox:discard:${id}`);
  if (dropped) reloadAfterDroppedRow(dropped.entityType, dropped.storeId);
  return dropped !== null;
}
