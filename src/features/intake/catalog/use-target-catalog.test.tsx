// @vitest-environment jsdom
import { act, renderHook, waitFor } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { createMerchantCatalog, listMerchantCatalogs } from '@/services/catalog/business-api-service';
import { cacheIntakeCatalogs } from '@/services/catalog/intake/catalog-cache';
import { withOpenTill } from '@/services/sales/testing';
import { TINY } from '../../../../server/testing';
import { useTargetCatalog } from './use-target-catalog';

/**
 * Vitest lifts `vi.mock` above the imports, so the object its factory uses has to be made by
 * `vi.hoisted` to exist by then.
 */
const route = vi.hoisted(() => ({ catalogId: '' }));
vi.mock('expo-router', () => ({
  useLocalSearchParams: () => route,
  // Writing into the same object that `useLocalSearchParams` hands out makes the address outlive
  // an unmount, as it does when a page is loaded again.
  useNavigation: () => ({ setParams: (news: object) => Object.assign(route, news) }),
}));

withOpenTill();
const { merchantId, cashier } = TINY;

it('products go into the catalog that was just made for their outlet, also where earlier ones are known', async () => {
  // Kept before Kiosk is made, so the cached list lacks the catalog the address names.
  await cacheIntakeCatalogs(cashier.id, merchantId, await listMerchantCatalogs(merchantId));
  route.catalogId = (await createMerchantCatalog(merchantId, { name: 'Kiosk' })).id;
  const { result } = renderHook(() => useTargetCatalog(merchantId, cashier.id));
  // The hook holds on to its first selection, so a wrong early pick from the cache would still be
  // there for the next check.
  await waitFor(() => expect(result.current.selectedId).not.toBeNull());
  expect(result.current.selectedId).toBe(route.catalogId);
});

it('a page that is loaded anew goes on with the catalog that was chosen by hand', async () => {
  const [own] = await listMerchantCatalogs(merchantId);
  const other = await createMerchantCatalog(merchantId, { name: 'Wholesale' });
  route.catalogId = own?.id ?? '';
  const open = async () => {
    const { result, unmount } = renderHook(() => useTargetCatalog(merchantId, cashier.id));
    await waitFor(() => expect(result.current.catalogs.map(({ id }) => id)).toContain(other.id));
    return { result, unmount };
  };
  const { result, unmount } = await open();
  expect(result.current.selectedId).toBe(own?.id);
  act(() => result.current.select(other.id));
  unmount();
  // The second mount starts with fresh state and can know the choice only from what `select` left
  // behind.
  expect((await open()).result.current.selectedId).toBe(other.id);
});
