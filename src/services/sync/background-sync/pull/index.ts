/*
 * Fetches the server's changes for one sync cycle, from the change feed where the server has one
 * and otherwise by the time of the last pull. A feed that can't answer is replaced by a pull by
 * time in the same cycle; both share one `taken`, so what the feed wrote before it failed still
 * counts. A pull that doesn't run comes back as ok and skipped. The outlet is settled first, then
 * its snapshot id is read, and only then are pages asked for.
 */
import { withLocalDb } from '@/db';
import { isOplogChangefeedCapable } from '@/db/marks/oplog-cursor';
import { getOrCreateDeviceId } from '@/lib/access/device-utils';
import { normalizeId } from '@/lib/ids/normalize-id';
import { decideManualPull } from '@/lib/sync/cycle/cycle-plan';
import { clearLastPullServerCounts } from '@/services/sync/server-counts';
import { readSnapshotId } from '@/services/sync/sync-apply/pull-position';
import type { SyncCycleContext } from '../cycle-context';
import { nothingApplied } from './apply-page';
import { runLegacyLocalToSalesBackfill } from './backfill';
import { pullLegacyOperations } from './by-time';
import { pullOplogOperations } from './change-feed';
import { recoverPullCursorIfNeeded } from './cursor-recovery';
import type { PullRun } from './pull-run';
import { getLastPullAt, resolvePullCursorStoreId } from './times';
import type { PullResult } from './types';

/** Brings the server's changes for the outlet into the local tables. */
export async function pullOperations(ctx: SyncCycleContext): Promise<PullResult> {
  const result = await pullOperationsCore(ctx);
  // A failed pull doesn't get here, even if some of its pages were written.
  if (result.ok && result.processed > 0) await runLegacyLocalToSalesBackfill();
  return result;
}

async function pullOperationsCore(ctx: SyncCycleContext): Promise<PullResult> {
  const openStoreId = await resolvePullCursorStoreId();
  // Another tab may have come to the front since the cycle began: its outlet's cursor says nothing of this feed.
  const storeId = normalizeId(openStoreId) === ctx.session.storeId ? openStoreId : null;
  const decision = decideManualPull({
    userRequested: ctx.userRequested,
    hasActiveStore: Boolean(storeId),
    bootstrapRefreshed: false,
  });
  if (!storeId || !decision.runPull) {
    console.log('[backgroundSync] pullOperations: SKIPPING - No active store selected');
    return skippedPull(decision.reason);
  }

  // They speak of the data as it was before this pull, and one that goes by time brings no new ones.
  clearLastPullServerCounts(storeId);
  const run = await beginRun(ctx, storeId);
  if (!isOplogChangefeedCapable()) return pullFromCheckedTime(run);

  const feed = await pullOplogOperations(run);
  if (feed.ok || feed.localApplyFailed || ctx.signal.aborted) return feed;
  console.warn('[backgroundSync] Oplog pull failed; falling back to legacy timestamp pull', feed.error);
  const standIn = { ...run, mayBeOvertaken: true };
  // The feed's cursor stays, so the next cycle asks the feed again from there. While a recovery is
  // pending, the stored time is used without the check.
  if (!feed.recoveryPending) return pullFromCheckedTime(standIn, { keepOplogCursor: true });
  return { ...(await pullLegacyOperations(standIn, await getLastPullAt(storeId))), recoveryPending: true };
}

async function beginRun(ctx: SyncCycleContext, storeId: string): Promise<PullRun> {
  const snapshotId = await withLocalDb((db) => readSnapshotId(db, storeId));
  return { ctx, storeId, snapshotId, deviceId: await getOrCreateDeviceId(), taken: nothingApplied() };
}

async function pullFromCheckedTime(run: PullRun, options: { keepOplogCursor?: boolean } = {}): Promise<PullResult> {
  const { ctx, storeId } = run;
  const check = await recoverPullCursorIfNeeded(await getLastPullAt(storeId), { storeId, guard: ctx, ...options });
  if (check.deferredSelling) return { ...skippedPull(), deferredSelling: true };
  const { userRequested } = ctx;
  const decision = decideManualPull({ userRequested, hasActiveStore: true, bootstrapRefreshed: check.skipPull });
  if (!decision.runPull) return skippedPull(decision.reason);
  // A download during the check gave the outlet a new snapshot id. With the old run its pages
  // would count as outdated and end the pull, so a new run is begun.
  return pullLegacyOperations(check.skipPull ? await beginRun(ctx, storeId) : run, check.cursor);
}

/** The reason is for people, and the cycle's callers go by its very words. */
function skippedPull(reason?: string | null): PullResult {
  return { processed: 0, ok: true, skipped: true, error: reason ?? undefined };
}
