import { clearOplogCursor } from '@/db/marks/oplog-cursor';
import { clearSyncRecoveryState } from '@/db/marks/sync-recovery-state';
import { serverClockOffsetMs } from '@/lib/api/server-clock';
import { throwIfAborted } from '@/lib/async/abort';
import { LONG_OFFLINE_BOOTSTRAP_THRESHOLD_HOURS } from '@/lib/session/session-policy';
import {
  CURSOR_SAFETY_WINDOW_HOURS,
  evaluatePullCursor,
  hoursSince,
  safetyWindowCursorIso,
  shouldAttemptLongOfflineBootstrap,
} from '@/lib/sync/cycle/cycle-plan';
import type { CycleGuard } from '../cycle-context';
import { runLongOfflineBootstrapRecovery } from '../recovery';
import { getLastSuccessfulSyncAtMs, setLastPullAt } from './times';

export interface CheckedCursor {
  cursor: string | null;
  /** The outlet has just been downloaded as a whole. */
  skipPull: boolean;
  /** It would have been, but somebody is selling. */
  deferredSelling: boolean;
}

interface CursorCheck {
  storeId: string;
  guard: CycleGuard;
  /** The change feed only failed this once; its own cursor stays. */
  keepOplogCursor?: boolean;
}

/**
 * Makes sure that a time can be pulled from. One that is missing or can't be right is moved back by two weeks: changes
 * that come twice do no harm, missed ones do. A device that was away for long gets the whole outlet instead.
 */
export async function recoverPullCursorIfNeeded(
  cursor: string | null,
  { storeId, guard, keepOplogCursor = false }: CursorCheck,
): Promise<CheckedCursor> {
  throwIfAborted(guard.signal);
  const now = Date.now();
  const clockOffsetMs = serverClockOffsetMs();
  const serverNow = now - (clockOffsetMs ?? 0);

  const lastSuccess = await getLastSuccessfulSyncAtMs(storeId);
  if (
    lastSuccess !== null &&
    shouldAttemptLongOfflineBootstrap(lastSuccess, now, LONG_OFFLINE_BOOTSTRAP_THRESHOLD_HOURS)
  ) {
    const outcome = await runLongOfflineBootstrapRecovery(hoursSince(lastSuccess, now), null, guard);
    throwIfAborted(guard.signal);
    if (outcome === 'deferred_for_selling') return { cursor, skipPull: false, deferredSelling: true };
    if (outcome === 'downloaded') {
      const downloadedAt = new Date(serverNow).toISOString();
      await setLastPullAt(downloadedAt, storeId);
      return { cursor: downloadedAt, skipPull: true, deferredSelling: false };
    }
  }

  const check = evaluatePullCursor(cursor, now, { clockOffsetMs });
  if (check.ok) return { cursor, skipPull: false, deferredSelling: false };
  throwIfAborted(guard.signal);
  const newCursor = safetyWindowCursorIso(serverNow);
  console.warn('[backgroundSync] Recovering pull cursor', {
    reason: check.reason,
    oldCursor: cursor,
    newCursor,
    safetyWindowHours: CURSOR_SAFETY_WINDOW_HOURS,
  });
  await setLastPullAt(newCursor, storeId);
  if (!keepOplogCursor && !guard.signal?.aborted) {
    await clearOplogCursor(storeId);
    await clearSyncRecoveryState(storeId);
  }
  return { cursor: newCursor, skipPull: false, deferredSelling: false };
}
