import { defaultFractionalForUnitType } from '@/lib/catalog/units';
import { DEFAULT_LOW_STOCK_THRESHOLD } from '@/lib/stock/low-stock';
import { readMoney } from './money';
import type { PackagingLevel, PackagingPlan, UncountedPack } from './packaging';
import { isPackagingMeasureUnit } from './packaging-text';
import { type BulkProductRow, isBulkRowBlank, isDefaultUom, namesNoUnit, stockChoiceOf } from './row';
import { type LevelAmounts, levelAmounts, rowPackaging, unnamedUnits } from './row-packaging';
import { lowStockLevel } from './said';
import { pluralUnit, unitName } from './unit-words';

// What keeps a draft row from being published, and what is published of it.

/** How most of a business's products are sold. */
export type IntakeProfile = 'single' | 'packs' | 'weighed' | 'mix';

export interface IntakeFractionalSettings {
  profile?: IntakeProfile | null;
  /** `false` forbids fractions everywhere. */
  allowFractions?: boolean;
}

export interface PackagingOptions {
  /** The import adds no opening stock. */
  openingStockOff?: boolean;
  intakeFractional?: IntakeFractionalSettings;
}

export interface PackagingProblem {
  code: 'units' | 'names' | 'pack' | 'price' | 'price-unit' | 'stock-unit' | 'other';
  message: string;
}

export interface PackagingPublishPlan {
  baseName: string;
  priceCents: number | null;
  costCents: number | null;
  /** In base units. */
  stockQuantity: number;
  /** Outermost first. */
  levels: (PackagingLevel & LevelAmounts)[];
}

const HIGHEST_PRICE = 21_474_836.47;
const MOST_STOCK = 999_999.9999;
const STOCK_LIMIT_MESSAGE = 'Opening stock supports up to 999999.9999 smallest units.';
const UNREADABLE_STOCK_MESSAGE = 'Opening stock must be zero or greater.';
const NO_PRICE_MESSAGE = 'Each selling unit needs a price greater than zero.';

const problem = (code: PackagingProblem['code'], message: string): PackagingProblem => ({ code, message });

/** Rows that an earlier import left behind bring their own stock along. */
export const isStockOff = (row: BulkProductRow, openingStockOff = false): boolean =>
  stockChoiceOf(row, { stockMode: openingStockOff ? 'none' : 'add' }).stockMode === 'none';

const tooFine = (quantity: number) => Math.abs(quantity * 10_000 - Math.round(quantity * 10_000)) > 0.00001;
const tooMuch = (quantity: number) => quantity > MOST_STOCK || tooFine(quantity);

/** Whether opening stock may be a fraction of the smallest unit. */
export const baseOpeningStockAllowsFraction = (baseName: string, settings?: IntakeFractionalSettings): boolean =>
  settings?.allowFractions !== false && isPackagingMeasureUnit(baseName);

/** 2.2 cartons of 25 are 55, which the computer misses by a hair. */
function inBaseUnits(row: BulkProductRow, { levels }: PackagingPlan, stock: number): number {
  const factor = levels.find(({ key }) => key === row.packaging?.stockUnitKey)?.factor ?? 1;
  return Number((stock * factor).toFixed(6));
}

const isWhole = (quantity: number) => Number.isInteger(quantity);
/** Where nobody has named the unit, "Piece" may be wrong. */
const notWhole = (unit: string, isUnnamed = true) =>
  `Opening stock for ${unit} must be a whole number.${isUnnamed ? ' Sold by weight? Type kg as its unit.' : ''}`;

const countQuestion = ({ unit }: UncountedPack, { levels }: PackagingPlan, uom: string): string =>
  `How many ${pluralUnit(levels[0]?.name ?? unitName(uom || 'Piece')).toLowerCase()} are in one ${unit.toLowerCase()}? Type it as the pack size.`;

function nameProblem(row: BulkProductRow, { levels }: PackagingPlan): PackagingProblem | null {
  if (!levels.length) return problem('names', 'Choose a selling unit.');
  const names = levels.map(({ name }) => name.trim().toLowerCase());
  if (names.includes('')) return problem('names', 'Each packaging level needs a unit name.');
  if (new Set(names).size < names.length) return problem('names', 'Each packaging level needs a distinct unit name.');
  const open = levels.find(({ key, name }) => /^Level \d+$/.test(name.trim()) && !row.packaging?.names?.[key]);
  return open ? problem('names', `Name the unit called "${open.name}" (e.g. Packet or Bag).`) : null;
}

