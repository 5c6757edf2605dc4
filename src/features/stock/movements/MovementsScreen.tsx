/*
 * Shows the stock history as a searchable list with a detail pane. The address gives the starting
 * filters and the document to open; the filters decide what useMovements loads, and the search
 * text then narrows only the rows already loaded. The summary above the list tells how far the
 * data can be relied on, such as when it comes from the phone or has further pages. A second route
 * component forwards its parameters here.
 */
import { Redirect } from 'expo-router';
import { useDeferredValue, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Loaded } from '@/components/data';
import { useStoreTimezone } from '@/components/dates';
import { useDateRangeSelect } from '@/components/dates/use-date-range-select';
import { Banner, Button, EmptyState, FilterBar, FiltersChip } from '@/components/kit';
import { LongList, RowText, Rule } from '@/components/kit/LongList';
import { showSuccessToast, showWarningToast } from '@/components/overlays/toast';
import { MasterDetailShell, PATTERN_B, useMasterDetailSplit, useOpenRow } from '@/components/split';
import { NeedsStockRight } from '@/components/stock/NeedsStockRight';
import { useRouteText } from '@/components/stock/use-route-text';
import { calendarYmd } from '@/lib/dates/calendar-date';
import { formatStoreDateTime } from '@/lib/dates/store-instant';
import { historyBalanceHeader, historyTotalsLabel, UNKNOWN } from '@/lib/stock/history/texts';
import { MOVEMENTS_ROUTE } from '@/lib/stock/inventory-paths';
import { countOf } from '@/lib/text/count';
import { fold } from '@/lib/values/fold';
import { reportExportService } from '@/services/documents';
import { ListRow } from '../ListRow';
import { StockloomScreen, useStockloom } from '../workspace';
import { HistoryDetailPane, movementTone } from './HistoryDetailPane';
import { MovementFilterBar, MovementFilterSheet } from './MovementFilterControls';
import { type MovementsAddress, useMovementFilters } from './use-movement-filters';
import { useMovements } from './use-movements';

const TITLE = 'Movements';
const PHONE_MOVEMENTS_BANNER =
  'This list is on this phone. A transfer still in transit, with no row on the phone, shows only when you are online.';

/** The outlet's stock history, one row for each document. */
export function MovementsScreen() {
  const [type, view] = [useRouteText('type'), useRouteText('view')];
  // The type parameter wins over view, which still works when it is the only one given. The
  // address is also the key of the component below: filters and open row take it only as their
  // starting value, so a new address has to remount the component to have any effect.
  const address = { productId: useRouteText('productId'), doc: useRouteText('doc'), type: type ?? view };
  return (
    <NeedsStockRight title={TITLE}>
      <Movements key={JSON.stringify(address)} address={address} />
    </NeedsStockRight>
  );
}

/** The older address of the movements. */
export function StockloomLedgerRedirect() {
  const given = { productId: useRouteText('productId'), doc: useRouteText('doc'), view: useRouteText('view') };
  // Absent parameters are dropped, so the new address carries only what was given.
  const params = Object.fromEntries(Object.entries(given).filter(([, value]) => value));
  return <Redirect href={{ pathname: MOVEMENTS_ROUTE, params }} />;
}

