import { usePermission } from '@/components/access/use-permission';
import { useLocalData, useServerData } from '@/components/data';
import { type AccessibleWarehouse, GRID_PLACE_TABLES, readAccessibleWarehouses } from '@/services/stock/grid/places';
import { getWarehouses } from '@/services/stock/warehouses';
import { seesEveryWarehouse } from '@/services/stock/workspace/read-places';
import { useAuthStore } from '@/stores/auth-store';

/** The warehouses that the signed-in user may see at the open outlet, as this device knows it; none when that fails. */
export function useLocationScope() {
  const storeId = useAuthStore((auth) => auth.selectedStore?.id ?? auth.currentStoreId);
  const userId = useAuthStore((auth) => auth.user?.id);
  const { can, loading } = usePermission(storeId);
  const key = storeId && userId && !loading ? `${storeId}:${userId}:${seesEveryWarehouse(can)}` : null;
  const read = useLocalData(key, GRID_PLACE_TABLES, () => readAccessibleWarehouses(storeId ?? '', userId ?? '', can));
  const warehouses = read.status === 'ready' ? read.data : [];
  const accessibleWarehouseIds = warehouses.map(({ id }) => id);
  return {
    storeId,
    warehouses,
    accessibleWarehouseIds,
    canAccessLocation: (id: string) => accessibleWarehouseIds.includes(id),
    isLoading: Boolean(storeId && userId) && read.status === 'loading',
    refresh: read.retry,
  };
}

/** The outlet's warehouses as the server lists them; the device's own until it has, and when it can't. */
export function useDefaultWarehouse(scope: ReturnType<typeof useLocationScope>) {
  const key = scope.storeId && !scope.isLoading ? `${scope.storeId}:${scope.accessibleWarehouseIds}` : null;
  const listed = useServerData(key, () =>
    getWarehouses({ storeId: scope.storeId ?? undefined, suppressPermissionDenied: true }),
  );
  const warehouses: readonly AccessibleWarehouse[] = listed.data ?? scope.warehouses;
  const defaultWarehouse = warehouses.find((warehouse) => warehouse.is_default) ?? warehouses[0] ?? null;
  return { warehouses, defaultWarehouse, refresh: listed.retry };
}
