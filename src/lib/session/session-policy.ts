import { isLiveWebHost } from '@/lib/diagnostics/dev-host';
import { isDevEnvironment } from '@/lib/diagnostics/version-label';

// When a session ends or is locked without its user signing out, and when a till that lost touch with the server may
// no longer write.

const HOUR_MS = 60 * 60 * 1000;
const MINUTE_MS = 60 * 1000;

export const DEFAULT_POS_IDLE_LOGOUT_HOURS = 6;
export const STAGING_POS_IDLE_LOGOUT_HOURS = 168;
export const DEFAULT_POS_PWA_RELOAD_PASSCODE_LOCK = true;

/** Testers keep a session for days. A page from a live host never does, whatever server it talks to. */
export function isRelaxedSessionEnvironment(): boolean {
  return isDevEnvironment() && !isLiveWebHost();
}

export function getPosIdleLogoutHours(): number {
  return isRelaxedSessionEnvironment() ? STAGING_POS_IDLE_LOGOUT_HOURS : DEFAULT_POS_IDLE_LOGOUT_HOURS;
}

export function getPosIdleLogoutMs(): number {
  return getPosIdleLogoutHours() * HOUR_MS;
}

export function parsePosIdleLogoutHours(value: string | null | undefined): number {
  const hours = Number(value?.trim() || Number.NaN);
  return Number.isFinite(hours) && hours > 0 ? hours : DEFAULT_POS_IDLE_LOGOUT_HOURS;
}

export function isPosPwaReloadPasscodeLockEnabled(): boolean {
  return DEFAULT_POS_PWA_RELOAD_PASSCODE_LOCK;
}

export function parsePosPwaReloadPasscodeLock(value: string | null | undefined): boolean {
  return !['0', 'false', 'no', 'off'].includes(value?.trim().toLowerCase() ?? '');
}

export function getIdleLogoutReason(hours = getPosIdleLogoutHours()): string {
  const inDays = hours >= 24 && hours % 24 === 0;
  const count = inDays ? hours / 24 : hours;
  const unit = `${inDays ? 'day' : 'hour'}${count === 1 ? '' : 's'}`;
  return `You were signed out after ${count} ${unit} of inactivity. Sign in again to continue.`;
}

/** From here on a device gets the outlet as a whole again, and writes nothing new before it has. */
export const LONG_OFFLINE_BOOTSTRAP_THRESHOLD_HOURS = 7 * 24;

export interface SyncFreshness {
  /** The newest successful sync, or null when none is known. */
  lastSyncMs: number | null;
  /** Missing when it could not be read. */
  hasActiveStore?: boolean;
}

/** An outlet that never synced here was just set up: its first records must not wait. */
export function isSyncTooOld({ lastSyncMs, hasActiveStore }: SyncFreshness, nowMs: number): boolean {
  if (!hasActiveStore || lastSyncMs === null) return false;
  return nowMs - lastSyncMs >= LONG_OFFLINE_BOOTSTRAP_THRESHOLD_HOURS * HOUR_MS;
}

export function getOfflineSalesBlockMessage(online?: boolean): string {
  if (online === true) return 'This till was offline for a long time. You can sell again as soon as it has synced.';
  if (online === false) return 'This till was offline for too long. Connect to the internet to sync, then sell again.';
  return 'This till has not synced for a long time. Connect to the internet and tap Sync, then sell again.';
}

/** A local write that the device may not make now. The message is for the person at the till. */
export class OfflineReadOnlyError extends Error {
  override name = 'OfflineReadOnlyError';

  constructor() {
    super('New records are paused until this device has synced. Connect to the internet, then tap Sync.');
  }
}

const MAX_FAILED_CYCLES = 3;
const LONGEST_CATCH_UP_MS = 30 * MINUTE_MS;
const NO_PROGRESS_MS = 5 * MINUTE_MS;

export type CatchUpState = 'catching_up' | 'stalled' | 'download_failing';

/** How a device gets on that must sync before it may write again. */
export function getStaleSyncCatchUpState(catchUp: {
  failedCycles: number;
  nowMs: number;
  /** When new records were paused. */
  lockedSinceMs: number;
  syncing: boolean;
  lastCycleAtMs?: number;
}): CatchUpState {
  const { failedCycles, nowMs, lockedSinceMs, syncing, lastCycleAtMs = 0 } = catchUp;
  if (failedCycles >= MAX_FAILED_CYCLES) return 'download_failing';
  if (nowMs - lockedSinceMs >= LONGEST_CATCH_UP_MS) return 'stalled';
  if (syncing) return 'catching_up';
  return nowMs - Math.max(lockedSinceMs, lastCycleAtMs) >= NO_PROGRESS_MS ? 'stalled' : 'catching_up';
}

/** What a sync cycle did for the catch-up. Only the download counts: a refused upload doesn't keep a device behind. */
export function catchUpCycleOutcome(cycle: {
  status: string;
  pullSuccess?: boolean;
  pullRan?: boolean;
}): 'completed' | 'failed' | 'skipped' {
  if (cycle.status === 'skipped') return 'skipped';
  if (cycle.status === 'failed' || cycle.pullSuccess === false) return 'failed';
  return cycle.pullSuccess && cycle.pullRan !== false ? 'completed' : 'skipped';
}
