import { create } from 'zustand';
import { useDefaultWarehouse, useLocationScope } from '@/components/stock/use-location-scope';

const useChoice = create<{ id: string | null }>(() => ({ id: null }));

/** The warehouse that the person works in: the one they chose on any of these screens, else the usual one. */
export function useWarehouse() {
  const scope = useLocationScope();
  const { warehouses, defaultWarehouse } = useDefaultWarehouse(scope);
  const chosenId = useChoice((choice) => choice.id);
  return {
    storeId: scope.storeId,
    warehouses,
    warehouse: warehouses.find(({ id }) => id === chosenId) ?? defaultWarehouse,
    choose: (id: string) => useChoice.setState({ id }),
    isLoading: scope.isLoading,
  };
}
