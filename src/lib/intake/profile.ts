import { BULK_IMPORT_FIELDS, type ColumnField, type ImportField } from './headings';
import { readMoney } from './money';
import { type BulkRowPackaging, extractPackagingFromName, parsePackaging, type UncountedPack } from './packaging';
import { isPackagingMeasureUnit } from './packaging-text';
import { type BulkProductRow, isDefaultUom } from './row';
import { inferNamePackaging, rowPackaging, unnamedUnits } from './row-packaging';
import type { IntakeProfile } from './row-problems';
import { lacksCost, lacksPrice, repacked, unitSaid } from './said';
import { unitName } from './unit-words';

// How a business sells most of its products, and what that settles beforehand.

const PACKAGING_FIELDS: ImportField[] = [
  'packaging',
  'cost_unit',
  'selling_unit',
  'stock_unit',
  'unit_price',
  'unit_cost',
];
const STOCK_FIELDS: ImportField[] = ['quantity', 'opening_location', 'stock_unit'];

export const WEIGHED_MEASURE_UNITS_RE = 'kg|g|mg|ml|cl|l|lb|oz';
const WEIGHED_SIZE = new RegExp(
  `(?:^|[\\s([])(\\d+(?:\\.\\d+)?)\\s*(${WEIGHED_MEASURE_UNITS_RE})(?=$|[\\s)\\],;])`,
  'i',
);

export type ProfileChoice = IntakeProfile | null | undefined;

export const resolveEffectiveProfile = (business: ProfileChoice, draft: ProfileChoice): IntakeProfile | null =>
  draft ?? business ?? null;

/** The fields that a column can be read into: those at hand, and those behind "more". */
export function mapperFieldsForProfile(
  profile: ProfileChoice,
  stockFields: boolean,
): { primary: ImportField[]; more: ImportField[] } {
  const fields = BULK_IMPORT_FIELDS.map(({ field }) => field).filter(
    (field) => stockFields || !STOCK_FIELDS.includes(field),
  );
  const isFurther = (field: ImportField) =>
    (profile === 'single' && PACKAGING_FIELDS.includes(field)) ||
    (profile === 'weighed' && PACKAGING_FIELDS.includes(field) && field !== 'packaging');
  return { primary: fields.filter((field) => !isFurther(field)), more: fields.filter(isFurther) };
}

export function isMapperFieldVisible(
  field: ColumnField,
  profile: ProfileChoice,
  stockFields: boolean,
  showMore: boolean,
): boolean {
  if (field === 'skip') return true;
  const { primary, more } = mapperFieldsForProfile(profile, stockFields);
  return primary.includes(field) || (showMore && more.includes(field));
}

/** The list itself said how the product is packed. */
export function hasExplicitPackagingImport({ packaging }: BulkProductRow): boolean {
  if (!packaging) return false;
  const { source, evidence, text, generatedFromName } = packaging;
  return (
    source === 'column' || Boolean(evidence?.cell) || Boolean(text.trim() && !generatedFromName && source !== 'name')
  );
}

export const rowHasPackStack = (row: BulkProductRow): boolean =>
  row.packaging?.singleUnit === undefined && rowPackaging(row).levels.length > 1;

export const showPackBreakdownUi = (profile: ProfileChoice, row: BulkProductRow): boolean =>
  profile !== 'single' || hasExplicitPackagingImport(row);

export function needsUnitsStage(profile: ProfileChoice, rows: readonly BulkProductRow[]): boolean {
  if (profile === 'packs' || profile === 'weighed') return true;
  if (profile === 'single')
    return rows.some((row) => hasExplicitPackagingImport(row) || row.packaging?.uncounted !== undefined);
  return profile === 'mix' && rows.some(rowHasPackStack);
}

export const isWeighedMeasureUnit = (unit: string): boolean => isPackagingMeasureUnit(unit);

/** "Rice 5 KG" weighs "5kg". A pack in the name is no weight. */
export function inferWeighedSizeFromName(name: string): string | null {
  if (extractPackagingFromName(name)) return null;
  const [, amount, unit] = WEIGHED_SIZE.exec(name) ?? [];
  return amount && unit ? `${amount}${unit}`.toLowerCase() : null;
}

