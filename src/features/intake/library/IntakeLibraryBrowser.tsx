/*
 * Lets the user search a shared product library, tick products and add them to the open draft. One
 * search object, made when the browser mounts, holds text, filters, results and ticks in a store;
 * the parts below read that store and call the object's methods, so they meet there and not
 * through each other. The draft's rows come from the workbench and serve to block products that
 * the sheet already has. Closing with ticks left asks first.
 */
import { lazy, Suspense, useEffect, useRef, useState } from 'react';
import { ActivityIndicator, FlatList, ScrollView, StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { Text } from '@/components/base/Text';
import { EmptyState, FilterChip } from '@/components/kit';
import { IconButton } from '@/components/kit/IconButton';
import { Rule } from '@/components/kit/LongList';
import { SearchField } from '@/components/report/SearchField';
import { useScan } from '@/components/shortcuts';
import { blockedReason, LIBRARY_MIN_SEARCH, packLabel, sheetBarcodeKeys } from '@/lib/intake/library';
import { formatCount } from '@/lib/text/count';
import { type LibraryFacet, searchLibrary } from '@/services/catalog/intake/api';
import { KIT_RADIUS } from '@/theme/kit-tokens';
import { useThemeColor } from '@/theme/theme-store';
import { IntakeDialog, useIsWide, useWorkbenchStyles, WorkbenchButton } from '../kit';
import { useOpenDraft, useWorkbench } from '../workbench';
import { LibraryRow } from './LibraryRow';
import { libraryLayoutHeight, ROOMY } from './layout-height';
import { createLibrarySearch, LIST_CAP, type LibrarySearch } from './search';

/**
 * Loaded when it is first rendered, which is not before the user asks to scan.
 */
const ScanSheet = lazy(() => import('@/components/catalog/ScanSheet'));

/**
 * A count of 1 takes the singular and any other count, 0 included, the plural.
 */
const products = (count: number) => `${formatCount(count)} ${count === 1 ? 'product' : 'products'}`;

/** The products that many shops sell, to pick those that this one sells too. */
export function IntakeLibraryBrowser({ onClose }: { onClose: () => void }) {
  const workbench = useWorkbench();
  const { rows } = useOpenDraft().state;
  // The initializer runs once, so the merchant, the catalog and the draft are those of the first
  // render. The store id and the draft's rows are read inside the two functions, at each call, so
  // a later search works with the current ones.
  const [search] = useState(() => {
    const { merchantId, catalogId, draft, store } = workbench;
    return createLibrarySearch(
      (query, signal) => searchLibrary(merchantId, { ...query, catalogId }, store.getState().storeId, { signal }),
      () => sheetBarcodeKeys(draft.latest().rows),
    );
  });
  // Measured by the browser's own `onLayout`; 0 means that no layout has happened yet.
  const [height, setHeight] = useState(0);
  const state = useStore(search.store);
  const styles = useWorkbenchStyles();
  // Worked out from the rendered rows, so the marks in the list follow the draft while the dialog
  // is open.
  const sheetKeys = sheetBarcodeKeys(rows);
  const categoryRow = state.categories.length > 0;
  // Compares the measured height with what the roomy layout needs, which depends on whether there
  // are categories. When tight, the explanation is dropped and the channel chips join the first
  // chip row, which leaves more height to the list. Before the first layout the roomy form is
  // used.
  const isTight = height > 0 && height < libraryLayoutHeight(ROOMY, { categoryRow });

  // The browser is itself a dialog, so scans have to be heard over dialogs too.
  useScan(search.scan, { overDialogs: true });
  // Starts the first search on mounting and closes the search on leaving. React's Strict Mode runs
  // an effect, its cleanup and the effect again in development, on the same search object, so
  // `again` has to work after `close`.
  useEffect(() => {
    search.again();
    return search.close;
  }, [search]);

  return (
    <IntakeDialog
      fill
      title="Product library"
      holds={state.selection.size > 0 && `${products(state.selection.size)} that you ticked would be dropped.`}
      onClose={onClose}
    >
      <View style={own.browser} onLayout={({ nativeEvent }) => setHeight(nativeEvent.layout.height)}>
        <SearchRow search={search} />
        {isTight ? null : (
          <Text style={styles.muted}>
            Products that other shops sell. Tick yours, and give them your own prices afterwards.
          </Text>
        )}
        <Filters search={search} isTight={isTight} />
        <StatusLine search={search} />
        <ProductList search={search} sheetKeys={sheetKeys} />
        <Selection search={search} />
      </View>
    </IntakeDialog>
  );
}

function SearchRow({ search }: { search: LibrarySearch }) {
  const text = useStore(search.store, (state) => state.text);
  // The sheet is mounted while this is true. A code read there goes to the same `search.scan` as
  // one heard by the browser, and the sheet stays until it calls `onClose`.
  const [isScanning, setIsScanning] = useState(false);
  return (
    <View style={own.search}>
      <SearchField
        value={text}
        onChangeText={search.type}
        onSubmit={search.submit}
        placeholder="Name or barcode"
        accessibilityLabel="Search the product library"
        style={own.fill}
      />
      <IconButton icon="scan-outline" label="Scan barcode" onPress={() => setIsScanning(true)} />
      {isScanning ? (
        <Suspense fallback={null}>
          <ScanSheet onScan={search.scan} onClose={() => setIsScanning(false)} />
        </Suspense>
      ) : null}
    </View>
  );
}

function Filters({ search, isTight }: { search: LibrarySearch; isTight: boolean }) {
  const { filters, channels, categories } = useStore(search.store);
  const { channelId, categoryId, hideAdded, allCountries } = filters;
  // Both groups of chips are built before the layout is chosen, so the tight form can put them in
  // one row and the roomy form in two without a second copy of their handlers.
  const shown = (
    <>
      <Chip label="Hide what I have" selected={hideAdded} onPress={() => search.filter({ hideAdded: !hideAdded })} />
      <Chip
        label="All countries"
        selected={allCountries}
        onPress={() => search.filter({ allCountries: !allCountries })}
      />
    </>
  );
  // A new channel clears the category in the same call, so a category picked under the old channel
  // doesn't narrow the new one. Category chips show only while a channel is chosen.
  const byChannel = (
    <Facets
      facets={channels}
      chosen={channelId}
      onChoose={(id) => search.filter({ channelId: id, categoryId: null })}
    />
  );
  return (
    <>
      {isTight ? (
        <ChipRow>
          {shown}
          {byChannel}
        </ChipRow>
      ) : (
        <>
          <ChipRow>{shown}</ChipRow>
          {channels.length > 0 ? <ChipRow>{byChannel}</ChipRow> : null}
        </>
      )}
      {channelId && categories.length > 0 ? (
        <ChipRow>
          <Facets facets={categories} chosen={categoryId} onChoose={(id) => search.filter({ categoryId: id })} />
        </ChipRow>
      ) : null}
    </>
  );
}

interface FacetsProps {
  facets: readonly LibraryFacet[];
  /**
   * The id of the chip that is on, or null for no filter.
   */
  chosen: string | null;
  onChoose: (id: string | null) => void;
}

/**
 * Pressing the chosen chip hands back null, which lifts the filter. A facet without a count shows
 * its name alone, while a count of 0 is still shown.
 */
const Facets = ({ facets, chosen, onChoose }: FacetsProps) =>
  facets.map(({ id, name, count }) => (
    <Chip
      key={id}
      label={count === undefined ? name : `${name} ${formatCount(count)}`}
      selected={id === chosen}
      onPress={() => onChoose(id === chosen ? null : id)}
    />
  ));

function Chip(props: { label: string; selected: boolean; onPress: () => void }) {
  return <FilterChip {...props} style={{ minHeight: useIsWide() ? 36 : 44 }} />;
}

/**
 * Scrolls sideways instead of wrapping, so many chips don't take height from the list. The
 * scroller itself is kept out of the tab order.
 */
const ChipRow = ({ children }: { children: React.ReactNode }) => (
  <ScrollView
    horizontal
    showsHorizontalScrollIndicator={false}
    keyboardShouldPersistTaps="handled"
    style={own.chips}
    contentContainerStyle={own.chipRow}
    tabIndex={-1}
  >
    {children}
  </ScrollView>
);

function StatusLine({ search }: { search: LibrarySearch }) {
  // One line of text has to serve several states: an error comes before a message, and a message
  // before the hint or the count. Codes whose scan failed each get a button that sends the same
  // code through `scan` again.
  const { text, filters, products: found, hasMore, message, error, loading, failedScans } = useStore(search.store);
  const styles = useWorkbenchStyles();
  const colors = useThemeColor();
  const typed = text.trim().length;
  // Spaces at the ends don't count, and an empty field isn't too short. Once the filters carry a
  // term, the hint gives way to the count.
  const isTooShort = typed > 0 && typed < LIBRARY_MIN_SEARCH && !filters.term;
  // With 20 products loaded and more to come it reads '20 products so far'.
  const count = loading === 'first' ? 'Searching…' : `${products(found.length)}${hasMore ? ' so far' : ''}`;
  const hint = isTooShort ? `Type ${LIBRARY_MIN_SEARCH} letters, or press Enter.` : count;
  return (
    <View style={own.status}>
      <Text
        role={error ? 'alert' : 'status'}
        aria-live="polite"
        style={[styles.muted, own.fill, error ? { color: colors.danger } : null]}
      >
        {error || message || hint}
      </Text>
      {error ? <WorkbenchButton variant="ghost" title="Try again" onPress={search.again} /> : null}
      {failedScans.map((code) => (
        <WorkbenchButton
          key={code}
          variant="ghost"
          title={`Look up ${code}`}
          disabled={loading === 'reload'}
          onPress={() => search.scan(code)}
        />
      ))}
    </View>
  );
}

function ProductList({ search, sheetKeys }: { search: LibrarySearch; sheetKeys: ReadonlySet<string> }) {
  const state = useStore(search.store);
  const { products: found, selection, highlightedId, country, loading, searches, error } = state;
  // Comes from the workbench and not from the search: while it is busy, no row can be ticked.
  const busy = useStore(useWorkbench().store, (workbench) => workbench.busy);
  const colors = useThemeColor();
  const list = useRef<FlatList>(null);
  // A new search is read from its top.
  useEffect(() => {
    // Jumps without animation when the counter changes; at 0 there is nothing to go back from.
    if (searches) list.current?.scrollToOffset({ offset: 0, animated: false });
  }, [searches]);
  // During a reload the old rows stay in view, dimmed and inactive, while a first search shows a
  // spinner in the empty list. Rows depend on ticks, sheet keys and the busy state, none of which
  // are in `data`, so `extraData` carries them; without it the list could keep showing old marks.
  // After an error the empty list says nothing, as the status line already tells it.
  return (
    <View
      style={[
        own.list,
        { borderColor: colors.surfaceBorder, backgroundColor: colors.surface },
        loading === 'reload' && own.reloading,
      ]}
    >
      <FlatList
        ref={list}
        data={found}
        extraData={[selection, sheetKeys, busy]}
        keyExtractor={({ id }) => id}
        renderItem={({ item }) => (
          <LibraryRow
            product={item}
            checked={selection.has(item.id)}
            blocked={blockedReason(item, sheetKeys)}
            pack={packLabel(item, country)}
            highlighted={item.id === highlightedId}
            inactive={busy || loading === 'reload'}
            onToggle={search.toggle}
          />
        )}
        ItemSeparatorComponent={Rule}
        ListEmptyComponent={
          loading === 'first' ? (
            <ActivityIndicator accessibilityLabel="Searching" color={colors.primary} style={own.wait} />
          ) : error ? null : (
            <EmptyState
              icon="search-outline"
              title="No product found"
              description="Try fewer words, or add the product by hand."
            />
          )
        }
        ListFooterComponent={<ListEnd search={search} />}
        onEndReached={search.loadMore}
        keyboardShouldPersistTaps="handled"
        initialNumToRender={12}
        windowSize={3}
        tabIndex={0}
      />
    </View>
  );
}

function ListEnd({ search }: { search: LibrarySearch }) {
  const { products: found, loading, moreError, paused, hasMore } = useStore(search.store);
  const colors = useThemeColor();
  const styles = useWorkbenchStyles();
  // The order of these checks matters, since one thing at most stands at the end: a running load
  // hides an earlier failure, and a failure comes before the note on the cap.
  if (loading === 'more')
    return <ActivityIndicator accessibilityLabel="Loading more" color={colors.primary} style={own.wait} />;
  if (moreError)
    return (
      <View style={own.end}>
        <Text role="alert" style={[styles.muted, { color: colors.danger }]}>
          {moreError}
        </Text>
        <WorkbenchButton variant="ghost" title="Search again" onPress={search.again} />
      </View>
    );
  // Reaching the cap is worth a note only if something lies beyond it. Exactly LIST_CAP products
  // with no more to come go on to the next check.
  if (found.length >= LIST_CAP && hasMore)
    return <Text style={[styles.muted, own.end]}>{`The first ${LIST_CAP} products. Search to find others.`}</Text>;
  // The button calls the same `loadMore` as reaching the end of the list does, and it shows only
  // while the search is paused.
  if (!paused) return null;
  return (
    <View style={own.end}>
      <WorkbenchButton variant="ghost" title="Load more" onPress={search.loadMore} />
    </View>
  );
}

function Selection({ search }: { search: LibrarySearch }) {
  const workbench = useWorkbench();
  const selection = useStore(search.store, (state) => state.selection);
  // The text that the last attempt to add gave back. It shows only while something is ticked.
  const [problem, setProblem] = useState('');
  const styles = useWorkbenchStyles();
  const colors = useThemeColor();
  const count = selection.size;
  // Adding passes on the ticked products themselves, not just their ids. An answer of null or
  // undefined clears the problem of an earlier attempt.
  return (
    <>
      {problem && count ? (
        <Text role="alert" style={[styles.muted, { color: colors.danger }]}>
          {problem}
        </Text>
      ) : null}
      <View style={own.footer}>
        <Text style={[styles.label, own.fill]}>{count ? `${formatCount(count)} selected` : 'Nothing selected'}</Text>
        {count ? <WorkbenchButton variant="ghost" title="Clear" onPress={search.clearSelection} /> : null}
        <WorkbenchButton
          title={count ? `Add ${products(count)}` : 'Add products'}
          disabled={!count}
          onPress={() => setProblem(workbench.addFromLibrary([...selection.values()]) ?? '')}
        />
      </View>
    </>
  );
}

const own = StyleSheet.create({
  browser: { flex: 1, minHeight: 0, gap: 8 },
  fill: { flex: 1, minWidth: 0 },
  search: { flexDirection: 'row', alignItems: 'center', gap: 4 },
  // Room for the ring around a focus, which a scrolling area would cut.
  chips: { flexGrow: 0, flexShrink: 0, margin: -4 },
  chipRow: { gap: 8, padding: 4 },
  status: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 8, minHeight: 24 },
  list: { flex: 1, minHeight: 120, borderWidth: 1, borderRadius: KIT_RADIUS.control, overflow: 'hidden' },
  reloading: { opacity: 0.5 },
  wait: { padding: 24 },
  end: { alignItems: 'center', padding: 12, gap: 4 },
  footer: { flexDirection: 'row', alignItems: 'center', gap: 8, minHeight: 56 },
});
