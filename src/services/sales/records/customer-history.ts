import { presentCustomerPurchases } from '@/lib/customers/purchases';
import { loadSaleLinkedLedgerBySale } from '@/services/receivables/sale-ledger';
import { loadCustomerStatementSources } from '@/services/receivables/statement';
import { listCustomerOutletSales } from './sale-records';

export const CUSTOMER_HISTORY_TABLES = [
  'customers',
  'sales',
  'transactions',
  'credit_transactions',
  'payment_allocations',
  'payment_balance_allocations',
  'use_credit_allocations',
];

/** A customer's purchases and the sources of their statement. With a cashier, of that person's sales only. */
export async function loadCustomerHistory(of: { storeId: string; customerId: string; cashierId?: string | null }) {
  const sales = await listCustomerOutletSales(of);
  const purchases = presentCustomerPurchases(sales, await loadSaleLinkedLedgerBySale(sales.map(({ id }) => id)));
  const cancelledSaleIds = new Set(purchases.filter((row) => row.isCancelled).map(({ id }) => id));
  const restricted = Boolean(of.cashierId);
  // Oldest first, so that two sales of one instant keep their order in the statement.
  const sources = await loadCustomerStatementSources({ ...of, restricted, sales: sales.reverse(), cancelledSaleIds });
  return { purchases, sources };
}
