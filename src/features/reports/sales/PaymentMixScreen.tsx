/*
 * Shows how sales divide over the ways of paying. The service delivers totals by day, which
 * tenderMix turns into tender rows before anything is drawn. The figures, the pie, the table and
 * the CSV then all work from those rows. A tender's label is also its id in the pie and its key in
 * the table, so labels must be distinct.
 */
import { buildPieCells } from '@/components/charts';
import { COUNTS_WHOLE_TENDERS } from '@/lib/reports/counts';
import { buildTenderCsv } from '@/lib/reports/day-close/csv';
import { type TenderRow, tenderMix } from '@/lib/reports/sales/tenders';
import { sharePct } from '@/lib/reports/sales/totals';
import { sumCents } from '@/lib/sales/cents';
import { formatCount } from '@/lib/text/count';
import { listDayTotals } from '@/services/reports/sales';
import { useThemeColor } from '@/theme/theme-store';
import { figureColumn, formatShare, wordsColumn } from '../text-columns';
import { SalesReportFrame } from './SalesReportFrame';
import { useSalesReport } from './use-sales-report';

export function PaymentMixScreen() {
  const report = useSalesReport({
    id: 'payment_mix',
    title: 'Payment mix',
    permission: 'reports:view_sales',
    load: listDayTotals,
  });
  const { money, average } = report.gate;
  // buildPieCells takes the colour mode, not the whole palette, and is given all tenders as they
  // are.
  const { mode } = useThemeColor();
  // Without figures it works on an empty list, so the screen can be drawn before the answer is
  // there.
  const rows = tenderMix(report.figures ?? []);
  // sumCents adds up ticket counts here as well, since it sums whatever number the callback
  // returns. Both sums feed the average ticket: sales of 10000 cents over 4 tickets make 2500.
  const [sales, tickets] = [sumCents(rows, (row) => row.netCents), sumCents(rows, (row) => row.txCount)];
  // The first row counts as the top tender, so this relies on the order that tenderMix returns.
  const [top] = rows;
  return (
    <SalesReportFrame<TenderRow>
      report={report}
      counts={COUNTS_WHOLE_TENDERS}
      kpis={[
        { key: 'sales', label: 'Sales', value: money(sales), meta: 'Before returns' },
        { key: 'tickets', label: 'Tickets', value: formatCount(tickets) },
        { key: 'average', label: 'Average ticket', value: average(sales, tickets), meta: 'Before returns' },
        {
          key: 'top',
          label: 'Top tender',
          value: top?.label ?? '–',
          meta: top && formatShare(sharePct(top.netCents, sales)),
        },
      ]}
      chartTitle="Share of sales"
      chart={{
        kind: 'pie',
        cells: buildPieCells(
          rows.map(({ label, netCents }) => ({ id: label, label, value: netCents })),
          money,
          mode,
        ),
        centerTitle: 'Sales',
        centerValue: money(sales),
      }}
      tableTitle="Tenders"
      columns={[
        wordsColumn('tender', 'Tender', (row) => row.label),
        figureColumn('sales', 'Sales', (row) => money(row.netCents)),
        figureColumn('tickets', 'Tickets', (row) => formatCount(row.txCount), 72),
        figureColumn('share', 'Share', (row) => formatShare(sharePct(row.netCents, sales)), 72),
      ]}
      rows={rows}
      keyExtractor={(row) => row.label}
      csv={() =>
        buildTenderCsv({ tender: rows.map((row) => ({ method: row.label, cents: row.netCents, count: row.txCount })) })
      }
    />
  );
}
