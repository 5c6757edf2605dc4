import { getOplogCursor } from '@/db/marks/oplog-cursor';
import {
  createBootstrapRequiredState,
  getSyncRecoveryState,
  setSyncRecoveryState,
} from '@/db/marks/sync-recovery-state';
import { readLostTimes, syncService } from '@/services/sync/outbox';

/** Nothing was sent: older changes are in the outbox again, and go first. */
export class LostWorkReturned extends Error {
  override name = 'LostWorkReturned';

  constructor() {
    super('The server lost earlier changes. They are sent again first.');
  }
}

/**
 * The server came back from a copy. A return would be refused for good while the hand-over before it is missing there, so
 * what this device had sent since goes out ahead of anything newer, and the outlet is downloaded after that. False when
 * nothing of this device's was lost.
 */
export async function requeueLostWork(storeId: string, lost: unknown): Promise<boolean> {
  const blockedCursor = await getOplogCursor(storeId);
  if ((await syncService.returnLostChanges(storeId, readLostTimes(lost))) === 0) return false;
  const previous = await getSyncRecoveryState(storeId);
  await setSyncRecoveryState(storeId, createBootstrapRequiredState({ code: 'CHANGES_LOST', blockedCursor, previous }));
  return true;
}
