import { serverClockOffsetMs } from '@/lib/api/server-clock';
import type { SyncCycleResult } from '@/lib/sync/cycle/cycle-result';
import { listAnomalyKinds } from '@/lib/sync/drift/anomaly';
import { flushSecurityAuditQueue } from '@/services/access/security-audit-queue';
import { learnPosPaymentMethods } from '@/services/settings/pos-payment-policy';
import { anomalyDetectionService } from '@/services/sync/anomalies';
import {
  backupPendingUploadsAfterSyncCycle,
  restorePendingUploadsBackupIfNeeded,
} from '@/services/sync/emergency-rescue-service';
import { runIntegrityAfterSyncCycle } from '@/services/sync/local-data-integrity';
import { syncService } from '@/services/sync/outbox';
import { getLastPullServerCounts, isServerCounts } from '@/services/sync/server-counts';
import { runOwedReloads } from '@/services/sync/server-refresh';
import { useSyncAnomalyStore } from '@/stores/sync-anomaly-store';
import { isMidSale } from '@/stores/till';
import { requestFollowUpSync } from '.';
import { clearResolvedSyncWarnings, recordCatchUpFreshness } from './accounting';
import type { SyncCycleContext } from './cycle-context';
import { reportSyncHealthHeartbeat } from './heartbeat';
import { getSupportReports } from './support-reports';
import { maybePurgeSyncedQueueDaily } from './upkeep/daily-purge';
import { runOutletPriceBooksOplogCatchupIfNeeded, runOutletPriceBooksRepullIfNeeded } from './upkeep/price-book-repull';
import { settleReviews } from './upkeep/settle-reviews';

type FollowUp = (result: SyncCycleResult, ctx: SyncCycleContext) => unknown;

/** What a finished cycle leads to, in this order. Somebody may wait for its result, so nothing here waits for the net. */
const FOLLOW_UPS: readonly FollowUp[] = [
  clearResolvedSyncWarnings,
  recordCatchUpFreshness,
  (_result, ctx) => settleReviews(ctx),
  maybePurgeSyncedQueueDaily,
  logCycle,
  reportHealth,
  restoreWhatIsOwed,
  backUpUnsentWork,
  sendWaitingReports,
  comparePriceBooks,
  reloadWhatIsOwed,
  learnTenders,
  askAboutCharges,
  checkLocalData,
  compareWithServer,
];

/** Each stands alone: what fails here is logged, and the cycle's result holds. */
export async function runFollowUps(result: SyncCycleResult, ctx: SyncCycleContext): Promise<void> {
  for (const followUp of FOLLOW_UPS) {
    if (ctx.signal.aborted) return;
    try {
      await followUp(result, ctx);
    } catch (error) {
      console.warn('[backgroundSync] A step after the cycle failed', error);
    }
  }
}

function logCycle(result: SyncCycleResult): Promise<void> {
  const { status, cadence, ...counts } = result;
  return syncService.logSyncAudit({
    ...counts,
    outcome: status,
    clockSkewMs: serverClockOffsetMs(),
    cadenceIntervalMinutes: cadence?.intervalMinutes,
    cadenceReason: cadence?.reason,
    overrideIntervalMinutes: cadence?.overrideIntervalMinutes,
    overrideReason: cadence?.overrideReason,
  });
}

const HEARTBEAT_INTERVAL_MS = 5 * 60_000;

let lastHeartbeat = { news: '', atMs: 0 };

/** A busy till syncs after every sale: while cycles end alike, the server hears of one in some minutes. */
function reportHealth(result: SyncCycleResult, { session, signal }: SyncCycleContext): void {
  const { didSync, status, errorMessage, queueDepthAfter } = result;
  const drift = listAnomalyKinds(useSyncAnomalyStore.getState().anomalyDetails);
  const news = JSON.stringify([session.storeId, status, errorMessage, queueDepthAfter > 0, drift]);
  const isKnown = news === lastHeartbeat.news && Math.abs(Date.now() - lastHeartbeat.atMs) < HEARTBEAT_INTERVAL_MS;
  if (!didSync || isKnown) return;
  lastHeartbeat = { news, atMs: Date.now() };
  void reportSyncHealthHeartbeat(result, { signal });
}

let isRestoring = false;

