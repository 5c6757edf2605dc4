import {
  fulfilmentStatusInSql,
  NEW_FULFILMENT_STATUSES,
  PROCESSING_FULFILMENT_STATUSES,
} from '@/lib/orders/pipeline-buckets';
import { OPEN_ESCROW_STATUSES, OPEN_PAYOUT_STATUSES } from '@/lib/payouts/open-money';

// What a row of `transactions` is. The schema's partial indexes are made of these very conditions: a query that spells
// one differently reads every sale.

/** A key of a JSON column. Text that isn't JSON has none, and fails no query. */
export const jsonKeySql = (column: string, key: string): string =>
  `(CASE WHEN json_valid(${column}) THEN json_extract(${column}, '$.${key}') END)`;

const columnOf = (table: string, column: string) => (table ? `${table}.${column}` : column);
const keyOf = (table: string, key: string) => jsonKeySql(columnOf(table, 'metadata'), key);

/** A return is a row of its own, which points at the sale that the goods came from. */
export const isReturnSql = (table = ''): string =>
  `(${columnOf(table, 'total_cents')} < 0 OR ${keyOf(table, 'type')} = 'return')`;

/** The same where no index helps. Looking for the word first spares reading the JSON of nearly every sale. */
export const isReturnBySql = (table: string, column: 'metadata' | 'source'): string =>
  `(COALESCE(${table}.total_cents, 0) < 0 OR (instr(COALESCE(${table}.${column}, ''), 'return') > 0
    AND ${jsonKeySql(`${table}.${column}`, 'type')} IS 'return'))`;

export const returnedSaleIdSql = (table = ''): string =>
  `COALESCE(NULLIF(${keyOf(table, 'originalTransactionId')}, ''), ${columnOf(table, 'payment_ref')})`;

/** On `sales`: sold by that person. What comes back comes off the sales of whoever sold it, whoever took it in. */
export const soldBySql = (table: string, userId: string): string =>
  `(COALESCE(${table}.total_cents, 0) >= 0 AND ${table}.cashier_id = ${userId}
    OR ${table}.total_cents < 0 AND COALESCE((SELECT original.cashier_id FROM sales original
      WHERE original.id = ${jsonKeySql(`${table}.source`, 'originalTransactionId')}), ${table}.cashier_id) = ${userId})`;

/** By this in its notes, lists and sums know a return that the server refused. */
export const REJECTED_RETURN_MARKER = '[rejected:';

/** The one rule for which returns count. */
export const standingReturnSql = (table: string): string =>
  `${isReturnSql(table)} AND ${table}.deleted_at IS NULL
   AND COALESCE(${table}.payment_status, '') NOT IN ('cancelled', 'voided', 'failed')
   AND instr(COALESCE(${table}.notes, ''), '${REJECTED_RETURN_MARKER}') = 0`;

/** The returns are few among the sales: whoever looks for some begins here. */
export const returnsTableSql = (alias: string): string => `transactions ${alias} INDEXED BY idx_transactions_returns`;

/** Of a line `i`. The lines of a return have no subtotal; what the goods were worth is noted beside it. */
export const LINE_CENTS_SQL = `IIF(i.quantity < 0, -ABS(COALESCE(${jsonKeySql('i.metadata', 'valueCents')}, i.subtotal_cents)), i.subtotal_cents)`;

const saysAccountPaymentSql = (column: string) =>
  `(${jsonKeySql(column, 'payment_only')} IN (1, 'true', '1')
    OR LOWER(COALESCE(NULLIF(${jsonKeySql(column, 'type')}, ''), ${jsonKeySql(column, 'source.type')})) = 'account_collect')`;

/** Money that a customer paid toward their account: no sale. */
export const isAccountPaymentSql = (table = ''): string => saysAccountPaymentSql(columnOf(table, 'metadata'));

/** The opposite, by the metadata or the source of either record. Looking for the words first spares reading the JSON. */
export const isOfGoodsSql = (column: string): string =>
  `(CASE WHEN instr(${column}, 'payment_only') OR instr(${column}, 'account_collect')
    THEN ${saysAccountPaymentSql(column)} END) IS NOT TRUE`;

