/*
 * Asks the server page by page for what changed after a cursor, which here is a time in text form.
 * The paging loop and the failure handler go to runPull, whose result decides whether a closing
 * debug event is written. Within the loop a page is taken in first, and only then is the time that
 * came with it stored, so a failure in between leaves the stored time where it was. The loop ends
 * once the server stops answering hasMore with true, or at the limit of requests.
 */
import { normalizeOplogChange } from '@/db/oplog-cursor';
import { ApiError } from '@/lib/api-error';
import { filledText, type ServerRow } from '@/lib/server-row';
import { apiClient } from '@/services/api';
import { notificationHistoryService } from '@/services/notification-history';
import { runSyncRequestWithAuthRefresh } from '../sync-session';
import { assertPullGoesOn, type PullRun, runPull, takeIn } from './pull-run';
import { isPulledChange } from './row-change';
import { setLastPullAt } from './times';
import type { PullResult } from './types';

const MAX_REQUESTS = 20;
const REQUEST_TIMEOUT_MS = 60_000;

/** The older way, for a server without a change feed or one whose feed can't answer: everything after a time. */
export async function pullByTime(run: PullRun, since: string | null): Promise<PullResult> {
  const { deviceId } = run;
  notificationHistoryService.addDebugEvent({
    title: 'pull:start',
    body: `cursor=${since ?? 'none'}`,
    data: { deviceId },
  });
  const result = await runPull(
    run,
    () => pullPages(run, since),
    (error) => noteFailure(error, deviceId),
  );
  if (result.ok && result.processed > 0) {
    console.log(`[backgroundSync] Pull completed: ${result.processed} total changes`);
    const data = { deviceId, cursor: since };
    notificationHistoryService.addDebugEvent({ title: 'pull:done', body: `processed=${result.processed}`, data });
  }
  return result;
}

async function pullPages(run: PullRun, since: string | null): Promise<void> {
  let cursor = since;
  for (let requests = 0; requests < MAX_REQUESTS; requests += 1) {
    await assertPullGoesOn(run);
    const answer = await fetchPage(run, cursor);
    // The request may have taken long, so the check is made again before anything of its answer is
    // written.
    await assertPullGoesOn(run);
    const changes = Array.isArray(answer?.changes) ? answer.changes : [];
    await takeIn(run, changes.map(normalizeOplogChange).filter(isPulledChange));
    const next = filledText(answer?.last_sync);
    if (next && next !== cursor) await setLastPullAt(next, run.storeId);
    // An answer without last_sync leaves the cursor as it is; if it also says hasMore, the same
    // question goes out again, and MAX_REQUESTS is what ends that.
    cursor = next ?? cursor;
    if (answer?.hasMore !== true) return;
  }
  // This is no failure: the pages so far are taken in, and the time stored last marks how far they
  // reach.
  console.warn(`[backgroundSync] Reached max sync iterations (${MAX_REQUESTS}), stopping`);
}

function fetchPage({ deviceId, ctx }: PullRun, cursor: string | null): Promise<ServerRow | undefined> {
  const { signal } = ctx;
  const body = { device_id: deviceId, last_sync: cursor };
  const options = { skipSessionInvalidation: true, timeoutMs: REQUEST_TIMEOUT_MS, signal };
  return runSyncRequestWithAuthRefresh(
    (token) => apiClient.post('/sync/pull', body, token ? { Authorization: `Bearer ${token}` } : undefined, options),
    signal,
  );
}

function noteFailure(error: unknown, deviceId: string): void {
  if (error instanceof Error) {
    const { message, name } = error;
    const { statusCode, reason, payload } = error instanceof ApiError ? error : {};
    console.error('[backgroundSync] Pull failed:', { message, name, statusCode, reason, details: payload?.details });
  } else {
    console.error('[backgroundSync] Pull failed with unknown error:', error);
  }
  // Covers both a thrown value that is no Error and an Error with an empty message.
  const body = (error instanceof Error && error.message) || 'pull failed';
  notificationHistoryService.addDebugEvent({ title: 'pull:error', body, data: { deviceId } });
}
