import { type ApplyChange, syncService } from '@/services/sync/outbox';
import type { SyncCycleContext } from '../cycle-context';
import { applyChangeToDatabase } from '../pull/apply-changes';

/**
 * Closes parked conflicts that need no person. It comes after the pull, when this device knows best what has happened to
 * the records since.
 */
export async function settleReviews({ session, signal }: SyncCycleContext): Promise<void> {
  const { storeId } = session;
  const applyChange: ApplyChange = (db, change) =>
    applyChangeToDatabase(db, { ...change, data: { ...change.data } }, { keepsHeldChange: false });
  await syncService.resolveAutomaticReviewConflicts(storeId, applyChange, signal);
}
