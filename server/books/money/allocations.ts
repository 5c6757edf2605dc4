import { randomUUID } from 'node:crypto';
import { orderSettlementIdForSale, stableUuidFromSeed } from '../../../src/lib/ids/stable-ids';
import { isMoneyRow, isPaymentRow } from '../../../src/lib/receivables/credit-balance';
import { compareDebtLines } from '../../../src/lib/receivables/debt-lines';
import { EARLIER_BALANCE_LINE_ID, isEarlierBalanceLineId } from '../../../src/lib/receivables/earlier-balance';
import {
  addedToCreditNote,
  isAddedToCreditNote,
  ORDER_EDITED_NOTE,
  paidDebtNote,
} from '../../../src/lib/receivables/payment-notes';
import { openChequeCents } from '../../../src/lib/receivables/sale-debt';
import {
  type AllocationLine,
  buildOldestFirstAllocationLines,
  compareSalesOldestFirst,
  saleInTurn,
} from '../../../src/lib/sales/allocation/oldest-first';
import { sumCents } from '../../../src/lib/sales/cents';
import { paidSaleIdOf } from '../../../src/lib/sales/recording/ledger-rows';
import { REJECTED_RETURN_NOTE, RETURN_DEBT_REDUCTION_NOTE } from '../../../src/lib/sales/void-rules';
import { compareText } from '../../../src/lib/text/compare-text';
import type { Row } from '../../data/rows';
import type { Store, Writer } from '../../data/store';
import { notesOf, type RowNotes } from '../orders/notes';
import { balanceEffect, spendsStoreCredit, voidReversalIdOf } from './credit';
import { heldFundsOf, notSupplied } from './escrow';
import { CLOSED } from './sales';
import { closedRefundsOf, isClosed, paidBackCents, returnedCentsOf } from './undo';

const SHARES = ['payment_allocations', 'use_credit_allocations'];

const sum = (rows: readonly Row[]) => rows.reduce((total, row) => total + Number(row.amount_cents ?? 0), 0);

export function appliedTo(store: Store, sale: Row, exceptId?: unknown): number {
  return SHARES.reduce(
    (total, table) =>
      total +
      sum(store.having(table, 'sale_id', String(sale.id)).filter((row) => row.id !== exceptId && isApplied(row))),
    0,
  );
}

/** With what an edit of the order, or money that was paid back, put on them or took off. */
const debitsOf = (store: Store, sale: Row): Row[] =>
  store
    .having('credit_transactions', 'transaction_id', String(sale.id))
    .filter(
      (row) =>
        !row.deleted_at &&
        ((row.type === 'debit' && Number(row.amount_cents) > 0) ||
          row.notes === ORDER_EDITED_NOTE ||
          row.id === orderSettlementIdForSale(String(sale.id))),
    );

/** What a customer still owed on a sale when the till closed it. */
export function owedAtCheckout(store: Store, sale: Row): number {
  const debits = debitsOf(store, sale);
  const debts = debits.filter((row) => !spendsStoreCredit(row));
  if (debts.length > 0) return sum(debts);
  const paid = Number(notesOf(sale).paid_at_checkout_cents ?? 0) + sum(debits.filter(spendsStoreCredit));
  return Math.max(0, Number(sale.total_cents ?? 0) - paid);
}

/** Or put back, after the return was refused. */
export const isTakenOffByReturn = (row: Row): boolean =>
  [RETURN_DEBT_REDUCTION_NOTE, REJECTED_RETURN_NOTE].some((note) => String(row.notes).startsWith(note));

/** Never less than nothing: a return also takes back a charge that was refused, and its sale doesn't cost more for that. */
const takenOffByReturns = (store: Store, sale: Row): number =>
  Math.max(
    0,
    0 -
      sum(
        store
          .having('credit_transactions', 'transaction_id', String(sale.id))
          .filter((row) => !row.deleted_at && isTakenOffByReturn(row)),
      ),
  );

