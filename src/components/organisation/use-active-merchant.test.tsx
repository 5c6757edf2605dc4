// @vitest-environment jsdom
import { act, renderHook, waitFor } from '@testing-library/react';
import { beforeEach, expect, it, vi } from 'vitest';
import { withDbTransaction } from '@/db/db-queue';
import { secureStorage } from '@/lib/access/secure-storage';
import { authService } from '@/services/access/auth';
import { invalidateUserStoresCache } from '@/services/access/auth/user-stores';
import { persistActiveMerchantId, readPersistedActiveMerchantId } from '@/services/access/merchants/active-merchant';
import { buildMerchantHomeData, resolveMerchantsForStores } from '@/services/access/merchants/merchant-records';
import { loadMembershipStores } from '@/services/session/outlet-entry';
import { withSignedInCashier } from '@/services/session/testing';
import { useAuthStore } from '@/stores/auth-store';
import { TINY } from '../../../server/testing';
import { goOffline } from '../../../test/offline';
import { useActiveMerchantId } from './use-active-merchant';
import { useMerchantOutletPicker } from './use-merchant-outlet-picker';
import { usePriceBookOutletId } from './use-partners-scope';

/**
 * The mock factory below is lifted above the imports, so the object it reads has to be hoisted
 * with it. The factory looks up route.params on every call, which lets a test change the address
 * by assigning new params before it renders.
 */
const route = vi.hoisted(() => ({ params: {} as Record<string, string | string[]> }));
vi.mock('expo-router', () => ({ useLocalSearchParams: () => route.params }));

withSignedInCashier();
beforeEach(() => {
  route.params = {};
});

/**
 * Keeps the id of the seeded outlet and varies only its organisation, so a test can tell an id
 * taken from the open outlet from one taken from the route.
 */
const openOutletOf = (merchant_id: string) =>
  useAuthStore.setState({ selectedStore: { id: TINY.storeId, is_active: true, merchant_id } });

// In the first row a plain string in the route wins over the open outlet's organisation. In the
// second the parameter is an array, which fails the hook's typeof check, so the outlet's 'outlets'
// is used.
it.each([
  ['the one that the route names', { merchantId: 'routed' }, 'routed'],
  ['the open outlet’s when the route names two', { merchantId: ['a', 'b'] }, 'outlets'],
])('works on %s, from the first answer, and keeps it', async (_which, params, merchantId) => {
  route.params = params;
  openOutletOf('outlets');
  const { result } = renderHook(() => useActiveMerchantId());
  // Checked without waiting: a known id is returned by the very first render, with no loading
  // phase in between.
  expect(result.current).toEqual({ merchantId, loading: false });
  // The hook stores the id from an effect and doesn't wait for it, so the test has to poll until
  // it has arrived.
  await waitFor(async () => expect(await readPersistedActiveMerchantId()).toBe(merchantId));
});

it('without an outlet never takes an organisation that the person doesn’t belong to', async () => {
  await persistActiveMerchantId('somebody else’s');
  const { result } = renderHook(() => useActiveMerchantId());
  // Neither route nor outlet names an organisation here, so the hook first gives its initial state
  // and then asks resolveActiveMerchantId.
  expect(result.current).toEqual({ merchantId: null, loading: true });
  await waitFor(() => expect(result.current).toEqual({ merchantId: TINY.merchantId, loading: false }));
  expect(await readPersistedActiveMerchantId()).toBe(TINY.merchantId);
});

it('takes an organisation from this device, and asks the server only for one that is missing here', async () => {
  await secureStorage.clear();
  await authService.login({ phone: TINY.owner.phone, passcode: TINY.owner.passcode });
  // This organisation is written to the local database alone, which makes its name a sign of where
  // an answer came from.
  await withDbTransaction(
    (db) => db.runAsync("INSERT INTO merchants (id, name) VALUES ('local', 'Kept here')"),
    'test',
  );
  const stores = [{ merchantId: 'local' }, { merchantId: null }, { merchantId: TINY.merchantId }];
  // The first two entries are 'local' and null. The null one yields nothing, and the other is
  // answered from the row inserted above.
  expect((await resolveMerchantsForStores(stores.slice(0, 2))).map(({ name }) => name)).toEqual(['Kept here']);
  // With the third entry one organisation is missing on this device, and the result then holds
  // TINY's alone: 'local' is no longer in it.
  expect((await resolveMerchantsForStores(stores)).map(({ id }) => id)).toEqual([TINY.merchantId]);

  const memberships = await loadMembershipStores();
  const home = await buildMerchantHomeData({ stores: memberships, merchantId: TINY.merchantId });
  expect(home).toMatchObject({ merchant: { id: TINY.merchantId }, outlets: [{ offlineAvailable: false }] });
  await goOffline();
  // Offline, two ids are asked for and one comes back, without an error for the one that can't be
  // found.
  expect((await resolveMerchantsForStores([{ merchantId: 'local' }, { merchantId: 'unheard of' }])).length).toBe(1);
});

it('offers the outlets of the organisation, and without the server the open one', async () => {
  const { result } = renderHook(() => useMerchantOutletPicker());
  await waitFor(() => expect(result.current.merchantId).toBe(TINY.merchantId));
  await waitFor(() =>
    expect(result.current).toMatchObject({ storeId: TINY.storeId, needsPicker: false, empty: false }),
  );

  await goOffline();
  // Without this the list read earlier could still be served from the cache, and the path for a
  // missing list wouldn't be tried.
  invalidateUserStoresCache();
  const open = { id: 'osu', name: 'Osu', is_active: true };
  // A new open id makes the picker's effect run again. The seeded outlet chosen before isn't in
  // the one-item list that stands in, so the choice moves to 'osu'.
  act(() => useAuthStore.setState({ selectedStore: open }));
  await waitFor(() => expect(result.current.selectedOutlet).toMatchObject({ id: 'osu', name: 'Osu' }));
});

it('stands at an outlet of the organisation in the address, also while another’s till is open', async () => {
  route.params = { merchantId: TINY.merchantId };
  // The open outlet belongs to 'employer' while the address names TINY's organisation, so its id
  // must not be used for the price book.
  const employers = { id: 'osu', name: 'Osu', is_active: true, merchant_id: 'employer' };
  useAuthStore.setState({ selectedStore: employers, currentStoreId: employers.id });
  const { result } = renderHook(() => usePriceBookOutletId());
  // The picker starts out with 'osu' as its own choice, but that is held back while it loads. Once
  // the list is there 'osu' isn't among the organisation's outlets, and the first of them is
  // taken.
  expect(result.current).toMatchObject({ storeId: null, resolving: true });
  await waitFor(() => expect(result.current.storeId).toBe(TINY.storeId));
});
