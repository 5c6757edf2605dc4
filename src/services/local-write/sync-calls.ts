import { createSingleTimer } from '@/lib/async/single-timer';
import type { SyncCycleResult, SyncTrigger, SyncTriggerOptions } from '@/lib/sync/cycle/cycle-result';
import { resultWithoutWork } from '@/lib/sync/cycle/cycle-results';
import { computeSocketWakeDelayMs, planTrailingSync } from '@/lib/sync/cycle/wake-timing';
import { engineState } from './engine-state';

/**
 * The door to the sync engine. Services of every kind ask for a sync here, and the engine in turn uses those services;
 * so this file knows none of them, and the engine hands itself over when the application starts.
 */
export type RunSyncCycle = (trigger: SyncTrigger, options: { userRequested: boolean }) => Promise<SyncCycleResult>;

let runCycle: RunSyncCycle | null = null;

export function installSyncEngine(run: RunSyncCycle | null): void {
  runCycle = run;
}

/** Runs a cycle now, or shares the one under way, and answers its result. Fails when the cycle does. */
export async function triggerForegroundSync(
  trigger: SyncTrigger = 'manual',
  { userRequested = trigger === 'manual' }: SyncTriggerOptions = {},
): Promise<SyncCycleResult> {
  console.log(`[backgroundSync] Foreground sync triggered by: ${trigger}`);
  if (!runCycle) return resultWithoutWork(trigger, { errorMessage: 'Sync has not started on this device yet' });
  try {
    const result = await runCycle(trigger, { userRequested });
    logOutcome(result);
    return result;
  } catch (error) {
    console.error(`[backgroundSync] ${trigger} sync threw error:`, error);
    throw error;
  }
}

function logOutcome({ trigger, status, processed, succeeded, errorMessage }: SyncCycleResult): void {
  const about = `[backgroundSync] ${trigger} sync`;
  if (status === 'success') {
    console.log(
      succeeded > 0 ? `${about}: ${succeeded} items synced` : `${about}: No items to push, checked for updates`,
    );
  } else if (status === 'partial') {
    console.warn(`${about}: Partial success (${succeeded}/${processed})`);
  } else if (status === 'failed') {
    // Somebody has to sign in; nothing is broken.
    const isAboutSignIn = /session expired|not authenticated|sign in again/i.test(errorMessage ?? '');
    if (isAboutSignIn) console.warn(`${about} failed (auth): ${errorMessage}`);
    else console.error(`${about} failed: ${errorMessage}`);
  }
}

const trailingRun = createSingleTimer();
let trailingRunDueAt: number | null = null;

/**
 * For frequent causes: runs a cycle unless one began within the throttle. Then one run follows later, for all who asked
 * meanwhile. Never fails: null says that the cycle did.
 */
export async function triggerThrottledSync(
  throttleMs = 300_000,
  trigger: SyncTrigger = 'manual',
): Promise<SyncCycleResult | null> {
  try {
    const sinceLastMs = Date.now() - engineState.lastStartMs;
    // A last cycle in the future comes from a clock that was set back: it must not hold anything up.
    if (sinceLastMs >= throttleMs || sinceLastMs < 0) {
      askAgainIfUnderWay();
      return await triggerForegroundSync(trigger, { userRequested: false });
    }
    planTrailingRun(throttleMs, trigger);
    console.log(`[backgroundSync] Throttled sync skipped. Last sync was ${Math.round(sinceLastMs / 1000)}s ago.`);
    return throttledResult(trigger);
  } catch (error) {
    console.warn('[backgroundSync] Throttled sync failed (check/trigger)', error);
    return null;
  }
}

function planTrailingRun(throttleMs: number, trigger: SyncTrigger): void {
  const plan = planTrailingSync({
    now: Date.now(),
    lastSyncAt: engineState.lastStartMs,
    throttleMs,
    pendingDueAt: trailingRunDueAt,
    jitterMs: computeSocketWakeDelayMs(),
  });
  if (!plan.schedule) return;
  trailingRunDueAt = plan.dueAt;
  trailingRun.arm(plan.waitMs, () => {
    trailingRunDueAt = null;
    void triggerThrottledSync(throttleMs, trigger);
  });
}

function throttledResult(trigger: SyncTrigger): SyncCycleResult {
  const cadence = {
    intervalMinutes: 0,
    reason: 'override',
    overrideIntervalMinutes: null,
    overrideReason: 'Throttled',
    overrideApplied: false,
  } as const;
  return resultWithoutWork(trigger, {
    errorMessage: 'Throttled',
    cadence,
    pullSuccess: undefined,
    pullError: undefined,
  });
}

export function cancelTrailingSync(): void {
  trailingRun.disarm();
  trailingRunDueAt = null;
}

/** Asks for a sync after a local write. Don't wait for it: the write stands whether the server can be reached or not. */
export function requestSync(): void {
  askAgainIfUnderWay();
  triggerForegroundSync().catch(() => {
    // Logged. The change waits in the outbox for the next cycle.
  });
}

/** The cycle under way may be past its push or its pull, and never see what the caller has come for. */
function askAgainIfUnderWay(): void {
  if (isSyncInProgress()) engineState.isAskedAgain = true;
}

export function isSyncInProgress(): boolean {
  return engineState.inFlight !== null;
}

/** The end of the cycle under way and of those that follow it at once; never fails. */
export async function endOfSync(): Promise<void> {
  while (engineState.inFlight) await engineState.inFlight.catch(() => {});
}
