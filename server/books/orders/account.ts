import {
  cancelRestIdForSale,
  codCollectCreditIdForSale,
  codShortSupplyCreditIdForSale,
  creditReversalIdForSale,
  orderSettlementIdForSale,
  returnDebtReductionIdForReturn,
  stableUuidFromSeed,
} from '../../../src/lib/ids/stable-ids';
import { formatShortOrderReference } from '../../../src/lib/orders/order-texts';
import { isPaymentRow } from '../../../src/lib/receivables/credit-balance';
import { ORDER_EDITED_NOTE } from '../../../src/lib/receivables/payment-notes';
import { COD_COLLECTED_NOTE, COD_SHORT_SUPPLY_NOTE } from '../../../src/lib/sales/cod';
import { isCodPaymentMethodName } from '../../../src/lib/sales/payment-methods';
import { cancelRestNote, orderCancelledNote } from '../../../src/lib/sales/undo/cancelled-account';
import { legCents, OWN_DEBT_KINDS, readUndoLegs } from '../../../src/lib/sales/undo/legs';
import { RETURN_DEBT_REDUCTION_NOTE, voidReversalNote } from '../../../src/lib/sales/void-rules';
import type { Row } from '../../data/rows';
import type { Store, Writer } from '../../data/store';
import { asInput, type Input } from '../../http/input';
import { balanceEffect, hasAccount, postCredit, spendsStoreCredit, voidReversalIdOf } from '../money/credit';
import { closedRefundsOf, isClosed, paidBackCents, returnedCentsOf, returnsOf, standingReturnsOf } from '../money/undo';
import { beforeClose, notesOf, type RowNotes, toldCollections } from './notes';
import { isShortSupplyCredit, shortSupplyCents } from './short-supply';

// What an order does to its customer's account. The rows of a checkout and of a return tell the truth, and come by
// themselves. The others are conclusions, which a till draws from the order as it knew it: here they are set to what holds.

export const rowsOf = (store: Store, saleId: unknown): Row[] =>
  store.having('credit_transactions', 'transaction_id', String(saleId)).filter((row: Row) => !row.deleted_at);

/** Of the order itself, which stands on the account with it. */
const isDebt = (row: Row): boolean => row.type === 'debit' && !spendsStoreCredit(row);

const sumOf = (rows: readonly Row[]): number => rows.reduce((sum, row) => sum + balanceEffect(row), 0);

export function settleAccount(write: Writer, store: Store, sale: Row): void {
  const id = String(sale.id);
  const reversalIds = new Set([creditReversalIdForSale(id), cancelRestIdForSale(id)]);
  const rows = rowsOf(store, id).filter((row) => !reversalIds.has(String(row.id)));
  const isVoidReversal = (row: Row) => rows.some((other) => row.id === voidReversalIdOf(other));
  const charges = rows.filter((row) => !isPaymentRow(row) && !isVoidReversal(row));
  const account: Account = { write, store, sale, charges };
  settleCollections(account);
  takeBackCharges(account);
  if (isClosed(sale)) settleClosed(account);
  else settleStanding(account);
}

interface Account {
  write: Writer;
  store: Store;
  sale: Row;
  /** What it has put on the account, or taken off it, other than money. */
  charges: readonly Row[];
}

/**
 * A rep collects 20.00 at the door for an order whose debt their till hasn't got yet: it can't book them, and tells of them
 * with the order. Here they become a payment. Where two tills tell of 20.00 each, it is the same money, unless the customer
 * was paid back in between: then it came in again.
 */
function settleCollections({ write, store, sale, charges }: Account): void {
  const told = toldCollections(sale);
  if (told.length === 0 || !hasAccount(store, sale) || !charges.some(isDebt)) return;
  const id = codCollectCreditIdForSale(String(sale.id), 0);
  const row = store.get('credit_transactions', id);
  const [first, again] = row && !row.is_told ? [undefined, ...told] : told;
  const refunds = closedRefundsOf(store, sale).filter((back) => !isOfGoodsBack(back));
  const paidBack = isClosed(sale) ? paidBackCents(store, sale) : returnedCentsOf(refunds);
  const book = (rowId: string, { type, by, at }: Input, cents: number) =>
    setRow(write, store, sale, {
      id: rowId,
      amount_cents: 0 - cents,
      customer_id: sale.customer_id,
      transaction_id: sale.id,
      type,
      recorded_by: by,
      created_at: at,
      notes: COD_COLLECTED_NOTE,
      ...({ is_told: true } satisfies RowNotes),
    });
  if (first) book(id, first, Number(first.cents));
  const againId = stableUuidFromSeed(`vesk:collected-again:${sale.id}`);
  if (again) book(againId, again, Math.min(Number(again.cents), paidBack));
}

/** Whoever takes goods back has collected before. What they paid out, though the return was refused, didn't come in again. */
const isOfGoodsBack = ({ metadata }: Row): boolean => String(asInput(metadata).optionId).startsWith('return_');

/** A cancel takes them back in one row, a void in one for each. */
function takeBackCharges({ write, store, sale, charges }: Account): void {
  const id = String(sale.id);
  const isVoid = isClosed(sale) && sale.lifecycle_status !== 'cancelled';
  const by = asInput(asInput(sale.source).undo).operatorUserId ?? beforeClose(sale).by ?? null;
  const customer_id = charges[0]?.customer_id ?? sale.customer_id;
  const set = (row: Row & { amount_cents: number }) =>
    setRow(write, store, sale, { transaction_id: id, type: 'adjustment', recorded_by: by, customer_id, ...row });
  set({
    id: creditReversalIdForSale(id),
    amount_cents: isClosed(sale) && !isVoid ? 0 - sumOf(charges) : 0,
    notes: orderCancelledNote(sale.cancel_reason),
  });
  for (const charge of charges) {
    const amount_cents = isVoid ? 0 - balanceEffect(charge) : 0;
    set({ id: voidReversalIdOf(charge), amount_cents, notes: voidReversalNote(String(charge.id)) });
  }
}

