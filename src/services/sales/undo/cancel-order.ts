import { cancelRestIdForSale, creditReversalIdForSale, stableUuidFromSeed } from '@/lib/ids/stable-ids';
import { formatShortOrderReference } from '@/lib/orders/order-texts';
import { cancelledAccount, cancelRestNote, orderCancelledNote } from '@/lib/sales/undo/cancelled-account';
import { legCents } from '@/lib/sales/undo/legs';
import { undoReasonOf } from '@/lib/sales/undo/preview';
import { cancelStockIdSeed } from '@/lib/sales/void-rules';
import type { LocalWrite } from '@/services/local-write';
import { existingIds } from '@/services/local-write/unsent-work';
import { recordCreditTransaction, voidCustomerTransaction } from '@/services/receivables';
import { dropRefusedCharges } from '../refused-charges';
import { readStatesBeforeVoid } from '../rejected-void';
import { readLedgerRowsOfSale, readStandingReturns } from '../returns-history';
import { cancelHeldCheques, restock, settleOlderDebts, type Undoing, undoRecordOf } from './steps';

/** Calls an order off. Every id derives from the order, so that two tills which cancel it do so once. */
export async function cancelOrder(write: LocalWrite, undoing: Undoing): Promise<void> {
  const { at, detail, choice } = undoing;
  const { id, storeId, customerId } = detail;
  const adjustments = await restock(write, undoing, (lineId) => ({
    id: stableUuidFromSeed(cancelStockIdSeed(id, lineId)),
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
  const account = cancelledAccount(await readLedgerRowsOfSale(write.db, id), choice.money.lines);
  account.chargedCents -= await dropRefusedCharges(write, id);
  const before_void = await readStatesBeforeVoid(write.db, id);
  await markCancelled(write, id, { at, reason, record: { ...record, before_void } });
  await closeRefunds(write, id, at);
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
    },
  });
  if (!customerId) return;
  await cancelHeldCheques(write, undoing);
  await reverseCharge(write, undoing, customerId, { ...account, reason });
  await settleOlderDebts(write, undoing);
  await voidCustomerTransaction(write, customerId, storeId, detail.totalCents - undoing.sale.undoneCents);
}

/** A refund for goods that weren't supplied is no return any more once there is no sale. Its cash stays paid. */
async function closeRefunds({ db }: LocalWrite, saleId: string, at: string): Promise<void> {
  const returns = await readStandingReturns(db, saleId);
  await db.runManyAsync(
    returns.flatMap(({ id }) => [
      {
        sql: "UPDATE transactions SET payment_status = 'cancelled', updated_at = ? WHERE id = ?",
        params: [at, id],
      },
      {
        sql: `UPDATE sales SET lifecycle_status = 'cancelled', source = json_set(source, '$.cancelledWithSale', json('true')),
                updated_at = ? WHERE id = ?`,
        params: [at, id],
      },
    ]),
  );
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

/** In two rows, of which the second has the amount of the cancel that reached the server first. */
async function reverseCharge(
  write: LocalWrite,
  { sale, detail }: Undoing,
  customerId: string,
  { chargedCents, restCents, reason }: ReturnType<typeof cancelledAccount> & { reason: string },
) {
  const entries = [
    {
      cents: -chargedCents,
      id: creditReversalIdForSale(sale.saleId),
      transactionId: sale.saleId,
      notes: orderCancelledNote(reason),
    },
    {
      cents: restCents,
      id: cancelRestIdForSale(sale.saleId),
      // A refund is no charge of the order.
      transactionId: restCents > 0 ? null : sale.saleId,
      notes: cancelRestNote(restCents, formatShortOrderReference(sale.saleId)),
    },
  ];
  // The server's older copy of the order may have come by since this till cancelled it. That account stands.
  const booked = await existingIds(
    write.db,
    'credit_transactions',
    entries.map(({ id }) => id),
  );
  for (const { cents, ...row } of entries) {
    if (booked.has(row.id)) continue;
    const options = { ...row, recordedBy: sale.actor.userId, skipCustomerSync: true };
    if (cents !== 0) await recordCreditTransaction(write, customerId, detail.storeId, cents, 'adjustment', options);
  }
}
