/*
 * Turns string keys, from a URL parameter or a chip, into typed filters and selections of customer
 * books, and back. A single filter goes through parsing and key building, while a selection of
 * several keys is toggled, labelled and at last translated into the scope that a customer list
 * takes. Both share one key format, in which a covered owner follows a prefix and the pool has a
 * word of its own. Selections are never changed in place; toggling returns a new one.
 */
import type { OwnerBookScope } from './owner-book';

// How a list of customers is narrowed to books: by one chip, or by ticking several.

type Text = string | null | undefined;

export const UNCLAIMED_SCOPE_KEY = 'unclaimed';
const COVERING = 'covering:';
const POOL = 'pool';

export type OwnerBookFilter = { kind: 'mine' } | { kind: 'covering'; ownerUserId: string | null } | { kind: 'all' };
export type OwnerBookSelection = { kind: 'all' } | { kind: 'scopes'; keys: readonly string[] };

export interface OwnerBookChip {
  key: string;
  kind: OwnerBookFilter['kind'];
  label: string;
  ownerUserId?: string | null;
}

/** Whose customers a key covers: null for the pool, undefined for a key that covers nobody. */
export function coveredOwnerOfKey(key: string): string | null | undefined {
  // Undefined and null differ here: "mine" gives undefined, while "covering:pool" and a bare
  // "covering:" both give null.
  if (!key.startsWith(COVERING)) return undefined;
  const owner = key.slice(COVERING.length);
  return owner && owner !== POOL ? owner : null;
}

/**
 * Inverse of the parser for covering filters: a null owner becomes "covering:pool", which parses
 * back to null.
 */
export const ownerBookFilterKey = (filter: OwnerBookFilter): string =>
  filter.kind === 'covering' ? COVERING + (filter.ownerUserId ?? POOL) : filter.kind;

/**
 * A covering key wins over hideStoreWideAll. That option only turns what would have been "all",
 * including blank and unknown keys, into "mine".
 */
export function parseOwnerBookFilter(key: Text, { hideStoreWideAll = false } = {}): OwnerBookFilter {
  const ownerUserId = coveredOwnerOfKey(key?.trim() ?? '');
  if (ownerUserId !== undefined) return { kind: 'covering', ownerUserId };
  return { kind: hideStoreWideAll || key?.trim() === 'mine' ? 'mine' : 'all' };
}

/** A rep never sees the whole outlet. */
export const coerceSalesRepOwnerBookFilter = (filter: OwnerBookFilter): OwnerBookFilter =>
  filter.kind === 'all' ? { kind: 'mine' } : filter;

export function buildOwnerBookChips(
  coveringOwners: readonly { ownerUserId: string | null; displayName?: Text }[],
  { includeAll = false } = {},
): OwnerBookChip[] {
  const chips: OwnerBookChip[] = [{ key: 'mine', kind: 'mine', label: 'Mine' }];
  for (const { ownerUserId, displayName } of coveringOwners) {
    const filter = { kind: 'covering', ownerUserId } as const;
    chips.push({ ...filter, key: ownerBookFilterKey(filter), label: `Covering ${displayName?.trim() || 'Sales Rep'}` });
  }
  return includeAll ? [...chips, { key: 'all', kind: 'all', label: 'All' }] : chips;
}

const keysOf = (selection: OwnerBookSelection) => (selection.kind === 'all' ? [] : selection.keys.filter(Boolean));
/**
 * No keys means "all", so unticking the last scope widens the list again instead of leaving an
 * empty selection.
 */
const selectionOf = (keys: string[]): OwnerBookSelection => (keys.length ? { kind: 'scopes', keys } : { kind: 'all' });

export function ownerBookSelectionFromBookParam(param: Text): OwnerBookSelection {
  const key = param?.trim() ?? '';
  // "all", blank and unknown parameters end up as the "all" selection; a covering key is kept
  // whole, owner included.
  return selectionOf(key === 'mine' || key === UNCLAIMED_SCOPE_KEY || key.startsWith(COVERING) ? [key] : []);
}

export function toggleOwnerBookScopeSelection(selection: OwnerBookSelection, key: string): OwnerBookSelection {
  if (key === 'all') return { kind: 'all' };
  const keys = keysOf(selection);
  return selectionOf(keys.includes(key) ? keys.filter((other) => other !== key) : [...keys, key]);
}

/**
 * "all" counts as ticked exactly when no other key is, so the two never show together.
 */
export const isOwnerBookScopeSelected = (selection: OwnerBookSelection, key: string): boolean =>
  key === 'all' ? keysOf(selection).length === 0 : keysOf(selection).includes(key);

export function ownerBookSelectionSummaryLabel(
  selection: OwnerBookSelection,
  options: readonly { key: string; label: string }[],
): string {
  const ticked = options.filter(({ key }) => isOwnerBookScopeSelected(selection, key));
  // Two ticked options are joined by name, as in "Mine, Unclaimed"; from three on only the number
  // is shown.
  return ticked.length > 2 ? `${ticked.length} selected` : ticked.map(({ label }) => label).join(', ') || 'All';
}

/** With a viewer, "all" is that viewer's whole book and never the whole outlet. */
export function ownerBookSelectionToListScope(selection: OwnerBookSelection, viewer: Text): OwnerBookScope {
  const viewerUserId = viewer?.trim();
  if (!viewerUserId) return { ownerBook: 'all' };
  const keys = keysOf(selection);
  // With no keys this is undefined, which stands for the viewer's whole book. The check for
  // several keys must come before the single-key cases below, which look at the first key alone.
  const [key] = keys;
  if (key === undefined) return { ownerBook: 'book', viewerUserId };
  if (keys.length > 1) return { ownerBook: 'covering_scopes', viewerUserId, coveringScopeKeys: keys };
  if (key === 'mine' || key === UNCLAIMED_SCOPE_KEY) return { ownerBook: key, viewerUserId };
  return { ownerBook: 'covering', viewerUserId, coveringOwnerId: coveredOwnerOfKey(key) ?? null };
}