/**
 * Nothing is left to pay for. Of an order of 50.00, 20.00 were paid at the checkout, where the ledger doesn't see them. Its
 * cancel paid 5.00 back: 15.00 are the customer's.
 */
function settleClosed({ write, store, sale }: Account): void {
  const id = String(sale.id);
  const kept = Number(notesOf(sale).paid_at_checkout_cents ?? 0) - paidBackCents(store, sale);
  const settlement = store.get('credit_transactions', orderSettlementIdForSale(id));
  // What a refused return has put on the account, its till takes back.
  const isAccepted = (back: Row) => !store.get('refused_returns', `${sale.store_id}:undo:${back.id}`);
  const returns = returnsOf(store, sale).filter(isAccepted);
  const elsewhere = [
    ...(settlement && settlement.transaction_id !== id ? [settlement] : []),
    ...returns.flatMap((back) => rowsOf(store, back.id).filter((row) => !isPaymentRow(row))),
  ];
  setRest(write, store, sale, 0 - kept - sumOf(elsewhere));
}

/**
 * An order was charged with 50.00. Edited to 60.00, its customer owes 10.00 more. If 20.00 were paid back for goods that
 * they have all the same, they owe those again.
 */
function settleStanding({ write, store, sale, charges }: Account): void {
  const id = String(sale.id);
  setRest(write, store, sale, 0);
  setShortSupply({ write, store, sale, charges });
  if (!hasAccount(store, sale)) return;
  takeOffReturned({ write, store, sale, charges });
  const grown = Number(sale.total_cents) - Number(notesOf(sale).charged_total_cents ?? sale.total_cents);
  const amount_cents = grown + returnedCentsOf(closedRefundsOf(store, sale));
  const isOnAccount = charges.some((row) => isDebt(row) && row.id !== orderSettlementIdForSale(id));
  setRow(write, store, sale, {
    id: orderSettlementIdForSale(id),
    amount_cents,
    customer_id: sale.customer_id,
    type: amount_cents > 0 ? 'debit' : 'adjustment',
    // Of an order that was paid at once, what it costs less is the customer's, whatever becomes of it.
    transaction_id: amount_cents > 0 || isOnAccount ? id : null,
    notes: amount_cents === grown ? ORDER_EDITED_NOTE : 'Paid back, and owed again',
  });
}

/** A till credits what came short itself, unless it hadn't got the order's debt. */
function setShortSupply({ write, store, sale, charges }: Account): void {
  const known = charges.find(isShortSupplyCredit);
  const isCod = isCodPaymentMethodName(String(sale.payment_method));
  if (!known && !(isCod && charges.some(isDebt) && hasAccount(store, sale))) return;
  const charged = sumOf(charges.filter((row) => row !== known));
  setRow(write, store, sale, {
    id: known?.id ?? codShortSupplyCreditIdForSale(String(sale.id)),
    customer_id: sale.customer_id,
    transaction_id: sale.id,
    type: 'adjustment',
    notes: COD_SHORT_SUPPLY_NOTE,
    amount_cents: 0 - (isCod ? shortSupplyCents(sale, charged) : 0),
  });
}

/** A till takes what came back off the debt, unless the sale was quicker there than its charge. */
function takeOffReturned({ write, store, sale, charges }: Account): void {
  if (!charges.some(isDebt)) return;
  const offDebt = (back: Row) => legCents(readUndoLegs(back.metadata) ?? [], ...OWN_DEBT_KINDS);
  const returns = standingReturnsOf(store, sale);
  const booked = 0 - sumOf(charges.filter(({ notes }) => notes === RETURN_DEBT_REDUCTION_NOTE));
  let missing = returns.reduce((sum, back) => sum + offDebt(back), 0) - booked;
  for (const back of returns) {
    const id = returnDebtReductionIdForReturn(String(back.id));
    const cents = offDebt(back);
    if (cents > missing || store.get('credit_transactions', id)) continue;
    missing -= cents;
    setRow(write, store, sale, {
      id,
      amount_cents: 0 - cents,
      customer_id: sale.customer_id,
      transaction_id: sale.id,
      type: 'adjustment',
      notes: RETURN_DEBT_REDUCTION_NOTE,
      recorded_by: back.cashier_id ?? null,
      created_at: back.created_at,
    });
  }
}

function setRest(write: Writer, store: Store, sale: Row, amount_cents: number): void {
  if (!hasAccount(store, sale)) return;
  const id = String(sale.id);
  setRow(write, store, sale, {
    id: cancelRestIdForSale(id),
    amount_cents,
    customer_id: sale.customer_id,
    type: 'adjustment',
    transaction_id: amount_cents > 0 ? null : id,
    notes: cancelRestNote(amount_cents, formatShortOrderReference(id)),
  });
}

/** A row that a till has sent stays, with 0 where nothing holds. */
function setRow(write: Writer, store: Store, sale: Row, row: Row & { amount_cents: number }): void {
  const known = store.get('credit_transactions', String(row.id));
  const isThere = Number(known?.amount_cents ?? 0) === row.amount_cents;
  // What was the customer's alone belongs to the order once its debt has come.
  const isLinked = (known?.transaction_id ?? null) === (row.transaction_id ?? null);
  if (isThere && (isLinked || row.amount_cents === 0)) return;
  postCredit(write, store, { store_id: sale.store_id, ...row, ...(known && { customer_id: known.customer_id }) });
}
