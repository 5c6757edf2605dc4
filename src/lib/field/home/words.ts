/*
 * Puts numbers into the short texts of the home's panels: stops, goals, focus products and the
 * clock of a duty. Amounts arrive in cents and are rounded to whole units for goals, while stops
 * and products show them through formatCurrency. A goal and a focus product yield the same set of
 * words, so one panel layout can serve both. What is left to do is worked out from the raw numbers
 * and not from rounded text, so "Target met" appears when nothing at all remains.
 */
import { formatCurrency, getCurrencySymbol, leadOf, moneyWithSign } from '@/lib/money';
import { formatFocusQty } from '@/lib/quantities/sellable-units';
import { clampProgress, remainingToGoal } from '../home-figures';
import type { FieldRouteStop, FieldTargetItem, FocusProductItem } from '../home-model';

// What the panels of a rep's home say of one stop, one goal and one product.

type Currency = string | null | undefined;

/**
 * The order of the tests matters: a running visit hides what was sold so far, and a sale hides a
 * collection. A soldCents of null gives "Visited", whereas 0 goes on to "Collected" or "No sale".
 */
export function routeStopDetail(stop: FieldRouteStop, currency: Currency): string {
  if (stop.isVisiting) return 'Arrived';
  if (stop.status !== 'done') return stop.timeLabel ? `Due ${stop.timeLabel}` : 'Not scheduled';
  if (stop.soldCents === null) return 'Visited';
  if (stop.soldCents > 0) return `Sold ${formatCurrency(stop.soldCents, currency)}`;
  return stop.collectedCents > 0 ? `Collected ${formatCurrency(stop.collectedCents, currency)}` : 'No sale';
}

export const ROUTE_STOP_STATES = { done: 'Done', current: 'Current', upcoming: 'Upcoming' } as const;

/**
 * One decimal, dropped if it is zero: 12,500 gives 12.5k and 27,000 gives 27k.
 */
const inThousands = (units: number) => `${(units / 1000).toFixed(1).replace(/\.0$/, '')}k`;

/** The goal beside it needs no sign, and is short from a thousand on. */
const goalInUnits = (cents: number): string => {
  const units = Math.round(cents / 100);
  return Math.abs(units) >= 1000 ? inThousands(units) : String(units);
};

/**
 * The actual amount is written out up to 9,999 units. Rounding comes before the choice, so 999,950
 * cents become 10,000 units and read 10k. The ending ".00" is cut because whole units have no
 * decimals to show.
 */
function moneyInUnits(cents: number, currency: Currency): string {
  const [sign, units] = [getCurrencySymbol(currency), Math.round(cents / 100)];
  return Math.abs(units) >= 10_000
    ? leadOf(sign) + inThousands(units)
    : moneyWithSign(sign, units).replace(/\.00$/, '');
}

/**
 * Whole numbers stay bare and others get one decimal: 90 gives 90%, 87.25 gives 87.3%.
 */
const percentOf = (value: number) => `${Number.isInteger(value) ? value : value.toFixed(1)}%`;

export interface GoalWords {
  percent: number;
  actual: string;
  goal: string;
  rest: string;
}

/**
 * The unit decides how numbers are written, and the id decides just the wording of what is left.
 * Money left is written like the actual amount, with its sign; the goal goes without one.
 */
export function goalWords({ id, unit, actual, goal }: FieldTargetItem, currency: Currency): GoalWords {
  const actualText = (value: number) => {
    if (unit === 'cents') return moneyInUnits(value, currency);
    return unit === 'percent' ? percentOf(value) : String(Math.round(value));
  };
  const rest = remainingToGoal(actual, goal);
  const restOf = () => {
    // Tested first, so that a goal that was met isn't told as "0 visits left".
    if (rest === 0) return 'Target met';
    if (id === 'monthly_visits') return `${Math.round(rest)} visits left`;
    if (id === 'monthly_new_customers') return `${Math.round(rest)} new shops left`;
    return `${actualText(rest)} to goal`;
  };
  return {
    percent: Math.round(clampProgress(actual, goal) * 100),
    actual: actualText(actual),
    goal: unit === 'cents' ? goalInUnits(goal) : actualText(goal),
    rest: restOf(),
  };
}

export function focusProductWords(item: FocusProductItem, currency: Currency): GoalWords & { caption: string } {
  const isRevenue = item.metricType === 'revenue';
  const text = (value: number) =>
    isRevenue ? formatCurrency(value, currency) : formatFocusQty(value, item.conversionFactor, item.uomName);
  // Going over the target leaves 0, not a negative rest: 12 of 10 reads "Target met".
  const rest = Math.max(0, item.target - item.actual);
  // A unit name is used where it holds more than one piece; with a factor of 1 the caption is
  // "Units".
  const unit = item.uomName && item.conversionFactor > 1 ? item.uomName : 'Units';
  return {
    caption: isRevenue ? 'Revenue' : unit,
    percent: Math.round(clampProgress(item.actual, item.target) * 100),
    actual: text(item.actual),
    goal: text(item.target),
    rest: rest === 0 ? 'Target met' : `${text(rest)} to go`,
  };
}

/** "1 h 05 min" */
export function formatDutyElapsed(startedAt: string | null | undefined, nowMs: number): string {
  // A missing or unreadable start becomes NaN, which survives the arithmetic and is caught on the
  // next line.
  const minutes = Math.floor((nowMs - Date.parse(startedAt ?? '')) / 60_000);
  if (Number.isNaN(minutes)) return '';
  // A start that lies ahead, as when two clocks differ, counts as 0 minutes. 65 minutes give 1 and
  // 5, written "1 h 05 min".
  const [hours, rest] = [Math.floor(Math.max(0, minutes) / 60), Math.max(0, minutes) % 60];
  return hours > 0 ? `${hours} h ${String(rest).padStart(2, '0')} min` : `${rest} min`;
}

/** "4:05" until that moment; empty once it has passed. */
export function formatDutyCountdown(untilIso: string | null | undefined, nowMs: number): string {
  // Rounded up, so the last fraction of a second still shows 0:01 and the text empties exactly at
  // the end. An unreadable moment gives NaN, which isn't above 0, and so gives empty text too.
  const seconds = Math.ceil((Date.parse(untilIso ?? '') - nowMs) / 1000);
  return seconds > 0 ? `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, '0')}` : '';
}
