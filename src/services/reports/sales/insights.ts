/*
 * Adds up the till's paid transactions of a period by product, by category and by day. Each report
 * lets the database group one slice of the period at a time and merges the partial rows in a Map
 * through addUp, since one product, category or day may come back from several slices. Catalogue
 * names, shelves and product counts are read separately from the products table after the sales
 * are summed.
 */
import { ALL_PRODUCTS, inSliceSql, readTableInSlices } from '@/db/read-slices';
import { LINE_CENTS_SQL } from '@/db/sale-sql';
import { shelfJoinSql } from '@/db/shelves';
import { breathe } from '@/lib/async/breathe';
import { addUp, averageCents } from '@/lib/reports/sales/totals';
import { dateOfDayNumber, inPortions, type ReportPeriod, readInSlices, readRows } from './period';
import { LINE_BASE_QUANTITY_SQL, netCentsSql, TILL } from './sources';

// From the till's own records of checkouts that went through. A return comes off the money, and is no sale.

interface Performance {
  total_revenue_cents: number;
  total_quantity_sold: number;
  total_transactions: number;
}

export interface ProductPerformance extends Performance {
  product_id: string;
  product_name: string;
  shelf_label_name: string | null;
  last_sold_at: string | null;
}

export interface CategoryPerformance extends Performance {
  /** Null for the products without a category. */
  id: string | null;
  shelf_label_name: string | null;
  product_count: number;
}

export interface DailySales {
  date: string;
  total_revenue_cents: number;
  transaction_count: number;
  items_sold: number;
  average_transaction_cents: number;
}

const FIGURES = ['total_revenue_cents', 'total_quantity_sold', 'total_transactions'] as const;
/**
 * A transaction has one time and so falls in one slice, which is why the distinct counts of
 * several slices can be added. Two lines of one product in a sale count as one transaction; a line
 * with a negative quantity lowers the quantity and counts as none.
 */
const figuresSql = (quantity: string) => `TOTAL(${LINE_CENTS_SQL}) AS total_revenue_cents,
  TOTAL(${quantity}) AS total_quantity_sold,
  COUNT(DISTINCT IIF(i.quantity < 0, NULL, s.rowid)) AS total_transactions`;

const byRevenue = <Row extends Performance>(rows: Iterable<Row>) =>
  [...rows].sort((a, b) => b.total_revenue_cents - a.total_revenue_cents);

/**
 * Lines without a product id are grouped by their stored name, so their money isn't lost.
 * Quantities are in base units: 2 boxes with a conversion factor of 12 and no base_quantity add
 * 24.
 */
export async function getProductPerformance(period: ReportPeriod): Promise<ProductPerformance[]> {
  const totals = new Map<string, ProductPerformance>();
  await readInSlices<ProductPerformance>(
    period,
    TILL,
    ({ where }) => `SELECT COALESCE(i.product_id, i.product_name, '') AS product_id,
        COALESCE(i.product_name, 'Product') AS product_name, NULL AS shelf_label_name,
        MAX(IIF(i.quantity < 0, NULL, s.created_at)) AS last_sold_at, ${figuresSql(LINE_BASE_QUANTITY_SQL)}
      FROM transactions s ${TILL.lines} WHERE ${where} AND ${TILL.isPaid} GROUP BY 1`,
    (row) => {
      const total = addUp(totals, row.product_id, row, FIGURES);
      // Slices run oldest first, so a later sale replaces the earlier time. A slice with nothing
      // but returns gives null, which must not wipe the known time.
      total.last_sold_at = row.last_sold_at ?? total.last_sold_at;
    },
  );
  // Each product once, and not with every line that sold it.
  await inPortions([...totals.keys()], async (ids) => {
    const known = await readRows<{ id: string; name: string | null; shelf: string | null }>(
      `SELECT p.id, p.name, pc.name AS shelf FROM products p ${shelfJoinSql('?1')} WHERE p.id IN (SELECT value FROM json_each(?2))`,
      [period.storeId, JSON.stringify(ids)],
    );
    // Where the catalogue has no such id, as with a key made from a name, the total keeps the name
    // from the sale line and a null shelf.
    for (const { id, name, shelf } of known) {
      const total = totals.get(id);
      if (total) Object.assign(total, { product_name: name ?? total.product_name, shelf_label_name: shelf });
    }
  });
  return byRevenue(totals.values());
}

