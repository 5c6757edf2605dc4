import { jsonKeySql } from '@/db/sale-sql';
import type { SaleRow } from '@/db/schema/rows';
import { nowIso } from '@/lib/dates/time';
import { writeLocally } from '@/services/local-write';
import { queueSaleUpdate, readPushLines } from './recording/push-payload';

/** An order that somebody has been given is no longer new. */
const takenUpSql = (status: string) =>
  `CASE WHEN COALESCE(${status}, 'placed') IN ('placed', 'pending') THEN 'processing' ELSE ${status} END`;

/**
 * Gives an order to a member of staff. Who sold it stays its cashier: the money is in their drawer, and undoing it is their
 * right.
 */
export function assignTransaction(saleId: string, assigneeId: string): Promise<void> {
  const change = { reason: 'sale-assigned', tables: ['transactions', 'sales'], label: `assignTransaction:${saleId}` };
  return writeLocally(change, async (write) => {
    const { db } = write;
    const values = [assigneeId, nowIso(), saleId];
    await db.runAsync(
      `UPDATE transactions SET cashier_id = COALESCE(NULLIF(cashier_id, ''), ?1), updated_at = ?2,
         metadata = json_set(CASE WHEN json_valid(metadata) THEN metadata ELSE '{}' END, '$.assignedTo', ?1, '$.assignedAt', ?2,
           '$.fulfillmentStatus', ${takenUpSql(jsonKeySql('metadata', 'fulfillmentStatus'))})
       WHERE id = ?3`,
      values,
    );
    // The version stays the server's: raised here, it would keep the server's next copy out, a cancel too.
    await db.runAsync(
      `UPDATE sales SET cashier_id = COALESCE(NULLIF(cashier_id, ''), ?1), updated_at = ?2, fulfillment_status = ${takenUpSql('fulfillment_status')},
         synced = 0 WHERE id = ?3`,
      values,
    );

    const isQueued = await queueSaleUpdate(write, saleId, { items: await readPushLines(db, saleId) });
    if (!isQueued) console.warn('[transactionService] assignTransaction: no local transaction to enqueue');
    const sale = await db.getFirstAsync<SaleRow>('SELECT * FROM sales WHERE id = ?', [saleId]);
    if (!sale) return console.warn('[transactionService] assignTransaction: no local sales row to enqueue');
    const { synced, ...payload } = sale;
    await write.enqueue({ entityType: 'sales', entityId: saleId, operation: 'update', payload });
  });
}
