/*
 * Pauses the uploads of one device and checks what still gets through. A price, a new customer and
 * a sale are written at the till; the last two must reach the server during the pause, while the
 * price waits in the queue until the manager releases the device.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { getOrCreateDeviceId } from '@/lib/access/device-utils';
import { setOutletBasePrice } from '@/services/catalog/outlet-price';
import { createCustomer } from '@/services/customers/create';
import { installSyncEngine } from '@/services/local-write/sync-calls';
import { cocoaFor, sell, withOpenTill } from '@/services/sales/testing';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { readRows } from '@/services/sync/background-sync/pull/testing';
import { signIn } from '../server/test-client';
import { TINY } from '../server/testing';

const { storeId, owner, products } = TINY;
const server = withOpenTill();
beforeEach(() => {
  installSyncEngine(runSyncCycle);
  vi.spyOn(console, 'log').mockReturnValue();
});

/**
 * Reads the till's own queue. Whatever isn't marked as synced counts as waiting, so a refused
 * entry shows up with its error.
 */
const waiting = () =>
  readRows("SELECT entity_type, last_error FROM sync_queue WHERE sync_status <> 'synced' ORDER BY entity_type");
const priceAtServer = () =>
  server()
    .store.all('store_product_sell_options')
    .map((row) => row.sell_price_cents);

it('a device whose uploads are paused sends money and new customers, and the rest once it may again', async () => {
  await runSyncCycle('manual');
  const manager = await signIn(server(), owner, { storeId });
  const device = `/stores/${storeId}/devices/${await getOrCreateDeviceId()}`;
  await manager.post(`${device}/quarantine-push`, { reason: 'manual' });

  await setOutletBasePrice({ storeId, productId: products[1].id, priceCents: 1950 });
  // The sale below names this customer, so the server needs both: a sale that went up alone would
  // point at nobody there.
  const { id } = await createCustomer({ store_id: storeId, name: 'Akosua' });
  await sell(cocoaFor(9000, 'cash', 9000, { customer_id: id }));
  for (let cycle = 0; cycle < 2; cycle += 1) await runSyncCycle('manual');
  expect(server().store.all('sales')).toMatchObject([{ customer_id: id, total_cents: 9000 }]);
  // The list is exact: that neither the customer nor the sale is in it shows that both have left
  // the queue.
  expect(await waiting()).toEqual([
    { entity_type: 'store_product_sell_options', last_error: expect.stringContaining('are paused') },
  ]);
  expect(priceAtServer()).toEqual([]);

  await manager.post(`${device}/release-push`);
  await runSyncCycle('manual');
  // The queue may empty a little after the cycle has resolved, hence the repeated look.
  await vi.waitFor(async () => expect(await waiting()).toEqual([]), { interval: 100 });
  expect(priceAtServer()).toEqual([1950]);
});
