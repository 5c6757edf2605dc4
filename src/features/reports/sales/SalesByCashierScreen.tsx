/*
 * Shows one period's sales split by cashier, as figures, a treemap, a table with trend lines, and
 * a CSV. The reading comes from useSalesReport, which withholds figures until they are loaded, and
 * everything else here is worked out from its rows on each render. Two totals run side by side:
 * the sum of the cashiers' rows, which is before returns, and the report's own net, which is after
 * them. SalesReportFrame takes the results and adds the period, the store and the exports.
 */
import { buildPieCells, Sparkline } from '@/components/charts';
import { COUNTS_ALL_SALES } from '@/lib/reports/counts';
import { buildCashierCsv } from '@/lib/reports/day-close/csv';
import { type CashierPerformanceRow, formatNetDelta, namedCashierCount } from '@/lib/reports/sales/cashiers';
import { sumCents } from '@/lib/sales/cents';
import { formatCount } from '@/lib/text/count';
import { loadCashierReport } from '@/services/reports/sales';
import { CASHIER_TREEMAP_FILLS } from '@/theme/report-colors';
import { useThemeColor } from '@/theme/theme-store';
import { drawnColumn, figureColumn, wordsColumn } from '../text-columns';
import { SalesReportFrame } from './SalesReportFrame';
import { useSalesReport } from './use-sales-report';

export function SalesByCashierScreen() {
  const report = useSalesReport({
    id: 'sales_by_cashier',
    title: 'Sales by cashier',
    permission: 'reports:view_staff',
    load: loadCashierReport,
  });
  const { money, average } = report.gate;
  const colors = useThemeColor();
  // Until a reading arrives figures is undefined, so the screen draws with no rows and zeros. A
  // previousNetCents of null means there is nothing to compare with, and the net figure then has
  // no delta under it.
  const { rows = [], netCents = 0, previousNetCents = null } = report.figures ?? {};
  // These add up the rows before returns, so sales less netCents is what came back: rows of 50,000
  // cents with a net of 47,000 make the footer say 3,000. The average ticket divides by the same
  // rows' tickets, hence its "Before returns".
  const [sales, tickets] = [sumCents(rows, (row) => row.netCents), sumCents(rows, (row) => row.txCount)];
  const shares = rows.map((row) => ({ id: row.cashierId, label: row.cashierName, value: row.netCents }));
  // Cells are matched to rows by position, so shares must keep the order of rows. The unassigned
  // row is greyed but still uses up its place in the colours, which start again after the last
  // fill.
  const cells = buildPieCells(shares, money, colors.mode).map((cell, at) =>
    rows[at]?.unassigned
      ? { ...cell, muted: true, fill: colors.surfaceBorderStrong }
      : { ...cell, fill: CASHIER_TREEMAP_FILLS[at % CASHIER_TREEMAP_FILLS.length] ?? cell.fill },
  );
  // The "share" column is missing from defaultColumnKeys, so it is defined but isn't among the
  // columns shown by default.
  return (
    <SalesReportFrame<CashierPerformanceRow>
      report={report}
      counts={`${COUNTS_ALL_SALES} Returns (${money(sales - netCents)}) come off the net sales, and off no cashier’s.`}
      kpis={[
        {
          key: 'net',
          label: 'Net sales',
          value: money(netCents),
          meta:
            previousNetCents === null ? undefined : formatNetDelta(netCents, previousNetCents, report.rangeId)?.text,
        },
        { key: 'tickets', label: 'Tickets', value: formatCount(tickets) },
        { key: 'average', label: 'Average ticket', value: average(sales, tickets), meta: 'Before returns' },
        { key: 'cashiers', label: 'Cashiers', value: formatCount(namedCashierCount(rows)) },
      ]}
      chartTitle="Share of sales"
      chart={{ kind: 'treemap', cells }}
      tableTitle="Cashiers"
      columns={[
        wordsColumn('cashier', 'Cashier', (row) => `${row.rank}. ${row.cashierName}`),
        figureColumn('sales', 'Sales', (row) => money(row.netCents), 96),
        figureColumn('tickets', 'Tickets', (row) => formatCount(row.txCount), 64),
        figureColumn('average', 'Average', (row) => average(row.netCents, row.txCount), 88),
        figureColumn('share', 'Of net', (row) => `${Math.round(row.sharePct)}%`, 56),
        drawnColumn(
          'trend',
          'Trend',
          (row) => (
            <Sparkline
              values={row.series}
              color={colors.primary}
              accessibilityLabel={`Daily sales of ${row.cashierName}`}
            />
          ),
          72,
        ),
      ]}
      defaultColumnKeys={['cashier', 'sales', 'tickets', 'average', 'trend']}
      rows={rows}
      keyExtractor={(row) => row.cashierId}
      csv={() => buildCashierCsv(rows)}
    />
  );
}
