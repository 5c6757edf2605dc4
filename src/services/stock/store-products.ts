/*
 * Reads an outlet's products from the local database, as a page, a count or a few totals. Filters,
 * search and cursor become one set of conditions and binds, which the count and the page share so
 * that they agree. A page first looks for one id more than it may hold, to learn whether others
 * follow, then reads its rows in the order of the search and the names, and then their unit prices
 * in a single query. The stock labels are added last, once the page has been read.
 */
import { type ReadDb, withLocalDb } from '@/db';
import { isCatalogListingMode, LEGACY_SELLABLE_SQL, SELLABLE_LISTING_SQL } from '@/db/catalog-listings';
import type { ProductRow } from '@/db/schema/rows';
import { CANONICAL_FLOOR_STOCK_EXPR, floorStockJoinsSql } from '@/db/stock';
import { dedupeUnitsByUomId } from '@/lib/cart/sell-options';
import { expiryTone, normalizeExpiresOn, normalizeExpiryKind } from '@/lib/catalog/expiry';
import {
  type ProductActivityFilter,
  type ProductStockFilter,
  rowPrices,
  type StoreProductRow,
} from '@/lib/catalog/store-product-row';
import { localBaseUnitPriceSql } from '@/lib/catalog/unit-price';
import { formatStockFigure } from '@/lib/quantities/packaging';
import { classifyStockStatus } from '@/lib/stock/grid/row';
import { DEFAULT_LOW_STOCK_THRESHOLD } from '@/lib/stock/low-stock';
import { groupBy } from '@/lib/values/group-by';
import { getUnitsOfParts } from '@/services/catalog/units/packaging';
import { stockFilterSql } from './grid/qty-plan';
import { foundBySearch, readInParts, searchOrder } from './search-order';

// The products tab: what the outlet lists, with its floor stock and the till's prices.

const STORE_PRODUCTS_PAGE_SIZE = 200;

/**
 * Without further wishes this asks for the first 200 active products, whatever their stock. A
 * cursor fits only the search and the filters with which its page was read.
 */
export interface StoreProductsRequest {
  storeId: string;
  search?: string;
  stockFilter?: ProductStockFilter;
  activityFilter?: ProductActivityFilter;
  /** The last row of the page before. */
  cursor?: { name: string; id: string } | null;
  limit?: number;
  /** With false `totalMatching` stops one past the page, which spares reading every product. */
  countsAll?: boolean;
}

export interface StoreProductsPage {
  items: StoreProductRow[];
  nextCursor: { name: string; id: string } | null;
  hasMore: boolean;
  /** From this page on. */
  totalMatching: number;
}

/**
 * Takes in the thirtieth day and what has expired already: on 1 March that is everything up to 31
 * March. The day is that of UTC. A product without a date gives NULL and doesn't match.
 */
const EXPIRING_SQL = "date(p.expires_on) <= date('now', '+30 days')";

const stockSql = (filter: ProductStockFilter) =>
  filter === 'expiring' ? EXPIRING_SQL : stockFilterSql(CANONICAL_FLOOR_STOCK_EXPR, filter);

/** `where` binds the outlet. The products lead the join, so that a page walks their index of names. */
async function scopeOf(db: ReadDb, storeId: string, activity: ProductActivityFilter) {
  // With listings, a product belongs to the outlet through its row in `store_products`; otherwise
  // through its own `store_id`. Each piece of SQL below has to use the same alias, or activity and
  // stock would be read for the wrong owner.
  const isListed = await isCatalogListingMode(db, storeId);
  const owner = isListed ? 'sp' : 'p';
  const all = `${owner}.store_id = ? AND p.deleted_at IS NULL`;
  // An `is_active` of NULL counts as inactive. Each condition may bind the outlet just once,
  // because the callers pass it once, ahead of their other values.
  const conditions = {
    active: isListed ? SELLABLE_LISTING_SQL : LEGACY_SELLABLE_SQL,
    inactive: `${all} AND COALESCE(${owner}.is_active, 0) != 1`,
    all,
  };
  return {
    listingJoin: isListed ? 'CROSS JOIN store_products sp ON sp.product_id = p.id' : '',
    floorJoins: floorStockJoinsSql(`${owner}.store_id`),
    where: conditions[activity],
    listPrice: localBaseUnitPriceSql({ storeIdExpr: isListed ? 'sp.store_id' : undefined }),
    activeColumn: `${owner}.is_active`,
  };
}

/**
 * Price and activity bear the names of the product's columns but are worked out for the outlet:
 * the price by `listPrice`, the activity from the listing where there is one.
 */
type PageRow = Pick<
  ProductRow,
  | 'id'
  | 'store_id'
  | 'name'
  | 'sku'
  | 'barcode'
  | 'price_cents'
  | 'low_stock_threshold'
  | 'is_active'
  | 'expires_on'
  | 'expiry_kind'
  | 'image_url'
  | 'image_thumbnail_url'
  | 'image_path'
> & { displayed_qty: number };

/**
 * The cursor is among the conditions, so a count covers what comes after it: with 450 matches and
 * a first page of 200, the second page tells of 250.
 */
