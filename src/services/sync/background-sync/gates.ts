/*
 * Decides whether a sync cycle may run and, if not, says why. `null` means that the way is free;
 * otherwise the first closed check gives the answer and later ones aren't looked at. The question
 * about tab and device may wait for an answer, while the one about the moment is synchronous, so
 * that its answer still holds when the cycle starts. A refusal can also leave something behind in
 * the shared back-off or engine state.
 */
import { isScheduledTrigger, type SyncTrigger } from '@/lib/sync/cycle/cycle-result';
import { getSyncLeaderState } from '@/lib/sync/cycle/sync-leader';
import { getApiRateLimitWaitMs } from '@/services/api/rate-limits';
import { engineState } from '@/services/local-write/engine-state';
import { checkCircuitBreaker, inSeconds, recordRateLimitBackoff } from './circuit';
import { deviceSyncPauseReason, shouldSkipAutomaticSync } from './device-pause';

/** Why a cycle doesn't run. */
export interface ClosedGate {
  message: string;
  /**
   * Set for a device pause only; the other refusals carry just a message.
   */
  pullError?: string;
}

/** Whether this tab and this device may sync at all. */
export async function findClosedEntrance(trigger: SyncTrigger): Promise<ClosedGate | null> {
  const leader = await getSyncLeaderState();
  if (!leader.canRunSync) {
    console.log('[backgroundSync] Sync cycle skipped - this tab is not the sync leader');
    return { message: leader.reason ?? '' };
  }
  if (shouldSkipAutomaticSync(trigger)) {
    console.log('[backgroundSync] Sync cycle skipped - device access pause');
    return deviceAccessPaused(deviceSyncPauseReason());
  }
  return null;
}

export function deviceAccessPaused(reason: string | null): ClosedGate {
  const pullError = reason ?? 'device_unknown';
  return { message: `Device access paused (${pullError})`, pullError };
}

/** Whether a cycle may start in this very moment. Answers at once: between this and the start nothing may wait. */
export function findClosedGate(trigger: SyncTrigger): ClosedGate | null {
  const rateLimitMs = getApiRateLimitWaitMs('/sync/push');
  if (rateLimitMs > 0) {
    console.log(`[backgroundSync] Sync cycle skipped - API rate-limit cooldown (wait ${rateLimitMs}ms)`);
    // Only a scheduled trigger takes the wait over into the back-off; others are turned away
    // without changing it.
    if (isScheduledTrigger(trigger)) recordRateLimitBackoff(rateLimitMs);
    return { message: `API rate limited (wait ${inSeconds(rateLimitMs)}s)` };
  }
  const { isOpen, waitMs } = checkCircuitBreaker();
  // An open breaker holds back scheduled cycles alone: any other trigger goes on to the pause
  // check.
  if (isOpen && isScheduledTrigger(trigger)) {
    console.log(`[backgroundSync] Sync cycle skipped - circuit breaker OPEN (wait ${waitMs}ms)`);
    return { message: `Circuit breaker OPEN (wait ${inSeconds(waitMs)}s)` };
  }
  if (engineState.openPauses > 0) {
    console.log('[backgroundSync] Sync cycle skipped - sync is paused for critical operation');
    // `resumeSync` reads this once no pause is left and then requests a cycle, so the refused one
    // isn't lost. With two pauses open, the first resume leaves one and does nothing; the second
    // asks.
    engineState.isAskedAgain = true;
    return { message: 'Sync paused for critical database operation' };
  }
  return null;
}
