import { withLocalDb } from '@/db';

/** Whether the outlet's whole ledger on this device knows a movement of the product. A count that found none is none. */
export async function hasStockHistory(storeId: string, productId: string): Promise<boolean> {
  const movement = await withLocalDb((db) =>
    db.getFirstAsync(
      'SELECT 1 FROM inventory_adjustments WHERE product_id = ? AND store_id = ? AND quantity_change IS NOT 0 LIMIT 1',
      [productId, storeId],
    ),
  );
  return movement !== null;
}
