import { compareText } from '@/lib/text/compare-text';
import {
  countInOne,
  countInParts,
  formatGroupedQuantity,
  inParts,
  isNothing,
  partTolerance,
  roundBaseQuantity,
  wholePart,
} from './base';

// Stock stays in the base unit; people count it in packs.

export interface PackagingUnit {
  uomId: string;
  /** Base units in one of this unit. */
  conversionFactor: number;
  name?: string | null;
  abbr?: string | null;
  allowBuying?: boolean;
  isFractional?: boolean;
}

/** A row of a product's unit stack, with its unit's own names. */
export interface UnitStackRow {
  uom_id: string | null;
  conversion_factor: number | null;
  display_name?: string | null;
  uom_name?: string | null;
  uom_abbr?: string | null;
  allow_buying?: boolean;
  allow_selling?: boolean;
  is_default_pos?: boolean;
  is_default_sell?: boolean;
  is_fractional?: boolean | null;
  deleted_at?: string | null;
}

export interface StockPart {
  uomId: string;
  /** Whole for a pack; the remainder may have a fraction. */
  qty: number;
  label: string;
  shortLabel: string;
  conversionFactor: number;
}

export interface StockDecomposition {
  /** Largest unit first. */
  parts: StockPart[];
  baseTotal: number;
  baseUomId: string | null;
  baseLabel: string;
  /** "2 ctn · 6 pc" */
  short: string;
  /** "2 Cartons · 6 Pieces" */
  long: string;
}

type Units = readonly PackagingUnit[];
type UnitId = string | null | undefined;

/** 3.3 ÷ 1.1 is a hair below 3 in floating point. */
export const QUANTITY_TOLERANCE = 1e-9;
const SEPARATOR = ' · ';

const stockOf = (quantity: number): number => Math.max(0, roundBaseQuantity(quantity) || 0);
const longName = (unit?: PackagingUnit): string => (unit?.name || unit?.abbr)?.trim() || 'unit';
const shortWord = (unit?: PackagingUnit): string => (unit?.abbr?.trim() || unit?.name?.trim() || 'unit').toLowerCase();

/** "×24", and of a unit that is part of the stock unit "24 in one carton" or "12.5 in one bag", where that is the shorter figure. */
export function unitSizeText(factor: number, baseName: string): string {
  const [inOne, size] = [countInOne(1, factor), roundBaseQuantity(factor)];
  const isPart = factor < 1 && (Number.isInteger(inOne) || String(inOne).length <= String(size).length);
  return isPart ? `${inOne} in one ${baseName.toLowerCase()}` : `×${size}`;
}

export const isUsableFactor = (factor: unknown): factor is number =>
  typeof factor === 'number' && Number.isFinite(factor) && factor > 0;

/** "33 kg" */
const MEASURE = /(^|\s)(k?g|[cm]?l|[cm]?m)$/i;

export const pluralUnit = (word: string, quantity: number): string =>
  quantity === 1 || /s$/i.test(word) || MEASURE.test(word) ? word : `${word}${/(x|ch|sh)$/i.test(word) ? 'es' : 's'}`;

export const formatPlainStockQuantity = (quantity: number): string => String(stockOf(quantity));

/** Each usable unit once, largest first and the base unit last. */
export function normalizePackagingUnits(units: Units, baseUomId?: UnitId): PackagingUnit[] {
  const byId = new Map<string, PackagingUnit>();
  for (const unit of units) {
    const uomId = unit.uomId.trim();
    const earlier = byId.get(uomId);
    if (!uomId || !isUsableFactor(unit.conversionFactor)) continue;
    if (earlier && earlier.conversionFactor >= unit.conversionFactor) continue;
    byId.set(uomId, {
      uomId,
      conversionFactor: unit.conversionFactor,
      name: unit.name ?? earlier?.name,
      abbr: unit.abbr ?? earlier?.abbr,
      allowBuying: unit.allowBuying ?? earlier?.allowBuying,
      isFractional: unit.isFractional,
    });
  }
  const baseId = baseUomId?.trim();
  const isBase = (unit: PackagingUnit) => Number(baseId ? unit.uomId === baseId : unit.conversionFactor === 1);
  return [...byId.values()].sort(
    (a, b) => isBase(a) - isBase(b) || b.conversionFactor - a.conversionFactor || compareText(a.uomId, b.uomId),
  );
}

const sizesOf = (units: Units) => units.map(({ conversionFactor: factor, isFractional }) => ({ factor, isFractional }));

export const unitsTolerance = (units: Units): number => partTolerance(sizesOf(units));
export const unitsPart = (units: Units): number | null => wholePart(sizesOf(units));

/** The smallest unit of a stock unit that is broken down: people count what there is in it. */
export interface LooseUnit {
  part: number;
  /** "Pieces" */
  name: string;
}

