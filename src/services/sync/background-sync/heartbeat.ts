import { errorText } from '@/db/sql-helpers';
import { getOrCreateDeviceId } from '@/lib/access/device-utils';
import { secureStorage } from '@/lib/access/secure-storage';
import { normalizeId } from '@/lib/ids/normalize-id';
import type { SyncCycleResult } from '@/lib/sync/cycle/cycle-result';
import { anomalyValuesPayload, listAnomalyKinds } from '@/lib/sync/drift/anomaly';
import { type ApiRequestOptions, apiClient } from '@/services/api';
import { syncService } from '@/services/sync/outbox';
import { useSyncAnomalyStore } from '@/stores/sync-anomaly-store';

/** Nobody asked for this call: a refusal of it neither ends the session nor shows a notice. */
const QUIETLY: ApiRequestOptions = { skipSessionInvalidation: true, suppressPermissionDenied: true, timeoutMs: 30_000 };
const MOST_LISTED_CHANGES = 10_000;
const MOST_OTHER_OUTLETS = 20;

/** Tells the server how this device's sync is doing, so that support sees a till in trouble. Never fails. */
export async function reportSyncHealthHeartbeat(result: SyncCycleResult, { signal }: { signal?: AbortSignal } = {}) {
  try {
    const storeId = await secureStorage.getCurrentStoreId();
    if (!storeId || signal?.aborted) return;
    const heartbeat = await buildSyncHealthHeartbeat(result, storeId);
    // The server files it under the outlet that is open when it goes.
    if (!heartbeat || signal?.aborted || (await secureStorage.getCurrentStoreId()) !== storeId) return;
    await apiClient.post('/sync/health/heartbeat', heartbeat, undefined, { ...QUIETLY, signal });
  } catch (error) {
    console.warn('[sync-health-heartbeat] Failed to report cycle heartbeat', errorText(error));
  }
}

/** A part that can't be read is left out: a device in trouble is the one that has to be heard. */
async function buildSyncHealthHeartbeat(result: SyncCycleResult, storeId: string) {
  const deviceId = await getOrCreateDeviceId().catch(() => null);
  if (!deviceId) return null;
  const isSchemaFaultStuck = await syncService.isLocalSchemaFaultStuck().catch(() => false);
  return {
    device_id: deviceId,
    last_push_at: hasPushed(result) ? result.timestamp : null,
    last_pull_at: hasPulled(result) ? result.timestamp : null,
    last_error: result.errorMessage ?? null,
    ...buildSyncHealthDivergenceFields(isSchemaFaultStuck),
    ...(await countOutbox().catch(() => countsOfCycle(result))),
    queue_report: await reportQueue(storeId).catch(() => undefined),
    other_outlet_reports: await reportOtherOutlets(storeId).catch(() => undefined),
    ...(await reportAgedMoney(storeId).catch(() => undefined)),
  };
}

function buildSyncHealthDivergenceFields(isSchemaFaultStuck: boolean) {
  const { anomalyDetails } = useSyncAnomalyStore.getState();
  const kinds = [...listAnomalyKinds(anomalyDetails), ...(isSchemaFaultStuck ? ['schema_fault_stuck'] : [])];
  const values = anomalyValuesPayload(anomalyDetails);
  return {
    divergence_kinds: kinds.length > 0 ? kinds : null,
    last_digest_client: values?.lastDigestClient ?? null,
    last_digest_server: values?.lastDigestServer ?? null,
  };
}

function hasPushed({ status, errorMessage, succeeded }: SyncCycleResult): boolean {
  const wentThrough = (status === 'success' || status === 'partial') && !errorMessage?.startsWith('Pull failed');
  return wentThrough || succeeded > 0;
}

/** A pull that was left out, for a sale or a download, hasn't failed either. */
const hasPulled = ({ pullSuccess, pullRan }: SyncCycleResult) => pullSuccess === true && pullRan !== false;

async function countOutbox() {
  const { pending, processing, failed, needsReview } = await syncService.getSummary();
  return {
    pending_count: pending + processing,
    failed_count: failed,
    waiting_count: pending + processing + Math.max(0, failed - needsReview),
    needs_review_count: needsReview,
  };
}

function countsOfCycle({ queueDepthAfter, failed }: SyncCycleResult) {
  const waiting = Math.max(0, queueDepthAfter);
  return { pending_count: waiting, failed_count: failed, waiting_count: waiting, needs_review_count: 0 };
}

/** The outlet's changes as its home screen counts them. */
async function reportQueue(storeId: string) {
  const { items, truncated } = await syncService.listOutboundStatusItems(MOST_LISTED_CHANGES, {
    scopeStoreId: storeId,
  });
  if (truncated) return undefined;
  const failed = items.filter(({ syncStatus }) => syncStatus === 'failed').length;
  const times = items.flatMap(({ createdAt }) => (createdAt && !Number.isNaN(Date.parse(createdAt)) ? createdAt : []));
  return { pending: items.length - failed, failed, oldestWaitingAt: times.sort()[0] ?? null };
}

async function reportOtherOutlets(storeId: string) {
  return (await syncService.listQueueCountsByOutlet())
    .filter((outlet) => outlet.storeId !== normalizeId(storeId))
    .slice(0, MOST_OTHER_OUTLETS)
    .map(({ storeId: id, pending, failed, oldestWaitingAt }) => ({ store_id: id, pending, failed, oldestWaitingAt }));
}

async function reportAgedMoney(storeId: string) {
  const { count, oldestAgeSeconds } = await syncService.getAgedMoneyReview(storeId);
  return { unresolved_money_conflicts_over_24h: count, oldest_unresolved_money_conflict_age_seconds: oldestAgeSeconds };
}
