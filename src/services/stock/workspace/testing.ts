import { beforeEach } from 'vitest';
import { withOpenTill } from '@/services/sales/testing';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { type TestServer, TINY } from '../../../../server/testing';
import type { LiveCommandDeps } from './context';

export const WAREHOUSE_ID = '30000000-0000-4000-8000-0000000000aa';
export const SUPPLIER_ID = '31000000-0000-4000-8000-000000000001';

export const sync = () => runSyncCycle('manual');

/** The signed-in person with these rights; without any named, with all. */
export const actingWith = (rights?: readonly string[]): LiveCommandDeps => ({
  storeId: TINY.storeId,
  actorUserId: TINY.cashier.id,
  actorName: 'Kofi Boateng',
  can: (resource, action) => rights?.includes(`${resource}:${action}`) ?? true,
});

/** The tiny outlet with an empty warehouse, a supplier, and cocoa in boxes of 12. */
export function withWarehouse(): () => TestServer {
  const server = withOpenTill();
  beforeEach(async () => {
    const own = { merchant_id: TINY.merchantId, is_active: true };
    server().store.change({}, (write) => {
      write.put('inventory_locations', { ...own, id: WAREHOUSE_ID, name: 'Depot', location_type: 'warehouse' });
      write.put('suppliers', { ...own, id: SUPPLIER_ID, name: 'Densu', address: 'Tema' });
      const box = {
        product_id: TINY.products[0].id,
        uom_id: TINY.boxId,
        conversion_factor: 12,
        buy_cost_cents: 42_000,
      };
      write.put('product_uom_stacks', { ...box, id: '32000000-0000-4000-8000-000000000001', is_fractional: false });
    });
    await sync();
  });
  return server;
}