/** An order that was never booked on the account is no part of the due. */
const salesOnAccount = (store: Store, customerId: unknown): Row[] =>
  store
    .having('sales', 'customer_id', String(customerId))
    .filter((sale) => !sale.deleted_at && !CLOSED.includes(String(sale.lifecycle_status)) && isOnAccount(store, sale));

const datesOf = ({ id, placed_at, created_at, fulfillment_status, payment_method }: Row) => ({
  id: String(id),
  placed_at: String(placed_at ?? created_at),
  fulfillment_status,
  payment_method,
});

/** The customer's sales that still owe, in the order in which money pays them. */
export const openDebtsOf = (store: Store, customerId: unknown): { sale: Row; cents: number }[] =>
  salesOnAccount(store, customerId)
    .map((sale) => ({ sale, cents: openOn(store, sale) }))
    .filter(({ cents }) => cents > 0)
    .sort((a, b) => compareSalesOldestFirst(datesOf(a.sale), datesOf(b.sale)));

/** Store credit that isn't on a sale yet: the balance has set it against the debts, so they ask for more than is due. */
export function unplacedStoreCredit(store: Store, customerId: unknown, exceptId?: unknown): number {
  const customer = store.get('customers', String(customerId));
  if (!customer || customer.is_default) return 0;
  const open = salesOnAccount(store, customerId).reduce((total, sale) => total + openOn(store, sale, exceptId), 0);
  return Math.max(0, open - Math.max(0, Number(customer.credit_balance_cents ?? 0)));
}

/** All goods came short and nothing was collected: nothing is owed, and the order doesn't count as paid. */
const cameToNothing = (store: Store, sale: Row): boolean =>
  notSupplied(sale) > 0 &&
  notSupplied(sale) >= Number(sale.total_cents) &&
  !notesOf(sale).collected_at &&
  collectedAtDoor(store, sale) === 0;

/** What is collected at the door stands in the ledger beside the order's debt. */
const collectedAtDoor = (store: Store, sale: Row): number =>
  sale.payment_method === 'cod'
    ? 0 - sum(store.having('credit_transactions', 'transaction_id', String(sale.id)).filter(isPayment))
    : 0;

const isPayment = (row: Row): boolean => !row.deleted_at && isMoneyRow(row);

/** Its rest was put on the customer's account, and is paid there. */
export const isOnAccount = (store: Store, sale: Row): boolean =>
  debitsOf(store, sale).some((row) => !spendsStoreCredit(row));

/** What its customer is still to pay for it, leaving one share out where that is to be changed. */
export function openOn(store: Store, sale: Row, exceptId?: unknown): number {
  if (notesOf(sale).collected_at && !isOnAccount(store, sale)) return 0;
  return Math.max(0, owedBeforeDoor(store, sale, exceptId) - collectedAtDoor(store, sale));
}

/** What an order was paid beyond its price, at the door as well or before half of it came, is free to pay another. */
export function releasePaidTwice(write: Writer, store: Store, sale: Row): void {
  const taken = owedAtCheckout(store, sale) - takenOffByReturns(store, sale) - notSupplied(sale);
  const over = collectedAtDoor(store, sale) + appliedTo(store, sale) - taken;
  takeOffShares(write, 'payment_allocations', store.having('payment_allocations', 'sale_id', String(sale.id)), over);
}

/** What was put here on a sale that has been voided since is free to pay another. */
export function releaseVoided(write: Writer, store: Store, sale: Row): void {
  if (sale.lifecycle_status !== 'voided') return;
  const shares = store.having('payment_allocations', 'sale_id', String(sale.id)).filter((share) => share.is_placed);
  takeOffShares(write, 'payment_allocations', shares, Number.POSITIVE_INFINITY);
}

function takeOffShares(write: Writer, table: string, shares: readonly Row[], cents: number): void {
  let over = cents;
  for (const share of shares.filter(isApplied)) {
    const part = Math.min(over, Number(share.amount_cents));
    if (part <= 0) continue;
    over -= part;
    const left = Number(share.amount_cents) - part;
    write.derive(table, { id: share.id, ...(left > 0 ? { amount_cents: left } : { status: 'reversed' }) });
  }
}

