/*
 * Shows the stock of one warehouse as a master list with a detail pane, and opens the sheet that
 * adjusts a product's count. The route may name a starting filter; after that the filter and the
 * search text live in state and steer useWarehouseProducts. The rows it returns feed the list, and
 * useOpenRow keeps the id of the open one, from which the detail is looked up. The adjust sheet
 * stands beside the shell and opens when the detail pane sets a product id.
 */
import { router } from 'expo-router';
import { useDeferredValue, useState } from 'react';
import { usePermission } from '@/components/access/use-permission';
import { ProductListThumb } from '@/components/catalog/ProductListThumb';
import { Loaded } from '@/components/data';
import { EmptyState, FilterBar } from '@/components/kit';
import { FilterSelect } from '@/components/kit/FilterSelect';
import { LongList } from '@/components/kit/LongList';
import { MasterDetailShell, PATTERN_B, useMasterDetailSplit, useOpenRow } from '@/components/split';
import { usePackagingStacks } from '@/components/stock/use-packaging-stacks';
import { useRouteText } from '@/components/stock/use-route-text';
import { WarehouseAdjustSheet } from '@/components/stock/WarehouseAdjustSheet';
import { formatStockBaseSecondary, type StockDecomposition } from '@/lib/quantities/packaging';
import type { WarehouseStockFilter, WarehouseStockRow } from '@/services/stock/warehouse-stock';
import { ListRow } from '../ListRow';
import { WAREHOUSE_UNITS_ROUTE } from './paths';
import { StockDetailPane, warehouseStockStatus } from './StockDetailPane';
import { useWarehouseProducts, type WarehouseProduct } from './use-warehouse-products';
import { type InWarehouse, WarehouseFrame, WarehouseScreen } from './WarehouseFrame';

const TITLE = 'Warehouse stock';

/**
 * Gives the select its options and is also the list of values accepted from the route.
 */
const FILTERS: readonly { value: WarehouseStockFilter; label: string }[] = [
  { value: 'all', label: 'All stock' },
  { value: 'low', label: 'Low' },
  { value: 'empty', label: 'Out of stock' },
];

/** What lies in the warehouse, and the way to correct it. */
export function ProductCatalogScreen() {
  const show = useRouteText('show');
  // Route text is free text, so it counts only if it matches a known filter: "low" starts on Low,
  // while an unknown word or no text falls back to "all".
  const filter = FILTERS.find(({ value }) => value === show)?.value ?? 'all';
  // The filter is part of the key because it merely seeds state below. A new route filter or
  // another warehouse therefore mounts the list afresh, which also clears the search and any open
  // adjust sheet.
  return (
    <WarehouseFrame title={TITLE}>
      {(at) => <Stock key={`${at.warehouse.id}:${filter}`} {...at} start={filter} />}
    </WarehouseFrame>
  );
}

