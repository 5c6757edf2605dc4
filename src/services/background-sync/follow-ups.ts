import { clearResolvedSyncWarnings, recordCatchUpFreshness } from './accounting';
import type { SyncCycleContext } from './cycle-context';
import type { SyncCycleResult } from './types';

type FollowUp = (result: SyncCycleResult, ctx: SyncCycleContext) => unknown;

/** What a finished cycle leads to, in this order. Somebody may wait for its result, so nothing here waits for the net. */
const FOLLOW_UPS: readonly FollowUp[] = [clearResolvedSyncWarnings, recordCatchUpFreshness];

/** Each stands alone: what fails here is logged, and the cycle's result holds. */
export async function runFollowUps(result: SyncCycleResult, ctx: SyncCycleContext): Promise<void> {
  for (const followUp of FOLLOW_UPS) {
    if (ctx.signal.aborted) return;
    try {
      await followUp(result, ctx);
    } catch (error) {
      console.warn('[backgroundSync] A step after the cycle failed', error);
    }
  }
}
