/*
 * Pins down the date helpers by tables of inputs and results: preset ranges, day bounds, parsing,
 * formatting and grouping. Where today matters a fixed `now` is passed, so the results don't hang
 * on when the tests run. Picked days are compared through `calendarYmd`, which reads the same
 * device clock that `dateFromCalendarYmd` writes, so the runner's own zone doesn't matter there
 * either.
 */
import { expect, it } from 'vitest';
import { calendarYmd, dateFromCalendarYmd } from './calendar-date';
import { compareDateGroupKeys, groupItemsByDate, parseDisplayCalendarKey } from './date-groups';
import { createStoreDatePresetRange, createWholePresetRange, toStoreFilterInstants } from './date-range';
import { formatStoreDate, formatStoreDateTime, parseStoreInstant } from './store-instant';

// Lagos is an hour ahead of UTC, so 23:30 is already the next day there, while an unknown zone
// falls back to Accra. 10 March 2024 is a Sunday and still belongs to the week of Monday the 4th.
// "custom" has no case of its own and gets last month's days.
it.each([
  ['today', '2024-12-31T23:30Z', 'Africa/Lagos', '2025-01-01', '2025-01-01'],
  ['today', '2024-12-31T23:30Z', 'Nowhere/Known', '2024-12-31', '2024-12-31'],
  ['thisWeek', '2024-03-10T12:00Z', null, '2024-03-04', '2024-03-10'],
  ['thisWeek', '2024-03-11T12:00Z', null, '2024-03-11', '2024-03-11'],
  ['lastWeek', '2024-03-10T12:00Z', null, '2024-02-26', '2024-03-03'],
  ['thisMonth', '2024-03-10T12:00Z', null, '2024-03-01', '2024-03-10'],
  ['lastMonth', '2024-03-01T12:00Z', null, '2024-02-01', '2024-02-29'],
  ['custom', '2024-01-15T12:00Z', null, '2023-12-01', '2023-12-31'],
  ['last30Days', '2024-03-10T12:00Z', null, '2024-02-10', '2024-03-10'],
  ['thisYear', '2024-03-10T12:00Z', null, '2024-01-01', '2024-03-10'],
  ['all', '2024-03-10T12:00Z', null, null, null],
])('counts %s at %s in %s from %s to %s', (preset, now, zone, ...days) => {
  const range = createStoreDatePresetRange(preset, zone, new Date(now));
  expect([range.startDate, range.endDate].map((day) => day && calendarYmd(day))).toEqual(days);
});

// February's end is found by going 31 days on from the 1st, to 3 March, and then to the day before
// 1 March. "today" and "lastMonth" keep the end they had.
it.each([
  ['thisWeek', '2024-03-27T12:00Z', '2024-03-25', '2024-03-31'],
  ['thisMonth', '2024-02-01T12:00Z', '2024-02-01', '2024-02-29'],
  ['thisMonth', '2024-12-31T12:00Z', '2024-12-01', '2024-12-31'],
  ['thisYear', '2024-03-10T12:00Z', '2024-01-01', '2024-12-31'],
  ['today', '2024-03-10T12:00Z', '2024-03-10', '2024-03-10'],
  ['lastMonth', '2024-03-10T12:00Z', '2024-02-01', '2024-02-29'],
])('goes to the last day of %s at %s where it is asked for whole', (preset, now, ...days) => {
  const { startDate, endDate } = createWholePresetRange(preset, null, new Date(now));
  expect([startDate, endDate].map((day) => day && calendarYmd(day))).toEqual(days);
});

// London's day has 23 hours here and Havana's 25; Kolkata's begins at 18:30 UTC of the day before.
it.each([
  ['Africa/Accra', '2024-03-05', '2024-03-05T00:00:00.000Z', '2024-03-05T23:59:59.999Z'],
  ['Asia/Kolkata', '2024-03-05', '2024-03-04T18:30:00.000Z', '2024-03-05T18:29:59.999Z'],
  ['Europe/London', '2024-03-31', '2024-03-31T00:00:00.000Z', '2024-03-31T22:59:59.999Z'],
  // Midnight is skipped on the first of these days, and comes twice on the second.
  ['Africa/Cairo', '2024-04-26', '2024-04-25T22:00:00.000Z', '2024-04-26T20:59:59.999Z'],
  ['America/Havana', '2024-11-03', '2024-11-03T04:00:00.000Z', '2024-11-04T04:59:59.999Z'],
])('bounds a day in %s, %s', (zone, ymd, ...bounds) => {
  const day = dateFromCalendarYmd(ymd);
  const { startDate, endDate } = toStoreFilterInstants(day, day, zone);
  expect([startDate?.toISOString(), endDate?.toISOString()]).toEqual(bounds);
});

// A time after a blank and without a zone counts as UTC, and digits beyond milliseconds are
// dropped.
it.each([
  ['2024-03-05 14:07:00+00', '2024-03-05T14:07:00.000Z'],
  ['2024-03-05 14:07:00.123456 +0530', '2024-03-05T08:37:00.123Z'],
  ['2024-03-05 14:07:00', '2024-03-05T14:07:00.000Z'],
  ['2024-03-05', '2024-03-05T00:00:00.000Z'],
  ['Order 12', undefined],
  [' ', undefined],
])('reads the time "%s"', (text, instant) => {
  expect(parseStoreInstant(text)?.toISOString()).toBe(instant);
});

it("writes times by the outlet's clock", () => {
  expect(formatStoreDateTime('2024-09-05T23:07:00Z', 'Africa/Lagos')).toBe('06 Sep 2024, 00:07');
  expect([null, 'soon'].map((value) => formatStoreDate(value, null))).toEqual(['N/A', 'soon']);
});

const now = new Date('2025-06-10T08:00Z');

// Without `now` the marker can't be resolved, so the written day stands, with the year 0000.
it.each([
  ['Tue, 5th March 2024', undefined, '2024-03-05'],
  ['March 5 2024', undefined, '2024-03-05'],
  ['5 Mar.', now, '2025-03-05'],
  ['05 Mar (Yesterday)', now, '2025-06-09'],
  ['05 Mar (Yesterday)', undefined, '0000-03-05'],
  ['5 Foo 2024', now, null],
  ['2024-03-05', now, null],
])('reads the written date "%s"', (text, at, key) => {
  expect(parseDisplayCalendarKey(text, at)).toBe(key);
});

it('files items under their business days, newest first and undated last', () => {
  // In Lagos 23:30 UTC on the 9th is 00:30 on the 10th, so items 2 and 3 share a day and sum to
  // 200 + 300.
  const times = [null, '2025-06-09 10:00:00', '2025-06-09T23:30:00Z', '2025-06-10T07:00:00Z'];
  const entries = groupItemsByDate(
    [0, 1, 2, 3],
    (index) => times[index],
    String,
    now,
    (index) => index * 100,
    'Africa/Lagos',
  );
  expect(
    entries.map((entry) => (entry.type === 'row' ? entry.item : `${entry.title}: ${entry.count}, ${entry.sumCents}`)),
  ).toEqual(['10 Jun 2025 (Today): 2, 500', 3, 2, '09 Jun 2025 (Yesterday): 1, 100', 1, 'Unknown date: 1, 0', 0]);
  const keys = ['06 Mar 2024 (Today)', '2024-03-05', 'later', 'unknown'];
  // Reversed first, so that a comparison that changes nothing would fail.
  expect([...keys].reverse().sort(compareDateGroupKeys)).toEqual(keys);
});
