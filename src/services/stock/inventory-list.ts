/*
 * Lists an outlet's products with their floor stock, and derives the totals and low-stock alerts
 * from the same tables. One builder turns a query into a WHERE clause with its binds; the page,
 * the totals and the alerts append it to the shared FROM, whose own binds must come first. The
 * read by id uses a separate condition, so it isn't bound by the list's filters. Stock levels are
 * decided in SQL by a shared set of conditions.
 */
import { type ReadDb, type SqlValue, withLocalDb } from '@/db';
import { INVENTORY_ADJUSTMENT_WHERE_SQL, OUTLET_INVENTORY_PRODUCT_SQL } from '@/db/catalog-listings';
import { ALL_PRODUCTS, inSliceSql, readTableInSlices } from '@/db/read-slices';
import type { ProductRow } from '@/db/schema/rows';
import { shelfIdSql, shelfJoinSql } from '@/db/shelves';
import { CANONICAL_FLOOR_STOCK_EXPR, floorStockJoinsSql, outletFloorStockBinds } from '@/db/stock';
import { searchedWords } from '@/lib/catalog/product-search';
import { DEFAULT_LOW_STOCK_THRESHOLD } from '@/lib/stock/low-stock';
import { accentedGlobSql, fold, foldedGlob } from '@/lib/values/fold';
import { OPEN_ROW_SQL } from '@/services/local-write';
import { orByPartNumber } from './search-order';

export const FLOOR_STOCK_EXPR = CANONICAL_FLOOR_STOCK_EXPR;

/**
 * Feeds both the SELECT and the InventoryProduct type, so a column added here appears in both. The
 * `as const` keeps the literal names that Pick needs.
 */
const PRODUCT_COLUMNS = [
  'id',
  'store_id',
  'name',
  'sku',
  'barcode',
  'description',
  'shelf_label_id',
  'price_cents',
  'cost_cents',
  'low_stock_threshold',
  'base_uom_id',
  'is_active',
  'created_at',
  'updated_at',
  'image_url',
  'image_thumbnail_url',
  'image_path',
] as const;

export interface InventoryProduct extends Pick<ProductRow, (typeof PRODUCT_COLUMNS)[number]> {
  shelf_label_name: string | null;
  /** On the outlet's floor. */
  stock_quantity: number;
  /**
   * A number, as SQLite's EXISTS yields 0 or 1 and these rows are returned unmapped.
   */
  has_pending_sync: 0 | 1;
}

export interface InventoryListQuery {
  storeId: string;
  activityFilter?: 'active' | 'inactive' | 'all';
  search?: string;
  stockFilter?: keyof typeof STOCK_CONDITIONS | 'all';
  /** The last product of the page before. */
  cursor?: { name: string; id: string } | null;
  limit?: number;
}

export interface InventoryPage {
  items: InventoryProduct[];
  nextCursor: { name: string; id: string } | null;
  hasMore: boolean;
  /**
   * Counted without the cursor, so it doesn't shrink from page to page.
   */
  totalMatching: number;
}

const STOCK = FLOOR_STOCK_EXPR;
/**
 * Only a missing threshold takes the default. With a threshold of 5, a stock of 6 is in stock, 5
 * is low and 0 is out; with a threshold of 0 no stock is ever low.
 */
const THRESHOLD = `COALESCE(p.low_stock_threshold, ${DEFAULT_LOW_STOCK_THRESHOLD})`;

/** Stock below 0 is none of these. */
const STOCK_CONDITIONS = {
  in_stock: `${STOCK} > 0 AND ${STOCK} > ${THRESHOLD}`,
  low_stock: `${STOCK} > 0 AND ${STOCK} <= ${THRESHOLD}`,
  out_of_stock: `${STOCK} = 0`,
  low_or_out: `${STOCK} >= 0 AND ${STOCK} <= ${THRESHOLD}`,
};

const SELECT_ROW = `SELECT ${PRODUCT_COLUMNS.map((column) => `p.${column}`).join(', ')}, pc.name AS shelf_label_name,
  ${STOCK} AS stock_quantity,
  EXISTS (SELECT 1 FROM sync_queue WHERE entity_type = 'products' AND entity_id = p.id AND ${OPEN_ROW_SQL}) AS has_pending_sync`;

