import { isQvStaffEmbedRequest } from '@/lib/session/staff-embed';
import { getRuntimeTarget } from '@/platform/app/runtime';
import { getSingleInstanceManager } from '@/platform/tabs/tab-leader';
import { CYCLE_WATCHDOG_MS } from '@/services/local-write/engine-state';
import { requestSync, triggerThrottledSync } from '@/services/local-write/sync-calls';
import { localDataEvents } from '@/stores/local-data-events';
import { useSyncAttentionStore } from '@/stores/sync-attention-store';
import { syncEvents } from '@/stores/sync-events';
import { requestFollowUpSync, waitForActiveSync } from './index';
import { getLastSuccessfulSyncAtMs } from './pull/times';

const TAKE_OVER_THROTTLE_MS = 5000;

function onSyncSuccess(listener: () => void): () => void {
  let heard = syncEvents.getState().lastSuccessfulSync;
  return syncEvents.subscribeHealth(({ lastSuccessfulSync }) => {
    if (lastSuccessfulSync === heard) return;
    heard = lastSuccessfulSync;
    listener();
  });
}

/** A report says in every tab how fresh its figures are. */
async function followFreshness(): Promise<void> {
  const syncedAt = await getLastSuccessfulSyncAtMs().catch(() => null);
  if (syncedAt) useSyncAttentionStore.getState().setLastSyncAt(syncedAt);
}

/**
 * All tabs of a browser write to one outbox, and only the leading one sends it: it also answers for what the others
 * write, until the returned function is called.
 */
export function syncForAllTabs(): () => void {
  if (getRuntimeTarget() !== 'web-browser' || isQvStaffEmbedRequest()) return () => {};
  const tabs = getSingleInstanceManager();
  const stops = [
    localDataEvents.subscribeToOtherTabs(({ source }) => {
      if (!tabs.isPrimary()) return;
      if (source === 'local-write') requestSync();
      // A snapshot takes away what was sent or pulled here while it was on its way.
      if (source === 'bootstrap') requestFollowUpSync();
    }),
    onSyncSuccess(() => tabs.isPrimary() || void followFreshness()),
    // What was written while no tab led was heard by nobody.
    tabs.onLeadershipChange(({ promoted }) => {
      if (promoted) void triggerThrottledSync(TAKE_OVER_THROTTLE_MS, 'background');
    }),
    // The next leader would give back the rows that this tab is still sending, and send them again.
    tabs.registerBeforeYieldHandler(() => waitForActiveSync(CYCLE_WATCHDOG_MS)),
  ];
  return () => {
    for (const stop of stops) stop();
  };
}
