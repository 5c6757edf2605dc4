import { withLocalDb } from '@/db';

export interface OutletRowCounts {
  products: number;
  customers: number;
  sales: number;
}

/** How much of an outlet this device holds. */
export async function countOutletRows(storeId: string): Promise<OutletRowCounts> {
  const counts = await withLocalDb((db) =>
    db.getFirstAsync<OutletRowCounts>(
      `SELECT
         (SELECT count(*) FROM products p WHERE p.deleted_at IS NULL AND (p.store_id = ?1
            OR p.id IN (SELECT product_id FROM store_products WHERE store_id = ?1 AND is_active = 1))) AS products,
         (SELECT count(*) FROM customers WHERE store_id = ?1 AND deleted_at IS NULL) AS customers,
         (SELECT count(*) FROM transactions WHERE store_id = ?1 AND deleted_at IS NULL) AS sales`,
      [storeId],
    ),
  );
  return counts ?? { products: 0, customers: 0, sales: 0 };
}
