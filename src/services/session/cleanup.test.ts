/*
 * Checks what is cleared on sign-out, on a change of outlet and on a change of user, and what has
 * to survive each. A small till and a realtime channel are provided to the app, and the till
 * writes its sale to the key-value store, so both the live and the stored state can be compared.
 * Each test starts with one open line in the cashier's outlet.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { secureStorage } from '@/lib/access/secure-storage';
import { keyValueStore } from '@/platform/storage/key-value';
import { authService, peekCachedUserStores } from '@/services/access/auth';
import { isSyncPaused, pauseSync, resumeSync } from '@/services/sync/background-sync';
import { provideRealtimeChannel } from '@/services/sync/realtime/channel';
import { getLastPullServerCounts, setLastPullServerCounts } from '@/services/sync/server-counts';
import { useAuthStore } from '@/stores/auth-store';
import { CART_STORAGE_KEY, provideTill, type Till } from '@/stores/till';
import { useWorkspaceModeStore } from '@/stores/workspace-mode-store';
import { TINY } from '../../../server/testing';
import { IDLE_TILL } from '../../../test/till';
import { clearSessionStateForUserSwitch, clearSessionStateOnStoreSwitch } from './cleanup';
import { withSignedInCashier } from './testing';

const { owner, cashier, storeId } = TINY;

withSignedInCashier();

/** A till with one line, which keeps itself on the device like the real one. */
const sale = { storeId: null as string | null, lines: 0 };
const parkedFor: unknown[] = [];
const till: Till = {
  ...IDLE_TILL,
  storeId: () => sale.storeId,
  hasLines: () => sale.lines > 0,
  isMidSale: () => sale.lines > 0,
  subscribe: () => () => {},
  repointCustomer: () => {},
  setStoreId: (id) => Object.assign(sale, { storeId: id }),
  // Notes user, outlet and line count before emptying the sale. Parking after the outlet was
  // cleared would therefore show up as null in parkedFor.
  async park(userId) {
    parkedFor.push([userId, sale.storeId, sale.lines]);
    Object.assign(sale, { lines: 0 });
  },
  flush: () => keyValueStore.setItem(CART_STORAGE_KEY, JSON.stringify(sale)),
};
const channel = {
  getStoreId: () => storeId,
  getState: () => 'connected',
  isConnected: () => true,
  reconnect: vi.fn(),
  recoverFromWake: vi.fn(),
  disconnect: vi.fn(),
};
const storedSale = async () => JSON.parse((await keyValueStore.getItem(CART_STORAGE_KEY)) ?? 'null');

beforeEach(async () => {
  parkedFor.length = 0;
  Object.assign(sale, { storeId, lines: 1 });
  provideTill(till);
  provideRealtimeChannel(channel);
  await till.flush();
  // This key has one of the prefixes that cleanup removes; the next one doesn't and has to stay.
  await keyValueStore.setItem('pos-ui:tab', 'orders');
  await keyValueStore.setItem('pos-workspace-mode-v1', '{}');
  useWorkspaceModeStore.setState({ mode: 'field', userId: cashier.id, storeId, hydrated: true });
  setLastPullServerCounts({ products: 3 }, storeId);
});
afterEach(() => {
  provideTill(null);
  provideRealtimeChannel(null);
  channel.disconnect.mockReset();
});

it('leaves nothing of the last user behind, even when the connection makes trouble', async () => {
  // A connection that throws while closing must not keep the steps after it from running, above
  // all the parking of the sale.
  channel.disconnect.mockImplementation(() => {
    throw new Error('no socket');
  });
  await useAuthStore.getState().logout();
  expect(parkedFor).toEqual([[cashier.id, storeId, 1]]);
  // The stored copy shows the order of steps: park, clear the outlet, then flush. An earlier flush
  // would leave the old line or outlet on the device.
  expect(await storedSale()).toEqual({ storeId: null, lines: 0 });
  expect(await keyValueStore.getItem('pos-ui:tab')).toBeNull();
  expect(await keyValueStore.getItem('pos-workspace-mode-v1')).toBe('{}');
  expect(useWorkspaceModeStore.getState()).toMatchObject({ mode: 'till', userId: null, hydrated: false });
  expect(getLastPullServerCounts({ storeId })).toBeUndefined();
  expect(isSyncPaused()).toBe(false);
});

it('keeps the sale of a till that belongs to the opened outlet already', async () => {
  // The till's outlet equals the opened one, so cleanup returns early: nothing is parked and the
  // pulled counts stay.
  await clearSessionStateOnStoreSwitch(storeId);
  expect(sale.lines).toBe(1);
  expect(getLastPullServerCounts()).toEqual({ products: 3 });
});

it('gives another outlet an empty till, and leaves the workspace as it is', async () => {
  await clearSessionStateOnStoreSwitch('second');
  expect(parkedFor).toEqual([[cashier.id, storeId, 1]]);
  expect(sale).toEqual({ storeId: 'second', lines: 0 });
  // The channel serves the first outlet, not 'second', so it has to be closed. One already
  // attached to the new outlet would be kept.
  expect(channel.disconnect).toHaveBeenCalledOnce();
  expect(await keyValueStore.getItem('pos-ui:tab')).toBeNull();
  expect(useWorkspaceModeStore.getState().mode).toBe('field');
});

it('starts the next user without the outlet of the last, and says when it could not', async () => {
  await secureStorage.addStoreIdForUser(owner.id, 'theirs');
  // Fills the cached list of outlets first; otherwise finding it empty after the switch would
  // prove nothing.
  await authService.getUserStores();
  await clearSessionStateForUserSwitch(cashier.id, owner.id);
  expect(parkedFor).toEqual([[cashier.id, storeId, 1]]);
  expect(peekCachedUserStores()).toBeNull();
  expect(useAuthStore.getState()).toMatchObject({ currentStoreId: null, cachedStoreIds: ['theirs'] });

  vi.spyOn(secureStorage, 'getStoreIdsForUser').mockRejectedValue(new Error('key store is locked'));
  // The failing switch runs inside a pause of the test's own. Cleanup resumes sync even when its
  // work throws, so after the resume below no pause may be left over.
  pauseSync();
  // Unlike the sign-out, a user switch passes its failure on, so the caller knows that the next
  // session can't simply begin.
  await expect(clearSessionStateForUserSwitch(owner.id, cashier.id)).rejects.toThrow('key store is locked');
  resumeSync();
  expect(isSyncPaused()).toBe(false);
});
