import { hasUnsettledCycleOtherThan } from '@/lib/sync/cycle/cycle-watchdog';
import { syncService } from '@/services/sync/outbox';
import type { CycleGuard } from '../cycle-context';

/**
 * Gives back every row that is marked as being sent, so that it is sent again.
 *
 * A cycle that was given up may still be sending such rows. Taking them from under it would let a later answer mark a
 * row that somebody has changed since; so they stay until that cycle has ended.
 */
export async function reclaimStuckProcessingSafely(
  reason: string,
  { signal, token }: CycleGuard = {},
): Promise<number> {
  if (signal?.aborted) return 0;
  if (hasUnsettledCycleOtherThan(token)) {
    // One that is ending in this very moment gets the turns it needs for that.
    await Promise.resolve();
    await Promise.resolve();
    if (signal?.aborted) return 0;
  }
  if (!hasUnsettledCycleOtherThan(token)) return syncService.reclaimStuckProcessing(reason, { leaseMs: 0 });
  console.warn(
    '[backgroundSync] Deferring reclaimStuckProcessing({ leaseMs: 0 }) while previous cycle remains unsettled',
    reason,
  );
  return 0;
}