/** A product belongs to the outlet that made it, and is sold by every outlet that lists it. */
const OF_OUTLET = `p.is_active = 1 AND (p.store_id = ?1
  OR EXISTS (SELECT 1 FROM store_products listed WHERE listed.store_id = ?1 AND listed.product_id = p.id))`;

/** Every category of the outlet's active products, also one that sold nothing. */
export async function getCategoryPerformance(period: ReportPeriod): Promise<CategoryPerformance[]> {
  // Unlike in the product report, lines whose product is missing or no longer active drop out
  // here, and quantities are as sold, not in base units.
  const sold = new Map<string | null, Performance>();
  await readInSlices<Performance & Pick<CategoryPerformance, 'id'>>(
    period,
    TILL,
    ({ where }) => `SELECT pc.id, ${figuresSql('i.quantity')}
      FROM transactions s ${TILL.lines} CROSS JOIN products p ON p.id = i.product_id
      ${shelfJoinSql('s.store_id')} WHERE ${where} AND ${TILL.isPaid} AND ${OF_OUTLET} GROUP BY 1`,
    (row) => addUp(sold, row.id, row, FIGURES),
  );
  const categories = new Map<string | null, Omit<CategoryPerformance, keyof Performance>>();
  const counts = await readTableInSlices(ALL_PRODUCTS, async (db, slice) => {
    await breathe();
    return db.getAllAsync<Omit<CategoryPerformance, keyof Performance>>(
      `SELECT pc.id, pc.name AS shelf_label_name, COUNT(*) AS product_count
       FROM products p ${shelfJoinSql('?1')} WHERE ${OF_OUTLET} AND ${inSliceSql('p')} GROUP BY pc.id`,
      [period.storeId, ...slice],
    );
  });
  for (const row of counts) addUp(categories, row.id, row, ['product_count']);
  const nothing = { total_revenue_cents: 0, total_quantity_sold: 0, total_transactions: 0 };
  // The list starts from the counts, so a category without sales gets zeros. Both queries share
  // OF_OUTLET: with a wider filter on the sales alone, revenue of a category without a count would
  // vanish here.
  return byRevenue([...categories.values()].map((row) => ({ ...row, ...(sold.get(row.id) ?? nothing) })));
}

/** The newest day first. */
export async function getDailySalesSummary(period: ReportPeriod): Promise<DailySales[]> {
  type Day = Omit<DailySales, 'date' | 'average_transaction_cents'> & { day: number };
  const days = new Map<number, Day>();
  // The items come from a subselect because joining the lines would repeat a transaction's total
  // for each of them.
  await readInSlices<Day>(
    period,
    TILL,
    ({
      where,
      day,
    }) => `SELECT ${day} AS day, TOTAL(${netCentsSql(TILL)}) AS total_revenue_cents, TOTAL(NOT ${TILL.isReturn}) AS transaction_count,
        TOTAL((SELECT SUM(quantity) FROM transaction_items WHERE transaction_id = s.id AND deleted_at IS NULL)) AS items_sold
      FROM transactions s WHERE ${where} AND ${TILL.isPaid} GROUP BY 1`,
    (row) => addUp(days, row.day, row, ['total_revenue_cents', 'transaction_count', 'items_sold']),
  );
  // Averages need the merged day: slices of 6000 cents in 2 sales and 6000 in 1 give 12000 / 3 =
  // 4000, not the 4500 of averaged averages. Days without a paid transaction don't appear.
  return [...days.values()]
    .sort((a, b) => b.day - a.day)
    .map(({ day, ...row }) => ({
      ...row,
      date: dateOfDayNumber(day),
      average_transaction_cents: averageCents(row.total_revenue_cents, row.transaction_count),
    }));
}
