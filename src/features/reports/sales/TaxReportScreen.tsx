/*
 * Shows tax per component for a period: collected, credited and net. The loaded rows first pass
 * through taxesInMoneyThereIs with the store's currency and then a filter for empty lines. What
 * remains feeds the figures, the chart, the table and the CSV alike, so they agree on which
 * components exist. SalesReportFrame does the rest, with a note on what is counted.
 */
import { buildCsv } from '@/lib/documents/csv';
import { type TaxRow, taxesInMoneyThereIs } from '@/lib/reports/sales/tax';
import { sumCents } from '@/lib/sales/cents';
import { loadTaxRows } from '@/services/reports/sales';
import { getReportAccent } from '@/theme/report-colors';
import { useThemeColor } from '@/theme/theme-store';
import { figureColumn, wordsColumn } from '../text-columns';
import { SalesReportFrame } from './SalesReportFrame';
import { useSalesReport } from './use-sales-report';

const COUNTS =
  'Counts every sale that wasn’t voided, paid or not. A return is credited to the day of its sale, even if that month has been filed; the day close takes it off the day it came back. What was ordered, not supplied and not paid is credited too.';
/**
 * Added to the note from two rows up, since a single component has no other to differ from.
 */
const SPLIT = 'Levies of one rate may differ a little, as what is left over of each sale goes to one of them.';

export function TaxReportScreen() {
  const report = useSalesReport({
    id: 'tax_report',
    title: 'Tax',
    permission: 'reports:view_financial',
    preset: 'thisMonth',
    load: loadTaxRows,
  });
  // Before loading, figures is an empty list and the totals are 0. The filter below looks at both
  // amounts rather than the net: outside GHS, a row with 500 collected and 500 credited stays
  // although it nets to 0, and one with 0 and 0 goes.
  const {
    gate: { money, currencyCode },
    figures = [],
  } = report;
  // Ghana's levies always have their line, but not where nobody collects them.
  const rows = taxesInMoneyThereIs(figures, currencyCode).filter(
    (row) => currencyCode === 'GHS' || row.collectedCents || row.creditedCents,
  );
  // The accent is picked once for the whole report, so the bars share one colour and are told
  // apart by their labels.
  const color = getReportAccent(report.id, 'finance', useThemeColor().mode);
  // Net tax is the sum of the rows' own netCents, not collected less credited worked out anew, so
  // the figure matches the Net column. The CSV holds plain cents and the component's code next to
  // its name.
  return (
    <SalesReportFrame<TaxRow>
      report={report}
      counts={[COUNTS, rows.length > 1 && SPLIT].filter(Boolean).join(' ')}
      kpis={[
        { key: 'collected', label: 'Collected', value: money(sumCents(rows, (row) => row.collectedCents)) },
        { key: 'credited', label: 'Credited', value: money(sumCents(rows, (row) => row.creditedCents)) },
        { key: 'net', label: 'Net tax', value: money(sumCents(rows, (row) => row.netCents)) },
      ]}
      chartTitle="Net tax"
      chart={{
        kind: 'bar',
        points: rows.map((row) => ({ label: row.name, value: row.netCents, color })),
        emptyLabel: 'No tax in this period',
      }}
      tableTitle="Components"
      emptyTitle="No tax in this period"
      columns={[
        wordsColumn('component', 'Component', (row) => row.name),
        figureColumn('net', 'Net', (row) => money(row.netCents)),
        figureColumn('collected', 'Collected', (row) => money(row.collectedCents)),
        figureColumn('credited', 'Credited', (row) => money(row.creditedCents)),
      ]}
      rows={rows}
      keyExtractor={(row) => row.code}
      csv={() =>
        buildCsv(
          ['code', 'name', 'collected_cents', 'credited_cents', 'net_cents'],
          rows.map((row) => [row.code, row.name, row.collectedCents, row.creditedCents, row.netCents]),
        )
      }
    />
  );
}
