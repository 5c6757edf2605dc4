/*
 * Decides which unit of a product the register sells, and fetches the units first when the product
 * came without them. A loaded product carries its options, its default and a count of unit rows,
 * and the resolution reads these to tell an unsellable product from one that simply has no units.
 * The only shared state is a map of loads still under way. The generic helpers at the end do a
 * similar choice for unit lists of another shape.
 */
import type { CatalogProduct, ProductSellOptions, SellOption } from '@/lib/catalog/product';

export const NO_SELLABLE_UNIT_REASON = 'No unit of this product is sold at this outlet.';

export type RegisterSellResolution =
  | { kind: 'option'; option: SellOption }
  /** Nothing is known of its units: it sells as it is. */
  | { kind: 'legacy_base' }
  | { kind: 'unavailable'; reason: string };

/**
 * Selling must be allowed explicitly, while the till is open to a unit unless pos_enabled is
 * exactly false: a missing value passes.
 */
export const isRegisterSellableOption = (option: SellOption | null | undefined): boolean =>
  option?.allow_selling === true && option.pos_enabled !== false;

export const eligibleRegisterSellOptions = (product: Pick<CatalogProduct, 'sell_options'>): SellOption[] =>
  product.sell_options?.filter(isRegisterSellableOption) ?? [];

type Sold = Pick<CatalogProduct, 'base_uom_id' | 'sell_options_loaded' | keyof ProductSellOptions>;

export const hasLoadedSellOptions = (product: Pick<CatalogProduct, 'sell_options_loaded'>): boolean =>
  product.sell_options_loaded === true;

/** The unit that a tap on the product sells. */
export function resolveRegisterSellOption(product: Sold): RegisterSellResolution {
  const sellable = eligibleRegisterSellOptions(product);
  const marked = isRegisterSellableOption(product.default_sell_option) ? product.default_sell_option : null;
  // The default is looked up by id in the sellable list, so one that isn't in there gives way to
  // the first sellable unit.
  const option = sellable.find(({ uom_id }) => uom_id === marked?.uom_id) ?? sellable[0];
  if (option) return { kind: 'option', option };
  // Zero unit rows also end in legacy_base, even after a load.
  const hasUnits = hasLoadedSellOptions(product) && product.base_uom_id && product.sell_option_unit_rows;
  return hasUnits ? { kind: 'unavailable', reason: NO_SELLABLE_UNIT_REASON } : { kind: 'legacy_base' };
}

export const withLoadedSellOptions = (product: CatalogProduct, load: Partial<ProductSellOptions>): CatalogProduct => ({
  ...product,
  sell_options: load.sell_options ?? [],
  default_sell_option: load.default_sell_option ?? null,
  sell_options_loaded: true,
  sell_option_unit_rows: load.sell_option_unit_rows ?? 0,
});

export const sellOptionLoadKey = (storeId: string, productId: string): string => `${storeId}:${productId}`;

const runningLoads = new Map<string, Promise<ProductSellOptions>>();

/** Callers that ask for one product at the same time share a load. */
export async function ensureProductSellOptions(
  product: CatalogProduct,
  storeId: string,
  loader: (productId: string, storeId: string) => Promise<ProductSellOptions>,
): Promise<CatalogProduct> {
  if (hasLoadedSellOptions(product)) return product;
  const key = sellOptionLoadKey(storeId, product.id);
  // The entry goes as soon as the load settles, failed or not, so a failure is passed to those
  // waiting and the next call tries again.
  const load = runningLoads.get(key) ?? loader(product.id, storeId).finally(() => runningLoads.delete(key));
  runningLoads.set(key, load);
  return withLoadedSellOptions(product, await load);
}

export const dedupeUnitsByUomId = <Unit extends { uomId: string }>(units: readonly Unit[]): Unit[] =>
  units.filter((unit, index) => units.findIndex(({ uomId }) => uomId === unit.uomId) === index);

export function pickDefaultEligibleUnit<
  Unit extends { uomId: string; eligible: boolean; isDefaultPos?: boolean; isDefaultSell?: boolean },
>(units: readonly Unit[]): Unit | null {
  // Duplicates go before eligibility is checked, so the first entry of a unit speaks for it.
  const eligible = dedupeUnitsByUomId(units).filter((unit) => unit.eligible);
  return (
    eligible.find((unit) => unit.isDefaultPos) ?? eligible.find((unit) => unit.isDefaultSell) ?? eligible[0] ?? null
  );
}
