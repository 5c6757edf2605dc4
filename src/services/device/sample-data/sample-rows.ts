/*
 * Finds the ids of a store's sample rows and of the sales made from them. Both functions only
 * read, through the handle they are given, so clearing can call them inside its own write.
 */
import type { ReadDb } from '@/db';

export async function readSampleIds(db: ReadDb, storeId: string) {
  const idsIn = async (table: string) => {
    const sql = `SELECT id FROM ${table} WHERE store_id = ? AND is_demo = 1 AND deleted_at IS NULL`;
    return (await db.getAllAsync<{ id: string }>(sql, [storeId])).map(({ id }) => id);
  };
  return {
    products: await idsIn('products'),
    categories: await idsIn('product_categories'),
    customers: await idsIn('customers'),
  };
}

/** Sales of nothing but samples. One that stands on somebody's account is real money, and none of them. */
export async function readSampleSaleIds(db: ReadDb, storeId: string): Promise<string[]> {
  // Unlike readSampleIds, this includes samples already marked deleted, so their sales are still
  // found.
  const samples = 'SELECT id FROM products WHERE store_id = ?1 AND is_demo = 1';
  // A line without a product becomes '' and so counts as something other than a sample, which
  // keeps its whole sale. With a bare NULL the NOT IN would not be true and the line would be
  // overlooked.
  const sales = await db.getAllAsync<{ id: string }>(
    `SELECT DISTINCT line.transaction_id AS id FROM transaction_items line WHERE line.product_id IN (${samples})
       AND NOT EXISTS (SELECT 1 FROM transaction_items other WHERE other.transaction_id = line.transaction_id
         AND COALESCE(other.product_id, '') NOT IN (${samples}))
       AND NOT EXISTS (SELECT 1 FROM credit_transactions WHERE transaction_id = line.transaction_id)`,
    [storeId],
  );
  return sales.map(({ id }) => id);
}
