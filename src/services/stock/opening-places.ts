import { withinServerWait } from '@/lib/async/server-or-device';
import { withFloor } from '@/lib/intake/opening-stock';
import { getFloorLocationId, getInventoryLocations, getWarehouseLocationsForMerchant } from './places';
import { getWarehouses } from './warehouses';

export interface OpeningPlace {
  id: string;
  label: string;
  kind: 'floor' | 'warehouse';
}

const asPlaces = (warehouses: readonly { id: string; name: string | null; code: string | null }[]): OpeningPlace[] =>
  warehouses
    .map(({ id, name, code }) => ({ id, label: name?.trim() || code || 'Warehouse', kind: 'warehouse' as const }))
    .sort((a, b) => a.label.localeCompare(b.label));

/** Those that the server lists for this person, too; without it none, since nobody else can say who may put goods there. */
async function openWarehouses(storeId: string, merchantId: string): Promise<OpeningPlace[]> {
  const listed = await withinServerWait(getWarehouses({ storeId, suppressPermissionDenied: true })).catch(() => []);
  const allowed = new Set(listed.map(({ id }) => id));
  const serving = await getWarehouseLocationsForMerchant(merchantId, storeId);
  return asPlaces(serving.filter(({ id }) => allowed.has(id)));
}

/** Where the first stock of a new product can lie: the Floor, then the warehouses that serve the outlet. */
export async function loadOpeningPlaces(storeId: string, merchantId?: string | null): Promise<OpeningPlace[]> {
  const floorId = await getFloorLocationId(storeId);
  const floor = floorId ? (await getInventoryLocations(storeId)).find(({ id }) => id === floorId) : undefined;
  return [
    ...(floorId ? [{ id: floorId, label: floor?.name?.trim() || 'Floor', kind: 'floor' } as const] : []),
    ...(merchantId ? await openWarehouses(storeId, merchantId) : []),
  ];
}

/** The same for an import, whose outlet may never have been opened here. It goes by the server, which it needs anyway. */
export const loadImportPlaces = async (storeId: string) =>
  withFloor(asPlaces(await getWarehouses({ storeId, suppressPermissionDenied: true })));
