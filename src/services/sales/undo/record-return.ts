/*
 * Writes a return as a new completed sale with negative quantities and a negative total, then
 * moves goods and money to match. Header and lines are built from one Undoing, the rows are
 * stored, goods go back to stock, and the push is queued. The customer's account is credited
 * before older debts are settled, because those are paid out of that credit. The undoId is the
 * return's id, its idempotency key and the seed of its ledger ids.
 */
import type { StoreRow } from '@/db/schema/rows';
import { newId } from '@/lib/ids';
import { returnDebtReductionIdForReturn, stableUuidFromSeed } from '@/lib/ids/stable-ids';
import { formatShortOrderReference } from '@/lib/orders/order-texts';
import { isDebitRow } from '@/lib/receivables/sale-debt';
import { sumCents, wholeCents } from '@/lib/sales/cents';
import { serializeItem } from '@/lib/sales/recording/sale-lines';
import { isStoreCreditAppliedDebit } from '@/lib/sales/sale-charge';
import { TENDER_IDS, TENDERS } from '@/lib/sales/tenders';
import { nextShareCents, spreadCents } from '@/lib/sales/undo/goods';
import { BROUGHT_CASH, legCents, OWN_DEBT_KINDS } from '@/lib/sales/undo/legs';
import { undoReasonOf } from '@/lib/sales/undo/preview';
import { RETURN_DEBT_REDUCTION_NOTE } from '@/lib/sales/void-rules';
import type { LocalWrite } from '@/services/local-write';
import { adjustForPartialReturn, recordCreditTransaction } from '@/services/receivables';
import { saleEntityId } from '../recording/push-payload';
import { insertSaleRows, type SaleHeader } from '../recording/sale-rows';
import { updateLocalOriginalRefundStatus } from '../refund-status';
import { dropRefusedCharges } from '../refused-charges';
import { readLedgerRowsOfSale } from '../returns-history';
import {
  baseQuantityOf,
  cancelHeldCheques,
  restock,
  settleOlderDebts,
  type Undoing,
  undoneLines,
  undoRecordOf,
} from './steps';

/** A return is a sale below zero that points at the one its goods came from. */
export async function recordReturn(write: LocalWrite, undoing: Undoing): Promise<void> {
  const { undoId, detail, sale } = undoing;
  const [header, lines] = [headerOf(undoing), linesOf(undoing)];
  const outlet = await write.db.getFirstAsync<StoreRow>('SELECT * FROM stores WHERE id = ?', [detail.storeId]);
  // The row has to exist before the UPDATE below can copy the visit onto it.
  await insertSaleRows(write.db, { header, lines, outlet, idempotencyKey: undoId, lifecycleStatus: 'completed' });
  // An order that a rep handed over was their sale, and comes off it.
  await write.db.runAsync(
    'UPDATE sales SET fulfillment_visit_id = (SELECT fulfillment_visit_id FROM sales WHERE id = ?) WHERE id = ?',
    [sale.saleId, undoId],
  );
  // Runs before the push is queued, as the push carries the adjustments that it returns.
  const adjustments = await restock(write, undoing, () => ({ referenceType: 'return', referenceId: undoId }));
  await write.enqueue({
    entityType: 'transactions',
    entityId: saleEntityId(header),
    operation: 'create',
    payload: { type: 'transaction', idempotency_key: undoId, transaction: header, items: lines, adjustments },
  });
  await cancelHeldCheques(write, undoing);
  // The header's total is below zero, so taking it away adds it: 333 undone before and -667 now
  // make 1000, which is all of a sale of 1000.
  await creditAccount(write, undoing, sale.undoneCents - header.total_cents >= detail.totalCents);
  await settleOlderDebts(write, undoing);
  if (detail.customerId) await adjustForPartialReturn(write, detail.customerId, -header.total_cents);
  await updateLocalOriginalRefundStatus(write.db, detail.id);
}

function headerOf(undoing: Undoing): SaleHeader {
  const { undoId, at, sale, detail, choice } = undoing;
  // Subtracting from 0 keeps an empty or untaxed sum at 0, where a minus sign would make it -0.
  const [total, tax] = [0 - sumCents(choice.lines, (line) => line.valueCents), 0 - taxOf(undoing)];
  const refundMethod = refundMethodOf(undoing);
  const record = {
    ...undoRecordOf(undoing),
    type: 'return',
    undo: true,
    originalTransactionId: sale.saleId,
    refundMethod,
    reason: undoReasonOf(choice),
  };
  return {
    id: undoId,
    store_id: detail.storeId,
    cashier_id: sale.actor.userId,
    customer_id: sale.customerId,
    // So that it comes off what the rep sold, whoever takes the goods back.
    visit_id: detail.visitId ?? null,
    subtotal_cents: total - tax,
    tax_cents: tax,
    discount_cents: 0,
    total_cents: total,
    total_amount_cents: total,
    tax_breakdown: null,
    payment_method: refundMethod,
    payment_status: 'completed',
    payment_ref: sale.saleId,
    notes: null,
    metadata: {
      ...record,
      fulfillment_status: 'not_required',
      source: {
        ...record,
        platform: 'pos',
        channel: detail.visitId ? 'field' : 'in_store',
        fulfillment_mode: sale.fulfillmentMode,
      },
    },
    partner_id: null,
    price_book_id: null,
    created_at: at,
    updated_at: at,
  };
}

