/*
 * Draws one report that can be cut in several ways, with chips to switch between them. The chosen
 * view supplies the loader, the wording, the CSV headers and the file name, so switching it
 * changes all of these together. The daily view is drawn as a line of days, the others as a pie of
 * shares. Figures and table work on the same row shape in each case.
 */
import { useState } from 'react';
import { showWarningToast } from '@/components/overlays/toast';
import type { ChartSpec } from '@/components/report/frame';
import { buildCsv } from '@/lib/documents/csv';
import { shortDateLabel } from '@/lib/reports/sales/day-buckets';
import { sumCents } from '@/lib/sales/cents';
import { formatCount } from '@/lib/text/count';
import { useThemeColor } from '@/theme/theme-store';
import { figureColumn, wordsColumn } from '../text-columns';
import { INSIGHT_VIEWS, type InsightRow } from './insight-views';
import { SalesReportFrame } from './SalesReportFrame';
import { ScopeChips } from './ScopeChips';
import { topShares } from './top-shares';
import { useSalesReport } from './use-sales-report';

/**
 * Pairs each label with the view object itself, not a copy. The screen tells the daily view by
 * comparing objects, so a copy would be drawn as a pie.
 */
const CHOICES = Object.values(INSIGHT_VIEWS).map((view) => [view.label, view] as const);

/**
 * Draws a point for each date of the period, also for days without a row, which count as 0. Row
 * keys must be written just like the dates: for 1, 2 and 3 March with rows on the 1st and 3rd, the
 * 2nd still gets its point.
 */
function dailyChart(dates: readonly string[], rows: readonly InsightRow[]): ChartSpec {
  const revenue = new Map(rows.map((row) => [row.key, row.revenueCents]));
  return {
    kind: 'time_series',
    points: dates.map((date) => ({ label: shortDateLabel(date), value: revenue.get(date) ?? 0 })),
  };
}

export function InsightsScreen() {
  const [view, setView] = useState(INSIGHT_VIEWS.products);
  // The name of the variant and its loader come from the same view, so they can't drift apart.
  const report = useSalesReport({
    id: 'insights',
    title: 'Insights',
    permission: 'reports:view_sales',
    preset: 'last30Days',
    variant: view.fileName,
    load: view.load,
  });
  const {
    gate: { money },
    days,
    figures: rows = [],
  } = report;
  const colors = useThemeColor();
  const revenue = sumCents(rows, (row) => row.revenueCents);
  // Starts from 0 and asks for more than the best so far, so of 500, 900 and 900 the first 900
  // wins. Where no row has revenue above 0, nothing is best and a dash is shown.
  const best = rows.reduce<InsightRow | undefined>(
    (most, row) => (row.revenueCents > (most?.revenueCents ?? 0) ? row : most),
    undefined,
  );
  // Ends the file name with the two dates, as in 2024-03-01_2024-03-30. It is all_time when the
  // range is all, and also while the days aren't known.
  const suffix = days && days.rangeId !== 'all' ? `${days.startBusinessDate}_${days.endBusinessDate}` : 'all_time';
  const shares = rows.map((row) => ({ id: row.key, label: row.name, value: row.revenueCents }));
  return (
    <SalesReportFrame<InsightRow>
      report={report}
      counts="Counts the tills’ completed checkouts, less returns. Leaves out sales on account, also once they are paid, and online orders. All of them are in the day close."
      headerExtension={<ScopeChips options={CHOICES} value={view} onChange={setView} />}
      kpis={[
        { key: 'revenue', label: 'Revenue', value: money(revenue) },
        { key: 'quantity', label: view.quantity, value: formatCount(rows.reduce((sum, row) => sum + row.quantity, 0)) },
        {
          key: 'best',
          label: `Best ${view.subject.toLowerCase()}`,
          value: best?.name ?? '–',
          meta: best && money(best.revenueCents),
        },
      ]}
      chartTitle="Revenue"
      chart={
        view === INSIGHT_VIEWS.daily
          ? dailyChart(days?.dates ?? [], rows)
          : {
              kind: 'pie',
              cells: topShares(shares, money, colors),
              centerTitle: 'Revenue',
              centerValue: money(revenue),
            }
      }
      tableTitle={view.label}
      columns={[
        wordsColumn('name', view.subject, (row) => row.name),
        figureColumn('revenue', 'Revenue', (row) => money(row.revenueCents)),
        figureColumn('quantity', 'Qty', (row) => row.quantityLabel ?? formatCount(row.quantity), 72),
        figureColumn('sales', 'Sales', (row) => formatCount(row.sales), 56),
      ]}
      rows={rows}
      keyExtractor={(row) => row.key}
      csv={() =>
        buildCsv(
          view.headers,
          rows.map((row) => row.cells),
        )
      }
      files={{
        fileName: `${view.fileName}_${suffix}`,
        words: { saved: 'Insights CSV downloaded', failed: 'Could not export insights.' },
        onRefused: () => showWarningToast('You need the export permission to download this report.'),
      }}
    />
  );
}
