import { currentSyncStoreId } from '@/services/sync/outbox';
import { localDataEvents } from '@/stores/local-data-events';
import { fetchMembersFromServer } from './team';

const NEXT_TRY_MS = 60_000;

/**
 * A pull says whose passcode has changed, and the team's list brings it. Until then the old one, which somebody may have
 * seen, goes on opening this device. The returned function ends that.
 */
export function followPasscodes(): () => void {
  let nextTry: ReturnType<typeof setTimeout> | undefined;

  async function readTeam(): Promise<void> {
    clearTimeout(nextTry);
    try {
      const storeId = await currentSyncStoreId();
      if (storeId) await fetchMembersFromServer(storeId);
    } catch (error) {
      console.warn('[StaffService] The team’s passcodes could not be read, and are asked for again', error);
      nextTry = setTimeout(readTeam, NEXT_TRY_MS);
    }
  }

  const stop = localDataEvents.subscribe(({ reason, tables, isFromOtherTab }) => {
    if (reason === 'pull:applied' && tables.includes('users') && !isFromOtherTab) void readTeam();
  });
  return () => {
    stop();
    clearTimeout(nextTry);
  };
}