const isThere = (row: Row): boolean => !row.deleted_at;

const isApplied = (share: Row): boolean => share.status === 'applied' && !share.deleted_at;

const owedBeforeDoor = (store: Store, sale: Row, exceptId?: unknown): number =>
  Math.max(
    0,
    owedAtCheckout(store, sale) - takenOffByReturns(store, sale) - appliedTo(store, sale, exceptId) - notSupplied(sale),
  );

/**
 * Brings what a sale says of its payment in line with the money that pays it. It raises the version, without which the
 * other tills would keep their copy.
 */
export function settlePaidState(write: Writer, store: Store, saleId: string): void {
  const sale = store.get('sales', saleId);
  if (!sale || CLOSED.includes(String(sale.buyer_payment_status))) return;
  const returned = takenOffByReturns(store, sale);
  const total = Number(sale.total_cents ?? 0) - returned;
  const isPaid = openOn(store, sale) === 0 && !cameToNothing(store, sale);
  // As on the tills: store credit is no money paid on a sale, but one that was paid off later says its whole total.
  const credit = sum(debitsOf(store, sale).filter(spendsStoreCredit));
  // What was collected at the door and paid back is owed again, on top of the price.
  const paidBackAtDoor = Math.min(collectedAtDoor(store, sale), returnedCentsOf(closedRefundsOf(store, sale)));
  const rest = isPaid ? 0 : owedBeforeDoor(store, sale) + notSupplied(sale) - paidBackAtDoor;
  const paid = isPaid && owedAtCheckout(store, sale) > returned ? total : Math.max(0, total - rest - credit);
  write.put('sales', {
    id: saleId,
    amount_paid_cents: paid,
    ...(!String(sale.buyer_payment_status).endsWith('refunded') && {
      buyer_payment_status: isPaid ? 'paid' : paid > 0 ? 'partially_paid' : 'unpaid',
    }),
    store_funds_status:
      isPaid && (total > 0 || returned === 0) ? (heldFundsOf(store, sale, paid) ?? 'received') : 'not_received',
  });
}

const waitingForChequeOn = (store: Store, sale: Row): number =>
  openChequeCents(store.having('credit_transactions', 'transaction_id', sale.id).filter(isThere));

/**
 * Whoever has paid too much isn't asked for more at the door: what is over is put on their orders, from where the tills
 * subtract it, and on the debts that are paid before them. Gives those sales. Where all debts are from the counter, store
 * credit is the customer's to spend.
 */
export function placeOverpayments(write: Writer, store: Store, customerId: string): Row[] {
  let over = unplacedStoreCredit(store, customerId);
  const hasPaidEarlier = (payment: Row) => Number(sharesIn(EARLIER_DEBT, store, payment).length > 0);
  // The newest first: older money may have been spent as store credit, and the newest may yet be handed back with its sale.
  const payments = (over > 0 ? store.having('credit_transactions', 'customer_id', customerId) : []).toSorted(
    (a, b) => hasPaidEarlier(a) - hasPaidEarlier(b) || compareText(String(b.created_at), String(a.created_at)),
  );
  const open = openDebtsOf(store, customerId).map(({ sale }) => sale);
  const isOrder = (sale: Row) => sale.fulfillment_status !== 'not_required';
  if (!open.some(isOrder)) return [];
  // A cheque would pay an order twice, and be nobody's money then: what waits for one comes last, and is left to its cheque
  // by money that may be handed back with its sale.
  const staying = payments.filter((payment) => !payment.transaction_id);
  const turns = [
    ...open.map((sale) => ({ sale, waiting: waitingForChequeOn(store, sale), from: payments })),
    ...open.filter(isOrder).map((sale) => ({ sale, waiting: 0, from: staying })),
  ];
  const paid = turns.filter(({ sale, waiting, from }) => {
    const before = over;
    for (const payment of from) {
      const [unplaced, onEarlierDebt] = freeOf(store, payment);
      const amount = Math.min(over, openOn(store, sale) - waiting, unplaced + sum(onEarlierDebt));
      if (amount <= 0) continue;
      over -= amount;
      takeOffShares(write, EARLIER_DEBT, onEarlierDebt, amount - unplaced);
      const id = stableUuidFromSeed(`vesk:overpayment:${payment.id}:${sale.id}`);
      const known = store.get('payment_allocations', id);
      // Devices keep the version of a share that they have.
      const keep = known ? write.derive : write.put;
      keep('payment_allocations', {
        id,
        store_id: sale.store_id,
        customer_id: customerId,
        credit_transaction_id: payment.id,
        sale_id: sale.id,
        amount_cents: amount + (known?.status === 'applied' ? Number(known.amount_cents) : 0),
        status: 'applied',
        ...({ is_placed: true } satisfies RowNotes),
        recorded_by: payment.recorded_by ?? null,
      });
    }
    return over < before;
  });
  return [...new Set(paid.map(({ sale }) => sale))];
}

