import type { LocalDb } from '@/db';
import type { PulledChange } from '@/db/marks/oplog-cursor';
import { chunkList } from '@/db/sql-helpers';
import { secureStorage } from '@/lib/access/secure-storage';
import { inPageTransaction, sortChangesByDependencyHierarchy } from './apply-changes';
import { recordDeferredPullChange } from './dead-letters';
import { unlessOvertaken } from './overtaken';
import { closePage, openPage, type PageContext, readRowChanges } from './page';
import type { Outcomes, Page, RowChange } from './row-change';

/** So many changes are written in one transaction; a cashier who saves a sale meanwhile waits for no more than that. */
const CHANGES_A_TRANSACTION = 500;

/** What pages of changes did. */
export interface PullBatchResult {
  /** Changes applied. */
  processed: number;
  changedTables: Set<string>;
  entityIds: Set<string>;
  /** Whose stock changed; null once a change has not said so. */
  stockProductIds: Set<string> | null;
  /** A change that failed could not even be kept for later: the page has to come again. */
  hadApplyErrors: boolean;
}

export const nothingApplied = (): PullBatchResult => ({
  processed: 0,
  changedTables: new Set(),
  entityIds: new Set(),
  stockProductIds: new Set(),
  hadApplyErrors: false,
});

export interface BatchOptions {
  /** Where it counts: what was written before a page broke off is counted, too. */
  taken?: PullBatchResult;
  /** The changes may be older than the rows here. */
  mayBeOvertaken?: boolean;
  /** Asked before each transaction; it ends the page by throwing. */
  assertGoesOn?: () => Promise<void>;
  /** Asked inside each transaction, where no other tab can write any more; true leaves its changes out. */
  isOutdated?: (db: LocalDb) => Promise<boolean>;
}

/** Writes a page of the server's changes. A page that fails has to come again, even if a part of it was written. */
export async function applyPullChangeBatch(
  pulled: readonly PulledChange[],
  { taken = nothingApplied(), mayBeOvertaken = false, assertGoesOn, isOutdated }: BatchOptions = {},
): Promise<PullBatchResult> {
  const storeId = await secureStorage.getCurrentStoreId();
  const changes = readRowChanges(pulled, storeId);
  const ordered = sortChangesByDependencyHierarchy(changes);
  const tables = [...new Set(ordered.map(({ table }) => table))];
  console.log('[backgroundSync] Processing tables in dependency order:', tables);
  for (const part of chunkList(ordered, CHANGES_A_TRANSACTION)) {
    await assertGoesOn?.();
    await applyPart(part, { storeId, changes, mayBeOvertaken, isOutdated }, taken);
  }
  return taken;
}

async function applyPart(
  part: readonly RowChange[],
  { mayBeOvertaken, isOutdated, ...context }: PageContext & Pick<BatchOptions, 'mayBeOvertaken' | 'isOutdated'>,
  taken: PullBatchResult,
): Promise<void> {
  const written = await inPageTransaction('pull:applyBatch', async (db, apply) => {
    if (await isOutdated?.(db)) return null;
    const page = await openPage(db, part, context);
    const outcomes = await (mayBeOvertaken ? unlessOvertaken(apply) : apply)(page, part);
    await closePage(page);
    return { outcomes, isEveryFailureKept: await keepFailures(page, outcomes) };
  });
  if (!written) return;
  taken.hadApplyErrors ||= !written.isEveryFailureKept;
  for (const [change, outcome] of written.outcomes) {
    if (outcome !== 'applied') continue;
    taken.processed += 1;
    taken.changedTables.add(change.table);
    if (change.id) taken.entityIds.add(change.id);
    if (change.table === 'inventory' || change.table === 'inventory_balances') noteStockOf(change, taken);
  }
}

/** Every sale comes back as a change of stock, and the register would otherwise read that of all products. */
function noteStockOf({ row }: RowChange, taken: PullBatchResult): void {
  if (row.product_id) taken.stockProductIds?.add(String(row.product_id));
  else taken.stockProductIds = null;
}

async function keepFailures({ db }: Page, outcomes: Outcomes): Promise<boolean> {
  const failed: { change: RowChange; message: string }[] = [];
  for (const [change, outcome] of outcomes) {
    if (typeof outcome === 'object') failed.push({ change, message: outcome.error });
  }
  try {
    await recordDeferredPullChange(db, failed);
    return true;
  } catch (error) {
    console.error('[backgroundSync] CRITICAL: Failed to write to DLQ:', error);
    return false;
  }
}