function Movements({ address }: { address: MovementsAddress }) {
  const { storeId, hydrate } = useStockloom();
  const timezone = useStoreTimezone(storeId);
  const chosen = useMovementFilters(address, timezone);
  const movements = useMovements(chosen.filters, timezone);
  // The hook returns two pieces that are placed apart: the select goes in the filter bar, the
  // dialog at the end of the screen.
  const period = useDateRangeSelect({
    rangeId: chosen.choices.rangeId,
    onSelect: (rangeId) => chosen.choose({ rangeId }),
    timezone,
  });
  const [search, setSearch] = useState('');
  const [isFiltering, setIsFiltering] = useState(false);
  const isSplit = useMasterDetailSplit(PATTERN_B.splitMinWidth);
  const { productId, placeId, personId } = chosen.choices;
  // Counts what is set in the sheet for the chip: a product and a person give 2. Period, type and
  // kind have controls of their own and aren't counted, nor is the direction, which only refines
  // the place.
  const narrowing = [productId, placeId, personId].filter(Boolean).length;
  // The deferred value lets typing stay quick while a long list is filtered. An empty query
  // matches every row, since every string includes the empty one.
  const query = fold(useDeferredValue(search).trim());
  // Undefined rows mean nothing has been loaded yet, which is not the same as an empty array: the
  // first shows the loading state, the second the "no movements" text.
  const rows = movements.rows?.filter(({ searchText }) => searchText.includes(query));
  // The address names a document without its type.
  const isDocument = (key: string | null) => (row: { id: string }) => row.id === key || row.id.endsWith(`:${key}`);
  // The start value is a bare document id, while a tap passes the full row id; the test above
  // accepts both. For example, "abc" finds a row with the id "sale:abc". While rows are still
  // missing, finds answers true, so a document named in the address isn't taken as absent too
  // early.
  const openRow = useOpenRow({
    isSplit,
    search: { text: query, finds: (key) => rows?.some(isDocument(key)) ?? true },
    start: address.doc,
  });
  // Looked up among all loaded rows, not just those that match the search.
  const selected = movements.rows?.find(isDocument(openRow.id));

  const wholeFrom = wholeFromText(movements.wholeSince, timezone);
  // The file follows the filters but not the search text. Both failures, in fetching the content
  // and in saving it, end in the same warning, because the handlers sit on the last then. For the
  // phone's own list, the export is also told from when that list is complete.
  const downloadCsv = () =>
    movements
      .csv()
      .then((content) =>
        reportExportService.exportCsv({
          fileName: `movements_${calendarYmd(new Date())}`,
          content,
          missing: wholeFrom,
        }),
      )
      .then(
        () => showSuccessToast('Movements CSV downloaded'),
        () => showWarningToast('Could not download movements.'),
      );
  // With a product filter the product's name would repeat on every row, so it is left out of the
  // title. The note gives the status where there is one other than received, else the balance.
  // Comparing by identity works for the selected row because filtering keeps the same row objects.
  const list = rows && (
    <LongList
      bare
      rows={rows}
      keyOf={({ id }) => id}
      header={<Summary movements={movements} found={query ? rows.length : null} />}
      renderRow={(row) => (
        <ListRow
          title={chosen.filters.productId ? row.title : `${row.title} · ${row.productLabel}`}
          details={[
            [row.whoLabel, row.placeLabel, row.reasonLabel].filter((text) => text && text !== UNKNOWN).join(' · '),
            formatStoreDateTime(row.occurredAt, timezone),
          ]}
          figure={row.qtyLabel}
          figureTone={movementTone(row, row.quantity)}
          note={row.status && row.status !== 'received' ? row.statusLabel : row.balanceLabel}
          selected={row === selected}
          onPress={() => openRow.open(row.id)}
        />
      )}
      empty={<EmptyState icon="git-compare-outline" title="No movements match those filters." />}
      footer={
        movements.history?.next_cursor ? (
          <Button variant="ghost" title="Load more" loading={movements.isLoadingMore} onPress={movements.loadMore} />
        ) : null
      }
    />
  );
  // The list does its own scrolling, so the screen's is off. The detail pane is keyed by row id,
  // so it starts afresh for another movement. When there are no rows, the state of the phone's own
  // reading is shown in their place.
  return (
    <StockloomScreen
      title={TITLE}
      subtitle="One row per receive, sale, transfer, count, or settlement."
      exportMenu={{ items: [{ key: 'csv', label: 'Download CSV', icon: 'download-outline', onPress: downloadCsv }] }}
      searchQuery={search}
      onSearchChange={setSearch}
      searchPlaceholder="Product, place, person"
      searchAccessory={
        <FilterBar>
          {period.select}
          <FiltersChip count={narrowing} onPress={() => setIsFiltering(true)} />
          <MovementFilterBar {...chosen} />
        </FilterBar>
      }
      scrollable={false}
      loading={!rows && hydrate === 'loading'}
    >
      {rows ? (
        <MasterDetailShell
          {...PATTERN_B}
          framed
          master={list}
          hasSelection={Boolean(selected)}
          detail={selected && <HistoryDetailPane key={selected.id} row={selected} timezone={timezone} />}
          emptyDetail={
            <EmptyState
              icon="git-compare-outline"
              title="Movement details"
              description="Tap a movement to see where it went, who did it, and each product on that document."
            />
          }
          page={{ title: TITLE, backLabel: 'Back to movements list', onClose: openRow.close }}
        />
      ) : (
        <Loaded from={movements.localReading} what="the movements">
          {() => null}
        </Loaded>
      )}
      {period.dialog}
      {isFiltering ? <MovementFilterSheet {...chosen} onClose={() => setIsFiltering(false)} /> : null}
    </StockloomScreen>
  );
}

/**
 * Without a date it gives an empty string, which the summary filters out of its notes.
 */
const wholeFromText = (since: string | null | undefined, timezone: string) =>
  since ? `Complete from ${formatStoreDateTime(since, timezone)} on.` : '';

interface SummaryProps {
  movements: ReturnType<typeof useMovements>;
  /** By what was searched for. */
  found: number | null;
}

/**
 * A null in found means no search, so the totals are shown; 0 means a search without a match and
 * is shown as a count. Once rows are searched the totals would no longer describe the list.
 */
function Summary({ movements, found }: SummaryProps) {
  const { history, isLocal, retry } = movements;
  const timezone = useStoreTimezone(useStockloom().storeId);
  const { opening = [], latest } = history?.balances ?? {};
  // Opening balances of 0 and 0 are passed on as an empty list, but 0 and 5 are passed on
  // together. The last note appears only when a search runs while older pages remain unloaded:
  // with 50 rows loaded and a next cursor, a match further back would not be found.
  const notes = [
    wholeFromText(movements.wholeSince, timezone),
    historyBalanceHeader('At the start', opening.some(({ quantity }) => quantity !== 0) ? opening : []),
    historyBalanceHeader('On hand now', latest ?? []),
    found !== null && history?.next_cursor
      ? `Only the newest ${history.rows.length} are searched. Load more, or choose a product under Filters.`
      : '',
  ];
  // The retry button needs a server request that failed. One that is merely slow brings up the
  // banner without the button.
  return (
    <>
      <View style={styles.summary}>
        {isLocal ? <Banner tone="warning">{PHONE_MOVEMENTS_BANNER}</Banner> : null}
        {isLocal && retry ? (
          <Button size="sm" variant="secondary" title="Ask the server again" onPress={retry} />
        ) : null}
        <RowText weight="semiBold">
          {found === null ? historyTotalsLabel(history?.totals) : `${countOf(found, 'movement')} found`}
        </RowText>
        {notes.filter(Boolean).map((line) => (
          <RowText key={line} tone="neutral" numberOfLines={3}>
            {line}
          </RowText>
        ))}
      </View>
      <Rule />
    </>
  );
}

const styles = StyleSheet.create({
  summary: { gap: 4, padding: 12 },
});
