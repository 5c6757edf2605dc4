/*
 * Checks when a signed-in cashier's device may still write after a long time without a sync. The
 * cases put a past sync time into the local app state, then await the guard, which resolves or
 * rejects with OfflineReadOnlyError. The attention store and the till outlive a case, so both are
 * reset around it.
 */
import { afterEach, beforeEach, expect, it } from 'vitest';
import { getLocalDb } from '@/db';
import { writeAppState } from '@/db/app-state';
import { secureStorage } from '@/lib/access/secure-storage';
import { lastSuccessfulSyncAtKeyForStore } from '@/lib/sync/cycle/status-keys';
import { withSignedInCashier } from '@/services/session/testing';
import { useSyncAttentionStore } from '@/stores/sync-attention-store';
import { provideTill } from '@/stores/till';
import { TINY } from '../../../server/testing';
import { goOffline } from '../../../test/offline';
import { IDLE_TILL } from '../../../test/till';
import { assertCanMutateOffline, OfflineReadOnlyError, readSyncFreshness } from './offline-policy';

const { storeId } = TINY;
const DAY = 86_400_000;

withSignedInCashier();
// The policy looks at this time in memory before the database, so one left over would hide the
// stored age.
beforeEach(() => useSyncAttentionStore.setState({ lastSyncAt: null, catchUp: null }));
afterEach(() => provideTill(null));

async function syncedDaysAgo(days: number, key = lastSuccessfulSyncAtKeyForStore(storeId)): Promise<void> {
  await writeAppState(await getLocalDb(), key, new Date(Date.now() - days * DAY).toISOString());
}

it('lets a device write that syncs now and then, or never did', async () => {
  await assertCanMutateOffline();
  await syncedDaysAgo(6);
  await assertCanMutateOffline();
});

it('lets a device that was away for a week write again as soon as it has synced', async () => {
  await syncedDaysAgo(8);
  await expect(assertCanMutateOffline()).rejects.toBeInstanceOf(OfflineReadOnlyError);
  // The stored time still says eight days. The one in memory is enough, as the policy asks it
  // first.
  useSyncAttentionStore.getState().setLastSyncAt(Date.now());
  await assertCanMutateOffline();
});

it.each<[string, () => void]>([
  ['has no line', goOffline],
  [
    'catches up in vain',
    () => useSyncAttentionStore.setState({ catchUp: { storeId, failedCycles: 3, lastCycleAt: Date.now() } }),
  ],
  ['has a sale open, for which the download waits', () => provideTill({ ...IDLE_TILL, isMidSale: () => true })],
])('lets a device that was away for a week sell on while it %s', async (_when, happen) => {
  await syncedDaysAgo(8);
  // The refusal shows that the device really is paused, so the write below passes because of what
  // happened in between.
  await expect(assertCanMutateOffline()).rejects.toBeInstanceOf(OfflineReadOnlyError);
  happen();
  await assertCanMutateOffline();
});

it('takes the newest sync that is known', async () => {
  await syncedDaysAgo(8);
  await syncedDaysAgo(2, 'sync:last_successful_sync_at');
  const { lastSyncMs, hasActiveStore } = await readSyncFreshness();
  // Of the two stored times, eight and two days old, the larger timestamp wins.
  expect([Math.round((Date.now() - (lastSyncMs ?? 0)) / DAY), hasActiveStore]).toEqual([2, true]);
  await secureStorage.clearCurrentStoreId();
  expect(await readSyncFreshness()).toMatchObject({ hasActiveStore: false });
});
