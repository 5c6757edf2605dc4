import { expect, it, vi } from 'vitest';
import { withDbTransaction } from '@/db/db-queue';
import { updateCustomer } from '@/services/customers/update';
import { withSignedInCashier } from '@/services/session/testing';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { readRow } from '@/services/sync/background-sync/pull/testing';
import { storeService } from '@/services/sync/store';
import { TINY } from '../../../../../server/testing';
import { touched } from '../../../../../test/touched';
import { syncService } from '../index';
import { queueRow } from '../testing';

const { storeId, customerId } = TINY;
const server = withSignedInCashier();

it('brings back the server’s order after a dropped change, unless another change of it still goes out', async () => {
  server().store.change({}, (write) => {
    for (const id of ['o1', 'o2']) write.put('orders', { id, store_id: storeId });
  });
  const waiting = await queueRow({ entity_type: 'orders', entity_id: 'o1' });
  syncService.reloadAfterDroppedRow('orders', storeId, `${storeId}:o1`);
  syncService.reloadAfterDroppedRow('orders', storeId, 'o2');
  await vi.waitFor(async () => expect(await readRow('orders', "id = 'o2'")).not.toBeNull());
  await withDbTransaction(async () => {}); // its turn comes after the reloads'
  expect(await readRow('orders', "id = 'o1'")).toBeNull();

  await syncService.markSynced(waiting);
  syncService.reloadAfterDroppedRow('orders', storeId, `${storeId}:o1`);
  await vi.waitFor(async () => expect(await readRow('orders', "id = 'o1'")).not.toBeNull());
});

it.each(['resolveReviewKeepServer', 'discardOutboundUpload'] as const)(
  'brings back the number that the server has of a customer after %s',
  async (giveUp) => {
    await storeService.downloadAndBootstrapStore(storeId, { force: true, skipPreSync: true });
    const phoneOf = async () => (await readRow('customers', `id = '${customerId}'`))?.phone;
    const before = await phoneOf();
    await updateCustomer(customerId, touched({ phone: '+233245550103' }));
    server().refusals.next('customers', { code: 'PHONE_CONFLICT', error: 'A customer with this phone number exists.' });
    await runSyncCycle('manual');
    expect(await phoneOf()).toBe('+233245550103');
    const [refused] = await syncService.listNeedsReview();
    await syncService[giveUp](refused?.id ?? '');
    await vi.waitFor(async () => expect(await phoneOf()).toBe(before));
  },
);
