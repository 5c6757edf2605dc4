/*
 * Fetches the lines an outlet received in a date range and shows them as a report grouped by day.
 * The gate, the outlet and the range make up the key of the server reading; the search and the
 * place checks then narrow the loaded lines in memory, without another request. The narrowed lines
 * feed totals, chart, table and files, while the list of places comes from the whole reading. The
 * helpers below the screen build the full set of tiles and columns, and the screen takes the cost
 * ones out for a viewer who may not see them.
 */
import { router } from 'expo-router';
import { useDeferredValue, useState } from 'react';
import { useCanViewCosts } from '@/components/catalog/use-product-permissions';
import type { KpiItem } from '@/components/charts';
import { useServerData } from '@/components/data';
import { useStoreTimezone } from '@/components/dates';
import { Banner } from '@/components/kit';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { ReportFrame, type ReportFrameColumn, useReportExport } from '@/components/report/frame';
import { useLeaveWhenRefused, useTillReportGate } from '@/components/report/use-till-report-gate';
import { productDetailHref } from '@/lib/catalog/product-routes';
import type { DateGroupedEntry } from '@/lib/dates/date-groups';
import { tillBusinessRange } from '@/lib/reports/business-range';
import { dateRangeLabel } from '@/lib/reports/date-range-id';
import { formatReportUnitsTotal } from '@/lib/reports/stock';
import {
  buildStockReceivedCsv,
  buildStockReceivedHtml,
  STOCK_RECEIVED_ORIENTATION,
  STOCK_RECEIVED_TITLE,
} from '@/lib/reports/stock-received/files';
import {
  filterStockReceived,
  formatReceivedOn,
  formatReceivedTime,
  type StockReceivedLine,
  type StockReceivedTotals,
  stockReceivedByDay,
  stockReceivedChart,
  stockReceivedPlaces,
  stockReceivedTotals,
  TRUNCATION_NOTE,
  uncostedNote,
} from '@/lib/reports/stock-received/lines';
import { countOf } from '@/lib/text/count';
import { fetchStockReceived } from '@/services/reports/stock-history';
import { PlaceChecks } from './PlaceChecks';

type Money = (cents: number) => string;

/**
 * Serves both as the first state and as the frame's default range, so that the two agree on which
 * range counts as unchanged.
 */
const FIRST_RANGE = 'thisMonth';
const GOES_BY_ARRIVAL =
  'This goes by the day on which goods came, and Movements by the day on which they were entered.';

/** What suppliers delivered in a period. Figures, chart and exports are those of the lines that pass the filters. */
export function StockReceivedScreen() {
  const gate = useTillReportGate('reports:view_inventory');
  useLeaveWhenRefused(gate);
  const { storeId = '', storeName, generatedBy, money } = gate;
  const showsCosts = useCanViewCosts();
  const timezone = useStoreTimezone(storeId);
  const onBack = useSafeBackHandler('/(tabs)/reports');
  const [rangeId, setRangeId] = useState(FIRST_RANGE);
  const [search, setSearch] = useState('');
  // Null means that no choice was made and every place counts; an empty array means that all
  // places were unticked.
  const [placeIds, setPlaceIds] = useState<string[] | null>(null);
  // Null days stand for a period without bounds, and the fetch is passed that null as it is.
  const days = rangeId === 'all' ? null : tillBusinessRange(rangeId, timezone);
  // Holds the resolved days and not the range id, so the same id asks for a new reading once it
  // resolves to other days. The file name uses it too.
  const period = days ? `${days.start}_${days.end}` : 'all';
  // Without the right to view, the key is null and nothing is requested. Search and places are
  // left out of the key because they filter what is already loaded.
  const received = useServerData(gate.canView ? `${storeId} ${period}` : null, () => fetchStockReceived(storeId, days));

  const { lines: all = [], truncated = false } = received.data ?? {};
  // The deferred search lets typing go ahead of the filtering, so the lines may briefly lag behind
  // the text in the search box.
  const lines = filterStockReceived(all, useDeferredValue(search), placeIds);
  const totals = stockReceivedTotals(lines);
  // Taken from all lines: if it came from the filtered ones, an unticked place would vanish from
  // the checks and could not be ticked again.
  const places = stockReceivedPlaces(all);
  const { title: chartTitle, ...chart } = stockReceivedChart(lines);
  const periodLabel = dateRangeLabel(rangeId);
  // A function and not an object, so that generatedAt is the moment a file is built and not that
  // of the last render.
  const report = () => ({
    lines,
    money,
    storeName,
    periodLabel,
    timezone,
    generatedBy,
    truncated,
    hidesCosts: !showsCosts,
    generatedAt: new Date(),
  });
  const exportMenu = useReportExport(
    gate,
    received.data
      ? {
          title: STOCK_RECEIVED_TITLE,
          fileName: `stock_received_${period}`,
          csv: () => buildStockReceivedCsv(report()),
          html: () => buildStockReceivedHtml(report()),
          orientation: STOCK_RECEIVED_ORIENTATION,
          rowCount: lines.length,
        }
      : null,
  );
  // The filter badge counts a choice only when it leaves a place out: with three places, two
  // ticked give 1, and all three ticked again give 0. The note on lines without a cost joins the
  // footer only for those who see costs, and filter(Boolean) drops it otherwise.
  return (
    <ReportFrame
      {...{ onBack, exportMenu, timezone, chartTitle }}
      title={STOCK_RECEIVED_TITLE}
      subtitle="Deliveries from suppliers, line by line."
      reading={received}
      columnPrefsId="stock_received"
      defaultColumnKeys={['product', 'cost', 'qty', 'supplier']}
      standardDateFilter
      dateRangeId={rangeId}
      defaultDateRangeId={FIRST_RANGE}
      onDateRangeSelect={(id) => {
        setRangeId(id);
        // The places on offer come from the lines of the loaded period, so ids picked in one range
        // may not occur in the next. Back to null, every place counts again.
        setPlaceIds(null);
      }}
      searchQuery={search}
      onSearchChange={setSearch}
      searchPlaceholder="Search product, supplier or reference"
      filtersSlot={
        <PlaceChecks places={places} selectedIds={placeIds ?? places.map(({ id }) => id)} onChange={setPlaceIds} />
      }
      extraFilterBadgeCount={placeIds && placeIds.length < places.length ? 1 : 0}
      lead={truncated ? <Banner tone="warning">{TRUNCATION_NOTE}</Banner> : null}
      kpis={kpisOf(totals, money).filter(({ key }) => showsCosts || key !== 'cost')}
      // The bars are suppliers and the rows are lines: a press on a bar opens nothing.
      chart={{ kind: 'bar', ...chart, onPointPress: () => {} }}
      tableTitle="Lines"
      columns={columnsOf(money, timezone).filter(({ key }) => showsCosts || !/cost$/i.test(key))}
      rows={lines}
      keyExtractor={(line) => line.id}
      onRowPress={(line) => router.push(productDetailHref(line.productId))}
      tableGroupBy={byDay}
      emptyTitle={all.length > 0 ? 'No lines match' : 'Nothing received in this period.'}
      footerText={[GOES_BY_ARRIVAL, showsCosts && totals.uncostedLines > 0 && uncostedNote(totals.uncostedLines)]
        .filter(Boolean)
        .join(' ')}
    />
  );
}

