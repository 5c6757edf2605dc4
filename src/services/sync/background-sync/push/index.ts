import type { OutboxEntry } from '@/lib/sync/outbox/outbox-row';
import { syncService } from '@/services/sync/outbox';
import type { SyncCycleContext } from '../cycle-context';
import { reclaimStuckProcessingSafely } from '../upkeep/reclaim';
import { LostWorkReturned } from './lost-work';
import { markPushedRows } from './mark-results';
import { pushOperations } from './push-operations';
import { selectPushRound } from './select-round';
import type { PushOutcome, PushReport } from './types';
import { handlePushConflicts } from './version-conflict';

/** After this long the pull gets its turn; what is left goes with the next cycle. */
const PUSH_TIME_LIMIT_MS = 4 * 60_000;

/**
 * Sends the outlet's waiting changes, round by round, and marks each row by the server's answer. A row is tried once in
 * a cycle, and once more when it was merged with a newer record of the server. An upload that breaks off is part of the
 * report; only a failure of this device's database is thrown.
 */
export async function pushOutbox(ctx: SyncCycleContext): Promise<PushReport> {
  const report: PushReport = { processed: 0, succeeded: 0, failed: 0, failure: null, isTimeUp: false };
  const handled = new Set<string>();
  const triedAgain = new Set<string>();
  const startedAt = Date.now();
  for (let round = 1; !ctx.signal.aborted && !report.failure; round += 1) {
    if (Date.now() - startedAt >= PUSH_TIME_LIMIT_MS) return { ...report, isTimeUp: true };
    const rows = await selectPushRound(ctx, handled, round === 1);
    if (rows.length === 0) break;
    for (const { id } of rows) handled.add(id);
    for (const id of await pushRound(ctx, rows, report)) {
      if (!triedAgain.has(id)) handled.delete(id);
      triedAgain.add(id);
    }
  }
  return report;
}

/** Gives the rows that deserve another try in this cycle. */
async function pushRound(
  ctx: SyncCycleContext,
  selected: readonly OutboxEntry[],
  report: PushReport,
): Promise<readonly string[]> {
  const taken = await syncService.markProcessing(selected.map((row) => row.id));
  const rows = selected.filter(({ id }) => taken.has(id));
  let outcome: PushOutcome;
  try {
    outcome = await pushOperations(rows, ctx.signal);
  } catch (error) {
    return settleFailedRequest(ctx, rows, report, error);
  }
  // Also for a cycle that was given up meanwhile: until it has ended, the rows it took are its own to mark.
  const { succeeded, failed, rebasedIds } = await markPushedRows(rows, outcome);
  report.processed += outcome.results.length;
  report.succeeded += succeeded;
  report.failed += failed;
  noteOutcome(report, outcome);
  if (report.failure) await giveBack(ctx);
  return rebasedIds;
}

/** One newer record at the server may refuse a whole request; once that is settled the other rows can go. */
async function settleFailedRequest(
  ctx: SyncCycleContext,
  rows: readonly OutboxEntry[],
  report: PushReport,
  error: unknown,
): Promise<readonly string[]> {
  const settled = await handlePushConflicts(rows, error, ctx.session.storeId);
  if (settled.size === 0 && !(error instanceof LostWorkReturned))
    report.failure = error instanceof Error ? error : new Error(String(error));
  await giveBack(ctx);
  return rows.map((row) => row.id);
}

const giveBack = (ctx: SyncCycleContext) =>
  reclaimStuckProcessingSafely('Waiting to upload: the last try was interrupted', ctx);

function noteOutcome(report: PushReport, outcome: PushOutcome): void {
  const times = outcome.results.map((result) => result.server_timestamp ?? '');
  report.serverTimestamp = [report.serverTimestamp ?? '', ...times].sort().at(-1) || undefined;
  report.membershipCutoffAt = outcome.cutoff_at ?? report.membershipCutoffAt;
  if (outcome.unsent) report.failure = new Error(outcome.unsent.error);
}
