import { serverClockOffsetMs } from '@/lib/server-clock';
import { flushDiagnosticOutbox } from '@/services/diagnostics-report-service';
import { syncService } from '@/services/sync-service';
import { clearResolvedSyncWarnings, recordCatchUpFreshness } from './accounting';
import type { SyncCycleContext } from './cycle-context';
import { maybePurgeSyncedQueueDaily } from './daily-purge';
import { runOutletPriceBooksOplogCatchupIfNeeded, runOutletPriceBooksRepullIfNeeded } from './price-book-repull';
import { settleReviews } from './settle-reviews';
import type { SyncCycleResult } from './types';

type FollowUp = (result: SyncCycleResult, ctx: SyncCycleContext) => unknown;

/** What a finished cycle leads to, in this order. Somebody may wait for its result, so nothing here waits for the net. */
const FOLLOW_UPS: readonly FollowUp[] = [
  clearResolvedSyncWarnings,
  recordCatchUpFreshness,
  (_result, ctx) => settleReviews(ctx),
  maybePurgeSyncedQueueDaily,
  logCycle,
  sendWaitingReports,
  comparePriceBooks,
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

/** The server answers: reports to support that couldn't be sent before go now. */
function sendWaitingReports({ status }: SyncCycleResult): void {
  if (status === 'success') flushDiagnosticOutbox().catch(() => {});
}

/** Only after a step of an update asked for it. */
function comparePriceBooks({ status }: SyncCycleResult, { session }: SyncCycleContext): void {
  if (status !== 'success') return;
  void runOutletPriceBooksRepullIfNeeded(session.storeId).then(() =>
    runOutletPriceBooksOplogCatchupIfNeeded(session.storeId),
  );
}
