/*
 * Draws what stands around the inventory rows: the location chips, the figures above the list and
 * the notices. None of it keeps state; everything is read from the inventory grid, and presses go
 * back through its setScope, filter and showAll. The figures double as filters, so the card that
 * is selected and the rows below follow from the same stockFilter.
 */
import { StyleSheet, View } from 'react-native';
import type { IconName } from '@/components/base/Icon';
import { Banner, Button, FilterChip } from '@/components/kit';
import { RowText } from '@/components/kit/LongList';
import { HorizontalCarouselScrollView, type ReportStatCard } from '@/components/report';
import { formatGroupedQuantity } from '@/lib/quantities/base';
import { formatStockStatusLabel, type InventoryStockFilter } from '@/lib/stock/grid/row';
import { inventoryScopeKey, inventoryScopesEqual, locationOptionValue } from '@/lib/stock/grid/scope';
import type { Palette } from '@/theme/palettes';
import type { InventoryGrid } from './use-inventory-grid';

type PickerProps = Pick<InventoryGrid, 'options' | 'scope' | 'setScope'>;

export function InventoryLocationPicker({ options, scope, setScope }: PickerProps) {
  // Selection is decided by comparing scopes and not by object identity, so a chip stays selected
  // when the options are built anew. The key is also made from the scope, which means that two
  // options must not share one.
  return (
    <HorizontalCarouselScrollView contentContainerStyle={styles.row}>
      {options.map((option) => (
        <FilterChip
          key={inventoryScopeKey(option)}
          label={[option.label, option.tag].filter(Boolean).join(' · ')}
          accessibilityLabel={[`Location ${option.label}`, option.tag].filter(Boolean).join(', ')}
          selected={inventoryScopesEqual(option, scope)}
          onPress={() => setScope(locationOptionValue(option))}
        />
      ))}
    </HorizontalCarouselScrollView>
  );
}

/**
 * Takes just the parts of the grid that the cards need, with stockFilter lifted out of the
 * filters, so a caller need not pass the whole grid.
 */
interface StatCardsFrom extends Pick<InventoryGrid, 'stats' | 'filter' | 'canViewCosts'> {
  stockFilter: InventoryStockFilter;
}

/** Each count filters the list. */
export function inventoryStatCards(from: StatCardsFrom, colors: Palette, money: (cents: number) => string) {
  const { stats, stockFilter, filter, canViewCosts } = from;
  // An undefined figure is one that has not arrived and shows as "…", while a real 0 is shown as a
  // number. A press on the selected card goes back to 'all': with low_stock active, pressing Low
  // stock lifts the filter. The 'all' card never looks selected, and pressing it gives 'all'
  // either way.
  const count = (key: InventoryStockFilter, icon: IconName, iconColor: string, figure?: number): ReportStatCard => ({
    ...{ key, icon, iconColor },
    label: key === 'all' ? 'Products' : formatStockStatusLabel(key),
    value: figure === undefined ? '…' : formatGroupedQuantity(figure),
    selected: key !== 'all' && stockFilter === key,
    onPress: () => filter({ stockFilter: stockFilter === key ? 'all' : key }),
  });
  // Has no onPress, as a total value is nothing to filter by. It is built for everybody, but joins
  // the list below only with canViewCosts.
  const value: ReportStatCard = {
    key: 'value',
    label: 'Stock value',
    icon: 'cash-outline',
    iconColor: colors.primary,
    value: stats ? money(stats.totalValueCents) : '…',
  };
  return [
    count('all', 'cube-outline', colors.primary, stats?.totalProducts),
    count('low_stock', 'alert-circle-outline', colors.warningStrong, stats?.lowStock),
    count('out_of_stock', 'close-circle-outline', colors.danger, stats?.outOfStock),
    count('in_stock', 'checkmark-circle-outline', colors.success, stats?.inStock),
    ...(canViewCosts ? [value] : []),
  ];
}

export function InventoryNotices({ grid }: { grid: InventoryGrid }) {
  const { handoff, collapsedToAll, isReadOnly } = grid;
  // Without this the empty wrapper would still be drawn, and its bottom margin of 12 would push
  // the rows down. A new notice has to be added to this condition too, or it won't show on its
  // own.
  if (!isReadOnly && !collapsedToAll && !handoff) return null;
  return (
    <View style={styles.notices}>
      {isReadOnly ? (
        <Banner>
          Cashier access is read-only here. Only store owners and managers can add products or change inventory.
        </Banner>
      ) : null}
      {collapsedToAll ? (
        <Banner tone="warning">That warehouse is no longer assigned. Showing All locations.</Banner>
      ) : null}
      {handoff ? (
        <Banner title="Inventory handoff">
          <View style={styles.row}>
            <RowText numberOfLines={3} style={styles.grows}>
              {handoff.action === 'adjust'
                ? `Opened from product details to adjust ${handoff.name}.`
                : `Viewing inventory context for ${handoff.name}.`}
            </RowText>
            <Button size="sm" variant="secondary" title="Show all" onPress={grid.showAll} />
          </View>
        </Banner>
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  notices: { gap: 8, marginBottom: 12 },
  grows: { flex: 1 },
});
