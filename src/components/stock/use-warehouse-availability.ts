/*
 * Tells from a local count whether the open outlet has warehouses. The count is 0 until the read
 * has data, so check isLoading before taking that for an answer.
 */
import { useLocalData } from '@/components/data';
import { countWarehouses } from '@/services/stock/adjustable-product';
import { useAuthStore } from '@/stores/auth-store';

/** Whether the open outlet or its organisation has a warehouse in use. */
export function useWarehouseAvailability() {
  const storeId = useAuthStore((state) => state.selectedStore?.id);
  const {
    data = 0,
    status,
    retry,
  } = useLocalData(storeId ? `warehouses:${storeId}` : null, ['inventory_locations'], () =>
    countWarehouses(storeId ?? ''),
  );
  // False when no outlet is open.
  const isLoading = Boolean(storeId) && status === 'loading';
  return { warehouseNodeCount: data, hasWarehouseNodes: data > 0, isLoading, refresh: retry };
}
