/*
 * Gives a device the listings and sell options of one outlet in a single answer, stamped with the
 * server's time.
 */
import { atOutlet } from '../auth/access';
import { badRequest } from '../http/errors';
import type { Router } from '../http/router';
import type { Services } from '../services';

/** What an outlet sells. */
export function productCalls(routes: Router, services: Services): void {
  const { store, now } = services;

  routes.get('/products', (call) => {
    const storeId = call.query.get('store_id');
    if (!storeId || call.query.get('envelope') !== '1') throw badRequest('Ask with store_id and envelope=1.');
    const { store: outlet } = atOutlet(services, call, storeId);
    // Rows marked as deleted are left out, not flagged.
    const ofOutlet = (table: string) => store.ofOutlet(table, outlet.id).filter((row) => !row.deleted_at);
    // Each listing also carries its product's own active flag, which counts as true when unset or
    // when the product is missing.
    return {
      listings: ofOutlet('store_products').map((listing) => ({
        ...listing,
        product_is_active: store.get('products', String(listing.product_id))?.is_active ?? true,
      })),
      sell_options: ofOutlet('store_product_sell_options'),
      complete: true,
      as_of: now().toISOString(),
    };
  });
}
