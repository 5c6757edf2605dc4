/*
 * Checks how one page is cut from several lists laid end to end, and how a product's selling unit
 * decides the price text and its muting.
 */
import { expect, it } from 'vitest';
import { formatCatalogListPrice, planProductWindow } from './product-list';

it.each([
  [
    0,
    50,
    [
      { index: 0, offset: 0, limit: 30 },
      { index: 2, offset: 0, limit: 20 },
    ],
  ],
  [
    50,
    50,
    [
      { index: 2, offset: 20, limit: 25 },
      { index: 3, offset: 0, limit: 25 },
    ],
  ],
  [175, 50, []],
])('finds the rows from %i on in the lists that hold them', (offset, limit, windows) => {
  // The lists hold 175 rows. Offset 50 passes the first 30 and the empty list, so 20 are skipped
  // in the third; its last 25 and 25 of the fourth fill the page.
  expect(planProductWindow([30, 0, 45, 100], offset, limit)).toEqual(windows);
});

it.each([
  [undefined, '5', false],
  [null, 'Not available to sell', true],
  [{ price_cents: null, label: 'Box' }, 'Not available to sell', true],
  [{ price_cents: 9, label: 'Box' }, '9 / Box', false],
])('lists a product that sells as %j for %s', (default_sell_unit, text, muted) =>
  expect(formatCatalogListPrice({ base_price_cents: 5, default_sell_unit }, String)).toEqual({ text, muted }),
);