const smallestOf = (units: Units): PackagingUnit | undefined =>
  units.find(({ conversionFactor }) => units.every((unit) => unit.conversionFactor >= conversionFactor));

export function looseUnitOf(units: Units): LooseUnit | null {
  const part = unitsPart(units);
  return part ? { part, name: pluralUnit(longName(smallestOf(units)), 2) } : null;
}

const findBaseUnit = (units: Units, baseUomId: UnitId): PackagingUnit | undefined =>
  units.find((unit) => unit.uomId === baseUomId?.trim()) ?? units.find((unit) => unit.conversionFactor === 1);

export function decomposeStock(
  quantity: number,
  units: Units,
  baseUomId?: UnitId,
  options: { baseLabel?: string | null } = {},
): StockDecomposition {
  const total = stockOf(quantity);
  // A rest that is no part any more.
  const baseTotal = isNothing(total, sizesOf(units)) ? 0 : total;
  const ordered = normalizePackagingUnits(units, baseUomId);
  const base = findBaseUnit(ordered, baseUomId);
  const parts = splitIntoParts(baseTotal, ordered);
  const joined = (labels: string[]) => labels.join(SEPARATOR) || String(baseTotal);
  return {
    parts,
    baseTotal,
    baseUomId: baseUomId?.trim() || base?.uomId || null,
    baseLabel: options.baseLabel?.trim() || longName(base),
    short: joined(parts.map((part) => part.shortLabel)),
    long: joined(parts.map((part) => part.label)),
  };
}

function splitIntoParts(total: number, ordered: Units): StockPart[] {
  const part = unitsPart(ordered);
  if (part) return splitIntoWholeParts(total, ordered, part);
  let remaining = total;
  // A sack that is also weighed out is counted in sacks: 7.95, and not 198 kilograms and 0.03 sacks.
  const packs = ordered.filter(({ conversionFactor }) => conversionFactor >= 1);
  return packs.flatMap((unit, index) => {
    const { conversionFactor } = unit;
    const isLast = index === packs.length - 1;
    const takesAll = isLast || conversionFactor === 1;
    const qty = takesAll ? remaining : Math.floor((remaining + QUANTITY_TOLERANCE) / conversionFactor);
    remaining = takesAll ? 0 : stockOf(remaining - qty * conversionFactor);
    if (qty === 0 && !(isLast && total === 0)) return [];
    return partOf(unit, qty);
  });
}

/** Of a stock unit that is broken down, the smallest unit takes the rest. */
function splitIntoWholeParts(total: number, units: Units, part: number): StockPart[] {
  const bySize = [...units].sort((a, b) => b.conversionFactor - a.conversionFactor);
  const factors = bySize.map((unit) => unit.conversionFactor);
  const parts = countInParts(total, factors, part).flatMap((qty, at) => (bySize[at] ? partOf(bySize[at], qty) : []));
  const filled = parts.filter(({ qty }) => qty > 0);
  return filled.length > 0 ? filled : parts.slice(-1);
}

const partOf = (unit: PackagingUnit, qty: number): StockPart => ({
  uomId: unit.uomId,
  qty,
  label: `${qty} ${pluralUnit(longName(unit), qty)}`,
  shortLabel: `${qty} ${shortWord(unit)}`,
  conversionFactor: unit.conversionFactor,
});

export const formatStockShort = (quantity: number, units: Units, baseUomId?: UnitId): string =>
  decomposeStock(quantity, units, baseUomId).short;

export const formatStockLong = (quantity: number, units: Units, baseUomId?: UnitId): string =>
  decomposeStock(quantity, units, baseUomId).long;

/** "30 Pieces total", where the split doesn't say just that. */
export function formatStockBaseSecondary({ parts, baseTotal, baseLabel }: StockDecomposition): string | null {
  if (parts.length <= 1 && (parts[0]?.conversionFactor ?? 1) === 1) return null;
  // 2.0347 cartons say less than the 5 pieces in the split.
  if (parts.some(({ conversionFactor }) => conversionFactor < 1)) return null;
  return `${baseTotal} ${pluralUnit(baseLabel.trim() || 'unit', baseTotal)} total`;
}

/** A quantity that is counted in the named unit, in the packs that it fills. */
export function formatQuantityInPacks(quantity: number, units: Units, uomId: UnitId, abbr?: string | null): string {
  const word = abbr || '(unit unknown)';
  const packs = units.filter(
    (unit) =>
      unit.uomId !== uomId &&
      unit.conversionFactor > 1 &&
      unit.conversionFactor <= quantity &&
      (unit.abbr?.trim() || unit.name?.trim()),
  );
  if (!uomId || packs.length === 0) return `${formatPlainStockQuantity(quantity)} ${word}`;
  return formatStockShort(quantity, [...packs, { uomId, conversionFactor: 1, abbr: word }], uomId);
}

