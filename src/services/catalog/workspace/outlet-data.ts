import { type ReadDb, withLocalDb } from '@/db';
import { isCatalogListingMode } from '@/db/catalog-listings';
import type { ProductWorkspaceData, UnitDiscount, WorkspaceUnit } from '@/lib/catalog/workspace/data';
import { discountsFromUnits } from '@/lib/catalog/workspace/price-sources';
import { buildLocalListing, type OutletOptionRow, readWorkspaceTier } from '@/lib/catalog/workspace/readers';
import { readPriceTiers } from '../product-service/local-list';
import { readProductRow } from '../product-service/product-row';

interface ProductAtOutlet {
  storeId: string;
  productId: string;
  units: readonly WorkspaceUnit[];
  baseUomId: string | null;
}

/** What this device knows of how the outlet sells the product. Never fails: the product can be shown without it. */
export async function loadStoreOutletData(
  at: ProductAtOutlet,
): Promise<Pick<ProductWorkspaceData, 'listings' | 'tiers' | 'discounts'>> {
  try {
    return await withLocalDb(async (db) => {
      // The till's own reader: an outlet's ladder takes the place of the catalog's.
      const tiersOf = await readPriceTiers(db, [at.productId], at.storeId);
      return {
        listings: [await readListing(db, at)],
        tiers: tiersOf(at.productId).map((tier) => readWorkspaceTier({ ...tier })),
        discounts: await readDiscounts(db, at),
      };
    });
  } catch (error) {
    console.warn('[product-workspace] outlet data unavailable offline:', error);
    return { listings: [] };
  }
}

async function readListing(db: ReadDb, { storeId, productId, units }: ProductAtOutlet) {
  const outlet = await db.getFirstAsync<{
    name: string | null;
    currency: string | null;
    protocol: number | null;
    is_listed: number | null;
  }>(
    `SELECT (SELECT name FROM stores WHERE id = ?1) AS name,
       (SELECT currency_code FROM stores WHERE id = ?1) AS currency,
       (SELECT store_protocol_version FROM store_settings WHERE store_id = ?1) AS protocol,
       (SELECT is_active IS NOT 0 FROM store_products WHERE store_id = ?1 AND product_id = ?2) AS is_listed`,
    [storeId, productId],
  );
  const options = await db.getAllAsync<OutletOptionRow>(
    `SELECT uom_id, is_active, marketplace_enabled, pos_enabled, sell_price_cents FROM store_product_sell_options
     WHERE store_id = ? AND product_id = ? AND deleted_at IS NULL`,
    [storeId, productId],
  );
  const listed = outlet?.is_listed === 1 || !(await isCatalogListingMode(db, storeId));
  const about = {
    storeName: outlet?.name ?? '',
    currency: outlet?.currency ?? null,
    protocolVersion: outlet?.protocol ?? 0,
  };
  return buildLocalListing({ storeId, ...about, listed, units, options });
}

/** The product's own discount is its base unit's, unless that has one. */
async function readDiscounts(db: ReadDb, { productId, units, baseUomId }: ProductAtOutlet): Promise<UnitDiscount[]> {
  const ofUnits = discountsFromUnits(units);
  const product = await readProductRow(db, productId);
  if (!product || !baseUomId || ofUnits.some(({ uomId }) => uomId === baseUomId)) return ofUnits;
  return [...ofUnits, ...discountsFromUnits([{ ...product, uom_id: baseUomId }])];
}