function stockProblem(row: BulkProductRow, plan: PackagingPlan, stock: number, settings?: IntakeFractionalSettings) {
  const { levels } = plan;
  if (unnamedUnits(row, plan).includes('stockUnit')) return problem('stock-unit', 'Choose the unit for opening stock.');
  const quantity = inBaseUnits(row, plan, stock);
  if (tooMuch(quantity)) return problem('other', STOCK_LIMIT_MESSAGE);
  const base = levels.find(({ factor }) => factor === 1) ?? levels.at(-1);
  const baseName = base?.name.trim() ?? '';
  if (isWhole(quantity) || baseOpeningStockAllowsFraction(baseName, settings)) return null;
  return problem('other', notWhole(unitName(baseName || row.uom || 'unit'), namesNoUnit(row)));
}

function priceProblem(row: BulkProductRow, plan: PackagingPlan): PackagingProblem | null {
  const open = unnamedUnits(row, plan);
  if (open.includes('priceUnit')) return problem('price-unit', 'Say which unit the price is for.');
  if (open.includes('costUnit')) return problem('price-unit', 'Say which unit the cost is for.');
  const amounts = plan.levels.map((level) => levelAmounts(row, level, plan));
  if (amounts.some(({ sell }) => !sell)) return problem('price', NO_PRICE_MESSAGE);
  const dear = amounts.findIndex(({ sell }, at) => Number(sell) > (amounts[at - 1]?.sell ?? Number.POSITIVE_INFINITY));
  if (dear >= 0) {
    const [pack, unit] = plan.levels.slice(dear - 1).map(({ name }) => name.toLowerCase());
    return problem('price', `One ${unit} costs more than the ${pack} that holds it. Check the prices.`);
  }
  return amounts.some(({ sell, cost }) => Math.max(sell ?? 0, cost ?? 0) > HIGHEST_PRICE)
    ? problem('price', 'A generated price exceeds the supported amount.')
    : null;
}

/** What a row without packaging is held to; the first checks of one with packaging too. */
function plainProblem(row: BulkProductRow, options: PackagingOptions, stock: number | null): PackagingProblem | null {
  if (row.packaging?.needsSellingUnit) return problem('units', 'Needs a unit.');
  if (stock === null) return problem('other', UNREADABLE_STOCK_MESSAGE);
  const price = readMoney(row.price) ?? 0;
  if (Math.max(price, readMoney(row.cost) ?? 0) > HIGHEST_PRICE)
    return problem('price', 'A price exceeds the supported amount.');
  if (row.packaging) return null;
  // It would be published as free.
  if (price > 0 && Math.round(price * 100) === 0) return problem('price', NO_PRICE_MESSAGE);
  if (isStockOff(row, options.openingStockOff)) return null;
  if (tooMuch(stock)) return problem('other', STOCK_LIMIT_MESSAGE);
  return isDefaultUom(row.uom) && !isWhole(stock) ? problem('other', notWhole('Piece')) : null;
}

export const CHECK_PACK_MESSAGE = 'Check the pack size, then apply the units.';

function findPackagingProblem(
  row: BulkProductRow,
  plan: PackagingPlan,
  options: PackagingOptions,
  confirmed = row.packaging?.confirmed,
): PackagingProblem | null {
  const stock = readMoney(row.stockQty.trim() || '0');
  const plain = plainProblem(row, options, stock);
  const { packaging } = row;
  if (plain || !packaging || stock === null) return plain;

  if (packaging.uncounted && plan.levels.length < 2)
    return problem('pack', countQuestion(packaging.uncounted, plan, row.uom));
  if (plan.error) return problem('pack', plan.error);
  if (plan.needsChoice) return problem('names', 'Choose whether to track packets or bags.');
  if (!confirmed) {
    const { confidence, issues } = packaging;
    const doubtful = confidence === 'conflict' || confidence === 'none' || (confidence === 'medium' && issues?.length);
    if (doubtful) return problem('pack', CHECK_PACK_MESSAGE);
    return findPackagingProblem(row, plan, options, true) ?? problem('units', 'Review and apply the generated units.');
  }

  const named = nameProblem(row, plan);
  if (named) return named;
  const lost = [packaging.costUnitKey, packaging.priceUnitKey].some(
    (wanted) => wanted && !plan.levels.some(({ key }) => key === wanted),
  );
  if (lost) return problem('price', 'Choose the price unit again after changing packaging.');
  const stocked = isStockOff(row, options.openingStockOff)
    ? null
    : stockProblem(row, plan, stock, options.intakeFractional);
  return stocked ?? priceProblem(row, plan);
}

