import type { LocalDb } from '@/db';
import { withDbTransaction } from '@/db/db-queue';
import { NO_DISCARD_OUTBOX_TYPES } from '@/db/outbox-sql';
import { sqliteInPlaceholders } from '@/db/sql-helpers';
import type { OutboxEntry } from '@/lib/sync/outbox/outbox-row';
import { withoutAllocationParentMissingSince } from '@/lib/sync/outbox/payload-keys';
import { parseQueuePayload } from '@/lib/sync/outbox/queue-payload';
import { withoutGateBWaitingMeta } from '@/lib/sync/push/gate-b';
import { OPEN_ROW_SQL } from '@/services/local-write/open-rows';
import { noteDroppedChange, reloadAfterDroppedRow } from '@/services/sync/server-refresh';
import { resolveQueueStoreId } from '../owner';
import { isNeverDiscarded } from '../wording/upload-rules';
import { dropPartsOfNewProduct } from './new-product';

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

/** The server lets a debt or payment wait for its customer: without them it would never be saved. */
export async function refuseLeavingMoneyBehind(db: LocalDb, row: OutboxEntry): Promise<void> {
  if (row.entity_type !== 'customers' || row.operation !== 'create') return;
  const types = [...NO_DISCARD_OUTBOX_TYPES];
  const money = await db.getFirstAsync(
    `SELECT 1 FROM sync_queue WHERE ${OPEN_ROW_SQL} AND entity_type IN (${sqliteInPlaceholders(types.length)})
       AND instr(payload, ?) > 0`,
    [...types, row.entity_id],
  );
  if (money) throw new Error('Sales or payments of this customer still have to be sent. Send the customer first.');
}

/**
 * The server, which never heard of this customer, leaves them out of its list. By their version they outlast that. A
 * walk-in customer doesn't: the outlet's own would be merged into them.
 */
export async function keepNewCustomerHere(db: LocalDb, row: OutboxEntry): Promise<void> {
  if (row.entity_type !== 'customers' || row.operation !== 'create') return;
  await db.runAsync('UPDATE customers SET version = 0 WHERE id = ? AND is_default IS NOT 1', [row.entity_id]);
}

/** Gives up an unsent change, never one of money, and loads again what it would have changed. */
export async function discardOutboundUpload(id: string): Promise<boolean> {
  const dropped = await withDbTransaction(async (db) => {
    const row = await db.getFirstAsync<OutboxEntry>(
      "SELECT * FROM sync_queue WHERE id = ? AND sync_status = 'failed'",
      [id],
    );
    if (!row || isNeverDiscarded(row.entity_type)) return null;
    await refuseLeavingMoneyBehind(db, row);
    const storeId = await resolveQueueStoreId(db, row).catch(() => null);
    await db.runAsync('DELETE FROM sync_queue WHERE id = ?', [id]);
    await keepNewCustomerHere(db, row);
    await noteDroppedChange(db, row, storeId);
    await dropPartsOfNewProduct(db, row, storeId);
    return { entityType: row.entity_type, storeId };
  }, `outbox:discard:${id}`);
  if (dropped) reloadAfterDroppedRow(dropped.entityType, dropped.storeId);
  return dropped !== null;
}
