import { router } from 'expo-router';
import { useState } from 'react';
import { usePermission } from '@/components/access/use-permission';
import { useCanViewCosts } from '@/components/catalog/use-product-permissions';
import { useLocalData } from '@/components/data';
import { showErrorToast, showSuccessToast } from '@/components/overlays/toast';
import { canChangeProducts } from '@/lib/catalog/product-permissions';
import { calendarYmd } from '@/lib/dates/calendar-date';
import { buildInventoryCsv } from '@/lib/stock/grid/columns';
import type { InventoryStockFilter } from '@/lib/stock/grid/row';
import { locationScopeLabel, resolveInventoryAdjustIntent } from '@/lib/stock/grid/scope';
import { reportExportService } from '@/services/documents';
import {
  INVENTORY_GRID_TABLES,
  queryInventoryGridCsvRows,
  queryInventoryGridStats,
} from '@/services/stock/grid/queries';
import { planKey, useGridRows } from './use-grid-rows';
import { useGridScope } from './use-grid-scope';
import { useHandoff } from './use-handoff';

export type ActivityFilter = 'active' | 'inactive' | 'all';

interface Filters {
  search: string;
  stockFilter: InventoryStockFilter;
  activityFilter: ActivityFilter;
}

const FIRST_FILTERS: Filters = { search: '', stockFilter: 'all', activityFilter: 'active' };

export function useInventoryGrid(storeId: string) {
  const { can } = usePermission(storeId);
  const canViewCosts = useCanViewCosts(storeId);
  const [filters, setFilters] = useState(FIRST_FILTERS);
  const [warehouseAdjustment, setWarehouseAdjustment] = useState<{ productId: string; locationId: string } | null>(
    null,
  );
  const { plan, hasOtherPlaces, ...place } = useGridScope(storeId);
  const keepsProducts = canChangeProducts(can);
  // Who keeps the products may correct the Floor, and no other place.
  const keepsFloor = place.scope.kind !== 'warehouse' && keepsProducts;
  const canAdjust = keepsFloor || can('inventory', 'adjust') || can('inventory', 'update');
  const canTransfer = hasOtherPlaces && (can('inventory', 'transfer') || can('warehouse', 'transfer_out'));
  const list = useGridRows(plan, { storeId, ...filters });
  // The figures look at every product, and the one connection should bring the first rows first.
  const { data: stats } = useLocalData(plan && list.rows ? planKey(plan) : null, INVENTORY_GRID_TABLES, async () =>
    plan ? queryInventoryGridStats(plan, storeId) : null,
  );

  const adjust = (productId: string) => {
    const intent = resolveInventoryAdjustIntent(place.scope, productId);
    if (intent.kind === 'floor-outbox') router.push(intent.href);
    else setWarehouseAdjustment(intent);
  };
  const { handoff, endHandoff } = useHandoff(storeId, plan, (row, action) => {
    setFilters({ search: row.name, stockFilter: 'all', activityFilter: 'all' });
    if (action === 'adjust' && canAdjust) adjust(row.id);
  });
  const placeLabel = locationScopeLabel(place.scope, place.options);
  const exportCsv = async () => {
    if (!plan) return;
    const content = buildInventoryCsv(await queryInventoryGridCsvRows(plan, { storeId, ...filters }), canViewCosts);
    await reportExportService.exportCsv({ fileName: `inventory_${placeLabel}_${calendarYmd(new Date())}`, content });
    showSuccessToast('Inventory CSV downloaded');
  };

  return {
    ...place,
    ...list,
    ...{ placeLabel, stats, filters, handoff, canViewCosts, canAdjust, canTransfer, adjust, warehouseAdjustment },
    isReadOnly: !canAdjust && !canTransfer && !keepsProducts,
    filter: (change: Partial<Filters>) => setFilters((now) => ({ ...now, ...change })),
    showAll() {
      endHandoff();
      setFilters(FIRST_FILTERS);
    },
    closeWarehouseAdjustment: () => setWarehouseAdjustment(null),
    exportCsv: () => void exportCsv().catch(() => showErrorToast('Could not download the inventory.')),
  };
}

export type InventoryGrid = ReturnType<typeof useInventoryGrid>;
