import type { PulledChange } from '@/db/oplog-cursor';
import { chunkList } from '@/db/sql-helpers';
import { inPageTransaction, sortChangesByDependencyHierarchy } from './apply-changes';
import { writeDeadLetters } from './dead-letters';
import { closePage, openPage, type PageContext, readOpenStoreId, readRowChanges } from './page';
import type { Outcomes, Page, RowChange } from './row-change';

/** So many changes are written in one transaction; a cashier who saves a sale meanwhile waits for no more than that. */
const CHANGES_A_TRANSACTION = 500;

/** What a page of changes did. */
export interface PullBatchResult {
  /** Changes applied. */
  processed: number;
  changedTables: Set<string>;
  entityIds: Set<string>;
  /** A change that failed could not even be kept for later: the page has to come again. */
  hadApplyErrors: boolean;
}

export const nothingApplied = (): PullBatchResult => ({
  processed: 0,
  changedTables: new Set(),
  entityIds: new Set(),
  hadApplyErrors: false,
});

/** Writes a page of the server's changes. Fails when nothing could be written; the page then has to come again, too. */
export async function applyPullChangeBatch(pulled: readonly PulledChange[]): Promise<PullBatchResult> {
  const result = nothingApplied();
  const storeId = await readOpenStoreId();
  const changes = readRowChanges(pulled, storeId);
  for (const part of chunkList(sortChangesByDependencyHierarchy(changes), CHANGES_A_TRANSACTION)) {
    await applyPart(part, { storeId, changes }, result);
  }
  return result;
}

async function applyPart(part: readonly RowChange[], context: PageContext, result: PullBatchResult): Promise<void> {
  const { outcomes, isEveryFailureKept } = await inPageTransaction('pull:applyBatch', async (db, apply) => {
    const page = await openPage(db, part, context);
    const outcomes = await apply(page, part);
    await closePage(page);
    return { outcomes, isEveryFailureKept: await keepFailures(page, outcomes) };
  });
  result.hadApplyErrors ||= !isEveryFailureKept;
  for (const [change, outcome] of outcomes) {
    if (outcome !== 'applied') continue;
    result.processed += 1;
    result.changedTables.add(change.table);
    if (change.id) result.entityIds.add(change.id);
  }
}

async function keepFailures({ db }: Page, outcomes: Outcomes): Promise<boolean> {
  const failed = [...outcomes].flatMap(([change, outcome]) =>
    typeof outcome === 'object' ? [{ change, message: outcome.error }] : [],
  );
  try {
    await writeDeadLetters(db, failed);
    return true;
  } catch (error) {
    console.error('[backgroundSync] CRITICAL: Failed to write to DLQ:', error);
    return false;
  }
}
