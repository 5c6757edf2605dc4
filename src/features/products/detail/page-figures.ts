import { isBaseUnit, listingUnitOf, liveUnits, unitLabelOf, type WorkspaceUnit } from '@/lib/catalog/workspace/data';
import { buildPriceHeadline } from '@/lib/catalog/workspace/price-headline';
import { buildPriceSources, listingOf, listPriceOf } from '@/lib/catalog/workspace/price-sources';
import { formatMovementQuantityLabel, stackRowsToPackagingUnits } from '@/lib/quantities/packaging';
import type { ProductPage } from '@/services/catalog/workspace/product-page';

/** What the till charges for the unit, before any discount. */
export const unitPriceCents = ({ model }: ProductPage, unit: WorkspaceUnit) =>
  listPriceOf(model, unit, listingOf(model)).priceCents;

export function headlineOf(page: ProductPage) {
  const { product, model } = page;
  const discounts = buildPriceSources(model).filter(({ source }) => source === 'timed_discount');
  const units = liveUnits(model.units).map((unit) => {
    const own = listingUnitOf(listingOf(model), unit.uom_id);
    return {
      uomId: unit.uom_id,
      label: unitLabelOf(unit),
      isBase: isBaseUnit(unit, product.base_uom_id),
      conversionFactor: unit.conversion_factor,
      sellPriceCents: unitPriceCents(page, unit),
      buyCostCents: unit.buy_cost_cents,
      discountCents: discounts.find(({ uomId }) => uomId === unit.uom_id)?.priceCents,
      allowSelling: unit.allow_selling !== false && own?.is_active !== false,
      posEnabled: own?.pos_enabled ?? unit.pos_enabled,
      isDefaultPos: unit.is_default_pos,
      isDefaultSell: unit.is_default_sell,
    };
  });
  // The till sells a product without units by the piece.
  const sold = units.length > 0 ? units : [{ uomId: '', label: 'Unit', isBase: true }];
  return buildPriceHeadline({ units: sold, basePriceCents: product.price_cents, baseCostCents: product.cost_cents });
}

/** Why nobody gets a discount of the product: it would be for one base unit, and the till doesn't sell that. */
export function noDiscountNote(page: ProductPage): string | null {
  const headline = headlineOf(page);
  return headline.kind === 'none' ? headline.message : headline.baseNote;
}

/** What a customer pays now for one of the unit that the till sells. */
export function priceNow(page: ProductPage): { cents: number; unitLabel: string } | null {
  const headline = headlineOf(page);
  if (headline.kind === 'none') return null;
  const now = buildPriceSources(page.model).find(
    (price) => price.uomId === headline.uomId && price.source === 'timed_discount',
  );
  return { cents: now?.priceCents ?? headline.priceCents, unitLabel: headline.unitLabel };
}

/** "2 ctn · 6 pc", and below zero with its sign. */
export const quantityText = ({ product, model }: ProductPage, quantity: number) =>
  formatMovementQuantityLabel(quantity, stackRowsToPackagingUnits(model.units), product.base_uom_id);