/** Binds `outletFloorStockBinds`, of which the first is the outlet. */
const FROM = `FROM products p ${floorStockJoinsSql('?')} ${shelfJoinSql('?1')}`;

/**
 * The backslash is declared as the escape character because SQLite has none by default; the
 * builder below escapes the searched words with it.
 */
const LIKE = "LIKE ? ESCAPE '\\'";
/**
 * Takes two binds, the LIKE pattern and the glob, each time it is pasted in. The search pastes it
 * twice.
 */
const SHELVES_SQL = `SELECT id FROM product_categories WHERE deleted_at IS NULL AND (name ${LIKE} OR ${accentedGlobSql('name')})`;
/** It looks up the outlet's own shelves only while one has such a name. */
const SEARCH_SQL = `p.name ${LIKE} OR ${accentedGlobSql('p.name')} OR p.sku ${LIKE} OR p.barcode ${LIKE}
  OR (EXISTS (${SHELVES_SQL}) AND ${shelfIdSql('?')} IN (${SHELVES_SQL}))`;

/**
 * Words of the search must all match, each in any of the searched fields. The caller's FROM has to
 * supply whatever the conditions refer to: the stock filter, for one, needs the floor stock joins.
 */
export function buildInventoryListFilterClause(
  { storeId, activityFilter = 'active', search, stockFilter = 'all', cursor }: InventoryListQuery,
  { includeCursor = false }: { includeCursor?: boolean } = {},
): { clause: string; bindParams: SqlValue[] } {
  // Each condition travels with its own binds, so leaving one out can't put the others out of
  // step.
  const conditions: [sql: string, ...binds: SqlValue[]][] = [];
  // Conditions with subqueries are tried in this order: the outlet's listing and stock are looked up only for what is found.
  for (const word of searchedWords(search ?? '')) {
    // Makes %, _ and the backslash literal: a search for 5% becomes %5\%% and finds only texts
    // that contain "5%".
    const escaped = (text: string) => `%${text.replace(/[\\%_]/g, '\\$&')}%`;
    const inName = [escaped(fold(word)), `*${foldedGlob(word)}*`];
    const byPartNumber = orByPartNumber(word);
    // The order mirrors the placeholders: name, SKU, barcode, shelf names, the outlet for the
    // shelf lookup, shelf names again, then the part number's.
    conditions.push([
      `${SEARCH_SQL} ${byPartNumber.clause}`,
      ...[...inName, escaped(word), escaped(word), ...inName, storeId, ...inName],
      ...byPartNumber.bindParams,
    ]);
  }
  conditions.push([OUTLET_INVENTORY_PRODUCT_SQL, storeId, storeId, storeId]);
  // IS NOT also holds for null, so a product without a flag counts as inactive; with <> it would
  // be in neither list.
  if (activityFilter !== 'all')
    conditions.push([activityFilter === 'active' ? 'p.is_active = 1' : 'p.is_active IS NOT 1']);
  if (stockFilter !== 'all') conditions.push([STOCK_CONDITIONS[stockFilter]]);
  // Compares the name first and the id only among equal names, the same order as the page's ORDER
  // BY. Products that share a name are thus neither skipped nor repeated.
  if (includeCursor && cursor) conditions.push(['(p.name, p.id) > (?, ?)', cursor.name, cursor.id]);
  // The parentheses keep the ORs of a search inside their own condition; without them a name match
  // would bypass the outlet and activity conditions.
  return {
    clause: conditions.map(([sql]) => `(${sql})`).join(' AND '),
    bindParams: conditions.flatMap(([, ...binds]) => binds),
  };
}

