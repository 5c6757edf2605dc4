/*
 * Applies what tills send about money: shares that split a payment or store credit, and cash
 * counts at shift end. A share is merged with its stored row and, when it counts and its money has
 * changed, measured against the payment, the order or the earlier balance. It is then written
 * whole, cut to what is open, or refused. After the write the sales it touches are settled, so
 * settling works from the stored share. A cash count is taken from its own seller and stays fixed
 * once confirmed.
 */
import { canDecideOrphanPayment } from '../../../src/lib/sync/review/allocation-review';
import { gateRoleOf } from '../../auth/roles';
import {
  noteIfCredit,
  openFromBefore,
  openOn,
  releasePlaced,
  unplacedStoreCredit,
} from '../../books/money/allocations';
import { recordCashUp } from '../../books/money/cash-ups';
import { chequeStatus } from '../../books/money/credit';
import { settleOrder } from '../../books/orders/settle-order';
import type { Row } from '../../data/rows';
import type { Writer } from '../../data/store';
import { asInput, requiredCents } from '../../http/input';
import { type Books, type Entity, momentOf, type Operation, Refused, waitsForPerson } from '../operation';
import { denied } from '../rights';
import { columnsOf, currentRow, putPayload, refuseForeignRow, requireRealId, rowOf } from '../rules';
import { withKnownCustomer } from './customers';

/**
 * A change in one of these columns makes a share news, to be measured again. Null and undefined
 * count as equal there.
 */
const SHARE_MONEY = ['status', 'amount_cents', 'sale_id', 'credit_transaction_id', 'deleted_at'];

/** How a payment is split: onto sales, or onto the earlier balance. */
const allocations = (table: string): Entity => ({
  permission: () => ['payments:process', 'sales:create'],
  apply(operation, books) {
    const { payload, entityId, outlet } = operation;
    requireRealId(entityId);
    checkDecider(operation, books);
    const before = currentRow({ table, key: entityId }, operation, books);
    // A new share is applied unless the payload gives another status. The id and store come last,
    // so the payload can't override them.
    const columns: Row = {
      ...(!before && { status: 'applied' }),
      ...withKnownCustomer(columnsOf(payload), operation, books),
      id: entityId,
      store_id: outlet.id,
    };
    // A payload may carry only some columns, so the checks run on the stored row with the sent
    // columns laid over it.
    const share = { ...before, ...columns };
    refuseForeignRow('sales', share.sale_id, operation, books);
    refuseForeignRow('credit_transactions', share.credit_transaction_id, operation, books);
    // Set on both: `columns` is what gets written, `share` is what `counts` reads next. Otherwise
    // a bounced cheque would run into the retriable refusal for cheques that haven't cleared.
    if (isOfFailedCheque(share, books)) columns.status = share.status = 'reversed';
    // A share that was given up names no money any more that has to be there.
    const counts = share.status !== 'reversed' && operation.kind !== 'delete';
    // The same share sent twice is no news the second time, so it isn't measured or cut again.
    const isNews = SHARE_MONEY.some((column) => (share[column] ?? null) !== (before?.[column] ?? null));
    const released = counts && isNews ? releasePlaced(books.write, books.store, share.credit_transaction_id) : [];
    const openCents = counts && isNews ? checkShare(table, share, operation, books) : undefined;
    // With 5000 sent and 3000 open, 3000 is written and the sender gets a `reduced` correction.
    // With 3000 or more open for a share of 3000, nothing is cut.
    const isCut = openCents !== undefined && openCents < Number(share.amount_cents);
    if (isCut) columns.amount_cents = openCents;
    const row = putPayload(table, operation, books, columns);
    // A share before this one may have been refused.
    if (counts && table !== 'use_credit_allocations') noteIfCredit(books.write, books.store, row.credit_transaction_id);
    // A share moved from one sale to another changes what both owe, so both are settled. The set
    // settles a repeated id once, and a share without a sale is skipped.
    for (const saleId of new Set([before?.sale_id, row.sale_id, ...released])) {
      if (typeof saleId === 'string') settleOrder(books.write, books.store, saleId);
    }
    return { row, ...(isCut && { correction: { kind: 'reduced', note: shareCutNote(share, books) } }) };
  },
});

/** Its till may have taken many payments by now. */
const shareCutNote = ({ customer_id, sale_id }: Row, { store }: Books): string =>
  `${store.get('customers', String(customer_id))?.name ?? 'The customer'} owed less ${sale_id ? 'on the order' : 'from before'} than it was to pay. The rest is their credit.`;

function isOfFailedCheque(share: Row, { store }: Books): boolean {
  const payment = store.get('credit_transactions', String(share.credit_transaction_id));
  return payment?.type === 'cheque' && ['bounced', 'cancelled'].includes(chequeStatus(payment));
}

/** What becomes of a payment whose order is missing is for an owner or manager to say. */
function checkDecider({ payload, outlet, isVouchedBy }: Operation, { store }: Books): void {
  const { decided_by: decider, author_token: token } = asInput(payload.review_decision);
  if (decider === undefined) return;
  const member = store.ofOutlet('store_members', outlet.id).find((row) => row.user_id === decider);
  // The decider must be a member of this outlet, hold a role that may decide, and be vouched for
  // by the token. If one of these fails, the operation is refused but may be retried.
  if (member && canDecideOrphanPayment(gateRoleOf(member)) && isVouchedBy(decider, token)) return;
  throw new Refused(undefined, 'An owner or manager has to decide this.', {
    reason: 'allocation_decider_unverified',
    retriable: true,
  });
}

