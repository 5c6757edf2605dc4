// @vitest-environment jsdom
import { act, cleanup, fireEvent, renderHook, screen, waitFor } from '@testing-library/react';
import { beforeEach, expect, it, vi } from 'vitest';
import { renderOnDevice } from '@/components/testing';
import { withSignedInCashier } from '@/services/session/testing';
import { useAuthStore } from '@/stores/auth-store';
import { joinTeam } from '../../../../server/books/outlets';
import { openSecondOutlet, TINY } from '../../../../server/testing';
import { StandardMerchantReportArtifactScreen } from './table/StandardMerchantReportArtifactScreen';
import { useMerchantCcReport } from './use-merchant-cc-report';

// The hooks and the screen run here without a router, so the navigation calls get fixed answers.
// The page always counts as focused.
vi.mock('expo-router', () => ({
  ...{ useSitemap: () => null, useSegments: () => [], usePathname: () => '/x', useLocalSearchParams: () => ({}) },
  ...{ useNavigation: () => ({ addListener: () => () => {}, isFocused: () => true }), useIsFocused: () => true },
  ...{ useRouter: () => ({}), router: { dismissTo() {}, replace() {}, canGoBack: () => false } },
}));

const { storeId, cashier } = TINY;
const server = withSignedInCashier();
/**
 * Filled before each test, because the id exists only once the outlet has been opened.
 */
let kiosk = '';

/** The person manages both outlets. */
beforeEach(() => {
  kiosk = openSecondOutlet(server().store).id;
  server().store.change({}, (write) => {
    // The cashier already belongs to the first outlet, so that membership is raised to manager.
    // The second outlet needs a new one.
    write.put('store_members', { id: cashier.memberId, role: 'manager' });
    joinTeam(write, { storeId: kiosk, userId: cashier.id, role: 'manager', invitedBy: TINY.owner.id });
  });
});

/** The report once it is there, with the outlets of its answer. */
async function open(options?: Parameters<typeof useMerchantCcReport>[1]) {
  // Each call mounts the hook afresh, as if the person opened the report again. What was chosen
  // before comes back only if it was saved.
  const { result, unmount } = renderHook(() => useMerchantCcReport('outlet_compare', options));
  await waitFor(() => expect(result.current.reading.status).toBe('ready'));
  return {
    result,
    unmount,
    // Reads the current result at each call, so that waitFor can poll it. The ids are sorted
    // because their order doesn't matter here.
    answered: () => result.current.data?.included_outlets?.map((outlet) => outlet.store_id).sort(),
  };
}

it('opens with the outlets that the person saved, and at a till with that till’s own', async () => {
  const first = await open();
  expect(first.answered()).toEqual([storeId, kiosk].sort());
  act(() => first.result.current.setOutletIds([kiosk]));
  await waitFor(() => expect(first.answered()).toEqual([kiosk]));
  await act(() => first.result.current.saveView());
  first.unmount();

  const atTill = await open({ lockToSessionOutlet: true });
  expect(atTill.answered()).toEqual([storeId]);
  // Whatever is chosen or saved there neither leaves the outlet nor narrows the organisation's view.
  act(() => atTill.result.current.change({ outletIds: [kiosk], compare: true }));
  await waitFor(() => expect(atTill.answered()).toEqual([storeId]));
  await act(() => atTill.result.current.saveView());
  atTill.unmount();

  const again = await open();
  // The till's save wrote compare but left the saved outlets alone, so the kiosk is still chosen.
  expect(again.answered()).toEqual([kiosk]);
  expect(again.result.current).toMatchObject({
    compare: true,
    outletIds: [kiosk],
    outletScope: { label: 'Tiny Kiosk' },
  });
  again.unmount();

  // With the kiosk gone, no saved outlet is left, and the report falls back to all outlets that
  // remain, here the first.
  server().store.change({}, (write) => write.put('stores', { id: kiosk, deleted_at: new Date().toISOString() }));
  const later = await open();
  expect(later.answered()).toEqual([storeId]);
  later.unmount();
});

it('asks for no figures at a till without an outlet', async () => {
  useAuthStore.setState({ currentStoreId: null });
  const calls = vi.spyOn(globalThis, 'fetch');
  const { result } = renderHook(() => useMerchantCcReport('outlet_compare', { lockToSessionOutlet: true }));
  const asked = () => calls.mock.calls.map(([address]) => String(address).split('/').at(-1));
  // Waits for the catalog request first. Otherwise the check for no data request would pass before
  // the hook had asked for anything.
  await waitFor(() => expect(asked()).toContain('catalog'));
  // Lets the requests made so far finish, so that a data request set off by the catalog's answer
  // would show up in the calls.
  await act(() => Promise.allSettled(calls.mock.results.map(({ value }) => value)));
  expect(asked().filter((path) => path?.startsWith('data'))).toEqual([]);
  expect(result.current.reading.status).toBe('loading');
});

it('names the outlets again after a column was hidden in the report of one of them', async () => {
  // The old screen is removed first, so that the new one starts from the saved columns and no
  // button is found twice.
  const columnOf = async (name: string, isAtTill: boolean) => {
    cleanup();
    renderOnDevice(<StandardMerchantReportArtifactScreen reportId="stock_on_hand" lockToSessionOutlet={isAtTill} />);
    await screen.findAllByText('Sugar 1 kg');
    fireEvent.click(await screen.findByRole('button', { name: 'More actions' }));
    fireEvent.click(await screen.findByText('Columns'));
    return screen.findByRole('checkbox', { name });
  };
  // Hides SKU at the till, where the list of columns has no Outlet to tick.
  fireEvent.click(await columnOf('SKU', true));
  expect(screen.queryByRole('checkbox', { name: 'Outlet' })).toBeNull();
  const isShown = async (name: string) => (await columnOf(name, false)).getAttribute('aria-checked');
  // The two are awaited one after the other, as each call clears the screen of the last. SKU stays
  // hidden in the organisation's view, and Outlet is shown although the till had no such column
  // when its choice was saved.
  expect([await isShown('SKU'), await isShown('Outlet')]).toEqual(['false', 'true']);
});
