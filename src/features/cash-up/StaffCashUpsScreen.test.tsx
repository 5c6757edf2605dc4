// @vitest-environment jsdom
import { screen } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { renderOnDevice } from '@/components/testing';
import { cocoaFor, sell, withOpenTill } from '@/services/sales/testing';
import { voidTransaction } from '@/services/sales/void-sale';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { useAuthStore } from '@/stores/auth-store';
import { TINY } from '../../../server/testing';
import { StaffCashUpsScreen } from './StaffCashUpsScreen';

// The screen is rendered without a navigator, so every router hook answers with a fixed value: a
// focused screen at '/', with no parameters. addListener returns a function because callers expect
// one to unsubscribe with.
vi.mock('expo-router', () => ({
  ...{ useSitemap: () => null, useSegments: () => [], usePathname: () => '/', useLocalSearchParams: () => ({}) },
  ...{ useNavigation: () => ({ addListener: () => () => {}, isFocused: () => true }), useIsFocused: () => true },
  ...{ useRouter: () => ({}), router: { dismissTo() {} } },
}));

const server = withOpenTill();

// The screen is rendered twice over changing data. After a cash sale by someone without End shift
// the cash must show in that group and the all-clear must be absent. After the sale is voided the
// all-clear must appear. A sync runs before each render, so that device and server hold the same
// sales.
it('says that no cash is waiting only where nobody has any, also among those who end no shift', async () => {
  useAuthStore.setState({ selectedStore: { id: TINY.storeId, name: 'Tiny', is_active: true } });
  const saleId = await sell(cocoaFor(154_189, 'cash'));
  await runSyncCycle('manual');
  const open = renderOnDevice(<StaffCashUpsScreen />);
  await screen.findByText('Held by people without End shift');
  expect(screen.queryByText('No cash is waiting to be counted.')).toBeNull();
  // Without this the first screen would still be mounted during the second search.
  open.unmount();
  await voidTransaction(saleId);
  await runSyncCycle('manual');
  renderOnDevice(<StaffCashUpsScreen />);
  await screen.findByText('No cash is waiting to be counted.');
});

const OLDER = 'Older cash that was never counted';

// Each case gives the end of the test's name, the changes to the seller's membership, how many
// days ago earlier counts ended, and the texts that must appear.
it.each([
  ['none of a manager’s, who ends no shift', { role: 'manager' }, [], ['No cash is waiting to be counted.']],
  ['a cashier’s, by name', { role: 'cashier' }, [], [OLDER, 'Esi Quaye']],
  [
    'that of a cashier who has left',
    { role: 'cashier', status: 'revoked' as const, is_active: false },
    [4],
    [OLDER, 'Esi Quaye'],
  ],
])('shows as older cash %s', async (_whom, job, countedDaysAgo, words) => {
  useAuthStore.setState({ selectedStore: { id: TINY.storeId, name: 'Tiny', is_active: true } });
  // Only Date is faked, so timers and promises keep running while the sale is dated two days back.
  // The `finally` brings the real clock back even if the sale fails, before the sync and the
  // waiting below.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() - 2 * 86_400_000 });
  const id = await sell(cocoaFor(4000, 'cash')).finally(() => vi.useRealTimers());
  await runSyncCycle('manual');
  // The sale is changed by its id, so it has to be on the server already, which is why the sync
  // comes first.
  server().store.change({}, (write) => {
    write.put('sales', { id, recorded_by: TINY.rep.id });
    write.put('store_members', { id: TINY.rep.memberId, ...job });
    for (const days of countedDaysAgo) {
      // With 4 the count ended four days ago, before the sale of two days ago, so that sale is
      // still uncounted.
      const period_end = new Date(Date.now() - days * 86_400_000).toISOString();
      write.put('cash_ups', { id: 'count', store_id: TINY.storeId, seller_user_id: TINY.rep.id, period_end });
    }
  });
  renderOnDevice(<StaffCashUpsScreen />);
  for (const text of words) await screen.findAllByText(text);
});