// biome-ignore format: a table
const kpisOf = (totals: StockReceivedTotals, money: Money): KpiItem[] => [
  { key: 'cost', label: 'Received at cost', icon: 'cash-outline', value: money(totals.costCents) },
  { key: 'lines', label: 'Lines', icon: 'list-outline', value: formatReportUnitsTotal(totals.lines), meta: countOf(totals.receipts, 'receive') },
  { key: 'units', label: 'Units in', icon: 'cube-outline', value: formatReportUnitsTotal(totals.baseUnits), meta: countOf(totals.products, 'product') },
  { key: 'suppliers', label: 'Suppliers', icon: 'briefcase-outline', value: formatReportUnitsTotal(totals.suppliers) },
];

/**
 * The screen hides costs by testing whether a column's key ends in "cost", in either case, which
 * catches 'unitCost' and 'cost'. A new column that shows a cost needs such a key, or it would stay
 * visible to everyone.
 */
function columnsOf(money: Money, timezone: string): ReportFrameColumn<StockReceivedLine>[] {
  // An unknown cost is null and shows a dash; a cost of 0 is a real figure and goes through money.
  const cost = (cents: number | null) => (cents === null ? '—' : money(cents));
  return [
    { key: 'product', label: 'Product', flex: 2, render: (line) => line.productName },
    { key: 'qty', label: 'Qty', flex: 1.5, render: (line) => line.qtyLabel },
    { key: 'supplier', label: 'Supplier', flex: 1.5, render: (line) => line.supplierName },
    { key: 'unitCost', label: 'Unit cost', align: 'right', render: (line) => cost(line.unitCostCents) },
    { key: 'cost', label: 'Cost', align: 'right', flex: 1.2, render: (line) => cost(line.lineCostCents) },
    { key: 'reference', label: 'Reference', render: (line) => line.reference || '—' },
    { key: 'time', label: 'Time', width: 64, render: (line) => formatReceivedTime(line.receivedAt, timezone) },
    { key: 'place', label: 'Received into', render: (line) => line.placeName },
    { key: 'by', label: 'Received by', render: (line) => line.receivedByName },
  ];
}

/**
 * Flattens the days into one list in which each header comes right before its own lines: a day
 * with two lines gives three entries. Headers are keyed by day and rows by line id.
 */
const byDay = (all: readonly StockReceivedLine[]) =>
  stockReceivedByDay(all).flatMap(({ receivedOn, lines, totals }): DateGroupedEntry<StockReceivedLine>[] => [
    {
      type: 'header',
      key: receivedOn,
      title: formatReceivedOn(receivedOn),
      count: lines.length,
      sumCents: totals.costCents,
    },
    ...lines.map((item) => ({ type: 'row' as const, key: item.id, item })),
  ]);
