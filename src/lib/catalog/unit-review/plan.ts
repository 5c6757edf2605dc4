/*
 * Works out what a set of rules would do to each unit, without altering the rows it is given.
 * planChanges picks rows by product and, for a retry, by unit key; targetFor merges the switches
 * of the matching rules, and planRow compares them with the unit's present state to give a change,
 * a no_change or a blocked row. Units that no rule matches are absent from the plan. A change row
 * holds the patch and the token from which a request is later built.
 */
import type { CatalogUnitRule } from '../workspace/data';

// What a change of many units at once would do to each of them. Nothing is sent before a person has seen this.

const UNIT_SWITCHES = ['is_fractional', 'pos_enabled', 'marketplace_enabled'] as const;
type UnitSwitch = (typeof UNIT_SWITCHES)[number];
export type UnitSwitches = Partial<Record<UnitSwitch, boolean>>;

export interface UnitRule {
  /** All of these must hold. A rule without any matches nothing. */
  match: { unitName?: string; uomType?: string; isBase?: boolean };
  set: UnitSwitches;
}

export interface UnitKey {
  product_id: string;
  uom_id: string;
}

export interface UnitState extends UnitSwitches {
  /** Null for none. */
  min_sell_quantity: number | null;
  max_sell_quantity: number | null;
}

interface UnitWarning {
  code: 'limits_normalized' | 'fractional_stock';
  message: string;
}

/**
 * In a blocked or unchanged row, `after` equals `before` and the patch is empty.
 */
interface PlannedUnit extends UnitKey {
  product_name: string;
  uom_name: string | null;
  is_base: boolean;
  snapshot_token: string;
  before: UnitState;
  after: UnitState;
  /** What is sent: only the switches that differ. */
  patch: UnitSwitches;
  warnings: readonly UnitWarning[];
}

/**
 * canNormalize is true just for a block that planning again with normalizeStandardLimits would
 * lift.
 */
export type UnitPlanRow = PlannedUnit &
  (
    | { status: 'change'; normalized: boolean }
    | { status: 'no_change' }
    | { status: 'blocked'; blockReason: 'unit_not_sold' | 'limits'; blockMessage: string; canNormalize: boolean }
  );

export interface UnitRulePlan {
  rows: readonly UnitPlanRow[];
  summary: Record<UnitPlanRow['status'] | 'total' | 'products' | 'warnings', number>;
}

export interface PlanOptions {
  /** Lets a smallest quantity of a quarter become 1 where a unit is to be sold whole. */
  normalizeStandardLimits?: boolean;
  onlyRows?: readonly UnitKey[];
}

export const FRACTIONAL_STOCK_WARNING = 'Some outlets hold part of a unit in stock; stock is not changed.';
/** The smallest quantity that a unit sold in parts starts with. */
const STANDARD_MINIMUM = 0.25;

/**
 * The same uom_id can occur under several products, so the key needs both ids.
 */
export const unitKeyOf = ({ product_id, uom_id }: UnitKey): string => `${product_id}|${uom_id}`;

const plain = (text: string) => text.trim().toLowerCase();

export function ruleMatches({ match }: UnitRule, row: CatalogUnitRule): boolean {
  const { unitName, uomType, isBase } = match;
  if (unitName === undefined && uomType === undefined && isBase === undefined) return false;
  // A unit without a name would equal a rule for an empty name once both are plain text, hence the
  // Boolean check.
  return (
    (unitName === undefined || (Boolean(row.uom_name) && plain(row.uom_name ?? '') === plain(unitName))) &&
    (uomType === undefined || row.uom_type === uomType) &&
    (isBase === undefined || row.is_base === isBase)
  );
}

/** Of two rules that set the same switch, the later one counts. */
function targetFor(row: CatalogUnitRule, rules: readonly UnitRule[]): UnitSwitches | null {
  // A rule that sets nothing is skipped, so a unit matched by such rules alone stays out of the
  // plan instead of counting as no_change.
  const matching = rules.filter((rule) => Object.keys(rule.set).length > 0 && ruleMatches(rule, row));
  // Merged switch by switch: { pos_enabled: false, is_fractional: false } followed by {
  // pos_enabled: true } gives pos_enabled true and is_fractional false.
  return matching.length > 0 ? Object.assign({}, ...matching.map(({ set }) => set)) : null;
}

const isWhole = (limit: number | null) => limit === null || Number.isInteger(limit);

/**
 * The first check that applies decides: nothing to change, then not sold, then limits. A unit that
 * is already as wanted is therefore no_change even if the catalog doesn't sell it.
 */
