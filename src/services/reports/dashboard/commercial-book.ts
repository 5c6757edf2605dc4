import { withLocalDb } from '@/db';
import { isOfGoodsSql, LINE_CENTS_SQL, soldBySql } from '@/db/sale-sql';
import type { TrendBucket } from '@/lib/reports/dashboard';
import { sumCents } from '@/lib/sales/cents';
import { type SoldRow, unpaidShortSupplyCents } from '@/lib/sales/unpaid-goods';
import { readRecord } from '@/lib/values/server-row';
import { COMMERCE, LINE_BASE_QUANTITY_SQL, netCentsSql } from '../sales/sources';

// The sales of a stretch of time, added up in SQL: the commerce records, and the older till rows that have none.

export interface BookScope {
  storeId: string;
  /** Only this person's sales. */
  cashierId: string | null;
}

const LIVE_SALE = `s.store_id = ?1 AND (?2 IS NULL OR ${soldBySql('s', '?2')}) AND s.deleted_at IS NULL
  AND ${COMMERCE.stands}`;

const LEGACY_ONLY = `t.store_id = ?1 AND NOT EXISTS (SELECT 1 FROM sales WHERE id = t.id) AND (?2 IS NULL OR t.cashier_id = ?2)
  AND t.deleted_at IS NULL AND t.payment_status IN ('completed', 'refunded', 'partially_refunded')
  AND ${isOfGoodsSql('t.metadata')}`;

const inBucket = (column: string) =>
  `${column} >= json_extract(b.value, '$[0]') AND ${column} < json_extract(b.value, '$[1]')`;

const SHORT_SALE = `IIF(s.short_supply_goods_cents > 0 OR s.short_supply_shipping_cents > 0, json_object(
  'total_cents', s.total_cents, 'payment_method', s.payment_method, 'source', s.source,
  'short_supply_goods_cents', s.short_supply_goods_cents, 'short_supply_shipping_cents', s.short_supply_shipping_cents), NULL)`;

const TOTALS = `SELECT bucket, TOTAL(cents) AS cents, TOTAL(NOT is_return) AS tickets,
    json_group_array(json(short)) FILTER (WHERE short IS NOT NULL) AS short FROM (
    SELECT b.key AS bucket, ${netCentsSql(COMMERCE)} AS cents, ${COMMERCE.isReturn} AS is_return, ${SHORT_SALE} AS short
    FROM json_each(?3) b CROSS JOIN sales s WHERE ${inBucket('s.placed_at')} AND ${LIVE_SALE}
    UNION ALL
    SELECT b.key, t.total_cents, COALESCE(t.total_cents, 0) < 0, NULL
    FROM json_each(?3) b CROSS JOIN transactions t WHERE ${inBucket('t.created_at')} AND ${LEGACY_ONLY})
  GROUP BY bucket`;

function notSuppliedCentsOf(short: string): number {
  const sales: SoldRow[] = JSON.parse(short);
  return sumCents(sales, (sale) => unpaidShortSupplyCents(sale, readRecord(sale.source)));
}

/** Net sales, what of them nobody got or paid, and tickets, one entry a bucket. */
export async function readBucketTotals({ storeId, cashierId }: BookScope, buckets: readonly TrendBucket[]) {
  const bounds = JSON.stringify(buckets.map(({ startIso, endIso }) => [startIso, endIso]));
  const rows = await withLocalDb((db) =>
    db.getAllAsync<{ bucket: number; cents: number; tickets: number; short: string }>(TOTALS, [
      storeId,
      cashierId,
      bounds,
    ]),
  );
  return buckets.map(({ date, label }, at) => {
    const { cents = 0, tickets = 0, short = '[]' } = rows.find((row) => row.bucket === at) ?? {};
    return { date, label, amount: cents, tickets, notSuppliedCents: notSuppliedCentsOf(short) };
  });
}

const LINE = `i.product_id, i.product_name, i.quantity,
  ${LINE_BASE_QUANTITY_SQL} AS base,
  ${LINE_CENTS_SQL} AS cents`;

const SOLD = `SELECT product_id AS productId, MAX(product_name) AS name, TOTAL(base) AS quantity, TOTAL(cents) AS revenue,
    TOTAL(quantity) AS items FROM (
    SELECT ${LINE} FROM sales s CROSS JOIN sale_items i ON i.sale_id = s.id
    WHERE s.placed_at >= ?3 AND s.placed_at < ?4 AND ${LIVE_SALE} AND i.deleted_at IS NULL
    UNION ALL
    SELECT ${LINE} FROM transactions t CROSS JOIN transaction_items i ON i.transaction_id = t.id
    WHERE t.created_at >= ?3 AND t.created_at < ?4 AND ${LEGACY_ONLY})
  GROUP BY product_id`;

export interface SoldProduct {
  productId: string | null;
  name: string | null;
  /** In base units. */
  quantity: number;
  revenue: number;
  /** In the units that it was sold in. */
  items: number;
}

export function readSoldProducts({ storeId, cashierId }: BookScope, buckets: readonly TrendBucket[]) {
  const params = [storeId, cashierId, buckets[0]?.startIso ?? '', buckets.at(-1)?.endIso ?? ''];
  return withLocalDb((db) => db.getAllAsync<SoldProduct>(SOLD, params));
}
