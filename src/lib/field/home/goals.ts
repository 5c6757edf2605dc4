/*
 * Derives three branches of the home model from rows and totals that the caller has already
 * gathered. Goals are settled first: resolveTargetGoals merges the rep's row with the team's, and
 * deriveTargets sets goals of that shape against the actuals as tiles. deriveFocusProducts and
 * bucketMixSlices depend neither on that nor on each other. The functions keep no state, and the
 * length and label of the month come in through windows.
 */
import { signedCents } from '@/lib/sales/cents';
import type { FieldHomeModel, FieldTargetItem, FocusProductItem } from '../home-model';
import { derivePercentGoal } from '../workdays';
import type { FieldHomeWindows } from './windows';

// The month's goals beside what was reached, the products to push, and what the week's sales were made of.

export interface FieldTargetGoals {
  salesCents: number | null;
  visits: number | null;
  newCustomers: number | null;
  attendancePct: number | null;
  visitsPct: number | null;
  productivePct: number | null;
}

export interface TargetRow extends FieldTargetGoals {
  /** Null for the goals of the whole team. */
  agentUserId: string | null;
}

/** Each goal for itself: what the rep's own row leaves open is the team's. */
export function resolveTargetGoals(rows: readonly TargetRow[], agentUserId: string): FieldTargetGoals {
  // The order decides: the rep's row is asked before the team's, and either may be absent.
  const sources = [rows.find((row) => row.agentUserId === agentUserId), rows.find((row) => row.agentUserId === null)];
  // 0 is a goal and wins over the team's, while null, NaN or a negative value falls through: own
  // visits null and team 120 give 120, own 0 gives 0.
  const goal = (name: keyof FieldTargetGoals) =>
    sources.map((row) => row?.[name]).find((value): value is number => Number.isFinite(value) && Number(value) >= 0) ??
    null;
  return {
    salesCents: goal('salesCents'),
    visits: goal('visits'),
    newCustomers: goal('newCustomers'),
    attendancePct: goal('attendancePct'),
    visitsPct: goal('visitsPct'),
    productivePct: goal('productivePct'),
  };
}

/**
 * 300 in a month of 30 days gives 70. The lower bound of 1 keeps a month length of 0 from dividing
 * by zero.
 */
const weeklyShare = (monthly: number, daysInMonth: number) => Math.round((monthly * 7) / Math.max(1, daysInMonth));

export function visitCountTargetForWindow(monthlyVisits: number | null, daysInMonth: number): number | null {
  // A span of 7 days or fewer keeps the whole number, since a weekly share of it would be no
  // smaller.
  if (monthlyVisits === null || daysInMonth <= 7) return monthlyVisits;
  return weeklyShare(monthlyVisits, daysInMonth);
}

export interface TargetActuals {
  weeklySalesCents: number;
  monthlySalesCents: number;
  monthlyVisits: number;
  monthlyNewCustomers: number;
  weeklyAttendancePct: number;
  monthlyAttendancePct: number;
  /** Null when nothing was planned. */
  weeklyVisitsPct: number | null;
  monthlyVisitsPct: number | null;
  weeklyProductivePct: number;
  monthlyProductivePct: number;
}

