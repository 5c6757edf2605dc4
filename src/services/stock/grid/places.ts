/*
 * Finds the places whose stock the inventory table can show: the warehouses open to one person,
 * and an outlet's floor, isolation depot and vans. It reads through the same helpers as the stock
 * workspace and narrows or widens their answer.
 */
import { withLocalDb } from '@/db';
import { getFloorLocationId, getIsolationLocationId, getWarehouseLocationsForMerchant } from '../places';
import type { Can } from '../workspace/context';
import { readPlaces, readVans } from '../workspace/read-places';

export const GRID_PLACE_TABLES = ['inventory_locations', 'location_assignments', 'merchant_members', 'stores'];

export interface AccessibleWarehouse {
  id: string;
  name: string;
  is_default: boolean;
  scope_tag?: string | null;
}

/** The warehouses that this device knows the person may see, the default first. */
export async function readAccessibleWarehouses(
  storeId: string,
  userId: string,
  can: Can,
): Promise<AccessibleWarehouse[]> {
  const { merchantId, places } = await readPlaces({ storeId, actorUserId: userId, actorName: '', can });
  // Without a known merchant there is nothing to look up, and the result is an empty list.
  const all = merchantId ? await getWarehouseLocationsForMerchant(merchantId) : [];
  // Two sources are crossed: `places` decides what may be seen, while the merchant's list gives
  // the order, which filtering keeps.
  return all
    .filter(({ id }) => places.some((place) => place.id === id))
    .map(({ id, name, is_default }) => ({ id, name: name ?? '', is_default: Boolean(is_default) }));
}

/** Unlike the stock workspace, the grid lists every van, whoever drives it. */
export async function readOutletPlaces(storeId: string) {
  // No user and a `can` that agrees to everything, so that readVans does not narrow the vans to
  // one person's.
  const everybody = { storeId, actorUserId: null, actorName: '', can: () => true };
  return withLocalDb(async (db) => ({
    floorLocationId: await getFloorLocationId(storeId, db),
    isolationLocationId: await getIsolationLocationId(storeId, db),
    vans: await readVans(db, everybody),
  }));
}
