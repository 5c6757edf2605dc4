/*
 * Checks the figures and words of a rep's home against small fixed inputs. Cases that depend on
 * the time share one constant moment, and their dates are built from local parts, so the expected
 * weekdays and clock times don't depend on the machine's time zone. Several cases run two steps in
 * a row, as the screen needs them: stops are put in order and then worded, and targets are derived
 * from the windows and then worded. Helpers fill in the dull fields, so that a case shows just the
 * values that decide its outcome.
 */
import { expect, it } from 'vitest';
import { bucketMixSlices, deriveTargets, resolveTargetGoals } from './goals';
import { buildCandidatePool, formatPlannedTime, type RouteStopRow, relativeDayLabel, resolveRouteStops } from './stops';
import { buildSparkline, fieldHomeWindows } from './windows';
import { formatDutyCountdown, goalWords, routeStopDetail } from './words';

/**
 * Months count from 0, so this is Wednesday 4 March 2026, 13:00 local time. The week's bars
 * therefore end at index 2, and the weekday names expected below hang on this date.
 */
const now = new Date(2026, 2, 4, 13);

it('draws a bar for each day since Monday, and compares nobody new with the week before', () => {
  const windows = fieldHomeWindows(now);
  // One minute before midnight, local time: the amount has to land on Tuesday even where the ISO
  // text, which is in UTC, already names another date.
  const lateOnTuesday = new Date(2026, 2, 3, 23, 59).toISOString();
  const rows = [{ atIso: lateOnTuesday, cents: 500 }];
  const line = buildSparkline({ rows, windows, hasPriorWeekHistory: false, priorDayMoneyCents: 900 });
  expect(line).toEqual({
    bars: [
      { label: 'Mon', valueCents: 0 },
      { label: 'Tue', valueCents: 500 },
      { label: 'Wed', valueCents: 0 },
    ],
    todayIndex: 2,
    priorDayCents: null,
  });
  // The same 900 comes through once there is a week to compare with, so the null above is due to
  // the flag and not to the amount.
  expect(buildSparkline({ rows, windows, hasPriorWeekHistory: true, priorDayMoneyCents: 900 }).priorDayCents).toBe(900);
});

const stop = (sequence: number, visitedToday = false, soldCents: number | null = null): RouteStopRow => ({
  ...{ id: `s${sequence}`, customerId: `c${sequence}`, sequence, name: 'Shop', placeHint: null },
  ...{ plannedTime: '7:05', visitedToday, soldCents, collectedCents: 0 },
});
/**
 * Joins status and wording in one string, so that a case checks the order of the stops, the choice
 * of the current one and its text together.
 */
const told = (stops: RouteStopRow[], visiting: string | null) =>
  resolveRouteStops(stops, visiting).map((one) => `${one.status}: ${routeStopDetail(one, 'GHS')}`);

it('says "Arrived" only where the rep is', () => {
  // Given out of order on purpose: the results below follow the sequence 1, 2, 3. Stop 1 was
  // visited and sold 0, which reads "No sale"; a null there would read "Visited".
  const stops = [stop(3), stop(1, true, 0), stop(2)];
  expect(told(stops, null)).toEqual(['done: No sale', 'current: Due 07:05', 'upcoming: Due 07:05']);
  // A running visit at the third shop takes "current" away from stop 2, which then waits as
  // "upcoming" although it is the first one left.
  expect(told(stops, 'c3')).toEqual(['done: No sale', 'upcoming: Due 07:05', 'current: Arrived']);
});

it('tells a debt that was collected from a sale', () => {
  const paid = { ...stop(1, true, 0), collectedCents: 32_500 };
  // Both stops collected 32,500 cents. The second also sold 12,500, and a sale is told before a
  // collection. Their sequence is equal, so the stable sort keeps them as given.
  expect(told([paid, { ...paid, soldCents: 12_500 }], null)).toEqual(['done: Collected ₵325.00', 'done: Sold ₵125.00']);
});

it('offers the shops that are left, however many were visited today', () => {
  // Ids 0 to 23 were visited at this very moment, and 24 and 25 never were. The two that are left
  // stand last in the rows, where a cut made in row order could lose them.
  const shop = (id: number) => ({
    ...{ customerId: `c${id}`, name: 'Shop', address: null, latitude: null, longitude: null, avgOrderCents: null },
    ...{ balanceCents: 0, phone: null, partyType: null, lastVisitAt: id < 24 ? now.toISOString() : null },
  });
  const rows = Array.from({ length: 26 }, (_, id) => shop(id));
  const left = buildCandidatePool({ rows, nowMs: now.getTime() }).filter(({ isVisitedToday }) => !isVisitedToday);
  expect(left.map(({ customerId }) => customerId)).toEqual(['c24', 'c25']);
});

