/*
 * Turns a product's unit rows into the units a target can be set in, chooses or steps through
 * them, and converts amounts to and from base units. sellableUomList drops the rows that can't be
 * used and sorts the rest, and pickDefaultSellableUom builds on it. Where a wanted unit isn't
 * found, the first of the list stands in, which is the largest as long as that order is kept.
 */
import { compareText } from '@/lib/text/compare-text';
import { isUsableFactor, pluralUnit, toBaseQuantity, type UnitStackRow, wholePacksIn } from './packaging';

// The units in which a sales rep's target for a product is set and told.

export interface SellableUom {
  uom_id: string;
  conversion_factor: number;
  name: string;
}

export function getUomLabel(
  row: Pick<UnitStackRow, 'display_name' | 'uom_name' | 'uom_abbr'> | null | undefined,
): string {
  return (row?.display_name || row?.uom_name || row?.uom_abbr)?.trim() || 'Unit';
}

/** Largest first, and never empty. The base unit is in it even when it isn't sold. */
export function sellableUomList(
  rows: readonly UnitStackRow[],
  baseUomId?: string | null,
): [SellableUom, ...SellableUom[]] {
  const byId = new Map<string, SellableUom>();
  for (const row of rows) {
    const { uom_id, conversion_factor } = row;
    if (row.deleted_at || !uom_id || !isUsableFactor(conversion_factor)) continue;
    // With a base id only the id decides. Without one, any unit of factor 1 counts as the base.
    const isBase = baseUomId ? uom_id === baseUomId : conversion_factor === 1;
    // A unit can come in several rows, and the largest factor wins. An id not yet in the map
    // counts as 0.
    const isLarger = conversion_factor > (byId.get(uom_id)?.conversion_factor ?? 0);
    if (isLarger && (isBase || row.allow_selling !== false))
      byId.set(uom_id, { uom_id, conversion_factor, name: getUomLabel(row) });
  }
  // Equal factors are ordered by id, so the result doesn't hang on the order of the rows.
  const [largest, ...others] = [...byId.values()].sort(
    (a, b) => b.conversion_factor - a.conversion_factor || compareText(a.uom_id, b.uom_id),
  );
  return [largest ?? { uom_id: baseUomId || 'unit', conversion_factor: 1, name: 'Unit' }, ...others];
}

export function pickDefaultSellableUom(rows: readonly UnitStackRow[], baseUomId?: string | null): SellableUom {
  const sold = rows.filter((row) => !row.deleted_at && row.allow_selling !== false);
  // A POS mark on any sold row beats a sell mark, even one that comes earlier.
  const marked = sold.find((row) => row.is_default_pos) ?? sold.find((row) => row.is_default_sell);
  const list = sellableUomList(rows, baseUomId);
  // The marked unit can be missing from the list because its factor isn't usable. The largest unit
  // then takes its place.
  return list.find((unit) => unit.uom_id === marked?.uom_id) ?? list[0];
}

export function findSellableUom(list: readonly SellableUom[], uomId?: string | null): SellableUom | null {
  return list.find((unit) => unit.uom_id === uomId?.trim()) ?? list[0] ?? null;
}

export function cycleSellableUom(list: readonly SellableUom[], currentId?: string | null): SellableUom | null {
  // An unknown id gives -1, so the step lands on index 0. After the last unit the index runs off
  // the end and the first comes round again.
  return list[list.findIndex((unit) => unit.uom_id === currentId) + 1] ?? list[0] ?? null;
}

/** A quantity that doesn't divide evenly comes back in base units. */
export const displayQtyFromBase = (baseQuantity: number, unit: SellableUom): number =>
  wholePacksIn(baseQuantity, unit.conversion_factor || 1) ?? baseQuantity;

export const baseQtyFromDisplay = (quantity: number, unit: SellableUom): number =>
  toBaseQuantity(quantity, unit.conversion_factor);

/** "2.5 Cartons", or "5 units" without a pack. */
export function formatFocusQty(
  baseQuantity: number,
  conversionFactor?: number | null,
  unitName?: string | null,
): string {
  const base = Number.isFinite(baseQuantity) ? baseQuantity : 0;
  const name = unitName?.trim();
  // A factor of 1 or less is no pack, so the amount is told in rounded units.
  if (!name || !isUsableFactor(conversionFactor) || conversionFactor <= 1) {
    return `${Math.round(base)} ${pluralUnit('unit', Math.round(base))}`;
  }
  // The word follows the figure with four decimals, while the text shows two at most: 10 in packs
  // of 12 is 0.8333 and reads 0.83.
  const packs = Math.round((base / conversionFactor) * 10_000) / 10_000;
  return `${Number(packs.toFixed(2))} ${pluralUnit(name, packs)}`;
}
