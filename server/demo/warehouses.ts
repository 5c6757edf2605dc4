/*
 * Sets up the places outside the shops where goods are kept, and fills them with opening stock. In
 * both functions a location is written before the movements that name it, and stock is counted in
 * whole packs, turned into pieces. Warehouses belong to the merchant and not to a shop, so their
 * store_id is null, while the movements still name the outlet that was passed in.
 */
import { setServedOutlets } from '../books/stock/serving';
import { moveStock } from '../books/stock/stock';
import type { StoreRow } from '../data/rows';
import type { Stocked } from './catalog';
import type { Trade } from './trade';

/** Tema Warehouse serves both shops. */
export function fillWarehouse({ store, write, random }: Trade, outlet: StoreRow, products: readonly Stocked[]): void {
  const locationId = random.id();
  write.put('inventory_locations', {
    id: locationId,
    store_id: null,
    merchant_id: outlet.merchant_id,
    code: 'tema',
    name: 'Tema Warehouse',
    address_line1: 'Heavy Industrial Area, Tema',
    latitude: 5.6698,
    longitude: -0.0166,
    location_type: 'warehouse',
    is_active: true,
    is_default: true,
    is_default_floor: false,
    is_sellable: false,
  });
  // One reference for the whole opening stock, shared by the movements of all products.
  const reference = { type: 'opening', id: random.id() };
  for (const product of products) {
    if (!product.pack) continue;
    // With a pack of 12 and 10 drawn, 120 pieces come in. Products without a pack are left out
    // above.
    const change = product.pack.size * random.between(5, 40);
    const what = { storeId: outlet.id, productId: product.id, locationId, change };
    moveStock(write, store, { ...what, id: random.id(), type: 'received', reason: 'Opening stock', reference });
  }
}

/** A store room for one shop only, and a warehouse that was given up. */
export function addOtherWarehouses(
  { store, write, random }: Trade,
  outlet: StoreRow,
  products: readonly Stocked[],
): void {
  const place = {
    store_id: null,
    merchant_id: outlet.merchant_id,
    location_type: 'warehouse',
    is_default: false,
    is_default_floor: false,
    is_sellable: false,
  };
  const [roomId, oldId] = [random.id(), random.id()];
  write.put('inventory_locations', {
    ...place,
    id: roomId,
    code: 'osu',
    name: 'Osu Store Room',
    address_line1: 'Behind the shop',
    is_active: true,
  });
  // Gets neither stock nor outlets to serve, unlike the store room.
  write.put('inventory_locations', { ...place, id: oldId, code: 'kaneshie', name: 'Kaneshie Depot', is_active: false });
  // Ties the room to this one outlet, which the location's own row doesn't say.
  setServedOutlets(store, 'warehouse', roomId, [outlet.id]);
  const reference = { type: 'opening', id: random.id() };
  for (const product of products.filter(({ pack }) => pack).slice(0, 25)) {
    const what = { storeId: outlet.id, productId: product.id, locationId: roomId, type: 'received' };
    // The filter above lets through products with a pack, but the type doesn't show that, hence
    // the fallback to 1.
    const change = (product.pack?.size ?? 1) * random.between(1, 8);
    moveStock(write, store, { ...what, id: random.id(), change, reason: 'Opening stock', reference });
  }
}
