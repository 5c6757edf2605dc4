import { withLocalDb } from '@/db';
import { isCatalogListingMode } from '@/db/catalog-listings';
import type { ProductRow } from '@/db/schema/rows';
import { shelfIdSql } from '@/db/shelves';
import type { ProductContext } from '@/lib/catalog/product-context';
import type { ProductWorkspaceData } from '@/lib/catalog/workspace/data';
import { listPriceOf } from '@/lib/catalog/workspace/price-sources';
import { mapCatalogModelToScreen, type ScreenImage, type ScreenProduct } from '@/lib/catalog/workspace/screen-product';
import { discountCentsAt } from '@/lib/pricing/unit-price';
import { findOutletBasePriceOverride } from '../outlet-price';
import { readProductImages } from '../product-images/image-rows';
import { getProductById, readOutletListPriceCents } from '../product-service/local-list';
import { getProductUomStacksLocal } from '../units/unit-stacks';
import { createCatalogAdapter } from './catalog-adapter';
import { OVERVIEW_INVALIDATING_TABLES } from './overview-cache';
import { workspaceDataAt } from './store-adapter';

export const PRODUCT_PAGE_TABLES = [
  ...OVERVIEW_INVALIDATING_TABLES,
  'product_images',
  'product_categories',
  'inventory',
  'inventory_balances',
  'store_settings',
];

interface OutletPricing {
  storeId: string;
  /** A price typed here is this outlet's alone. */
  isOutletScope: boolean;
  /** Of the unit that it sells, beside what the catalog asks for that one. */
  ownPrice: { cents: number; catalogCents: number } | null;
  /** What outlets without a price of their own ask for one base unit. */
  sharedPriceCents: number;
  discountCapPercent: number | null;
}

export interface ProductPage {
  product: ScreenProduct;
  images: ScreenImage[];
  model: ProductWorkspaceData;
  /** Null for a catalog's product. */
  outlet: OutletPricing | null;
}

/** Null when the product isn't on this device, or is deleted. An outlet's product never waits for the server. */
export async function loadProductPage(context: ProductContext, productId: string): Promise<ProductPage | null> {
  if (context.kind === 'catalog') {
    const model = await createCatalogAdapter(context).load(productId);
    return { ...mapCatalogModelToScreen(model), model, outlet: null };
  }
  const row = await getProductById(productId, context.storeId);
  if (!row || row.deleted_at) return null;
  const units = (await getProductUomStacksLocal([productId])).get(productId) ?? [];
  const model = await workspaceDataAt(context, row, units);
  return { model, ...(await readAtOutlet(context.storeId, row, model)) };
}

function readAtOutlet(storeId: string, row: ProductRow, model: ProductWorkspaceData) {
  return withLocalDb(async (db) => {
    const settings = await db.getFirstAsync<{ cap: number | null }>(
      'SELECT max_product_discount_percent AS cap FROM store_settings WHERE store_id = ?',
      [storeId],
    );
    const own = await findOutletBasePriceOverride(db, { storeId, productId: row.id });
    const ownUnit = model.units.find(({ uom_id }) => uom_id === own?.uom_id);
    const sharedPriceCents = (await readOutletListPriceCents(db, row.id, null)) ?? 0;
    const listCents = (await readOutletListPriceCents(db, row.id, storeId)) ?? 0;
    const shelf = await db.getFirstAsync<{ id: string | null }>(
      `SELECT ${shelfIdSql('?')} AS id FROM products p WHERE p.id = ?`,
      [storeId, row.id],
    );
    return {
      product: {
        ...row,
        spec_values: model.product.spec_values,
        shelf_label_id: shelf?.id ?? null,
        name: row.name ?? '',
        price_cents: listCents,
        discount_price_cents: discountCentsAt(listCents, row, model.listings[0]?.currency_code) || null,
        is_active: Number(row.is_active === 1 && model.listings[0]?.listed !== false),
      },
      images: await readProductImages(db, row.id),
      outlet: {
        storeId,
        isOutletScope: await isCatalogListingMode(db, storeId),
        ownPrice: own && {
          cents: own.sell_price_cents,
          catalogCents: ownUnit ? listPriceOf(model, ownUnit).priceCents : sharedPriceCents,
        },
        sharedPriceCents,
        discountCapPercent: settings?.cap || null,
      },
    };
  });
}