/** "2 ctns 6 pcs" */
export function formatTillStockLabel(quantity: number, units: Units, baseUomId?: UnitId): string {
  const { parts, short } = decomposeStock(quantity, units, baseUomId);
  return parts.map(({ qty, shortLabel }) => pluralUnit(shortLabel, qty)).join(' ') || short;
}

/** " (15 ctns)" behind 360 that are counted one by one; nothing where they fill no pack, or no unit is a single one. */
export function inPacksToo(quantity: number, units: Units): string {
  if (!units.some(({ conversionFactor }) => conversionFactor === 1)) return '';
  const count = decomposeStock(quantity, units).parts.reduce((sum, { qty }) => sum + qty, 0);
  return count < inParts(quantity, unitsPart(units)) ? ` (${formatTillStockLabel(quantity, units)})` : '';
}

/** "-2 ctn · 6 pc" */
export function formatMovementQuantityLabel(
  change: number,
  units: Units,
  baseUomId?: UnitId,
  { signed = false }: { signed?: boolean } = {},
): string {
  const value = isNothing(change, sizesOf(units)) ? 0 : roundBaseQuantity(change) || 0;
  const sign = value < 0 ? '-' : signed && value > 0 ? '+' : '';
  const ordered = normalizePackagingUnits(units, baseUomId);
  const hasPacks = ordered.length > 1 || ordered.some((unit) => unit.conversionFactor > 1);
  return sign + (hasPacks ? formatStockShort(Math.abs(value), ordered, baseUomId) : Math.abs(value));
}

/** "11 ctn · 23 pc" of a stock unit that is broken down: 11.9583 tells nobody what is there. Any other stock is a number. */
export const formatStockFigure = (quantity: number, units: Units): string =>
  unitsPart(units) ? formatMovementQuantityLabel(quantity, units) : formatGroupedQuantity(quantity);

/** A purchase starts in the largest unit that is bought. */
export function pickDefaultPackagingUnit(units: Units, baseUomId?: UnitId): PackagingUnit | null {
  const ordered = normalizePackagingUnits(units, baseUomId);
  return ordered.find((unit) => unit.allowBuying) ?? ordered[0] ?? null;
}

export function pickPackagingUnitForStockAdjust(units: Units, baseUomId: UnitId, mode: string): PackagingUnit | null {
  if (mode === 'restock') return pickDefaultPackagingUnit(units, baseUomId);
  const ordered = normalizePackagingUnits(units, baseUomId);
  // Of a carton that is broken down, a piece breaks and not the carton.
  if (unitsPart(ordered)) return smallestOf(ordered) ?? null;
  return findBaseUnit(ordered, baseUomId) ?? ordered.at(-1) ?? null;
}

export function toBaseQuantity(quantity: number, conversionFactor?: number | null): number {
  return stockOf(quantity * (isUsableFactor(conversionFactor) ? conversionFactor : 1));
}

/** The number of packs, when the quantity is a whole number of them. */
export function wholePacksIn(baseQuantity: number, conversionFactor: number): number | null {
  const packs = baseQuantity / conversionFactor;
  return Math.abs(packs - Math.round(packs)) <= QUANTITY_TOLERANCE ? Math.round(packs) : null;
}

/** 24 pieces are edited as 2 cartons, 10 as 10 pieces. Of a carton that is broken down, 0.2917 are edited as 7 packets. */
export function fromBaseQuantityForEdit(
  baseQuantity: number,
  unit: PackagingUnit | null | undefined,
  baseUnit: PackagingUnit | null | undefined,
  units: Units = [],
): { qty: number; unit: PackagingUnit | null } {
  const quantity = Number.isFinite(baseQuantity) ? Math.max(0, baseQuantity) : 0;
  const usable = unit && isUsableFactor(unit.conversionFactor) ? unit : null;
  const packs = usable && usable.conversionFactor !== 1 ? wholePacksIn(quantity, usable.conversionFactor) : null;
  if (packs !== null) return { qty: packs, unit: usable };
  const part = unitsPart(units);
  const smallest = smallestOf(units);
  if (part && smallest && !Number.isInteger(quantity)) return { qty: inParts(quantity, part), unit: smallest };
  const loose = baseUnit ?? usable;
  return { qty: quantity, unit: loose && { ...loose, conversionFactor: loose.conversionFactor || 1 } };
}

export function stackRowsToPackagingUnits(rows: readonly UnitStackRow[]): PackagingUnit[] {
  return rows
    .filter((row) => !row.deleted_at)
    .map((row) => ({
      uomId: row.uom_id ?? '',
      conversionFactor: Number(row.conversion_factor) || 0,
      name: row.display_name || row.uom_name || null,
      abbr: row.uom_abbr || null,
      allowBuying: row.allow_buying === true,
      isFractional: row.is_fractional === true,
    }));
}
