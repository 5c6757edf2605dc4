import type { LocalDb } from '@/db';
import type { InventoryAdjustmentRow } from '@/db/schema/rows';
import { findFloorLocationId, markStockReloadOwed } from '@/db/stock';
import { nowIso } from '@/lib/dates/time';

/**
 * Movements that travelled inside a return or a void which the server refused, so that it has none of them: they go, and
 * nothing is sent.
 */
export async function dropMovements(
  db: LocalDb,
  storeId: string,
  cause: { type: 'return' | 'void'; id: string },
): Promise<void> {
  const named = 'FROM inventory_adjustments WHERE store_id = ? AND reference_type = ? AND reference_id = ?';
  const params = [storeId, cause.type, cause.id];
  const movements = await db.getAllAsync<InventoryAdjustmentRow>(`SELECT * ${named}`, params);
  const floorId = await findFloorLocationId(db, storeId);
  const now = nowIso();
  for (const { product_id: productId, location_id, quantity_change: change } of movements) {
    const placeId = location_id ?? floorId;
    const values = [change ?? 0, now, productId];
    await db.runAsync(
      `UPDATE inventory_balances SET quantity_base = quantity_base - ?, updated_at = ?
       WHERE product_id = ? AND store_id = ? AND location_id = ?`,
      [...values, storeId, placeId],
    );
    if (placeId !== floorId) continue;
    await db.runAsync(
      'UPDATE inventory SET quantity = quantity - ?, updated_at = ? WHERE product_id = ? AND store_id = ?',
      [...values, storeId],
    );
    await db.runAsync('UPDATE products SET stock_quantity = stock_quantity - ?, updated_at = ? WHERE id = ?', values);
  }
  await db.runAsync(`DELETE ${named}`, params);
  // A figure that was pulled while they stood still in the outbox lacks their goods already.
  await markStockReloadOwed(db, storeId);
}
