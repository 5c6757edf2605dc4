import type { ReadDb } from '@/db';
import type { InventoryAdjustmentRow, SaleRow, TransactionRow } from '@/db/schema/rows';
import { readRecord } from '@/lib/values/server-row';
import { OPEN_ROW_SQL, writeLocally } from '@/services/local-write';
import { pushHeaderOf, readPushLines, readTillSale, saleEntityId } from './push-payload';

/** Queues a sale once more whose outbox row was lost. False when there is no such sale here. */
export function requeueTransaction(saleId: string): Promise<boolean> {
  // The sweep that asks for this is part of a cycle already.
  const change = { reason: 'sale-requeued', tables: [], label: `requeueTransaction:${saleId}`, askForSync: false };
  return writeLocally(change, async ({ db, enqueue }) => {
    const sale = await readTillSale(db, saleId);
    if (!sale) {
      console.warn('[transactionService] requeueTransaction: Transaction not found');
      return false;
    }
    if (sale.synced === 1) {
      console.log('[transactionService] requeueTransaction: Transaction already synced');
      return true;
    }
    const entityId = saleEntityId(sale);
    const sql = `SELECT 1 FROM sync_queue WHERE entity_type = 'transactions' AND entity_id = ? AND ${OPEN_ROW_SQL}`;
    if (await db.getFirstAsync(sql, [entityId])) {
      console.log('[transactionService] requeueTransaction: Transaction already in queue');
      return true;
    }
    console.log('[transactionService] Re-queueing zombie transaction:', saleId);
    await enqueue({
      entityType: 'transactions',
      entityId,
      operation: 'create',
      payload: await firstPayloadOf(db, sale),
    });
    return true;
  });
}

/** With the key and the ids that it had, so that a server which has the sale takes nothing twice. */
async function firstPayloadOf(db: ReadDb, till: TransactionRow): Promise<object> {
  const sale = await db.getFirstAsync<SaleRow>('SELECT * FROM sales WHERE id = ?', [till.id]);
  const commerce = sale && { discount_cents: sale.discount_cents, tax_breakdown: readRecord(sale.tax_breakdown) };
  return {
    type: 'transaction',
    idempotency_key: sale?.idempotency_key || till.id,
    transaction: { ...pushHeaderOf(till), ...commerce },
    items: await readPushLines(db, till.id),
    adjustments: await readOwnMovements(db, till.id),
  };
}

/** What travelled inside the sale. Stock that was taken at packing names its line, and has outbox rows of its own. */
async function readOwnMovements(db: ReadDb, saleId: string): Promise<object[]> {
  const rows = await db.getAllAsync<InventoryAdjustmentRow>(
    'SELECT * FROM inventory_adjustments WHERE reference_id = ? AND COALESCE(applies_balance, 1) = 1 ORDER BY rowid',
    [saleId],
  );
  return rows
    .map(({ id, applies_balance, metadata, ...row }) => ({ adjustment_id: id, ...row, metadata: readRecord(metadata) }))
    .filter((movement) => !movement.metadata?.saleItemId);
}
