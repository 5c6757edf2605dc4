/*
 * Describes three ways to break down the sales of a period: by product, by category and by day. A
 * view's load calls its own service and turns the result into InsightRow, so a caller can draw or
 * export any of them without knowing where it came from. The cells of a row are the file's version
 * of it, with raw dates and cents, and must follow the order of the view's headers.
 */
import { formatCalendarYmd } from '@/lib/dates/calendar-date';
import { formatStockFigure } from '@/lib/quantities/packaging';
import { getUnitsOfParts } from '@/services/catalog/units/packaging';
import {
  getCategoryPerformance,
  getDailySalesSummary,
  getProductPerformance,
  type ReportPeriod,
} from '@/services/reports/sales';

/** A line of any of the views, with its cells in the file. */
export interface InsightRow {
  /**
   * Identifies the row within its view: a product id, a category id or a raw date.
   */
  key: string;
  name: string;
  revenueCents: number;
  quantity: number;
  /** "11 ctn · 23 pc" of one product whose stock unit is broken down. */
  quantityLabel?: string;
  sales: number;
  /**
   * Matched to headers by position alone, so a column added to one must be added to the other at
   * the same place.
   */
  cells: (string | number | null)[];
}

interface InsightView {
  label: string;
  /** Of the first column. */
  subject: string;
  /** What is counted: products of several kinds share no base unit. */
  quantity: string;
  fileName: string;
  headers: readonly string[];
  load(period: ReportPeriod): Promise<InsightRow[]>;
}

/** Adding up weights leaves digits that were never sold. */
const tidy = (quantity: number) => Number(quantity.toFixed(4));

const products: InsightView = {
  label: 'Products',
  subject: 'Product',
  quantity: 'Quantity',
  fileName: 'top_products',
  headers: ['product', 'shelf_label', 'revenue_cents', 'qty_sold', 'orders', 'last_sold_at'],
  load: async (period) => {
    const rows = await getProductPerformance(period);
    // Needs the ids and quantities of the first reading, so the two calls can't run side by side.
    // Quantities are tidied here as well, so the lookup gets the same number as is shown: 0.1 +
    // 0.2 comes in as 0.30000000000000004 and goes out as 0.3.
    const units = await getUnitsOfParts(rows.map((row) => [row.product_id, tidy(row.total_quantity_sold)]));
    return rows.map((row) => {
      const [name, revenueCents, quantity, sales] = [
        row.product_name,
        row.total_revenue_cents,
        tidy(row.total_quantity_sold),
        row.total_transactions,
      ];
      // Where units has no entry for the product, the spread adds nothing and quantityLabel is
      // absent rather than empty.
      return {
        key: row.product_id,
        name,
        revenueCents,
        quantity,
        ...(units.has(row.product_id) && {
          quantityLabel: formatStockFigure(quantity, units.get(row.product_id) ?? []),
        }),
        sales,
        cells: [name, row.shelf_label_name, revenueCents, quantity, sales, row.last_sold_at],
      };
    });
  },
};

const categories: InsightView = {
  label: 'Categories',
  subject: 'Category',
  quantity: 'Packs and pieces',
  fileName: 'category_performance',
  headers: ['category', 'revenue_cents', 'qty_sold', 'transactions', 'products'],
  load: async (period) =>
    (await getCategoryPerformance(period)).map((row) => {
      // The || also catches an empty name, which ?? would let through.
      const name = row.shelf_label_name || 'Uncategorized';
      const [revenueCents, quantity, sales] = [
        row.total_revenue_cents,
        tidy(row.total_quantity_sold),
        row.total_transactions,
      ];
      // A row without an id gets an empty key, which is unique as long as there is one such row.
      return {
        key: row.id ?? '',
        name,
        revenueCents,
        quantity,
        sales,
        cells: [name, revenueCents, quantity, sales, row.product_count],
      };
    }),
};

const daily: InsightView = {
  label: 'Days',
  subject: 'Day',
  quantity: 'Packs and pieces',
  fileName: 'daily_sales',
  headers: ['date', 'revenue_cents', 'orders', 'items_sold', 'avg_ticket_cents'],
  load: async (period) =>
    (await getDailySalesSummary(period)).map(({ date, ...row }) => {
      // The raw date is the key and goes in the file; the name is for reading. Here the cells put
      // sales before quantity, the other way round from the other views, as the headers do: 12
      // sales of 30 items end up as 12, 30.
      const [revenueCents, quantity, sales] = [row.total_revenue_cents, tidy(row.items_sold), row.transaction_count];
      return {
        key: date,
        name: formatCalendarYmd(date),
        revenueCents,
        quantity,
        sales,
        cells: [date, revenueCents, sales, quantity, row.average_transaction_cents],
      };
    }),
};

export const INSIGHT_VIEWS = { products, categories, daily };
