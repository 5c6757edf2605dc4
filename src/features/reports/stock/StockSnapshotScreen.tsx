/*
 * Asks the server for an outlet's stock at the end of one day and shows it place by place or
 * together. Date, view and ticked places make up the query, so changing them asks for a new
 * reading; the search and the open tab work on the lines already loaded. Title, tabs and file name
 * follow the query that came back with the answer, so that they describe the lines on the screen
 * and not a choice still being loaded.
 */
import { router } from 'expo-router';
import { useDeferredValue, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { type KpiItem, KpiRow } from '@/components/charts/KpiRow';
import { useLast } from '@/components/data/use-last';
import { DatePickerField, useStoreTimezone } from '@/components/dates';
import { useBusinessToday } from '@/components/dates/use-business-today';
import { Banner } from '@/components/kit';
import { type FilterOption, FilterSelect } from '@/components/kit/FilterSelect';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { ReportFrame, type ReportFrameColumn, useReportExport } from '@/components/report/frame';
import { useLeaveWhenRefused, useTillReportGate } from '@/components/report/use-till-report-gate';
import { productDetailHref } from '@/lib/catalog/product-routes';
import { formatReportUnitsTotal } from '@/lib/reports/stock';
import {
  buildStockSnapshotCsv,
  filterStockSnapshot,
  formatSnapshotDate,
  type StockSnapshotLine,
  type StockSnapshotView,
  stockSnapshotLocationTabs,
  stockSnapshotSummaryMeta,
  stockSnapshotSummaryQty,
} from '@/lib/reports/stock-snapshot';
import { LocationTabs } from './LocationTabs';
import { PlaceChecks } from './PlaceChecks';
import { useStockSnapshot } from './use-stock-snapshot';

const TITLE = 'Stock snapshot';
const VIEWS: FilterOption<StockSnapshotView>[] = [
  { value: 'by_location', label: 'By place' },
  { value: 'combined', label: 'Together' },
];

/**
 * The note is left blank when the reason merely repeats the status, so that the same words don't
 * stand twice in a row.
 */
const COLUMNS: ReportFrameColumn<StockSnapshotLine>[] = [
  { key: 'product', label: 'Product', flex: 2, render: (line) => line.productName },
  { key: 'quantity', label: 'Quantity', align: 'right', render: (line) => line.qtyLabel },
  { key: 'status', label: 'Status', align: 'center', render: (line) => line.statusLabel },
  { key: 'note', label: 'Note', flex: 2, render: ({ reason, statusLabel }) => (reason === statusLabel ? '' : reason) },
  { key: 'sku', label: 'SKU', render: (line) => line.sku },
];

/** What the outlet held at the end of a day, and where. */
export function StockSnapshotScreen() {
  const gate = useTillReportGate('reports:view_inventory');
  useLeaveWhenRefused(gate);
  const timezone = useStoreTimezone(gate.storeId);
  const onBack = useSafeBackHandler('/(tabs)/reports');
  const today = useBusinessToday(timezone);
  // Empty until a day is picked. The query then uses today, so an untouched picker follows the
  // business day, while a picked date stays fixed.
  const [date, setDate] = useState('');
  const [view, setView] = useState<StockSnapshotView>('by_location');
  // Null leaves the choice open, and the checks show the places the answer reports as selected. An
  // empty array means that all were unticked, which useStockSnapshot turns into hasNoPlace.
  const [locationIds, setLocationIds] = useState<string[] | null>(null);
  const [tabId, setTabId] = useState<string | null>(null);
  const [search, setSearch] = useState('');
  const query = { date: date || today, view, locationIds };
  // The trailing null turns a refused gate or an absent outlet id into the one value that stops
  // the request.
  const { reading, hasNoPlace } = useStockSnapshot((gate.canView && gate.storeId) || null, query);

  // With no place ticked nothing may be shown, so lines, figures and export all fall back to their
  // empty defaults together.
  const shown = hasNoPlace ? undefined : reading.data;
  const { lines: all = [], summary = {}, limitations = [], selectedIds = [], query: answered = query } = shown ?? {};
  // Read from the reading and not from shown, and kept through useLast: the checks must stay on
  // the screen when no place is ticked, or there would be no way to tick one again.
  const places = useLast(reading.data?.places) ?? [];
  // The combined view gets no places here, since its lines are not split by place.
  const tabbed = answered.view === 'by_location' ? places.filter(({ id }) => selectedIds.includes(id)) : [];
  // Built from all lines and not from the found ones, so a search doesn't alter the tabs.
  const tabs = stockSnapshotLocationTabs(tabbed, all, shown?.totals);
  // A remembered tab may be missing from a new answer. With tabs A and B and a remembered C, A
  // opens; with no tabs at all, tab is undefined and the table shows every found line.
  const tab = tabs.find(({ id }) => id === tabId) ?? tabs[0];
  const found = filterStockSnapshot(all, useDeferredValue(search));
  const dateLabel = formatSnapshotDate(answered.date);
  const exportMenu = useReportExport(
    gate,
    shown
      ? {
          title: TITLE,
          fileName: `stock_snapshot_${answered.date}`,
          // Writes the lines found by the search in all selected places, not just those of the
          // open tab.
          csv: () => buildStockSnapshotCsv(found, { ...gate, dateLabel, view: answered.view, timezone, limitations }),
          words: { saved: 'Stock snapshot CSV downloaded', failed: 'Could not export stock snapshot.' },
        }
      : null,
  );
  // Without an answer the quantity is a dash, because a 0 would claim that the outlet held
  // nothing.
  const kpis: KpiItem[] = [
    {
      key: 'quantity',
      label: 'Units on hand',
      icon: 'cube-outline',
      value: shown ? stockSnapshotSummaryQty(summary.quantity_base) : '—',
      meta: stockSnapshotSummaryMeta(summary.provisional_lines, summary.unknown_lines),
    },
    {
      key: 'products',
      label: 'Products',
      icon: 'pricetags-outline',
      value: formatReportUnitsTotal(summary.products ?? 0),
      meta: selectedIds.length === 1 ? 'At 1 place' : `At ${selectedIds.length} places`,
    },
  ];
  // With no place ticked the frame gets no reading, and the empty title asks for a place before it
  // considers the search or an empty day.
  return (
    <ReportFrame
      {...{ onBack, exportMenu, timezone }}
      title={TITLE}
      subtitle={`On hand at the end of ${dateLabel}`}
      reading={hasNoPlace ? undefined : reading}
      columnPrefsId="stock_snapshot"
      freshnessLabel={`Days end at midnight, ${timezone}`}
      searchQuery={search}
      onSearchChange={setSearch}
      searchPlaceholder="Search product or SKU"
      headerExtension={
        <View style={styles.controls}>
          <View style={styles.date}>
            <DatePickerField label="End of day" value={query.date} max={today} onChange={setDate} />
          </View>
          <View>
            <FilterSelect label="View" value={view} options={VIEWS} onChange={setView} />
          </View>
        </View>
      }
      filtersSlot={<PlaceChecks places={places} selectedIds={locationIds ?? selectedIds} onChange={setLocationIds} />}
      extraFilterBadgeCount={locationIds && locationIds.length < places.length ? 1 : 0}
      lead={
        <>
          {limitations.length > 0 ? (
            <Banner tone={shown?.hasCaveat ? 'warning' : 'info'}>{limitations.join(' ')}</Banner>
          ) : null}
          <KpiRow items={kpis} />
          {tab ? <LocationTabs tabs={tabs} selectedId={tab.id} onSelect={setTabId} /> : null}
        </>
      }
      tableTitle={tab?.name ?? 'All selected places'}
      columns={COLUMNS}
      rows={tab ? found.filter((line) => line.placeId === tab.id) : found}
      keyExtractor={(line) => line.id}
      onRowPress={(line) => router.push(productDetailHref(line.productId))}
      emptyTitle={hasNoPlace ? 'Choose a place under Filters.' : search ? 'No products match' : 'No stock on that day'}
    />
  );
}

/**
 * Wrapping lets the view picker drop below the date on a narrow screen.
 */
const styles = StyleSheet.create({
  controls: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'flex-end', gap: 8 },
  date: { minWidth: 150 },
});
