import { deviceDenialReason } from '@/lib/access/device-access';
import { reportFailure, reportUnforeseen } from '@/lib/diagnostics/report-failure';
import { countsAsRecentSync, shouldFollowUpUserPull } from '@/lib/sync/cycle/cycle-plan';
import { isScheduledTrigger, type SyncCycleResult, type SyncTrigger } from '@/lib/sync/cycle/cycle-result';
import { resultWithoutWork } from '@/lib/sync/cycle/cycle-results';
import { CycleWatchdogError, withCycleWatchdog } from '@/lib/sync/cycle/cycle-watchdog';
import { getApiRateLimitWaitMs } from '@/services/api/rate-limits';
import { CYCLE_WATCHDOG_MS, engineState } from '@/services/local-write/engine-state';
import { notificationHistoryService } from '@/services/messages/notification-history';
import { scheduleCustomerProfileHydrate } from '@/services/sync/sync-apply/customer-profile-hydrate';
import { useSyncAttentionStore } from '@/stores/sync-attention-store';
import { syncEvents } from '@/stores/sync-events';
import { applyDeviceAccessPause } from './accounting';
import { determineCadence } from './cadence';
import { recordRateLimitBackoff, recordSyncFailure, recordSyncSuccess } from './circuit';
import { type CycleRequest, type FinishedCycle, isRateLimitError, runCycle } from './cycle';
import { clearDeviceSyncPause } from './device-pause';
import { type ClosedGate, deviceAccessPaused, findClosedEntrance, findClosedGate } from './gates';
import { requestFollowUpSync } from './index';
import { cancelRetry, planRetry } from './retry';

/** Cycles that ran by themselves and found nothing tell so only this often. */
const QUIET_SUCCESS_EVENT_INTERVAL_MS = 10 * 60_000;

/** Runs a cycle, or shares the one under way: at most one runs at a time, and all who ask during it get its result. */
export async function runSyncCycle(
  trigger: SyncTrigger,
  { userRequested = false }: { userRequested?: boolean } = {},
): Promise<SyncCycleResult> {
  const entrance = await findClosedEntrance(trigger);
  if (entrance) return skippedCycle(trigger, entrance);
  // A person asks, or the device wakes up: the server that refused this device is asked once more.
  if (!isScheduledTrigger(trigger)) clearDeviceSyncPause();

  const running = engineState.inFlight;
  if (running) {
    console.log('[backgroundSync] Sync already in progress, waiting for existing sync to complete');
    const result = await running.catch(() => null);
    if (result && !needsOwnCycle(result, userRequested)) return result;
    if (engineState.inFlight) return engineState.inFlight;
  }

  // INVARIANT: from here to the start nothing waits. Two callers that both saw an idle engine would otherwise start two
  // cycles, and each would send the rows that the other has taken.
  const gate = findClosedGate(trigger);
  return gate ? skippedCycle(trigger, gate) : startCycle({ trigger, userRequested });
}

function needsOwnCycle(result: SyncCycleResult, userRequested: boolean): boolean {
  const { status, pullRan } = result;
  const needsPull = shouldFollowUpUserPull({ userRequested, inflightStatus: status, inflightPullRan: pullRan });
  if (needsPull) console.log('[backgroundSync] In-flight cycle skipped the pull; running the requested pull');
  return needsPull;
}

async function skippedCycle(trigger: SyncTrigger, { message, pullError }: ClosedGate): Promise<SyncCycleResult> {
  const { cadence } = await determineCadence();
  return resultWithoutWork(trigger, { errorMessage: message, pullError: pullError ?? null, cadence });
}

function startCycle(request: CycleRequest): Promise<SyncCycleResult> {
  engineState.lastStartMs = Date.now();
  engineState.isAskedAgain = false;
  cancelRetry();
  // The work begins a turn later, so that whoever hears of it finds the engine busy.
  const cycle = Promise.resolve().then(() => runAnnounced(request));
  engineState.inFlight = cycle;
  return cycle;
}

