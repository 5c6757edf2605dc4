import { type ReadDb, withLocalDb } from '@/db';
import { CANONICAL_FLOOR_STOCK_EXPR, floorStockJoinsSql } from '@/db/stock';
import { roundBaseQuantity } from '@/lib/quantities/base';
import { DEFAULT_LOW_STOCK_THRESHOLD } from '@/lib/stock/low-stock';
import { getMemberSellsFrom } from './places';

/** Base units by product id. */
export type StockByProduct = Map<string, number>;

const distinct = (ids: readonly string[]) => [...new Set(ids.filter(Boolean))];

async function readQuantities(db: ReadDb, sql: string, params: readonly string[]): Promise<StockByProduct> {
  const rows = await db.getAllAsync<{ id: string; quantity: number | null }>(sql, params);
  return new Map(rows.map(({ id, quantity }) => [id, roundBaseQuantity(quantity ?? 0)]));
}

/** A product that this device doesn't know is missing from the answer. */
export function getLocalFloorStockByProductIds(
  storeId: string,
  productIds: readonly string[],
): Promise<StockByProduct> {
  return withLocalDb((db) => readFloorStock(db, storeId, productIds));
}

/** The same as part of the caller's transaction. */
export function readFloorStock(db: ReadDb, storeId: string, productIds: readonly string[]): Promise<StockByProduct> {
  return readQuantities(
    db,
    `SELECT p.id, ${CANONICAL_FLOOR_STOCK_EXPR} AS quantity FROM products p ${floorStockJoinsSql('?1')}
     WHERE p.id IN (SELECT value FROM json_each(?2))`,
    [storeId, JSON.stringify(distinct(productIds))],
  );
}

/** Every product asked for, with 0 where the place has none. A warehouse has a row for each outlet that has moved goods there. */
export function readStockAtLocation(
  db: ReadDb,
  locationId: string,
  productIds: readonly string[],
): Promise<StockByProduct> {
  return readQuantities(
    db,
    `SELECT asked.value AS id,
       (SELECT SUM(quantity_base) FROM inventory_balances WHERE location_id = ?1 AND product_id = asked.value) AS quantity
     FROM json_each(?2) asked`,
    [locationId, JSON.stringify(distinct(productIds))],
  );
}

/** Null unless the member sells from a warehouse. */
export async function getLocalSellsFromWarehouseStock(
  storeId: string | null | undefined,
  userId: string | null | undefined,
  productIds: readonly string[],
): Promise<StockByProduct | null> {
  const member = storeId && userId ? await getMemberSellsFrom(storeId, userId) : null;
  const warehouseId = member?.locationType === 'warehouse' ? member.locationId : null;
  return warehouseId ? withLocalDb((db) => readStockAtLocation(db, warehouseId, productIds)) : null;
}

/** What this person's till may sell: their warehouse's stock, else the floor's. */
export async function getLocalTillStockByProductIds(
  storeId: string,
  userId: string | null | undefined,
  productIds: readonly string[],
): Promise<StockByProduct> {
  return (
    (await getLocalSellsFromWarehouseStock(storeId, userId, productIds)) ??
    getLocalFloorStockByProductIds(storeId, productIds)
  );
}

export function getWarehouseStockByLocation(locationId: string): Promise<StockByProduct> {
  const sql = `SELECT product_id AS id, SUM(quantity_base) AS quantity FROM inventory_balances
    WHERE location_id = ? GROUP BY product_id`;
  return withLocalDb((db) => readQuantities(db, sql, [locationId]));
}

export interface WarehouseStockDetail {
  product_id: string;
  name: string;
  sku: string | null;
  quantity_base: number;
  cost_cents: number;
  low_stock_threshold: number;
  base_uom_id: string | null;
}

/** Each product once, whichever outlets booked it, and deleted ones left out. What is shortest comes first. */
export function getWarehouseStockDetailsByLocation(locationId: string): Promise<WarehouseStockDetail[]> {
  return withLocalDb((db) =>
    db.getAllAsync(
      `SELECT b.product_id, COALESCE(NULLIF(p.name, ''), 'Product') AS name, p.sku, TOTAL(b.quantity_base) AS quantity_base,
         COALESCE(p.cost_cents, 0) AS cost_cents, p.base_uom_id,
         MAX(0, COALESCE(p.low_stock_threshold, ${DEFAULT_LOW_STOCK_THRESHOLD})) AS low_stock_threshold
       FROM inventory_balances b LEFT JOIN products p ON p.id = b.product_id
       WHERE b.location_id = ? AND p.deleted_at IS NULL GROUP BY b.product_id ORDER BY quantity_base, name`,
      [locationId],
    ),
  );
}