export const explicitWeighedSellingUnit = ({ uom }: BulkProductRow): string | null =>
  uom.trim() && !isDefaultUom(uom) ? unitName(uom) : null;

export function clearNeedsSellingUnitWhenNamed(packaging: BulkRowPackaging): BulkRowPackaging {
  const { needsSellingUnit, ...named } = packaging;
  if (!needsSellingUnit) return packaging;
  if (packaging.singleUnit?.trim()) return { ...named, singleUnit: unitName(packaging.singleUnit) };
  const plan = parsePackaging({ text: packaging.text, outerUnit: packaging.outerUnit || 'Carton' });
  return packaging.text.trim() && !plan.error && plan.levels.length ? named : packaging;
}

/** In one unit, whatever the name counts. */
export const soldBy = (unit: string): BulkRowPackaging => ({
  text: '',
  outerUnit: 'Piece',
  singleUnit: unit,
  confirmed: true,
  autoConfirmed: true,
});

/** By the unit that the list names, or waiting for one. */
export function weighedPackaging(row: BulkProductRow): BulkRowPackaging {
  const size = inferWeighedSizeFromName(row.name);
  const unit = explicitWeighedSellingUnit(row);
  return {
    ...(unit
      ? soldBy(unit)
      : { text: '', outerUnit: 'Piece', singleUnit: '', confirmed: false, needsSellingUnit: true }),
    ...(size && { singleContent: size, generatedFromName: size, source: 'name' as const }),
  };
}

/** The row as the profile has it, unless its packaging was weighed already. */
export function settleRowPackagingForProfile(row: BulkProductRow, profile: ProfileChoice): BulkProductRow {
  const { packaging } = row;
  // The library knows what its products are sold by.
  if (row.publishedProductId || packaging?.confidence || packaging?.isWeighed || row.source === 'library') return row;
  if (profile !== 'single' && profile !== 'weighed') return inferNamePackaging(row);
  if (packaging && hasExplicitPackagingImport(row))
    return { ...row, packaging: { ...packaging, confirmed: false, autoConfirmed: false } };
  const next = repacked(row, profile === 'single' ? soldBy(unitName(row.uom || 'Piece')) : weighedPackaging(row));
  // Who sells single items needs no carton's price, but what a piece cost only follows from the carton's count.
  const isNeeded = next.packaging?.uncounted || lacksCost(next) || (profile === 'weighed' && lacksPrice(next));
  if (!packaging?.uncounted || !isNeeded) return next;
  const { singleUnit, needsSellingUnit } = next.packaging ?? {};
  const waiting = { ...packaging, singleUnit };
  return repacked(row, needsSellingUnit ? { ...waiting, needsSellingUnit } : waiting);
}

/** A box for 10.00 may hold three pieces that cost 3.00 each. A boxed television for 900.00 cost 700.00 itself. */
const hasCostOfItem = (row: BulkProductRow, { each, cost }: UncountedPack): boolean =>
  !each && !cost && unitSaid(row, 'cost') !== '' && (readMoney(row.price) ?? 0) >= 2 * (readMoney(row.cost) ?? 0);

/** Who sells single items isn't asked what a box holds once its price is known to be a piece's, or the box's. */
export function settleAnsweredPrice(row: BulkProductRow): BulkProductRow {
  const { uncounted } = row.packaging ?? {};
  if (!uncounted || unnamedUnits(row).length) return row;
  const next = repacked(row, soldBy(uncounted.each ? unitName(row.uom || 'Piece') : uncounted.unit));
  return next.packaging?.uncounted || lacksCost(next) || hasCostOfItem(row, uncounted) ? row : next;
}

/** The same row as it was asked about, for another answer. What somebody packed by hand since then stays. */
export function withPriceReopened(
  row: BulkProductRow,
  { packaging }: BulkProductRow,
  question: string,
): BulkProductRow {
  const { autoConfirmed, singleUnit } = row.packaging ?? {};
  const isSettled = autoConfirmed && singleUnit && row.said?.price.some(({ by }) => by === question);
  return isSettled && packaging?.uncounted
    ? repacked(row, { ...packaging, singleUnit: unitName(row.uom || 'Piece') })
    : row;
}
