/*
 * Works out an outlet's totals for a period and the counts of its open orders, in SQL on the
 * device. Two conditions decide what counts: whether a sale stands, and whether it is completed.
 * The summary applies the second per column, because order value needs the open orders too, while
 * the breakdowns by item and by payment method put both in the WHERE. Returns come from a query of
 * their own and are subtracted in the summary alone.
 */
import { type ReadDb, withLocalDb } from '@/db';
import { isInPipelineSql, returnsTableSql, standingReturnSql } from '@/db/sale-sql';
import { fulfilmentStatusInSql, NEW_FULFILMENT_STATUSES } from '@/lib/orders/pipeline-buckets';
import { roundBaseQuantity } from '@/lib/quantities/base';
import {
  allOf,
  applyCashierFilter,
  buildWhereClause,
  condition,
  IS_PURCHASE,
  periodOf,
  type SalesFilter,
} from './filter';

/**
 * Without the empty text, NULL NOT IN (...) would be NULL and silently drop sales that have no
 * status.
 */
const BUYER_STATUS = "COALESCE(s.buyer_payment_status, '')";

/** Not called off. A sale that was returned still stands: its return is taken off by itself. */
const STANDS = `${BUYER_STATUS} NOT IN ('failed', 'cancelled', 'canceled', 'voided')
  AND COALESCE(s.lifecycle_status, '') NOT IN ('cancelled', 'canceled', 'voided') AND ${IS_PURCHASE}`;

/** Paid for, or handed over on account. An unpaid order that is still to be delivered is only order value. */
const IS_COMPLETED = `(${BUYER_STATUS} IN ('paid', 'refunded', 'partially_refunded')
  OR s.lifecycle_status IN ('completed', 'returned'))`;

/**
 * Shared by the item and payment breakdowns, so that both cover the same sales.
 */
const completedSales = (filter: SalesFilter) =>
  allOf([buildWhereClause(filter), condition(STANDS), condition(IS_COMPLETED)]);

export interface SalesSummary {
  totalRevenueCents: number;
  /**
   * Open orders that are not yet paid for or handed over are in here, but not in the revenue.
   */
  totalOrderValueCents: number;
  totalTaxCents: number;
  transactionCount: number;
  itemsSold: number;
  /**
   * Revenue after returns, divided by the completed sales.
   */
  averageTransactionCents: number;
}

/** Net of the period's returns, which don't lower the count of sales. */
export function getSalesSummary(filter: SalesFilter): Promise<SalesSummary> {
  return withLocalDb(async (db) => {
    const where = buildWhereClause(filter);
    const ofCompleted = `FILTER (WHERE ${IS_COMPLETED})`;
    // One pass over the sales gives both kinds of total: the WHERE keeps those that stand, and
    // FILTER narrows single columns to the completed ones. TOTAL gives 0 where SUM would give NULL
    // for no rows.
    const sold = await db.getFirstAsync<Record<'count' | 'revenue' | 'tax' | 'items' | 'ordered', number>>(
      `SELECT COUNT(*) ${ofCompleted} AS count, TOTAL(s.total_cents) ${ofCompleted} AS revenue,
         TOTAL(s.tax_cents) ${ofCompleted} AS tax, TOTAL(s.total_cents) AS ordered,
         TOTAL((SELECT TOTAL(quantity) FROM sale_items WHERE sale_id = s.id AND COALESCE(deleted_at, '') = ''))
           ${ofCompleted} AS items
       FROM sales s WHERE ${where.sql} AND ${STANDS}`,
      where.params,
    );
    const { count = 0, revenue = 0, tax = 0, items = 0, ordered = 0 } = sold ?? {};
    const returned = await queryCompletedReturnNets(db, filter);
    // A return counts in the period in which it was made, so it may belong to an earlier sale.
    // With 3000 sold and 3500 given back the result is 0, not -500.
    const totalRevenueCents = Math.max(0, revenue - returned.refundCents);
    return {
      totalRevenueCents,
      totalOrderValueCents: Math.max(0, ordered - returned.refundCents),
      totalTaxCents: Math.max(0, tax - returned.taxCents),
      transactionCount: count,
      itemsSold: Math.max(0, roundBaseQuantity(items - returned.itemQty)),
      averageTransactionCents: count > 0 ? Math.round(totalRevenueCents / count) : 0,
    };
  });
}

/**
 * Amounts given back, as positive numbers to be subtracted.
 */
