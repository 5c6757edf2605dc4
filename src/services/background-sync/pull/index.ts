/*
 * Pulls the outlet's change log from a stored cursor, page after page, and writes it into the
 * local tables. The entry point decides whether to pull at all, then hands one result object and
 * one set of table names to the paging loop, which fills both as it goes. Errors from the loop are
 * caught and turned into fields of that result. Listeners are told about changed tables once, at
 * the end, not after each page.
 */
import {
  buildOplogPullBody,
  compareOplogCursors,
  getOplogCursor,
  isOplogPullResponse,
  normalizeOplogChange,
  setOplogCursor,
} from '@/db/oplog-cursor';
import { throwIfAborted } from '@/lib/abort';
import { deviceDenialReason } from '@/lib/device-access';
import { getOrCreateDeviceId } from '@/lib/device-utils';
import type { ServerRow } from '@/lib/server-row';
import { decideManualPull } from '@/lib/sync/cycle-plan';
import { withDatasetLabel } from '@/lib/sync/dataset-label';
import { apiClient } from '@/services/api';
import { setLastPullServerCounts } from '@/services/server-counts';
import { localDataEvents } from '@/stores/local-data-events';
import { CYCLE_ABORTED_MESSAGE, type SyncCycleContext } from '../cycle-context';
import { runSyncRequestWithAuthRefresh } from '../sync-session';
import { applyPulledPage, isPulledChange } from './apply-page';
import type { PullResult } from './types';

const MAX_PAGES = 40;
const PULL_REQUEST_TIMEOUT_MS = 60_000;

/** Brings the server's changes for the outlet into the local tables. Never fails; the result says what went wrong. */
export async function pullChanges(ctx: SyncCycleContext): Promise<PullResult> {
  const { storeId } = ctx.session;
  const { userRequested } = ctx;
  const decision = decideManualPull({ userRequested, hasActiveStore: storeId !== null, bootstrapRefreshed: false });
  // A pull that isn't due counts as ok and skipped, so callers can tell it from one that went
  // wrong.
  if (!storeId || !decision.runPull) {
    return { processed: 0, ok: true, skipped: true, error: decision.reason ?? undefined };
  }
  // Filled in place by the loop, so what was written before a failure still counts. If the third
  // page fails, processed holds the changes of the first two, ok is false, and their tables are
  // still announced below.
  const changedTables = new Set<string>();
  const result: PullResult = { processed: 0, ok: true };
  try {
    await pullPages(ctx, storeId, result, changedTables);
  } catch (error) {
    result.ok = false;
    // Looks at the signal and not at the error, so a cancelled cycle gives the same message
    // whichever step happened to throw.
    result.error = ctx.signal.aborted ? CYCLE_ABORTED_MESSAGE : error instanceof Error ? error.message : String(error);
    result.terminalDeviceDenial = deviceDenialReason(error);
    console.error('[backgroundSync] Oplog pull failed:', error);
  }
  if (changedTables.size > 0) {
    localDataEvents.emit({ source: 'background-sync', reason: 'pull:applied', tables: [...changedTables] });
  }
  return result;
}

async function pullPages(
  { signal }: SyncCycleContext,
  storeId: string,
  result: PullResult,
  changedTables: Set<string>,
): Promise<void> {
  const deviceId = await getOrCreateDeviceId();
  let cursor = await getOplogCursor(storeId);
  for (let page = 0; page < MAX_PAGES; page += 1) {
    throwIfAborted(signal);
    const answer = await fetchPage(deviceId, cursor, signal);
    throwIfAborted(signal);
    const changes = (Array.isArray(answer.changes) ? answer.changes : [])
      .map(normalizeOplogChange)
      .filter(isPulledChange);
    await applyPulledPage(changes);
    // Counted only after the page is applied; one that throws adds nothing.
    result.processed += changes.length;
    for (const { table } of changes) changedTables.add(table);

    // The cursor follows its page: a page that could not be written is asked for again.
    const next = answer.cursor ?? cursor;
    // The cursor moves forward only. An equal or older one, or none in the answer, stores nothing.
    if (compareOplogCursors(next, cursor) > 0) {
      cursor = String(next).trim();
      await setOplogCursor(cursor, storeId);
    }
    if (answer.server_counts) setLastPullServerCounts(answer.server_counts, storeId);
    if (answer.hasMore !== true) return;
  }
}

async function fetchPage(deviceId: string, cursor: string, signal: AbortSignal): Promise<ServerRow> {
  const body = withDatasetLabel(buildOplogPullBody(deviceId, cursor));
  const answer = await runSyncRequestWithAuthRefresh(
    (token) =>
      apiClient.post('/sync/pull', body, token ? { Authorization: `Bearer ${token}` } : undefined, {
        skipSessionInvalidation: true,
        timeoutMs: PULL_REQUEST_TIMEOUT_MS,
        signal,
      }),
    signal,
  );
  // Without this check, an answer of another form could pass for a page with no changes and end
  // the pull as a success.
  if (!isOplogPullResponse(answer)) {
    throw new Error('Oplog pull received non-oplog response (legacy cursor/protocol mismatch)');
  }
  return answer;
}
