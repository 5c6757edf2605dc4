import { cancelRestIdForSale, stableUuidFromSeed } from '../../../src/lib/ids/stable-ids';
import { areGoodsToCome, orderStatusForStage, parseStage } from '../../../src/lib/orders/fulfillment-stages';
import { STANDINGS, type Standing, standingByReturns } from '../../../src/lib/sales/standings';
import { wayBackOf } from '../../../src/lib/sales/tenders';
import { legCents, readUndoLegs, UNDO_CREDIT_KEY } from '../../../src/lib/sales/undo/legs';
import { type Json, notLater, type Row } from '../../data/rows';
import type { Store, Writer } from '../../data/store';
import { asInput, type Input } from '../../http/input';
import { type BeforeClose, beforeClose, sourceNotes } from '../orders/notes';
import { CANCEL_RESTS } from './credit';
import { nameOfPerson } from './escrow';
import { CLOSED, countPurchase, isReturn, returnedSaleOf } from './sales';

export const isClosed = (sale: Row | undefined): boolean => CLOSED.includes(String(sale?.lifecycle_status));

/** All that anybody ever gave back of a sale, also where it holds no more. */
export const returnsOf = (store: Store, sale: Row): Row[] =>
  store
    .having('transactions', 'payment_ref', String(sale.id))
    .filter((row) => row.store_id === sale.store_id && isReturn(row) && returnedSaleOf(row) === sale.id);

export const standingReturnsOf = (store: Store, sale: Row): Row[] =>
  returnsOf(store, sale).filter((row) => !CLOSED.includes(String(row.payment_status)));

/** By table, all that shows a sale at a till: one whose undoing is refused goes back to these. */
export function recordsOf(store: Store, sale: Row): { [table: string]: Row[] } {
  const ids = [sale, ...returnsOf(store, sale)].map(({ id }) => String(id));
  const records = (table: string) => [table, ids.flatMap((id) => store.get(table, id) ?? [])];
  return Object.fromEntries(['transactions', 'sales', 'orders'].map(records));
}

export const isRefundOfMissing = ({ metadata }: Input): boolean => asInput(metadata).optionId === 'refund_unsupplied';

/** A refund for what was never supplied stands in the way of no cancel or void. */
export const hasGoodsBack = (store: Store, sale: Row): boolean =>
  standingReturnsOf(store, sale).some((back) => !isRefundOfMissing(back));

/** Refunds that hold no more, as the goods weren't missing or the order stands, and whose money was paid. */
export const closedRefundsOf = (store: Store, sale: Row): Row[] =>
  returnsOf(store, sale).filter(
    (row) =>
      CLOSED.includes(String(row.payment_status)) &&
      sourceNotes(store.get('sales', String(row.id))).cancelledWithSale === true,
  );

export const returnedCentsOf = (returns: readonly Row[]): number =>
  returns.reduce((sum, back) => sum + Math.abs(Number(back.total_cents)), 0);

const paidBackIn = (record: unknown): number => legCents(readUndoLegs(record) ?? [], 'refund');

/** The money that went back to the customer of an order that was called off, in whatever way. */
export function paidBackCents(store: Store, sale: Row): number {
  const { paid_back_cents: byVoid } = beforeClose(sale);
  const isVoided = sale.lifecycle_status !== 'cancelled';
  const own = Number(byVoid ?? (isVoided ? (sale.paid_at_checkout_cents ?? 0) : paidBackIn(sale.source)));
  const refunds = [...standingReturnsOf(store, sale), ...closedRefundsOf(store, sale)];
  return refunds.reduce((sum, refund) => sum + paidBackIn(refund.metadata), own);
}

/** The one way in which a sale changes how it stands: in both of its records, with what else is to be written there. */
function writeStanding(
  write: Writer,
  store: Store,
  id: string,
  { payment_status, ...states }: Standing,
  { till, sale }: { till?: Row; sale?: Row } = {},
): void {
  if (store.get('transactions', id)) write.put('transactions', { id, payment_status, ...till });
  write.put('sales', { id, ...states, ...sale });
}