/** Gives what is open on the order: somebody else may have paid for it meanwhile. */
function checkShare(table: string, share: Row, operation: Operation, books: Books): number | undefined {
  const { outlet } = operation;
  const { store } = books;
  const amount = requiredCents(share, 'amount_cents');
  const refuse = (code: string, message: string) => new Refused(code, message, { reason: 'allocation_rejected' });
  // Store credit shares skip the checks against a payment; the credit the customer still holds
  // limits them further down.
  if (table !== 'use_credit_allocations') {
    const payment = rowOf('credit_transactions', share.credit_transaction_id, operation, books);
    if (!payment) throw new Refused(undefined, 'The payment of this share has not arrived yet.', { retriable: true });
    if (payment.type === 'cheque' && share.status === 'applied' && chequeStatus(payment) !== 'cleared') {
      throw new Refused(undefined, 'The cheque of this share has not cleared yet.', { retriable: true });
    }
    // One payment can be split over both tables, so both are added up. The share itself is left
    // out, or changing it would count it twice.
    const shares = ['payment_allocations', 'payment_balance_allocations']
      .flatMap((name) => store.ofOutlet(name, outlet.id))
      .filter((row) => row.id !== share.id)
      .filter((row) => row.credit_transaction_id === payment.id && row.status === 'applied' && !row.deleted_at);
    const split = shares.reduce((total, row) => total + Number(row.amount_cents), 0);
    // Payments are stored as negative amounts. With -5000 paid and 3000 in other shares, 2000 more
    // fits and 2001 is refused.
    if (split + amount > -Number(payment.amount_cents)) {
      throw refuse('ALLOCATION_OVER_PAYMENT', 'Total allocated exceeds payment amount');
    }
    if (table === 'payment_balance_allocations') {
      // A share that isn't applied gets its own amount back as open, so it is never cut.
      const open = share.status === 'applied' ? openFromBefore(store, payment, share.id) : amount;
      if (open > 0) return open;
      // The throw skips the note that `apply` makes after writing, so the refusal carries it as a
      // function for whoever holds a writer.
      const remember = (write: Writer) => noteIfCredit(write, store, payment.id);
      throw Object.assign(refuse('ALLOCATION_OVER_PAYMENT', 'The earlier balance was paid already'), { remember });
    }
  }
  if (store.get('refused_returns', `${outlet.id}:${String(share.idempotency_key)}`)) {
    throw refuse('ALLOCATION_OVER_PAYMENT', 'The return that was to pay this was refused');
  }
  const sale = rowOf('sales', share.sale_id, operation, books);
  if (!sale) throw new Refused(undefined, 'The order of this share has not arrived yet.', { retriable: true });
  if (sale.lifecycle_status === 'cancelled' || sale.lifecycle_status === 'voided') {
    throw refuse('ALLOCATION_ORDER_CANCELLED', 'Order is cancelled or voided');
  }
  const open = openOn(store, sale, share.id);
  // Store credit is all or nothing: above the open amount it is refused. Other shares are refused
  // only when nothing is open, and are otherwise cut by `apply`.
  if (open === 0 || (amount > open && table === 'use_credit_allocations')) {
    const remember = (write: Writer) => noteIfCredit(write, store, share.credit_transaction_id);
    throw Object.assign(refuse('ALLOCATION_OVER_ORDER', 'Allocation exceeds order remaining balance'), { remember });
  }
  if (table === 'use_credit_allocations' && amount > unplacedStoreCredit(store, sale.customer_id, share.id)) {
    throw refuse('ALLOCATION_OVER_PAYMENT', 'The customer does not hold this much store credit');
  }
  return open;
}

/** Cash counted at the end of a shift: only the seller can say what was in the drawer, and nobody changes it later. */
const cashUps: Entity = {
  permission: () => 'sales:create',
  apply(operation, books) {
    const { payload, author } = operation;
    const seller = payload.seller_user_id;
    // A payload that names no seller passes, since the count is recorded under the author either
    // way.
    if (typeof seller === 'string' && seller.toLowerCase() !== author.id.toLowerCase()) {
      throw waitsForPerson(books.store, operation.outlet.id, seller, 'CASH_UP_NOT_SELF');
    }
    refuseForeignRow('cash_ups', operation.entityId, operation, books);
    const known = rowOf('cash_ups', operation.entityId, operation, books);
    if (operation.kind !== 'create' || (known && known.seller_user_id !== author.id)) throw denied('cash_up:confirm');
    // A confirmed count sent again gets the stored row back and isn't recorded anew.
    if (known?.confirmed_at) return { row: known };
    // Sent again, it says what it said at first. What the server expects may have grown by sales that came later.
    const { period_end, client_created_at: counted = period_end } = payload;
    // A stored count wins over the payload. On the first one, the period ends when the device made
    // the count, or at the sent `period_end` if that time is missing.
    const said = known ?? { ...payload, period_end: momentOf(counted, operation) };
    const count = { id: operation.entityId, storeId: operation.outlet.id, sellerId: author.id, said };
    return { row: recordCashUp(books.write, books.store, count) };
  },
};

export const MONEY: Record<string, Entity> = {
  payment_allocations: allocations('payment_allocations'),
  payment_balance_allocations: allocations('payment_balance_allocations'),
  use_credit_allocations: allocations('use_credit_allocations'),
  cash_ups: cashUps,
};