function Stock({ warehouse, picker, start }: InWarehouse & { start: WarehouseStockFilter }) {
  const { can } = usePermission();
  const [search, setSearch] = useState('');
  // Read on the first render alone; later choices in the select change this state and leave the
  // route as it is.
  const [filter, setFilter] = useState(start);
  // Id of the product being adjusted; null keeps the sheet without an intent.
  const [adjusted, setAdjusted] = useState<string | null>(null);
  // Rows default to an empty array, so the lookups below work before the first answer arrives.
  const {
    reading,
    rows = [],
    searched,
    loadMore,
  } = useWarehouseProducts(warehouse.id, useDeferredValue(search), filter);
  const isListed = (id: string) => rows.some((row) => row.id === id);
  // Both checks look at the rows loaded so far, so a product outside the current search, filter or
  // loaded pages counts as absent.
  const openRow = useOpenRow({
    first: rows[0]?.id,
    isSplit: useMasterDetailSplit(PATTERN_B.splitMinWidth),
    isThere: isListed,
    search: { text: searched, finds: isListed },
  });
  // Undefined when the open id is not among the rows; the shell then gets no selection and has the
  // empty detail to show.
  const selected = rows.find(({ id }) => id === openRow.id);
  // Loaded sits in the empty slot, so rows already there stay in view whatever the reading does.
  // Its message tells a search or filter without matches from a warehouse that holds nothing.
  const list = (
    <LongList
      bare
      rows={rows}
      rowsKey={searched}
      keyOf={({ id }) => id}
      onEndReached={loadMore}
      renderRow={(row) => <StockRow row={row} isOpen={row.id === openRow.id} onOpen={openRow.open} />}
      empty={
        <Loaded from={reading} what="the stock">
          {() => (
            <EmptyState
              icon="cube-outline"
              title={
                search.trim() || filter !== 'all' ? 'No product matches.' : `${warehouse.name} holds no stock yet.`
              }
            />
          )}
        </Loaded>
      }
    />
  );
  // Either inventory right, adjust or update, is enough for the adjust button. The detail is keyed
  // by product, so nothing kept in it carries over to the next one.
  return (
    <WarehouseScreen
      title={TITLE}
      subtitle={warehouse.name}
      searchQuery={search}
      onSearchChange={setSearch}
      searchPlaceholder="Search product, SKU, or barcode"
      searchAccessory={
        <FilterBar>
          {picker}
          <FilterSelect label="Show" value={filter} options={FILTERS} active={filter !== 'all'} onChange={setFilter} />
        </FilterBar>
      }
      scrollable={false}
    >
      <MasterDetailShell
        {...PATTERN_B}
        framed
        master={list}
        hasSelection={Boolean(selected)}
        detail={
          selected && (
            <Detail
              key={selected.id}
              product={selected}
              onAdjust={
                can('inventory', 'adjust') || can('inventory', 'update') ? () => setAdjusted(selected.id) : undefined
              }
            />
          )
        }
        emptyDetail={<EmptyState icon="cube-outline" title="Select a product to see and adjust its stock." />}
        page={{ title: TITLE, backLabel: 'Back to the stock list', onClose: openRow.close }}
      />
      <WarehouseAdjustSheet
        intent={adjusted ? { productId: adjusted, locationId: warehouse.id } : null}
        onClose={() => setAdjusted(null)}
      />
    </WarehouseScreen>
  );
}

/**
 * A note appears only when something needs attention: with a threshold of 5, a stock of 12 shows
 * none, 5 shows "Low" and 0 shows "Out of Stock".
 */
function StockRow({ row, isOpen, onOpen }: { row: WarehouseProduct; isOpen: boolean; onOpen(id: string): void }) {
  const status = warehouseStockStatus(row);
  return (
    <ListRow
      leading={
        <ProductListThumb
          name={row.name}
          seed={row.id}
          imageUrl={row.image_url}
          thumbnailUrl={row.image_thumbnail_url}
          localPath={row.image_path}
        />
      }
      title={row.name}
      details={[row.sku ?? '']}
      figure={row.heldLabel}
      note={status.label === 'High' ? undefined : status.label}
      noteTone={status.tone}
      selected={isOpen}
      onPress={() => onOpen(row.id)}
    />
  );
}

const stockLabels = (split: StockDecomposition) => ({ label: split.long, base: formatStockBaseSecondary(split) });

function Detail({ product, onAdjust }: { product: WarehouseStockRow; onAdjust?(): void }) {
  const { id, base_uom_id, stock_quantity, low_stock_threshold } = product;
  const { can } = usePermission();
  const { breakdown } = usePackagingStacks([id]);
  // Stock and threshold go through the same breakdown, so both read in the same packaging terms.
  // The order matters: the first result is the stock, the second the threshold.
  const [stock, threshold] = [stock_quantity, low_stock_threshold].map((quantity) =>
    stockLabels(breakdown(id, quantity, base_uom_id)),
  );
  // Without the right to update products the units handler is undefined, which removes that
  // button. The id is encoded because it goes into a query string.
  return (
    <StockDetailPane
      product={product}
      stockLabel={stock?.label ?? ''}
      stockBaseLabel={stock?.base}
      thresholdLabel={threshold?.label ?? ''}
      thresholdBaseLabel={threshold?.base}
      onAdjust={onAdjust}
      onUnits={
        can('products', 'update')
          ? () => router.push(`${WAREHOUSE_UNITS_ROUTE}?productId=${encodeURIComponent(id)}`)
          : undefined
      }
    />
  );
}
