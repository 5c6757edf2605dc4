import { type SqlValue, withLocalDb } from '@/db';
import { isReturnSql } from '@/db/sale-sql';

const SALES_A_SLICE = 4000;
const PRODUCTS_A_SLICE = 500;
/** A slice of sales that finds fewer products than this costs more than asking for those products by name. */
const WORTH_A_SLICE = 200;

const SALE_LINE =
  'line.deleted_at IS NULL AND s.store_id = ?1 AND s.deleted_at IS NULL AND COALESCE(s.total_cents, 0) >= 0';
/** A sale that is written in both forms is found in `sales`. */
const TILL_LINE = `t.store_id = ?1 AND NOT EXISTS (SELECT 1 FROM sales WHERE id = t.id) AND t.deleted_at IS NULL
  AND ${isReturnSql('t')} IS NOT 1 AND line.deleted_at IS NULL`;

const newestByProduct = (lines: string) =>
  `SELECT json_group_array(json_array(id, at)) AS found FROM (SELECT id, MAX(at) AS at FROM (${lines}) GROUP BY id)`;

const IN_PERIOD_SQL = newestByProduct(`
  SELECT line.product_id AS id, s.placed_at AS at FROM sales s CROSS JOIN sale_items line ON line.sale_id = s.id
  WHERE ${SALE_LINE} AND s.placed_at >= ?2 AND s.placed_at < ?3
  UNION ALL
  SELECT line.product_id, t.created_at FROM transactions t CROSS JOIN transaction_items line ON line.transaction_id = t.id
  WHERE ${TILL_LINE} AND t.created_at >= ?2 AND t.created_at < ?3`);

const OF_PRODUCTS_SQL = newestByProduct(`
  SELECT line.product_id AS id, s.placed_at AS at FROM sale_items line CROSS JOIN sales s ON s.id = line.sale_id
  WHERE ${SALE_LINE} AND line.product_id IN (SELECT value FROM json_each(?2))
  UNION ALL
  SELECT line.product_id, t.created_at FROM transaction_items line CROSS JOIN transactions t ON t.id = line.transaction_id
  WHERE ${TILL_LINE} AND line.product_id IN (SELECT value FROM json_each(?2))`);

/**
 * When the outlet last sold each of the products. Asking product by product would read every line ever sold, most of them
 * of products that sold this week. So the sales are walked from the newest back while that finds many, and only the
 * products that are left are asked for.
 */
export async function readLastSales(storeId: string, productIds: readonly string[]): Promise<Map<string, string>> {
  const lastSales = new Map<string, string>();
  const missing = new Set(productIds);
  const take = async (sql: string, params: SqlValue[]) => {
    const answer = await withLocalDb((db) => db.getFirstAsync<{ found: string }>(sql, [storeId, ...params]));
    const found: [productId: string, at: string | null][] = JSON.parse(answer?.found ?? '[]');
    for (const [productId, at] of found) if (at && missing.delete(productId)) lastSales.set(productId, at);
  };

  let before = '9999';
  while (missing.size > 0) {
    const from = await sliceStart(storeId, before);
    const missingBefore = missing.size;
    await take(IN_PERIOD_SQL, [from, before]);
    if (from === '') return lastSales;
    if (missingBefore - missing.size < WORTH_A_SLICE) break;
    before = from;
  }

  const rest = [...missing];
  for (let at = 0; at < rest.length; at += PRODUCTS_A_SLICE) {
    await take(OF_PRODUCTS_SQL, [JSON.stringify(rest.slice(at, at + PRODUCTS_A_SLICE))]);
  }
  return lastSales;
}

/** Empty when the slice reaches the beginning of the history. */
async function sliceStart(storeId: string, before: string): Promise<string> {
  const oldest = await withLocalDb((db) =>
    db.getFirstAsync<{ at: string }>(
      `SELECT placed_at AS at FROM sales WHERE store_id = ? AND placed_at < ?
       ORDER BY placed_at DESC LIMIT 1 OFFSET ${SALES_A_SLICE}`,
      [storeId, before],
    ),
  );
  return oldest?.at ?? '';
}
