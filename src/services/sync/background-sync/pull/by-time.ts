/*
 * Pulls changes page by page, each request asking for what came after the time the last answer
 * gave. Every page is handed to takeIn together with that time before the next is requested. The
 * pull ends when the server reports no more, or stops with MORE_WAITS after the last permitted
 * request. Start, result and failure are also noted as debug events.
 */
import { ApiError } from '@/lib/api/api-error';
import { filledText, type ServerRow } from '@/lib/values/server-row';
import { apiClient } from '@/services/api';
import { notificationHistoryService } from '@/services/messages/notification-history';
import { runSyncRequestWithAuthRefresh } from '../sync-session';
import { assertPullGoesOn, MORE_WAITS, type PullRun, PullStopped, runPull, takeIn } from './pull-run';
import { readPulledChanges } from './row-change';
import type { PullResult } from './types';

const MAX_REQUESTS = 20;
const REQUEST_TIMEOUT_MS = 60_000;

/** The older way, for a server without a change feed or one whose feed can't answer: everything after a time. */
export async function pullLegacyOperations(run: PullRun, since: string | null): Promise<PullResult> {
  const { deviceId, taken } = run;
  // The run's count may already hold changes from before this pull. With 40 before and 65 after,
  // this one reports 25.
  const takenBefore = taken.processed;
  notificationHistoryService.addDebugEvent({
    title: 'pull:start',
    body: `cursor=${since ?? 'none'}`,
    data: { deviceId },
  });
  return runPull(
    run,
    async () => {
      const batches = await pullPages(run, since);
      const processed = taken.processed - takenBefore;
      if (processed === 0) return;
      console.log(`[backgroundSync] Pull completed: ${processed} total changes across ${batches} batches`);
      const body = `processed=${processed} batches=${batches}`;
      notificationHistoryService.addDebugEvent({ title: 'pull:done', body, data: { deviceId, cursor: since } });
    },
    (error) => noteFailure(error, deviceId),
  );
}

/** Gives the number of pages. */
async function pullPages(run: PullRun, since: string | null): Promise<number> {
  let cursor = since;
  for (let requests = 1; requests <= MAX_REQUESTS; requests += 1) {
    await assertPullGoesOn(run);
    const answer = await fetchPage(run, cursor);
    // Asked again because the request may have taken up to a minute, and nothing should be written
    // if the run has ended meanwhile.
    await assertPullGoesOn(run);
    const next = filledText(answer?.last_sync);
    await takeIn(run, readPulledChanges(answer?.changes), { time: next });
    // An answer without a time leaves the cursor where it was.
    cursor = next ?? cursor;
    // Only a plain true asks for another page; a missing or odd value ends the pull.
    if (answer?.hasMore !== true) return requests;
  }
  console.warn(`[backgroundSync] Reached max sync iterations (${MAX_REQUESTS}), stopping`);
  // Thrown rather than returned, so that a pull with pages still waiting isn't reported as done.
  throw new PullStopped(MORE_WAITS);
}

function fetchPage({ deviceId, ctx }: PullRun, cursor: string | null): Promise<ServerRow | undefined> {
  const { signal } = ctx;
  const body = { device_id: deviceId, last_sync: cursor };
  const options = { skipSessionInvalidation: true, timeoutMs: REQUEST_TIMEOUT_MS, signal };
  // The token comes in as an argument, so the header is built anew for each call of this function.
  // Without a token no header is sent.
  return runSyncRequestWithAuthRefresh(
    (token) => apiClient.post('/sync/pull', body, token ? { Authorization: `Bearer ${token}` } : undefined, options),
    signal,
  );
}

function noteFailure(error: unknown, deviceId: string): void {
  if (error instanceof Error) {
    const { message, name } = error;
    // Other errors have none of these fields, and the empty object leaves them undefined in the
    // log.
    const { statusCode, reason, payload } = error instanceof ApiError ? error : {};
    console.error('[backgroundSync] Pull failed:', { message, name, statusCode, reason, details: payload?.details });
  } else {
    console.error('[backgroundSync] Pull failed with unknown error:', error);
  }
  // An error with an empty message also gets the general text.
  const body = (error instanceof Error && error.message) || 'pull failed';
  notificationHistoryService.addDebugEvent({ title: 'pull:error', body, data: { deviceId } });
}