/**
 * Money that came in here pays the customer's debts as a till would have it, and none that waits for a cheque. What it pays
 * already stays.
 */
export function planOntoDebts(store: Store, payment: Row): AllocationLine[] {
  const [cents] = freeOf(store, payment);
  const customer = store.get('customers', String(payment.customer_id));
  const open = openDebtsOf(store, payment.customer_id).filter(({ sale }) => sale.store_id === payment.store_id);
  const earlier =
    Number(customer?.credit_balance_cents ?? 0) + cents - open.reduce((total, debt) => total + debt.cents, 0);
  const sales = open.map(({ sale, cents: owed }) => ({
    ...saleInTurn(datesOf(sale)),
    remainingCents: owed - waitingForChequeOn(store, sale),
  }));
  const balance = {
    saleId: EARLIER_BALANCE_LINE_ID,
    createdAt: earlierSince(store, payment),
    isPaidLast: false,
    remainingCents: earlier,
  };
  return buildOldestFirstAllocationLines([balance, ...sales].sort(compareDebtLines), cents);
}

/**
 * What is left of a debt from before the outlet's sales for one share of a payment. Money that no share has placed yet hasn't
 * paid it, though the balance counts it.
 */
export function openFromBefore(store: Store, payment: Row, exceptId: unknown): number {
  const { customer_id, store_id } = payment;
  // The debt itself waits at its till, for a person to let it through: nobody can have paid it.
  if (!earlierSince(store, payment)) return Number.POSITIVE_INFINITY;
  // A sale's charge may wait as well. Then the balance has what was paid for the sale, but not the sale.
  const isCharged = ({ sale_id: saleId }: Row) => {
    const sale = store.get('sales', String(saleId));
    return !sale || isOnAccount(store, sale);
  };
  const placedOf = (row: Row) => sum(sharesOf(store, row).filter((share) => share.id !== exceptId && isCharged(share)));
  const unplaced = store
    .having('credit_transactions', 'customer_id', customer_id)
    // A cheque counts once it has cleared, and then pays by its shares alone, also one that was taken for a sale.
    .filter((row) => row.type === 'cheque' || (isPayment(row) && !paidSaleIdOf(row)))
    .map((row) => Math.max(0, 0 - balanceEffect(row) - placedOf(row)));
  const open = openDebtsOf(store, customer_id).filter(({ sale }) => sale.store_id === store_id);
  const balance = Number(store.get('customers', String(customer_id))?.credit_balance_cents ?? 0);
  return Math.max(0, balance + sumCents(unplaced, Number) - sumCents(open, ({ cents }) => cents));
}

/** Money that came while a cheque stood for a debt stays on the account. Now it pays that debt. Gives the sales. */
export function payInPlaceOf(write: Writer, store: Store, cheque: Row): string[] {
  const came = store
    .having('credit_transactions', 'customer_id', cheque.customer_id)
    .filter((row) => String(row.created_at) >= String(cheque.created_at));
  return came.flatMap((payment) => {
    const lines = planOntoDebts(store, payment).filter(({ saleId }) => !isEarlierBalanceLineId(saleId));
    for (const line of lines) putShare(write, payment, line, { is_placed: true });
    return lines.map(({ saleId }) => saleId);
  });
}

