import { deviceDenialReason, isTerminalDeviceSyncDenial } from '@/lib/access/device-access';
import { API_ERROR_REASON, ApiError } from '@/lib/api/api-error';
import { throwIfAborted } from '@/lib/async/abort';
import { nowIso } from '@/lib/dates/time';
import { isOnline } from '@/lib/network';
import { needsPullBeforePush, unsentQueueDepth } from '@/lib/sync/cycle/cycle-plan';
import type { SyncCycleResult } from '@/lib/sync/cycle/cycle-result';
import { resultWithoutWork } from '@/lib/sync/cycle/cycle-results';
import { beginUnsettledCycle, endUnsettledCycle } from '@/lib/sync/cycle/cycle-watchdog';
import { authService } from '@/services/access/auth';
import { syncService } from '@/services/sync/outbox';
import { getPendingPullUserMessage } from '@/stores/sync-attention-store';
import { applyDeviceAccessPause } from './accounting';
import { determineCadence } from './cadence';
import { CYCLE_ABORTED_MESSAGE, type SyncCycleContext } from './cycle-context';
import { type CycleVerdict, summarizeCycle } from './cycle-summary';
import { refreshDatasetLabel } from './dataset-label';
import { runFollowUps } from './follow-ups';
import { pullOperations } from './pull';
import { readOutletPullFreshnessAt } from './pull/times';
import type { PullResult } from './pull/types';
import { pushOutbox } from './push';
import type { PushReport } from './push/types';
import { findContractObstacle } from './sync-contract';
import {
  findNextWaitingOutlet,
  followOpenOutlet,
  readActiveAuthSessionContext,
  SESSION_EXPIRED_MESSAGE,
  updateAuthModeAfterSessionCheck,
} from './sync-session';
import { tidyOutbox } from './upkeep/outbox-upkeep';
import { reclaimStuckProcessingSafely } from './upkeep/reclaim';

export type CycleRequest = Pick<SyncCycleContext, 'trigger' | 'userRequested'>;

export interface FinishedCycle {
  result: SyncCycleResult;
  /** Nothing was sent, taken in or refused. */
  isIdle: boolean;
  /** More waits to be sent, here or for another outlet, or taken in, than one cycle had time for. */
  isUnfinished: boolean;
  /** What was thrown, where the cycle broke off by that. */
  failure?: unknown;
}

/** One pass of the sync engine: sends what waits on this device, then takes in what is new at the server. */
export async function runCycle(request: CycleRequest, signal: AbortSignal): Promise<FinishedCycle> {
  const startedAt = Date.now();
  const token = beginUnsettledCycle();
  try {
    const atStart = { ...request, signal, token, session: await readActiveAuthSessionContext() };
    const noSession = await findSessionObstacle(atStart);
    if (noSession) return await endEarly(atStart, noSession);
    const ctx = { ...atStart, session: await followOpenOutlet() };
    throwIfAborted(signal);
    const obstacle = await findContractObstacle(ctx);
    if (obstacle) return await endEarly(ctx, obstacle);

    const queueDepthBefore = await prepareOutbox(ctx);
    await pullAheadAfterLongAbsence(ctx);
    const push = await pushOutbox(ctx);
    throwIfBookedApart(push.failure);
    const pull = isServerAnswering(push) ? await pullAfterPush(ctx) : NO_PULL;
    return await finishCycle(ctx, { push, pull, queueDepthBefore, startedAt });
  } finally {
    // Only now: until here the rows that this cycle took are its own, even if the watchdog has given it up.
    endUnsettledCycle(token);
  }
}

type Obstacle = Pick<CycleVerdict, 'status' | 'errorMessage'>;

/** A server out of reach is no failure of sync; a session that it no longer accepts is. */
async function findSessionObstacle({ userRequested, session, signal }: SyncCycleContext): Promise<Obstacle | null> {
  if (!(await isOnline({ forceProbe: userRequested }))) {
    return { status: 'skipped', errorMessage: getPendingPullUserMessage('offline') };
  }
  throwIfAborted(signal);
  if (!session.userId) return { status: 'skipped', errorMessage: 'Sign in to sync.' };

  const check = await authService.ensureActiveServerSession();
  throwIfAborted(signal);
  updateAuthModeAfterSessionCheck(check, true);
  if (check === 'missing') return { status: 'failed', errorMessage: SESSION_EXPIRED_MESSAGE };
  if (check === 'unavailable') {
    return { status: 'failed', errorMessage: 'The server could not renew the session. Sync tries again by itself.' };
  }
  return null;
}