/** One page of what the outlet sells or still holds, by name. */
export function listInventoryProducts(query: InventoryListQuery): Promise<InventoryPage> {
  const { storeId, limit = 200 } = query;
  const all = buildInventoryListFilterClause(query);
  const page = buildInventoryListFilterClause(query, { includeCursor: true });
  const joins = outletFloorStockBinds(storeId);
  return withLocalDb(async (db) => {
    // DISTINCT matches the GROUP BY of the page below: a product is counted once even if a join
    // repeats it.
    const count = await db.getFirstAsync<{ total: number }>(
      `SELECT COUNT(DISTINCT p.id) AS total ${FROM} WHERE ${all.clause}`,
      [...joins, ...all.bindParams],
    );
    // Reads one row beyond the limit, which is dropped below and only shows that another page
    // exists.
    const rows = await db.getAllAsync<InventoryProduct>(
      `${SELECT_ROW} ${FROM} WHERE ${page.clause} GROUP BY p.name, p.id ORDER BY p.name, p.id LIMIT ?`,
      [...joins, ...page.bindParams, limit + 1],
    );
    const items = rows.slice(0, limit);
    const last = rows.length > limit ? items.at(-1) : undefined;
    const nextCursor = last ? { name: last.name ?? '', id: last.id } : null;
    return { items, nextCursor, hasMore: rows.length > limit, totalMatching: count?.total ?? 0 };
  });
}

export interface InventoryStats {
  totalProducts: number;
  inStock: number;
  lowStock: number;
  outOfStock: number;
  /** In cents, at cost where that is known. */
  totalValue: number;
}

export async function getInventoryStats(storeId: string): Promise<InventoryStats> {
  // With nothing but the outlet given, the defaults apply: active products, no search, any stock.
  const { clause, bindParams } = buildInventoryListFilterClause({ storeId });
  const counted = (condition: string) => `COUNT(*) FILTER (WHERE ${condition})`;
  // The sum is rounded once at the end and never falls below 0. Products worth 500 and -800 cents
  // together give 0, as negative stock lowers the sum first.
  const stats = await withLocalDb((db) =>
    db.getFirstAsync<InventoryStats>(
      `SELECT COUNT(*) AS totalProducts, ${counted(`${STOCK} > ${THRESHOLD}`)} AS inStock,
         ${counted(STOCK_CONDITIONS.low_stock)} AS lowStock, ${counted(STOCK_CONDITIONS.out_of_stock)} AS outOfStock,
         MAX(0, ROUND(TOTAL(COALESCE(p.cost_cents, p.price_cents) * ${STOCK}))) AS totalValue
       ${FROM} WHERE ${clause}`,
      [...outletFloorStockBinds(storeId), ...bindParams],
    ),
  );
  return stats ?? { totalProducts: 0, inStock: 0, lowStock: 0, outOfStock: 0, totalValue: 0 };
}

/** The products that run low or are out: of all, or of those named. */
export function listInventoryAlerts(storeId: string, productIds?: readonly string[]) {
  const { clause, bindParams } = buildInventoryListFilterClause({ storeId, stockFilter: 'low_or_out' });
  // `which` stands last in the WHERE, so its binds go last too.
  const read = (db: ReadDb, which: string, params: readonly SqlValue[]) =>
    db.getAllAsync<{ id: string; isOut: 0 | 1 }>(
      `SELECT p.id, ${STOCK_CONDITIONS.out_of_stock} AS isOut ${FROM} WHERE ${clause} AND ${which}`,
      [...outletFloorStockBinds(storeId), ...bindParams, ...params],
    );
  // An empty list is still a list and yields no alerts; only leaving it out reads all products,
  // slice by slice. The ids travel as one JSON text, so their number doesn't change the count of
  // binds.
  return productIds
    ? withLocalDb((db) => read(db, 'p.id IN (SELECT value FROM json_each(?))', [JSON.stringify(productIds)]))
    : readTableInSlices(ALL_PRODUCTS, (db, slice) => read(db, inSliceSql('p'), slice));
}

/** Null for a product whose stock the outlet may not adjust. */
export function getInventoryProductById(storeId: string, productId: string): Promise<InventoryProduct | null> {
  // The outlet's binds are needed twice, for the joins and again in the condition, where the
  // product's id comes before them.
  const outlet = outletFloorStockBinds(storeId);
  return withLocalDb((db) =>
    db.getFirstAsync<InventoryProduct>(`${SELECT_ROW} ${FROM} WHERE ${INVENTORY_ADJUSTMENT_WHERE_SQL}`, [
      ...outlet,
      productId,
      ...outlet,
    ]),
  );
}
