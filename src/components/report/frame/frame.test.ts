/*
 * Checks the pure helpers behind the report frame: paging, page marks, stored columns, outlet
 * selection and the stamps on figures. Nothing is rendered. The cases sit in tables where they
 * can, with input first and expected result last, and single letters stand for columns, outlets
 * and groups so that a whole result reads as one short string.
 */
import { describe, expect, it } from 'vitest';
import { pageMarks } from '@/components/kit/page-marks';
import type { DateGroupedEntry } from '@/lib/dates/date-groups';
import { buildMetricSnapshot, formatFreshnessStamp, metricCsvProvenance } from '@/lib/reports/metric-snapshot';
import { outletScopeChipLabel, toggleOutletSelection } from './outlet-scope';
import { paginateGroupedReportRows, paginateReportRows } from './paging';
import { parseStoredColumnKeys, resolveVisibleColumnKeys, toggleVisibleColumnKey } from './preferences';

describe('pages', () => {
  // 17 rows by 8 make three pages, the last with one row, so page 99 lands on page 3 with 1. Not a
  // number becomes page 1, and 2.7 is cut to 2. A size of 0 puts all 17 on one page.
  it.each([
    [Number.NaN, 8, 1, 8],
    [2.7, 8, 2, 8],
    [99, 8, 3, 1],
    [2, 0, 1, 17],
  ])('of 17 rows, page %d by %d is page %d with %d', (wanted, size, page, rows) => {
    const shown = paginateReportRows(Array(17).fill(0), wanted, size);
    expect([shown.page, shown.pageRows.length]).toEqual([page, rows]);
  });

  // Letters are headers and digits are rows. By two rows a page, page 1 is A12. Page 2 repeats A
  // for row 3, skips B, which has no rows, and goes on with C4.
  it('opens a page with the header of a group that began earlier, and leaves out an empty group', () => {
    const entries = [...'A123BC4'].map(
      (key): DateGroupedEntry<string> =>
        /\d/.test(key) ? { type: 'row', key, item: key } : { type: 'header', key, title: key, count: 0, sumCents: 0 },
    );
    const keysOn = (page: number) =>
      paginateGroupedReportRows(entries, page, 2)
        .pageEntries.map(({ key }) => key)
        .join('');
    expect([keysOn(1), keysOn(2)]).toEqual(['A12', 'A3C4']);
  });

  // Two neighbours stand on either side of the page, besides the first and the last. On page 4 of
  // 20 these are 2 to 6, which join up with 1, so only the right side has a gap. A page beyond the
  // end is marked like the last.
  it.each([
    [5, 0, ''],
    [0, 9, '1 2 3 4 5 6 7 8 9'],
    [4, 20, '1 2 3 4 5 6 gap 20'],
    [10, 20, '1 gap 8 9 10 11 12 gap 20'],
    [25, 12, '1 gap 10 11 12'],
  ])('page %i of %i is marked "%s"', (page, count, marks) => expect(pageMarks(page, count).join(' ')).toBe(marks));
});

describe('columns', () => {
  const availableKeys = [...'abcd'];
  // A usable stored list keeps its own order and loses repeats and values that aren't strings. A
  // list of unknown keys, an object and text that isn't JSON all fall back to the defaults, where
  // x drops out because no such column is available.
  it.each([
    [null, 'db'],
    ['["c","a","c",5,""]', 'ca'],
    ['["gone"]', 'db'],
    ['{"a":1}', 'db'],
    ['a,b', 'db'],
  ])('stored as %s are %s', (text, keys) => {
    expect(
      resolveVisibleColumnKeys({ availableKeys, defaultKeys: [...'dxb'], stored: parseStoredColumnKeys(text) }).join(
        '',
      ),
    ).toBe(keys);
  });

  it('keeps the last one', () =>
    expect(toggleVisibleColumnKey({ current: ['a'], key: 'a', availableKeys })).toEqual(['a']));
});

// Taking B from all leaves A and C; putting it back gives null again, not a list of three. Taking
// away the only outlet changes nothing.
it.each([
  [null, 'B', ['A', 'C'], '2 of 3 outlets'],
  [['A', 'C'], 'B', null, 'All 3 outlets'],
  [['A'], 'A', ['A'], 'A'],
])('the outlets %j with %s toggled are %j', (before, id, after, label) => {
  const outlets = [...'ABC'].map((name) => ({ id: name, name }));
  const selectedIds = toggleOutletSelection(outlets, before, id);
  expect([selectedIds, outletScopeChipLabel({ outlets, selectedIds })]).toEqual([after, label]);
});

// Lagos is one hour ahead of UTC, so 23:07 there is 00:07 of the next day, and the business date
// has to move with it.
it("stamps figures by the outlet's clock", () => {
  const taken = { asOf: '2025-08-31T23:07:00.000Z', timezone: 'Africa/Lagos' };
  expect(formatFreshnessStamp(taken)).toBe('As of 01 Sep 2025, 00:07 Africa/Lagos');
  expect(formatFreshnessStamp({ ...taken, asOf: 'never' })).toBe('As of unknown (Africa/Lagos)');
  // The values go in with low_stock first and come out second, so the order isn't that of the
  // input. The ending tells money in cents from a count.
  const snapshot = buildMetricSnapshot({ ...taken, values: { low_stock: 0, net_merchandise: 5 } });
  expect(metricCsvProvenance(snapshot).slice(3)).toEqual([
    'business_date=2025-09-01',
    'net_merchandise_cents=5',
    'low_stock_count=0',
  ]);
});
