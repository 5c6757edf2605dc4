/*
 * Reads the stock grid from the device's database: a page, every row for a CSV, one product or the
 * totals. The quantity expression and the joins behind it come from the caller's plan, so all four
 * reads work for whichever stock the plan describes. Each caller builds a condition, rowSource
 * turns it into the shared FROM and WHERE, and readRows selects and maps the rows, while the
 * totals are aggregated in SQL. Binds follow the order of the text: the outlet for the price, then
 * the joins, then the condition.
 */
import { type ReadDb, withLocalDb } from '@/db';
import { INVENTORY_ADJUSTMENT_WHERE_SQL, OUTLET_INVENTORY_PRODUCT_SQL } from '@/db/catalog-listings';
import { shelfJoinSql } from '@/db/shelves';
import { localBaseUnitPriceSql } from '@/lib/catalog/unit-price';
import { roundBaseQuantity } from '@/lib/quantities/base';
import { classifyStockStatus, type InventoryGridRow, type InventoryStockFilter } from '@/lib/stock/grid/row';
import { DEFAULT_LOW_STOCK_THRESHOLD } from '@/lib/stock/low-stock';
import { OPEN_ROW_SQL } from '@/services/local-write';
import { buildInventoryListFilterClause, type InventoryListQuery } from '../inventory-list';
import { type Condition, readInParts, searchOrder } from '../search-order';
import { type InventoryQtyPlan, planJoinsAtOutlet, stockFilterSql } from './qty-plan';

export const INVENTORY_GRID_TABLES = [
  'products',
  'store_products',
  'store_product_sell_options',
  'product_uom_stacks',
  'product_categories',
  'inventory',
  'inventory_balances',
];
const INVENTORY_GRID_PAGE_SIZE = 200;

/**
 * The stock filter is typed anew because the grid applies it to the plan's quantity through
 * stockFilterSql, not to the floor's through the list's own conditions.
 */
export interface InventoryGridQuery extends Omit<InventoryListQuery, 'stockFilter'> {
  stockFilter?: InventoryStockFilter;
}

export interface InventoryGridPage {
  items: InventoryGridRow[];
  /**
   * Null on the last page, together with a false hasMore.
   */
  nextCursor: { name: string; id: string } | null;
  hasMore: boolean;
}

export interface InventoryGridStats {
  totalProducts: number;
  inStock: number;
  lowStock: number;
  outOfStock: number;
  totalValueCents: number;
}

/**
 * As SQLite returns it: flags are numbers or null, and the two derived fields are missing until
 * mapGridRow adds them.
 */
type StoredRow = Omit<InventoryGridRow, 'isActive' | 'hasPendingSync' | 'stockStatus' | 'stockValueCents'> &
  Record<'isActive' | 'hasPendingSync', number | null>;

/** What the till charges for the base unit. Binds the outlet. */
const PRICE = `COALESCE(${localBaseUnitPriceSql({ storeIdExpr: '?' })}, 0)`;

/**
 * The shelf join reads the outlet as ?1, so a query that puts any other bind before the price
 * would look up shelves for the wrong value.
 */
function rowSource(plan: InventoryQtyPlan, storeId: string, where: Condition): Condition {
  const joins = planJoinsAtOutlet(plan, storeId);
  return {
    // Each of its readers binds the outlet first, for the price.
    clause: `FROM products p ${shelfJoinSql('?1')} ${joins.sql} WHERE ${where.clause}`,
    bindParams: [...joins.bindParams, ...where.bindParams],
  };
}

function listWhere(plan: InventoryQtyPlan, query: InventoryGridQuery, first: readonly Condition[] = []): Condition {
  // Taken out so that the list's builder falls back to 'all' and adds no condition on floor stock,
  // whose joins this query doesn't promise.
  const { stockFilter = 'all', ...others } = query;
  // The builder is called without includeCursor, so a cursor in the query has no effect here;
  // paging has to come in through `first`.
  const conditions = [...first, buildInventoryListFilterClause(others)];
  return {
    clause: [...conditions.map(({ clause }) => clause), stockFilterSql(plan.qtySql, stockFilter)].join(' AND '),
    bindParams: conditions.flatMap(({ bindParams }) => bindParams),
  };
}

/**
 * SQLite takes a negative LIMIT as no limit, so the default of -1 reads everything. The plan's
 * quantity expression is pasted in without binds of its own: a plain ? inside it would shift all
 * that follow.
 */
