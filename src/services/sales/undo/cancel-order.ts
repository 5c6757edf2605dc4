/*
 * Cancels a whole order inside the local write that the caller opened. The stock goes back first,
 * since its adjustments travel in the outbox entry, then the sale and the order are marked and
 * their standing returns closed. The customer's account comes last, from figures read off the
 * ledger before refused charges were dropped. One record of the undo is shared by the sale row and
 * the outbox entry, so both tell the same story.
 */
import { updateOneRow } from '@/db/one-row';
import { cancelRestIdForSale, creditReversalIdForSale, stableUuidFromSeed } from '@/lib/ids/stable-ids';
import { formatShortOrderReference } from '@/lib/orders/order-texts';
import { STANDINGS } from '@/lib/sales/standings';
import { cancelledAccount, cancelRestNote, orderCancelledNote } from '@/lib/sales/undo/cancelled-account';
import { legCents } from '@/lib/sales/undo/legs';
import { undoReasonOf } from '@/lib/sales/undo/preview';
import { cancelStockIdSeed } from '@/lib/sales/void-rules';
import type { LocalWrite } from '@/services/local-write';
import { existingIds } from '@/services/local-write/unsent-work';
import { recordCreditTransaction, voidCustomerTransaction } from '@/services/receivables';
import { dropRefusedCharges } from '../refused-charges';
import { readLedgerRowsOfSale, readStandingReturns } from '../returns-history';
import { readStageBeforeVoid, writeStanding } from '../write-standing';
import { cancelHeldCheques, restock, settleOlderDebts, type Undoing, undoRecordOf } from './steps';

/** Calls an order off. Every id derives from the order, so that two tills which cancel it do so once. */
export async function cancelOrder(write: LocalWrite, undoing: Undoing): Promise<void> {
  const { at, detail, choice } = undoing;
  const { id, storeId, customerId } = detail;
  // The id comes from the order and the line, so the same line gets the same adjustment id on
  // every till.
  const adjustments = await restock(write, undoing, (lineId) => ({
    id: stableUuidFromSeed(cancelStockIdSeed(id, lineId)),
    referenceType: 'void',
    referenceId: id,
  }));
  const reason =
    choice.optionId === 'cancel_refused_at_door'
      ? `Refused at the door: ${undoReasonOf(choice)}`
      : undoReasonOf(choice);
  // Built before markCancelled writes 'cancelled' over the stage that before_void has to keep.
  const record = {
    undo: undoRecordOf(undoing),
    cancel_store_credit_cents: legCents(choice.money.lines, 'older_debt', 'store_credit'),
    before_void: await readStageBeforeVoid(write.db, id),
  };
  // The ledger is read while the refused charges are still in it. What the next step drops is then
  // taken off, or it would be credited as well: 5000 charged with 2000 dropped leaves 3000 to
  // reverse.
  const account = cancelledAccount(await readLedgerRowsOfSale(write.db, id), choice.money.lines);
  account.chargedCents -= await dropRefusedCharges(write, id);
  await markCancelled(write, id, { at, reason, record });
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
  // Without a customer there is no account to put right, and the cancel ends with its outbox
  // entry.
  if (!customerId) return;
  await cancelHeldCheques(write, undoing);
  await reverseCharge(write, undoing, customerId, { ...account, reason });
  await settleOlderDebts(write, undoing);
  // Earlier returns have had their part already: a sale of 10000 with 2500 undone takes off 7500.
  await voidCustomerTransaction(write, customerId, storeId, detail.totalCents - undoing.sale.undoneCents);
}

/** A refund for goods that weren't supplied is no return any more once there is no sale. Its cash stays paid. */
async function closeRefunds({ db }: LocalWrite, saleId: string, at: string): Promise<void> {
  for (const { id } of await readStandingReturns(db, saleId))
    await writeStanding(db, id, STANDINGS.returnClosed, { at, source: { cancelledWithSale: true } });
}

/**
 * Writes the stage to the sale and to the order, which share one id. The metadata holds it under
 * both spellings of the key.
 */
export async function markCancelled(
  { db }: LocalWrite,
  saleId: string,
  { at, reason, record }: { at: string; reason: string; record: object },
): Promise<void> {
  const stage = { fulfillment_status: 'cancelled' };
  await writeStanding(db, saleId, STANDINGS.cancelled, {
    at,
    metadata: { ...record, ...stage, fulfillmentStatus: 'cancelled' },
    sale: { ...stage, cancel_reason: reason, cancelled_at: at, synced: 0 },
    source: record,
  });
  await updateOneRow(db, 'orders', saleId, { status: 'cancelled', ...stage, updated_at: at });
}

/** In two rows, of which the second has the amount of the cancel that reached the server first. */
async function reverseCharge(
  write: LocalWrite,
  { sale, detail }: Undoing,
  customerId: string,
  { chargedCents, restCents, reason }: ReturnType<typeof cancelledAccount> & { reason: string },
) {
  // The first row takes the charge back with its sign turned, so 3000 charged is booked as -3000.
  // The second books restCents with the sign it has.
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
  // Each row is checked by itself, so one that is booked already doesn't keep the other from being
  // written.
  for (const { cents, ...row } of entries) {
    if (booked.has(row.id)) continue;
    const options = { ...row, recordedBy: sale.actor.userId, skipCustomerSync: true };
    // Nothing is booked for zero. That holds for a charge of 0 too, since -0 equals 0 here.
    if (cents !== 0) await recordCreditTransaction(write, customerId, detail.storeId, cents, 'adjustment', options);
  }
}