function planRow(row: CatalogUnitRule, wanted: UnitSwitches, normalizes: boolean): UnitPlanRow {
  const before: UnitState = {
    is_fractional: row.is_fractional,
    pos_enabled: row.pos_enabled,
    marketplace_enabled: row.marketplace_enabled,
    min_sell_quantity: row.min_sell_quantity ?? null,
    max_sell_quantity: row.max_sell_quantity ?? null,
  };
  const unit = {
    product_id: row.product_id,
    uom_id: row.uom_id,
    product_name: row.product_name ?? '',
    uom_name: row.uom_name ?? null,
    is_base: row.is_base === true,
    snapshot_token: row.snapshot_token ?? '',
    before,
  };
  const blocked = (why: { blockReason: 'unit_not_sold' | 'limits'; blockMessage: string; canNormalize: boolean }) =>
    ({ ...unit, after: before, patch: {}, warnings: [], status: 'blocked', ...why }) as const;

  // A switch that the row has no value for differs from both true and false, so it counts as
  // changed.
  const changed = UNIT_SWITCHES.filter((key) => wanted[key] !== undefined && wanted[key] !== before[key]);
  if (changed.length === 0) return { ...unit, after: before, patch: {}, warnings: [], status: 'no_change' };
  const patch: UnitSwitches = Object.fromEntries(changed.map((key) => [key, wanted[key]]));

  // The patch holds just the switches that differ, so this stops turning a channel on but not
  // turning it off. A block drops the whole patch, any wanted change of is_fractional included.
  if ((patch.pos_enabled || patch.marketplace_enabled) && row.allow_selling !== true) {
    const blockMessage = 'Unit not sold: the catalog does not sell this unit.';
    return blocked({ blockReason: 'unit_not_sold', blockMessage, canNormalize: false });
  }
  // A copy, so that raising the minimum further down leaves `before` as it was.
  const after = { ...before, ...patch };
  const change = { ...unit, after, patch, status: 'change', normalized: false, warnings: [] } as const;
  // Limits matter only where parts are being switched off; other changes pass whatever the limits
  // are.
  if (patch.is_fractional !== false) return change;

  const { min_sell_quantity: min, max_sell_quantity: max } = before;
  const hasPartLimits = !isWhole(min) || !isWhole(max);
  // 0.25 without a maximum counts. 0.5 doesn't, nor does 0.25 with a maximum of 10, even a whole
  // one.
  const isStandard = min === STANDARD_MINIMUM && max === null;
  if (hasPartLimits && !(isStandard && normalizes)) {
    const blockMessage = `Whole-only needs whole quantity limits (minimum ${min ?? 'none'}, maximum ${max ?? 'none'}).`;
    return blocked({ blockReason: 'limits', blockMessage, canNormalize: isStandard });
  }
  const warnings: UnitWarning[] = [];
  // Part limits get this far only as the standard minimum with normalizing allowed, so setting 1
  // overwrites no limit of the unit's own.
  if (hasPartLimits) {
    after.min_sell_quantity = 1;
    warnings.push({ code: 'limits_normalized', message: `limits normalized ${STANDARD_MINIMUM} → 1` });
  }
  // A warning doesn't block: the row stays a change.
  if (unit.is_base && row.has_fractional_stock) {
    warnings.push({ code: 'fractional_stock', message: FRACTIONAL_STOCK_WARNING });
  }
  // The new minimum isn't in the patch, which holds switches alone. The normalized flag takes it
  // to the request, as normalize_standard_limits.
  return { ...change, after, warnings, normalized: hasPartLimits };
}

export function planChanges(
  rows: readonly CatalogUnitRule[],
  productIds: readonly string[],
  rules: readonly UnitRule[],
  { normalizeStandardLimits = false, onlyRows }: PlanOptions = {},
): UnitRulePlan {
  const products = new Set(productIds);
  // Left out, onlyRows restricts nothing, since undefined is not false in the test below. An empty
  // list, by contrast, drops every row.
  const only = onlyRows && new Set(onlyRows.map(unitKeyOf));
  const planned = rows.flatMap((row) => {
    if (!products.has(row.product_id) || only?.has(unitKeyOf(row)) === false) return [];
    const wanted = targetFor(row, rules);
    return wanted ? [planRow(row, wanted, normalizeStandardLimits)] : [];
  });
  const withStatus = (status: UnitPlanRow['status']) => planned.filter((row) => row.status === status);
  const changes = withStatus('change');
  // `products` and `warnings` are taken from the change rows alone, while `total` counts blocked
  // and unchanged rows as well.
  return {
    rows: planned,
    summary: {
      change: changes.length,
      no_change: withStatus('no_change').length,
      blocked: withStatus('blocked').length,
      total: planned.length,
      products: new Set(changes.map(({ product_id }) => product_id)).size,
      warnings: changes.reduce((sum, { warnings }) => sum + warnings.length, 0),
    },
  };
}

/**
 * Counts units, whereas summary.warnings also adds the warnings about normalized limits.
 */
export const stockWarningCount = ({ rows }: UnitRulePlan): number =>
  rows.filter(({ warnings }) => warnings.some(({ code }) => code === 'fractional_stock')).length;
