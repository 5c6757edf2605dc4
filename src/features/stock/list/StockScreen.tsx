import { router } from 'expo-router';
import { useDeferredValue, useMemo, useState } from 'react';
import { usePermission } from '@/components/access/use-permission';
import { type AnchoredMenuItem, EmptyState, FilterBar } from '@/components/kit';
import { FilterSelect } from '@/components/kit/FilterSelect';
import { LongList } from '@/components/kit/LongList';
import { showSuccessToast, showWarningToast } from '@/components/overlays/toast';
import { MasterDetailShell, PATTERN_B, useMasterDetailSplit, useOpenRow } from '@/components/split';
import { NeedsStockRight } from '@/components/stock/NeedsStockRight';
import { STOCK_RECEIVED_ROUTE } from '@/lib/stock/inventory-paths';
import { type StockQtyFilter, selectedStockLocations, stockHeadline } from '@/lib/stock/workspace';
import { countOf } from '@/lib/text/count';
import { reportExportService } from '@/services/documents';
import { ListRow } from '../ListRow';
import { ProductThumb } from '../ProductThumb';
import { PlaceMultiSelect, StockloomScreen, useFirstRows, useStockloom } from '../workspace';
import { StockDetailPane } from './StockDetailPane';
import {
  buildStockListRows,
  buildStocksCsv,
  STOCK_ALERTS,
  STOCK_QTY_FILTERS,
  type StockListRow,
  searchStockRows,
  stocksCsvFileName,
} from './stock-rows';

const TITLE = 'Stock';

/** How much of each product lies at the chosen places. */
export function StockScreen() {
  return (
    <NeedsStockRight title={TITLE}>
      <Stock />
    </NeedsStockRight>
  );
}

/** Every place counts until some are chosen. */
function useStockRows(chosenIds: readonly string[] | null, stockQtyFilter: StockQtyFilter) {
  const { snapshot } = useStockloom();
  const firstRows = useFirstRows();
  const { products, locations, balances } = firstRows ?? snapshot;
  const visiblePlaces = chosenIds ? selectedStockLocations(locations, chosenIds) : locations;
  return {
    firstRows,
    locations,
    balances,
    visiblePlaces,
    all: buildStockListRows({ products, visiblePlaces, balances, stockQtyFilter }),
  };
}

function Stock() {
  const { productsById, hydrate } = useStockloom();
  const { can } = usePermission();
  const [chosenIds, setChosenIds] = useState<string[] | null>(null);
  const [qtyFilter, setQtyFilter] = useState<StockQtyFilter>('all');
  const [search, setSearch] = useState('');
  const { firstRows, locations, balances, visiblePlaces, all } = useStockRows(chosenIds, qtyFilter);
  const searched = useDeferredValue(search);
  // By hand: what is made of them below keeps the compiler from it, and every letter would search twice.
  const rows = useMemo(() => searchStockRows(all, searched), [all, searched]);
  const isWhole = hydrate !== 'loading';
  // What a search or a filter finds in the first rows is not what it will find.
  const showsFirstRows = firstRows !== undefined && !search && qtyFilter === 'all';
  const openRow = useOpenRow({
    first: rows[0]?.product.id,
    isSplit: useMasterDetailSplit(PATTERN_B.splitMinWidth),
    // Until all products are read, a row may be open that isn't among them yet.
    isThere: (id) => !isWhole || productsById.has(id),
    search: { text: searched.trim(), finds: (id) => rows.some(({ product }) => product.id === id) },
  });
  const selected = productsById.get(openRow.id ?? '') ?? rows.find(({ product }) => product.id === openRow.id)?.product;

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
    { key: 'csv', label: 'Download CSV', icon: 'download-outline', disabled: !isWhole, onPress: downloadCsv },
  ];
  if (can('reports', 'view_inventory')) {
    const onPress = () => router.push(STOCK_RECEIVED_ROUTE);
    exports.push({ key: 'received', label: 'Stock received report', icon: 'document-text-outline', onPress });
  }

  return (
    <StockloomScreen
      title={TITLE}
      subtitle={isWhole ? countOf(rows.length, 'product') : 'Loading…'}
      loading={!isWhole && !showsFirstRows}
      exportMenu={{ items: exports }}
      searchQuery={search}
      onSearchChange={setSearch}
      searchPlaceholder="Search product, SKU, or barcode"
      searchAccessory={
        <FilterBar>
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
        </FilterBar>
      }
      scrollable={false}
    >
      <MasterDetailShell
        {...PATTERN_B}
        framed
        master={
          <LongList
            bare
            rows={rows}
            rowsKey={searched}
            keyOf={(row) => row.product.id}
            renderRow={(row) => <StockRow row={row} selected={row.product.id === openRow.id} onSelect={openRow.open} />}
            empty={
              <EmptyState icon="cube-outline" title={productsById.size > 0 ? 'No products match' : 'No products yet'} />
            }
          />
        }
        hasSelection={Boolean(selected)}
        detail={selected && <StockDetailPane product={selected} visiblePlaces={visiblePlaces} balances={balances} />}
        emptyDetail={<EmptyState icon="cube-outline" title="Select a product to see its stock at each place." />}
        page={{ title: 'Stocks', backLabel: 'Back to stock list', onClose: openRow.close }}
      />
    </StockloomScreen>
  );
}

function StockRow({ row, selected, onSelect }: { row: StockListRow; selected: boolean; onSelect(id: string): void }) {
  const { product } = row;
  const alert = STOCK_ALERTS[row.status];
  return (
    <ListRow
      leading={<ProductThumb product={product} />}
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
