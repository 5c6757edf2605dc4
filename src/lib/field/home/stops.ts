/*
 * Turns rows of stops and shops into what the home shows of them: the route in order with one
 * state for each stop, and a limited pool of shops to go to next. Both paths work on copies and
 * take the current moment or the running visit as an argument, so the same input gives the same
 * result. Days are compared by the device's calendar. The label "Today" has a second role: the
 * pool uses it to decide who was visited already, so its wording and that test have to change
 * together.
 */
import { MONTHS } from '@/lib/dates/date-only';
import { trimmedText } from '@/lib/values/words';
import type { FieldRouteStop, NextStopShop } from '../home-model';
import { NEXT_STOP_LIMIT, type NextStopSource } from '../next-stop';

// The day's route, and the shops among which a rep chooses the next one.

const WEEKDAY_NAMES = ['Sunday', 'Monday', 'Tuesday', 'Wednesday', 'Thursday', 'Friday', 'Saturday'];
const HINT_LENGTH = 48;

/** "07:05", also of a whole instant. */
export function formatPlannedTime(planned: string | null | undefined): string | null {
  const text = trimmedText(planned);
  // Only the start is matched, so "14:30:00" loses its seconds. An ISO instant starts with a
  // four-digit year, doesn't match, and goes on to be read as a date below.
  const [, hours, minutes] = /^(\d{1,2}):(\d\d)/.exec(text ?? '') ?? [];
  if (hours && minutes) return `${hours.padStart(2, '0')}:${minutes}`;
  // NaN makes the date invalid. A null passed on instead would be read as the start of 1970 and
  // give a clock time.
  const at = new Date(text ?? Number.NaN);
  if (Number.isNaN(at.getTime())) return null;
  return [at.getHours(), at.getMinutes()].map((part) => String(part).padStart(2, '0')).join(':');
}

const midnightOf = (date: Date) => new Date(date.getFullYear(), date.getMonth(), date.getDate()).getTime();

/** "Yesterday", "Tuesday" or "5 Mar". */
export function relativeDayLabel(iso: string | null | undefined, nowMs: number): string | null {
  const at = new Date(trimmedText(iso) ?? Number.NaN);
  if (Number.isNaN(at.getTime())) return null;
  // Where the clocks change, two midnights are 23 or 25 hours apart. Rounding turns 23 / 24 = 0.96
  // into 1 day, where cutting off would give 0.
  const days = Math.round((midnightOf(new Date(nowMs)) - midnightOf(at)) / 86_400_000);
  // An instant on a later date gives a negative number and is told as today as well.
  if (days <= 0) return 'Today';
  if (days === 1) return 'Yesterday';
  // Seven days back has the same weekday as today, so from there on the date is written instead.
  return days < 7 ? (WEEKDAY_NAMES[at.getDay()] ?? null) : `${at.getDate()} ${MONTHS[at.getMonth()]}`;
}

/**
 * A longer address is cut to 47 characters plus the ellipsis, so the hint never exceeds 48; blank
 * text is left to trimmedText.
 */
export function placeHintFromAddress(address: string | null | undefined): string | null {
  const text = trimmedText(address);
  return text && text.length > HINT_LENGTH ? `${text.slice(0, HINT_LENGTH - 1)}…` : text;
}

export interface RouteStopRow extends Omit<FieldRouteStop, 'timeLabel' | 'status' | 'isVisiting'> {
  plannedTime: string | null;
  /** A visit there has ended today. */
  visitedToday: boolean;
}

