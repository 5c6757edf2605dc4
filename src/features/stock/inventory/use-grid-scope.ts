import { useState } from 'react';
import { useLocalData } from '@/components/data';
import { useDefaultWarehouse, useLocationScope } from '@/components/stock/use-location-scope';
import { type InventoryScope, locationOptionsFromPlaces, normalizeInventoryScope } from '@/lib/stock/grid/scope';
import { GRID_PLACE_TABLES, readOutletPlaces } from '@/services/stock/grid/places';
import { compileInventoryQtyPlan } from '@/services/stock/grid/qty-plan';

const NO_PLACES = { floorLocationId: null, isolationLocationId: null, vans: [] };

/** The chosen place, the others on offer, and the plan for its quantities; only the Floor's needn't wait for the places. */
export function useGridScope(storeId: string) {
  const [chosen, setScope] = useState<InventoryScope>({ kind: 'floor' });
  const access = useLocationScope();
  const listed = useDefaultWarehouse(access).warehouses;
  const places = useLocalData(storeId, GRID_PLACE_TABLES, () => readOutletPlaces(storeId));

  // After the last hook: the compiler keeps nothing that is made before one, and the screen would be drawn with each letter.
  const warehouses = listed.filter(({ id }) => access.canAccessLocation(id));
  const { vans, ...ownPlaces } = places.data ?? NO_PLACES;
  const isKnown = !access.isLoading && places.status !== 'loading';
  const assignedWarehouseIds = warehouses.map(({ id }) => id);
  const fieldStockLocationIds = vans.map(({ id }) => id);
  const scope = isKnown ? normalizeInventoryScope(chosen, assignedWarehouseIds, fieldStockLocationIds) : chosen;
  return {
    scope,
    setScope,
    collapsedToAll: chosen.kind === 'warehouse' && scope.kind === 'all',
    hasOtherPlaces: !isKnown || warehouses.length + vans.length > 0,
    options: locationOptionsFromPlaces({ warehouses, fieldStock: vans }),
    plan:
      isKnown || scope.kind === 'floor'
        ? compileInventoryQtyPlan({ scope, assignedWarehouseIds, fieldStockLocationIds, ...ownPlaces })
        : null,
  };
}