/** What follows from a recorded return: its sale says how much has come back, and the customer has bought that much less. */
export function bookReturn(write: Writer, store: Store, back: Row): void {
  const sale = store.get('sales', returnedSaleOf(back));
  if (!sale) return;
  markReturned(write, store, sale);
  write.put('sale_returns', {
    id: back.id,
    sale_id: sale.id,
    store_id: sale.store_id,
    total_refund_cents: returnedCentsOf([back]),
    status: 'completed',
    refund_status: 'completed',
    created_at: back.created_at,
  });
  countReturned(write, store, sale, back, 1);
}

function markReturned(write: Writer, store: Store, sale: Row): void {
  const returned = returnedCentsOf(standingReturnsOf(store, sale));
  const standing = standingByReturns(Number(sale.total_cents), returned);
  if (standing) writeStanding(write, store, String(sale.id), standing);
}

function countReturned(write: Writer, store: Store, sale: Row, back: Row, times: 1 | -1): void {
  const customer = store.get('customers', String(sale.customer_id));
  if (!customer) return;
  const purchases = Math.max(0, Number(customer.total_purchases_cents ?? 0) - times * returnedCentsOf([back]));
  write.derive('customers', { id: customer.id, total_purchases_cents: purchases });
}

/** The refund holds no more. What it paid stays paid. */
export function closeRefund(write: Writer, store: Store, refund: Row): void {
  const source = { ...asInput(store.get('sales', String(refund.id))?.source), cancelledWithSale: true };
  writeStanding(write, store, String(refund.id), STANDINGS.returnClosed, { sale: { source } });
}

/** Money that was refunded for missing goods, of which more had left than that till knew, is owed again. */
export function closeRefundOfSupplied(write: Writer, store: Store, sale: Row, refund: Row): void {
  closeRefund(write, store, refund);
  countReturned(write, store, sale, refund, -1);
  if (standingReturnsOf(store, sale).length > 0) {
    markReturned(write, store, sale);
    return;
  }
  writeStanding(write, store, String(sale.id), { ...STANDINGS.owed, lifecycle_status: lifecycleOf(sale) });
}

/** Of a refund that was refused, only the money is kept: it never held. */
const heldRefundsOf = (store: Store, sale: Row): Row[] =>
  closedRefundsOf(store, sale).filter(({ id }) => store.having('sale_items', 'sale_id', id).length > 0);

/** Refunds of missing goods that a colleague had packed, until it showed that another parcel has gone. */
export const suppliedRefundsOf = (store: Store, sale: Row): Row[] =>
  heldRefundsOf(store, sale).filter(isRefundOfMissing);

export function reopenRefunds(write: Writer, store: Store, sale: Row): void {
  for (const refund of suppliedRefundsOf(store, sale)) {
    reopenRefund(write, store, refund);
    markReturned(write, store, sale);
    countReturned(write, store, sale, refund, 1);
  }
}

function reopenRefund(write: Writer, store: Store, { id }: Row): void {
  const { cancelledWithSale: _paid, ...source } = asInput(store.get('sales', String(id))?.source);
  writeStanding(write, store, String(id), STANDINGS.returnHolds, { sale: { source } });
}

const lifecycleOf = ({ lifecycle_status: state, fulfillment_status: stage }: Row): string =>
  state === 'returned' ? (['delivered', 'fulfilled'].includes(String(stage)) ? 'completed' : 'open') : String(state);

interface PaidBack {
  id: string;
  at: string;
  by: Json;
  /** As the till noted it, with what became of the money. */
  record: Input;
  /** How much of this money is in the books already. */
  besides?: number;
}