function refundMethodOf({ choice }: Undoing): string {
  // The first refund or store credit line names the method. Without one the value went against
  // debts, or there was none, and the return counts as 'on_account'.
  const back = choice.money.lines.find(({ kind }) => kind === 'refund' || kind === 'store_credit')?.method;
  if (!back) return 'on_account';
  return back === BROUGHT_CASH ? 'cash' : (TENDER_IDS.find((id) => TENDERS[id].wayBack === back) ?? back);
}

/** The sale's tax, by the lines that bore it. */
function taxOf(undoing: Undoing): number {
  const { items, taxCents } = undoing.detail;
  const hasLineTax = items.some((item) => item.taxCents > 0);
  // Where no line has tax of its own, the sale's tax is spread by the subtotals instead.
  const taxes = spreadCents(
    taxCents,
    items.map((item) => wholeCents(hasLineTax ? item.taxCents : item.subtotalCents)),
  );
  // The indexOf below needs the very same item objects, which undoneLines hands on uncopied. A
  // copy would give -1, and so no tax.
  return sumCents(undoneLines(undoing), ({ item, quantity, notSupplied }) => {
    const supplied = item.fulfilledSelectedQuantity ?? item.selectedQuantity;
    // Units that were not supplied are counted after the supplied ones. Of 4 ordered and 3
    // supplied, the missing one starts at 3, so its share of the tax doesn't overlap with theirs.
    const before = notSupplied ? supplied + item.refundedUnsuppliedQuantity : item.returnedQuantity;
    return nextShareCents(taxes[items.indexOf(item)] ?? 0, item.selectedQuantity, before, quantity);
  });
}

function linesOf(undoing: Undoing) {
  const { reasonCode } = undoing.choice;
  // The lines bear no money: subtotal and tax are 0, and the value sits in the metadata beside the
  // id of the original line. The header alone holds the total.
  return undoneLines(undoing).map(({ item, quantity, condition, valueCents, notSupplied }) =>
    serializeItem({
      ...item,
      id: newId(),
      productId: item.productId ?? item.id,
      quantity: -quantity,
      selectedQuantity: -quantity,
      baseQuantity: -baseQuantityOf(item, quantity),
      subtotalCents: 0,
      taxCents: 0,
      metadata: {
        sku: item.metadata?.sku,
        undo: true,
        originalItemId: item.id,
        condition,
        reasonCode,
        valueCents,
        ...(notSupplied && { notSupplied }),
      },
    }),
  );
}

async function creditAccount(
  write: LocalWrite,
  { undoId, sale, detail, choice }: Undoing,
  isAllBack: boolean,
): Promise<void> {
  const { storeId, customerId } = detail;
  // Takes value for the customer as a positive number and writes it negative. A negative number
  // turns into a charge, which the first call below relies on.
  const credit = async (cents: number, row: { id: string; transactionId: string; notes: string }) => {
    if (!customerId || cents === 0) return;
    const options = { ...row, recordedBy: sale.actor.userId, skipCustomerSync: true };
    await recordCreditTransaction(write, customerId, storeId, -cents, 'adjustment', options);
  };
  const rows = await readLedgerRowsOfSale(write.db, sale.saleId);
  // A debit that stands for store credit spent on the sale doesn't make it a sale on account.
  const isOnAccount = rows.some((row) => isDebitRow(row) && !isStoreCreditAppliedDebit(row));
  const offDebtCents = isOnAccount ? legCents(choice.money.lines, ...OWN_DEBT_KINDS) : 0;
  // Dropping a refused charge already lowers the balance, so that much must not be credited again.
  // Take a refused charge of 2000, returned in two halves: the first credits 1000, the second
  // drops 2000 and credits 1000 - 2000, a charge of 1000, and the account ends at 0.
  const unchargedCents = isAllBack ? await dropRefusedCharges(write, sale.saleId) : 0;
  await credit(offDebtCents - unchargedCents, {
    id: returnDebtReductionIdForReturn(undoId),
    transactionId: sale.saleId,
    notes: RETURN_DEBT_REDUCTION_NOTE,
  });
  await credit(legCents(choice.money.lines, 'older_debt', 'store_credit'), {
    id: stableUuidFromSeed(`vesk:return-credit:${undoId}`),
    transactionId: undoId,
    notes: `Return: credit for goods of sale #${formatShortOrderReference(sale.saleId)}`,
  });
}
