import { type ReadDb, withLocalDb } from '@/db';
import { type OutletUnitOverride, sellOptionsAtOutlet, type UnitRow } from '@/lib/catalog/outlet-sell-options';
import type { CatalogProduct, ProductSellOptions } from '@/lib/catalog/product';
import { groupBy } from '@/lib/values/group-by';
import { apiClient } from '@/services/api';
import { attachLocalPriceTiers } from './local-list';

const UNIT_COLUMNS = `gu.id AS uom_id, gu.name AS uom_name, gu.abbreviation AS uom_abbreviation, gu.type AS uom_type,
  pus.display_name, pus.display_order, pus.is_default_sell, pus.is_default_pos, pus.sell_price_cents, pus.pos_enabled,
  pus.marketplace_enabled, pus.is_fractional, pus.min_sell_quantity, pus.max_sell_quantity,
  pus.discount_price_cents, pus.discount_percentage, pus.discount_start_date, pus.discount_end_date`;

/** The base units first, which sell even without a stack row; then the packs that are sold. */
const UNIT_ROWS_SQL = `
  SELECT p.id AS product_id, 1 AS conversion_factor, COALESCE(pus.allow_selling, 1) AS allow_selling, ${UNIT_COLUMNS}
  FROM json_each(?1) asked CROSS JOIN products p ON p.id = asked.value JOIN global_units gu ON gu.id = p.base_uom_id
  LEFT JOIN product_uom_stacks pus ON pus.product_id = p.id AND pus.uom_id = p.base_uom_id AND pus.deleted_at IS NULL
  UNION ALL
  SELECT p.id, pus.conversion_factor, pus.allow_selling, ${UNIT_COLUMNS}
  FROM json_each(?1) asked CROSS JOIN products p ON p.id = asked.value
  JOIN product_uom_stacks pus ON pus.product_id = p.id JOIN global_units gu ON gu.id = pus.uom_id
  WHERE pus.deleted_at IS NULL AND pus.allow_selling = 1 AND pus.uom_id IS NOT p.base_uom_id`;

/** Two statements, for one product as for a whole catalogue. */
export async function attachLocalSellOptions<Product extends { id: string }>(
  db: ReadDb,
  products: readonly Product[],
  storeId: string | null,
): Promise<(Product & ProductSellOptions & { sell_options_loaded: true })[]> {
  if (products.length === 0) return [];
  const ids = JSON.stringify(products.map(({ id }) => id));
  const units = groupBy(await db.getAllAsync<UnitRow>(UNIT_ROWS_SQL, [ids]), (row) => row.product_id);
  const overrides = groupBy(
    await db.getAllAsync<OutletUnitOverride>(
      `SELECT product_id, uom_id, is_active, marketplace_enabled, sell_price_cents, pos_enabled
       FROM store_product_sell_options
       WHERE store_id = ? AND product_id IN (SELECT value FROM json_each(?)) AND deleted_at IS NULL`,
      [storeId, ids],
    ),
    (row) => row.product_id,
  );
  return products.map((product) => ({
    ...product,
    ...sellOptionsAtOutlet(units.get(product.id) ?? [], overrides.get(product.id) ?? []),
    sell_options_loaded: true,
  }));
}

/** With sell options and tiers; as they came when those can't be read. */
export async function enrichLocalSellOptions(storeId: string, products: CatalogProduct[]): Promise<CatalogProduct[]> {
  try {
    return await withLocalDb(async (db) =>
      attachLocalPriceTiers(db, await attachLocalSellOptions(db, products, storeId), storeId),
    );
  } catch (error) {
    console.warn('[productService] Store sell-option enrichment failed; keeping base catalog:', error);
    return products;
  }
}

const NO_OPTIONS: ProductSellOptions = { sell_options: [], default_sell_option: null, sell_option_unit_rows: 0 };

/** A product that is on this device never waits for the server. */
export async function getSellOptions(productId: string, storeId?: string | null): Promise<ProductSellOptions> {
  const product = await withLocalDb((db) =>
    db.getFirstAsync<{ id: string; store_id: string | null }>('SELECT id, store_id FROM products WHERE id = ?', [
      productId,
    ]),
  ).catch((error) => console.warn('[productService] Local sell options lookup failed, falling back to API:', error));
  if (!product) return apiClient.get(`/products/${encodeURIComponent(productId)}/sell-options`);
  try {
    const [found = NO_OPTIONS] = await withLocalDb((db) =>
      attachLocalSellOptions(db, [product], storeId ?? product.store_id),
    );
    const { sell_options, default_sell_option, sell_option_unit_rows } = found;
    return { sell_options, default_sell_option, sell_option_unit_rows };
  } catch (error) {
    console.warn('[productService] Local sell-option enrichment failed; keeping catalog row offline:', error);
    return NO_OPTIONS;
  }
}
