/*
 * Shows paid sales by hour of the day, as a bar chart, a table of the busy hours and a CSV. The
 * loaded hours are used in two ways: the chart and the file take them as they come, so quiet hours
 * keep their place, while the table and the figures above it take a filtered copy.
 * SalesReportFrame draws both and handles the period and the exports.
 */
import { buildCsv } from '@/lib/documents/csv';
import { COUNTS_PAID_SALES } from '@/lib/reports/counts';
import { type HourBucket, hourLabel, largestFirst } from '@/lib/reports/sales/totals';
import { sumCents } from '@/lib/sales/cents';
import { formatCount } from '@/lib/text/count';
import { listSalesByHour } from '@/services/reports/sales';
import { getReportAccent } from '@/theme/report-colors';
import { useThemeColor } from '@/theme/theme-store';
import { figureColumn, wordsColumn } from '../text-columns';
import { SalesReportFrame } from './SalesReportFrame';
import { useSalesReport } from './use-sales-report';

/**
 * The remainder wraps the end of the last hour round midnight: hour 23 ends at (23 + 1) % 24 = 0,
 * not at 24.
 */
const spanOf = ({ hour }: HourBucket) => `${hourLabel(hour)}m – ${hourLabel((hour + 1) % 24)}m`;

export function SalesByHourScreen() {
  const report = useSalesReport({
    id: 'sales_by_hour',
    title: 'Sales by hour',
    permission: 'reports:view_sales',
    load: listSalesByHour,
  });
  const {
    gate: { money, average },
    figures: hours = [],
  } = report;
  const color = getReportAccent(report.id, 'sales', useThemeColor().mode);
  // An hour without tickets stays if money moved in it, even below zero. Those dropped have a net
  // of exactly 0, so the sales total is the same as over all hours.
  const rows = hours.filter((hour) => hour.tickets > 0 || hour.netCents !== 0);
  const [sales, tickets] = [sumCents(rows, (row) => row.netCents), sumCents(rows, (row) => row.tickets)];
  // With no rows there is no best hour; the figure then shows a dash and no amount under it.
  const [best] = largestFirst(rows);
  return (
    <SalesReportFrame<HourBucket>
      report={report}
      counts={COUNTS_PAID_SALES}
      kpis={[
        { key: 'sales', label: 'Paid sales', value: money(sales) },
        { key: 'tickets', label: 'Tickets', value: formatCount(tickets) },
        { key: 'average', label: 'Average ticket', value: average(sales, tickets) },
        { key: 'best', label: 'Best hour', value: best ? spanOf(best) : '–', meta: best && money(best.netCents) },
      ]}
      chartTitle="Through the day"
      chart={{ kind: 'bar', points: hours.map(({ label, netCents }) => ({ label, value: netCents, color })) }}
      tableTitle="Hours"
      tablePageSize={0}
      columns={[
        wordsColumn('hour', 'Hour', spanOf),
        figureColumn('sales', 'Sales', (row) => money(row.netCents)),
        figureColumn('tickets', 'Tickets', (row) => formatCount(row.tickets), 72),
        figureColumn('average', 'Average', (row) => average(row.netCents, row.tickets)),
      ]}
      rows={rows}
      keyExtractor={(row) => row.label}
      csv={() =>
        buildCsv(
          ['hour', 'net_cents', 'tickets'],
          hours.map((row) => [row.hour, row.netCents, row.tickets]),
        )
      }
    />
  );
}