/** Money that was handed out for an undoing that doesn't hold: it is missing in the drawer, and the customer has it. */
export function notePaidBack(
  write: Writer,
  store: Store,
  sale: Row,
  { id, by, record, besides = 0, ...paid }: PaidBack,
): void {
  const at = notLater(paid.at, store.now().toISOString());
  let known = besides;
  const refunds = (readUndoLegs(record) ?? []).filter(({ kind }) => kind === 'refund');
  const money = refunds.map((leg) => {
    const off = Math.min(known, leg.amountCents);
    known -= off;
    return { ...leg, amountCents: leg.amountCents - off };
  });
  const cents = legCents(money, 'refund');
  if (cents === 0 || store.get('transactions', id)) return;
  const source = {
    ...record,
    type: 'return',
    undo: true,
    originalTransactionId: sale.id,
    undoLegs: { money },
    refundCents: cents,
    cancelledWithSale: true,
    platform: 'pos',
    channel: 'in_store',
  };
  const shared = {
    id,
    store_id: sale.store_id,
    customer_id: sale.customer_id ?? null,
    cashier_id: by,
    subtotal_cents: -cents,
    tax_cents: 0,
    discount_cents: 0,
    total_cents: -cents,
    payment_method: String(money[0]?.method ?? 'cash'),
    payment_ref: sale.id,
    created_at: at,
  };
  write.put('transactions', {
    ...shared,
    total_amount_cents: -cents,
    payment_status: 'cancelled',
    metadata: { ...source, fulfillment_status: 'not_required', source },
  });
  write.put('sales', {
    ...shared,
    recorded_by: by,
    merchant_id: store.get('stores', String(sale.store_id))?.merchant_id,
    channel: 'in_store',
    origin_platform: 'pos',
    lifecycle_status: 'cancelled',
    fulfillment_status: 'not_required',
    buyer_payment_status: 'paid',
    store_funds_status: 'received',
    source,
    placed_at: at,
  });
}

export interface Closing {
  state: 'cancelled' | 'voided';
  at: string;
  by: Json;
  reason?: string | null;
  /** What is kept with the order: who did it, and where the money went. */
  record?: Input;
  /** Of a void, which lists no money: what the till gave back. */
  paidBackCents?: number;
  /** The till's record, where it has heard of this already. */
  before?: Row;
}

/** Ends an order or a sale in all of its records. What becomes of its goods and its account follows from that. */
export function closeSale(write: Writer, store: Store, sale: Row, closing: Closing): void {
  const { state, by, reason = null, record = {}, paidBackCents: paid_back_cents } = closing;
  const at = notLater(closing.at, store.now().toISOString());
  const id = String(sale.id);
  const till = store.get('transactions', id);
  const isOpen = state === 'cancelled' || sale.lifecycle_status === 'open';
  const stage = isOpen && { fulfillment_status: 'cancelled' };
  const before_close: BeforeClose = {
    by,
    at,
    paid_back_cents,
    payment_status: (closing.before ?? till)?.payment_status,
    fulfillment_status: sale.fulfillment_status,
    before_edit: sourceNotes(store.get('sales', id)).before_edit,
  };
  const metadata = {
    ...asInput(till?.metadata),
    ...record,
    ...stage,
    ...(isOpen && { fulfillmentStatus: 'cancelled' }),
  };
  const source = { ...asInput(sale.source), ...record };
  if (store.get('orders', id)) write.put('orders', { id, status: 'cancelled', fulfillment_status: 'cancelled' });
  writeStanding(write, store, id, STANDINGS[state], {
    till: { metadata },
    sale: { ...stage, cancelled_at: at, cancel_reason: reason, source, before_close },
  });
  write.put(CANCEL_RESTS, { id: cancelRestIdForSale(id), store_id: sale.store_id, sale_id: id });
  const refunds = standingReturnsOf(store, sale);
  countPurchase(write, store, { ...sale, total_cents: Number(sale.total_cents) - returnedCentsOf(refunds) }, -1);
  for (const refund of refunds) closeRefund(write, store, refund);
}

/** One till gave store credit for the order, and another the money: the customer has the money, and once. */
export function voidInPlaceOfCancel(write: Writer, store: Store, sale: Row, paid_back_cents: number): void {
  const { source } = sale;
  if (sale.lifecycle_status !== 'cancelled' || paid_back_cents <= paidBackIn(source)) return;
  const before_close: BeforeClose = { ...beforeClose(sale), paid_back_cents };
  writeStanding(write, store, String(sale.id), STANDINGS.voided, { sale: { before_close, source } });
}

/** Then a hand-over that hadn't heard of it stands. */
export function wasCalledOffOnItsWay(sale: Row | undefined): sale is Row {
  const { fulfillment_status: seen } = beforeClose(sale);
  return isClosed(sale) && areGoodsToCome(seen);
}

/**
 * Whoever called it off hadn't heard that it was being handed over. All that fell with it stands again, and what it was
 * to pay of older sales does not. Gives those.
 */
