import { withLocalDb } from '@/db';
import { syncService } from '@/services/sync/outbox';
import { healUnconfirmedTransactionOrphans, reconcileSalesSyncedFlag } from '@/services/sync/sync-apply/sale-repairs';
import { localDataEvents } from '@/stores/local-data-events';
import type { SyncCycleContext } from '../cycle-context';
import { sweepOrphanedLocalWrites } from './outbox-sweep';

let hasLookedThrough = false;
let maySalesBeLost = true;

/**
 * Gets the outbox ready for a push: what got stuck goes again or to a person, and changes that a later one makes
 * needless stay here. After most sales there is nothing to do but to look.
 */
export async function tidyOutbox({ session }: Pick<SyncCycleContext, 'session'>): Promise<void> {
  const { storeId, userId } = session;
  if (maySalesBeLost) await requeueLostSales();
  if (!hasLookedThrough)
    hasLookedThrough = await runEach([healUnconfirmedTransactionOrphans, reconcileSalesSyncedFlag]);
  const { unsent, stopped } = await countRows();
  if (unsent > 0) await runEach([syncService.stampQueueOwnerStores, syncService.retireOvertakenEdits]);
  if (stopped > 0) {
    await runEach([
      // Those that a fault stopped get their new chance before the limit of tries hands the rest to a person.
      syncService.reclaimServerFaultRows,
      syncService.reclaimLocalSchemaFaultRows,
      () => syncService.recheckLegacyOperationalRefusals(storeId),
      () => syncService.recheckCatalogPermissionRows(storeId, userId),
      () => syncService.autoResolveRefusedAllocationCreates(storeId),
      syncService.escalateExhaustedPushRows,
      syncService.promoteBlockedPendingRows,
      restoreWalkInCustomers,
    ]);
  } else if (await syncService.isLocalSchemaFaultStuck()) {
    // The change that asked for an update has gone another way: this pass takes the request back.
    await runEach([syncService.reclaimLocalSchemaFaultRows]);
  }
  if (unsent > 1) {
    await runEach([
      syncService.compactDuplicateCustomerUpdates,
      syncService.compactDuplicateOrderUpdates,
      () => syncService.compactIdenticalUnitUpdates(storeId),
    ]);
  }
}

/** A sale without its outbox row is in no list of waiting changes, and a till may run for weeks without a restart. */
async function requeueLostSales(): Promise<void> {
  const { deferred, failed } = await sweepOrphanedLocalWrites({ force: true });
  maySalesBeLost = deferred + failed > 0;
}

/** True when all went well. One that fails, on a table that lacks a column say, must not keep back the sales that wait. */
async function runEach(passes: readonly (() => Promise<unknown>)[]): Promise<boolean> {
  let areAllDone = true;
  for (const pass of passes) {
    try {
      await pass();
    } catch (error) {
      console.warn('[backgroundSync] The outbox could not be put in order', error);
      areAllDone = false;
    }
  }
  return areAllDone;
}

async function restoreWalkInCustomers(): Promise<void> {
  const restored = await syncService.reconcileDefaultCustomerRemovalRows();
  if (restored.length === 0) return;
  localDataEvents.emit({ source: 'background-sync', reason: 'walk-in-customer-restored', tables: ['customers'] });
}

/** Unsent rows, and how many of them something has kept from being sent. */
async function countRows(): Promise<{ unsent: number; stopped: number }> {
  const counts = await withLocalDb((db) =>
    db.getFirstAsync<{ unsent: number; stopped: number }>(
      `SELECT COUNT(*) AS unsent, COUNT(COALESCE(retry_policy_reason, last_error)) AS stopped
       FROM sync_queue WHERE sync_status IN ('pending', 'failed')`,
    ),
  );
  return counts ?? { unsent: 0, stopped: 0 };
}
