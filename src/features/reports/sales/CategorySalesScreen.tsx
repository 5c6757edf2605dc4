/*
 * Shows what each category sold in a period, as figures, a pie and a table. useSalesReport loads
 * the rows and gives the money format, and the frame draws whatever is derived from them here. One
 * sum of net cents serves as the headline, the centre of the pie and the base of each share, so
 * the three agree. The CSV takes raw cents instead of formatted money, and rounds quantities to
 * four decimals, so that a sum such as 0.30000000000000004 is written as 0.3.
 */
import { buildCsv } from '@/lib/documents/csv';
import { AT_LINE_PRICES, COUNTS_PAID_SALES } from '@/lib/reports/counts';
import { type CategoryRow, sharePct } from '@/lib/reports/sales/totals';
import { sumCents } from '@/lib/sales/cents';
import { formatCount } from '@/lib/text/count';
import { listCategorySales } from '@/services/reports/sales';
import { useThemeColor } from '@/theme/theme-store';
import { figureColumn, formatShare, wordsColumn } from '../text-columns';
import { SalesReportFrame } from './SalesReportFrame';
import { topShares } from './top-shares';
import { useSalesReport } from './use-sales-report';

export function CategorySalesScreen() {
  const report = useSalesReport({
    id: 'category_sales',
    title: 'Sales by category',
    permission: 'reports:view_sales',
    load: listCategorySales,
  });
  // Rows are an empty list until the figures are there, so the sums below give 0 instead of
  // failing.
  const {
    gate: { money },
    figures: rows = [],
  } = report;
  const colors = useThemeColor();
  // Must stay the sum of the same netCents that the table shows, or the shares won't add up to the
  // whole.
  const sales = sumCents(rows, (row) => row.netCents);
  // Takes the first row without sorting, so the top category rests on the order in which
  // listCategorySales gives them. With no rows it is undefined and a dash is shown.
  const [top] = rows;
  return (
    <SalesReportFrame<CategoryRow>
      report={report}
      counts={`${COUNTS_PAID_SALES} ${AT_LINE_PRICES}`}
      kpis={[
        { key: 'sales', label: 'Goods sold', value: money(sales) },
        { key: 'quantity', label: 'Packs and pieces', value: formatCount(rows.reduce((sum, row) => sum + row.qty, 0)) },
        { key: 'categories', label: 'Categories', value: formatCount(rows.length) },
        { key: 'top', label: 'Top category', value: top?.category ?? '–', meta: top && money(top.netCents) },
      ]}
      chartTitle="Share of sales"
      chart={{
        kind: 'pie',
        cells: topShares(
          rows.map(({ category, netCents }) => ({ id: category, label: category, value: netCents })),
          money,
          colors,
        ),
        centerTitle: 'Goods sold',
        centerValue: money(sales),
      }}
      tableTitle="Categories"
      columns={[
        wordsColumn('category', 'Category', (row) => row.category),
        figureColumn('sales', 'Goods sold', (row) => money(row.netCents)),
        figureColumn('qty', 'Qty', (row) => formatCount(row.qty), 72),
        figureColumn('tickets', 'Tickets', (row) => formatCount(row.tickets), 64),
        figureColumn('share', 'Share', (row) => formatShare(sharePct(row.netCents, sales)), 56),
      ]}
      rows={rows}
      keyExtractor={(row) => row.category}
      csv={() =>
        buildCsv(
          ['category', 'net_cents', 'qty', 'tickets'],
          rows.map((row) => [row.category, row.netCents, Number(row.qty.toFixed(4)), row.tickets]),
        )
      }
    />
  );
}
