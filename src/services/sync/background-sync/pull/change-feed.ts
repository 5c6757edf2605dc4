import {
  buildOplogPullBody,
  coerceOplogCursor,
  compareOplogCursors,
  getOplogCursor,
  isBootstrapRequiredResponse,
  isOplogPullResponse,
  type PulledChange,
} from '@/db/marks/oplog-cursor';
import {
  createBootstrapRequiredState,
  getSyncRecoveryState,
  isSyncRecoveryPending,
  type SyncRecoveryState,
  setSyncRecoveryState,
} from '@/db/marks/sync-recovery-state';
import { ApiError } from '@/lib/api/api-error';
import { LONG_OFFLINE_BOOTSTRAP_THRESHOLD_HOURS } from '@/lib/session/session-policy';
import { withDatasetLabel } from '@/lib/sync/dataset-label';
import { filledText, type ServerRow } from '@/lib/values/server-row';
import { apiClient } from '@/services/api';
import { notificationHistoryService } from '@/services/messages/notification-history';
import { readLostTimes, syncService } from '@/services/sync/outbox';
import { setLastPullServerCounts } from '@/services/sync/server-counts';
import type { PullPosition } from '@/services/sync/sync-apply/pull-position';
import type { SyncCycleContext } from '../cycle-context';
import { notePushQuarantine } from '../device-pause';
import { requestFollowUpSync } from '../index';
import { runLongOfflineBootstrapRecovery } from '../recovery';
import { runSyncRequestWithAuthRefresh } from '../sync-session';
import { assertPullGoesOn, MORE_WAITS, type PullRun, PullStopped, runPull, takeIn } from './pull-run';
import { readPulledChanges } from './row-change';
import { applyPulledStoreCatalog } from './store-catalog';
import type { PullResult } from './types';

const MAX_REQUESTS = 40;
const REQUEST_TIMEOUT_MS = 60_000;

/** Takes in what the server's change feed holds after this device's cursor. The cursor only follows a written page. */
export function pullOplogOperations(run: PullRun): Promise<PullResult> {
  const { deviceId } = run;
  return runPull(
    run,
    async () => {
      await recoverOwedOutlet(run);
      await pullPages(run);
    },
    (error) => {
      const message = error instanceof Error ? error.message : String(error);
      const isUnavailable = /oplog.*unavailable|non-oplog|legacy cursor|invalid oplog cursor/i.test(message);
      if (isUnavailable) console.warn('[backgroundSync] Oplog pull unavailable; will legacy-fallback:', message);
      else console.error('[backgroundSync] Oplog pull failed:', error);
      const title = isUnavailable ? 'pull:oplog:unavailable' : 'pull:oplog:error';
      notificationHistoryService.addDebugEvent({ title, body: message || 'oplog pull failed', data: { deviceId } });
    },
  );
}

/** An outlet whose download is owed gets it first. While it isn't done, the feed stays where it is. */
async function recoverOwedOutlet({ ctx, storeId }: PullRun): Promise<void> {
  const owed = await getSyncRecoveryState(storeId);
  if (!isSyncRecoveryPending(owed)) return;
  await recover(ctx, owed);
  const left = await getSyncRecoveryState(storeId);
  if (!isSyncRecoveryPending(left)) return;
  const error = left.lastError || left.code || 'Store recovery is waiting for a safe bootstrap';
  throw new PullStopped({ ok: false, recoveryPending: true, error });
}

/** Comes back only when no download was made. */
async function recover(ctx: SyncCycleContext, state: SyncRecoveryState): Promise<void> {
  const outcome = await runLongOfflineBootstrapRecovery(LONG_OFFLINE_BOOTSTRAP_THRESHOLD_HOURS, state, ctx);
  if (outcome === 'downloaded') throw new PullStopped({ ok: true });
  if (outcome === 'deferred_for_selling') throw new PullStopped({ ok: true, skipped: true, deferredSelling: true });
}