async function matchingOf(db: ReadDb, request: StoreProductsRequest) {
  const { storeId, stockFilter = 'all', activityFilter = 'active', cursor } = request;
  const search = request.search ?? '';
  const order = await searchOrder(db, search, cursor);
  const asked = [...foundBySearch(search), ...order.after];
  const scope = await scopeOf(db, storeId, activityFilter);
  const where = [scope.where, stockSql(stockFilter), ...asked.map(({ clause }) => clause)].join(' AND ');
  // The values follow the order of the clauses in `where`. Both come from `asked`, so a new
  // condition belongs there and not in one of the two.
  const binds = [storeId, ...asked.flatMap(({ bindParams }) => bindParams)];
  // Neither of these two filters reads the floor stock, so the joins for it would be work for
  // nothing. A new filter that reads it needs them.
  const floorJoins = stockFilter === 'all' || stockFilter === 'expiring' ? '' : scope.floorJoins;
  // Without an index SQLite reads the table straight through, which suits a search for matches in
  // no particular order. The page's own query leaves this out, as it needs the index of names.
  const from = `FROM products p NOT INDEXED ${scope.listingJoin} ${floorJoins} WHERE ${where}`;
  return {
    scope,
    parts: order.parts,
    where,
    binds,
    count: async () => (await db.getFirstAsync<{ n: number }>(`SELECT COUNT(*) AS n ${from}`, binds))?.n ?? 0,
    /** As the products lie in the file, not by name. */
    someIds: async (most: number) =>
      (await db.getAllAsync<{ id: string }>(`SELECT p.id ${from} LIMIT ?`, [...binds, most])).map(({ id }) => id),
  };
}

/**
 * Ignores `limit`, but a cursor in the request still cuts off what comes before it.
 */
export const countStoreProducts = (request: StoreProductsRequest): Promise<number> =>
  withLocalDb(async (db) => (await matchingOf(db, request)).count());

export async function queryStoreProductsPage(request: StoreProductsRequest): Promise<StoreProductsPage> {
  const page = await readPage(request);
  // Asks for the units of the whole page at once. A product without any is formatted with an empty
  // list.
  const units = await getUnitsOfParts(page.items.map((row) => [row.id, row.displayedQtyBase]));
  const told = (row: StoreProductRow) => formatStockFigure(row.displayedQtyBase, units.get(row.id) ?? []);
  return { ...page, items: page.items.map((row) => ({ ...row, floorLabel: told(row) })) };
}

function readPage(request: StoreProductsRequest): Promise<StoreProductsPage> {
  const { storeId, limit = STORE_PRODUCTS_PAGE_SIZE } = request;
  return withLocalDb(async (db) => {
    const { scope, parts, where, binds, count, someIds } = await matchingOf(db, request);
    // With a limit of 200, a find of 201 ids proves that another page follows. These ids are
    // unsorted, so they can't serve as the page themselves unless they are the complete result.
    const found = await someIds(limit + 1);
    const hasMore = found.length > limit;
    // If more follow and nobody wants the count, this is `limit + 1`, to be read as "at least".
    // Otherwise it is exact.
    const totalMatching = hasMore && request.countsAll !== false ? await count() : found.length;
    // Along the names, a page of many matches is soon full. Of a few, every product would be looked at once more.
    const [products, which, asked] = hasMore
      ? ['products p', where, binds]
      : [
          'json_each(?) found CROSS JOIN products p ON p.id = found.value',
          scope.where,
          [JSON.stringify(found), storeId],
        ];
    // The placeholders are filled from left to right: `asked`, then the part's values, then the
    // limit. The columns and joins before them mustn't bind anything. For a few matches the
    // outlet's condition stays although the ids were checked already, since a product that several
    // outlets list would otherwise come once for each listing.
    const rows = await readInParts(parts, limit, (part, most) =>
      db.getAllAsync<PageRow>(
        `SELECT p.id, p.store_id, p.name, p.sku, p.barcode, ${scope.listPrice} AS price_cents, p.low_stock_threshold, p.expires_on,
         p.expiry_kind, p.image_url, p.image_thumbnail_url, p.image_path, ${scope.activeColumn} AS is_active,
         ${CANONICAL_FLOOR_STOCK_EXPR} AS displayed_qty
       FROM ${products} ${scope.listingJoin} ${scope.floorJoins}
       WHERE ${which} AND ${part.clause} ORDER BY p.name, p.id LIMIT ?`,
        [...asked, ...part.bindParams, most],
      ),
    );
    const unitsOf = await readUnitPrices(db, storeId, rows);
    const items = rows.map((row) => toRow(row, unitsOf(row.id)));
    // The cursor carries the id beside the name, because products may share a name and the order
    // falls back on the id.
    const last = items.at(-1);
    return { items, hasMore, totalMatching, nextCursor: hasMore && last ? { name: last.name, id: last.id } : null };
  });
}

/**
 * `price_cents` can't be null, as the query ends its choice with 0. `eligible` is SQL's 1 or 0.
 */
