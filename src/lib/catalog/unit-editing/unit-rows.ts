/*
 * Turns stored unit rows into display rows with a name, a size and a price. It drops unused units,
 * settles which one is the base, sorts, and then words each size in terms of that base.
 */
import { unitSizeText } from '@/lib/quantities/packaging';
import { unitLabelOf } from '../workspace/data';
import { type Flag, isOn } from '../workspace/price-headline';
import { pluralUnitLabel, toTwoPlaces } from './summaries';

export interface UnitStackItem {
  uom_id: string;
  conversion_factor?: number | null;
  allow_selling?: Flag;
  allow_buying?: Flag;
  sell_price_cents?: number | null;
  display_name?: string | null;
  uom_name?: string | null;
  uom_abbr?: string | null;
}

/**
 * A missing or non-finite factor counts as 1, which keeps NaN out of the sort.
 */
const factorOf = ({ conversion_factor: factor }: UnitStackItem) => (Number.isFinite(factor) ? Number(factor) : 1);

/** "1 = 24 Pieces", and of a part of the stock unit "24 in one carton". */
const sizeText = (factor: number, baseName: string) =>
  factor < 1 ? unitSizeText(factor, baseName) : `1 = ${toTwoPlaces(factor)} ${pluralUnitLabel(baseName)}`;

/** A product's units as its page lists them: the base unit, then the packs from the largest down. */
export function summarizeUnits(
  items: readonly UnitStackItem[],
  baseUomId: string | null | undefined,
  productPriceCents: number | null | undefined,
) {
  const isBase = (item: UnitStackItem) => item.uom_id === baseUomId || item.conversion_factor === 1;
  // The base stays even when it is neither bought nor sold. Filtering also makes a new array, so
  // the sort below leaves the caller's order alone.
  const shown = items.filter((item) => isOn(item.allow_selling) || isOn(item.allow_buying) || isBase(item));
  // Without a base the first shown unit stands in for it, and `isBaseLike` then treats it as one.
  const base = shown.find(isBase) ?? shown[0];
  const isBaseLike = (item: UnitStackItem) => isBase(item) || item.uom_id === base?.uom_id;
  return shown
    .sort((a, b) => Number(isBaseLike(b)) - Number(isBaseLike(a)) || factorOf(b) - factorOf(a))
    .map((item) => ({
      uomId: item.uom_id,
      name: unitLabelOf(item),
      detail: isBaseLike(item) ? 'Base' : sizeText(factorOf(item), unitLabelOf(base ?? {})),
      priceCents: item.sell_price_cents ?? (isBaseLike(item) ? productPriceCents : null) ?? null,
    }));
}
