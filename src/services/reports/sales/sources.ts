import { isAccountPaymentSql, isOfGoodsSql, isReturnBySql, jsonKeySql, returnedSaleIdSql } from '@/db/sale-sql';
import { personNameSql } from '@/db/sql-helpers';
import { PAID_FOR_STATUSES, VOIDED_STATUSES } from '@/lib/reports/sale-rules';
import { ON_ACCOUNT_NAMES } from '@/lib/sales/payment-methods';
import type { TimedTable } from './period';

/** Where sales are kept, and what the reports ask of a row `s` there. */
export interface SaleSource extends TimedTable {
  /** Joins its lines as `i`. */
  lines: string;
  /** It counts in the day close. */
  stands: string;
  /** And something was paid for it, or given back. */
  isPaid: string;
  isReturn: string;
  discount: string;
}

export const SALES_REPORT_TABLES = [
  'sales',
  'sale_items',
  'sale_returns',
  'transactions',
  'transaction_items',
  'store_settings',
];

const listSql = (words: readonly string[]) => `('${words.join("', '")}')`;

const notVoidedSql = (column: string) => `LOWER(COALESCE(${column}, '')) NOT IN ${listSql(VOIDED_STATUSES)}`;

const STANDS = `${notVoidedSql('s.lifecycle_status')} AND ${isOfGoodsSql('s.source')}`;

export const COMMERCE: SaleSource = {
  table: 'sales',
  time: 'placed_at',
  lines: 'CROSS JOIN sale_items i ON i.sale_id = s.id AND i.deleted_at IS NULL',
  stands: STANDS,
  isPaid: `${STANDS} AND (s.total_cents < 0
    OR s.buyer_payment_status IN ${listSql(PAID_FOR_STATUSES)})`,
  isReturn: isReturnBySql('s', 'source'),
  discount: 'COALESCE(s.discount_cents, 0)',
};

const IS_SALE = `s.rowid NOT IN (SELECT rowid FROM transactions INDEXED BY idx_transactions_account_payments
  WHERE store_id = ?1 AND ${isAccountPaymentSql()})`;

/** Nothing was paid. Once some of it has come back, the status of such a sale says no more that it is on account. */
const wentOnAccountSql = (table: string) =>
  `(LOWER(${table}.payment_method) IN ${listSql(ON_ACCOUNT_NAMES)} AND ${table}.payment_status <> 'completed'
    AND COALESCE(${jsonKeySql(`${table}.metadata`, 'creditApplied')}, 0) < ${table}.total_cents) IS TRUE`;

/** A return counts where its sale does. */
const WAS_PAID = `IIF(s.total_cents < 0, NOT EXISTS (SELECT 1 FROM transactions original
  WHERE original.id = ${returnedSaleIdSql('s')} AND ${wentOnAccountSql('original')}), NOT ${wentOnAccountSql('s')})`;

/** The till's own record of every sale. */
export const TILL: SaleSource = {
  table: 'transactions',
  time: 'created_at',
  lines: 'CROSS JOIN transaction_items i ON i.transaction_id = s.id AND i.deleted_at IS NULL',
  stands: `${notVoidedSql('s.payment_status')} AND ${IS_SALE}`,
  isPaid: `s.payment_status IN ('completed', 'refunded', 'partially_refunded') AND ${IS_SALE} AND ${WAS_PAID}`,
  isReturn: isReturnBySql('s', 'metadata'),
  discount: 'MAX(0, s.subtotal_cents + s.tax_cents - s.total_cents)',
};

const unlessInCommerce = (condition: string) =>
  `CASE WHEN EXISTS (SELECT 1 FROM sales WHERE sales.id = s.id) THEN 0 ELSE ${condition} END`;

/** Each sale once: its commerce record, or the till's where it has no other. */
export const SALE_SOURCES: readonly SaleSource[] = [
  COMMERCE,
  { ...TILL, stands: unlessInCommerce(TILL.stands), isPaid: unlessInCommerce(TILL.isPaid) },
];

/** Below zero for a return, however it was stored. */
export const netCentsSql = ({ isReturn }: SaleSource) => `IIF(${isReturn}, -ABS(s.total_cents), s.total_cents)`;

/** One product may be sold by the piece and by the box. */
export const LINE_BASE_QUANTITY_SQL = `COALESCE(NULLIF(i.base_quantity, 0),
  COALESCE(NULLIF(i.selected_quantity, 0), i.quantity) * COALESCE(NULLIF(i.conversion_factor, 0), 1))`;

export const CASHIER_NAME_SQL = `(SELECT ${personNameSql('u')} FROM users u WHERE u.id = s.cashier_id)`;
