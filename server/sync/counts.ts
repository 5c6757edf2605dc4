import { createHash } from 'node:crypto';
import { floorOf } from '../books/stock';
import type { Json, StoreRow } from '../data/rows';
import type { Store } from '../data/store';

/** Figures by which a device notices that its copy has drifted from the server's. */
export function countsOf(store: Store, outlet: StoreRow): { [key: string]: Json } {
  const listed = store.ofOutlet('store_products', outlet.id).filter((listing) => {
    const product = store.get('products', String(listing.product_id));
    return (
      listing.is_active &&
      product &&
      !product.deleted_at &&
      product.is_active !== false &&
      outlet.catalog_id &&
      product.catalog_id === outlet.catalog_id
    );
  });
  const ids = listed.map((listing) => String(listing.product_id)).sort();
  const inventory = store.ofOutlet('inventory', outlet.id).filter((row) => !row.deleted_at);
  const floor = floorOf(store, outlet.id);
  const balances = store.ofOutlet('inventory_balances', outlet.id).filter((row) => row.location_id === floor);
  return {
    products: ids.length,
    products_id_digest: createHash('sha256').update(ids.join('\n')).digest('hex'),
    inventory: inventory.length,
    inventory_quantity_sum: sum(inventory.map((row) => row.quantity)),
    inventory_balances_floor_count: balances.length,
    inventory_balances_floor_quantity_sum: sum(balances.map((row) => row.quantity_base)),
  };
}

const sum = (values: unknown[]) => values.reduce<number>((total, value) => total + Number(value ?? 0), 0);
