/*
 * Works out what one scan sells and its price for a set of products at one outlet, from the local
 * database. A query gives each product its base unit price, the sell options are added to those
 * rows, and the option resolved for the register then replaces the base price where it has its
 * own. An id without a row in products gets no entry in the map.
 */
import { withLocalDb } from '@/db';
import { resolveRegisterSellOption } from '@/lib/cart/sell-options';
import type { CatalogProduct } from '@/lib/catalog/product';
import { localBaseUnitPriceSql } from '@/lib/catalog/unit-price';
import { unitLabelOf } from '@/lib/catalog/workspace/data';
import { enrichLocalSellOptions } from './product-service/sell-options';

export interface LabelPrice {
  priceCents: number;
  /** Null for a piece, which needs no word. */
  unitName: string | null;
}

export const LABEL_PRICE_TABLES = ['products', 'product_uom_stacks', 'store_product_sell_options'];

/** What a scan sells, and for how much: stock that is counted in pieces may be sold by the carton only. */
export async function readLabelPrices(
  storeId: string,
  productIds: readonly string[],
): Promise<Map<string, LabelPrice>> {
  // Placeholders bind in the order of the text: the one inside the price expression comes before
  // json_each, so storeId has to stay first.
  const products = await withLocalDb((db) =>
    db.getAllAsync<Pick<CatalogProduct, 'id' | 'base_uom_id' | 'price_cents'>>(
      `SELECT p.id, p.base_uom_id, COALESCE(${localBaseUnitPriceSql({ storeIdExpr: '?' })}, 0) AS price_cents
       FROM products p WHERE p.id IN (SELECT value FROM json_each(?))`,
      [storeId, JSON.stringify(productIds)],
    ),
  );
  const enriched = await enrichLocalSellOptions(storeId, products);
  return new Map(
    enriched.map((product) => {
      const sold = resolveRegisterSellOption(product);
      const option = sold.kind === 'option' ? sold.option : null;
      const name = option && unitLabelOf(option);
      // With an option "Carton" at 4800 on a product at 500 this gives 4800 and "Carton"; with no
      // option it gives 500 and null.
      return [
        product.id,
        {
          priceCents: option?.sell_price_cents ?? product.price_cents,
          unitName: name?.toLowerCase() === 'piece' ? null : name,
        },
      ];
    }),
  );
}
