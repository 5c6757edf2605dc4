import { numberOr } from '@/lib/values/server-row';

export interface UnitPriceCandidates {
  priceBookUnitPriceCents?: unknown;
  outletPriceCents?: unknown;
  unitPriceCents?: unknown;
  productPriceCents?: unknown;
}

/** The first that is a number, in the order price book, outlet, unit stack, product. 0 is a price. */
export function resolveUnitPriceCents(candidates: UnitPriceCandidates = {}): number | null {
  const { priceBookUnitPriceCents, outletPriceCents, unitPriceCents, productPriceCents } = candidates;
  const price = [priceBookUnitPriceCents, outletPriceCents, unitPriceCents, productPriceCents]
    .map((candidate) => numberOr(candidate, Number.NaN))
    .find(Number.isFinite);
  return price === undefined ? null : Math.trunc(price);
}

export interface BaseUnitPriceScope {
  productAlias?: string;
  /** SQL for the outlet's id: a column, or "?". Without it no outlet price counts. */
  storeIdExpr?: string;
  hasBaseUom?: boolean;
  hasStacks?: boolean;
  hasOutletOverrides?: boolean;
}

/** The same order as SQL, for a product's base unit. Price books are the till's matter. */
export function localBaseUnitPriceSql(scope: BaseUnitPriceScope = {}): string {
  const { productAlias: p = 'p', storeIdExpr, hasBaseUom = true, hasStacks = true, hasOutletOverrides = true } = scope;
  const prices = [
    hasBaseUom &&
      hasOutletOverrides &&
      storeIdExpr &&
      `(SELECT spo_base.sell_price_cents FROM store_product_sell_options spo_base WHERE spo_base.store_id = ${storeIdExpr}
        AND spo_base.product_id = ${p}.id AND spo_base.uom_id = ${p}.base_uom_id AND spo_base.deleted_at IS NULL LIMIT 1)`,
    hasBaseUom &&
      hasStacks &&
      `(SELECT pus_base.sell_price_cents FROM product_uom_stacks pus_base WHERE pus_base.product_id = ${p}.id
        AND pus_base.uom_id = ${p}.base_uom_id AND pus_base.deleted_at IS NULL LIMIT 1)`,
    `${p}.price_cents`,
  ].filter(Boolean);
  return prices.length > 1 ? `COALESCE(${prices.join(', ')})` : prices.join('');
}
