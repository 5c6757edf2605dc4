/*
 * Lists returns and discounts together and sets them side by side over the days of a period. Both
 * arrive as one kind of row with a flag, and the helpers below split them again for the figures
 * and the bars. The chart goes by the period's dates, while the table has a row for each single
 * reduction. Pressing a row opens the timeline of its sale, which is found by saleId and not by
 * the row's own id.
 */
import { openOrderTimeline } from '@/components/receipts/open-order-timeline';
import { formatStoreDateTime } from '@/lib/dates/store-instant';
import { buildCsv } from '@/lib/documents/csv';
import { bucketByDate } from '@/lib/reports/sales/day-buckets';
import { sumCents } from '@/lib/sales/cents';
import { formatCount } from '@/lib/text/count';
import { listReductions, type Reduction } from '@/services/reports/sales';
import { useThemeColor } from '@/theme/theme-store';
import { figureColumn, wordsColumn } from '../text-columns';
import { SalesReportFrame } from './SalesReportFrame';
import { useSalesReport } from './use-sales-report';

/**
 * The same word goes to the table and the CSV, so a change here also changes the exported file.
 */
const kindOf = (row: Reduction) => (row.isReturn ? 'Return' : 'Discount');
/**
 * Adds up one kind and counts the other as 0. For returns of 500 and 300 and a discount of 200,
 * true gives 800 and false gives 200. It serves the whole period as well as the rows of one day.
 */
const centsOf = (rows: readonly Reduction[], isReturn: boolean) =>
  sumCents(rows, (row) => (row.isReturn === isReturn ? row.cents : 0));

export function ReturnsDiscountsScreen() {
  const report = useSalesReport({
    id: 'returns_discounts',
    title: 'Returns & discounts',
    permission: 'reports:view_sales',
    preset: 'last30Days',
    load: listReductions,
  });
  // The storeId is needed to open a sale's timeline. The days give the dates of the chart and the
  // timezone for the times in the table, and may be absent while loading.
  const {
    gate: { money, storeId },
    days,
    figures: rows = [],
  } = report;
  // Gives the two series their fixed colours, danger for returns and warning for discounts.
  const colors = useThemeColor();
  // A row that is no return is a discount, so the count of discounts is what remains: 7 rows with
  // 3 returns leave 4.
  const returns = rows.filter((row) => row.isReturn).length;
  return (
    <SalesReportFrame<Reduction>
      report={report}
      counts="Counts as the day close does: a return on the day it came back, a discount on the day of its sale. Offers and agreed prices are no discounts."
      kpis={[
        { key: 'returned', label: 'Returned', value: money(centsOf(rows, true)) },
        { key: 'returns', label: 'Returns', value: formatCount(returns) },
        { key: 'discounted', label: 'Discounted', value: money(centsOf(rows, false)) },
        { key: 'discounts', label: 'Discounts', value: formatCount(rows.length - returns) },
      ]}
      chartTitle="Over time"
      chart={{
        kind: 'stacked_mix',
        series: [
          { id: 'returns', label: 'Returns', color: colors.danger },
          { id: 'discounts', label: 'Discounts', color: colors.warning },
        ],
        points: bucketByDate(days?.dates ?? [], rows).map((bucket) => ({
          label: bucket.label,
          segments: [
            { id: 'returns', value: centsOf(bucket.rows, true) },
            { id: 'discounts', value: centsOf(bucket.rows, false) },
          ],
        })),
        // A bar is a day, not a row of the table.
        onPointPress: () => {},
      }}
      tableTitle="Each of them"
      columns={[
        wordsColumn('what', 'What', (row) => `${kindOf(row)} · ${row.customerName ?? 'Walk-in'}`, 1.6),
        figureColumn('amount', 'Amount', (row) => money(row.cents), 88),
        wordsColumn('when', 'When', (row) => formatStoreDateTime(row.placedAt, days?.timezone), 1.2),
        wordsColumn('cashier', 'By', (row) => row.cashierName || 'Unassigned'),
      ]}
      rows={rows}
      keyExtractor={(row) => row.id}
      onRowPress={(row) => openOrderTimeline(row.saleId, storeId)}
      emptyTitle="No returns or discounts in this period"
      csv={() =>
        buildCsv(
          ['sale_id', 'placed_at', 'business_date', 'kind', 'customer', 'cashier', 'cents'],
          rows.map((row) => [
            row.id,
            row.placedAt,
            row.date,
            kindOf(row),
            row.customerName,
            row.cashierName,
            row.cents,
          ]),
        )
      }
    />
  );
}
