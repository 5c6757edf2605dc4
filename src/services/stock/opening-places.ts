import { getFloorLocationId, getInventoryLocations, getWarehouseLocationsForMerchant } from './places';

export interface OpeningPlace {
  id: string;
  label: string;
  kind: 'floor' | 'warehouse';
}

/** Where the first stock of a new product can lie: the Floor, then the warehouses that serve the outlet. */
export async function loadOpeningPlaces(storeId: string, merchantId?: string | null): Promise<OpeningPlace[]> {
  const floorId = await getFloorLocationId(storeId);
  const floor = floorId ? (await getInventoryLocations(storeId)).find(({ id }) => id === floorId) : undefined;
  const warehouses = merchantId ? await getWarehouseLocationsForMerchant(merchantId, storeId) : [];
  return [
    ...(floorId ? [{ id: floorId, label: floor?.name?.trim() || 'Floor', kind: 'floor' } as const] : []),
    ...warehouses.map(({ id, name, code }) => {
      const label = name?.trim() || code || 'Warehouse';
      return { id, label, kind: 'warehouse' } as const;
    }),
  ];
}
