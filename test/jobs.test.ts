import { expect, it, vi } from 'vitest';
import { peekCachedPermissionsSync, renewRightsWithMembership } from '@/services/access/permissions';
import { cocoaFor, sell, withOpenTill } from '@/services/sales/testing';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { signIn } from '../server/test-client';
import { TINY } from '../server/testing';
import { expectNoDrift } from './drift';

const server = withOpenTill();
const { storeId, merchantId, cashier, floorId, products } = TINY;
const DEPOT = '30000000-0000-4000-8000-0000000000d1';

it('a storekeeper sells from their warehouse, and once a cashier from the floor', async () => {
  const { store } = server();
  const owner = await signIn(server(), TINY.owner);
  store.change({}, (write) => {
    const depot = { id: DEPOT, merchant_id: merchantId, store_id: null, code: 'depot', name: 'Second warehouse' };
    write.put('inventory_locations', { ...depot, location_type: 'warehouse', is_active: true, is_sellable: true });
    const stock = { store_id: storeId, location_id: DEPOT, product_id: products[0].id, quantity_base: 10 };
    write.put('inventory_balances', { id: 'depot-cocoa', ...stock });
  });
  const stop = renewRightsWithMembership();
  const giveJob = async (job: { role: string; can_sell: boolean; sells_from_location_id?: string }) => {
    await owner.patch(`/stores/${storeId}/staff/${cashier.memberId}/role`, { pack_ids: [], ...job });
    await runSyncCycle('manual');
    await vi.waitFor(() => expect(peekCachedPermissionsSync(storeId, cashier.id)?.role).toBe(job.role));
  };
  const sellTwo = async () => {
    await sell(cocoaFor(9000, 'cash'));
    await runSyncCycle('manual');
    const at = (place: string) =>
      store.having('inventory_balances', 'location_id', place).find((row) => row.product_id === products[0].id);
    return { depot: at(DEPOT)?.quantity_base, floor: at(floorId)?.quantity_base };
  };

  await giveJob({ role: 'storekeeper', can_sell: true, sells_from_location_id: DEPOT });
  expect(await sellTwo()).toEqual({ depot: 8, floor: 24 });
  await giveJob({ role: 'cashier', can_sell: true });
  expect(await sellTwo()).toEqual({ depot: 8, floor: 22 });
  await expectNoDrift(storeId);
  stop();
});
