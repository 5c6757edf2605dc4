import type { LocalDb } from '@/db';
import { withDbTransaction } from '@/db/db-queue';
import type { PulledChange } from '@/db/marks/oplog-cursor';
import { errorText } from '@/db/sql-helpers';
import { deviceDenialReason } from '@/lib/access/device-access';
import { currentSyncStoreId, syncService } from '@/services/sync/outbox';
import { type PullPosition, readSnapshotId, writePullPosition } from '@/services/sync/sync-apply/pull-position';
import { localDataEvents } from '@/stores/local-data-events';
import { CYCLE_ABORTED_MESSAGE, type SyncCycleContext } from '../cycle-context';
import { isSyncPaused, requestFollowUpSync } from '../index';
import { applyPullChangeBatch, type PullBatchResult } from './apply-page';
import { runSilentDeadLetterReplay } from './replay';
import { MEMBERSHIP_PULL_TABLES } from './tables';
import type { PullResult } from './types';

/** One way through the server's changes, page by page. */
export interface PullRun {
  readonly ctx: SyncCycleContext;
  /** The outlet whose changes are pulled. */
  readonly storeId: string;
  readonly deviceId: string;
  /** The snapshot of the outlet that its pages are laid on. */
  readonly snapshotId: string | null;
  /** What it has taken in so far. */
  readonly taken: PullBatchResult;
  /** It stands in for the change feed, which has brought some of the changes already and brings the others again. */
  readonly mayBeOvertaken?: boolean;
}

type PullEnd = Omit<PullResult, 'processed'>;

/** Ends a pull before its last page. */
export class PullStopped extends Error {
  override name = 'PullStopped';

  constructor(readonly end: PullEnd) {
    super(end.error ?? 'The pull was stopped');
  }
}

const ABORTED: PullEnd = { ok: false, error: CYCLE_ABORTED_MESSAGE };
const PAUSED: PullEnd = { ok: true, skipped: true, recoveryPending: true };
const OUTLET_CHANGED: PullEnd = { ok: true, skipped: true };
const OUTLET_DOWNLOADED: PullEnd = { ok: true, skipped: true };
/** What the pull came for is still to be had. */
const INTERRUPTIONS = [PAUSED, OUTLET_CHANGED, OUTLET_DOWNLOADED];
/** The next cycle goes on from here. */
export const MORE_WAITS: PullEnd = { ok: true, hasMore: true };
const NOT_SAVED: PullEnd = {
  ok: false,
  localApplyFailed: true,
  error: 'Changes from the store could not be saved on this device. They are downloaded again with the next sync.',
};

/**
 * Call it after every wait: what comes from the server may only be written while the cycle and its outlet stand, and
 * not over a download that began meanwhile. `discarded` names what is lost otherwise.
 */
export async function assertPullGoesOn({ ctx }: Pick<PullRun, 'ctx'>, discarded?: string): Promise<void> {
  const storeId = await currentSyncStoreId();
  const stop = (end: PullEnd, why: string) => {
    if (discarded) console.log(`[backgroundSync] ${discarded} discarded — ${why}`);
    return new PullStopped(end);
  };
  if (ctx.signal.aborted) throw stop(ABORTED, 'sync cycle aborted');
  if (isSyncPaused()) throw stop(PAUSED, 'sync paused');
  if (storeId !== ctx.session.storeId) throw stop(OUTLET_CHANGED, 'another outlet is open');
}

/** Writes one page, and then the position behind it. When that fails, the pull ends and the page comes again. */
export async function takeIn(run: PullRun, changes: readonly PulledChange[], position: PullPosition): Promise<void> {
  await writePage(run, changes);
  if (!position.cursor && !position.time) return;
  const hasMoved = await withDbTransaction(async (db) => {
    if (await hasNewSnapshot(db, run)) return false;
    await writePullPosition(db, run.storeId, position);
    return true;
  }, `pull:position:${run.storeId}`);
  if (!hasMoved) throw new PullStopped(OUTLET_DOWNLOADED);
}

async function hasNewSnapshot(db: LocalDb, { storeId, snapshotId }: PullRun): Promise<boolean> {
  return (await readSnapshotId(db, storeId)) !== snapshotId;
}

async function writePage(run: PullRun, changes: readonly PulledChange[]): Promise<void> {
  if (changes.length === 0) return;
  const { taken, mayBeOvertaken } = run;
  try {
    await applyPullChangeBatch(changes, {
      taken,
      mayBeOvertaken,
      assertGoesOn: () => assertPullGoesOn(run),
      isOutdated: (db) => hasNewSnapshot(db, run),
    });
  } catch (error) {
    if (error instanceof PullStopped) throw error;
    console.error('[backgroundSync] Pulled page failed:', error);
    throw new PullStopped({ ...NOT_SAVED, failure: error });
  }
  if (taken.hadApplyErrors) throw new PullStopped(NOT_SAVED);
}

/** Pulls all pages and lets the rest of the application know. Never fails: the result says what went wrong. */
export async function runPull(run: PullRun, pullPages: () => Promise<void>, onFailure: (error: unknown) => void) {
  const end = await pullPages().then(
    (): PullEnd => ({ ok: true }),
    (error: unknown): PullEnd => {
      if (error instanceof PullStopped) return error.end;
      if (run.ctx.signal.aborted) return ABORTED;
      onFailure(error);
      return { ok: false, error: errorText(error), failure: error, terminalDeviceDenial: deviceDenialReason(error) };
    },
  );
  announce(run);
  if (INTERRUPTIONS.includes(end)) requestFollowUpSync();
  const isThrough = end.ok ? !end.skipped : end.localApplyFailed;
  if (isThrough && !run.ctx.signal.aborted) await settleWhatWaited(run);
  return { processed: run.taken.processed, ...end };
}

/** Also for a pull that ended early: screens must not go on showing what has been overwritten. */
function announce({ taken }: PullRun): void {
  if (taken.changedTables.size === 0) return;
  const products = taken.stockProductIds?.size ? { productIds: [...taken.stockProductIds] } : null;
  localDataEvents.emit({
    source: 'background-sync',
    reason: 'pull:applied',
    tables: [...taken.changedTables],
    ...products,
  });
}

async function settleWhatWaited({ taken, ctx, storeId }: PullRun): Promise<void> {
  await releasePullGateBWaiters(taken.changedTables, taken.entityIds, storeId);
  if (ctx.signal.aborted) return;
  const { replayedTables } = await runSilentDeadLetterReplay();
  if (replayedTables.length === 0) return;
  localDataEvents.emit({ source: 'background-sync', reason: 'dlq:replayed', tables: replayedTables });
}

/** Unsent changes may have waited for records that have come now, or for somebody's rights. */
async function releasePullGateBWaiters(
  tables: ReadonlySet<string>,
  entityIds: ReadonlySet<string>,
  storeId: string,
): Promise<void> {
  if (tables.size === 0 && entityIds.size === 0) return;
  try {
    let released = await syncService.releaseGateBWaitingRows({
      kind: 'parent_sync',
      entityTypes: [...tables],
      entityIds: [...entityIds],
      storeId,
    });
    if (MEMBERSHIP_PULL_TABLES.some((table) => tables.has(table))) {
      released += await syncService.releaseGateBWaitingRows({ kind: 'membership_event', storeId });
    }
    if (released > 0) requestFollowUpSync();
  } catch (error) {
    console.warn('[backgroundSync] Failed to release GATE-B waiting rows after pull', error);
  }
}