/** Without a running visit, the first stop that is left is the next one. */
export function resolveRouteStops(stops: readonly RouteStopRow[], activeCustomerId: string | null): FieldRouteStop[] {
  // Sorting changes an array in place, so the caller's list is copied first.
  const sorted = [...stops].sort((a, b) => a.sequence - b.sequence);
  const isVisiting = (stop: RouteStopRow) => activeCustomerId !== null && stop.customerId === activeCustomerId;
  // Stays undefined while the active customer is on the route, and also when every stop was
  // visited. An active customer who isn't on the route doesn't hold back the next stop.
  const next = sorted.some(isVisiting) ? undefined : sorted.find((stop) => !stop.visitedToday);
  const statusOf = (stop: RouteStopRow) => {
    // Comes before the test for "done": a shop that was visited today and is being visited again
    // is current. The next stop is compared as an object, so it is exactly one row even if a
    // customer is on the route twice.
    if (isVisiting(stop) || stop === next) return 'current';
    return stop.visitedToday ? 'done' : 'upcoming';
  };
  return sorted.map((stop) => {
    // Takes out the two fields that exist just to work out the time label and the status, so they
    // don't reach the model.
    const { plannedTime, visitedToday, ...shown } = stop;
    return {
      ...shown,
      timeLabel: formatPlannedTime(plannedTime),
      status: statusOf(stop),
      isVisiting: isVisiting(stop),
    };
  });
}

export interface ShopCandidateRow {
  customerId: string;
  name: string;
  address: string | null;
  latitude: number | null;
  longitude: number | null;
  avgOrderCents: number | null;
  balanceCents: number;
  phone: string | null;
  partyType: string | null;
  lastVisitAt: string | null;
}

/** The day's route, or the rep's whole book where there is none. */
export const selectCarouselMembers = (from: {
  today: readonly ShopCandidateRow[];
  book: readonly ShopCandidateRow[];
}): { source: NextStopSource; members: ShopCandidateRow[] } =>
  from.today.length > 0 ? { source: 'today', members: [...from.today] } : { source: 'book', members: [...from.book] };

export type RouteByCustomer = ReadonlyMap<string, { sequence: number; timeLabel: string | null }>;

const finiteOrNull = (value: number | null) => (Number.isFinite(value) ? value : null);

/**
 * Drops repeated customers, puts those not visited today first and cuts to the limit after that;
 * cutting earlier could leave a pool of shops that are done. Within both groups the order of the
 * rows is kept. Distance and badge are left null here.
 */
export function buildCandidatePool(pool: {
  rows: readonly ShopCandidateRow[];
  routeByCustomerId?: RouteByCustomer;
  nowMs: number;
  limit?: number;
}): NextStopShop[] {
  const { rows, routeByCustomerId, nowMs, limit = NEXT_STOP_LIMIT } = pool;
  const byCustomer = new Map<string, ShopCandidateRow>();
  // The first row of a customer wins, and rows with an empty id are dropped. A Map gives its
  // values back in the order they were added.
  for (const row of rows) if (row.customerId && !byCustomer.has(row.customerId)) byCustomer.set(row.customerId, row);
  const shops = [...byCustomer.values()].map((row) => ({
    row,
    lastVisitLabel: relativeDayLabel(row.lastVisitAt, nowMs),
  }));
  const isVisited = ({ lastVisitLabel }: (typeof shops)[number]) => lastVisitLabel === 'Today';
  // Nobody goes there next: the room is for those that are left.
  const leftFirst = [...shops.filter((shop) => !isVisited(shop)), ...shops.filter(isVisited)];
  // A negative limit would make slice count from the end, so it is raised to 0, which gives an
  // empty pool.
  return leftFirst.slice(0, Math.max(0, limit)).map(({ row, lastVisitLabel }) => {
    const route = routeByCustomerId?.get(row.customerId);
    // Null has to be kept apart from the rounding below, since Math.round(null) is 0 and would
    // claim an average of nothing.
    const average = finiteOrNull(row.avgOrderCents);
    return {
      customerId: row.customerId,
      name: row.name,
      placeHint: placeHintFromAddress(row.address),
      latitude: finiteOrNull(row.latitude),
      longitude: finiteOrNull(row.longitude),
      avgOrderCents: average === null ? null : Math.round(average),
      balanceCents: finiteOrNull(row.balanceCents) ?? 0,
      contactName: row.partyType === 'person' ? row.name : null,
      phone: trimmedText(row.phone),
      lastVisitLabel,
      isVisitedToday: lastVisitLabel === 'Today',
      routeSequence: route?.sequence ?? null,
      plannedTimeLabel: route?.timeLabel ?? null,
      distanceMeters: null,
      badge: null,
    };
  });
}
