/*
 * Runs one set of columns through `fitColumns` in ever less room, and checks which are drawn and
 * that none gets lost between `shown` and `left`.
 */
import { expect, it } from 'vitest';
import { fitColumns } from './fit-columns';

const columns = [
  { name: 'order', width: 100 },
  { name: 'date', width: 100 },
  { name: 'customer', width: 200 },
  { name: 'total', width: 100, isKept: true },
  { name: 'items', width: 100 },
];

// With the gap of 12 the columns need at least 84, 84, 156, 112 and 84, together 520, so 530 holds
// them all. Without the last they need 436, which fits 440.
it.each([
  ['at their full width', 700, 'order date customer total items'],
  ['narrower', 530, 'order date customer total items'],
  ['without the last', 440, 'order date customer total'],
  ['with the amount, whatever else leaves', 200, 'order total'],
  ['with the amount alone', 10, 'total'],
])('draws a table’s columns %s', (_how, room, names) => {
  const { shown, left } = fitColumns(columns, room, 12);
  expect(shown.map(({ name }) => name).join(' ')).toBe(names);
  expect(shown.length + left.length).toBe(columns.length);
});
