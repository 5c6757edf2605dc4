import { create } from 'zustand';
import { useDefaultWarehouse, useLocationScope } from '@/components/stock/use-location-scope';

const useChoice = create(() => ({ id: '', at: 0 }));

/** The warehouse that the person works in: the one they chose on any of these screens, else the usual one. */
export function useWarehouse() {
  const scope = useLocationScope();
  const { warehouses, defaultWarehouse } = useDefaultWarehouse(scope);
  const choice = useChoice();
  const chosen = warehouses.find(({ id }) => id === choice.id);
  return {
    storeId: scope.storeId,
    warehouses,
    warehouse: chosen ? { ...chosen, chosenAt: choice.at } : defaultWarehouse && { ...defaultWarehouse, chosenAt: 0 },
    choose: (id: string) => useChoice.setState({ id, at: Date.now() }),
    isLoading: scope.isLoading,
  };
}