interface UnitPriceRow {
  product_id: string;
  uom_id: string;
  label: string | null;
  price_cents: number;
  is_default_sell: number | null;
  is_default_pos: number | null;
  eligible: number;
}

/** A unit without a price goes for the base unit's at this outlet, as at the till. */
const UNIT_PRICES_SQL = `
  SELECT p.id AS product_id, pus.uom_id, COALESCE(gu.abbreviation, pus.display_name) AS label,
    COALESCE(own.sell_price_cents, pus.sell_price_cents, ${localBaseUnitPriceSql({ storeIdExpr: '?1' })}, 0) AS price_cents,
    pus.is_default_sell, pus.is_default_pos,
    pus.allow_selling IS NOT 0 AND COALESCE(own.pos_enabled, pus.pos_enabled) IS NOT 0 AND own.is_active IS NOT 0 AS eligible
  FROM json_each(?2) asked CROSS JOIN products p ON p.id = asked.value
  JOIN product_uom_stacks pus ON pus.product_id = p.id AND COALESCE(pus.deleted_at, '') = ''
  LEFT JOIN global_units gu ON gu.id = pus.uom_id
  LEFT JOIN store_product_sell_options own
    ON own.store_id = ?1 AND own.product_id = p.id AND own.uom_id = pus.uom_id AND own.deleted_at IS NULL
  WHERE p.base_uom_id IS NOT NULL ORDER BY COALESCE(pus.display_order, 0), pus.id`;

/**
 * The outlet's price goes before the unit's own, and that before the base unit's: a carton at 1100
 * that the outlet sells for 900 comes out at 900. A missing flag counts as a yes, so a unit is
 * barred by an explicit 0. Products without a base unit give no rows.
 */
async function readUnitPrices(db: ReadDb, storeId: string, products: readonly { id: string }[]) {
  // The ids travel as one JSON array, so the query has two binds however long the page is.
  const ids = JSON.stringify(products.map(({ id }) => id));
  const rows = products.length > 0 ? await db.getAllAsync<UnitPriceRow>(UNIT_PRICES_SQL, [storeId, ids]) : [];
  const byProduct = groupBy(rows, (row) => row.product_id);
  // The rows arrive by `display_order` and then id, and keep that order within their product. One
  // without units gets an empty list.
  return (productId: string) =>
    dedupeUnitsByUomId(
      (byProduct.get(productId) ?? []).map((unit) => ({
        uomId: unit.uom_id,
        unitLabel: unit.label || 'unit',
        priceCents: unit.price_cents,
        isDefaultSell: unit.is_default_sell === 1,
        isDefaultPos: unit.is_default_pos === 1,
        eligible: unit.eligible === 1,
      })),
    );
}

/**
 * `rowPrices` is spread last, so its fields win over those of the same name above it.
 */
function toRow(row: PageRow, units: Parameters<typeof rowPrices>[0]): StoreProductRow {
  const priceCents = row.price_cents ?? 0;
  // A threshold of 0 is kept; the default stands in only where none is set.
  const lowStockThreshold = row.low_stock_threshold ?? DEFAULT_LOW_STOCK_THRESHOLD;
  return {
    id: row.id,
    storeId: row.store_id,
    name: row.name ?? '',
    sku: row.sku,
    barcode: row.barcode,
    priceCents,
    lowStockThreshold,
    isActive: row.is_active === 1,
    displayedQtyBase: row.displayed_qty,
    stockStatus: classifyStockStatus(row.displayed_qty, lowStockThreshold),
    expiresOn: normalizeExpiresOn(row.expires_on),
    expiryKind: normalizeExpiryKind(row.expiry_kind),
    expiryTone: expiryTone(row.expires_on),
    imageUrl: row.image_url,
    imageThumbnailUrl: row.image_thumbnail_url,
    imagePath: row.image_path,
    ...rowPrices(units, priceCents),
  };
}

/**
 * The figures overlap: a product can be in stock and expiring at once, so they don't add up to the
 * total.
 */
export interface StoreProductsStats {
  totalProducts: number;
  inStock: number;
  expiring: number;
}

export function queryStoreProductsStats(storeId: string): Promise<StoreProductsStats> {
  return withLocalDb(async (db) => {
    // Inactive products are left out of all three figures. The floor joins are needed here,
    // because `in_stock` reads the stock.
    const scope = await scopeOf(db, storeId, 'active');
    const stats = await db.getFirstAsync<StoreProductsStats>(
      `SELECT COUNT(*) AS totalProducts, COUNT(*) FILTER (WHERE ${stockSql('in_stock')}) AS inStock,
         COUNT(*) FILTER (WHERE ${stockSql('expiring')}) AS expiring
       FROM products p NOT INDEXED ${scope.listingJoin} ${scope.floorJoins} WHERE ${scope.where}`,
      [storeId],
    );
    // The aggregate gives a row of zeros even for an outlet without products; the fallback covers
    // the null that the call's type allows.
    return stats ?? { totalProducts: 0, inStock: 0, expiring: 0 };
  });
}
