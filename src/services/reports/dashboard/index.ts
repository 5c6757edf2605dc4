import { withLocalDb } from '@/db';
import { customerDueViewerBookSql } from '@/db/owner-book-sql';
import { customerDueListScopeForMembership } from '@/lib/customers/owner-book';
import { addBaseQuantities, roundBaseQuantity } from '@/lib/quantities/base';
import { formatMovementQuantityLabel, unitsPart } from '@/lib/quantities/packaging';
import { CUSTOMER_HAS_DUE_PREDICATE } from '@/lib/receivables/customer-due';
import { slicesOf } from '@/lib/reports/business-range';
import { changeAgainst, dayBuckets, hourBuckets, previousDates, type TrendBucket } from '@/lib/reports/dashboard';
import { sumCents } from '@/lib/sales/cents';
import { getStoreMembershipRole } from '@/services/access/permissions/membership-role';
import { getUnitsOfParts } from '@/services/catalog/units/packaging';
import type { MoneyInQuery } from '../money-in';
import { readPeriodDays } from '../older-sales';
import type { Pace } from '../pace';
import { type BookScope, readBucketTotals, readSoldProducts, type SoldProduct } from './commercial-book';

export const DASHBOARD_TABLES = [
  'transactions',
  'transaction_items',
  'sales',
  'sale_items',
  'orders',
  'order_items',
  'customers',
  'products',
  'global_units',
];

const TOP_PRODUCTS = 6;

type Totals = Awaited<ReturnType<typeof readAllTotals>>;
type Sold = { topProducts: Awaited<ReturnType<typeof nameTopProducts>>; totalItemsSold: number };

/** What was sold takes longest to read: of a year, the totals are there long before. */
export type DashboardStats = Totals & Partial<Sold>;

/** Home's figures for a period of the outlet's business days, from this device alone. */
export async function loadDashboardStats(
  query: MoneyInQuery,
  pace?: Pace,
  first?: (totals: DashboardStats) => void,
): Promise<DashboardStats> {
  const { storeId, preset, actorId } = query;
  const scope = { storeId, cashierId: query.scope === 'own' ? (actorId ?? '') : null };
  const period = await readPeriodDays(storeId, query);
  const days = slicesOf(dayBuckets(preset, period.dates, period.timezone));
  const totals = await readAllTotals(query, scope, period, days, pace);
  first?.(totals);
  const sold = await readSold(scope, days, pace);
  return {
    ...totals,
    topProducts: await nameTopProducts(sold),
    totalItemsSold: addBaseQuantities(sold.map((product) => product.items)),
  };
}

type Slices = readonly (readonly TrendBucket[])[];

async function readAllTotals(
  { storeId, preset, actorId }: MoneyInQuery,
  scope: BookScope,
  { timezone, dates, olderSales, noticeFrom }: Awaited<ReturnType<typeof readPeriodDays>>,
  days: Slices,
  pace?: Pace,
) {
  const current = await readTotals(
    scope,
    dates.length === 1 ? dates.map((day) => hourBuckets(day, timezone)) : days,
    pace,
  );
  const before = previousDates(preset, dates);
  // Against days of which sales are missing every period looks like a rise.
  const isComparable = before.length === 0 || !(await noticeFrom(before[0]));
  const previous = await readTotals(scope, isComparable ? slicesOf(dayBuckets(preset, before, timezone)) : [], pace);
  return {
    netSales: current.cents,
    notSuppliedCents: current.notSuppliedCents,
    visits: current.tickets,
    avgBasketSize: current.tickets > 0 ? current.cents / current.tickets : 0,
    olderSales,
    isComparable,
    previousNetSales: previous.cents,
    netSalesChange: changeAgainst(previous.cents, current.cents),
    visitsChange: changeAgainst(previous.tickets, current.tickets),
    salesTrend: current.trend,
    ...(await readDebt(storeId, actorId)),
  };
}

async function readTotals(scope: BookScope, slices: Slices, pace?: Pace) {
  const trend = [];
  for (const buckets of slices) {
    await pace?.();
    trend.push(...(await readBucketTotals(scope, buckets)));
  }
  return {
    trend,
    cents: sumCents(trend, (one) => one.amount),
    notSuppliedCents: sumCents(trend, (one) => one.notSuppliedCents),
    tickets: sumCents(trend, (one) => one.tickets),
  };
}

async function readSold(scope: BookScope, slices: Slices, pace?: Pace): Promise<SoldProduct[]> {
  const sold = new Map<string | null, SoldProduct>();
  for (const buckets of slices) {
    await pace?.();
    for (const more of await readSoldProducts(scope, buckets)) {
      const known = sold.get(more.productId);
      if (known) for (const sum of ['quantity', 'revenue', 'items'] as const) known[sum] += more[sum];
      else sold.set(more.productId, more);
    }
  }
  return [...sold.values()];
}

interface ProductNames {
  id: string;
  name: string | null;
  unit: string | null;
  image_url: string | null;
}

async function nameTopProducts(sold: readonly SoldProduct[]) {
  const top = sold
    .filter(({ quantity }) => roundBaseQuantity(quantity) > 0)
    .sort((a, b) => b.quantity - a.quantity)
    .slice(0, TOP_PRODUCTS);
  const products = await withLocalDb((db) =>
    db.getAllAsync<ProductNames>(
      `SELECT p.id, p.name, COALESCE(p.image_thumbnail_url, p.image_url) AS image_url,
         COALESCE(NULLIF(TRIM(u.abbreviation), ''), NULLIF(TRIM(u.name), '')) AS unit
       FROM products p LEFT JOIN global_units u ON u.id = p.base_uom_id WHERE p.id IN (SELECT value FROM json_each(?))`,
      [JSON.stringify(top.map(({ productId }) => productId))],
    ),
  );
  const units = await getUnitsOfParts(top.map(({ productId, quantity }) => [productId ?? '', quantity]));
  return top.map(({ productId, quantity, revenue, ...line }) => {
    const product = products.find(({ id }) => id === productId);
    const packs = units.get(productId ?? '') ?? [];
    const name = product?.name || line.name || 'Unknown Product';
    const imageUrl = product?.image_url || null;
    return {
      id: productId || name,
      name,
      unit: product?.unit,
      imageUrl,
      quantity: roundBaseQuantity(quantity),
      quantityLabel: unitsPart(packs) ? formatMovementQuantityLabel(quantity, packs) : null,
      revenue,
    };
  });
}

/** A sales rep sees what their own customers owe. */
async function readDebt(storeId: string, userId: string | null | undefined) {
  const role = await getStoreMembershipRole(storeId, userId);
  const book = customerDueViewerBookSql(customerDueListScopeForMembership(userId, role));
  const debt = await withLocalDb((db) =>
    db.getFirstAsync<{ cents: number; debtors: number }>(
      `SELECT TOTAL(credit_balance_cents) AS cents, COUNT(*) AS debtors FROM customers
       WHERE ${CUSTOMER_HAS_DUE_PREDICATE}${book.countSql} AND store_id = ?`,
      [...book.params, storeId],
    ),
  );
  return { totalOutstandingDebt: debt?.cents ?? 0, totalDebtors: debt?.debtors ?? 0 };
}