// Seconds are dropped, a whole instant is read as local time, and text that is neither gives null.
it.each([
  ['7:05', '07:05'],
  ['14:30:00', '14:30'],
  [new Date(2026, 2, 4, 9, 5).toISOString(), '09:05'],
  ['soon', null],
  [null, null],
])('a planned time of %s reads %s', (planned, shown) => expect(formatPlannedTime(planned)).toBe(shown));

// Whole calendar days decide, not hours: a later date still reads "Today", 23:00 the evening
// before is "Yesterday" though just 14 hours ago, six days back gives the weekday, and eight give
// the date.
it.each([
  [new Date(2026, 2, 5), 'Today'],
  [new Date(2026, 2, 3, 23), 'Yesterday'],
  [new Date(2026, 1, 26), 'Thursday'],
  [new Date(2026, 1, 24), '24 Feb'],
])('a last visit on %s was %s', (at, label) => expect(relativeDayLabel(at.toISOString(), now.getTime())).toBe(label));

const NO_GOALS = {
  ...{ salesCents: null, visits: null, newCustomers: null },
  ...{ attendancePct: null, visitsPct: null, productivePct: null },
};

it('takes from the team what a rep’s own goals leave open or spoil', () => {
  const team = { ...NO_GOALS, agentUserId: null, visits: 70, salesCents: 500 };
  // A goal of -1 is no usable goal, so the team's 70 visits stand in, while the rep's own 900 wins
  // over the team's 500.
  const own = { ...NO_GOALS, agentUserId: 'me', visits: -1, salesCents: 900 };
  expect(resolveTargetGoals([team, own], 'me')).toEqual({ ...NO_GOALS, visits: 70, salesCents: 900 });
});

it('shows a goal only where there is something to measure', () => {
  const actuals = {
    ...{ weeklySalesCents: 0, monthlySalesCents: 0, monthlyVisits: 58, monthlyNewCustomers: 0 },
    ...{ weeklyAttendancePct: 0, monthlyAttendancePct: 87.25, weeklyVisitsPct: null, monthlyVisitsPct: null },
    ...{ weeklyProductivePct: 0, monthlyProductivePct: 0 },
  };
  // The goal for visitsPct has no item because both its actuals are null. Productive has actuals
  // of 0 but no goal, so it is left out too. An actual of 0 with a goal does count as measured.
  const goals = { ...NO_GOALS, salesCents: 1, visits: 70, attendancePct: 90, visitsPct: 80 };
  const { items } = deriveTargets({ windows: fieldHomeWindows(now), goals, actuals });
  expect(items.map(({ id }) => id)).toEqual([
    ...['monthly_sales', 'monthly_visits', 'weekly_attendance_pct', 'monthly_attendance_pct'],
  ]);
  // 70 - 58 leaves 12 visits, and 90 - 87.25 = 2.75 is written with one decimal as 2.8.
  expect(items.map((item) => goalWords(item, 'GHS').rest)).toEqual([
    ...[expect.stringContaining('to goal'), '12 visits left', '90% to goal', '2.8% to goal'],
  ]);
});

// 950,000 cents are 9,500 units and stay written out; 1,250,000 are 12,500 and become 12.5k. The
// goal is shortened from 1,000 units on, hence 27.4k in each case.
it.each([
  ['XOF', 950_000, 'F\u00a0CFA\u00a09\u00a0500 / 27.4k'],
  ['XOF', 1_250_000, 'F\u00a0CFA\u00a012.5k / 27.4k'],
  ['GHS', 950_000, '₵9,500 / 27.4k'],
])('writes a goal in %s as money is written there', (currency, cents, text) => {
  const item = { id: 'monthly_sales', label: 'Monthly Sales', unit: 'cents', actual: cents, goal: 2_740_000 } as const;
  const { actual, goal } = goalWords(item, currency);
  expect(`${actual} / ${goal}`).toBe(text);
});

it('puts what has no category last, however much it is', () => {
  // The slice without a name is the largest, yet it comes last as "Other". Soap with 0 gets no
  // slice, and the total is 900 + 100 + 300.
  const mix = bucketMixSlices([
    { categoryId: 'a', categoryName: null, amountCents: 900 },
    { categoryId: 'b', categoryName: 'Rice', amountCents: 100 },
    { categoryId: 'c', categoryName: 'Oil', amountCents: 300 },
    { categoryId: 'd', categoryName: 'Soap', amountCents: 0 },
  ]);
  expect(mix.slices.map(({ label }) => label)).toEqual(['Oil', 'Rice', 'Other']);
  expect(mix.totalCents).toBe(1300);
});

it('counts down to the end of the time to undo', () => {
  // 245 seconds are 4 minutes and 5 seconds. At the very end nothing is left, and the text is
  // empty rather than "0:00".
  const until = new Date(now.getTime() + 245_000).toISOString();
  expect([formatDutyCountdown(until, now.getTime()), formatDutyCountdown(until, now.getTime() + 245_000)]).toEqual([
    ...['4:05', ''],
  ]);
});
