import { expect, it, vi } from 'vitest';
import { withDbTransaction } from '@/db/db-queue';
import { withSignedInCashier } from '@/services/session/testing';
import { readRow } from '@/services/sync/background-sync/pull/testing';
import { TINY } from '../../../../../server/testing';
import { syncService } from '../index';
import { queueRow } from '../testing';

const { storeId } = TINY;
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