/** Gives back what an interrupted cycle left behind, and tells how much waits to be sent. */
async function prepareOutbox(ctx: SyncCycleContext): Promise<number> {
  await reclaimStuckProcessingSafely('Reclaimed after interrupted sync', ctx);
  throwIfAborted(ctx.signal);
  await tidyOutbox(ctx);
  const queueDepth = unsentQueueDepth(await syncService.getSummary({ syncOutletOnly: true }));
  await refreshDatasetLabel(queueDepth, ctx.signal);
  throwIfAborted(ctx.signal);
  return queueDepth;
}

/** After days away the device learns first what became of the records that its own changes are about. */
async function pullAheadAfterLongAbsence(ctx: SyncCycleContext): Promise<void> {
  if (needsPullBeforePush(await readOutletPullFreshnessAt())) await pullAfterPush(ctx);
  throwIfAborted(ctx.signal);
}

export function isRateLimitError(error: unknown): error is ApiError {
  return error instanceof ApiError && (error.statusCode === 429 || error.reason === API_ERROR_REASON.RATE_LIMITED);
}

/** These say nothing about the way to the server, and are counted apart. */
function throwIfBookedApart(failure: Error | null): void {
  if (isRateLimitError(failure) || isTerminalDeviceSyncDenial(failure)) throw failure;
}

const NO_PULL: PullResult = { processed: 0, ok: false, skipped: true };

/** A server that refuses an upload may still have news for this till. One that can't be reached has none. */
function isServerAnswering({ failure }: PushReport): boolean {
  return !failure || (failure instanceof ApiError && failure.statusCode !== undefined && failure.statusCode !== 401);
}

async function pullAfterPush(ctx: SyncCycleContext): Promise<PullResult> {
  const pull = await pullOperations(ctx).catch((error: unknown): PullResult => {
    console.warn('[backgroundSync] Pull failed during cycle', error);
    const message = error instanceof Error ? error.message : String(error);
    return { processed: 0, ok: false, error: message, failure: error, terminalDeviceDenial: deviceDenialReason(error) };
  });
  if (ctx.signal.aborted) return { processed: 0, ok: false, error: CYCLE_ABORTED_MESSAGE };
  if (pull.terminalDeviceDenial) await applyDeviceAccessPause(pull.terminalDeviceDenial);
  return pull;
}

async function endEarly(ctx: SyncCycleContext, obstacle: Obstacle): Promise<FinishedCycle> {
  const { cadence } = await determineCadence();
  const result = resultWithoutWork(ctx.trigger, { ...obstacle, cadence, pullRan: false });
  await runFollowUps(result, ctx);
  return { result, isIdle: obstacle.status === 'skipped', isUnfinished: false };
}

interface CycleWork {
  push: PushReport;
  pull: PullResult;
  queueDepthBefore: number;
  startedAt: number;
}

async function finishCycle(ctx: SyncCycleContext, work: CycleWork): Promise<FinishedCycle> {
  const { push, pull, queueDepthBefore, startedAt } = work;
  const { processed, succeeded, failed, serverTimestamp, membershipCutoffAt } = push;
  const result: SyncCycleResult = {
    trigger: ctx.trigger,
    didSync: true,
    processed,
    succeeded,
    failed,
    queueDepthBefore,
    queueDepthAfter: unsentQueueDepth(await syncService.publishQueueSummaryToEvents()),
    durationMs: Date.now() - startedAt,
    timestamp: nowIso(),
    cadence: (await determineCadence()).cadence,
    ...summarizeCycle(push, pull),
    serverTimestamp,
    membershipCutoffAt,
  };
  await runFollowUps(result, ctx);
  const isIdle = processed === 0 && pull.processed === 0 && result.status !== 'failed';
  const isNextWaiting = succeeded > 0 && (await findNextWaitingOutlet(ctx.session)) !== null;
  const isUnfinished = push.isTimeUp || pull.hasMore === true || isNextWaiting;
  return { result, isIdle, isUnfinished, failure: push.failure ?? pull.failure };
}
