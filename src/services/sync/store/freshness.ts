import { API_BASE_URL } from '@/constants/api';
import { withLocalDb } from '@/db';
import { getOplogCursor } from '@/db/marks/oplog-cursor';
import { isMembershipLossReason } from '@/lib/access/device-access';
import { ApiError } from '@/lib/api/api-error';
import { runFetchWithAbortTimeout, throwIfAborted } from '@/lib/async/abort';
import { filledText, readRecord } from '@/lib/values/server-row';
import { authService } from '@/services/access/auth';
import { getLastSuccessfulSyncAtMs } from '@/services/sync/background-sync/pull/times';
import { type LostTime, readLostTimes, syncService } from '@/services/sync/outbox';
import { refusal, withMoreChances } from './envelope';
import { outletPath, snapshotAccess, withQuery } from './server-access';
import { getLastBootstrapTime } from './stamps';

const DEFAULT_INTERVAL_MINUTES = 60;
const STATUS_TIMEOUT_MS = 15_000;
const DAY_MS = 86_400_000;

export async function getBootstrapInterval(storeId: string): Promise<number> {
  try {
    const row = await withLocalDb((db) =>
      db.getFirstAsync<{ bootstrap_interval_minutes: number | null }>(
        'SELECT bootstrap_interval_minutes FROM store_settings WHERE store_id = ?',
        [storeId],
      ),
    );
    return row?.bootstrap_interval_minutes || DEFAULT_INTERVAL_MINUTES;
  } catch (error) {
    console.warn('[StoreService] Failed to get bootstrap interval:', error);
    return DEFAULT_INTERVAL_MINUTES;
  }
}

/** Whether the outlet can be opened without a new download. */
export async function isBootstrapFresh(storeId: string, force = false): Promise<boolean> {
  if (force) return false;
  const lastTime = await getLastBootstrapTime(storeId);
  const ageMs = Date.now() - Date.parse(lastTime ?? '');
  if (!Number.isFinite(ageMs)) return false;
  const intervalMinutes = await getBootstrapInterval(storeId);
  const isFresh = ageMs < intervalMinutes * 60_000;
  const ageMinutes = Math.floor(ageMs / 60_000);
  console.info('[StoreService] Bootstrap freshness check:', {
    storeId,
    lastTime,
    ageMinutes,
    intervalMinutes,
    isFresh,
  });
  return isFresh;
}

/** Whether the last snapshot is older. Much that it brings no pull compares: balances, stock in vans, partners' prices. */
export async function owesSnapshot(storeId: string, days = 1): Promise<boolean> {
  return Math.abs(Date.now() - Date.parse((await getLastBootstrapTime(storeId)) ?? '')) > days * DAY_MS;
}

/** The change feed goes on from there. Should the server say otherwise, the catch-up after the opening hears it. */
export async function wasSyncedLately(storeId: string): Promise<boolean> {
  const syncedAtMs = await getLastSuccessfulSyncAtMs(storeId).catch(() => null);
  return syncedAtMs !== null && Math.abs(Date.now() - syncedAtMs) < DAY_MS;
}

/** How the server would bring this device up to date. */
export interface BootstrapStatus {
  incremental_ok: boolean;
  snapshot_required: boolean;
  reason: string | null;
  /** What the server has lost of all that it took since this device's last pull. */
  lost: readonly LostTime[];
}

interface StatusOptions {
  signal?: AbortSignal;
  timeoutMs?: number;
  /** Asks the server to look for damage, not only for what is new. */
  repair?: boolean;
}

export async function fetchBootstrapStatus(
  storeId: string,
  { signal, timeoutMs, repair }: StatusOptions = {},
): Promise<BootstrapStatus> {
  throwIfAborted(signal);
  const { headers, deviceId } = await snapshotAccess();
  const cursor = await getOplogCursor(storeId);
  const query = { cursor: cursor === '0' ? null : cursor, repair: repair ? '1' : null, device_id: deviceId };
  const url = API_BASE_URL + withQuery(outletPath(storeId, '/bootstrap/status'), query);
  return runFetchWithAbortTimeout(
    timeoutMs && timeoutMs > 0 ? timeoutMs : STATUS_TIMEOUT_MS,
    signal,
    'The bootstrap status check timed out. Please check your connection and try again.',
    async (exchangeSignal) => {
      const response = await fetch(url, { headers, signal: exchangeSignal });
      const answer = readRecord(await response.text());
      // Whoever may not come in hears it from the server. No other failure says anything of them, and shuts no outlet: a
      // device that waits to be let in sells on without a sync.
      if (response.status === 403 && answer && isMembershipLossReason(answer.reason)) throw refusal(403, answer);
      // A page of something between here and the server must not pass for "nothing to do".
      if (!response.ok || !answer) throw new ApiError(`Bootstrap status failed (${response.status})`, response.status);
      return {
        incremental_ok: answer.incremental_ok === true,
        snapshot_required: answer.snapshot_required === true,
        reason: filledText(answer.reason),
        lost: readLostTimes(answer.lost),
      };
    },
  );
}

/**
 * Puts back into the outbox what the server has lost of this device's work, and tells how much. Before anything is
 * downloaded: only the outbox says that a record which the server lacks wasn't deleted there.
 */
export async function returnLostWork(storeId: string, signal?: AbortSignal): Promise<number> {
  if (!(await syncService.hasSentChanges())) return 0;
  await authService.ensureActiveServerSession();
  const { lost } = await withMoreChances(() => fetchBootstrapStatus(storeId, { signal }), signal);
  return syncService.returnLostChanges(storeId, lost);
}