/** What an earlier database of this device left unsent comes back after a wipe or a reinstall, and goes out next. */
function restoreWhatIsOwed({ didSync }: SyncCycleResult, { session }: SyncCycleContext): void {
  if (isRestoring || !session.storeId) return;
  isRestoring = true;
  void restorePendingUploadsBackupIfNeeded(session.storeId, { askServer: didSync }).then(({ restored }) => {
    isRestoring = false;
    if (restored) requestFollowUpSync();
  });
}

const BACKUP_INTERVAL_MS = 60_000;

let isBackingUp = false;
let lastBackupMs = Number.NEGATIVE_INFINITY;

/** A backup holds the whole outbox: too much after every sale of a till without a network. */
function backUpUnsentWork({ status }: SyncCycleResult): void {
  if (isBackingUp || Math.abs(Date.now() - lastBackupMs) < BACKUP_INTERVAL_MS) return;
  isBackingUp = true;
  void backupPendingUploadsAfterSyncCycle({ cycleStatus: status }).then(({ skipped }) => {
    isBackingUp = false;
    if (!skipped) lastBackupMs = Date.now();
  });
}

/** The server answers: what support and the outlet's owner should hear of, and couldn't be sent before, goes now. */
function sendWaitingReports({ status }: SyncCycleResult): void {
  if (status !== 'success') return;
  getSupportReports()
    ?.flush()
    .catch(() => {});
  void flushSecurityAuditQueue();
}

/** Only after a step of an update asked for it. */
function comparePriceBooks({ status }: SyncCycleResult, { session }: SyncCycleContext): void {
  if (status !== 'success') return;
  void runOutletPriceBooksRepullIfNeeded(session.storeId).then(() =>
    runOutletPriceBooksOplogCatchupIfNeeded(session.storeId),
  );
}

/** Stock, catalogue or customer accounts that had to wait for unsent changes, or for the network. */
function reloadWhatIsOwed({ pullSuccess }: SyncCycleResult, { session }: SyncCycleContext): void {
  if (pullSuccess && session.storeId) void runOwedReloads(session.storeId);
}

function learnTenders({ didSync }: SyncCycleResult, { session }: SyncCycleContext): void {
  if (!didSync || !session.storeId) return;
  learnPosPaymentMethods(session.storeId).catch((error) => {
    console.warn('[backgroundSync] The outlet’s tenders could not be asked for', error);
  });
}

/** Card and mobile money that was begun here, and that may have been paid since. */
function askAboutCharges({ didSync }: SyncCycleResult, { session: { storeId } }: SyncCycleContext): void {
  if (!didSync || !storeId) return;
  import('@/services/sales/online-payments/under-way')
    .then(({ followUpCharges }) => followUpCharges(storeId))
    .catch((error) => console.warn('[backgroundSync] The charges under way could not be asked about', error));
}

const LOCAL_DATA_CHECK_INTERVAL_MS = 10 * 60_000;

let lastLocalDataCheckMs = 0;

/** It reads the outlet's whole stock ledger: too much after every sale of a busy till. */
function checkLocalData(
  { didSync, pullSuccess = false }: SyncCycleResult,
  { session, signal }: SyncCycleContext,
): void {
  const isRecent = Math.abs(Date.now() - lastLocalDataCheckMs) < LOCAL_DATA_CHECK_INTERVAL_MS;
  if (!didSync || isRecent || isMidSale()) return;
  lastLocalDataCheckMs = Date.now();
  runIntegrityAfterSyncCycle({ storeId: session.storeId, pullSuccess, signal }).catch((error) => {
    console.warn('[backgroundSync] The local data could not be checked', error);
  });
}

let isComparing = false;

/** One comparison at a time: the repair that it may lead to can outlast many cycles. */
function compareWithServer(result: SyncCycleResult, { session: { storeId }, signal }: SyncCycleContext): void {
  const { didSync, pullSuccess, pullRan } = result;
  // A pull that waits for a sale leaves the device behind on purpose.
  if (isComparing || (pullSuccess && pullRan === false)) return;
  const counts = pullSuccess && getLastPullServerCounts({ storeId });
  isComparing = true;
  anomalyDetectionService
    .verifyAfterSyncCycle({
      storeId,
      signal,
      cachedCounts: isServerCounts(counts) ? counts : undefined,
      skipCountsRefetchOnFailedPull: !didSync || pullRan === false,
    })
    .catch((error) => console.warn('[backgroundSync] The data could not be compared with the server', error))
    .finally(() => {
      isComparing = false;
    });
}