async function runAnnounced(request: CycleRequest): Promise<SyncCycleResult> {
  // What runs by itself doesn't flash on the screen, unless it had something to do.
  const isQuiet = !request.userRequested && isScheduledTrigger(request.trigger);
  let finished: FinishedCycle | null = null;
  try {
    if (!isQuiet) announceSyncing(true);
    finished = await runWatched(request);
    bookResult(finished, isQuiet);
    return finished.result;
  } catch (error) {
    return await bookError(request, error);
  } finally {
    engineState.inFlight = null;
    if (!isQuiet || !finished?.isIdle) announceSyncing(false);
    if (finished) startWhatFollows(finished);
  }
}

function announceSyncing(isSyncing: boolean): void {
  console.log(`[backgroundSync] Emitting sync ${isSyncing ? 'start' : 'end'} event`);
  syncEvents.emit(isSyncing);
  useSyncAttentionStore.getState().setSyncing(isSyncing);
}

async function runWatched(request: CycleRequest): Promise<FinishedCycle> {
  const controller = new AbortController();
  const finished = await withCycleWatchdog(runCycle(request, controller.signal), CYCLE_WATCHDOG_MS, controller);
  if (!countsAsRecentSync(finished.result)) engineState.lastStartMs = 0;
  return finished;
}

function startWhatFollows({ result, isUnfinished }: FinishedCycle): void {
  const wentThrough = result.status === 'success' || result.status === 'partial';
  if (wentThrough && !result.membershipCutoffAt) scheduleCustomerProfileHydrate();
  // After a failure the breaker says when.
  if (isUnfinished || (engineState.isAskedAgain && result.status !== 'failed')) requestFollowUpSync();
}

let lastSuccessEventMs = 0;

function bookResult({ result, isIdle, failure }: FinishedCycle, isQuiet: boolean): void {
  const { status, errorMessage, serverTimestamp, failed } = result;
  if (status === 'failed' || status === 'partial') {
    reportFailure(errorMessage ?? status, 'Sync');
    // The words don't say where in the program it was.
    reportUnforeseen(failure, 'Sync');
  }
  if (status === 'success') {
    clearDeviceSyncPause();
    recordSyncSuccess();
    const now = Date.now();
    if (isQuiet && isIdle && now - lastSuccessEventMs < QUIET_SUCCESS_EVENT_INTERVAL_MS) return;
    lastSuccessEventMs = now;
    syncEvents.recordSyncSuccess(serverTimestamp);
  } else if (status === 'partial') {
    syncEvents.recordSyncFailure(errorMessage ?? 'Partial sync');
  } else if (status === 'failed') {
    const rateLimitMs = getApiRateLimitWaitMs('/sync/push');
    if (rateLimitMs > 0 || /rate limit|429/.test(errorMessage ?? '')) recordRateLimitBackoff(rateLimitMs);
    else recordSyncFailure();
    syncEvents.recordSyncFailure(errorMessage ?? 'Sync failed');
  }
  // Refused changes have only so many tries: the regular rhythm spreads them.
  if ((status === 'failed' || status === 'partial') && failed === 0) planRetry();
}

/** Only a cycle that hung or was refused for this device ends with a result; any other error is the caller's to hear. */
async function bookError({ trigger }: CycleRequest, error: unknown): Promise<SyncCycleResult> {
  const denial = deviceDenialReason(error);
  if (denial) {
    await applyDeviceAccessPause(denial);
    const { message, pullError } = deviceAccessPaused(denial);
    return resultWithoutWork(trigger, { errorMessage: message, pullError });
  }

  reportFailure(error, 'Sync', { trigger });
  const message = (error instanceof Error && error.message) || 'Unknown sync error';
  if (isRateLimitError(error)) recordRateLimitBackoff(error.retryAfterMs);
  else recordSyncFailure();
  planRetry();
  syncEvents.recordSyncFailure(message);
  if (!(error instanceof CycleWatchdogError)) throw error;

  const { timeoutMs } = error;
  console.error('[backgroundSync] Cycle watchdog fired — releasing sync lock', { trigger });
  notificationHistoryService.addDebugEvent({ title: 'sync:watchdog', body: message, data: { trigger, timeoutMs } });
  return resultWithoutWork(trigger, { status: 'failed', durationMs: timeoutMs, errorMessage: message });
}
