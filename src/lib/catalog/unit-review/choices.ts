/*
 * Turns a person's picks into the rules that planChanges reads. A target says which units are
 * meant, a choice says keep, on or off for each switch, and buildRules joins the two into one rule
 * or none. Beside that it caps a selection of product ids and lists the unit names and types found
 * in loaded rows.
 */
import type { CatalogUnitRule } from '../workspace/data';
import type { UnitRule, UnitSwitches } from './plan';

// What the person chooses: which units, and what is to become of them.

/** As many products as one review holds. */
export const SESSION_PRODUCT_CAP = 1000;
const UNIT_TYPES = ['count', 'mass', 'volume', 'length'] as const;

type UnitAction = 'keep' | 'on' | 'off';
export type UnitActionChoice = Record<'fractions' | 'inStore' | 'online', UnitAction>;
export const KEEP_ALL: UnitActionChoice = { fractions: 'keep', inStore: 'keep', online: 'keep' };

export type UnitRuleTarget = { kind: 'base' } | { kind: 'name' | 'type'; value: string };

/**
 * Repeats go before the cap applies, so leftOut counts distinct products: 1200 ids with 100
 * repeats keep 1000 and leave out 100.
 */
export function capSelection(ids: readonly string[], cap = SESSION_PRODUCT_CAP): { kept: string[]; leftOut: number } {
  const unique = [...new Set(ids)];
  return { kept: unique.slice(0, cap), leftOut: Math.max(0, unique.length - cap) };
}

/** One for each name, spelled as it was first met. */
export function unitNameChoices(rows: readonly CatalogUnitRule[]): string[] {
  // Keyed in lower case because ruleMatches ignores case too: two spellings would choose the same
  // units.
  const names = new Map<string, string>();
  for (const { uom_name } of rows) {
    const name = uom_name?.trim();
    if (name && !names.has(name.toLowerCase())) names.set(name.toLowerCase(), name);
  }
  return [...names.values()].sort((a, b) => a.localeCompare(b));
}

/**
 * Keeps the order of UNIT_TYPES; a type outside that list isn't offered.
 */
export const unitTypeChoices = (rows: readonly CatalogUnitRule[]): string[] =>
  UNIT_TYPES.filter((type) => rows.some(({ uom_type }) => uom_type === type));

function actionsToSet({ fractions, inStore, online }: UnitActionChoice): UnitSwitches {
  const wanted = { is_fractional: fractions, pos_enabled: inStore, marketplace_enabled: online };
  const chosen = Object.entries(wanted).filter(([, action]) => action !== 'keep');
  // A key left out means the switch stays as it is, while false turns it off.
  return Object.fromEntries(chosen.map(([key, action]) => [key, action === 'on']));
}

export const hasAnyAction = (choice: UnitActionChoice): boolean => Object.keys(actionsToSet(choice)).length > 0;

function matchOf(target: UnitRuleTarget): UnitRule['match'] {
  if (target.kind === 'base') return { isBase: true };
  return target.kind === 'name' ? { unitName: target.value } : { uomType: target.value };
}

export const buildRules = (target: UnitRuleTarget | null, choice: UnitActionChoice): UnitRule[] =>
  target && hasAnyAction(choice) ? [{ match: matchOf(target), set: actionsToSet(choice) }] : [];
