/*
 * Checks page counts and offsets, the split of a page over several catalogs, and the price text of
 * a listed product.
 */
import { expect, it } from 'vitest';
import { formatCatalogListPrice } from './list-price';
import { planProductWindow, productListOffset, productListPageCount } from './product-pages';

it.each([
  [0, 50, 1],
  [100, 50, 2],
  [101, 50, 3],
])('puts %i products on pages of %i: %i', (total, size, pages) =>
  expect(productListPageCount(total, size)).toBe(pages),
);

// Page 0 is raised to 1, so it starts at row 0 and not at -50.
it('counts pages from 1', () => expect([3, 1, 0].map((page) => productListOffset(page, 50))).toEqual([100, 0, 0]));

it.each([
  [
    0,
    [
      [0, 0, 30],
      [2, 0, 20],
    ],
  ],
  [
    50,
    [
      [2, 20, 25],
      [3, 0, 25],
    ],
  ],
  [170, [[3, 95, 5]]],
  [175, []],
])('finds the 50 rows from %i on in four catalogs', (offset, windows) => {
  // The null count is taken as 0 but keeps its index, so later windows still name the right
  // catalog. From 170 on, 30 and 45 are passed, which leaves offset 95 and the last 5 of 100.
  const found = planProductWindow([30, null, 45, 100], offset, 50);
  expect(found.map((window) => [window.index, window.offset, window.limit])).toEqual(windows);
});

// Undefined falls back to the base price, while null means not sold. A price of 0 is still a
// price.
it.each([
  [undefined, '5', false],
  [null, 'Not available to sell', true],
  [{ price_cents: null, label: 'Box' }, 'Not available to sell', true],
  [{ price_cents: 9, label: 'Box' }, '9 / Box', false],
  [{ price_cents: 0, label: null }, '0', false],
])('lists a product that sells as %j for %s', (default_sell_unit, text, muted) =>
  expect(formatCatalogListPrice({ base_price_cents: 5, default_sell_unit }, String)).toEqual({ text, muted }),
);
