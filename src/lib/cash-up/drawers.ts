import { countsCash, isAtWork, type ShiftMember } from './end-shift';

export interface DrawerOwner {
  userId: string;
  name: string | null;
}

export interface CashHolder extends DrawerOwner, ShiftMember {
  cashUpEnabledForCashiers: unknown;
  /** What no count has covered, and how much of it is of today. */
  heldCents: number;
  todayCents: number;
  /** Has begun their day, as far as this device knows, and not counted since. */
  hasStarted: boolean;
}

/**
 * Out of whose drawer somebody may pay cash back who counts none of their own, the likeliest first: a cashier's, that of
 * whoever made the sale if they hold cash today, else of who sells today. Empty for whoever pays out of their own count.
 */
export function drawersToPayFrom(
  people: readonly CashHolder[],
  actor: DrawerOwner,
  sellerId: string | null,
): DrawerOwner[] {
  const atWork = people.filter(isAtWork);
  if (atWork.some((one) => one.userId === actor.userId && countsCash(one))) return [];
  const rankOf = (one: CashHolder) => {
    const [isSeller, isRep] = [one.userId === sellerId, one.role?.toLowerCase() === 'agent'];
    if (isSeller && !isRep && one.todayCents > 0) return 0;
    if (countsCash(one) && !isRep) return one.todayCents > 0 || one.hasStarted ? 1 : 2;
    // A rep has it with them, away from here.
    return isSeller ? 4 : null;
  };
  const others = atWork.flatMap((one) => {
    // Before their first sale a cashier pays it out of the change.
    const rank = one.heldCents > 0 || one.hasStarted ? rankOf(one) : null;
    return rank === null || (one.userId === actor.userId && rank > 0) ? [] : { ...one, rank };
  });
  const own = others.some(({ userId }) => userId === actor.userId) ? [] : [{ ...actor, rank: 3, todayCents: 0 }];
  return [...others, ...own]
    .sort((a, b) => a.rank - b.rank || b.todayCents - a.todayCents)
    .map(({ userId, name }) => ({ userId, name }));
}
