import { addBaseQuantities, formatGroupedQuantity, inBaseUnits } from '@/lib/quantities/base';
import {
  type EntryRefusal,
  enteredQuantity,
  entryBaseQuantity,
  WHOLE_UNIT_QUANTITY_MESSAGE,
} from '@/lib/quantities/entry';
import {
  decomposeStock,
  isUsableFactor,
  type PackagingUnit,
  pluralUnit,
  type UnitStackRow,
  unitSizeText,
  unitsPart,
} from '@/lib/quantities/packaging';
import { typedQuantity } from '@/lib/quantities/typed';
import { countOfUnit } from './workspace/labels';
import { productAllowsPartQuantities } from './workspace/units';

// A quantity of one product as people count it: so many of each of its packs.

export interface StockCountUnit {
  uomId: string;
  name: string;
  conversionFactor: number;
  isBase: boolean;
  isFractional: boolean;
}

export interface StockEntryLine {
  id: string;
  uomId: string;
  /** As typed. */
  qty: string;
}

/** Of the one line of a product without units. */
export const PLAIN_STOCK_UOM_ID = '__plain__';

export const PLAIN_UNIT: StockCountUnit = {
  uomId: PLAIN_STOCK_UOM_ID,
  name: 'Item',
  conversionFactor: 1,
  isBase: true,
  isFractional: false,
};

/** What a box leaves over is single items, also where no unit is a single one. */
export const withSingleItems = <Unit extends PackagingUnit>(units: readonly Unit[]): (Unit | StockCountUnit)[] =>
  unitsPart(units) || units.some(({ conversionFactor }) => conversionFactor === 1)
    ? [...units]
    : [PLAIN_UNIT, ...units];

type StackRow = UnitStackRow & { display_order?: number | null; is_fractional?: boolean };

/** Smallest unit first. */
export function stackToStockCountUnits(rows: readonly StackRow[], baseUomId?: string | null): StockCountUnit[] {
  const baseId = baseUomId?.trim() || rows.find((row) => row.conversion_factor === 1)?.uom_id || '';
  const bySize = [...rows].sort(
    (a, b) =>
      (a.conversion_factor ?? 0) - (b.conversion_factor ?? 0) || (a.display_order ?? 0) - (b.display_order ?? 0),
  );
  const units = new Map<string, StockCountUnit>();
  for (const row of bySize) {
    const uomId = row.uom_id?.trim();
    const conversionFactor = row.conversion_factor;
    if (!uomId || units.has(uomId) || !isUsableFactor(conversionFactor)) continue;
    const name = (row.display_name || row.uom_name)?.trim() || 'Unit';
    const isBase = uomId === baseId || conversionFactor === 1;
    units.set(uomId, { uomId, name, conversionFactor, isBase, isFractional: row.is_fractional === true });
  }
  return [...units.values()];
}

/** Half a sack, or a pack of 2.5, leaves part of a base unit too. */
export const unitsAllowParts = (units: readonly StockCountUnit[]): boolean =>
  productAllowsPartQuantities({ uoms: units.map((unit) => ({ ...unit, factor: unit.conversionFactor })) });

export const asPackagingUnits = (units: readonly StockCountUnit[]): PackagingUnit[] =>
  units.map(({ uomId, name, conversionFactor, isFractional }) => ({ uomId, name, conversionFactor, isFractional }));

export function buildStockLinesForUnits(units: readonly StockCountUnit[]): StockEntryLine[] {
  const ids = units.length > 0 ? units.map((unit) => unit.uomId) : [PLAIN_STOCK_UOM_ID];
  return ids.map((id) => ({ id, uomId: id, qty: '' }));
}

/** What the typed packs come to, or why they are no quantity. Only an empty field is 0. */
export function totalBaseFromStockLines(
  lines: readonly StockEntryLine[],
  units: readonly StockCountUnit[],
): { ok: true; base: number } | EntryRefusal {
  let base = 0;
  for (const { uomId, qty } of lines) {
    const unit = units.find((one) => one.uomId === uomId);
    if (qty === '' || typedQuantity(qty) === 0) continue;
    const entry = entryBaseQuantity(
      qty,
      unit?.isFractional === true,
      unit?.conversionFactor ?? 1,
      WHOLE_UNIT_QUANTITY_MESSAGE,
    );
    if (!entry.ok) return entry;
    base = addBaseQuantities([base, entry.base]);
  }
  return { ok: true, base };
}

/**
 * What was counted pack by pack, as it would be typed in the smallest unit, or the first field that its unit doesn't allow.
 * Each pack is so many of that unit: 24 pieces are a carton, though four places can't hold its 24th.
 */
export function countedInSmallestUnit(
  lines: readonly StockEntryLine[],
  units: readonly StockCountUnit[],
): { typed: string; isWholeUnit: boolean } {
  const part = unitsPart(units);
  const allowsParts = !part && unitsAllowParts(units);
  const counts: number[] = [];
  for (const { uomId, qty } of lines) {
    const unit = units.find((one) => one.uomId === uomId);
    if (!unit || qty === '') continue;
    const count = enteredQuantity(qty);
    const isWholeUnit = !unit.isFractional && !(allowsParts && unit.conversionFactor === 1);
    if (count === null || (isWholeUnit && !Number.isInteger(count))) return { typed: qty, isWholeUnit: true };
    counts.push(inBaseUnits(count, part ? Math.round(unit.conversionFactor / part) : unit.conversionFactor));
  }
  return { typed: counts.length > 0 ? String(addBaseQuantities(counts)) : '', isWholeUnit: false };
}

export const pluralizeUnitName = (name: string | null | undefined, count: number): string =>
  pluralUnit(name?.trim() || 'item', count);

export function unitConversionHint(unit: StockCountUnit, baseName: string | null | undefined): string {
  if (unit.isBase) return 'Base unit';
  if (unit.conversionFactor < 1) return unitSizeText(unit.conversionFactor, baseName?.trim() || 'item');
  return `${unit.conversionFactor} × ${pluralizeUnitName(baseName, unit.conversionFactor).toLowerCase()}`;
}

/** In which all that lies somewhere is a whole number: the base unit, or the smallest of one that is broken down. */
const smallestCountUnit = (units: readonly StockCountUnit[]): StockCountUnit | undefined =>
  unitsPart(asPackagingUnits(units)) ? units[0] : units.find(({ isBase }) => isBase);

/** "1,250 pieces" */
export function formatUnitsTotal(total: number, units: readonly StockCountUnit[]): string {
  const part = unitsPart(asPackagingUnits(units));
  return formatBaseTotal(part ? Math.round(total / part) : total, smallestCountUnit(units)?.name);
}

/** "2 crates · 6 pc" */
export function formatInPacks(quantity: number, units: readonly PackagingUnit[], baseUomId?: string | null): string {
  const { parts, short } = decomposeStock(
    Math.abs(quantity),
    units.length > 0 ? withSingleItems(units) : units,
    baseUomId,
  );
  const counts = parts.map(({ qty, shortLabel }) => countOfUnit(qty, shortLabel.replace(`${qty} `, '')));
  return (quantity < 0 ? '-' : '') + (counts.join(' · ') || short);
}

/** "1,250 pieces" */
export const formatBaseTotal = (total: number, unitName: string | null | undefined): string =>
  `${formatGroupedQuantity(total)} ${pluralizeUnitName(unitName, total).toLowerCase()}`;

export const formatOpeningStockTotal = (total: number, units: readonly StockCountUnit[]): string =>
  `Total ${formatUnitsTotal(total, units)} on the shelf`;
