import { expect, it } from 'vitest';
import { DEFAULT_QUEUE_FILTERS, filterQueue, type QueueFilters, queueQueryOf } from '@/lib/orders/queue/filters';
import { cocoaFor, sell, withOpenTill } from '@/services/sales/testing';
import { repairOrderQueue } from '@/services/sync/sync-apply/order-repairs';
import { TINY } from '../../../server/testing';
import { loadOpenOrder, loadOrderQueue } from './queue';
import { markOrderDelivered } from './stages';

withOpenTill();
const { storeId, cashier } = TINY;
const FORMATS = { timezone: 'Africa/Accra', currencyCode: 'GHS' };
const MANAGER = { userId: cashier.id, jobRole: 'manager', canViewAll: true };

async function listed(changes: Partial<QueueFilters>, search = '', viewer = MANAGER) {
  const filters = { ...DEFAULT_QUEUE_FILTERS, ...changes };
  await repairOrderQueue(storeId);
  const orders = await loadOrderQueue({ storeId, ...queueQueryOf(filters, viewer) }, 'today', FORMATS);
  return filterQueue(orders, filters, search)
    .map(({ id }) => id)
    .sort();
}

it('lists what is still to be delivered or paid, to those whose it is', async () => {
  const book = (method: string) => sell(cocoaFor(4000, method, 4000, { fulfillmentMode: 'deliver_later' }));
  await sell(cocoaFor(4000, 'cash'));
  const [fresh, settled, owing] = [await book('cash'), await book('cash'), await book('on_account')];
  for (const saleId of [settled, owing]) await markOrderDelivered({ storeId, saleId, actorId: null, isPos: true });

  expect(await listed({})).toEqual([fresh, owing].sort());
  expect(await listed({ hideSettled: false })).toEqual([fresh, settled, owing].sort());
  expect(await listed({ active: 'placed' })).toEqual([fresh]);
  expect(await listed({ payment: 'pending' })).toEqual([owing]);
  expect(await listed({}, ' DELIVERED ')).toEqual([owing]);

  const colleague = { userId: 'somebody-else', jobRole: 'cashier', canViewAll: false };
  expect(await listed({}, '', colleague)).toEqual([]);
  expect(await loadOpenOrder(storeId, owing, colleague, FORMATS)).toBeNull();
  expect(await loadOpenOrder(storeId, owing, MANAGER, FORMATS)).toMatchObject({ owedCents: 4000 });
});
