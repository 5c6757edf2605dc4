import { randomUUID } from 'node:crypto';
import {
  formatGroupedQuantity,
  isNothing,
  partTolerance,
  roundBaseQuantity,
  stockAfter,
  wholePart,
} from '../../../src/lib/quantities/base';
import { formatStockFigure, stackRowsToPackagingUnits } from '../../../src/lib/quantities/packaging';
import { codeKey } from '../../data/row-tables';
import type { Row } from '../../data/rows';
import type { Store, Writer } from '../../data/store';
import { balanceAt, clearStockOf, floorOf, moveStock, ownBalanceAt } from '../stock/stock';

/** Units are in every merchant's copy. */
export const LONGEST_UNIT = 40;

/** A product's live units, in the order in which they are shown. */
export function unitsOf(store: Store, productId: unknown): Row[] {
  const by = (column: string, a: Row, b: Row) => Number(a[column] ?? 0) - Number(b[column] ?? 0);
  return store
    .ofProduct('product_uom_stacks', String(productId))
    .filter((unit) => !unit.deleted_at)
    .sort((a, b) => by('display_order', a, b) || by('conversion_factor', a, b));
}

export const namedUnitsOf = (store: Store, productId: unknown): Row[] =>
  unitsOf(store, productId).map((row) => {
    const unit = store.get('global_units', String(row.uom_id));
    return { ...row, uom_name: unit?.name ?? null, uom_abbr: unit?.abbreviation ?? null };
  });

/** How much may be missing of a product that is moved in whole parts of its stock unit. */
export const toleranceOf = (store: Store, productId: unknown): number => partTolerance(sizesOf(store, productId));

/** Also when rounding has left something. */
export const isNothingOf = (store: Store, productId: unknown, quantity: number): boolean =>
  isNothing(quantity, sizesOf(store, productId));

/** What rounding adds up to is no more. Half a kilogram is. */
export const isMoreThan = (store: Store, productId: unknown, quantity: number, limit: number): boolean =>
  quantity > limit + Math.max(0.0001, toleranceOf(store, productId));

/** In what a stock unit that is broken down is counted. */
export const partOf = (store: Store, productId: unknown): number | null => wholePart(sizesOf(store, productId));

/** As tills tell a stock: "11 ctn · 23 pc" where the stock unit is broken down, else the number. */
export function stockFigure(store: Store, productId: unknown, quantity: number): string {
  if (!partOf(store, productId)) {
    const outlet = store.get('stores', String(store.get('products', String(productId))?.store_id));
    return formatGroupedQuantity(quantity, outlet?.currency_code ?? null);
  }
  const rows = unitsOf(store, productId).map((unit) => {
    const named = store.get('global_units', String(unit.uom_id));
    return {
      uom_id: String(unit.uom_id),
      conversion_factor: Number(unit.conversion_factor),
      display_name: unit.display_name ? String(unit.display_name) : null,
      uom_name: named ? String(named.name) : null,
      uom_abbr: named?.abbreviation ? String(named.abbreviation) : null,
      is_fractional: Boolean(unit.is_fractional),
    };
  });
  return formatStockFigure(quantity, stackRowsToPackagingUnits(rows));
}

/** Quantities of a stock unit that is broken down, and beside each its words, as "on_hand_label". */
export function inWords<Key extends string>(store: Store, productId: unknown, quantities: Record<Key, number>) {
  const isTold =
    Object.values<number>(quantities).some((quantity) => !Number.isInteger(quantity)) && partOf(store, productId);
  if (!isTold) return quantities;
  const labels = Object.entries<number>(quantities).map(([key, quantity]) => [
    `${key}_label`,
    stockFigure(store, productId, quantity),
  ]);
  return { ...quantities, ...Object.fromEntries(labels) };
}

/** The change after which whole parts lie at a place, as tills reckon too: 144 pieces that move one by one are a carton. */
export function wholeChange(
  store: Store,
  { storeId, productId, locationId }: { storeId: string; productId: string; locationId: string },
  change: number,
): number {
  const held = ownBalanceAt(store, storeId, productId, locationId);
  const part = partOf(store, productId);
  return part ? roundBaseQuantity(stockAfter(held, change, part) - held) : change;
}

const sizesOf = (store: Store, productId: unknown) =>
  unitsOf(store, productId).map((unit) => ({
    factor: Number(unit.conversion_factor),
    isFractional: Boolean(unit.is_fractional),
  }));

/** The same with the base unit in front. It is one of the product's units also without a row of its own. */
export function unitsWithBase(store: Store, product: Row): Row[] {
  const units = unitsOf(store, product.id);
  const base = units.find((row) => row.uom_id === product.base_uom_id);
  const others = units.filter((row) => row !== base);
  if (!product.base_uom_id) return others;
  return [{ product_id: product.id, uom_id: product.base_uom_id, ...base, conversion_factor: 1 }, ...others];
}

