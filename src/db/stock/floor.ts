/*
 * Supplies the SQL pieces and queries that find an outlet's floor stock. The joins bring in both
 * possible sources, and the stock expression picks one by the outlet's authority, so it works only
 * in a query that has those joins over products `p`. The two `inventory` totals at outlet level
 * don't look at the authority.
 */
import type { ReadDb } from '../driver/types';
import { BALANCES_CANONICAL_SQL } from './authority';

/** The floor is the place the till sells from: one `inventory_locations` row an outlet, known by this code. */
export const FLOOR_LOCATION_CODE = 'floor';

export function floorLocationMatchSql(alias: string): string {
  // The outlet is not part of the condition, so the query around it has to match `store_id`
  // itself.
  return `${alias}.code = '${FLOOR_LOCATION_CODE}' AND ${alias}.deleted_at IS NULL`;
}

/**
 * Joins what `CANONICAL_FLOOR_STOCK_EXPR` reads to a query over products `p`. With "?" as the outlet it binds
 * `outletFloorStockBinds`.
 */
export function floorStockJoinsSql(storeExpr = 'p.store_id'): string {
  // Left joins keep products that have no stock rows or settings. `floor_location` must come
  // before `floor_balance`, which reads its id.
  return `LEFT JOIN inventory i ON i.product_id = p.id AND i.store_id = ${storeExpr}
    LEFT JOIN store_settings ss ON ss.store_id = ${storeExpr}
    LEFT JOIN inventory_locations floor_location ON floor_location.store_id = ${storeExpr}
      AND ${floorLocationMatchSql('floor_location')}
    LEFT JOIN inventory_balances floor_balance ON floor_balance.product_id = p.id
      AND floor_balance.store_id = ${storeExpr} AND floor_balance.location_id = floor_location.id`;
}

export function outletFloorStockBinds(storeId: string): [string, string, string, string] {
  // One value for each place where the joins repeat the outlet. Binds of the select list go before
  // these, those of WHERE after them.
  return [storeId, storeId, storeId, storeId];
}

/** The product's stock on the outlet's floor, 0 where nothing is recorded. */
export const CANONICAL_FLOOR_STOCK_EXPR = `COALESCE(
    CASE WHEN ${BALANCES_CANONICAL_SQL} THEN floor_balance.quantity_base ELSE i.quantity END, 0)`;

export async function findFloorLocationId(db: ReadDb, storeId: string | null | undefined): Promise<string | null> {
  if (!storeId) return null;
  const row = await db.getFirstAsync<{ id: string }>(
    `SELECT il.id FROM inventory_locations il WHERE il.store_id = ? AND ${floorLocationMatchSql('il')} LIMIT 1`,
    [storeId],
  );
  return row?.id ?? null;
}

export async function isFloorLocation(
  db: ReadDb,
  storeId: string,
  locationId: string | null | undefined,
): Promise<boolean> {
  // Without the first test, a null place would equal the null of an outlet that has no floor, and
  // count as its floor.
  return Boolean(locationId) && (await findFloorLocationId(db, storeId)) === locationId;
}

export async function countLocalInventoryRows(db: ReadDb, storeId: string): Promise<number> {
  return (await inventoryTotals(db, storeId)).rows;
}

export async function sumLocalInventoryQuantity(db: ReadDb, storeId: string): Promise<number> {
  const { quantity } = await inventoryTotals(db, storeId);
  return Number.isFinite(quantity) ? quantity : 0;
}

/**
 * Deleted rows count in neither figure. Rows of 5 and -5 give 2 rows and quantity 0, which the row
 * count tells apart from an outlet with none.
 */
async function inventoryTotals(db: ReadDb, storeId: string): Promise<{ rows: number; quantity: number }> {
  const totals = await db.getFirstAsync<{ rows: number; quantity: number }>(
    `SELECT COUNT(*) AS rows, COALESCE(SUM(quantity), 0) AS quantity
     FROM inventory WHERE store_id = ? AND deleted_at IS NULL`,
    [storeId],
  );
  return totals ?? { rows: 0, quantity: 0 };
}

/** One product's stock on the floor of the outlet, else of its own. */
export async function readLocalProductFloorStock(
  db: ReadDb,
  productId: string,
  storeId?: string | null,
): Promise<number> {
  // The numbered `?1` lets one bind serve all the joins. An empty `storeId` becomes null, so
  // COALESCE falls back to the product's own outlet.
  const row = await db.getFirstAsync<{ stock_quantity: number }>(
    `SELECT ${CANONICAL_FLOOR_STOCK_EXPR} AS stock_quantity FROM products p
     ${floorStockJoinsSql('COALESCE(?1, p.store_id)')} WHERE p.id = ?2 LIMIT 1`,
    [storeId || null, productId],
  );
  // An unknown product yields no row and reads as 0, just like one without stock.
  return row?.stock_quantity ?? 0;
}
