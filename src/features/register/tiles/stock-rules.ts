/*
 * Answers how much of a product is still free and how its tile should show that. Quantities are in
 * base units: the cart's lines are summed by product, taken from the stock, and the rest is held
 * against the units that can be sold. A stock of null or undefined means not known and never
 * limits anything, whereas 0 means none.
 */
import type { CartLine } from '@/lib/cart/records';
import { eligibleRegisterSellOptions } from '@/lib/cart/sell-options';
import { getMaxQuantityFromStock, getMinSellQuantity } from '@/lib/cart/sell-quantity';
import type { CatalogProduct } from '@/lib/catalog/product';
import {
  addBaseQuantities,
  formatPlainStockQuantity,
  formatTillStockLabel,
  type PackagingUnit,
  pluralUnit,
  roundBaseQuantity,
} from '@/lib/quantities';

/** In base units, whatever the product's own threshold. */
const TILE_LOW_STOCK = 5;

type Stock = number | null | undefined;
type Packaging = readonly PackagingUnit[] | undefined;
type Product = Pick<CatalogProduct, 'base_uom_id' | 'sell_options'>;

export function formatProductTillStockLabel(stock: Stock, product: Product, packaging: Packaging): string | null {
  if (stock == null) return null;
  return packaging?.length
    ? formatTillStockLabel(stock, packaging, product.base_uom_id)
    : formatPlainStockQuantity(stock);
}

/**
 * Looks for the base unit by its id, then for a unit with factor 1, and falls back to "unit". An
 * empty abbreviation gives way to the name. An unknown count is worded as for 1.
 */
export function resolveBaseUnitLabel(product: Product, packaging: Packaging, count: Stock): string {
  const unit =
    packaging?.find(({ uomId }) => uomId === product.base_uom_id?.trim()) ??
    packaging?.find(({ conversionFactor }) => conversionFactor === 1);
  return pluralUnit((unit?.abbr?.trim() || unit?.name?.trim() || 'unit').toLowerCase(), count ?? 1);
}

/** What the product's lines take from its stock. */
export const getSiblingBaseQuantityInCart = (
  lines: readonly CartLine[],
  productId: string,
  exceptLineId?: string,
): number =>
  addBaseQuantities(
    lines.filter((line) => line.product_id === productId && line.id !== exceptLineId).map((line) => line.base_quantity),
  );

export function getAvailableBaseQuantity(
  stock: Stock,
  lines: readonly CartLine[],
  productId: string,
  exceptLineId?: string,
): number | null {
  if (stock == null) return null;
  // A till may sell past its stock, so this can fall below zero: 2 in stock and 5 in the cart give
  // 0 free and not -3.
  return Math.max(0, roundBaseQuantity(stock - getSiblingBaseQuantityInCart(lines, productId, exceptLineId)));
}

export function canAddAnyPosSellableUnit(product: Product, freeBase: Stock, ignoreStockCap: boolean): boolean {
  if (ignoreStockCap || freeBase == null) return true;
  if (freeBase <= 0) return false;
  const options = eligibleRegisterSellOptions(product);
  // One unit whose minimum still fits is enough: 4 free pieces make no pack of 6 but can be sold
  // singly. A maximum of null counts as 0 here. A product without eligible units passes as long as
  // something is free.
  return (
    options.length === 0 ||
    options.some((unit) => (getMaxQuantityFromStock(unit, freeBase) ?? 0) >= getMinSellQuantity(unit))
  );
}

/**
 * Stock and free stock are judged apart. With 9 in stock and all 9 in the cart it isn't out of
 * stock, but no unit fits any more and the tile is marked. With 2 in stock and 2 free it is marked
 * as low, unless the cap is ignored.
 */
export function productStockStressState(stock: Stock, product: Product, freeBase: Stock, ignoreStockCap: boolean) {
  const isOutOfStock = stock != null && stock <= 0;
  const isCapped = !ignoreStockCap && stock != null && stock > 0;
  const canAdd = canAddAnyPosSellableUnit(product, freeBase, ignoreStockCap);
  const insufficientForAnySellableUnit = isCapped && !canAdd && eligibleRegisterSellOptions(product).length > 0;
  const isLow = isCapped && stock <= TILE_LOW_STOCK && canAdd;
  return {
    isOutOfStock,
    insufficientForAnySellableUnit,
    showLowStockStyle: isOutOfStock || insufficientForAnySellableUnit || isLow,
  };
}
