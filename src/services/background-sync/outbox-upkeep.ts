import { withLocalDb } from '@/db';
import { healUnconfirmedTransactionOrphans, reconcileSalesSyncedFlag } from '@/services/sync-apply/sale-repairs';
import { syncService } from '@/services/sync-service';
import { localDataEvents } from '@/stores/local-data-events';
import type { SyncCycleContext } from './cycle-context';
import { sweepOrphanedLocalWrites } from './outbox-sweep';

let hasLookedThrough = false;

/**
 * Gets the outbox ready for a push: what got stuck goes again or to a person, and changes that a later one makes
 * needless stay here. After most sales there is nothing to do but to look.
 */
export async function tidyOutbox({ session }: SyncCycleContext): Promise<void> {
  const { storeId, userId } = session;
  if (!hasLookedThrough) {
    await syncService.stampQueueOwnerStores();
    await sweepOrphanedLocalWrites();
    await healUnconfirmedTransactionOrphans();
    await reconcileSalesSyncedFlag();
    hasLookedThrough = true;
  }
  const { unsent, stopped } = await countRows();
  if (stopped > 0) {
    // Those that a fault stopped get their new chance before the limit of tries hands the rest to a person.
    await syncService.reclaimServerFaultRows();
    await syncService.reclaimLocalSchemaFaultRows();
    await syncService.recheckLegacyOperationalRefusals(storeId);
    await syncService.recheckCatalogPermissionRows(storeId, userId);
    await syncService.autoResolveRefusedAllocationCreates(storeId);
    await syncService.escalateExhaustedPushRows();
    await syncService.promoteBlockedPendingRows();
    await restoreWalkInCustomers();
  }
  if (unsent > 1) {
    await syncService.compactDuplicateCustomerUpdates();
    await syncService.compactDuplicateOrderUpdates();
    await syncService.compactIdenticalUnitUpdates(storeId);
  }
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