export interface ReturnNets {
  refundCents: number;
  taxCents: number;
  itemQty: number;
}

/**
 * Outlet, period and cashier narrow the returns, and they are matched against the return's own
 * row, not the sale it came from.
 */
export async function queryCompletedReturnNets(db: ReadDb, filter: SalesFilter): Promise<ReturnNets> {
  const where = allOf([
    condition('back.store_id = ?', filter.storeId),
    ...periodOf(filter, 'back.created_at'),
    applyCashierFilter(filter, 'back'),
  ]);
  // ABS, because returns are stored with negative amounts and quantities.
  const nets = await db.getFirstAsync<ReturnNets>(
    `SELECT TOTAL(ABS(COALESCE(back.total_amount_cents, back.total_cents))) AS refundCents,
       TOTAL(ABS(back.tax_cents)) AS taxCents,
       TOTAL((SELECT TOTAL(ABS(quantity)) FROM transaction_items WHERE transaction_id = back.id)) AS itemQty
     FROM ${returnsTableSql('back')} WHERE ${standingReturnSql('back')} AND ${where.sql}`,
    where.params,
  );
  return nets ?? { refundCents: 0, taxCents: 0, itemQty: 0 };
}

export interface ItemSoldRow {
  productName: string;
  quantity: number;
  totalRevenueCents: number;
}

/** Most sold first. Returns are not taken off. */
export function getAggregatedItemsSold(filter: SalesFilter): Promise<ItemSoldRow[]> {
  const { sql, params } = completedSales(filter);
  // Grouped by name, so lines with the same name add up even if their products differ, and lines
  // without one share the group ''. Equal quantities sort by name. CROSS JOIN keeps the sales as
  // the outer loop.
  return withLocalDb((db) =>
    db.getAllAsync(
      `SELECT COALESCE(line.product_name, '') AS productName, ROUND(TOTAL(line.quantity), 4) AS quantity,
         TOTAL(line.subtotal_cents) AS totalRevenueCents
       FROM sales s CROSS JOIN sale_items line ON line.sale_id = s.id AND COALESCE(line.deleted_at, '') = ''
       WHERE ${sql} GROUP BY 1 ORDER BY 2 DESC, 1`,
      params,
    ),
  );
}

export interface PaymentBreakdownRow {
  method: string;
  transactionCount: number;
  totalCents: number;
}

/**
 * Totals are before returns. A sale with an empty or NULL method is left out, as both fail the
 * comparison with ''.
 */
export function getPaymentBreakdown(filter: SalesFilter): Promise<PaymentBreakdownRow[]> {
  const { sql, params } = completedSales(filter);
  return withLocalDb((db) =>
    db.getAllAsync(
      `SELECT s.payment_method AS method, COUNT(*) AS transactionCount, TOTAL(s.total_cents) AS totalCents
       FROM sales s WHERE ${sql} AND s.payment_method <> '' GROUP BY 1 ORDER BY 3 DESC, 1`,
      params,
    ),
  );
}

/**
 * Has no period, since the queue counts open orders whatever their age.
 */
type QueueScope = Pick<SalesFilter, 'storeId' | 'cashierId' | 'includeUnassigned'>;

export async function countFulfilmentPipeline(
  scope: QueueScope,
): Promise<{ newCount: number; processingCount: number }> {
  const { sql, params } = buildWhereClause({ ...scope, fulfilmentQueueOnly: true });
  // Both numbers come from one query and so fit together. The named index is binding, and the
  // query fails if its conditions no longer suit that index.
  const counts = await withLocalDb((db) =>
    db.getFirstAsync<{ open: number; fresh: number }>(
      `SELECT COUNT(*) AS open, TOTAL(${fulfilmentStatusInSql('s.fulfillment_status', NEW_FULFILMENT_STATUSES)}) AS fresh
       FROM sales s INDEXED BY idx_sales_pipeline WHERE ${isInPipelineSql('s')} AND ${sql}`,
      params,
    ),
  );
  // The new orders are part of the open ones: with one placed and one shipped, open is 2 and fresh
  // is 1, which leaves 1 in processing.
  const { open = 0, fresh = 0 } = counts ?? {};
  return { newCount: fresh, processingCount: open - fresh };
}

export const countNewFulfilmentQueueOrders = async (scope: QueueScope): Promise<number> =>
  (await countFulfilmentPipeline(scope)).newCount;
