/*
 * Reads the outlet's floor stock with prices, costs and thresholds. The products table is walked
 * in windows of rowids, each answered as a single JSON text whose entries stockRow turns into
 * report rows. Units are looked up once after the last window and set on the finished rows.
 */
import { withLocalDb } from '@/db';
import { OUTLET_INVENTORY_PRODUCT_SQL } from '@/db/catalog-listings';
import { shelfJoinSql } from '@/db/shelves';
import { CANONICAL_FLOOR_STOCK_EXPR, floorStockJoinsSql, outletFloorStockBinds } from '@/db/stock';
import { localBaseUnitPriceSql } from '@/lib/catalog/unit-price';
import { type StockRow, stockRowOf } from '@/lib/reports/stock';
import { getUnitsOfParts } from '@/services/catalog/units/packaging';

export const STOCK_REPORT_TABLES = [
  'products',
  'store_products',
  'store_product_sell_options',
  'product_uom_stacks',
  'product_categories',
  'inventory',
  'inventory_balances',
];

/** Of one read. A sale that waits for the database gets its turn between two. */
const PRODUCTS_A_SLICE = 4000;

/**
 * Read by position: the order must match the json_array in SLICE_SQL, and a new column goes into
 * both at the same place.
 */
type Stored = [
  productId: string,
  name: string | null,
  sku: string | null,
  category: string | null,
  onHand: number,
  threshold: number | null,
  priceCents: number | null,
  costCents: number | null,
];

// As one text: handing over thousands of rows cell by cell takes longer than finding them.
const SLICE_SQL = `
  SELECT json_group_array(json_array(p.id, p.name, p.sku, pc.name, ${CANONICAL_FLOOR_STOCK_EXPR}, p.low_stock_threshold,
    ${localBaseUnitPriceSql({ storeIdExpr: '?' })}, p.cost_cents)) AS found
  FROM products p NOT INDEXED ${shelfJoinSql('?1')} ${floorStockJoinsSql('?')}
  WHERE ${OUTLET_INVENTORY_PRODUCT_SQL} AND p.is_active = 1 AND p.deleted_at IS NULL AND p.rowid > ? AND p.rowid <= ?`;

/** Every active product that the outlet lists or still holds, in no order. */
export async function readFloorRows(storeId: string): Promise<StockRow[]> {
  const last = await withLocalDb((db) =>
    db.getFirstAsync<{ id: number | null }>('SELECT MAX(rowid) AS id FROM products'),
  );
  // The values follow the order of the placeholders in SLICE_SQL. The first is also what ?1 reads,
  // and the two rowid bounds come last.
  const outlet = [storeId, ...outletFloorStockBinds(storeId), storeId, storeId, storeId];
  const rows: StockRow[] = [];
  // A window leaves out its lower bound and holds its upper one, so windows never overlap: with a
  // highest rowid of 9000 they end at 4000, 8000 and 12000. An empty table gives null and no
  // window.
  for (let after = 0; after < (last?.id ?? 0); after += PRODUCTS_A_SLICE) {
    const slice = await withLocalDb((db) =>
      db.getFirstAsync<{ found: string }>(SLICE_SQL, [...outlet, after, after + PRODUCTS_A_SLICE]),
    );
    const found: Stored[] = JSON.parse(slice?.found ?? '[]');
    rows.push(...found.map(stockRow));
  }
  // A product goes in twice, with its stock and with its threshold, so that the lookup sees both
  // quantities.
  const units = await getUnitsOfParts(
    rows.flatMap(({ productId, onHand, threshold }) => [[productId, onHand] as const, [productId, threshold] as const]),
  );
  for (const row of rows) row.units = units.get(row.productId);
  return rows;
}

const stockRow = ([productId, name, sku, category, onHand, threshold, priceCents, costCents]: Stored): StockRow =>
  stockRowOf({ productId, name, sku, category, onHand, threshold, priceCents, costCents });
