import { withLocalDb } from '@/db';
import { getFloorLocationId, getWarehouseLocationsForMerchant } from '@/services/stock';
import { useCartStore } from '@/stores/cart/cart-store';

export interface FulfilFromOption {
  id: string;
  name: string;
}

/** A source that was chosen earlier stays, but for a warehouse that has been closed since: nobody could pack there. */
export async function defaultToFloor(storeId: string): Promise<string | null> {
  const floorId = await getFloorLocationId(storeId).catch(() => null);
  const chosen = useCartStore.getState().checkout;
  const isClosed =
    chosen.fulfillSourceType === 'warehouse' &&
    !(await readWarehouses(storeId)).some(({ id }) => id === chosen.fulfillSourceLocationId);
  const { storeId: openId, checkout, setCheckout } = useCartStore.getState();
  const keeps = checkout.fulfillSourceLocationId !== null && !(isClosed && checkout === chosen);
  if (floorId && openId === storeId && !keeps) {
    setCheckout({ fulfillSourceType: 'floor', fulfillSourceLocationId: floorId });
  }
  return floorId;
}

/** The outlet's warehouses as this device knows them: a sale never waits for the network. */
export async function readWarehouses(storeId: string): Promise<FulfilFromOption[]> {
  try {
    const outlet = await withLocalDb((db) =>
      db.getFirstAsync<{ merchant_id: string | null }>('SELECT merchant_id FROM stores WHERE id = ? LIMIT 1', [
        storeId,
      ]),
    );
    const places = outlet?.merchant_id ? await getWarehouseLocationsForMerchant(outlet.merchant_id, storeId) : [];
    return places.map(({ id, name }) => ({ id, name: name ?? 'Warehouse' }));
  } catch (error) {
    console.warn('[SaleFulfilmentSection] Failed to load fulfill-from options', error);
    return [];
  }
}
