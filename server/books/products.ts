/*
 * Answers what a product looks like to those who sell it: its units, its volume prices, whether
 * its code is taken, and its price and stock at one outlet. The reading functions leave the store
 * as it is and skip rows marked as deleted. Only the booking of opening stock writes, and it does
 * so through the caller's writer as a stock movement.
 */
import { randomUUID } from 'node:crypto';
import type { Row } from '../data/rows';
import type { Store, Writer } from '../data/store';
import { balanceAt, floorOf, moveStock } from './stock';

/** A product's live units, in the order in which they are shown. */
export function unitsOf(store: Store, productId: unknown): Row[] {
  // A missing value counts as 0, so units without a display order come before those with a
  // positive one. Equal places go by the smaller conversion factor.
  const by = (column: string, a: Row, b: Row) => Number(a[column] ?? 0) - Number(b[column] ?? 0);
  return store
    .ofProduct('product_uom_stacks', String(productId))
    .filter((unit) => !unit.deleted_at)
    .sort((a, b) => by('display_order', a, b) || by('conversion_factor', a, b));
}

/**
 * Makes " Ab-1 " and "ab-1" the same code. Anything that isn't text becomes blank.
 */
const plain = (code: unknown) => (typeof code === 'string' ? code.trim().toLowerCase() : '');

/** Another product of the merchant that has this SKU or barcode. */
export function productWithCode(
  store: Store,
  merchantId: string,
  column: 'sku' | 'barcode',
  code: unknown,
  ownId: unknown,
): Row | undefined {
  const wanted = plain(code);
  // Without this, a product with no code would match every other product that has none.
  if (wanted === '') return undefined;
  return store
    .all('products')
    .find(
      (row) => row.id !== ownId && !row.deleted_at && row.merchant_id === merchantId && plain(row[column]) === wanted,
    );
}

/** The live volume prices that hold for every outlet and buyer. */
export function catalogTiersOf(store: Store, productId: unknown): Row[] {
  return store
    .ofProduct('product_price_tiers', String(productId))
    .filter((tier) => !tier.deleted_at && !tier.store_id && !tier.price_book_id);
}

/** Products as the outlet sells them: with its price, its floor stock, and active only where it lists them. */
export function productsAtOutlet(store: Store, storeId: string, products: readonly Row[]): Row[] {
  const floorId = floorOf(store, storeId);
  const units = store.all('product_uom_stacks').filter((unit) => !unit.deleted_at);
  // Built once for all products, so that each one finds the price of its base unit without a
  // search.
  const unitPrices = new Map(units.map((unit) => [`${unit.product_id}:${unit.uom_id}`, unit.sell_price_cents]));
  return products.map((product) => {
    const base = `${product.id}:${product.base_uom_id}`;
    const own = store.get('store_product_sell_options', `${storeId}:${base}`);
    // A price of 0 set by the outlet holds, since only a missing one falls through to the unit's
    // price and then the product's.
    const outletPrice = own?.deleted_at ? undefined : own?.sell_price_cents;
    const listing = store.get('store_products', `${storeId}:${product.id}`);
    return {
      ...product,
      store_id: storeId,
      price_cents: outletPrice ?? unitPrices.get(base) ?? product.price_cents ?? 0,
      stock_quantity: floorId ? balanceAt(store, storeId, String(product.id), floorId) : 0,
      is_active: Boolean(listing?.is_active && (product.is_active ?? true)),
    };
  });
}

export function receiveOpeningStock(
  write: Writer,
  store: Store,
  opening: { storeId: string; productId: string; quantity: number; by: string },
): void {
  // What remains besides the quantity, namely outlet, product and person, goes into the movement
  // under the same names.
  const { quantity, ...rest } = opening;
  const reference = { type: 'opening', id: opening.productId };
  moveStock(write, store, {
    ...rest,
    id: randomUUID(),
    change: quantity,
    type: 'received',
    reason: 'Opening stock',
    reference,
  });
}
