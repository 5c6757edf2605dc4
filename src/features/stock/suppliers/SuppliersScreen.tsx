/*
 * Shows the outlet's suppliers as a searchable set of cards and changes nothing. The suppliers and
 * the state of their reading come from the shared stock workspace, and the search runs over that
 * list in memory. When no card is left to show, the reading state and the unfiltered count decide
 * which message takes their place.
 */
import { useState } from 'react';
import { FlatList, StyleSheet, useWindowDimensions, View } from 'react-native';
import { Text } from '@/components/base/Text';
import { EmptyState, KIT_WIDE_BREAKPOINT } from '@/components/kit';
import { useTabBarSafePadding } from '@/components/navigation/tab-bar-clearance';
import { NeedsStockRight } from '@/components/stock/NeedsStockRight';
import type { StockloomSupplier } from '@/lib/stock/workspace';
import { textSearch } from '@/lib/values/fold';
import { StockloomScreen, useStockloom, useStockloomStyles } from '../workspace';
import { useNewSupplier } from './use-new-supplier';

const TITLE = 'Suppliers';

/**
 * A hit in either the name or the area is enough. The query is turned into a test once, before the
 * filter, and not again for each supplier.
 */
function filterSuppliersBySearch(suppliers: readonly StockloomSupplier[], query: string) {
  const isFound = textSearch(query);
  return suppliers.filter(({ name, area }) => [name, area].some(isFound));
}

export function SuppliersScreen() {
  return (
    <NeedsStockRight
      title={TITLE}
      anyOf={['inventory:update', 'warehouse:read']}
      refusal="You do not have permission to see suppliers."
    >
      <Suppliers />
    </NeedsStockRight>
  );
}

function Suppliers() {
  const shared = useStockloomStyles();
  const { suppliers, supplierReading, reload } = useStockloom();
  // Null for a user who may not add suppliers; the empty message then comes without its button.
  const newSupplier = useNewSupplier();
  const [query, setQuery] = useState('');
  // Also serves as the list's key below. FlatList cannot change its number of columns once
  // mounted, so crossing the breakpoint has to mount a new one.
  const columns = useWindowDimensions().width >= KIT_WIDE_BREAKPOINT ? 3 : 1;
  // Seen only when the list has no rows, and the order of the cases matters. Loading and failure
  // come before the count, as an empty list says nothing until the reading is done. The count is
  // that of the unfiltered suppliers, so the last case can only mean that the search found
  // nothing.
  const nothing =
    supplierReading === 'loading' ? null : supplierReading === 'failed' ? (
      <EmptyState
        icon="briefcase-outline"
        title="No suppliers loaded. Connect to receive stock from a supplier."
        actionLabel="Try again"
        onAction={() => void reload()}
      />
    ) : suppliers.length === 0 ? (
      <EmptyState
        icon="briefcase-outline"
        title="No suppliers assigned to this outlet"
        {...(newSupplier && { actionLabel: 'New supplier', onAction: newSupplier })}
      />
    ) : (
      <EmptyState icon="search" title="No supplier matches that search." description="Try another name or area." />
    );
  // Three columns give cells of 33.3%, so a single supplier in the last row keeps the width of the
  // others. The padding hook is called inside this markup, so an early return above it would
  // change the order of hooks between renders.
  return (
    <StockloomScreen
      title={TITLE}
      subtitle="Rolodex only. Choosing a supplier here does not change stock."
      searchQuery={query}
      onSearchChange={setQuery}
      searchPlaceholder="Search suppliers…"
      scrollable={false}
    >
      <FlatList
        keyboardShouldPersistTaps="handled"
        key={columns}
        numColumns={columns}
        data={filterSuppliersBySearch(suppliers, query)}
        keyExtractor={({ id }) => id}
        ListEmptyComponent={nothing}
        style={styles.list}
        contentContainerStyle={{ paddingBottom: useTabBarSafePadding(12) }}
        renderItem={({ item }) => (
          <View style={[styles.cell, { width: `${100 / columns}%` }]}>
            <View style={[shared.card, styles.card]}>
              <Text style={shared.name}>{item.name}</Text>
              <Text style={shared.meta}>{item.area || 'Supplier'}</Text>
            </View>
          </View>
        )}
      />
    </StockloomScreen>
  );
}

/**
 * The negative margin takes back the outer padding of the cells: cards stand 8 apart, 4 from each
 * side, and still line up with the edge of the screen.
 */
const styles = StyleSheet.create({
  list: { margin: -4 },
  cell: { padding: 4 },
  card: { flexGrow: 1, gap: 4 },
});
