import { withLocalDb } from '@/db';
import { nowIso } from '@/lib/dates/time';
import { writeLocally } from '@/services/local-write';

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

export function renameShelfLabel(storeId: string, id: string, name: string): Promise<void> {
  return writeLocally({ reason: 'shelf-label-renamed', tables: ['product_categories'] }, async ({ db, enqueue }) => {
    await db.runAsync('UPDATE product_categories SET name = ?, updated_at = ? WHERE id = ? AND store_id = ?', [
      name,
      nowIso(),
      id,
      storeId,
    ]);
    await enqueue({
      entityType: 'product_categories',
      entityId: id,
      operation: 'update',
      payload: { id, store_id: storeId, name },
    });
  });
}
