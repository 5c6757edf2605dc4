import { creditReversalIdForSale, stableUuidFromSeed } from '@/lib/ids/stable-ids';
import { formatShortOrderReference } from '@/lib/orders/order-texts';
import { isDebitRow } from '@/lib/receivables/sale-debt';
import { sumCents, wholeCents } from '@/lib/sales/cents';
import { isStoreCreditAppliedDebit } from '@/lib/sales/sale-charge';
import { legCents, OWN_DEBT_KINDS } from '@/lib/sales/undo/legs';
import { undoReasonOf } from '@/lib/sales/undo/preview';
import { CANCEL_REFUND_NOTE_PREFIX } from '@/lib/sales/void-rules';
import type { LocalWrite } from '@/services/local-write';
import { recordCreditTransaction, voidCustomerTransaction } from '@/services/receivables';
import { readLedgerRowsOfSale } from '../returns-history';
import { cancelHeldCheques, restock, settleOlderDebts, type Undoing, undoRecordOf } from './steps';

/** Calls an order off. Every id derives from the order, so that two tills which cancel it do so once. */
export async function cancelOrder(write: LocalWrite, undoing: Undoing): Promise<void> {
  const { at, detail, choice } = undoing;
  const { id, storeId, customerId } = detail;
  const adjustments = await restock(write, undoing, (lineId) => ({
    id: stableUuidFromSeed(`vesk:order-cancel:stock:${id}:${lineId}`),
    referenceType: 'void',
    referenceId: id,
  }));
  const reason =
    choice.optionId === 'cancel_refused_at_door'
      ? `Refused at the door: ${undoReasonOf(choice)}`
      : undoReasonOf(choice);
  const record = {
    undo: undoRecordOf(undoing),
    cancel_store_credit_cents: legCents(choice.money.lines, 'older_debt', 'store_credit'),
  };
  await markCancelled(write, id, { at, reason, record });
  await write.enqueue({
    entityType: 'order_cancellations',
    entityId: id,
    operation: 'create',
    payload: {
      sale_id: id,
      store_id: storeId,
      cancelled_at: at,
      cancel_reason: reason,
      ...record,
      adjustments,
      // Another device may have packed the order meanwhile. The server then brings those goods back.
      stock_taken: undoing.sale.stockTaken,
    },
  });
  if (!customerId) return;
  await cancelHeldCheques(write, undoing);
  await reverseCharge(write, undoing, customerId, reason);
  await settleOlderDebts(write, undoing);
  await voidCustomerTransaction(write, customerId, storeId, detail.totalCents);
}

export async function markCancelled(
  { db }: LocalWrite,
  saleId: string,
  { at, reason, record }: { at: string; reason: string; record: object },
): Promise<void> {
  const patched = (column: string) =>
    `${column} = json_patch(CASE WHEN json_valid(${column}) THEN ${column} ELSE '{}' END, ?)`;
  const states = { fulfillmentStatus: 'cancelled', fulfillment_status: 'cancelled' };
  await db.runManyAsync([
    {
      sql: `UPDATE transactions SET payment_status = 'cancelled', ${patched('metadata')}, updated_at = ? WHERE id = ?`,
      params: [JSON.stringify({ ...record, ...states }), at, saleId],
    },
    {
      sql: `UPDATE sales SET lifecycle_status = 'cancelled', fulfillment_status = 'cancelled', buyer_payment_status = 'cancelled',
              ${patched('source')}, cancel_reason = ?, cancelled_at = ?, updated_at = ?, synced = 0 WHERE id = ?`,
      params: [JSON.stringify(record), reason, at, at, saleId],
    },
    {
      sql: "UPDATE orders SET status = 'cancelled', fulfillment_status = 'cancelled', updated_at = ? WHERE id = ?",
      params: [at, saleId],
    },
  ]);
}

/**
 * All that the order charged is taken back in one row. A second brings the account to where the choice leaves it: money
 * that is handed out comes off it again, and money that the ledger never saw and the customer leaves goes onto it.
 */
async function reverseCharge(write: LocalWrite, { sale, detail, choice }: Undoing, customerId: string, reason: string) {
  const rows = await readLedgerRowsOfSale(write.db, sale.saleId);
  const chargedCents = wholeCents(
    sumCents(rows, ({ type, amount_cents }) => (type === 'debit' || type === 'adjustment' ? (amount_cents ?? 0) : 0)),
  );
  const isOnAccount = rows.some((row) => isDebitRow(row) && !isStoreCreditAppliedDebit(row));
  const reliefCents = legCents(
    choice.money.lines,
    'older_debt',
    'store_credit',
    ...(isOnAccount ? OWN_DEBT_KINDS : []),
  );
  const restCents = chargedCents - reliefCents;
  const order = `cancelled order #${formatShortOrderReference(sale.saleId)}`;
  const entries = [
    {
      cents: -chargedCents,
      id: creditReversalIdForSale(sale.saleId),
      transactionId: sale.saleId,
      notes: `Order cancelled: ${reason}`,
    },
    {
      cents: restCents,
      id: stableUuidFromSeed(`vesk:order-cancel:rest:${sale.saleId}`),
      // A refund is no charge of the order.
      transactionId: restCents > 0 ? null : sale.saleId,
      notes: restCents > 0 ? `${CANCEL_REFUND_NOTE_PREFIX} ${order}` : `Store credit from ${order}`,
    },
  ];
  for (const { cents, ...row } of entries) {
    const options = { ...row, recordedBy: sale.actor.userId, skipCustomerSync: true };
    if (cents !== 0) await recordCreditTransaction(write, customerId, detail.storeId, cents, 'adjustment', options);
  }
}
