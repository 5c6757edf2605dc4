import { defaultFractionalForUnitType } from '@/lib/catalog/units';
import { getCurrencySymbol, moneyWithSign } from '@/lib/money';
import { formatCount } from '@/lib/text/count';
import { readMoney } from './money';
import type { BulkProductRow } from './row';
import { levelAmounts } from './row-packaging';
import { isStockOff } from './row-problems';
import { levelsLabel, packagingPlan, stackShapeGroupKey } from './stack-groups';

// Which units of a pack are sold, and which can be split: decided for a group of rows, or for one product.

export interface UnitChoice {
  sell: boolean;
  fractional: boolean;
}

export interface UnitReviewState {
  /** By group and unit name. */
  groups: Record<string, Record<string, Partial<UnitChoice>>>;
  /** By row and level. */
  rows: Record<string, Record<string, Partial<UnitChoice>>>;
  /** The shape that each row had when somebody last chose for it. */
  confirmed: Record<string, string>;
}

export interface UnitLevel {
  name: string;
  factor: number;
  nameKey: string;
  key: string;
}

interface UnitShape {
  groupKey: string;
  levels: UnitLevel[];
  signature: string;
}

export interface UnitReviewGroup {
  key: string;
  label: string;
  rows: BulkProductRow[];
  unitNames: string[];
}

type TypeOf = (unitName: string) => string | null | undefined;
export type UnitFlagsCapability = boolean | 'unknown';

export const NO_SELLING_UNIT_MESSAGE = 'Choose at least one unit to sell.';
export const UNIT_REVIEW_CHANGED_MESSAGE =
  'Packaging changed since you chose which units to sell. Review the units again.';
export const CAPABILITY_UNREADABLE_MESSAGE = 'Could not check the server. Try again.';
export const HIDDEN_UNIT_UNSUPPORTED_MESSAGE =
  'This product hides a unit, which this server version cannot save yet. Sell every unit or update the server.';

export const unitNameKey = (name: string): string => name.trim().toLowerCase();
export const unitLevelKey = (name: string, factor: number): string => `${unitNameKey(name)}@${factor}`;

export const hasUnitReview = (state: UnitReviewState | null | undefined): state is UnitReviewState =>
  Boolean(state && [state.groups, state.rows, state.confirmed].some((entries) => Object.keys(entries).length));

export function rowUnitShape(row: BulkProductRow): UnitShape | null {
  const plan = packagingPlan(row);
  const groupKey = stackShapeGroupKey(row, plan);
  if (!groupKey || plan.error || !plan.levels.length) return null;
  const levels = plan.levels.map(({ name, factor }) => ({
    name,
    factor,
    nameKey: unitNameKey(name),
    key: unitLevelKey(name, factor),
  }));
  return { groupKey, levels, signature: `${groupKey}|${levels.map(({ key }) => key).join(',')}` };
}

export const defaultUnitFractional = (unitType: string | null | undefined, allowFractions?: boolean): boolean =>
  allowFractions !== false && defaultFractionalForUnitType(unitType);

export function resolveRowUnitChoices(
  row: BulkProductRow,
  state: UnitReviewState | null | undefined,
  typeOf?: TypeOf,
  allowFractions?: boolean,
): (UnitLevel & UnitChoice)[] | null {
  const shape = rowUnitShape(row);
  if (!shape) return null;
  return shape.levels.map((level) => {
    const own = state?.rows[row.id]?.[level.key];
    const group = state?.groups[shape.groupKey]?.[level.nameKey];
    return {
      ...level,
      sell: own?.sell ?? group?.sell ?? true,
      fractional: own?.fractional ?? group?.fractional ?? defaultUnitFractional(typeOf?.(level.name), allowFractions),
    };
  });
}

/** A pack as it will stand on the till: "Carton ₵120.00 · Bottle ₵10.00 · 24 in stock", with the units that are sold. */
export function tillSummary(
  row: BulkProductRow,
  state?: UnitReviewState | null,
  openingStockOff = false,
): string | null {
  const plan = packagingPlan(row);
  if (plan.error || plan.levels.length < 2) return null;
  const choices = resolveRowUnitChoices(row, state);
  const prices = plan.levels.flatMap((level, at) => {
    const { sell } = levelAmounts(row, level, plan);
    return sell && choices?.[at]?.sell !== false
      ? [`${level.name} ${moneyWithSign(getCurrencySymbol(row.currency), sell)}`]
      : [];
  });
  const counted = plan.levels.find(({ key }) => key === row.packaging?.stockUnitKey)?.factor ?? 0;
  const stock = isStockOff(row, openingStockOff) ? 0 : (readMoney(row.stockQty) ?? 0) * counted;
  return [...prices, ...(stock ? [`${formatCount(stock)} in stock`] : [])].join(' · ') || null;
}

export function groupUnitChoice(
  state: UnitReviewState | null | undefined,
  groupKey: string,
  unitName: string,
  typeOf?: TypeOf,
  allowFractions?: boolean,
): UnitChoice {
  const chosen = state?.groups[groupKey]?.[unitNameKey(unitName)];
  return {
    sell: chosen?.sell ?? true,
    fractional: chosen?.fractional ?? defaultUnitFractional(typeOf?.(unitName), allowFractions),
  };
}

