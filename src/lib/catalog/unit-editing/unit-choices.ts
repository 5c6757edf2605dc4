/*
 * Builds the lists of units a person can pick from, and stands in for units that are not listed
 * yet. Names are compared by their normalized key, so case and outer spaces make no difference. A
 * name without a match becomes a placeholder whose id carries a prefix, and that prefix is how
 * later code tells it from a stored unit. Search results and quick pills both run through
 * `buildUnitNameChoices`, which filters and removes duplicates.
 */
import { measuredUnitType } from '@/lib/intake/packaging-text';

/** A unit as it is offered to a person. */
export interface GlobalUnitChoice {
  id: string;
  name: string;
  abbr: string;
  type?: string | null;
  /** Not in the shared units yet: it is made when something is saved with it. */
  isFallback?: boolean;
}

export const FALLBACK_BASE_UNIT_NAMES = ['Unit', 'Piece', 'Bottle', 'Can', 'Sachet', 'Pack', 'Box'];
export const DEFAULT_QUICK_UNITS = ['Carton', 'Box', 'Case', 'Crate', 'Dozen'];
export const FALLBACK_PACK_UNITS = ['Pack', 'Crate', 'Carton', 'Dozen', 'Bag', 'Box', 'Tray', 'Bale', 'Bundle', 'Case'];

/**
 * `fallbackUnitId` writes this prefix and `isPersistedCatalogUnitId` tests for it, so both must
 * keep using the same one.
 */
const FALLBACK = 'fallback-';

/** Two units with the same key are the same unit. */
export const normalizeUnitKey = (name: string): string => name.trim().toLowerCase();
export const fallbackUnitId = (name: string): string => FALLBACK + normalizeUnitKey(name);
export const isPersistedCatalogUnitId = (id: string): boolean => id !== '' && !id.startsWith(FALLBACK);

/** A short name is its own abbreviation, which keeps "Carton" and "Card" apart on a receipt. */
export const deriveAbbreviation = (name: string): string => normalizeUnitKey(name).slice(0, 8).trim() || 'unit';

const placeholder = (name: string, abbr = ''): GlobalUnitChoice => ({
  id: fallbackUnitId(name),
  name: name.trim(),
  abbr,
  type: measuredUnitType(name),
  isFallback: true,
});

const findByName = (units: readonly GlobalUnitChoice[], name: string) =>
  units.find((unit) => normalizeUnitKey(unit.name) === normalizeUnitKey(name));

/** The listed unit of that name, else a placeholder for it. */
export const unitChoiceNamed = (units: readonly GlobalUnitChoice[], name: string): GlobalUnitChoice =>
  findByName(units, name) ?? placeholder(name);

/**
 * Sorts a copy, since `sort` would otherwise reorder the caller's list.
 */
export const sortUnitsByName = (units: readonly GlobalUnitChoice[]): GlobalUnitChoice[] =>
  [...units].sort((a, b) => a.name.localeCompare(b.name, undefined, { sensitivity: 'base' }));

/** The fallback names are offered only while no unit at all is known. */
export function buildUnitNameChoices(
  pool: readonly GlobalUnitChoice[],
  fallbackNames: readonly string[],
  query: string,
  excludedKeys: Iterable<string> = [],
): GlobalUnitChoice[] {
  const wanted = normalizeUnitKey(query);
  // The empty key is taken from the start, which drops units with a blank name. Excluded keys are
  // compared as given, so callers must normalize them first.
  const taken = new Set(['', ...excludedKeys]);
  const candidates = pool.length > 0 ? sortUnitsByName(pool) : fallbackNames.map((name) => placeholder(name));
  return candidates.flatMap((unit) => {
    const key = normalizeUnitKey(unit.name);
    // An empty query is contained in every key, so it lets all names through that are not taken.
    if (taken.has(key) || !(key.includes(wanted) || normalizeUnitKey(unit.abbr).includes(wanted))) return [];
    // Of several units with one key, the first in candidate order stays.
    taken.add(key);
    return [{ ...unit, name: unit.name.trim() }];
  });
}

export const filterGlobalUnitCatalog = (
  units: readonly GlobalUnitChoice[],
  query: string,
  without?: Iterable<string>,
) => buildUnitNameChoices(units, FALLBACK_BASE_UNIT_NAMES, query, without);

export function customUnitFromQuery(text: string, units: readonly GlobalUnitChoice[]): GlobalUnitChoice | null {
  return text.trim().length < 2 || findByName(units, text) ? null : placeholder(text, deriveAbbreviation(text));
}

/**
 * The first matching hint wins, so the order matters: "Bottle crate" gives Bottle, because that
 * hint stands before the one for crates.
 */
const NAME_HINTS: [RegExp, string][] = [
  [/sachet|pure water/i, 'Sachet'],
  [/tin| can/i, 'Tin'],
  [/bottle/i, 'Bottle'],
  [/carton|crate/i, 'Pack'],
  [/bag/i, 'Bag'],
];

export const guessBaseUnitFromProductName = (name: string): string | null =>
  NAME_HINTS.find(([hint]) => hint.test(name))?.[1] ?? null;

/**
 * A unit guessed from the product name goes before "Unit", even when it is not in the list and has
 * to be a placeholder.
 */
export function pickDefaultBaseUnit(units: readonly GlobalUnitChoice[], productName = ''): GlobalUnitChoice {
  const guess = guessBaseUnitFromProductName(productName);
  return guess ? unitChoiceNamed(units, guess) : (findByName(units, 'Unit') ?? placeholder('Unit', 'unit'));
}

type Names = readonly string[];

export function buildQuickUnitPills(from: {
  excludeKeys?: Names;
  recent?: Names;
  catalogNames?: Names;
  fallbackNames?: Names;
  limit?: number;
}): string[] {
  const { excludeKeys = [], recent = [], catalogNames = [], fallbackNames = FALLBACK_PACK_UNITS, limit = 3 } = from;
  const names = [...recent, ...DEFAULT_QUICK_UNITS, ...catalogNames, ...fallbackNames];
  // The names go in as fallbacks with an empty pool, because a pool would be sorted by name and
  // recent units would lose their place in front. The limit comes after exclusion and
  // deduplication, so dropped names use up no pills.
  return buildUnitNameChoices([], names, '', excludeKeys.map(normalizeUnitKey))
    .slice(0, limit)
    .map(({ name }) => name);
}
