/*
 * Turns totals per cashier and day into a ranked table with sparklines, and words the change in
 * net against an earlier period. A short period is first widened with `sparklineDatesForRange`,
 * and `buildCashierPerformance` then needs totals that span both sets of dates. It keeps two
 * tallies in one pass: one by cashier for the period's figures, one by cashier and day for the
 * series.
 */
import { addCalendarDay } from '@/lib/dates/calendar-date';
import { sumCents } from '@/lib/sales/cents';
import { listBusinessDates } from '../business-range';
import type { CashierTotal } from '../day-close/totals';
import { addUp, averageCents, type DayTotal, largestFirst, sharePct } from './totals';

const UNASSIGNED = 'unassigned';
const SPARKLINE_DAYS = 7;

export interface CashierPerformanceRow extends CashierTotal {
  atvCents: number;
  /** Of the period's net. Returns lower that and are nobody's, so shares may add up to more than 100. */
  sharePct: number;
  series: number[];
  rank: number;
  unassigned: boolean;
}

/** A short period shows the week that it ends. */
export function sparklineDatesForRange(dates: readonly string[]): readonly string[] {
  // One day on the 10th gives the 4th to the 10th, as `1 - 7` steps back six days. An empty period
  // has no last day to count from and stays empty.
  const last = dates.at(-1);
  return !last || dates.length >= SPARKLINE_DAYS
    ? dates
    : listBusinessDates(addCalendarDay(last, 1 - SPARKLINE_DAYS), last);
}

interface CashierInput {
  /** Of the period and of the sparkline's days. */
  totals: readonly DayTotal[];
  dates: readonly string[];
  sparklineDates: readonly string[];
}

/** Counts as the day close does: a cashier's sales, before returns. */
export function buildCashierPerformance({ totals, dates, sparklineDates }: CashierInput): CashierPerformanceRow[] {
  const days = new Set(dates);
  const cashiers = new Map<string, CashierTotal>();
  const daily = new Map<string, { netCents: number }>();
  for (const { date, isReturn, txCount, netCents, ...who } of totals) {
    if (isReturn) continue;
    const cashierId = who.cashierId || UNASSIGNED;
    addUp(daily, `${cashierId} ${date}`, { netCents }, ['netCents']);
    // The day's figure is added above this check, since a sparkline may reach back before the
    // period. Below it, those days would show as zero.
    if (!days.has(date)) continue;
    addUp(cashiers, cashierId, { cashierId, cashierName: who.cashierName || 'Unassigned', txCount, netCents }, [
      'txCount',
      'netCents',
    ]);
  }
  // Returns stay in here, unlike in the loop: with sales of 1000 and returns of -200 the base is
  // 800, and a cashier who made all the sales has 125%.
  const base = sumCents(totals, (total) => (days.has(total.date) ? total.netCents : 0));
  return largestFirst(cashiers.values()).map((cashier, at) => ({
    ...cashier,
    atvCents: averageCents(cashier.netCents, cashier.txCount),
    sharePct: sharePct(cashier.netCents, base),
    series: sparklineDates.map((date) => daily.get(`${cashier.cashierId} ${date}`)?.netCents ?? 0),
    rank: at + 1,
    unassigned: cashier.cashierId === UNASSIGNED,
  }));
}

export const namedCashierCount = (rows: readonly CashierPerformanceRow[]) =>
  rows.filter((row) => !row.unassigned && row.txCount > 0).length;

const COMPARED_WITH: Readonly<Record<string, string>> = {
  today: 'vs yesterday',
  thisWeek: 'vs last week',
  thisMonth: 'vs prev. month',
  lastMonth: 'vs month before',
};

export function formatNetDelta(
  current: number,
  previous: number,
  preset: string,
): { text: string; tone: 'up' | 'down' | 'flat' } | null {
  if (preset === 'all' || (current === 0 && previous === 0)) return null;
  const words = COMPARED_WITH[preset] ?? 'vs prior period';
  if (previous === 0) return { text: `New ${words}`, tone: 'up' };
  // Dividing by the absolute value keeps the size positive where the earlier net was below zero:
  // -200 to -100 gives 50, and the arrow comes from comparing the two.
  const size = (Math.abs(current - previous) * 100) / Math.abs(previous);
  if (size < 0.05) return { text: `Flat ${words}`, tone: 'flat' };
  const figure = size >= 10 ? Math.round(size) : (Math.round(size * 10) / 10).toFixed(1);
  return current > previous
    ? { text: `↑ ${figure}% ${words}`, tone: 'up' }
    : { text: `↓ ${figure}% ${words}`, tone: 'down' };
}
