import { appliedTo, owedAtCheckout, settleSale } from '../../books/allocations';
import { chequeStatus, postCredit, spendsStoreCredit } from '../../books/credit';
import type { Row } from '../../data/rows';
import { asInput } from '../../http/input';
import { type Books, type Entity, type Operation, Refused } from '../operation';
import { columnsOf, currentRow, putPayload, requireRealId, rowOf, waitFor } from '../rules';
import { customerIdOf, withKnownCustomer } from './customers';

/** The customer ledger. */
const creditTransactions: Entity = {
  permission: () => ['payments:process', 'sales:create'],
  apply(operation, books) {
    const { entityId, outlet, payload } = operation;
    requireRealId(entityId);
    const customerId = customerIdOf(payload.customer_id, books.store);
    const before = currentRow({ table: 'credit_transactions', key: entityId }, operation, books);
    if (!before && !rowOf('customers', customerId, operation, books)) throw waitFor('customers', customerId);
    const columns: Row = {
      ...columnsOf(payload),
      id: entityId,
      store_id: outlet.id,
      customer_id: customerId,
    };
    if (operation.kind === 'delete') columns.deleted_at = operation.queuedAt;
    if (before) checkCheque(before, columns);
    else checkDebt(columns, books);
    const row = postCredit(books.write, books.store, columns);
    if (typeof row.transaction_id === 'string') settleSale(books.write, books.store, row.transaction_id);
    return { row };
  },
};

function checkCheque(before: Row, columns: Row): void {
  if (before.type !== 'cheque') return;
  const [from, to] = [chequeStatus(before), chequeStatus({ ...before, ...columns })];
  if (to === 'cancelled' && (from === 'cleared' || from === 'bounced')) {
    throw new Refused('CHEQUE_CANCEL_REJECTED', `This cheque has ${from} already.`, { row: before });
  }
}

function checkDebt(row: Row, { store }: Books): void {
  const amount = Number(row.amount_cents ?? 0);
  const customer = store.get('customers', String(row.customer_id));
  if (row.type !== 'debit' || amount <= 0 || !customer) return;
  const balance = Number(customer.credit_balance_cents ?? 0);
  if (spendsStoreCredit(row)) {
    if (customer.is_default)
      throw new Refused('WALK_IN_STORE_CREDIT', 'A walk-in cannot receive or spend store credit.');
    if (-balance < amount) throw new Refused('STORE_CREDIT_OVERSPEND', 'The customer has less store credit than this.');
    return;
  }
  const settings = store.get('store_settings', String(row.store_id));
  const profile = store.get('customer_profiles', String(customer.profile_id));
  const limit = profile?.credit_limit_cents ?? settings?.default_credit_limit_cents;
  const blocks = settings?.block_business_credit_limit === 1 || settings?.block_business_credit_limit === true;
  if (blocks && !customer.is_default && typeof limit === 'number' && balance + amount > limit) {
    throw new Refused('CREDIT_LIMIT', 'This sale would put this customer over the credit limit.', {
      limit_cents: limit,
    });
  }
}

/** How a payment is split: onto sales, or onto the earlier balance. */
const allocations = (table: string): Entity => ({
  permission: () => ['payments:process', 'sales:create'],
  apply(operation, books) {
    const { payload, entityId, outlet } = operation;
    requireRealId(entityId);
    checkDecider(operation, books);
    const before = currentRow({ table, key: entityId }, operation, books);
    // A share that was given up names no money any more that has to be there.
    if (!before && payload.status !== 'reversed') checkShare(table, operation, books);
    const row = putPayload(table, operation, books, {
      status: 'applied',
      ...withKnownCustomer(columnsOf(payload), books.store),
      id: entityId,
      store_id: outlet.id,
    });
    if (typeof row.sale_id === 'string') settleSale(books.write, books.store, row.sale_id);
    return { row };
  },
});

/** What becomes of a payment whose order is missing is for an owner or manager to say. */
function checkDecider({ payload, outlet, isVouchedBy }: Operation, { store }: Books): void {
  const { decided_by: decider, author_token: token } = asInput(payload.review_decision);
  if (decider === undefined) return;
  const member = store.ofOutlet('store_members', outlet.id).find((row) => row.user_id === decider);
  if (['owner', 'manager'].includes(String(member?.role)) && isVouchedBy(decider, token)) return;
  throw new Refused(undefined, 'An owner or manager has to decide this.', {
    reason: 'allocation_decider_unverified',
    retriable: true,
  });
}

function checkShare(table: string, operation: Operation, books: Books): void {
  const { payload, outlet } = operation;
  const { store } = books;
  const amount = Number(payload.amount_cents ?? 0);
  const refuse = (code: string, message: string) => new Refused(code, message, { reason: 'allocation_rejected' });
  if (table !== 'use_credit_allocations') {
    const payment = rowOf('credit_transactions', payload.credit_transaction_id, operation, books);
    if (!payment) throw new Refused(undefined, 'The payment of this share has not arrived yet.', { retriable: true });
    const shares = ['payment_allocations', 'payment_balance_allocations']
      .flatMap((name) => store.ofOutlet(name, outlet.id))
      .filter((row) => row.credit_transaction_id === payment.id && row.status === 'applied' && !row.deleted_at);
    const split = shares.reduce((total, row) => total + Number(row.amount_cents), 0);
    if (split + amount > Math.abs(Number(payment.amount_cents))) {
      throw refuse('ALLOCATION_OVER_PAYMENT', 'Total allocated exceeds payment amount');
    }
  }
  if (table === 'payment_balance_allocations') return;
  const sale = rowOf('sales', payload.sale_id, operation, books);
  if (!sale) throw new Refused(undefined, 'The order of this share has not arrived yet.', { retriable: true });
  if (sale.lifecycle_status === 'cancelled' || sale.lifecycle_status === 'voided') {
    throw refuse('ALLOCATION_ORDER_CANCELLED', 'Order is cancelled or voided');
  }
  if (appliedTo(store, sale) + amount > owedAtCheckout(store, sale)) {
    throw refuse('ALLOCATION_OVER_ORDER', 'Allocation exceeds order remaining balance');
  }
}

/** Cash counted at the end of a shift: only the seller can say what was in the drawer. */
const cashUps: Entity = {
  permission: () => 'sales:create',
  apply(operation, books) {
    const { payload, author } = operation;
    const seller = payload.seller_user_id;
    if (typeof seller === 'string' && seller.toLowerCase() !== author.id.toLowerCase()) {
      throw new Refused('CASH_UP_NOT_SELF', 'This count waits for the person who made it to sign in.', {
        released_by: 'author_sign_in',
        author_user_id: seller,
      });
    }
    const columns = { ...columnsOf(payload), id: operation.entityId, store_id: operation.outlet.id };
    return { row: putPayload('cash_ups', operation, books, columns) };
  },
};

export const MONEY: Record<string, Entity> = {
  credit_transactions: creditTransactions,
  payment_allocations: allocations('payment_allocations'),
  payment_balance_allocations: allocations('payment_balance_allocations'),
  use_credit_allocations: allocations('use_credit_allocations'),
  cash_ups: cashUps,
};
