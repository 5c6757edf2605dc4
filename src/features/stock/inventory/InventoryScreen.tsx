/*
 * Puts the inventory page together: header actions, search and filters, figures, notices, the rows
 * and the sheets over them. The grid hook owns the data, the filters and the rights; the screen
 * itself only remembers which row is open, whether columns are being picked and which rows are
 * chosen for labels. A press on a row means one of two things, depending on that last state.
 * Changes to the filters go to the grid and come back as new rows.
 */
import { router } from 'expo-router';
import { useState } from 'react';
import { useOutletCatalogHeader } from '@/components/catalog/OutletCatalogHeader';
import { Loaded } from '@/components/data';
import { EmptyState } from '@/components/kit';
import { type FilterOption, FilterSelect } from '@/components/kit/FilterSelect';
import { useOutletMoney } from '@/components/payments/use-outlet-money';
import { type PageHeaderAction, ReportScreenLayout } from '@/components/report';
import { ColumnPicker } from '@/components/report/frame/ColumnPicker';
import { NeedsStockRight } from '@/components/stock/NeedsStockRight';
import { WarehouseAdjustSheet } from '@/components/stock/WarehouseAdjustSheet';
import { permittedColumns, visibleColumnDefs } from '@/lib/stock/grid/columns';
import { transferEndsOf } from '@/lib/stock/grid/scope';
import { ISOLATION_DEPOT_ROUTE, inventoryTransferPath } from '@/lib/stock/inventory-paths';
import { useResponsive } from '@/theme/responsive';
import { useThemeColor } from '@/theme/theme-store';
import { InventoryLocationPicker, InventoryNotices, inventoryStatCards } from './InventoryChrome';
import { InventoryGridTable } from './InventoryGridTable';
import { PriceLabelBar } from './PriceLabelBar';
import { ProductStockSheet } from './ProductStockSheet';
import { useInventoryColumnPrefs } from './use-column-prefs';
import type { LabelledRow } from './use-grid-rows';
import { type ActivityFilter, type InventoryGrid, useInventoryGrid } from './use-inventory-grid';

const TITLE = 'Inventory';

const ACTIVITY_OPTIONS: FilterOption<ActivityFilter>[] = [
  { value: 'active', label: 'Active' },
  { value: 'inactive', label: 'Inactive' },
  { value: 'all', label: 'All' },
];

/** The outlet's products with what one place, or all of them, holds. */
export function InventoryScreen() {
  const { storeId } = useOutletMoney();
  // Keyed by the outlet, so a change of outlet mounts Inventory afresh. An open row, or rows
  // chosen for labels, would otherwise be carried over into the other outlet.
  return (
    <NeedsStockRight title={TITLE}>
      <Inventory key={storeId} />
    </NeedsStockRight>
  );
}

type RowActions = Pick<InventoryGrid, 'canTransfer' | 'canAdjust' | 'adjust' | 'scope'>;

/**
 * One action per row at most: Transfer where it is allowed, else Adjust, else none. Somebody with
 * both rights still finds Adjust in the sheet that a press on the row opens.
 */
function rowAction({ canTransfer, canAdjust, adjust, scope }: RowActions) {
  // The ends of the transfer are derived from the scope on show, so the form opens for the place
  // that was being looked at.
  const transfer = ({ id }: LabelledRow) => router.push(inventoryTransferPath(id, transferEndsOf(scope)));
  if (canTransfer) return { label: 'Transfer', onPress: transfer };
  return canAdjust ? { label: 'Adjust', onPress: ({ id }: LabelledRow) => adjust(id) } : null;
}