/** What the catalog asks for a unit. A pack without a price goes for the base unit's. */
export const catalogPriceOf = (product: Row, unit: Row) => unit.sell_price_cents ?? product.price_cents ?? null;

export interface OutletUnit {
  is_active: boolean;
  pos_enabled: boolean | null;
  marketplace_enabled: boolean | null;
  sell_price_cents: number | null;
}

/** What an outlet says of a unit itself; undefined while it follows the catalog. */
export function outletUnitOf(store: Store, storeId: string, productId: unknown, uomId: unknown): Row | undefined {
  const row = store.get('store_product_sell_options', `${storeId}:${productId}:${uomId}`);
  return row?.deleted_at ? undefined : row;
}

/** Once nothing is left that differs from the catalog, the outlet follows it again. */
export function setOutletUnit(
  write: Writer,
  store: Store,
  key: { store_id: string; product_id: string; uom_id: string },
  changes: Partial<OutletUnit>,
): void {
  const before = outletUnitOf(store, key.store_id, key.product_id, key.uom_id);
  const own = {
    is_active: before?.is_active ?? true,
    pos_enabled: before?.pos_enabled ?? null,
    marketplace_enabled: before?.marketplace_enabled ?? null,
    sell_price_cents: before?.sell_price_cents ?? null,
    ...changes,
  };
  const { is_active: isActive, ...overrides } = own;
  const followsCatalog = Boolean(isActive) && Object.values(overrides).every((value) => value === null);
  if (followsCatalog && !before) return;
  const deleted_at = followsCatalog ? store.now().toISOString() : null;
  write.put('store_product_sell_options', { ...key, ...own, deleted_at });
}

/**
 * Takes a product out of its catalog, off every outlet's list and out of every stock. Each till does the same when it
 * hears that the product is deleted.
 */
export function retireProduct(write: Writer, store: Store, productId: string, by: { userId: string; at: string }): Row {
  clearStockOf(write, store, productId, by.userId);
  const row = write.put('products', { id: productId, is_active: false, deleted_at: by.at });
  for (const listing of store.ofProduct('store_products', productId)) {
    if (listing.is_active) write.put('store_products', { ...listing, is_active: false });
  }
  return row;
}

/** Another product of the merchant that has this SKU or barcode. */
export function productWithCode(
  store: Store,
  merchantId: string,
  column: 'sku' | 'barcode',
  code: unknown,
  ownId: unknown,
): Row | undefined {
  const wanted = codeKey(code);
  if (wanted === '') return undefined;
  return store
    .having('products', `${column}~`, wanted)
    .find((row) => row.id !== ownId && !row.deleted_at && row.merchant_id === merchantId);
}

/** The live volume prices that hold for every outlet and buyer. */
export function catalogTiersOf(store: Store, productId: unknown): Row[] {
  return store
    .ofProduct('product_price_tiers', String(productId))
    .filter((tier) => !tier.deleted_at && !tier.store_id && !tier.price_book_id);
}

/** Products as the outlet sells them: with its price, its floor stock, and active only where it lists them. */
export function productsAtOutlet(store: Store, storeId: string, products: readonly Row[]): Row[] {
  const figuresOf = outletFigures(store, storeId);
  return products.map((product) => ({ ...product, store_id: storeId, ...figuresOf(product) }));
}

/** What an outlet has of its own about a product: its price, what lies on the floor, and whether it is sold there. */
export function outletFigures(store: Store, storeId: string) {
  const floorId = floorOf(store, storeId);
  return (product: Row) => {
    const own = store.get('store_product_sell_options', `${storeId}:${product.id}:${product.base_uom_id}`);
    const outletPrice = own?.deleted_at ? undefined : own?.sell_price_cents;
    const baseUnit = store
      .ofProduct('product_uom_stacks', String(product.id))
      .findLast((unit) => !unit.deleted_at && unit.uom_id === product.base_uom_id);
    const listing = store.get('store_products', `${storeId}:${product.id}`);
    return {
      price_cents: outletPrice ?? baseUnit?.sell_price_cents ?? product.price_cents ?? 0,
      stock_quantity: floorId ? balanceAt(store, storeId, String(product.id), floorId) : 0,
      is_active: Boolean(listing?.is_active && (product.is_active ?? true)),
    };
  };
}

export function receiveOpeningStock(
  write: Writer,
  store: Store,
  opening: { storeId: string; productId: string; quantity: number; by: string; locationId?: string },
): void {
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
