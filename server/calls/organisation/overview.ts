/*
 * Answers one GET route with three totals, read from the store on every call and never written.
 * The access check turns the call into a merchant id. That id leads to the merchant's catalogs and
 * outlets, which in turn narrow the products, the outlet staff and the devices.
 */
import { atMerchant } from '../../auth/access';
import { catalogsOf, outletsOfMerchant } from '../../books/catalog/catalogs';
import type { Router } from '../../http/router';
import type { Services } from '../../services';

/** The organisation in three figures, in one call however many outlets it has. */
export function overviewCalls(routes: Router, services: Services): void {
  const { store } = services;
  routes.get('/merchants/:merchantId/overview', (call) => {
    const { merchant_id: merchantId } = atMerchant(services, call, 'staff:read').outlet;
    const catalogs = new Set<unknown>(catalogsOf(store, merchantId).map(({ id }) => id));
    const outlets = outletsOfMerchant(store, merchantId);
    const hired = store
      .all('merchant_members')
      .filter((row) => row.merchant_id === merchantId && row.is_active && !row.deleted_at);
    // Members of the merchant and of its outlets are separate rows: somebody hired above and
    // placed at two outlets gives three, and counts as one user_id below.
    const placed = outlets.flatMap(({ id }) =>
      store.ofOutlet('store_members', id).filter((row) => row.is_active && row.status !== 'revoked'),
    );
    const devices = outlets.flatMap(({ id }) =>
      store.ofOutlet('store_devices', id).filter((row) => row.status === 'active' && !row.deleted_at),
    );
    return {
      products: store.all('products').filter((row) => !row.deleted_at && catalogs.has(row.catalog_id)).length,
      /** Each person once, wherever they work, without those who left. */
      people: new Set([...hired, ...placed].map((row) => row.user_id)).size,
      devices: new Set(devices.map((row) => row.device_id)).size,
    };
  });
}