function Inventory() {
  const colors = useThemeColor();
  const { isDesktop } = useResponsive();
  const { storeId, money } = useOutletMoney();
  const catalog = useOutletCatalogHeader(storeId);
  const grid = useInventoryGrid(storeId);
  const prefs = useInventoryColumnPrefs(storeId, grid.canViewCosts);
  const [openId, setOpenId] = useState<string | null>(null);
  const [isChoosingColumns, setIsChoosingColumns] = useState(false);
  // Null means that no labels are being chosen, and an empty array that choosing has begun with
  // nothing picked yet. Whole rows are kept and not just ids, so a product stays chosen when a
  // search or another filter takes it out of the list.
  const [forLabels, setForLabels] = useState<LabelledRow[] | null>(null);
  // Taken apart, as the whole changes with every letter: what shows none of it is then not drawn again.
  const { rows, filters, filter, stats, canViewCosts, canTransfer, canAdjust, adjust, options, scope, setScope } = grid;
  const { stockFilter } = filters;
  const action = rowAction({ canTransfer, canAdjust, adjust, scope });
  const columns = visibleColumnDefs(prefs.visibleKeys, canViewCosts);
  // Only the id is remembered and the row is looked up at each render, so the sheet shows the
  // present figures. If the row leaves the list, through a filter for instance, the sheet goes
  // with it.
  const open = rows?.find(({ id }) => id === openId);
  // Decides between "No products match" and "No products yet". Showing active products is the
  // normal state and so does not count as narrowing, but 'inactive' and 'all' both do. The
  // location is not considered either.
  const isNarrowed = filters.search !== '' || stockFilter !== 'all' || filters.activityFilter !== 'active';

  // Opens the sheet, or toggles the row while labels are being chosen. The lengths tell whether it
  // was there: with A and B chosen, pressing B leaves one, fewer than two, so B is dropped;
  // pressing C leaves both, so C is added at the end.
  const pressRow = (row: LabelledRow) => {
    if (!forLabels) return setOpenId(row.id);
    const others = forLabels.filter(({ id }) => id !== row.id);
    setForLabels(others.length < forLabels.length ? others : [...others, row]);
  };
  // biome-ignore format: a table
  const actions: (PageHeaderAction | false)[] = [
    grid.canAdjust && { key: 'isolation', label: 'Isolation', icon: 'warning-outline', onPress: () => router.push(ISOLATION_DEPOT_ROUTE) },
    { key: 'labels', label: 'Price labels', icon: 'pricetag-outline', active: forLabels !== null, onPress: () => setForLabels(forLabels ? null : []) },
    isDesktop && { key: 'columns', label: 'Columns', icon: 'grid-outline', disabled: !prefs.isReady, onPress: () => setIsChoosingColumns(true) },
    { key: 'csv', label: 'Download CSV', icon: 'download-outline', onPress: grid.exportCsv },
  ];
  // Until the first rows arrive, rows is undefined and Loaded stands in the table's place, fed by
  // grid.first. An empty array is a finished answer and goes to the table, which then shows one of
  // the two empty states. Actions that don't apply are false in the list and are filtered out
  // before the layout gets them.
  return (
    <ReportScreenLayout
      title={TITLE}
      subtitle={catalog ?? ' '}
      actions={actions.filter((entry) => entry !== false)}
      searchQuery={filters.search}
      onSearchChange={(search) => filter({ search })}
      searchPlaceholder={isDesktop ? 'Search name, SKU, barcode or shelf' : 'Search'}
      searchAccessory={
        <FilterSelect
          label="Show"
          value={filters.activityFilter}
          options={ACTIVITY_OPTIONS}
          active={filters.activityFilter !== 'active'}
          onChange={(activityFilter) => filter({ activityFilter })}
        />
      }
      headerExtension={<InventoryLocationPicker options={options} scope={scope} setScope={setScope} />}
      statCards={inventoryStatCards({ stats, stockFilter, filter, canViewCosts }, colors, money)}
      compactStats
      scrollable={false}
      hasHeadInList={rows !== undefined}
    >
      <InventoryNotices grid={grid} />
      {forLabels ? <PriceLabelBar chosen={forLabels} onDone={() => setForLabels(null)} /> : null}
      {rows ? (
        <InventoryGridTable
          rows={rows}
          rowsKey={grid.rowsKey}
          columns={columns}
          checkedIds={forLabels && new Set(forLabels.map(({ id }) => id))}
          onRowPress={pressRow}
          action={action}
          onEndReached={grid.loadMore}
          empty={
            isNarrowed ? (
              <EmptyState
                icon="search-outline"
                title="No products match"
                actionLabel="Clear filters"
                onAction={grid.showAll}
              />
            ) : (
              <EmptyState
                icon="cube-outline"
                title="No products yet"
                description="Products added to this outlet show here with their stock."
              />
            )
          }
        />
      ) : (
        <Loaded from={grid.first} what="the inventory">
          {() => null}
        </Loaded>
      )}
      {open ? <ProductStockSheet row={open} grid={grid} onClose={() => setOpenId(null)} /> : null}
      {isChoosingColumns ? (
        <ColumnPicker
          {...prefs}
          columns={permittedColumns(grid.canViewCosts)}
          onClose={() => setIsChoosingColumns(false)}
        />
      ) : null}
      <WarehouseAdjustSheet intent={grid.warehouseAdjustment} onClose={grid.closeWarehouseAdjustment} />
    </ReportScreenLayout>
  );
}
