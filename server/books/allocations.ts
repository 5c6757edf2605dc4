import type { Row } from '../data/rows';
import type { Store, Writer } from '../data/store';
import { spendsStoreCredit } from './credit';

const SHARES = ['payment_allocations', 'use_credit_allocations'];

const sum = (rows: readonly Row[]) => rows.reduce((total, row) => total + Number(row.amount_cents ?? 0), 0);

export function appliedTo(store: Store, sale: Row): number {
  return SHARES.reduce(
    (total, table) =>
      total +
      sum(
        store
          .ofOutlet(table, String(sale.store_id))
          .filter((row) => row.sale_id === sale.id && row.status === 'applied' && !row.deleted_at),
      ),
    0,
  );
}

/** What a customer still owed on a sale when the till closed it. */
export function owedAtCheckout(store: Store, sale: Row): number {
  const debits = store
    .ofOutlet('credit_transactions', String(sale.store_id))
    .filter(
      (row) =>
        row.transaction_id === sale.id && row.type === 'debit' && Number(row.amount_cents) > 0 && !row.deleted_at,
    );
  const debts = debits.filter((row) => !spendsStoreCredit(row));
  if (debts.length > 0) return sum(debts);
  const paid = Number(sale.paid_at_checkout_cents ?? 0) + sum(debits.filter(spendsStoreCredit));
  return Math.max(0, Number(sale.total_cents ?? 0) - paid);
}

/**
 * Brings what a sale says of its payment in line with the shares that pay it. It raises the version, without which the
 * other tills would keep their copy.
 */
export function settleSale(write: Writer, store: Store, saleId: string): void {
  const sale = store.get('sales', saleId);
  if (!sale) return;
  const total = Number(sale.total_cents ?? 0);
  const paid = Math.min(total, total - owedAtCheckout(store, sale) + appliedTo(store, sale));
  write.put('sales', {
    id: saleId,
    amount_paid_cents: paid,
    buyer_payment_status: paid >= total ? 'paid' : paid > 0 ? 'partially_paid' : 'unpaid',
    store_funds_status: paid >= total ? 'received' : 'not_received',
  });
}
