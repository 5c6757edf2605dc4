/*
 * Exercises visitCustomer with a signed-in cashier, local rows and a test server, while
 * navigation, the position and the answers to alerts are under the tests' control. Each test
 * starts offline in the field workspace, with two customers and an open duty session, and adds the
 * van or role that it needs. Alerts gather in one array and routes in another, so a test can
 * compare what was asked, where the rep was sent and which visit is stored.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { registerActionSheet, type SheetRequest } from '@/components/overlays/alerts';
import { getActiveVisit, startDutySession } from '@/services/field';
import { forgetPositionForTests } from '@/services/field/position';
import { withSignedInCashier } from '@/services/session/testing';
import { insertRow, readRows } from '@/services/sync/background-sync/pull/testing';
import { resetWorkspaceMode, useWorkspaceModeStore } from '@/stores/workspace-mode-store';
import { TINY } from '../../../server/testing';
import { goOffline, goOnline } from '../../../test/offline';
import { visitCustomer } from './visit-customer';

/**
 * Vitest moves vi.mock above the other statements, so the array that its factory refers to is
 * created in a hoisted block as well.
 */
const went = vi.hoisted((): string[] => []);
vi.mock('expo-router', () => ({
  router: { push: (to: string) => went.push(to), navigate: (to: string) => went.push(to) },
}));

const { storeId, cashier } = TINY;
const server = withSignedInCashier();

const here = { latitude: 5.6, longitude: -0.2 };
const asked: SheetRequest[] = [];
let stopListening = () => {};

beforeEach(async () => {
  // Offline is the starting point; a test that needs the server goes online itself.
  goOffline();
  const coords = { ...here, accuracy: 5 };
  // Answers at once through the success callback, so no test waits for a position.
  const getCurrentPosition = (found: (at: object) => void) => found({ coords, timestamp: Date.now() });
  vi.stubGlobal('navigator', { onLine: false, geolocation: { getCurrentPosition } });
  stopListening = registerActionSheet((request) => {
    // The listener may also be called without a request; those calls are left out.
    if (request) asked.push(request);
  });
  await useWorkspaceModeStore.getState().enterField(cashier.id, storeId);
  // The id doubles as the name, so one string serves for the request, the question and the stored
  // row.
  for (const id of ['Ama', 'Kofi']) await insertRow('customers', { id, store_id: storeId, name: id, is_active: 1 });
  await startDutySession({ storeId, agentUserId: cashier.id, coords: here });
});
afterEach(() => {
  stopListening();
  resetWorkspaceMode();
  forgetPositionForTests();
  vi.unstubAllGlobals();
  // Emptied in place, because the router mock and the alert listener go on holding these same
  // arrays.
  asked.length = went.length = 0;
});

const member = (role: string) =>
  insertRow('store_members', { id: 'me', store_id: storeId, user_id: cashier.id, role, is_active: 1 });
const giveVan = () =>
  insertRow('inventory_locations', {
    ...{ id: 'van', store_id: storeId, location_type: 'agent_bag', assigned_user_id: cashier.id, name: 'Van' },
  });
/**
 * Only 'walk-in' is marked as the default customer. It needs no row, since visitCustomer refuses
 * it before any lookup.
 */
const begin = (name: string) => visitCustomer({ customerId: name, customerName: name, isDefault: name === 'walk-in' });
const visiting = async () => (await getActiveVisit(storeId, cashier.id))?.customer_id ?? null;

it('begins no visit without a van, nor with the walk-in customer', async () => {
  // The order separates the two refusals: Ama is tried before there is a van, and the walk-in
  // customer after, when the van can't be the reason.
  await begin('Ama');
  await giveVan();
  await begin('walk-in');
  expect(asked.map(({ title }) => title)).toEqual(['No Van Inventory', 'Named customer required']);
  expect([await visiting(), went]).toEqual([null, []]);
});

it('begins no visit with a van that the manager has taken since', async () => {
  await giveVan();
  const { store, url } = server();
  const joined = store.ofOutlet('store_members', storeId).find((row) => row.user_id === cashier.id);
  store.change({}, (write) => write.put('store_members', { id: String(joined?.id), role: 'agent' }));
  // The van was added on the device alone. Once online, visitCustomer refreshes it from the server
  // before checking, and the local row no longer counts.
  goOnline(url);
  await begin('Ama');
  expect(asked).toMatchObject([{ title: 'No Van Inventory' }]);
  expect(await visiting()).toBeNull();
});

it('begins nothing that the server would refuse', async () => {
  await giveVan();
  await member('cashier');
  await begin('Ama');
  // This title comes from the catch in visitCustomer, so the attempt got past the van check and
  // failed while beginning.
  expect(asked).toMatchObject([{ title: 'Begin visit failed' }]);
  expect(await visiting()).toBeNull();
});

it('asks before one visit takes the place of another, and goes on with one that is running', async () => {
  await giveVan();
  await begin('Ama');
  // The second call finds Ama's visit running and goes straight to the stop hub: two routes, no
  // question.
  await begin('Ama');
  expect([asked, went]).toEqual([[], ['/(tabs)/stop-hub', '/(tabs)/stop-hub']]);
  // Not awaited yet: the promise stays pending until the question is answered, so awaiting it here
  // would hang the test.
  const goingOn = begin('Kofi');
  await vi.waitFor(() => expect(asked).toMatchObject([{ title: 'End current visit?' }]));
  expect(await visiting()).toBe('Ama');
  // The last button is the one that agrees; Cancel comes before it.
  asked[0]?.buttons.at(-1)?.onPress?.();
  expect(await goingOn).toBe(true);
  expect(await readRows('SELECT customer_id, status FROM agent_visits ORDER BY started_at')).toEqual([
    { customer_id: 'Ama', status: 'ended' },
    { customer_id: 'Kofi', status: 'active' },
  ]);
});
