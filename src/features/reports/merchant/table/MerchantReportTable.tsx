/*
 * Turns the server's answer for a report into the figures, chart and table that
 * MerchantReportFrame shows, and into the page that is printed. lookOf tells by the report's id
 * what surrounds the table; the columns settle the rest, such as the main amount and the
 * orientation of the paper. Typed text filters the rows on the device, and where the answer was
 * cut useSearchBeyond also asks the server, whose rows then replace the first ones. The chart
 * doesn't follow the search: it is drawn from an answer that wasn't cut, with all its rows.
 */
import { type ReactNode, useDeferredValue, useState } from 'react';
import { useServerData } from '@/components/data';
import { useSettled } from '@/components/data/use-settled';
import type { ReportFrameColumn } from '@/components/report/frame';
import type { KpiCard } from '@/lib/documents/report-page';
import { notSuppliedNote } from '@/lib/reports/counts';
import { reportChannelLabel } from '@/lib/reports/merchant/labels';
import { isCurrentReport, reportQueryString } from '@/lib/reports/merchant/query';
import {
  hasReportColumn,
  isMoneyKey,
  isNumericReportKey,
  type ReportRow,
  reportCellText,
  reportFieldOf,
} from '@/lib/reports/merchant/table/cells';
import type { ReportColumn } from '@/lib/reports/merchant/table/columns';
import { reportRowFinder, withoutSingleOutlet } from '@/lib/reports/merchant/table/search';
import { mainColumnOf, type ReportTotals, reportFigures, reportTotalText } from '@/lib/reports/merchant/table/totals';
import { formatCount } from '@/lib/text/count';
import { fetchMerchantReportData } from '@/services/reports/merchant/data';
import { getReportAccent } from '@/theme/report-colors';
import { useThemeColor } from '@/theme/theme-store';
import { MerchantReportFrame } from '../MerchantReportFrame';
import type { MerchantCcReport } from '../use-merchant-cc-report';
import { lookOf } from './looks';
import { reportChart } from './report-chart';
import { type ReportPage, reportTableHtml } from './report-page';

interface MerchantReportTableProps {
  report: MerchantCcReport;
  columns: readonly ReportColumn[];
  onBack?: () => void;
  onRowPress?: (row: ReportRow) => void;
  /** In place of the table. */
  drawRows?: (rows: readonly ReportRow[]) => ReactNode;
  /** For a report that is printed in its own way. */
  pageHtml?: (page: ReportPage) => string;
}

/**
 * Counted after empty columns are gone: six print in portrait, seven in landscape.
 */
const MANY_COLUMNS = 7;
/** The unit of a count, and for how long somebody owes. */
const BESIDE_MAIN = ['uom', 'age_label'];
const SAY_THEMSELVES = ['store_name', 'status', 'bucket', 'category', 'secondary', 'meta'];
/** Counts and shares. Money says itself, and so does a quantity that has its unit beside it. */
const needsName = (key: string) => isNumericReportKey(key) && !isMoneyKey(key) && !['basket', 'qty'].includes(key);

