// @vitest-environment jsdom
import { renderHook, waitFor } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { type SyncQueueIndicator, useSyncQueueIndicator } from '@/components/status/use-sync-queue-indicator';
import { listSetupTasks } from '@/lib/workspace/setup-tasks';
import { withSignedInCashier } from '@/services/session/testing';
import { storeService } from '@/services/sync/store';
import { useAuthStore } from '@/stores/auth-store';
import { TINY } from '../../../server/testing';
import { goOffline } from '../../../test/offline';
import { localAlertCards } from './alert-cards';
import { useAlertsDashboardModel } from './use-alerts-dashboard-model';
import { useAttentionReviewItems } from './use-attention-review-items';

const tasks = listSetupTasks({ needsVerification: true, outlet: { logo_url: null, banner_image_url: null } });
// Vitest lifts this call above `tasks`, which works because the constant is read when the hook
// runs and not when the factory does. Each render gets the same array.
vi.mock('@/components/workspace/use-setup-tasks', () => ({ useSetupTasks: () => tasks }));

const { storeId, cashier } = TINY;
const server = withSignedInCashier();

it('counts a change that waits for a decision once, and each thing that is to be set up', () => {
  // One change stands in both counts, since those that need a decision are also failed ones. The
  // hook takes 1 - 1 = 0 for the retry item, which then drops out, and only the review item is
  // left.
  const sync = { summary: { pending: 0, processing: 0, failed: 1, needsReview: 1 } } as SyncQueueIndicator;
  const { result } = renderHook(() => useAttentionReviewItems('', sync, 0));
  const { items } = result.current;
  expect(items.filter(({ category }) => category === 'sync')).toHaveLength(1);
  expect(localAlertCards(items).at(-1)).toMatchObject({ id: 'setup', line: '2 things need you' });
});

it('counts what this device knows while the server can’t be asked', async () => {
  vi.spyOn(console, 'log').mockReturnValue();
  // The role has to be set before the download, and the download has to end before `goOffline`:
  // after that the device has only its own copy to go by.
  server().store.change({}, (write) => write.put('store_members', { id: cashier.memberId, role: 'manager' }));
  await storeService.downloadAndBootstrapStore(storeId);
  // The badge hooks take their outlet from this store, not from the `storeId` that the model is
  // given.
  useAuthStore.setState({ selectedStore: await storeService.getLocalStore(storeId) });
  goOffline();
  const { result } = renderHook(() =>
    useAlertsDashboardModel({ storeId, sync: useSyncQueueIndicator(), newOrders: 1 }),
  );
  // A failed check settles the count only where there is at least one card. The new order gives
  // one whatever the stock is, so `cardCount` can become a number instead of staying null.
  await waitFor(() => expect(result.current.review.error).toBeTruthy());
  await waitFor(() => expect(result.current.cardCount).toBeGreaterThan(0));
});
