import type { ReadDb } from '@/db';
import type { InventoryAdjustmentRow, SaleRow, TransactionRow } from '@/db/schema/rows';
import { creditAppliedCentsFromMetadata } from '@/lib/sales/part-paid';
import { isCodPaymentMethodName, isOnAccountPaymentMethod } from '@/lib/sales/payment-methods';
import { readRecord } from '@/lib/values/server-row';
import { type LocalWrite, OPEN_ROW_SQL, writeLocally } from '@/services/local-write';
import { pushHeaderOf, queueSaleUpdate, readPushLines, readTillSale, saleEntityId } from './push-payload';

/** Queues a sale once more whose outbox row was lost. False when there is no such sale here. */
export function requeueTransaction(saleId: string): Promise<boolean> {
  // The sweep that asks for this is part of a cycle already.
  const change = { reason: 'sale-requeued', tables: [], label: `requeueTransaction:${saleId}`, askForSync: false };
  return writeLocally(change, async (write) => {
    const { db } = write;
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
    await queueAnew(write, sale);
    return true;
  });
}

/**
 * As it left the till, with the key and the ids that it had, so that a server which has the sale takes nothing twice. That
 * it was paid or voided since follows as a change of its own.
 */
async function queueAnew(write: LocalWrite, till: TransactionRow): Promise<void> {
  const { db } = write;
  const sale = await db.getFirstAsync<SaleRow>('SELECT * FROM sales WHERE id = ?', [till.id]);
  const commerce = sale && { discount_cents: sale.discount_cents, tax_breakdown: readRecord(sale.tax_breakdown) };
  const status = statusAtCheckout(till);
  const movements = await readOwnMovements(db, till.id);
  await write.enqueue({
    entityType: 'transactions',
    entityId: saleEntityId(till),
    operation: 'create',
    payload: {
      type: 'transaction',
      idempotency_key: sale?.idempotency_key || till.id,
      transaction: { ...pushHeaderOf(till), ...commerce, payment_status: status },
      items: await readPushLines(db, till.id),
      adjustments: movements.filter((movement) => movement.reference_type !== 'void'),
    },
  });
  if (status === till.payment_status) return;
  await queueSaleUpdate(write, till.id, {
    adjustments: movements.filter((movement) => movement.reference_type === 'void'),
  });
}

function statusAtCheckout({
  payment_method: method,
  payment_status: status,
  total_cents,
  metadata,
}: TransactionRow): string | null {
  const isPaidLater = isOnAccountPaymentMethod(method) || isCodPaymentMethodName(method);
  if (isPaidLater && creditAppliedCentsFromMetadata(readRecord(metadata)) < (total_cents ?? 0)) return 'pending';
  return status === 'voided' ? 'completed' : status;
}

/** What travelled inside the sale. Stock that was taken at packing names its line, and has outbox rows of its own. */
async function readOwnMovements(db: ReadDb, saleId: string) {
  const rows = await db.getAllAsync<InventoryAdjustmentRow>(
    'SELECT * FROM inventory_adjustments WHERE reference_id = ? AND COALESCE(applies_balance, 1) = 1 ORDER BY rowid',
    [saleId],
  );
  return rows
    .map(({ id, applies_balance, metadata, ...row }) => ({ adjustment_id: id, ...row, metadata: readRecord(metadata) }))
    .filter((movement) => !movement.metadata?.saleItemId);
}
