/*
 * Reduces what one outlet holds to a flat record of counts, sums and digests. Rows are read from
 * the store, narrowed to those that still count, then measured here or by the digest helpers.
 * Nothing is written.
 */
import { floorOf } from '../books/stock/stock';
import type { Json, StoreRow } from '../data/rows';
import type { Store } from '../data/store';
import { catalogValuesOf, digestOf, settingsDigestOf } from './digests';

/** Figures by which a device notices that its copy has drifted from the server's. */
export function countsOf(store: Store, outlet: StoreRow): { [key: string]: Json } {
  // A product counts only while its listing is active and it belongs to the outlet's own catalog.
  // A product whose is_active was never set passes; an outlet without a catalog lists nothing.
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
  // The count, the id digest and the catalog values all rest on this one list, so they describe
  // the same products.
  const ids = listed.map((listing) => String(listing.product_id));
  const settings = store.get('store_settings', outlet.id);
  const inventory = store.ofOutlet('inventory', outlet.id).filter((row) => !row.deleted_at);
  const floor = floorOf(store, outlet.id);
  const balances = store
    .ofOutlet('inventory_balances', outlet.id)
    .filter((row) => row.location_id === floor && !row.deleted_at);
  return {
    cursor: store.cursorAt(),
    products: ids.length,
    products_id_digest: digestOf(ids),
    ...catalogValuesOf(store, outlet.id, ids),
    store_settings: settings ? 1 : 0,
    store_settings_digest: settingsDigestOf(outlet, settings),
    customer_balances_digest: digestOf(balancesOf(store, outlet.id)),
    orders: store.ofOutlet('orders', outlet.id).filter((row) => !row.deleted_at).length,
    inventory: inventory.length,
    inventory_quantity_sum: sum(inventory.map((row) => row.quantity)),
    inventory_balances_floor_count: balances.length,
    inventory_balances_floor_quantity_sum: sum(balances.map((row) => row.quantity_base)),
  };
}

const sum = (values: unknown[]) => values.reduce<number>((total, value) => total + Number(value ?? 0), 0);

/** Of whoever owes something, or has something to their credit. */
const balancesOf = (store: Store, storeId: string): string[] =>
  store.ofOutlet('customers', storeId).flatMap(({ id, deleted_at, credit_balance_cents }) => {
    // Rounding comes before the test for zero, so 0.4 is left out like 0, while 1250 gives the id
    // followed by :1250 and a negative balance keeps its minus.
    const cents = Math.round(Number(credit_balance_cents ?? 0));
    return deleted_at || cents === 0 ? [] : [`${id}:${cents}`];
  });