async function pullPages(run: PullRun): Promise<void> {
  const { storeId, deviceId } = run;
  let cursor = await getOplogCursor(storeId);
  const data = { deviceId, protocol: 'oplog' };
  notificationHistoryService.addDebugEvent({ title: 'pull:oplog:start', body: `cursor=${cursor}`, data });

  let hasMore = true;
  for (let requests = 0; hasMore && requests < MAX_REQUESTS; requests += 1) {
    await assertPullGoesOn(run);
    const answer = await fetchPage(run, cursor);
    await assertPullGoesOn(run, 'Oplog pull response');
    if (!isOplogPullResponse(answer)) {
      throw new Error('Oplog pull received non-oplog response (legacy cursor/protocol mismatch)');
    }
    if (isBootstrapRequiredResponse(answer)) await demandBootstrap(run, cursor, answer);
    const returned = await syncService.returnLostChanges(storeId, readLostTimes(answer.lost));
    if (returned > 0) await demandBootstrap(run, cursor, { code: 'CHANGES_LOST', message: 'The server lost changes.' });
    await followPause(answer.push_quarantined, storeId);
    await applyPulledStoreCatalog(answer.store_catalog);
    await assertPullGoesOn(run);

    const changes = readPulledChanges(answer.changes);
    hasMore = answer.hasMore === true;
    const position = positionBehind(changes, coerceOplogCursor(answer.cursor, cursor), { cursor, hasMore });
    await takeIn(run, changes, position);
    cursor = position.cursor ?? cursor;
    setLastPullServerCounts(answer.server_counts, storeId);
  }
  if (hasMore) throw new PullStopped(MORE_WAITS);
}

/** A device that has nothing else to send would hear only after an hour that its uploads go on. */
async function followPause(flag: unknown, storeId: string): Promise<void> {
  if (typeof flag !== 'boolean' || !notePushQuarantine(flag)) return;
  const released = await syncService.releaseGateBWaitingRows({ kind: 'manager_release', storeId });
  if (released > 0) requestFollowUpSync();
}

/**
 * The cursor only moves forward. The time goes with it: a pull by time that stands in for the feed would otherwise write
 * old changes over the rows again, and where it breaks off, the feed doesn't put them right. But a page may end between
 * two changes of one moment, as in the middle of a sale. The time then stays before that moment, or the rest of it would
 * be left out.
 */
function positionBehind(
  changes: readonly PulledChange[],
  next: string,
  { cursor, hasMore }: { cursor: string; hasMore: boolean },
): PullPosition {
  if (compareOplogCursors(next, cursor) <= 0) return {};
  const times = changes.map((change) => filledText(change.server_timestamp));
  const last = times.at(-1);
  return { cursor: next, time: hasMore ? times.findLast((time) => time !== last) : last };
}

async function fetchPage({ deviceId, ctx }: PullRun, cursor: string): Promise<unknown> {
  const { signal } = ctx;
  const body = withDatasetLabel(buildOplogPullBody(deviceId, cursor));
  const options = { skipSessionInvalidation: true, timeoutMs: REQUEST_TIMEOUT_MS, signal };
  try {
    return await runSyncRequestWithAuthRefresh(
      (token) =>
        apiClient.post<ServerRow>(
          '/sync/pull',
          body,
          token ? { Authorization: `Bearer ${token}` } : undefined,
          options,
        ),
      signal,
    );
  } catch (error) {
    if (signal.aborted || !(error instanceof ApiError)) throw error;
    const { statusCode, payload } = error;
    if (statusCode === 409 && payload && isBootstrapRequiredResponse(payload)) return payload;
    if (statusCode === 503 && payload?.error === 'oplog_unavailable') {
      throw new Error(filledText(payload.message) ?? 'Oplog feed temporarily unavailable');
    }
    throw error;
  }
}

/** The server no longer has what happened since this device's cursor: only a new download helps. */
async function demandBootstrap({ ctx, storeId }: PullRun, cursor: string, answer: ServerRow): Promise<never> {
  const code = filledText(answer.code);
  const message = filledText(answer.message);
  console.warn('[backgroundSync] Oplog feed requires bootstrap', code, message);
  notificationHistoryService.addDebugEvent({
    title: 'pull:oplog:bootstrap_required',
    body: message ?? code ?? 'bootstrap_required',
    data: { code, cursor, retentionDays: answer.retention_days },
  });
  const previous = await getSyncRecoveryState(storeId);
  const state = createBootstrapRequiredState({ code, blockedCursor: cursor, previous });
  await setSyncRecoveryState(storeId, state);
  await recover(ctx, state);
  throw new PullStopped({ ok: false, recoveryPending: true, error: message ?? 'Oplog bootstrap required' });
}
