import { create } from 'zustand';
import { useDefaultWarehouse, useLocationScope } from '@/components/stock/use-location-scope';

const useChoice = create<{ id: string | null }>(() => ({ id: null }));

/** Null until the person has chosen one on any of these screens. */
export const useChosenWarehouseId = () => useChoice(({ id }) => id);

/** The warehouse that the person works in: the one they chose on any of these screens, else the usual one. */
export function useWarehouse() {
  const scope = useLocationScope();
  const { warehouses, defaultWarehouse } = useDefaultWarehouse(scope);
  const chosenId = useChosenWarehouseId();
  return {
    storeId: scope.storeId,
    warehouses,
    warehouse: warehouses.find(({ id }) => id === chosenId) ?? defaultWarehouse,
    choose: (id: string) => useChoice.setState({ id }),
    isLoading: scope.isLoading,
  };
}
