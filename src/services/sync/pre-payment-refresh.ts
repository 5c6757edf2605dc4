import { calendarYmd } from '@/lib/dates/calendar-date';
import { clockTime } from '@/lib/dates/clock-time';
import { isOnline } from '@/lib/network';
import type { SyncCycleResult } from '@/lib/sync/cycle/cycle-result';
import { isSyncInProgress, triggerThrottledSync } from '@/services/local-write';
import { getLastSyncTime, waitForActiveSync } from './background-sync';

export const PRE_PAYMENT_REFRESH_TIMEOUT_MS = 2500;
export const PRE_PAYMENT_SYNC_THROTTLE_MS = 15_000;
export const PRE_PAYMENT_ACTIVE_SYNC_MAX_WAIT_MS = 60_000;
export const BALANCE_UPDATED_NOTE = 'Balance updated';

export type PrePaymentRefreshResult =
  | { fresh: true }
  | { fresh: false; reason: 'offline' | 'stale'; lastSyncAtMs: number | null }
  | { fresh: false; reason: 'timeout'; lastSyncAtMs: number | null; lateSync: Promise<boolean> };

export interface RefreshOptions {
  isOnline(): Promise<boolean>;
  sync(): Promise<Pick<SyncCycleResult, 'status' | 'pullSuccess' | 'pullRan' | 'errorMessage'> | null>;
  isSyncInProgress(): boolean;
  waitForActiveSync(maxWaitMs: number): Promise<void>;
  lastSyncAtMs(): number;
  now(): number;
  timeoutMs: number;
  freshWindowMs: number;
}

const DEFAULTS: RefreshOptions = {
  isOnline: () => isOnline(),
  sync: () => triggerThrottledSync(PRE_PAYMENT_SYNC_THROTTLE_MS, 'manual'),
  isSyncInProgress,
  waitForActiveSync,
  lastSyncAtMs: getLastSyncTime,
  now: () => Date.now(),
  timeoutMs: PRE_PAYMENT_REFRESH_TIMEOUT_MS,
  freshWindowMs: PRE_PAYMENT_SYNC_THROTTLE_MS,
};

/** The customer may have paid at another till. Pulls for as long as a queue can wait, and never fails. */
export async function refreshCustomerDebtsBeforePayment(
  given: Partial<RefreshOptions> = {},
): Promise<PrePaymentRefreshResult> {
  const options = { ...DEFAULTS, ...given };
  let timer: ReturnType<typeof setTimeout> | undefined;
  const limit = new Promise<'timeout'>((resolve) => {
    timer = setTimeout(() => resolve('timeout'), options.timeoutMs);
  });
  const work = pullLedger(options).catch(() => 'stale' as const);
  const outcome = await Promise.race([work, limit]);
  clearTimeout(timer);

  if (outcome === 'fresh') return { fresh: true };
  const lastSyncAtMs = knownLastSync(options);
  if (outcome !== 'timeout') return { fresh: false, reason: outcome, lastSyncAtMs };
  return { fresh: false, reason: outcome, lastSyncAtMs, lateSync: work.then((late) => late === 'fresh') };
}

async function pullLedger(options: RefreshOptions): Promise<'fresh' | 'stale' | 'offline'> {
  if (!(await options.isOnline().catch(() => false))) return 'offline';
  const result = await options.sync();
  if (result?.pullSuccess && result.pullRan !== false) return 'fresh';
  if (result?.status !== 'skipped' || result.errorMessage !== 'Throttled') return 'stale';
  if (askOr(options.isSyncInProgress, false)) await options.waitForActiveSync(PRE_PAYMENT_ACTIVE_SYNC_MAX_WAIT_MS);
  const lastSync = knownLastSync(options);
  return lastSync !== null && options.now() - lastSync <= options.freshWindowMs ? 'fresh' : 'stale';
}

function askOr<T>(question: () => T, otherwise: T): T {
  try {
    return question();
  } catch {
    return otherwise;
  }
}

function knownLastSync(options: RefreshOptions): number | null {
  const at = askOr(options.lastSyncAtMs, 0);
  return Number.isFinite(at) && at > 0 ? at : null;
}

let shared: { customerId: string; atMs: number; promise: Promise<PrePaymentRefreshResult> } | null = null;

/** Screens that open for one customer within moments share one refresh. */
export function sharedCheckoutPrePaymentRefresh(customerId: string): Promise<PrePaymentRefreshResult> {
  const age = Date.now() - (shared?.atMs ?? 0);
  if (shared?.customerId === customerId && age >= 0 && age < PRE_PAYMENT_SYNC_THROTTLE_MS) return shared.promise;

  const entry = { customerId, atMs: Date.now(), promise: refreshCustomerDebtsBeforePayment() };
  shared = entry;
  const drop = () => {
    if (shared === entry) shared = null;
  };
  entry.promise.then((result) => {
    if (result.fresh) return;
    if (result.reason === 'offline') drop();
    if (result.reason === 'timeout') void result.lateSync.then(drop);
  }, drop);
  return entry.promise;
}

export function staleBalanceNote(result: PrePaymentRefreshResult, now = new Date()): string | null {
  if (result.fresh) return null;
  if (result.lastSyncAtMs === null) return 'Balance from this phone (not synced yet)';
  const at = new Date(result.lastSyncAtMs);
  const day = calendarYmd(at) === calendarYmd(now) ? '' : `${calendarYmd(at)} `;
  return `Balance as of last sync ${day}${clockTime(at)}`;
}

interface RefreshedRead<T> {
  refresh?: () => Promise<PrePaymentRefreshResult>;
  read(): Promise<T>;
  apply(data: T, phase: 'first' | 'late'): void;
  setNote(note: string | null): void;
  isCancelled(): boolean;
  /** Figures must not change under somebody who is confirming them. */
  isBusy?: () => boolean;
}

/** Refreshes, reads, and reads once more when a slow refresh ends well. */
export async function refreshThenRead<T>(steps: RefreshedRead<T>): Promise<void> {
  const { refresh = refreshCustomerDebtsBeforePayment, read, apply, setNote, isCancelled } = steps;
  const result = await refresh().catch(() => null);
  if (isCancelled()) return;
  if (result) setNote(staleBalanceNote(result));
  const data = await read();
  if (isCancelled()) return;
  apply(data, 'first');
  if (result && !result.fresh && result.reason === 'timeout') {
    readLate(result.lateSync, steps).catch(() => {
      // The first reading stands, with its note.
    });
  }
}

async function readLate<T>(lateSync: Promise<boolean>, steps: RefreshedRead<T>): Promise<void> {
  const isWelcome = () => !steps.isCancelled() && !steps.isBusy?.();
  if (!(await lateSync) || !isWelcome()) return;
  const data = await steps.read();
  if (!isWelcome()) return;
  steps.apply(data, 'late');
  steps.setNote(BALANCE_UPDATED_NOTE);
}
