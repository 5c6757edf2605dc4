/*
 * Runs foreground sync cycles until one leaves nothing of the outlet waiting, and remembers when
 * that last happened. Outlet, network and the right to sync in this tab are checked first; a run
 * that fails one of these makes no attempt. Errors of attempts are held back until the loop ends
 * and then become a status and a reason, from which the warning for the person is chosen. Trouble
 * with the stored time is logged and doesn't change the outcome.
 */
import { withLocalDb } from '@/db';
import { readAppState, writeAppState } from '@/db/app-state';
import { withDbTransaction } from '@/db/db-queue';
import { errorText } from '@/db/sql-helpers';
import { delay, nowIso } from '@/lib/dates/time';
import { isOnline } from '@/lib/network';
import { canRunSyncCycle } from '@/lib/sync/cycle/sync-leader';
import { getTransientCriticalConvergenceWarning } from '@/lib/sync/drift/convergence-warning';
import { triggerForegroundSync } from '@/services/local-write/sync-calls';
import { syncService } from '@/services/sync/outbox';

const BUDGET_MS = 8000;
const LEAST_BUDGET_MS = 1000;
const MAX_ATTEMPTS = 2;
const PAUSE_MS = 750;

const LOCAL_DATA_UNUSABLE_WARNING =
  'Saved store data on this device failed to update. Reload the page, then try again. ' +
  'If it keeps failing, clear site data for this app and re-download the store.';

/** Whether device and server have exchanged what selling depends on. */
export interface CriticalConvergenceResult {
  status: 'skipped' | 'offline' | 'converged' | 'error' | 'timed_out';
  reason?:
    | 'missing_store_id'
    | 'other_tab_syncs'
    | 'offline'
    | 'local_schema_unavailable'
    | 'sync_failed'
    | 'deadline_or_attempts_exhausted';
  /**
   * Counts started attempts, also those that threw; 0 when a check ended the run beforehand.
   */
  attempts: number;
  /**
   * The time of this run when it converged, else the stored one. Null when there is none, or when
   * it can't be read.
   */
  lastCriticalConvergenceAt: string | null;
}

/**
 * Syncs until nothing of the outlet waits and the pull succeeded, or until time or attempts are used up. An attempt that
 * has started runs to its end.
 */
export async function ensureCriticalConvergence(
  storeId: string | null | undefined,
  { timeoutMs = BUDGET_MS, maxAttempts = MAX_ATTEMPTS }: { timeoutMs?: number; maxAttempts?: number } = {},
): Promise<CriticalConvergenceResult> {
  if (!storeId) {
    return { status: 'skipped', reason: 'missing_store_id', attempts: 0, lastCriticalConvergenceAt: null };
  }
  const end = async (outcome: Pick<CriticalConvergenceResult, 'status' | 'reason'>, attempts: number) => ({
    ...outcome,
    attempts,
    lastCriticalConvergenceAt: await getLastCriticalConvergenceAt(storeId),
  });
  if (!(await isOnline())) return end({ status: 'offline', reason: 'offline' }, 0);
  // No cycle runs here, and so none would take a warning back.
  if (!(await canRunSyncCycle())) return end({ status: 'skipped', reason: 'other_tab_syncs' }, 0);

  // Both limits have a floor: with a `timeoutMs` of 0 the run gets 1000 ms, and with a
  // `maxAttempts` of 0 it gets one attempt.
  const deadline = Date.now() + Math.max(LEAST_BUDGET_MS, timeoutMs);
  const allowed = Math.max(1, maxAttempts);
  let attempts = 0;
  let hasFinishedAttempt = false;
  let lastError: unknown = null;
  // Asked before the pause and again after it, because the pause can cross the deadline. With 8000
  // ms, an attempt that ends at 7500 is followed by a pause until 8250, and then no other starts.
  const mayTryAgain = () => attempts < allowed && Date.now() < deadline;
  do {
    attempts += 1;
    try {
      if (await syncOnce(storeId)) {
        const convergedAt = nowIso();
        await setLastCriticalConvergenceAt(storeId, convergedAt);
        return { status: 'converged', attempts, lastCriticalConvergenceAt: convergedAt };
      }
      // The cycle came back without throwing, but something still waits or the pull failed.
      hasFinishedAttempt = true;
    } catch (error) {
      // A thrown `undefined` or `null` would otherwise look like no error at all in `outcomeOf`.
      lastError = error ?? new Error('Unknown error');
      console.warn('[StoreService] Critical convergence attempt failed:', storeId, attempts, error);
    }
    if (mayTryAgain()) await delay(PAUSE_MS);
  } while (mayTryAgain());
  return end(outcomeOf(lastError, hasFinishedAttempt), attempts);
}

async function syncOnce(storeId: string): Promise<boolean> {
  const cycle = await triggerForegroundSync('manual');
  // Counted after the cycle, so that the rows it has just sent no longer weigh.
  const { pending, processing } = await syncService.getSummaryForStore(storeId);
  // A cycle that doesn't mention its pull passes; `pullSuccess` has to be `false` to count against
  // it.
  return pending === 0 && processing === 0 && cycle.pullSuccess !== false && cycle.status !== 'failed';
}

function outcomeOf(
  lastError: unknown,
  hasFinishedAttempt: boolean,
): Pick<CriticalConvergenceResult, 'status' | 'reason'> {
  // Goes first, so unusable local data is named even when another attempt finished. For other
  // errors a finished attempt wins: one that throws and one that leaves rows waiting give
  // `timed_out`.
  if (isLocalSchemaInitError(lastError)) return { status: 'error', reason: 'local_schema_unavailable' };
  if (lastError && !hasFinishedAttempt) return { status: 'error', reason: 'sync_failed' };
  return { status: 'timed_out', reason: 'deadline_or_attempts_exhausted' };
}

function isLocalSchemaInitError(error: unknown): boolean {
  // Looks anywhere in the text and ignores case, so `x: No such table: sales` matches despite its
  // prefix.
  return /no such column|no such table|initialization failed/i.test(errorText(error));
}

/** What to tell the person who signed in or opened the outlet; null when there is nothing to say. */
export function getCriticalConvergenceWarning(
  result: CriticalConvergenceResult | null | undefined,
  context = 'session-restore',
): string | null {
  if (!result || ['converged', 'offline', 'skipped'].includes(result.status)) return null;
  if (result.reason === 'local_schema_unavailable') return LOCAL_DATA_UNUSABLE_WARNING;
  return getTransientCriticalConvergenceWarning(context);
}

export const getCriticalConvergenceKey = (storeId: string) => `sync:last_critical_convergence_at:${storeId}`;

export async function getLastCriticalConvergenceAt(storeId: string): Promise<string | null> {
  try {
    return await withLocalDb((db) => readAppState(db, getCriticalConvergenceKey(storeId)));
  } catch (error) {
    console.warn('[StoreService] Failed to read critical convergence checkpoint:', error);
    // A failed read looks the same to callers as an outlet that has never converged.
    return null;
  }
}

export async function setLastCriticalConvergenceAt(storeId: string, time = nowIso()): Promise<void> {
  try {
    await withDbTransaction((db) => writeAppState(db, getCriticalConvergenceKey(storeId), time), 'convergence:time');
  } catch (error) {
    console.warn('[StoreService] Failed to persist critical convergence checkpoint:', error);
  }
}
