import { currentSyncStoreId } from '../owner';
import { markAllocationParentMissing } from './allocations';

const OTHER_STORE_MESSAGE =
  'This change belongs to another store. It will sync when this device is signed in to that store.';

/** The row waits until the outlet that owns it is the one that syncs. */
export async function deferStoreSessionMismatch(
  queueId: string,
  message?: string | null,
  nowMs: number = Date.now(),
): Promise<void> {
  await markAllocationParentMissing(queueId, message || OTHER_STORE_MESSAGE, nowMs, {
    waitingOnOtherStore: true,
    refusedByStoreId: await currentSyncStoreId(),
  });
}
