/*
 * Checks the line of text that describes a product, the heading of the product list, and how a
 * newly loaded page joins the rows already held. The first table varies one complete row, so each
 * expected text shows which part drops out or falls back to a default.
 */
import { expect, it } from 'vitest';
import { merchantProductSubtitle, merchantProductsListMeta, mergeCatalogProductPages } from './merchant-products';

const on = { is_listed: true, is_active: true };
const row = {
  sku: 'R-1',
  catalog_id: 'main',
  currency_code: 'NGN',
  uom_name: 'Bag',
  stock_quantity: 2.5,
  base_price_cents: 1250,
  default_sell_unit: { price_cents: 1250, label: 'Bag' },
  listings: [on, { is_listed: false, is_active: false }],
};

it.each([
  [{}, '₦12.50 / Bag · R-1 · 2.5 Bag · Main · 1/2 selling'],
  [
    { catalog_id: 'gone', currency_code: 'GHS', default_sell_unit: undefined },
    '₵12.50 · R-1 · 2.5 Bag · Catalog · 1/2 selling',
  ],
  [
    { catalog_id: null, sku: '', default_sell_unit: undefined, base_price_cents: null, listings: [] },
    '— · 2.5 Bag · No catalog · 0/0 selling',
  ],
  [
    { stock_quantity: 'abc', uom_name: null, default_sell_unit: null },
    'Not available to sell · R-1 · 0 piece · Main · 1/2 selling',
  ],
])('describes a product with %j', (changes, text) =>
  expect(merchantProductSubtitle({ ...row, ...changes }, new Map([['main', 'Main']]))).toBe(text),
);

// The "showing" part depends on the total exceeding what is loaded, so 1 of 1 leaves it out.
it.each([
  [1, 1, 1, '1 PRODUCT'],
  [200, 240, 200, '200 PRODUCTS · showing 200 of 240'],
])('heads a list of %i with %i in all and %i loaded', (filteredCount, total, loadedCount, text) =>
  expect(merchantProductsListMeta({ filteredCount, total, loadedCount })).toBe(text),
);

it('adds only rows that aren’t there yet', () => {
  // Row b comes again and mustn't replace the held one; c comes twice in the page, and its first
  // copy counts.
  const page = [{ id: 'b' }, { id: 'c', at: 1 }, { id: 'c', at: 2 }];
  expect(mergeCatalogProductPages([{ id: 'a' }, { id: 'b', at: 0 }], page)).toEqual([
    { id: 'a' },
    { id: 'b', at: 0 },
    { id: 'c', at: 1 },
  ]);
});