export function rowUnitReviewProblem(row: BulkProductRow, state: UnitReviewState | null | undefined): string | null {
  const shape = hasUnitReview(state) ? rowUnitShape(row) : null;
  if (!shape || !hasUnitReview(state)) return null;
  const confirmed = state.confirmed[row.id];
  if (confirmed !== undefined && confirmed !== shape.signature) return UNIT_REVIEW_CHANGED_MESSAGE;
  return resolveRowUnitChoices(row, state)?.some(({ sell }) => sell) ? null : NO_SELLING_UNIT_MESSAGE;
}

/** Notes the shape that somebody looked at, and forgets choices for levels that are gone. */
export function confirmUnitReview(
  state: UnitReviewState | null | undefined,
  changed: readonly BulkProductRow[],
): UnitReviewState {
  const confirmed = { ...state?.confirmed };
  const rows = { ...state?.rows };
  for (const row of changed) {
    const shape = rowUnitShape(row);
    if (!shape) continue;
    confirmed[row.id] = shape.signature;
    const kept = Object.entries(rows[row.id] ?? {}).filter(([key]) => shape.levels.some((level) => level.key === key));
    if (kept.length) rows[row.id] = Object.fromEntries(kept);
    else delete rows[row.id];
  }
  return { groups: state?.groups ?? {}, rows, confirmed };
}

export function setGroupUnitChoice(
  state: UnitReviewState | null | undefined,
  groupKey: string,
  groupRows: readonly BulkProductRow[],
  unitName: string,
  patch: Partial<UnitChoice>,
): UnitReviewState {
  const group = state?.groups[groupKey];
  const key = unitNameKey(unitName);
  const groups = { ...state?.groups, [groupKey]: { ...group, [key]: { ...group?.[key], ...patch } } };
  return confirmUnitReview({ groups, rows: state?.rows ?? {}, confirmed: state?.confirmed ?? {} }, groupRows);
}

export function setRowUnitChoice(
  state: UnitReviewState | null | undefined,
  row: BulkProductRow,
  level: { name: string; factor: number },
  patch: Partial<UnitChoice>,
): UnitReviewState {
  const own = state?.rows[row.id];
  const key = unitLevelKey(level.name, level.factor);
  const rows = { ...state?.rows, [row.id]: { ...own, [key]: { ...own?.[key], ...patch } } };
  return confirmUnitReview({ groups: state?.groups ?? {}, rows, confirmed: state?.confirmed ?? {} }, [row]);
}

export function clearRowUnitChoices(state: UnitReviewState | null | undefined, row: BulkProductRow): UnitReviewState {
  const { [row.id]: _, ...rows } = state?.rows ?? {};
  return confirmUnitReview({ groups: state?.groups ?? {}, rows, confirmed: state?.confirmed ?? {} }, [row]);
}

/** The choices that rows had from their groups as their own, for when other products come into these groups. */
export function keepUnitChoices(
  state: UnitReviewState | null | undefined,
  rows: readonly BulkProductRow[],
  allowFractions?: boolean,
): UnitReviewState | undefined {
  const kept: UnitReviewState = { groups: {}, rows: {}, confirmed: {} };
  for (const row of rows) {
    const shape = rowUnitShape(row);
    if (!shape) continue;
    const choices = shape.levels.flatMap(({ key, nameKey }) => {
      const choice = {
        ...(allowFractions === false && { fractional: false }),
        ...state?.groups[shape.groupKey]?.[nameKey],
        ...state?.rows[row.id]?.[key],
      };
      return Object.keys(choice).length ? [[key, choice] as const] : [];
    });
    if (choices.length) kept.rows[row.id] = Object.fromEntries(choices);
    const confirmed = state?.confirmed[row.id];
    if (confirmed !== undefined) kept.confirmed[row.id] = confirmed;
  }
  return hasUnitReview(kept) ? kept : undefined;
}

export const rowsNeedingUnitReview = (
  rows: readonly BulkProductRow[],
  state: UnitReviewState | null | undefined,
): string[] =>
  rows.filter((row) => rowUnitReviewProblem(row, state) === UNIT_REVIEW_CHANGED_MESSAGE).map(({ id }) => id);

export function groupRowsForUnitReview(rows: readonly BulkProductRow[]): UnitReviewGroup[] {
  const groups = new Map<string, UnitReviewGroup>();
  for (const row of rows) {
    const shape = rowUnitShape(row);
    if (!shape) continue;
    const unitNames = shape.levels.map(({ name }) => name);
    // What is sold singly has one choice for each unit: a tin isn't a pen.
    const id = unitNames.length > 1 ? shape.groupKey : `${shape.groupKey} ${shape.levels[0]?.nameKey}`;
    const group = groups.get(id);
    if (group) group.rows.push(row);
    else groups.set(id, { key: shape.groupKey, label: levelsLabel(unitNames), rows: [row], unitNames });
  }
  return [...groups.values()].sort((a, b) => b.unitNames.length - a.unitNames.length || b.rows.length - a.rows.length);
}

export const needsReviewedUnitFlags = (
  rows: readonly BulkProductRow[],
  state: UnitReviewState | null | undefined,
): boolean => hasUnitReview(state) && rows.some((row) => rowUnitShape(row) !== null);

/** Whether the import must first learn what the server can save. */
export const unitFlagsDecision = (capability: UnitFlagsCapability, needed: boolean): 'proceed' | 'recheck' =>
  needed && capability === 'unknown' ? 'recheck' : 'proceed';
