import { withLocalDb } from '@/db';

/** True for an outlet that has nothing to sell yet. */
export async function hasNoProducts(storeId: string): Promise<boolean> {
  const sql = `SELECT 1 FROM store_products WHERE store_id = ?1 UNION ALL SELECT 1 FROM products WHERE store_id = ?1 LIMIT 1`;
  return !(await withLocalDb((db) => db.getFirstAsync(sql, [storeId])));
}