const found = new WeakMap<BulkProductRow, { under: string; problem: PackagingProblem | null }>();

/** The first thing that is wrong with a row's packaging, prices or opening stock. */
export function packagingRowProblem(row: BulkProductRow, options: PackagingOptions = {}): PackagingProblem | null {
  const under = `${Boolean(options.openingStockOff)}:${options.intakeFractional?.allowFractions !== false}`;
  const known = found.get(row);
  if (known?.under === under) return known.problem;
  const first = findPackagingProblem(row, rowPackaging(row), options);
  found.set(row, { under, problem: first });
  return first;
}

export const packagingRowError = (row: BulkProductRow, options?: PackagingOptions): string | null =>
  packagingRowProblem(row, options)?.message ?? null;

/** The level for low stock in base units. */
export const lowStockOf = (row: BulkProductRow): number =>
  Number(row.lowStockThreshold.trim() || DEFAULT_LOW_STOCK_THRESHOLD) * (lowStockLevel(row)?.factor ?? 1);

const cents = (amount: number | null) => (amount === null ? null : Math.round(amount * 100));

/** What is sent of a row; throws what is wrong with it. */
export function preparePackagingPublish(row: BulkProductRow, options: PackagingOptions = {}): PackagingPublishPlan {
  const error = packagingRowError(row, options);
  if (error) throw new Error(error);
  const plan = rowPackaging(row);
  const levels = plan.levels.map((level) => ({ ...level, ...levelAmounts(row, level, plan) }));
  const base = levels.at(-1);
  const stock = readMoney(row.stockQty.trim() || '0');
  if (stock === null) throw new Error(UNREADABLE_STOCK_MESSAGE);
  const quantity = isStockOff(row, options.openingStockOff) ? 0 : inBaseUnits(row, plan, stock);
  if (quantity > MOST_STOCK) throw new Error('Opening stock exceeds the supported quantity.');
  return {
    baseName: base?.name ?? '',
    priceCents: cents(base?.sell ?? null),
    costCents: cents(base?.cost ?? null),
    stockQuantity: quantity,
    levels,
  };
}

/** Whether a unit of an imported product can be split; undefined where the business has no profile that says. */
export function intakeLevelIsFractional(
  settings: IntakeFractionalSettings | undefined,
  unitType: string | null | undefined,
): boolean | undefined {
  if (!settings?.profile) return undefined;
  return settings.allowFractions !== false && defaultFractionalForUnitType(unitType);
}

export function attachIntakeLevelFractional<T extends { is_fractional?: boolean }>(
  level: T,
  settings: IntakeFractionalSettings | undefined,
  unitType: string | null | undefined,
): T {
  const fractional = intakeLevelIsFractional(settings, unitType);
  return typeof level.is_fractional === 'boolean' || fractional === undefined
    ? level
    : { ...level, is_fractional: fractional };
}

/** Whether a row can be published as it stands. */
export function isBulkRowValid(row: BulkProductRow): boolean {
  const lowStock = row.lowStockThreshold || '10';
  const { capture, extraction } = row;
  return Boolean(
    row.name.trim() &&
      (readMoney(row.price) ?? 0) > 0 &&
      !packagingRowError(row) &&
      (!capture || (capture.sealed && capture.photos.every(({ asset }) => asset))) &&
      (!row.cost.trim() || readMoney(row.cost) !== null) &&
      readMoney(row.stockQty || '0') !== null &&
      /^\d+$/.test(lowStock) &&
      Number(lowStock) <= 2_147_483_647 &&
      (!extraction || (!extraction.error && extraction.state === 'completed')),
  );
}

/** Costs more than it sells for, both taken for one level of the pack. */
export function bulkRowHasWarning(row: BulkProductRow): boolean {
  if (isBulkRowBlank(row)) return false;
  const plan = rowPackaging(row);
  const [base] = plan.levels.slice(-1);
  const { cost, sell } = base ? levelAmounts(row, base, plan) : { cost: null, sell: null };
  return (cost ?? 0) > (sell ?? Number.POSITIVE_INFINITY);
}
