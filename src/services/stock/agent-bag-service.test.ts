/*
 * Tests the van inventory of a signed-in sales rep against a test server and the local database.
 * Vans are assigned on the server, fetched into the local tables and read back from there, so the
 * tests can compare what the server answered with what the till kept. Injected faults and a mocked
 * fetch supply the slow, broken and empty answers.
 */
import { expect, it, vi } from 'vitest';
import { newId } from '@/lib/ids';
import '@/services/session';
import { withSignedInCashier } from '@/services/session/testing';
import { insertRow, readRows } from '@/services/sync/background-sync/pull/testing';
import { queueRow } from '@/services/sync/outbox/testing';
import { useAuthStore } from '@/stores/auth-store';
import { assignVan } from '../../../server/books/field/vans';
import { TINY } from '../../../server/testing';
import {
  fetchAgentBag,
  fetchMyAgentBag,
  getLocalAgentBagLocation,
  listFloorProductsForLoadout,
  listLocalBagStock,
  loadOutToBag,
  returnBagStock,
} from './agent-bag-service';

const { storeId, cashier, rep } = TINY;
const [COCOA, SUGAR] = TINY.products;
const server = withSignedInCashier();

/**
 * Happens on the server only; the till hears of the van when it fetches its bag.
 */
const giveVan = (memberId: string) =>
  server().store.change({}, (write) => {
    const member = write.put('store_members', { id: memberId, role: 'agent' });
    return String(assignVan(write, server().store, member, { action: 'create' })?.id);
  });
const onFloor = () => server().store.get('inventory', `${storeId}:${COCOA.id}`)?.quantity;

it('loads a van once, doesn’t bring back what was sold from it offline, and empties it', async () => {
  const vanId = giveVan(cashier.memberId);
  await insertRow('products', { id: COCOA.id, store_id: storeId, name: COCOA.name });
  const load = (quantity: number, key = newId()) =>
    loadOutToBag(storeId, { items: [{ product_id: COCOA.id, quantity }], idempotency_key: key });
  // The repeat under the same key moves nothing: 24 on the floor less 10 is 14. The 15 asked for
  // next are then one too many.
  for (const key of ['same', 'same']) await load(10, key);
  await expect(load(15)).rejects.toMatchObject({ statusCode: 409 });
  expect(onFloor()).toBe(14);

  // The server still counts 10 in the van; with these 3 unsent, 7 are kept here.
  const adjustments = [{ adjustment_id: newId(), product_id: COCOA.id, location_id: vanId, quantity_change: -3 }];
  await queueRow({ entity_type: 'transactions', entity_id: `${storeId}:${newId()}`, payload: { adjustments } });
  await fetchMyAgentBag(storeId);
  expect(await listLocalBagStock(storeId, cashier.id)).toMatchObject([{ product_name: COCOA.name, quantity_base: 7 }]);

  // The sale is sent and the sync brings the new figure while an older answer is on its way.
  const arrived = vi.spyOn(server().faults, 'take');
  server().faults.next(/agent-bags\/me$/, { kind: 'slow', ms: 150 });
  const asking = fetchMyAgentBag(storeId);
  // By the time the server takes the request, the figures from before it have been read, so the
  // two updates below fall between them and the answer.
  await vi.waitUntil(() => arrived.mock.calls.length > 0);
  // Once synced, the sale isn't subtracted any more. Only the changed balance row keeps the late
  // answer's 10 from being written over the 6.
  await readRows("UPDATE sync_queue SET sync_status = 'synced' RETURNING id");
  await readRows("UPDATE inventory_balances SET quantity_base = 6, updated_at = 'newer' RETURNING product_id");
  await asking;
  expect(await listLocalBagStock(storeId, cashier.id)).toMatchObject([{ quantity_base: 6 }]);

  // The sale was only marked as sent, so the server's van still holds all 10: 14 and 10 make 24.
  await returnBagStock(storeId);
  expect(onFloor()).toBe(24);
});

it('tells a rep that they have no van, and nothing of a colleague’s', async () => {
  server().store.change({}, (write) => write.put('store_members', { id: cashier.memberId, role: 'agent' }));
  const taken = { assigned_user_id: cashier.id, location_type: 'agent_bag', name: 'Taken this morning' };
  await insertRow('inventory_locations', { id: 'taken', store_id: storeId, ...taken });
  expect(useAuthStore.getState().user?.id).toBe(cashier.id);
  // A 404 that isn't JSON isn't taken for the word that there is no van, so the local one stays
  // until the proper answer clears it.
  server().faults.next(/agent-bags\/me$/, { kind: 'not-json', status: 404 });
  await fetchMyAgentBag(storeId).catch(() => {});
  expect(await getLocalAgentBagLocation(storeId, cashier.id)).toMatchObject({ id: 'taken' });
  expect(await fetchMyAgentBag(storeId)).toEqual({ bag: null, items: [] });
  expect(await getLocalAgentBagLocation(storeId, cashier.id)).toBeNull();
  await expect(fetchAgentBag(storeId, giveVan(rep.memberId))).rejects.toMatchObject({ statusCode: 403 });
});

it('takes a 204 for the word that the rep has no van, and no other empty answer', async () => {
  giveVan(cashier.memberId);
  await fetchMyAgentBag(storeId);

  const send = globalThis.fetch;
  let status = 200;
  // Only the bag request is answered here, with whatever status holds at the time of the call; the
  // others go on through the fetch kept above.
  vi.spyOn(globalThis, 'fetch').mockImplementation(async (input, init) =>
    /agent-bags\/me$/.test(String(input)) ? new Response(null, { status }) : send(input, init),
  );
  expect(await fetchMyAgentBag(storeId)).toBeNull();
  expect(await getLocalAgentBagLocation(storeId, cashier.id)).not.toBeNull();
  status = 204;
  expect(await fetchMyAgentBag(storeId)).toEqual({ bag: null, items: [] });
  expect(await getLocalAgentBagLocation(storeId, cashier.id)).toBeNull();
});

it('offers for loading what is on the floor', async () => {
  for (const [{ id, name, sku }, quantity] of [
    [COCOA, 4],
    [SUGAR, 0],
  ] as const) {
    await insertRow('products', { id, store_id: storeId, name, sku });
    await insertRow('inventory', { product_id: id, store_id: storeId, quantity });
  }
  const offered = [{ product_id: COCOA.id, name: COCOA.name, quantity: 4 }];
  expect(await listFloorProductsForLoadout(storeId)).toEqual(offered);
  expect(await listFloorProductsForLoadout(storeId, ' COCOA-4 ')).toEqual(offered);
  // The search is matched as plain text, so % is no wildcard.
  expect(await listFloorProductsForLoadout(storeId, '%')).toEqual([]);
});
