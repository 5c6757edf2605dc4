/** What one unit of a product is bought for. */
export interface UnitCost {
  id: string;
  /** Base units in one of this unit. */
  factor: number | null;
  cents: number | null;
}

/** Of a cost above the price beside it. */
export const IS_SAME_UNIT = 'Costs more than it sells for. Are both for the same unit?';

/** Of a price that loses money, once it is saved. */
export const belowCostText = (
  name: string,
  cents: number | null,
  costCents: number | null,
  money: (cents: number) => string,
): string | null =>
  cents !== null && costCents !== null && cents < costCents
    ? `${name} at ${money(cents)} is below the cost of ${money(costCents)}.`
    : null;

/** What so many cents for one unit come to for another. */
export const worthIn = (cents: number, from: number, to: number): number => Math.round((cents * to) / from);

/** The same cost, but for what rounding left. */
export const isWorthTheSame = (a: { factor: number; cents: number }, b: { factor: number; cents: number }): boolean =>
  worthIn(a.cents, a.factor, b.factor) === b.cents || worthIn(b.cents, b.factor, a.factor) === a.cents;

const isCosted = (unit: UnitCost): unit is UnitCost & { factor: number; cents: number } =>
  unit.cents !== null && (unit.factor ?? 0) > 0;

/**
 * New costs of the units that nobody typed one for: where a unit's cost agreed with the old one of a unit whose cost was
 * typed, or where it had none, it follows. So does the cost of a pack whose size is corrected, where it was that of the
 * pieces in it. `typed` names the units that a person decided about, also by leaving them.
 */
export function followingCosts(
  before: readonly UnitCost[],
  now: readonly UnitCost[],
  typed: ReadonlySet<string>,
): Map<string, number> {
  const base = before.filter(isCosted).find(({ factor }) => factor === 1);
  const known = before.flatMap((unit) => {
    // A pack without a cost of its own costs what is in it.
    const paid = { ...unit, cents: unit.cents ?? (base ? worthIn(base.cents, 1, unit.factor ?? 0) : null) };
    return isCosted(paid) ? [paid] : [];
  });
  const changes = now.filter(isCosted).flatMap((unit) => {
    const old = known.find(({ id }) => id === unit.id);
    return typed.has(unit.id) && old?.cents !== unit.cents ? [{ unit, old }] : [];
  });
  const follows = before.flatMap(({ id, factor, cents }) => {
    const size = now.find((unit) => unit.id === id)?.factor ?? 0;
    if (typed.has(id) || !(size > 0)) return [];
    const own = { id, factor, cents };
    const change = changes.find(({ old }) => cents === null || (old && isCosted(own) && isWorthTheSame(own, old)));
    if (change) return [[id, worthIn(change.unit.cents, change.unit.factor, size)] as const];
    const wasThatOfPieces = base && cents === worthIn(base.cents, 1, factor ?? 0);
    return wasThatOfPieces && factor !== size ? [[id, worthIn(base.cents, 1, size)] as const] : [];
  });
  return new Map(follows);
}

/** All costs that are new where these were typed. A unit without a cost of its own had that of what is in it. */
export function costsAfter(before: readonly UnitCost[], typed: ReadonlyMap<string, number>): Map<string, number> {
  const known = before.find(isCosted);
  const old = before.map((unit) =>
    known && unit.cents === null && typed.has(unit.id)
      ? { ...unit, cents: worthIn(known.cents, known.factor, unit.factor ?? 0) }
      : unit,
  );
  const now = before.map((unit) => ({ ...unit, cents: typed.get(unit.id) ?? unit.cents }));
  return new Map([...followingCosts(old, now, new Set(typed.keys())), ...typed]);
}
