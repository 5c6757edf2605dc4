/*
 * Reads from the local database what a warehouse holds, how many of its products are low or empty,
 * and which deliveries and transfers an outlet booked there. Stock is summed from the balance rows
 * of all outlets, while the activity is that of one outlet. The page of rows and the counts share
 * one threshold expression, so a product that is low in one is low in the other. A page goes on
 * after the last row of the page before, by name and then id, and is read in the parts that the
 * search order gives.
 */
import { withLocalDb } from '@/db';
import type { ProductRow } from '@/db/schema/rows';
import { DEFAULT_LOW_STOCK_THRESHOLD } from '@/lib/stock/low-stock';
import type { WarehouseActivity } from '@/lib/stock/warehouse-activity';
import { foundBySearch, readInParts, searchOrder } from './search-order';

// What lies in a warehouse, whichever outlet booked it: each product once, with the sum.

export const WAREHOUSE_STOCK_TABLES = [
  'inventory_balances',
  'products',
  'product_categories',
  'global_units',
  'product_uom_stacks',
];

export type WarehouseStockFilter = 'all' | 'low' | 'empty';

export interface WarehouseStockRow
  extends Pick<
    ProductRow,
    | 'id'
    | 'sku'
    | 'cost_cents'
    | 'base_uom_id'
    | 'expires_on'
    | 'expiry_kind'
    | 'image_url'
    | 'image_thumbnail_url'
    | 'image_path'
  > {
  name: string;
  category: string | null;
  /** The base unit's abbreviation. */
  unit: string | null;
  /** In base units, as is the threshold. */
  stock_quantity: number;
  low_stock_threshold: number;
}

export interface WarehouseStockRequest {
  locationId: string;
  search?: string;
  filter?: WarehouseStockFilter;
  /** The last row of the page before. */
  after?: Pick<WarehouseStockRow, 'name' | 'id'>;
  limit: number;
}

/**
 * TOTAL gives 0 instead of null where there are no rows. The numbered ?1 may stand many times in a
 * statement and still takes a single bind, the location.
 */
const HELD = '(SELECT TOTAL(quantity_base) FROM inventory_balances WHERE location_id = ?1 AND product_id = p.id)';
/**
 * One balance row is enough to belong to the warehouse, even at a sum of 0, which is how the empty
 * filter can find a product at all.
 */
const HOLDS = 'EXISTS (SELECT 1 FROM inventory_balances WHERE location_id = ?1 AND product_id = p.id)';
const THRESHOLD = `COALESCE(p.low_stock_threshold, ${DEFAULT_LOW_STOCK_THRESHOLD})`;

/**
 * With a threshold of 5, a sum of 5 is low and 6 is not; a sum of 0 or less is empty and never
 * low.
 */
const FILTERS: Record<WarehouseStockFilter, string> = {
  all: '1',
  low: `${HELD} > 0 AND ${HELD} <= ${THRESHOLD}`,
  empty: `${HELD} <= 0`,
};

/** The first page of many matches is soon full along the index of names. A few are found sooner as they lie in the file. */
export function readWarehouseStock(request: WarehouseStockRequest): Promise<WarehouseStockRow[]> {
  const { locationId, search = '', filter = 'all', after, limit } = request;
  return withLocalDb(async (db) => {
    const order = await searchOrder(db, search, after);
    const words = foundBySearch(search);
    const asked = [...words, ...order.after];
    // ?1 has to come first, because a bare ? takes the number after the highest one so far.
    // Without this clause the first search bind would become ?1 and receive the location.
    const where = [
      '?1 IS NOT NULL',
      ...asked.map(({ clause }) => clause),
      'p.deleted_at IS NULL',
      HOLDS,
      FILTERS[filter],
    ];
    const binds = [locationId, ...asked.flatMap(({ bindParams }) => bindParams)];
    const look = `SELECT p.id FROM products p NOT INDEXED WHERE ${where.join(' AND ')} LIMIT ?`;
    const found = words.length > 0 ? await db.getAllAsync<{ id: string }>(look, [...binds, limit]) : [];
    // Fewer hits than the limit prove that the scan saw every match: at a limit of 50, 12 hits are
    // all there is, and their ids suffice below. With 50 hits there may be more, in no useful
    // order, so the full conditions run again.
    const isFew = words.length > 0 && found.length < limit;
    const [which, whichBinds] = isFew
      ? ['p.id IN (SELECT value FROM json_each(?))', [locationId, JSON.stringify(found.map(({ id }) => id))]]
      : [where.join(' AND '), binds];
    return readInParts(order.parts, limit, (part, most) =>
      db.getAllAsync<WarehouseStockRow>(
        `SELECT p.id, COALESCE(p.name, '') AS name, p.sku, shelf.name AS category, base.abbreviation AS unit, p.base_uom_id,
           p.cost_cents, p.expires_on, p.expiry_kind, p.image_url, p.image_thumbnail_url, p.image_path,
           ${THRESHOLD} AS low_stock_threshold, ${HELD} AS stock_quantity
         FROM products p LEFT JOIN product_categories shelf ON shelf.id = p.shelf_label_id AND shelf.deleted_at IS NULL
           LEFT JOIN global_units base ON base.id = p.base_uom_id
         WHERE ${which} AND ${part.clause} ORDER BY p.name, p.id LIMIT ?`,
        [...whichBinds, ...part.bindParams, most],
      ),
    );
  });
}

export interface WarehouseHealth {
  products: number;
  /** With more than the threshold at which they are low. */
  healthy: number;
  low: number;
  empty: number;
}

/**
 * Sums by product before counting, so the rows of several outlets count as one product. Healthy,
 * low and empty don't overlap and add up to products.
 */
export async function readWarehouseHealth(locationId: string): Promise<WarehouseHealth> {
  const counts = await withLocalDb((db) =>
    db.getFirstAsync<WarehouseHealth>(
      `SELECT COUNT(*) AS products, COUNT(*) FILTER (WHERE held > 0 AND held > ${THRESHOLD}) AS healthy,
         COUNT(*) FILTER (WHERE held > 0 AND held <= ${THRESHOLD}) AS low, COUNT(*) FILTER (WHERE held <= 0) AS empty
       FROM (SELECT product_id, TOTAL(quantity_base) AS held FROM inventory_balances WHERE location_id = ? GROUP BY product_id)
       JOIN products p ON p.id = product_id WHERE p.deleted_at IS NULL`,
      [locationId],
    ),
  );
  return counts ?? { products: 0, healthy: 0, low: 0, empty: 0 };
}

/** The outlet's own deliveries and transfers there since then, one for each document. */
export function readWarehouseActivity(
  storeId: string,
  locationId: string,
  since: string,
): Promise<WarehouseActivity[]> {
  // Lines with the same reference become one entry at their earliest time. A line without a
  // reference stands for itself by its id.
  return withLocalDb((db) =>
    db.getAllAsync<WarehouseActivity>(
      `SELECT CASE adjustment_type WHEN 'transfer' THEN 'transfers' ELSE 'inbound' END AS kind, MIN(created_at) AS at
       FROM inventory_adjustments
       WHERE store_id = ? AND created_at >= ? AND location_id = ?
         AND adjustment_type IN ('transfer', 'consignment', 'received')
       GROUP BY kind, COALESCE(reference_id, id)`,
      [storeId, since, locationId],
    ),
  );
}