async function readRows(db: ReadDb, plan: InventoryQtyPlan, storeId: string, where: Condition, limit = -1) {
  const source = rowSource(plan, storeId, where);
  const rows = await db.getAllAsync<StoredRow>(
    `SELECT p.id, p.store_id AS storeId, COALESCE(p.name, '') AS name, p.sku, p.barcode, pc.name AS shelfLabelName,
       p.base_uom_id AS baseUomId, ${PRICE} AS priceCents, p.cost_cents AS costCents, p.is_active AS isActive,
       COALESCE(p.low_stock_threshold, ${DEFAULT_LOW_STOCK_THRESHOLD}) AS lowStockThreshold,
       (${plan.qtySql}) AS displayedQtyBase,
       EXISTS (SELECT 1 FROM sync_queue WHERE entity_type = 'products' AND entity_id = p.id AND ${OPEN_ROW_SQL}) AS hasPendingSync,
       p.image_url AS imageUrl, p.image_thumbnail_url AS imageThumbnailUrl, p.image_path AS imagePath
     ${source.clause} GROUP BY p.name, p.id ORDER BY p.name, p.id LIMIT ?`,
    [storeId, ...source.bindParams, limit],
  );
  return rows.map(mapGridRow);
}

function mapGridRow(row: StoredRow): InventoryGridRow {
  // Status and value both use the rounded quantity, so they agree with the figure shown. A cost of
  // 333 cents and 1.5 units give 499.5, stored as 500. Only a null cost falls back to the price; a
  // cost of 0 stays 0.
  const quantity = roundBaseQuantity(row.displayedQtyBase);
  return {
    ...row,
    isActive: row.isActive === 1,
    hasPendingSync: row.hasPendingSync === 1,
    displayedQtyBase: quantity,
    stockStatus: classifyStockStatus(quantity, row.lowStockThreshold),
    stockValueCents: Math.round((row.costCents ?? row.priceCents) * quantity),
  };
}

export async function queryInventoryGridPage(
  plan: InventoryQtyPlan,
  query: InventoryGridQuery,
): Promise<InventoryGridPage> {
  const { storeId, search = '', cursor, limit = INVENTORY_GRID_PAGE_SIZE } = query;
  const rows = await withLocalDb(async (db) => {
    const { after, parts } = await searchOrder(db, search, cursor);
    // One row more than the page is asked for, to learn whether another follows. With a limit of
    // 200, a 201st row is cut off again and the 200th becomes the cursor.
    return readInParts(parts, limit + 1, (part, most) =>
      readRows(db, plan, storeId, listWhere(plan, query, [part, ...after]), most),
    );
  });
  const items = rows.slice(0, limit);
  const last = rows.length > limit ? items.at(-1) : undefined;
  return { items, nextCursor: last ? { name: last.name, id: last.id } : null, hasMore: Boolean(last) };
}

/**
 * Neither the query's limit nor its cursor is applied, so the export holds all matching rows, by
 * name.
 */
export const queryInventoryGridCsvRows = (plan: InventoryQtyPlan, query: InventoryGridQuery) =>
  withLocalDb((db) => readRows(db, plan, query.storeId, listWhere(plan, query)));

/** Also finds a product of the outlet's own that is neither listed nor in stock. */
export async function queryInventoryGridRowById(
  plan: InventoryQtyPlan,
  { storeId, productId }: { storeId: string; productId: string },
): Promise<InventoryGridRow | null> {
  // The binds are positional: the product first, then the outlet for each of the four places that
  // name it.
  const where = { clause: INVENTORY_ADJUSTMENT_WHERE_SQL, bindParams: [productId, storeId, storeId, storeId, storeId] };
  const [row] = await withLocalDb((db) => readRows(db, plan, storeId, where));
  return row ?? null;
}

/** Of the active products, whatever is searched or filtered. Each value is rounded, as in the rows and the reports. */
export async function queryInventoryGridStats(plan: InventoryQtyPlan, storeId: string): Promise<InventoryGridStats> {
  const where = {
    clause: `p.is_active = 1 AND ${OUTLET_INVENTORY_PRODUCT_SQL}`,
    bindParams: [storeId, storeId, storeId],
  };
  const source = rowSource(plan, storeId, where);
  // Filtered counts let one scan yield all the figures. Nothing is grouped here, so a join that
  // gave a product two rows would count it twice.
  const counted = (filter: InventoryStockFilter) => `COUNT(*) FILTER (WHERE ${stockFilterSql(plan.qtySql, filter)})`;
  const stats = await withLocalDb((db) =>
    db.getFirstAsync<InventoryGridStats>(
      `SELECT COUNT(*) AS totalProducts, ${counted('in_stock')} AS inStock, ${counted('low_stock')} AS lowStock,
         ${counted('out_of_stock')} AS outOfStock,
         TOTAL(ROUND(COALESCE(p.cost_cents, ${PRICE}) * (${plan.qtySql}))) AS totalValueCents
       ${source.clause}`,
      [storeId, ...source.bindParams],
    ),
  );
  return stats ?? { totalProducts: 0, inStock: 0, lowStock: 0, outOfStock: 0, totalValueCents: 0 };
}
