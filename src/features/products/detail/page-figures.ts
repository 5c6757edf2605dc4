import { isBaseUnit, listingUnitOf, liveUnits, unitLabelOf, type WorkspaceUnit } from '@/lib/catalog/workspace/data';
import { buildPriceHeadline } from '@/lib/catalog/workspace/price-headline';
import { listingOf, listPriceOf } from '@/lib/catalog/workspace/price-sources';
import { formatMovementQuantityLabel, stackRowsToPackagingUnits } from '@/lib/quantities/packaging';
import type { ProductPage } from '@/services/catalog/workspace/product-page';

/** What the till charges for the unit, before any discount. */
export const unitPriceCents = ({ model }: ProductPage, unit: WorkspaceUnit) =>
  listPriceOf(model, unit, listingOf(model)).priceCents;

export function headlineOf(page: ProductPage) {
  const { product, model } = page;
  const units = liveUnits(model.units).map((unit) => {
    const own = listingUnitOf(listingOf(model), unit.uom_id);
    return {
      uomId: unit.uom_id,
      label: unitLabelOf(unit),
      isBase: isBaseUnit(unit, product.base_uom_id),
      conversionFactor: unit.conversion_factor,
      sellPriceCents: unitPriceCents(page, unit),
      buyCostCents: unit.buy_cost_cents,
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

/** "2 ctn · 6 pc", and below zero with its sign. */
export const quantityText = ({ product, model }: ProductPage, quantity: number) =>
  formatMovementQuantityLabel(quantity, stackRowsToPackagingUnits(model.units), product.base_uom_id);
