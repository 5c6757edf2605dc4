/*
 * The tests build small drafts in memory and run the sheet helpers on them, so each expectation
 * rests on row order, ids and the few fields a row overrides. The first test also puts its rows
 * through the real review, which means a change in the review rules can break it.
 */
import { expect, test } from 'vitest';
import { isPackBreakdown } from './packaging';
import { reviewIntakeDraft } from './review';
import { type BulkProductRow, createEmptyBulkRow } from './row';
import { rowAfter, rowStatus, rowsInView, sheetRowPageIndex, working } from './sheet';

/**
 * The id equals the name, so ids passed to the helpers read like the names that come back. The
 * default price lets a plain row count as ready; blanking it gives the 'price' reason.
 */
const row = (name: string, more: Partial<BulkProductRow> = {}): BulkProductRow => ({
  ...createEmptyBulkRow(),
  id: name,
  name,
  price: '5',
  ...more,
});
const names = (rows: readonly BulkProductRow[]) => rows.map(({ name }) => name);

test('a filter keeps the rows that are being mended, and a search spans name and codes', () => {
  const rows = [row('Milk', { sku: 'MK-1' }), row('Rice', { price: '' }), row('Salt', { publishedProductId: 'p' })];
  const review = reviewIntakeDraft(rows, true);
  const inView = (filter: Parameters<typeof rowsInView>[2]['filter'], query = '', held: string[] = []) =>
    names(rowsInView(rows, review, { filter, query, held: new Set(held) }));
  expect(inView('ready')).toEqual(['Milk']);
  expect(inView('price')).toEqual(['Rice']);
  // Milk is ready and has no price problem, yet being held keeps it in view, in draft order.
  expect(inView('price', '', ['Milk'])).toEqual(['Milk', 'Rice']);
  expect(inView('imported')).toEqual(['Salt']);
  expect(inView('all', 'milk mk')).toEqual(['Milk']);
});

test('a row is found on its page of the search', () => {
  const rows = Array.from({ length: 120 }, (_, n) => row(`${n % 2 ? 'Tin' : 'Box'} ${n}`));
  // Box 60 sits at index 60, and 60 / 25 rounds down to page 2. Searching for BOX leaves the even
  // rows, which moves it to index 30 and page 1. Tin 61 is not among the matches and falls back to
  // page 0.
  expect(sheetRowPageIndex(rows, 'Box 60', 25)).toBe(2);
  expect(sheetRowPageIndex(rows, 'Box 60', 25, 'BOX')).toBe(1);
  expect(sheetRowPageIndex(rows, 'Tin 61', 25, 'box')).toBe(0);
});

test('Enter goes down the rows, past imported ones, and under a filter back to what is left', () => {
  const rows = [row('a'), row('b'), row('c', { publishedProductId: 'p' }), row('d')];
  const after = (id: string, ready: string[], isPlain: boolean) => rowAfter(rows, id, new Set(ready), isPlain)?.name;
  expect(after('b', [], true)).toBe('d');
  expect(after('d', [], true)).toBeUndefined();
  // Nothing follows d, so the search restarts at the top: a is ready, which leaves b. Once b is
  // ready too, only c and d remain, and c is imported while d is the starting row.
  expect(after('d', ['a'], false)).toBe('b');
  expect(after('d', ['a', 'b'], false)).toBeUndefined();
});

test.each([
  ['12 x 1L', true],
  ['24 bottles', true],
  ['ctn/24', true],
  ['', true],
  ['Bottle', false],
  ['Box', false],
])('"%s" breaks a pack down: %s', (text, expected) => expect(isPackBreakdown(text)).toBe(expected));

test('what goes on with a row comes before what it lacks', () => {
  const reading = row('a', {
    packaging: { text: '12x1l', outerUnit: 'Carton', confirmed: false, ai: 'pending' },
    extraction: { requestId: 'r', state: 'processing', editedFields: [] },
  });
  expect([working(reading), rowStatus(reading, false, false)]).toEqual(['Checking packaging', 'Reading photos']);
});