/** A report whose answer is a list of rows: its totals, a picture of them, and the table. */
export function MerchantReportTable({
  report,
  columns: all,
  onBack,
  onRowPress,
  drawRows,
  pageHtml = reportTableHtml,
}: MerchantReportTableProps) {
  const colors = useThemeColor();
  const [query, setQuery] = useState('');
  const { reportId, title, data, currency, money } = report;
  const { rows: ofReport, chart, figuresBy, beside, counts, narrowBy } = lookOf(reportId);
  // Deferred, so that typing stays quick while a long table is filtered after it. Trimmed and in
  // lower case, “ Millet ” looks for “millet”, and blanks alone are no search.
  const wanted = useDeferredValue(query.trim().toLowerCase());
  const search = useSearchBeyond(report, useSettled(query));
  // Until the server's search has rows, those of the first answer stay and are filtered on the
  // device, so the table needn't go blank meanwhile.
  const every: readonly ReportRow[] = search?.data?.rows ?? data?.rows ?? [];
  const isOfOne = data?.included_outlets?.length === 1;
  // Judged by all rows and not by the filtered ones, or columns would come and go while somebody
  // types.
  const columns = withoutSingleOutlet(all, isOfOne).filter(({ key }) => hasReportColumn(every, key));
  const main = mainColumnOf(columns);

  const textOf = (row: ReportRow, key: string) => reportCellText(row, key, currency);
  // Rows that the server found pass through this filter too.
  const rows = wanted ? every.filter(reportRowFinder(columns, wanted, currency)) : every;
  // A key is the row's place among all rows, so it stays the same while a search narrows them: the
  // fifth row is “4” even when it is the only one left. Rows are looked up by identity, so a copy
  // of a row wouldn't find its key.
  const keys = new Map(every.map((row, at) => [row, String(at)]));

  const totals = (data?.totals ?? {}) as ReportTotals;
  const prior = data?.comparison?.kpis as ReportTotals | undefined;
  // Totals come first, then the groups. Groups are summed from the rows at hand, so they are left
  // out of an answer that was cut, where the sums would be too small.
  const figures: (KpiCard & { key: string; value: string; meta?: string })[] = [
    ...reportFigures(columns, totals, currency).map((figure) => {
      // Without a comparison, or with an empty text in it, the figure gets no “Prior” line.
      const before = prior && reportTotalText(prior, figure.key, currency);
      return { ...figure, ...(before && { meta: `Prior ${before}` }) };
    }),
    ...(figuresBy && main && !data?.truncated ? groupFigures(every, figuresBy, main, money) : []),
  ];
  // Each outlet has a row of its own for the same product.
  const isRepeated = ofReport === 'Products' && !isOfOne && all.some(({ label }) => label === 'Outlet');
  // The count of rows is left out where a figure already bears that name, and where products
  // repeat: ten products in two outlets may be twenty rows. The server's count goes before the
  // length of the list, which may have been cut.
  if (!isRepeated && !figures.some(({ label }) => label === ofReport))
    figures.push({ key: 'rows', label: ofReport, value: formatCount(data?.row_count ?? every.length) });
  const notSupplied = notSuppliedNote(Number(data?.not_supplied_cents ?? 0), money);
  const note = `${counts ?? ''}${notSupplied}`;
  const orientation = columns.length >= MANY_COLUMNS ? 'landscape' : 'portrait';
  const color = getReportAccent(reportId, String(data?.domain ?? ''), colors.mode);
  // Reaches the frame only when drawRows is absent. Otherwise what drawRows makes of the filtered
  // rows is shown instead.
  const table = {
    tableTitle: ofReport,
    allColumnKeys: all.map(({ key }) => key),
    columns: columns.map(
      (column): ReportFrameColumn<ReportRow> => ({
        key: column.key,
        label: column.label,
        ...(isNumericReportKey(column.key) ? { width: column.width, align: 'right' } : { flex: column.width / 160 }),
        isMain: beside ? column.key === beside : column === main || BESIDE_MAIN.includes(column.key),
        saysItself: SAY_THEMSELVES.includes(column.key),
        // The title of “Stock on hand” says it.
        isNamed: reportId !== 'stock_on_hand' && needsName(column.key),
        // Screen and printed page read cells through the same textOf, so an amount looks alike on
        // both.
        render: (row) => textOf(row, column.key),
      }),
    ),
    rows,
    keyExtractor: (row: ReportRow) => keys.get(row) ?? '',
  };
  // The printed page gets the filtered rows, so a search narrows the paper as well. What the frame
  // says in cut goes before the note, and an empty one of the two leaves no stray space.
  return (
    <MerchantReportFrame<ReportRow>
      hasPeriod={!isCurrentReport(reportId)}
      hasAllFound={search?.hasAllFound}
      {...{ narrowBy, report, title, onBack, onRowPress, orientation }}
      html={(cut) =>
        pageHtml({
          report,
          title,
          columns,
          rows,
          figures,
          note: [cut, note].filter(Boolean).join(' '),
          orientation,
          textOf,
        })
      }
      searchQuery={query}
      onSearchChange={setQuery}
      searchPlaceholder={`Search ${ofReport.toLowerCase()}`}
      kpis={figures}
      chartTitle={chart?.title}
      chart={
        chart && main && !data?.truncated
          ? reportChart({
              rows: every,
              field: reportFieldOf(main.key),
              look: chart,
              labelOf: reportChannelLabel,
              format: isMoneyKey(main.key) ? money : formatCount,
              colors,
              color,
            })
          : null
      }
      {...(drawRows ? { children: drawRows(rows) } : table)}
      footerText={note}
      {...(wanted && { emptyTitle: search ? SEARCHES[search.status] : SEARCHES.ready, emptyHint: undefined })}
    />
  );
}

/** The main amount of each group. What is unaged has a figure of its own. */
function groupFigures(rows: readonly ReportRow[], field: string, main: ReportColumn, money: (cents: number) => string) {
  // Groups that come to nothing in the end stay: +500 and -500 in one group give a figure of zero.
  const sums = new Map<string, number>();
  for (const row of rows) {
    const group = String(row[field] ?? '');
    // An amount of 9464 of which 464 is unaged adds 9000 to its group. Rows without a group, or
    // with nothing left, add no figure.
    const cents = Number(row[reportFieldOf(main.key)] ?? 0) - Number(row.unaged ?? 0);
    if (group && cents !== 0) sums.set(group, (sums.get(group) ?? 0) + cents);
  }
  // Ages stand in their order, anything else by its size.
  return [...sums]
    .sort(([a, cents], [b, others]) => (field === 'bucket' ? a.localeCompare(b) : others - cents))
    .map(([label, cents]) => ({ key: label, label, value: money(cents) }));
}

/**
 * The keys are the statuses of a server reading, by which the title of an empty table is picked.
 * “ready” also serves a search that needed no server.
 */
export const SEARCHES = {
  ready: 'Nothing matches that search.',
  loading: 'Searching…',
  failed: 'Could not search all rows. Try again.',
  offline: 'Only the rows shown were searched.',
};

/** Where the answer was cut, the server looks through the rows that it left out. */
export function useSearchBeyond({ merchantId, reportId, data, query }: MerchantCcReport, typed: string) {
  // Only the text is added: the other choices of the query still hold, so the search stays within
  // the same report.
  const asked = { ...query, search: typed };
  const isCut = Boolean(merchantId && data?.truncated && typed);
  // Null when there is nothing to ask. Otherwise merchant, report and query make up the key, so
  // the answer to one search isn't taken for that of another.
  const reading = useServerData(isCut ? `${merchantId} ${reportId}${reportQueryString(asked)}` : null, () =>
    fetchMerchantReportData(merchantId ?? '', reportId, asked),
  );
  // With 30 found and 30 rows all are here; with 80 found and 50 rows they aren't. Before an
  // answer both sides are NaN, which compares as false.
  const hasAllFound = Number(reading.data?.found_count) <= Number(reading.data?.rows?.length);
  // Null says that the server wasn't asked at all, which the table tells apart from a search that
  // is loading or has failed.
  return isCut ? { ...reading, hasAllFound } : null;
}
