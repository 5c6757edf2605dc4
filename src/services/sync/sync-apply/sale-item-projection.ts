import type { LocalDb } from '@/db/driver/types';
import { applyMappedRows, mapRows } from '@/db/mapped-row';
import { chunkList, errorText } from '@/db/sql-helpers';
import { writeRows } from '@/db/write-rows';
import { nowIso } from '@/lib/dates/time';
import type { ServerRow } from '@/lib/values/server-row';

/**
 * A sale, its till transaction and its marketplace order share one id, and the lines of each may stand in `sale_items`:
 * copies of the order's lines, lines that the server sent, and lines made here from the till's. Two kinds together would
 * count everything twice. So one kind stays: the order's lines before the server's, the server's before the till's.
 */

/** Sales whose lines changed, each with the time to write. A sale is put right once, however many lines arrived. */
export type SaleItemProjectionBatch = Map<string, string>;

export function createSaleItemProjectionBatch(): SaleItemProjectionBatch {
  return new Map();
}

export function deferSaleItemProjection(
  batch: SaleItemProjectionBatch,
  saleId: string | null | undefined,
  projectedAt: string,
): void {
  if (saleId) batch.set(saleId, projectedAt);
}

export interface SwallowedProjectionError {
  saleId: string;
  error: string;
}

interface FlushOptions {
  swallowErrors?: boolean;
  onSwallowed?: (failures: SwallowedProjectionError[]) => void;
}

/** Gives the number of sales put right. One that fails doesn't keep the others from it. */
export async function flushSaleItemProjectionBatch(
  db: LocalDb,
  batch: SaleItemProjectionBatch,
  { swallowErrors, onSwallowed }: FlushOptions = {},
): Promise<number> {
  const sales = [...batch];
  batch.clear();
  try {
    await reconcileSaleItemProjections(db, sales);
    return sales.length;
  } catch {
    // Somewhere among them is one that fails: find it by taking each alone.
  }

  const errors: unknown[] = [];
  const swallowed: SwallowedProjectionError[] = [];
  for (const [saleId, projectedAt] of sales) {
    try {
      await reconcileSaleItemProjections(db, [[saleId, projectedAt]]);
    } catch (error) {
      errors.push(error);
      if (!swallowErrors) continue;
      console.warn('[sale-item-projection] reconcile failed for sale', saleId, error);
      swallowed.push({ saleId, error: errorText(error) });
    }
  }
  if (errors.length > 0 && !swallowErrors) throw errors[0];
  if (swallowed.length > 0) onSwallowed?.(swallowed);
  return sales.length - errors.length;
}

/** True when the sale takes its lines from an order, or when doubled lines were removed. */
export async function reconcileMarketplaceSaleItemProjection(
  db: LocalDb,
  saleId: string,
  projectedAt = nowIso(),
): Promise<boolean> {
  return saleId ? reconcileSaleItemProjections(db, [[saleId, projectedAt]]) : false;
}

/** True when any of the sales takes its lines from an order or had doubled ones. */
export async function reconcileSaleItemProjections(
  db: LocalDb,
  sales: readonly (readonly [saleId: string, projectedAt: string])[],
): Promise<boolean> {
  let changed = false;
  for (const page of chunkList(sales, SALES_A_PAGE)) {
    const times = new Map(page);
    const saleIds = JSON.stringify([...times.keys()]);
    const timeOf = (saleId: string) => times.get(saleId) ?? nowIso();

    const orderItems = await db.getAllAsync<OrderItem>(ORDER_ITEMS_SQL, [saleIds]);
    const copies = orderItems.map((item) => ({ ...item, sale_id: item.order_id, updated_at: timeOf(item.order_id) }));
    await applyMappedRows(db, ORDER_ITEM_COPIES, copies, nowIso());

    const doubled = await db.getAllAsync<{ id: string; sale_id: string }>(DOUBLED_LINES_SQL, [saleIds]);
    await writeRows(db, REMOVE_LINE_SQL, doubled, ({ id, sale_id }) => [timeOf(sale_id), timeOf(sale_id), id, sale_id]);
    changed ||= orderItems.length > 0 || doubled.length > 0;
  }
  return changed;
}

const SALES_A_PAGE = 1000;

type OrderItem = ServerRow & { id: string; order_id: string };

const live = (alias: string) => `COALESCE(${alias}.deleted_at, '') = ''`;

const ORDER_ITEMS_SQL = `
  SELECT item.* FROM json_each(?) AS touched
  CROSS JOIN order_items AS item ON item.order_id = touched.value
  WHERE ${live('item')}`;

/** SQL condition: the sale with this id takes its lines from an order. */
export const sqlHasOrderLines = (saleId: string) =>
  `EXISTS (SELECT 1 FROM order_items AS item WHERE item.order_id = ${saleId} AND ${live('item')})`;

const orderItemOf = (line: string) => `EXISTS (
  SELECT 1 FROM order_items AS item WHERE item.id = ${line}.id AND item.order_id = ${line}.sale_id AND ${live('item')})`;

const tillItemOf = (line: string) => `EXISTS (
  SELECT 1 FROM transaction_items AS till
  WHERE till.id = ${line}.id AND till.transaction_id = ${line}.sale_id AND till.deleted_at IS NULL)`;

/**
 * Lines of the weaker kind, where a line of the stronger kind stays: a sale never loses its last line. Most sales have
 * only copies of the till's lines, and are done with after one look; as a join it takes a third less than with EXISTS.
 */
const DOUBLED_LINES_SQL = `
  WITH mixed(id) AS (
    SELECT value FROM json_each(?1) WHERE ${sqlHasOrderLines('value')}
    UNION
    SELECT other.sale_id FROM json_each(?1) AS touched
    CROSS JOIN sale_items AS other ON other.sale_id = touched.value
    LEFT JOIN transaction_items AS till
      ON till.id = other.id AND till.transaction_id = other.sale_id AND till.deleted_at IS NULL
    WHERE till.id IS NULL AND ${live('other')})
  SELECT line.id, line.sale_id FROM mixed CROSS JOIN sale_items AS line ON line.sale_id = mixed.id
  WHERE ${live('line')}
    AND CASE WHEN ${sqlHasOrderLines('mixed.id')} THEN NOT ${orderItemOf('line')} ELSE ${tillItemOf('line')} END`;

const REMOVE_LINE_SQL = 'UPDATE sale_items SET deleted_at = ?, updated_at = ? WHERE id = ? AND sale_id = ?';

/** What the order's line doesn't know (tax, price source, version) stays as the server's own copy of the line said. */
const ORDER_ITEM_COPIES = mapRows('sale_items', {
  skipOnUpdate: ['created_at', 'tax_cents', 'version', 'price_source', 'public_unit_price_cents'],
});

/** Whether a sale that the till made still lacks every line, so that they are to be made from the till's. */
export async function shouldMaterializeMarketplaceLinesFromTransaction(db: LocalDb, saleId: string): Promise<boolean> {
  const found = await db.getFirstAsync(
    `SELECT 1 AS found WHERE ${sqlHasOrderLines('?1')}
     OR EXISTS (SELECT 1 FROM sale_items AS line WHERE line.sale_id = ?1 AND ${live('line')})`,
    [saleId],
  );
  return found === null;
}
