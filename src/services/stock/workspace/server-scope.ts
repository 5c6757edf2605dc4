import { isRefusal, withinServerWait } from '@/lib/async/server-or-device';
import type { StockloomPlace, StockloomSupplier } from '@/lib/stock/workspace';
import { getSuppliers } from '../suppliers';
import { getWarehouses, type Warehouse } from '../warehouses';
import type { LiveCommandDeps } from './context';

const QUIETLY = { suppressPermissionDenied: true };

/** The outlet's warehouses; none for somebody who may not see them. Null without an answer: the device's own list stands. */
export async function askOutletWarehouses({ storeId }: LiveCommandDeps): Promise<Warehouse[] | null> {
  try {
    return await withinServerWait(getWarehouses({ storeId, ...QUIETLY }));
  } catch (error) {
    console.warn('[Stockloom] outlet warehouse scope unavailable', error);
    return isRefusal(error) ? [] : null;
  }
}

export function narrowToOutlet(
  places: readonly StockloomPlace[],
  merchantId: string | null,
  listed: readonly Warehouse[] | null,
): readonly StockloomPlace[] {
  if (!listed) return places;
  return places.flatMap((place) => {
    if (place.locationType !== 'warehouse') return place;
    const own = listed.find(({ id, merchant_id }) => id === place.id && (!merchant_id || merchant_id === merchantId));
    return own ? { ...place, scopeTag: own.scope_tag || null } : [];
  });
}

/** Null when they can't be had. */
export async function askSuppliers({ storeId, can }: LiveCommandDeps): Promise<StockloomSupplier[] | null> {
  if (!can('warehouse', 'read') && !can('warehouse', 'update')) return [];
  try {
    const suppliers = await getSuppliers({ storeId, ...QUIETLY });
    return suppliers.map(({ id, vendor_name, address }) => ({ id, name: vendor_name, area: address ?? '' }));
  } catch (error) {
    console.warn('[Stockloom] suppliers unavailable', error);
    return null;
  }
}