export function reopenSale(write: Writer, store: Store, sale: Row): string[] {
  const id = String(sale.id);
  const before = beforeClose(sale);
  const called_off = { at: before.at, by: nameOfPerson(store, before.by), reason: sale.cancel_reason ?? null };
  const { undo, cancel_store_credit_cents: _credit, ...source } = asInput(sale.source);
  const refunds = heldRefundsOf(store, sale);
  const {
    undo: _undo,
    before_void,
    voided_at,
    voided_by,
    cancel_store_credit_cents: _,
    ...metadata
  } = asInput(store.get('transactions', id)?.metadata);
  const stage = parseStage(String(before.fulfillment_status ?? 'placed'));
  if (store.get('orders', id))
    write.put('orders', { id, status: orderStatusForStage(stage), fulfillment_status: stage });
  writeStanding(write, store, id, STANDINGS.owed, {
    till: { ...(before.payment_status && { payment_status: before.payment_status }), metadata },
    sale: {
      lifecycle_status: 'open',
      fulfillment_status: before.fulfillment_status ?? 'placed',
      cancelled_at: null,
      cancel_reason: null,
      before_close: null,
      source: { ...source, called_off, ...(before.before_edit && { before_edit: before.before_edit }) },
    },
  });
  for (const refund of refunds) reopenRefund(write, store, refund);
  countPurchase(write, store, { ...sale, total_cents: Number(sale.total_cents) - returnedCentsOf(refunds) });
  notePaidBackByClosing(write, store, sale, asInput(undo));
  return undo ? dropCreditOf(write, store, sale, asInput(undo).undoId) : [];
}

/** The store credit that an undoing gives pays older sales, by shares that travel by themselves. */
function dropCreditOf(write: Writer, store: Store, sale: Row, undoId: unknown): string[] {
  write.put('refused_returns', { id: `${sale.store_id}:undo:${undoId}`, store_id: sale.store_id });
  const shares = store
    .having('use_credit_allocations', 'customer_id', sale.customer_id)
    .filter((share) => share.idempotency_key === `${UNDO_CREDIT_KEY}${undoId}` && share.status === 'applied');
  for (const { id } of shares) write.put('use_credit_allocations', { id, status: 'reversed' });
  return shares.map((share) => String(share.sale_id));
}

function notePaidBackByClosing(write: Writer, store: Store, sale: Row, undo: Input): void {
  const { at, by = null, paid_back_cents: cents } = beforeClose(sale);
  if (sale.lifecycle_status === 'voided')
    notePaidBackByVoid(write, store, sale, { at: String(at), by, cents: Number(cents ?? 0) });
  else notePaidBack(write, store, sale, { id: String(undo.undoId), at: String(at), by, record: undo });
}

/**
 * Several tills have called it off. What each of them paid out has left its drawer, but a void means the same money as one
 * of the cancels.
 */
export function notePaidBackByCancel(write: Writer, store: Store, sale: Row, paid: Omit<PaidBack, 'besides'>): void {
  if (sale.lifecycle_status === 'cancelled') {
    notePaidBack(write, store, sale, paid);
    return;
  }
  const { cancels_paid_cents: { [paid.id]: _again, ...others } = {}, ...before } = beforeClose(sale);
  const told = Object.values(others).reduce((sum, cents) => sum + cents, paidBackIn(sale.source));
  notePaidBack(write, store, sale, { ...paid, besides: Math.max(0, paidBackCents(store, sale) - told) });
  const cancels_paid_cents = { ...others, [paid.id]: paidBackIn(paid.record) };
  const before_close: BeforeClose = { ...before, cancels_paid_cents };
  write.derive('sales', { id: sale.id, before_close });
}

/** A void lists no money: it gives back what the sale had taken. */
export function notePaidBackByVoid(
  write: Writer,
  store: Store,
  sale: Row,
  { at, by, cents }: { at: string; by: Json; cents: number },
): void {
  const paidBy = String(sale.payment_method);
  // What a cheque sale takes at once is the cash beside the cheque.
  const method = paidBy === 'cheque' ? 'cash' : (wayBackOf(paidBy) ?? paidBy);
  const record = { undoLegs: { money: [{ kind: 'refund', method, amountCents: cents }] }, refundLabel: 'Sale voided' };
  notePaidBack(write, store, sale, { id: stableUuidFromSeed(`vesk:void-paid-back:${sale.id}`), at, by, record });
}
