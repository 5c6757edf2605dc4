import { withLocalDb } from '@/db';
import { withDbTransaction } from '@/db/db-queue';
import { nowIso } from '@/lib/dates/time';
import { assertCanMutateOffline } from '@/services/access/offline-policy';
import { requestSync } from '@/services/sync/background-sync';
import { syncService } from '@/services/sync/sync-service';
import { localDataEvents } from '@/stores/local-data-events';

export interface ShelfLabel {
  id: string;
  name: string;
}

export function listShelfLabels(storeId: string): Promise<ShelfLabel[]> {
  return withLocalDb((db) =>
    db.getAllAsync<ShelfLabel>(
      `SELECT id, name FROM product_categories
       WHERE store_id = ? AND deleted_at IS NULL
       ORDER BY name COLLATE NOCASE`,
      [storeId],
    ),
  );
}

export async function renameShelfLabel(storeId: string, id: string, name: string): Promise<void> {
  await assertCanMutateOffline();
  await withDbTransaction(async (db) => {
    await db.runAsync('UPDATE product_categories SET name = ?, updated_at = ? WHERE id = ? AND store_id = ?', [
      name,
      nowIso(),
      id,
      storeId,
    ]);
    await syncService.enqueue(
      {
        entityType: 'product_categories',
        entityId: id,
        operation: 'update',
        payload: { id, store_id: storeId, name },
      },
      { db, assertPolicy: false },
    );
  }, `renameShelfLabel:${id}`);
  localDataEvents.emit({ source: 'local-write', reason: 'shelf-label-renamed', tables: ['product_categories'] });
  requestSync();
}
