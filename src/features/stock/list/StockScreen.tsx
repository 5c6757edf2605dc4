import { router } from 'expo-router';
import { useDeferredValue, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { usePermission } from '@/components/access/use-permission';
import { ProductListThumb } from '@/components/catalog/ProductListThumb';
import { ListBesideDetail } from '@/components/debtors/ListBesideDetail';
import { type AnchoredMenuItem, EmptyState } from '@/components/kit';
import { FilterSelect } from '@/components/kit/FilterSelect';
import { LongList } from '@/components/kit/LongList';
import { showSuccessToast, showWarningToast } from '@/components/overlays/toast';
import { STOCK_RECEIVED_ROUTE } from '@/lib/stock/inventory-paths';
import { type StockQtyFilter, selectedStockLocations, stockHeadline } from '@/lib/stock/workspace';
import { reportExportService } from '@/services/documents';
import { ListRow } from '../ListRow';
import { MayReadStock } from '../MayReadStock';
import { PlaceMultiSelect, StockloomScreen, useStockloom } from '../workspace';
import { StockDetailPane } from './StockDetailPane';
import {
  buildStockListRows,
  buildStocksCsv,
  STOCK_ALERTS,
  STOCK_QTY_FILTERS,
  type StockListRow,
  searchStockRows,
  stockListRow,
  stocksCsvFileName,
} from './stock-rows';

const TITLE = 'Stock';

/** How much of each product lies at the chosen places. */
export function StockScreen() {
  return (
    <MayReadStock title={TITLE}>
      <Stock />
    </MayReadStock>
  );
}

/** Every place counts until some are chosen. */
function useStockRows(chosenIds: readonly string[] | null, stockQtyFilter: StockQtyFilter) {
  const { products, locations, balances } = useStockloom();
  const visiblePlaces = chosenIds ? selectedStockLocations(locations, chosenIds) : locations;
  return { visiblePlaces, all: buildStockListRows({ products, visiblePlaces, balances, stockQtyFilter }) };
}

function Stock() {
  const { locations, productsById, balances } = useStockloom();
  const { can } = usePermission();
  const [chosenIds, setChosenIds] = useState<string[] | null>(null);
  const [qtyFilter, setQtyFilter] = useState<StockQtyFilter>('all');
  const [search, setSearch] = useState('');
  const [selectedId, setSelectedId] = useState<string | null>(null);
  const { visiblePlaces, all } = useStockRows(chosenIds, qtyFilter);
  const rows = searchStockRows(all, useDeferredValue(search));
  const selected = productsById.get(selectedId ?? '');

  const downloadCsv = () =>
    reportExportService
      .exportCsv({
        fileName: stocksCsvFileName(visiblePlaces, qtyFilter, new Date()),
        content: buildStocksCsv(rows, visiblePlaces),
      })
      .then(
        () => showSuccessToast('Stocks CSV downloaded'),
        () => showWarningToast('Could not download stocks.'),
      );
  const exports: AnchoredMenuItem[] = [
    { key: 'csv', label: 'Download CSV', icon: 'download-outline', onPress: downloadCsv },
  ];
  if (can('reports', 'view_inventory')) {
    const onPress = () => router.push(STOCK_RECEIVED_ROUTE);
    exports.push({ key: 'received', label: 'Stock received report', icon: 'document-text-outline', onPress });
  }

  const list = (
    <StockloomScreen
      title={TITLE}
      subtitle={`${rows.length.toLocaleString('en-US')} ${rows.length === 1 ? 'product' : 'products'}`}
      showBackButton={false}
      exportMenu={{ items: exports }}
      searchQuery={search}
      onSearchChange={setSearch}
      searchPlaceholder="Search product, SKU, or barcode"
      headerExtension={
        <View style={styles.filters}>
          <PlaceMultiSelect
            compact
            places={locations}
            selectedIds={visiblePlaces.map(({ id }) => id)}
            onChange={setChosenIds}
          />
          <FilterSelect
            label="Show"
            value={qtyFilter}
            options={STOCK_QTY_FILTERS}
            active={qtyFilter !== 'all'}
            onChange={setQtyFilter}
          />
        </View>
      }
      scrollable={false}
    >
      <LongList
        rows={rows}
        keyOf={(row) => row.product.id}
        renderRow={(row) => <StockRow row={row} selected={row.product.id === selectedId} onSelect={setSelectedId} />}
        empty={
          <EmptyState icon="cube-outline" title={productsById.size > 0 ? 'No products match' : 'No products yet'} />
        }
      />
    </StockloomScreen>
  );
  return (
    <ListBesideDetail
      list={list}
      label="Stock of the product"
      detail={selected ? <StockDetailPane row={stockListRow(selected, visiblePlaces, balances)} /> : null}
      emptyText="Select a product to see its stock at each place."
      onCloseDetail={() => setSelectedId(null)}
    />
  );
}

function StockRow({ row, selected, onSelect }: { row: StockListRow; selected: boolean; onSelect(id: string): void }) {
  const { product } = row;
  const alert = STOCK_ALERTS[row.status];
  return (
    <ListRow
      leading={
        <ProductListThumb
          name={product.name}
          seed={product.id}
          imageUrl={product.imageUrl}
          thumbnailUrl={product.imageThumbnailUrl}
          localPath={product.imagePath}
        />
      }
      title={product.name}
      details={[product.sku]}
      figure={stockHeadline(product, row.total)}
      note={alert?.label}
      noteTone={alert?.tone}
      selected={selected}
      onPress={() => onSelect(product.id)}
    />
  );
}

const styles = StyleSheet.create({ filters: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 8 } });
