/**
 * Reads an unknown value as one of four unit kinds, with "weight" taken as mass and anything else
 * as null, and derives from the kind whether fractions are sold.
 */
const UNIT_KINDS = ['mass', 'volume', 'length', 'count'] as const;
type UnitKind = (typeof UNIT_KINDS)[number];

export function normalizeUnitType(type: unknown): UnitKind | null {
  const word = typeof type === 'string' ? type.trim().toLowerCase() : '';
  return word === 'weight' ? 'mass' : (UNIT_KINDS.find((kind) => kind === word) ?? null);
}

/** What is measured sells in fractions, what is counted doesn't. */
export function defaultFractionalForUnitType(type: unknown): boolean {
  const kind = normalizeUnitType(type);
  return kind !== null && kind !== 'count';
}
