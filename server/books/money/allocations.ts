import type { Row } from '../../data/rows';
import type { Store, Writer } from '../../data/store';
import { spendsStoreCredit } from './credit';
import { heldFundsOf } from './escrow';
import { CLOSED } from './sales';

const SHARES = ['payment_allocations', 'use_credit_allocations'];

const sum = (rows: readonly Row[]) => rows.reduce((total, row) => total + Number(row.amount_cents ?? 0), 0);

export function appliedTo(store: Store, sale: Row, exceptId?: unknown): number {
  return SHARES.reduce(
    (total, table) =>
      total +
      sum(
        store
          .having(table, 'sale_id', sale.id)
          .filter((row) => row.id !== exceptId && row.status === 'applied' && !row.deleted_at),
      ),
    0,
  );
}

export const ORDER_EDITED_NOTE = 'Order edited';

/** With what an edit of the order took off them. */
const debitsOf = (store: Store, sale: Row): Row[] =>
  store
    .having('credit_transactions', 'transaction_id', sale.id)
    .filter(
      (row) =>
        !row.deleted_at && ((row.type === 'debit' && Number(row.amount_cents) > 0) || row.notes === ORDER_EDITED_NOTE),
    );

/** What a customer still owed on a sale when the till closed it. */
export function owedAtCheckout(store: Store, sale: Row): number {
  const debits = debitsOf(store, sale);
  const debts = debits.filter((row) => !spendsStoreCredit(row));
  if (debts.length > 0) return sum(debts);
  const paid = Number(sale.paid_at_checkout_cents ?? 0) + sum(debits.filter(spendsStoreCredit));
  return Math.max(0, Number(sale.total_cents ?? 0) - paid);
}

/** Or put back, after the return was refused. */
export const isTakenOffByReturn = (row: Row): boolean =>
  /^(Return: goods taken off amount owed|Compensate rejected return)/.test(String(row.notes));

const takenOffByReturns = (store: Store, sale: Row): number =>
  0 -
  sum(
    store
      .having('credit_transactions', 'transaction_id', sale.id)
      .filter((row) => !row.deleted_at && isTakenOffByReturn(row)),
  );

/** At the door, an order is paid once all that was supplied is. */
function isOnlyUnsupplied(sale: Row, restCents: number): boolean {
  const shortCents = Number(sale.short_supply_goods_cents ?? 0);
  return sale.payment_method === 'cod' && restCents <= shortCents && shortCents < Number(sale.total_cents);
}

/** What neither a share nor a return has settled. */
const unsettledOn = (store: Store, sale: Row, exceptId?: unknown): number =>
  Math.max(0, owedAtCheckout(store, sale) - takenOffByReturns(store, sale) - appliedTo(store, sale, exceptId));

/** Money that was collected for the sale itself needs no share. */
function stillOwedOn(store: Store, sale: Row): number {
  const rest = unsettledOn(store, sale);
  return sale.collected_at || isOnlyUnsupplied(sale, rest) ? 0 : rest;
}

/** An order that was never booked on the account is no part of the due. */
const salesOnAccount = (store: Store, customerId: unknown): Row[] =>
  store
    .having('sales', 'customer_id', String(customerId))
    .filter((sale) => !sale.deleted_at && !['cancelled', 'voided'].includes(String(sale.lifecycle_status)))
    .filter((sale) => debitsOf(store, sale).some((row) => !spendsStoreCredit(row)));

/** The customer's sales that still owe. */
export const openDebtsOf = (store: Store, customerId: unknown): { sale: Row; cents: number }[] =>
  salesOnAccount(store, customerId)
    .map((sale) => ({ sale, cents: stillOwedOn(store, sale) }))
    .filter(({ cents }) => cents > 0);

/** Store credit that isn't on a sale yet: the balance has set it against the debts, so they ask for more than is due. */
export function unplacedStoreCredit(store: Store, customerId: unknown, exceptId?: unknown): number {
  const customer = store.get('customers', String(customerId));
  if (!customer) return 0;
  const open = salesOnAccount(store, customerId).reduce((total, sale) => total + unsettledOn(store, sale, exceptId), 0);
  return Math.max(0, open - Math.max(0, Number(customer.credit_balance_cents ?? 0)));
}

/**
 * Brings what a sale says of its payment in line with the shares that pay it. It raises the version, without which the
 * other tills would keep their copy.
 */
export function settleSale(write: Writer, store: Store, saleId: string): void {
  const sale = store.get('sales', saleId);
  if (!sale || Number(sale.total_cents) < 0 || CLOSED.includes(String(sale.buyer_payment_status))) return;
  const returned = takenOffByReturns(store, sale);
  const total = Number(sale.total_cents ?? 0) - returned;
  const owed = Math.max(0, owedAtCheckout(store, sale) - returned);
  const open = stillOwedOn(store, sale);
  // As on the tills: store credit is no money paid on a sale, but one that was paid off later says its whole total.
  const credit = sum(debitsOf(store, sale).filter(spendsStoreCredit));
  const paid = open === 0 && owed > 0 ? total : Math.max(0, total - open - credit);
  write.put('sales', {
    id: saleId,
    amount_paid_cents: paid,
    ...(!String(sale.buyer_payment_status).endsWith('refunded') && {
      buyer_payment_status: open === 0 ? 'paid' : paid > 0 ? 'partially_paid' : 'unpaid',
    }),
    store_funds_status:
      open === 0 && (total > 0 || returned === 0) ? (heldFundsOf(store, saleId, paid) ?? 'received') : 'not_received',
  });
}

/** The money of a sale was collected after the till closed it. What stands on an account is paid by shares alone. */
export function markPaid(write: Writer, store: Store, saleId: string, collectedAt?: string): void {
  const sale = store.get('sales', saleId);
  if (!sale) return;
  const isOnAccount = sale.payment_method === 'on_account' && debitsOf(store, sale).length > 0;
  if (isOnAccount && owedAtCheckout(store, sale) > appliedTo(store, sale) + takenOffByReturns(store, sale)) return;
  // A till may tell of it hours later, when its cash has long been counted.
  const now = store.now().toISOString();
  const at = collectedAt && collectedAt < now ? collectedAt : now;
  if (!String(sale.buyer_payment_status).endsWith('refunded')) {
    write.put('transactions', { id: saleId, payment_status: 'completed' });
  }
  write.derive('sales', {
    id: saleId,
    collected_at: at,
    buyer_paid_at: sale.buyer_paid_at ?? at,
    store_funds_received_at: sale.store_funds_received_at ?? at,
    ...(['delivered', 'fulfilled'].includes(String(sale.fulfillment_status)) && { lifecycle_status: 'completed' }),
  });
  settleSale(write, store, saleId);
}

/** What a cheque that failed was to pay is owed again. */
export function setSharesAside(write: Writer, store: Store, payment: Row): void {
  for (const table of ['payment_allocations', 'payment_balance_allocations']) {
    for (const share of store.ofOutlet(table, String(payment.store_id))) {
      if (share.credit_transaction_id !== payment.id || share.status === 'reversed') continue;
      // The till that reports the cheque sends the same step for its shares, which mustn't find them outdated.
      write.derive(table, { id: share.id, status: 'reversed' });
      if (typeof share.sale_id === 'string') settleSale(write, store, share.sale_id);
    }
  }
}