/** Since when the customer owes what no sale of this outlet explains. */
function earlierSince(store: Store, { customer_id, store_id }: Row): string | null {
  const isOfOutlet = (saleId: unknown) => store.get('sales', String(saleId))?.store_id === store_id;
  const times = store
    .having('credit_transactions', 'customer_id', customer_id)
    .filter((row) => balanceEffect(row) > 0 && !(row.transaction_id && isOfOutlet(row.transaction_id)))
    .map((row) => String(row.created_at));
  return times.sort()[0] ?? null;
}

export const putShare = (
  write: Writer,
  payment: Row,
  { saleId, amountCents }: AllocationLine,
  notes: RowNotes = {},
): Row =>
  write.put(isEarlierBalanceLineId(saleId) ? EARLIER_DEBT : 'payment_allocations', {
    id: randomUUID(),
    store_id: payment.store_id,
    customer_id: payment.customer_id,
    credit_transaction_id: payment.id,
    ...(!isEarlierBalanceLineId(saleId) && { sale_id: saleId }),
    amount_cents: amountCents,
    status: 'applied',
    recorded_by: payment.recorded_by ?? null,
    ...notes,
  });

/**
 * Money that pays no debt at all says so, until it does. Else it would be told as one that was paid. What came with a sale
 * keeps its note, by which the reports know it.
 */
export function noteIfCredit(write: Writer, store: Store, paymentId: unknown): void {
  const payment = store.get('credit_transactions', String(paymentId));
  const notes = typeof payment?.notes === 'string' ? payment.notes : null;
  const isCredit = payment !== undefined && freeOf(store, payment)[0] === 0 - Number(payment.amount_cents);
  if (!payment || payment.transaction_id || isCredit === isAddedToCreditNote(notes)) return;
  write.put('credit_transactions', {
    id: payment.id,
    notes: isCredit ? addedToCreditNote(null, notes) : paidDebtNote(notes),
  });
}

/**
 * What a till says of its payment comes before what was made of it here. Gives the orders that owe it again. One that was
 * called off and paid back keeps it: the money would count as taken at the door.
 */
export function releasePlaced(write: Writer, store: Store, paymentId: unknown): string[] {
  const isPaidBack = (saleId: unknown) => {
    const sale = store.get('sales', String(saleId));
    return sale !== undefined && isClosed(sale) && paidBackCents(store, sale) > 0;
  };
  const placed = store
    .having('payment_allocations', 'credit_transaction_id', String(paymentId))
    .filter((share) => share.is_placed && share.status === 'applied' && !isPaidBack(share.sale_id));
  for (const { id } of placed) write.derive('payment_allocations', { id, status: 'reversed' });
  return placed.map((share) => String(share.sale_id));
}

const EARLIER_DEBT = 'payment_balance_allocations';

/**
 * Of a payment on the account, also by a cheque that has cleared or with a sale that it doesn't pay, what pays nothing yet,
 * and its shares of what the customer owed from before: where too much was paid in all, somebody else had paid that already.
 */
function freeOf(store: Store, payment: Row): [unplaced: number, onEarlierDebt: Row[]] {
  if (payment.deleted_at || !isPaymentRow(payment) || paidSaleIdOf(payment)) return [0, []];
  const onEarlierDebt = sharesIn(EARLIER_DEBT, store, payment);
  const handedBack = balanceEffect(store.get('credit_transactions', voidReversalIdOf(payment)));
  return [0 - balanceEffect(payment) - handedBack - sum(sharesOf(store, payment)), onEarlierDebt];
}

const sharesIn = (table: string, store: Store, payment: Row): Row[] =>
  store.having(table, 'credit_transaction_id', payment.id).filter(isApplied);

const sharesOf = (store: Store, payment: Row): Row[] =>
  ['payment_allocations', EARLIER_DEBT].flatMap((table) => sharesIn(table, store, payment));
