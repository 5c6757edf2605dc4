import { getLocalDb, withLocalDb } from '@/db';
import { readAppState, writeAppState } from '@/db/app-state';
import { withDbTransaction } from '@/db/db-queue';
import { withDbTurn } from '@/db/db-turn';
import { forgetOldPaidCarts } from '@/db/marks/paid-carts';
import { addObservabilityBreadcrumb } from '@/lib/diagnostics/error-reporting';
import { syncService } from '@/services/sync/outbox';
import { hasOpenSale } from '@/stores/till';
import { readOutletPullFreshnessAt } from '../pull/times';

const PURGE_LAST_RUN_KEY = 'sync:queue_purged_at';
const DAY_MS = 24 * 3_600_000;
const PURGE_INTERVAL_MS = DAY_MS;
/** Long enough for support to see what was sent last week, and for a server that comes back from a copy to get it again. */
const SYNCED_ROW_RETENTION_MS = 7 * DAY_MS;
/** The week of a busy till. A sale is one row of 2 kB. */
const PURGE_MAX_SYNCED_ROWS = 10_000;
/** Fewer rows don't make the file smaller. */
const PURGE_CHECKPOINT_THRESHOLD = 500;

/** Clears away outbox rows that the server has had for a while: once a day, and never while a sale is open. */
export async function maybePurgeSyncedQueueDaily(): Promise<void> {
  if (hasOpenSale()) return;
  const now = Date.now();
  const lastRun = Date.parse((await withLocalDb((db) => readAppState(db, PURGE_LAST_RUN_KEY))) ?? '');
  const sinceMs = now - lastRun;
  // A run in the future was noted by a clock that has been set since.
  if (sinceMs >= 0 && sinceMs < PURGE_INTERVAL_MS) return;

  // While nobody hears from the server, it may come back from a copy and need them again.
  const heardAt = Date.parse((await readOutletPullFreshnessAt()) ?? '');
  const cutoff = new Date(Math.min(now, heardAt || now) - SYNCED_ROW_RETENTION_MS).toISOString();
  const purged = await syncService.purgeSynced(cutoff, { maxSyncedRows: PURGE_MAX_SYNCED_ROWS });
  await withDbTransaction(async (db) => {
    await forgetOldPaidCarts(db, now);
    await writeAppState(db, PURGE_LAST_RUN_KEY, new Date(now).toISOString());
  }, 'purge:last-run');
  if (purged >= PURGE_CHECKPOINT_THRESHOLD) await shrinkWriteAheadLog();
  if (purged === 0) return;
  console.log(`[backgroundSync] Purged ${purged} synced sync_queue rows`);
  addObservabilityBreadcrumb({ category: 'sync', message: 'purge-synced-queue', data: { purged } });
}

/** Not inside a transaction, where SQLite refuses it. */
async function shrinkWriteAheadLog(): Promise<void> {
  await withDbTurn('maintenance', 'purge:checkpoint', async () => {
    await (await getLocalDb()).execAsync('PRAGMA wal_checkpoint(TRUNCATE)');
  });
}
