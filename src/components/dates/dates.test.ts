// @vitest-environment jsdom
import { expect, it } from 'vitest';
import { calendarYmd, formatAnchorDate } from '@/lib/dates/calendar-date';
import { formatDateOnly, formatDisplayDate } from '@/lib/dates/date-only';
import { INTERVAL_SELECT_STANDARD_IDS, intervalSelectLabel, intervalSelectOptions } from '@/lib/dates/interval-select';
import { intervalMenuItems } from './IntervalSelect';

// Relies on the order of the standard ids: `all` and `today` come first, and `custom` last with
// its separator before it.
it('marks the chosen period, and sets the custom range apart', () => {
  const items = intervalMenuItems(intervalSelectOptions(INTERVAL_SELECT_STANDARD_IDS), 'today', () => {});
  expect(items.map(({ key, icon }) => [key, icon]).slice(0, 2)).toEqual([
    ['all', undefined],
    ['today', 'checkmark'],
  ]);
  expect(items.slice(-2)).toMatchObject([{ type: 'separator' }, { key: 'custom', icon: 'calendar-outline' }]);
});

// A known id has its name even without options. An unknown one takes the label of the option on
// offer, and with none at all it becomes "Today".
it.each([
  ['lastWeek', [], 'Last Week'],
  ['quarter', [{ id: 'all', label: 'Ever' }], 'Ever'],
  ['quarter', [], 'Today'],
])('names the period "%s" of %o', (id, options, label) => {
  expect(intervalSelectLabel(id, options)).toBe(label);
});

it('writes days for people and for fields', () => {
  // Months count from 0, so this is 9 January 2025, 08:05 local time.
  const evening = new Date(2025, 0, 9, 8, 5);
  expect(formatDateOnly(evening)).toBe('09-Jan-2025');
  expect(formatDisplayDate(evening)).toBe('09-Jan-2025 08:05:00');
  expect(formatDisplayDate('soon')).toBe('soon');
  expect(calendarYmd(evening)).toBe('2025-01-09');
  expect(formatAnchorDate('2025-01-09')).toMatch(/2025/);
  // Missing zeros, another order, a day that does not exist and empty text all give empty text,
  // for which the field shows its placeholder.
  expect(['2025-1-9', '09/01/2025', '2025-02-31', ''].map(formatAnchorDate)).toEqual(['', '', '', '']);
});
