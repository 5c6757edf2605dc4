import { filledText, readRecord } from '@/lib/values/server-row';
import { deleteAppState, readAppState, writeAppState } from '../app-state';
import { withDbTransaction } from '../db-queue';
import { withLocalDb } from '../index';

/**
 * Remembers that an outlet must be downloaded again because the change feed can't go on, how often that was tried, and
 * when to try next. Nothing is owed where no state is stored. It is written on a turn of its own: within somebody else's
 * transaction it could vanish with that one's rollback.
 */

export const SYNC_RECOVERY_STATE_KEY_PREFIX = 'sync:recovery_state:';

const UPGRADE_REFRESH_CODE = 'UPGRADE_COMMITTED_REFRESH_PENDING';

const FIRST_BACKOFF_MS = 5 * 60 * 1000;
const LONGEST_BACKOFF_MS = 60 * 60 * 1000;

type SyncRecoveryMode = 'steady' | 'bootstrap_required' | 'bootstrap_deferred' | 'upgrade_committed_refresh_pending';

export interface SyncRecoveryState {
  version: 1;
  mode: SyncRecoveryMode;
  code: string | null;
  /** The change-feed position that the server refused. */
  blockedCursor: string | null;
  firstSeenAt: string;
  lastAttemptAt: string;
  nextAttemptAt: string;
  /** How often a recovery was demanded; putting one off doesn't count. */
  attempts: number;
  /** Unsent sales or stock changes that held the last attempt up. */
  criticalPending: number;
  lastError: string | null;
}

export function syncRecoveryStateKeyForStore(storeId: string): string {
  return SYNC_RECOVERY_STATE_KEY_PREFIX + storeId;
}

export async function getSyncRecoveryState(storeId: string | null | undefined): Promise<SyncRecoveryState | null> {
  if (!storeId) return null;
  return parseState(await withLocalDb((db) => readAppState(db, syncRecoveryStateKeyForStore(storeId))));
}

export async function setSyncRecoveryState(
  storeId: string | null | undefined,
  state: SyncRecoveryState,
): Promise<void> {
  if (!storeId) return;
  await withDbTransaction(
    (db) => writeAppState(db, syncRecoveryStateKeyForStore(storeId), JSON.stringify(state)),
    `setSyncRecoveryState:${storeId}`,
  );
}

export async function clearSyncRecoveryState(storeId: string | null | undefined): Promise<void> {
  if (!storeId) return;
  await withDbTransaction(
    (db) => deleteAppState(db, syncRecoveryStateKeyForStore(storeId)),
    `clearSyncRecoveryState:${storeId}`,
  );
}

function parseState(stored: string | null): SyncRecoveryState | null {
  const state = readRecord(stored);
  if (state?.version !== 1 || !isMode(state.mode)) return null;
  const firstSeenAt = filledText(state.firstSeenAt);
  if (!firstSeenAt) return null;
  return {
    version: 1,
    mode: state.mode,
    code: filledText(state.code),
    blockedCursor: filledText(state.blockedCursor),
    firstSeenAt,
    lastAttemptAt: filledText(state.lastAttemptAt) ?? firstSeenAt,
    nextAttemptAt: filledText(state.nextAttemptAt) ?? '',
    attempts: Number(state.attempts) || 0,
    criticalPending: Number(state.criticalPending) || 0,
    lastError: filledText(state.lastError),
  };
}

const MODES = ['steady', 'bootstrap_required', 'bootstrap_deferred', 'upgrade_committed_refresh_pending'];

function isMode(mode: unknown): mode is SyncRecoveryMode {
  return typeof mode === 'string' && MODES.includes(mode);
}

export function isSyncRecoveryPending(state: SyncRecoveryState | null | undefined): state is SyncRecoveryState {
  return Boolean(state) && state?.mode !== 'steady';
}

export function shouldAttemptSyncRecovery(
  state: SyncRecoveryState | null | undefined,
  nowMs: number = Date.now(),
): boolean {
  if (!isSyncRecoveryPending(state)) return false;
  const wait = Date.parse(state.nextAttemptAt) - nowMs;
  // A time that can't be read is due. So is one further away than any backoff: the clock was moved.
  return !(wait > 0 && wait <= LONGEST_BACKOFF_MS);
}

/** Also after the download was put off: the mode then only says that it waits, and the code says what for. */
export function isUpgradeRefreshOwed(state: SyncRecoveryState | null | undefined): boolean {
  return isSyncRecoveryPending(state) && state.code === UPGRADE_REFRESH_CODE;
}

/** The server can serve the feed again from where the device stands. An upgraded outlet is still to be downloaded. */
export function isCursorRecoveryResolvedByServer(
  state: SyncRecoveryState | null | undefined,
  status: { incremental_ok?: unknown } | null | undefined,
): boolean {
  return status?.incremental_ok === true && isSyncRecoveryPending(state) && !isUpgradeRefreshOwed(state);
}

export function getSyncRecoveryBackoffMs(attempts: number): number {
  const times = Math.min(6, Math.max(1, Math.trunc(attempts) || 1));
  return Math.min(LONGEST_BACKOFF_MS, FIRST_BACKOFF_MS * 2 ** (times - 1));
}

interface Demand {
  previous?: SyncRecoveryState | null;
  now?: Date;
}

export function createBootstrapRequiredState({
  code = null,
  blockedCursor = null,
  previous,
  now = new Date(),
}: Demand & { code?: string | null; blockedCursor?: string | null }): SyncRecoveryState {
  return {
    ...demandRecovery(previous, now),
    mode: 'bootstrap_required',
    code,
    blockedCursor: blockedCursor ?? previous?.blockedCursor ?? null,
  };
}

export function createUpgradeRefreshPendingState(
  previous?: SyncRecoveryState | null,
  now: Date = new Date(),
): SyncRecoveryState {
  return {
    ...demandRecovery(previous, now),
    mode: 'upgrade_committed_refresh_pending',
    code: UPGRADE_REFRESH_CODE,
    blockedCursor: previous?.blockedCursor ?? null,
  };
}

function demandRecovery(previous: SyncRecoveryState | null | undefined, now: Date) {
  const at = now.toISOString();
  return {
    version: 1 as const,
    firstSeenAt: previous?.firstSeenAt ?? at,
    lastAttemptAt: at,
    nextAttemptAt: at,
    attempts: (previous?.attempts ?? 0) + 1,
    criticalPending: previous?.criticalPending ?? 0,
    lastError: null,
  };
}

export function createDeferredRecoveryState({
  previous,
  criticalPending,
  error = null,
  now = new Date(),
}: Demand & { criticalPending?: number; error?: string | null }): SyncRecoveryState {
  const at = now.toISOString();
  const attempts = previous?.attempts ?? 1;
  return {
    version: 1,
    mode: 'bootstrap_deferred',
    code: previous?.code ?? null,
    blockedCursor: previous?.blockedCursor ?? null,
    firstSeenAt: previous?.firstSeenAt ?? at,
    lastAttemptAt: at,
    nextAttemptAt: new Date(now.getTime() + getSyncRecoveryBackoffMs(attempts)).toISOString(),
    attempts,
    criticalPending: Math.max(0, criticalPending ?? previous?.criticalPending ?? 0),
    lastError: error,
  };
}
