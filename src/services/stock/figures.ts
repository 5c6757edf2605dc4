/*
 * Builds the SQL statements that set a product's stock figures at an outlet, and leaves running
 * them to the caller. The quantity replaces the stored one and is not added to it, so the final
 * total has to be worked out first.
 */
import type { SqlStatement } from '@/db';

interface ProductAtOutlet {
  storeId: string;
  productId: string;
}

export function placeBalance(
  at: ProductAtOutlet & { locationId: string },
  quantity: number,
  time: string,
): SqlStatement {
  return {
    sql: `INSERT INTO inventory_balances (product_id, store_id, location_id, quantity_base, updated_at) VALUES (?, ?, ?, ?, ?)
      ON CONFLICT(product_id, store_id, location_id)
      DO UPDATE SET quantity_base = excluded.quantity_base, updated_at = excluded.updated_at`,
    params: [at.productId, at.storeId, at.locationId, quantity, time],
  };
}

/** The older floor figure, and its copy in the product's row. */
export function floorFigures({ storeId, productId }: ProductAtOutlet, quantity: number, time: string): SqlStatement[] {
  // The first statement creates a missing figure, while the second only changes a product that
  // already exists. Both take the same quantity and time, so run together they leave figure and
  // copy equal.
  return [
    {
      sql: `INSERT INTO inventory (product_id, store_id, quantity, updated_at) VALUES (?, ?, ?, ?)
        ON CONFLICT(product_id, store_id) DO UPDATE SET quantity = excluded.quantity, updated_at = excluded.updated_at`,
      params: [productId, storeId, quantity, time],
    },
    { sql: 'UPDATE products SET stock_quantity = ?, updated_at = ? WHERE id = ?', params: [quantity, time, productId] },
  ];
}