/** On `sales`: an order that is somewhere between being placed and being delivered. */
export const isInPipelineSql = (table = ''): string =>
  fulfilmentStatusInSql(columnOf(table, 'fulfillment_status'), [
    ...NEW_FULFILMENT_STATUSES,
    ...PROCESSING_FULFILMENT_STATUSES,
  ]);

/** On `sales`: nobody has said that it is paid. */
export const isUnpaidSql = (table = ''): string => `${columnOf(table, 'buyer_payment_status')} IS NOT 'paid'`;

/** On `transactions`: it is unsure whether its money came. */
export const isUnsurePaymentSql = (table = ''): string =>
  `${columnOf(table, 'payment_status')} IN ('failed', 'processing')`;

/** On `sales`: store credit that settled it after the checkout. */
export const settledCreditSql = (table: string): string =>
  `(SELECT SUM(amount_cents) FROM use_credit_allocations
    WHERE sale_id = ${table}.id AND status = 'applied' AND deleted_at IS NULL)`;

const wordsSql = (words: readonly string[]) => words.map((word) => `'${word}'`).join(', ');

/** On `sales` and `orders`: the server still holds money of it for the outlet. */
export const isInEscrowSql = (table = ''): string =>
  `(${columnOf(table, 'escrow_status')} IN (${wordsSql(OPEN_ESCROW_STATUSES)})
    OR ${columnOf(table, 'payout_status')} IN (${wordsSql(OPEN_PAYOUT_STATUSES)}))`;

/** When the money of an order that has no commerce record reached the outlet. */
export const fundedAtSql = (table = ''): string => keyOf(table, 'store_funds_received_at');

const stageOf = (table: string) => `LOWER(TRIM(COALESCE(${columnOf(table, 'fulfillment_status')}, '')))`;

/** On `sales`: delivered, paid, and the money is here. */
export const isSettledCleanSql = (table = ''): string =>
  `${stageOf(table)} IN ('fulfilled', 'delivered') AND COALESCE(${columnOf(table, 'buyer_payment_status')}, '') IN ('paid', 'partially_refunded')
  AND ${columnOf(table, 'store_funds_status')} IS 'received'`;

/** On `sales`: delivered, and all of it came back. The index of unsettled orders still holds these. */
export const cameBackWholeSql = (table = ''): string =>
  `${stageOf(table)} IN ('fulfilled', 'delivered') AND ${columnOf(table, 'buyer_payment_status')} IS 'refunded'`;

/** On `sales`: goods or money of it may still be on their way. */
export const isUnsettledOrderSql = (table = ''): string =>
  `${stageOf(table)} <> 'not_required' AND NOT (${isSettledCleanSql(table)})`;

/** On `sales s`. */
export const LIVE_SALE_PRED =
  "s.deleted_at IS NULL AND COALESCE(s.lifecycle_status, '') NOT IN ('cancelled', 'voided')";

export const CAME_SHORT_SQL = '(s.short_supply_goods_cents > 0 OR s.short_supply_shipping_cents > 0)';
/** What `soldCentsOf` reads of `sales s`. Only an order that came short needs its long source. */
export const SOLD_COLUMNS = `s.total_cents, s.payment_method, s.short_supply_goods_cents, s.short_supply_shipping_cents,
  CASE WHEN ${CAME_SHORT_SQL} THEN s.source END AS source`;

/** And `unpaidTaxCentsOf`. */
export const SHORT_LINES_COLUMN = `CASE WHEN ${CAME_SHORT_SQL} THEN (SELECT json_group_array(json_object('tax_cents', i.tax_cents,
    'quantity', i.quantity, 'selected_quantity', i.selected_quantity, 'unavailable_selected_quantity', i.unavailable_selected_quantity))
  FROM sale_items i WHERE i.sale_id = s.id AND i.deleted_at IS NULL) END AS short_lines`;
