/*
 * Looks in the local database for sales that are to be uploaded but have no outbox row, and has
 * them queued again, the oldest first. Sales without the upload mark are counted and left alone.
 * Callers that arrive while a pass is running share that pass and its report. From the counts a
 * caller can tell whether another pass is needed.
 */
import { withLocalDb } from '@/db';
import { requeueTransaction } from '@/services/sales/recording/requeue-sale';
import { sqlOrphanedTransaction } from '@/services/sync/sync-apply/sale-repairs';

/** Sales queued again in one pass. */
const MOST_REQUEUED = 25;

export interface SweepReport {
  /**
   * In a finished report this equals requeued plus failed, since each sale that is taken up ends
   * as one of the two.
   */
  scanned: number;
  requeued: number;
  failed: number;
  /** Sales that look unsent but don't say that they were rung up here: they are only counted. */
  unconfirmed: number;
  /** Left for the next pass. */
  deferred: number;
}

const emptyReport = (): SweepReport => ({ scanned: 0, requeued: 0, failed: 0, unconfirmed: 0, deferred: 0 });

let hasSwept = false;
let sweeping: Promise<SweepReport> | null = null;

export const hasSweptOrphanedLocalWrites = (): boolean => hasSwept;

/**
 * Finds sales of this till that are to be sent but have lost their outbox row, and queues them again. Once for each run
 * of the application, unless it is forced. Never fails.
 */
export async function sweepOrphanedLocalWrites({ force = false } = {}): Promise<SweepReport> {
  if (hasSwept && !force) return emptyReport();
  // A forced call joins a running pass as well, so two passes never queue the same sale side by
  // side. The promise is cleared when the pass ends, and the next forced call then starts a new
  // one.
  sweeping ??= sweep()
    .then((report) => {
      hasSwept = true;
      return report;
    })
    .finally(() => {
      sweeping = null;
    });
  return sweeping;
}

async function sweep(): Promise<SweepReport> {
  const report = emptyReport();
  const orphans = await readOrphans();
  // Null means that the table could not be read. An empty list is different: the unconfirmed sales
  // are still counted then.
  if (!orphans) return report;
  report.unconfirmed = await countUnconfirmed();
  // This is 0 or 1, because the query stops at 26 rows: 40 lost sales also give 26 - 25 = 1. It
  // says that some are left, not how many.
  report.deferred = Math.max(0, orphans.length - MOST_REQUEUED);
  if (report.deferred > 0) {
    console.log('[outboxSweep] More local orphans than one pass re-queues', orphans.length, MOST_REQUEUED);
  }
  const due = orphans.slice(0, MOST_REQUEUED);
  report.scanned = due.length;
  if (due.length === 0) return report;

  console.log('[outboxSweep] Found local transactions with no outbox row', due.length);
  // One sale after the other. An error and a plain false both count as failed, and neither keeps
  // back the sales that follow.
  for (const id of due) report[(await requeue(id)) ? 'requeued' : 'failed'] += 1;
  console.log('[outboxSweep] Sweep complete', report);
  return report;
}

async function requeue(id: string): Promise<boolean> {
  try {
    return await requeueTransaction(id);
  } catch (error) {
    console.warn('[outboxSweep] Failed to re-queue transaction', id, error);
    return false;
  }
}

/**
 * Asks for one row more than a pass takes, which is enough to learn that something is left over.
 */
async function readOrphans(): Promise<string[] | null> {
  try {
    const rows = await withLocalDb((db) =>
      db.getAllAsync<{ id: string }>(
        `SELECT id FROM transactions WHERE ${sqlOrphanedTransaction('transactions')} AND COALESCE(upload_intent, 0) = 1
         ORDER BY created_at LIMIT ?`,
        [MOST_REQUEUED + 1],
      ),
    );
    return rows.map(({ id }) => id);
  } catch (error) {
    console.warn('[outboxSweep] Could not scan for orphaned transactions', error);
    return null;
  }
}

/**
 * A missing upload_intent counts as 0 here and in readOrphans, so no sale can be in both results.
 */
async function countUnconfirmed(): Promise<number> {
  try {
    const row = await withLocalDb((db) =>
      db.getFirstAsync<{ count: number }>(
        `SELECT COUNT(*) AS count FROM transactions
         WHERE ${sqlOrphanedTransaction('transactions')} AND COALESCE(upload_intent, 0) = 0`,
      ),
    );
    const count = row?.count ?? 0;
    if (count > 0) console.warn(UNCONFIRMED_WARNING, count);
    return count;
  } catch (error) {
    console.warn('[outboxSweep] Could not count unconfirmed orphans', error);
    return 0;
  }
}

const UNCONFIRMED_WARNING =
  '[outboxSweep] Transactions look un-uploaded but carry no local-origin marker — not uploading them. This usually means a server-sourced write cleared upload_intent or left synced at 0.';
