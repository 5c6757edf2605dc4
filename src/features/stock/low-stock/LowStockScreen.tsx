import { router } from 'expo-router';
import { useState } from 'react';
import { EmptyState } from '@/components/kit';
import { AvatarListRow } from '@/components/kit/AvatarListRow';
import { FilterSelect } from '@/components/kit/FilterSelect';
import { LongList } from '@/components/kit/LongList';
import { MasterDetailShell, PATTERN_B, useMasterDetailSplit, useOpenRow } from '@/components/split';
import { NeedsStockRight } from '@/components/stock/NeedsStockRight';
import { stockPlacePath } from '@/lib/stock/inventory-paths';
import { baseUnitsLabel, findStockProducts, placeById, statusLabel } from '@/lib/stock/workspace';
import { formatCount } from '@/lib/text/count';
import { ProductThumb } from '../ProductThumb';
import { StockloomScreen, useStockWithRecords } from '../workspace';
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
  const stock = useStockWithRecords();
  const { locations } = stock;
  const isLoading = stock.hydrate === 'loading';
  const isWide = useMasterDetailSplit(PATTERN_B.splitMinWidth);
  const [chosenPlaceId, setPlaceId] = useState('');
  const [query, setQuery] = useState('');

  const place = placeById(locations, chosenPlaceId) ?? placeById(locations, defaultLowStockPlaceId(locations));
  const alerts = lowStockRowsForPlace(stock, place?.id ?? '');
  const rows = findStockProducts(alerts, query, ({ product }) => product);
  const rowOf = (key: string | null) => rows.find((row) => lowStockRowKey(row) === key);
  const openRow = useOpenRow({
    first: rows[0] && lowStockRowKey(rows[0]),
    isSplit: isWide,
    isThere: (key) => rowOf(key) !== undefined,
    search: { text: query.trim(), finds: (key) => rowOf(key) !== undefined },
  });
  const selected = rowOf(openRow.id);

  const list = (
    <LongList
      bare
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
          onPress={() => openRow.open(lowStockRowKey(row))}
        />
      )}
    />
  );
  const body = () => {
    if (rows.length === 0) {
      const title = alerts.length > 0 ? 'No product matches that search.' : lowStockEmptyLabel(place);
      return <EmptyState icon={alerts.length > 0 ? 'search' : 'checkmark-circle-outline'} title={title} />;
    }
    return (
      <MasterDetailShell
        {...PATTERN_B}
        framed
        master={list}
        hasSelection={Boolean(selected)}
        detail={selected && <LowStockDetailPane row={selected} stacked={!isWide} />}
        page={{ title: TITLE, backLabel: 'Back to low stock list', onClose: openRow.close }}
      />
    );
  };

  const openPlace = () => place && router.push(stockPlacePath(place.id));
  return (
    <StockloomScreen
      title={TITLE}
      loading={isLoading}
      subtitle={isLoading || !place ? undefined : `${formatCount(alerts.length)} to replenish · ${place.name}`}
      actions={[
        { key: 'place', label: 'All stock here', icon: 'layers-outline', disabled: !place, onPress: openPlace },
      ]}
      searchQuery={query}
      onSearchChange={setQuery}
      searchPlaceholder="Search product, SKU, or barcode"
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
