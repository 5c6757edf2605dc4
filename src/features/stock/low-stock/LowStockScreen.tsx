import { router } from 'expo-router';
import { useState } from 'react';
import { StyleSheet, useWindowDimensions, View } from 'react-native';
import { EmptyState, KIT_MASTER_PANE_WIDTH, KIT_WIDE_BREAKPOINT } from '@/components/kit';
import { AvatarListRow } from '@/components/kit/AvatarListRow';
import { FilterSelect } from '@/components/kit/FilterSelect';
import { NeedsStockRight } from '@/components/stock/NeedsStockRight';
import { RowList } from '@/components/stock/RowList';
import { stockPlacePath } from '@/lib/stock/inventory-paths';
import { baseUnitsLabel, placeById, productMatchesOpeningQuery, statusLabel } from '@/lib/stock/workspace';
import { ProductThumb } from '../ProductThumb';
import { StockloomScreen, useStockloom } from '../workspace';
import { LowStockDetailPane } from './LowStockDetailPane';
import {
  defaultLowStockPlaceId,
  lowStockEmptyLabel,
  lowStockRowKey,
  lowStockRowsForPlace,
  lowStockStatusBadgeTone,
} from './low-stock-rows';

const TITLE = 'Low Stock';

export function LowStockScreen() {
  return (
    <NeedsStockRight title={TITLE}>
      <LowStock />
    </NeedsStockRight>
  );
}

function LowStock() {
  const { snapshot, locations } = useStockloom();
  const isWide = useWindowDimensions().width >= KIT_WIDE_BREAKPOINT;
  const [chosenPlaceId, setPlaceId] = useState('');
  const [query, setQuery] = useState('');
  const [selectedKey, setSelectedKey] = useState<string | null>(null);

  const place = placeById(locations, chosenPlaceId) ?? placeById(locations, defaultLowStockPlaceId(locations));
  const alerts = lowStockRowsForPlace(snapshot, place?.id ?? '');
  const rows = alerts.filter((row) => productMatchesOpeningQuery(row.product, query));
  const selected = rows.find((row) => lowStockRowKey(row) === selectedKey) ?? (isWide ? rows[0] : undefined);

  const list = (
    <RowList
      rows={rows}
      keyOf={lowStockRowKey}
      renderRow={(row) => (
        <AvatarListRow
          variant="inset"
          title={row.product.name}
          subtitle={baseUnitsLabel(row.product, row.qty)}
          leading={<ProductThumb product={row.product} />}
          trailingBadge={statusLabel(row.status)}
          badgeTone={lowStockStatusBadgeTone(row.status)}
          selected={row === selected}
          onPress={() => setSelectedKey(lowStockRowKey(row))}
        />
      )}
    />
  );
  const body = () => {
    if (rows.length === 0) {
      const title = alerts.length > 0 ? 'No product matches that search.' : lowStockEmptyLabel(place);
      return <EmptyState icon={alerts.length > 0 ? 'search' : 'checkmark-circle-outline'} title={title} />;
    }
    if (!selected) return list;
    if (!isWide) return <LowStockDetailPane row={selected} onBack={() => setSelectedKey(null)} />;
    return (
      <View style={styles.split}>
        <View style={styles.master}>{list}</View>
        <LowStockDetailPane row={selected} />
      </View>
    );
  };

  const openPlace = () => place && router.push(stockPlacePath(place.id));
  return (
    <StockloomScreen
      title={TITLE}
      subtitle={place && `${alerts.length.toLocaleString('en-US')} to replenish · ${place.name}`}
      actions={[
        { key: 'place', label: 'All stock here', icon: 'layers-outline', disabled: !place, onPress: openPlace },
      ]}
      searchQuery={query}
      onSearchChange={setQuery}
      searchPlaceholder="Search product, SKU, or barcode"
      searchAccessoryPlacement={isWide ? 'beside' : 'below'}
      searchAccessory={
        <FilterSelect
          label="Place"
          value={place?.id ?? ''}
          options={locations.map(({ id, name }) => ({ value: id, label: name }))}
          onChange={setPlaceId}
        />
      }
      scrollable={false}
    >
      {body()}
    </StockloomScreen>
  );
}

const styles = StyleSheet.create({
  split: { flex: 1, flexDirection: 'row', gap: 16 },
  master: { width: '36%', minWidth: KIT_MASTER_PANE_WIDTH },
});
