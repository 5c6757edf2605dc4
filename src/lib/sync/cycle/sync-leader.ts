import { isQvStaffEmbedRequest } from '@/lib/session/staff-embed';
import { getRuntimeTarget } from '@/platform/app/runtime';
import { getSingleInstanceManager, initializeSingleInstance, type TabStatus } from '@/platform/tabs/tab-leader';

/** Whether this tab may run a sync cycle. Outside a browser there is one instance, which always may. */
export interface SyncLeaderState {
  canRunSync: boolean;
  status: TabStatus | 'not_applicable';
  /** Why not, to show or to log. */
  reason: string | null;
}

export const SECONDARY_TAB_SYNC_MESSAGE =
  'Another tab of Vesk POS is handling sync. You can keep selling here — this tab shares the same local data.';

const STAFF_EMBED_MESSAGE = 'Quarvel merchant desk does not sync this browser.';

export async function getSyncLeaderState(): Promise<SyncLeaderState> {
  if (getRuntimeTarget() !== 'web-browser') return { canRunSync: true, status: 'not_applicable', reason: null };
  if (isQvStaffEmbedRequest()) return { canRunSync: false, status: 'secondary', reason: STAFF_EMBED_MESSAGE };
  try {
    const known = getSingleInstanceManager().getStatus();
    const status = known === 'checking' ? await initializeSingleInstance() : known;
    const canRunSync = status === 'primary';
    return { canRunSync, status, reason: canRunSync ? null : SECONDARY_TAB_SYNC_MESSAGE };
  } catch (error) {
    console.warn('[syncLeader] Leader election failed, allowing sync', error);
    return { canRunSync: true, status: 'primary', reason: null };
  }
}

export async function canRunSyncCycle(): Promise<boolean> {
  return (await getSyncLeaderState()).canRunSync;
}

/** The status as it is; never starts an election. */
export function getSyncLeaderStatusSnapshot(): SyncLeaderState['status'] {
  return getRuntimeTarget() === 'web-browser' ? getSingleInstanceManager().getStatus() : 'not_applicable';
}