export function deriveTargets(month: {
  windows: Pick<FieldHomeWindows, 'daysInMonth' | 'monthLabel'>;
  goals: FieldTargetGoals;
  actuals: TargetActuals;
}): FieldHomeModel['targets'] {
  const { windows, goals, actuals } = month;
  // An unset goal becomes 0 here and null again in its tile, which drops the weekly tile. The same
  // happens to a goal so small that its share rounds to 0, although its monthly tile stays.
  const weeklySales = goals.salesCents === null ? 0 : weeklyShare(goals.salesCents, windows.daysInMonth);
  // One percentage goal serves both the week's and the month's tile, because a percentage needs no
  // share by days.
  const [attendance, visits, productive] = [goals.attendancePct, goals.visitsPct, goals.productivePct].map(
    derivePercentGoal,
  );
  type Tile = [string, string, FieldTargetItem['unit'], actual: number | null, goal: number | null | undefined];
  const tiles: Tile[] = [
    ['weekly_sales', 'Weekly Sales', 'cents', actuals.weeklySalesCents, weeklySales > 0 ? weeklySales : null],
    ['monthly_sales', 'Monthly Sales', 'cents', actuals.monthlySalesCents, goals.salesCents],
    ['monthly_visits', 'Visits Month', 'count', actuals.monthlyVisits, goals.visits],
    ['monthly_new_customers', 'New Shops', 'count', actuals.monthlyNewCustomers, goals.newCustomers],
    ['weekly_attendance_pct', 'Attendance Week', 'percent', actuals.weeklyAttendancePct, attendance],
    ['monthly_attendance_pct', 'Attendance Month', 'percent', actuals.monthlyAttendancePct, attendance],
    ['weekly_visits_pct', 'Visits % Week', 'percent', actuals.weeklyVisitsPct, visits],
    ['monthly_visits_pct', 'Visits % Month', 'percent', actuals.monthlyVisitsPct, visits],
    ['weekly_productive_pct', 'Productive Week', 'percent', actuals.weeklyProductivePct, productive],
    ['monthly_productive_pct', 'Productive Month', 'percent', actuals.monthlyProductivePct, productive],
  ];
  // An actual of 0 keeps its tile, null removes it. The loose comparison also catches an undefined
  // goal.
  const items = tiles.flatMap(([id, label, unit, actual, goal]): FieldTargetItem[] =>
    actual === null || goal == null ? [] : [{ id, label, unit, actual, goal }],
  );
  return { monthLabel: items.length > 0 ? windows.monthLabel : null, items };
}

export interface FocusTargetRow extends Omit<FocusProductItem, 'actual' | 'target'> {
  targetValue: number;
  sortOrder: number;
}

export function deriveFocusProducts(month: {
  windows: Pick<FieldHomeWindows, 'monthLabel'>;
  targets: readonly FocusTargetRow[];
  actuals: ReadonlyMap<string, number>;
}): FieldHomeModel['focusProducts'] {
  const { windows, targets, actuals } = month;
  if (targets.length === 0) return { monthLabel: null, items: [] };
  // Copied first, because sort reorders an array in place and targets belongs to the caller.
  // sortOrder is taken out below so that it doesn't reach the result.
  const items = [...targets]
    .sort((a, b) => a.sortOrder - b.sortOrder)
    .map(({ targetValue, sortOrder, ...item }) => ({
      ...item,
      target: targetValue,
      actual: actuals.get(item.productId) ?? 0,
    }));
  return { monthLabel: windows.monthLabel, items };
}

/**
 * Must differ from every real category id, or that category would be merged into this slice and
 * sorted last.
 */
export const OTHER_MIX_SLICE_ID = 'other';

export interface MixRow {
  categoryId: string | null;
  categoryName: string | null;
  amountCents: number | null;
}

/** Largest first, and last what has no category. */
export function bucketMixSlices(rows: readonly MixRow[]): FieldHomeModel['salesMix'] {
  const slices = new Map<string, { id: string; label: string; amountCents: number }>();
  for (const { categoryId, categoryName, amountCents } of rows) {
    const amount = signedCents(amountCents);
    if (amount === 0) continue;
    // A category needs both id and name; with either missing, the amount goes to Other.
    const [id, label] = categoryId && categoryName ? [categoryId, categoryName] : [OTHER_MIX_SLICE_ID, 'Other'];
    const slice = slices.get(id);
    // Amounts add up per id and the first label seen stays: amounts of 300 and 200 in one category
    // make a slice of 500.
    slices.set(id, { id, label: slice?.label ?? label, amountCents: (slice?.amountCents ?? 0) + amount });
  }
  const isOther = ({ id }: { id: string }) => Number(id === OTHER_MIX_SLICE_ID);
  // The test for Other outranks the amount, so Other with 900 still follows a category with 500.
  const sorted = [...slices.values()].sort((a, b) => isOther(a) - isOther(b) || b.amountCents - a.amountCents);
  return { totalCents: sorted.reduce((sum, slice) => sum + slice.amountCents, 0), slices: sorted };
}
