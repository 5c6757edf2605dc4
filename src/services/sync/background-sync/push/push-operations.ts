import { getOplogCursor, OPLOG_START } from '@/db/marks/oplog-cursor';
import { getDeviceMetadata, getOrCreateDeviceId } from '@/lib/access/device-utils';
import { serverClockOffsetMs } from '@/lib/api/server-clock';
import { throwIfAborted } from '@/lib/async/abort';
import { withDatasetLabel } from '@/lib/sync/dataset-label';
import type { OutboxEntry } from '@/lib/sync/outbox/outbox-row';
import { chunkPushQueue, sortPushQueue } from '@/lib/sync/push/push-order';
import { type PushResult, readPushResult } from '@/lib/sync/push/push-result';
import { STOCK_AUTHORITY_CAPABILITY } from '@/lib/sync/store-protocol';
import { isRecord } from '@/lib/values/guards';
import { apiClient } from '@/services/api';
import { notificationHistoryService } from '@/services/messages/notification-history';
import { syncService } from '@/services/sync/outbox';
import { notePushQuarantine } from '../device-pause';
import { runSyncRequestWithAuthRefresh } from '../sync-session';
import { pushBatchesIsolatingFailures } from './isolation';
import { LostWorkReturned, requeueLostWork } from './lost-work';
import { buildPushOperations } from './operations';
import { PushSession, storeSessionChanged } from './push-session';
import type { PushOutcome } from './types';

/** A full request over a slow mobile line. */
const PUSH_REQUEST_TIMEOUT_MS = 60_000;

/**
 * Sends rows that the caller has marked as being sent, and gives the server's answers. Marking the rows by them is the
 * caller's. Fails when nothing was answered at all. `clockOffsetMs` is this device's clock less the server's.
 */
export async function pushOperations(
  rows: readonly OutboxEntry[],
  signal?: AbortSignal,
  clockOffsetMs: number | null = serverClockOffsetMs(),
): Promise<PushOutcome> {
  throwIfAborted(signal);
  const session = await PushSession.begin();
  const device = await describeDevice();
  throwIfAborted(signal);

  const { storeId } = session;
  const note = (title: string, body: string, data: object = {}) =>
    notificationHistoryService.addDebugEvent({ title, body, data: { storeId, deviceId: device.id, ...data } });
  note('push:start', `count=${rows.length}`, { queueIds: rows.map((row) => row.id) });
  try {
    const position = await getOplogCursor(storeId);
    // At the start it has nothing yet, or returns what was lost just now.
    const cursor = position === OPLOG_START ? undefined : position;
    const outcome = await sendInBatches(rows, { session, device, signal, clockOffsetMs, cursor });
    // Whole records of the server, and with them whatever secrets they hold, have no place in the history.
    const results = outcome.results.map(({ id, success, code, reason, error }) => ({
      id,
      success,
      code,
      reason,
      error,
    }));
    note('push:ok', `applied=${results.length}`, { results });
    return outcome;
  } catch (error) {
    note('push:error', (error instanceof Error && error.message) || 'push failed');
    throw error;
  }
}

async function describeDevice() {
  const metadata = getDeviceMetadata();
  const id = await getOrCreateDeviceId();
  return { id, appVersion: metadata.appVersion, platform: metadata.platform, metadata };
}

/** What all requests of one push share. */
interface PushRun {
  session: PushSession;
  device: Awaited<ReturnType<typeof describeDevice>>;
  signal?: AbortSignal;
  clockOffsetMs: number | null;
  /** Tells a server that came back from a copy what it may have lost. Not sent again once that is settled. */
  cursor?: string;
}

async function sendInBatches(rows: readonly OutboxEntry[], run: PushRun): Promise<PushOutcome> {
  let standing: Standing = {};
  const sent = await pushBatchesIsolatingFailures(chunkPushQueue(sortPushQueue(rows)), async (batch) => {
    let answer = await pushChunk(batch, run);
    throwIfAborted(run.signal);
    if (answer.lost) {
      if (await requeueLostWork(run.session.storeId, answer.lost)) throw new LostWorkReturned();
      run.cursor = undefined;
      answer = await pushChunk(batch, run);
      throwIfAborted(run.signal);
    }
    if (notePushQuarantine(answer.push_quarantined)) {
      await syncService.releaseGateBWaitingRows({ kind: 'manager_release', storeId: run.session.storeId });
    }
    standing = { ...standing, ...readStanding(answer) };

    const results = (Array.isArray(answer.results) ? answer.results : []).map(readPushResult);
    const readable = results.filter((result) => result !== null);
    await recordCatalogDenials(readable, run);
    return readable;
  });
  return { ...sent, ...standing };
}

async function pushChunk(
  batch: readonly OutboxEntry[],
  { session, device, signal, clockOffsetMs, cursor }: PushRun,
): Promise<Record<string, unknown>> {
  throwIfAborted(signal);
  if (!(await syncService.batchBelongsToStore(batch, session.storeId))) throw storeSessionChanged();
  const token = await session.verifyChunkSessionIdentity();
  const operations = await buildPushOperations(batch, clockOffsetMs, session.storeId);
  throwIfAborted(signal);

  for (const { id, entity_type, operation } of operations) {
    console.log('[backgroundSync] Sending', { id, entity_type, operation });
  }
  const body = withDatasetLabel({ stock_authority_capability: STOCK_AUTHORITY_CAPABILITY, device, cursor, operations });
  const answer = await runSyncRequestWithAuthRefresh(async (renewed) => {
    const bearer = renewed === null ? token : await session.renewedToken(renewed);
    return apiClient.post(
      '/sync/push',
      body,
      { Authorization: `Bearer ${bearer}`, 'X-Store-Id': session.storeId, 'X-Tenant-Id': session.storeId },
      { skipSessionInvalidation: true, timeoutMs: PUSH_REQUEST_TIMEOUT_MS, signal },
    );
  }, signal);
  return isRecord(answer) ? answer : {};
}

type Standing = Pick<PushOutcome, 'drain_only' | 'membership_status' | 'cutoff_at'>;

/** What the server says of the sender's own place at the outlet. */
function readStanding({ drain_only, membership_status, cutoff_at }: Record<string, unknown>): Standing {
  const text = (value: unknown) => (typeof value === 'string' ? value.trim() : '');
  return {
    ...(drain_only === true && { drain_only }),
    ...(text(membership_status) && { membership_status: text(membership_status) }),
    ...(text(cutoff_at) && { cutoff_at: text(cutoff_at) }),
  };
}

/** Somebody with more rights may get such a row through later; the one who was refused isn't tried again. */
async function recordCatalogDenials(results: readonly PushResult[], { session, signal }: PushRun): Promise<void> {
  for (const { id, code } of results) {
    if (signal?.aborted) return;
    if (code !== 'PERMISSION_DENIED') continue;
    try {
      await syncService.recordCatalogPermissionDenial(id, session.storeId, session.userId);
    } catch (error) {
      console.warn('[backgroundSync] Could not record catalog refusal context', error);
    }
  }
}
