import { engineState } from '@/services/local-write/engine-state';
import { isSyncInProgress, triggerThrottledSync } from '@/services/local-write/sync-calls';
import { useSyncAttentionStore } from '@/stores/sync-attention-store';
import { getTill, isMidSale } from '@/stores/till';
import { checkCircuitBreaker, getCircuitState } from './circuit';

export type * from '@/lib/sync/cycle/cycle-result';

const REST_BETWEEN_CYCLES_MS = 3000;

/** For work that sync itself left or made: a cycle runs soon, after the one under way and after a pause. */
export function requestFollowUpSync(): void {
  void triggerThrottledSync(REST_BETWEEN_CYCLES_MS, 'background');
}

let endWatchOfSale: (() => void) | null = null;

/** Something too heavy for the middle of a sale was put off: a sync does it as soon as the cashier has a free hand. */
export function scheduleSyncResumeAfterSale(): void {
  endWatchOfSale ??=
    getTill()?.subscribe(() => {
      if (isMidSale()) return;
      endWatchOfSale?.();
      endWatchOfSale = null;
      void triggerThrottledSync(5000, 'background');
    }) ?? null;
}

/** Keeps new cycles from starting until as many calls of `resumeSync`; call that in a `finally`. */
export function pauseSync(): void {
  engineState.openPauses += 1;
}

export function resumeSync(): void {
  engineState.openPauses = Math.max(0, engineState.openPauses - 1);
  if (engineState.isAskedAgain && !isSyncPaused()) requestFollowUpSync();
}

export function isSyncPaused(): boolean {
  return engineState.openPauses > 0;
}

/** When sync last succeeded in this run, in milliseconds; 0 when it hasn't. Says how fresh this device's data is. */
export function getLastSyncTime(): number {
  return useSyncAttentionStore.getState().lastSyncAt ?? 0;
}

/** For work that needs the database to itself: pause first, then wait here for the cycle that still runs. */
export async function waitForActiveSync(timeoutMs = 20_000): Promise<void> {
  const running = engineState.inFlight;
  if (!running) return;
  let timer: ReturnType<typeof setTimeout> | undefined;
  const limit = new Promise<never>((_settle, fail) => {
    const error = new Error('A sync is still finishing. Try restoring again in a moment.');
    timer = setTimeout(() => fail(error), timeoutMs);
  });
  try {
    await Promise.race([running.catch(() => null), limit]);
  } finally {
    clearTimeout(timer);
  }
}

export interface SyncRuntimeSnapshot {
  syncInProgress: boolean;
  syncPaused: boolean;
  lastSyncExecutionTimeMs: number;
  circuit: { failures: number; backoffLevel: number; backoffUntil: number | null; isOpen: boolean; waitMs: number };
}

export function getSyncRuntimeSnapshot(): SyncRuntimeSnapshot {
  const { isOpen, waitMs } = checkCircuitBreaker();
  const { failures, backoffLevel, backoffUntil } = getCircuitState();
  return {
    syncInProgress: isSyncInProgress(),
    syncPaused: isSyncPaused(),
    lastSyncExecutionTimeMs: engineState.lastStartMs,
    circuit: { failures, backoffLevel, backoffUntil: backoffUntil || null, isOpen, waitMs },
  };
}
