/*
 * Checks how old prices are grouped and labelled for each product, and how many products a link
 * takes.
 */
import { expect, test } from 'vitest';
import { groupCorrections, type PriceCorrection, priceUpdateHref } from './corrections';

const row = (old_price_cents: number, more: Partial<PriceCorrection> = {}): PriceCorrection => ({
  product_id: 'milk',
  product_name: 'Milk',
  unit_name: 'Piece',
  unit_price_cents: 250,
  old_price_cents,
  kind: 'product_price',
  ...more,
});

// 3000 / 250 is exactly 12, while 3010 / 250 is 12.04, further than 0.01 from a whole number. 400
// / 250 is 1.6, and 125 is below the present price.
test.each([
  [3000, 12],
  [3010, undefined],
  [400, undefined],
  [125, undefined],
])('an old price of %i beside 250 may be that of a pack of %s', (old, packOf) => {
  expect(groupCorrections([row(old)])[0]?.packOf).toBe(packOf);
});

test('names each old price of a product once, and nothing that stayed', () => {
  const outlet = { kind: 'outlet_price' };
  // 'tea' still costs 250, so it forms no group. The second 300 is left out, and the outlet's
  // label stays.
  const [group, ...others] = groupCorrections([
    row(250, { product_id: 'tea' }),
    row(300, { ...outlet, store_name: 'Osu' }),
    row(300),
    row(310, outlet),
    row(320, { status: 'keep_current' }),
    row(330),
  ]);
  expect(others).toEqual([]);
  expect(group?.oldPrices.map(({ label }) => label)).toEqual([
    'Old price at Osu',
    'Old price at an outlet',
    'Old piece price',
    'Old product price',
  ]);
});

test('leads to no more products than a link carries', () => {
  // 'p0' comes twice and must not use up two of the 200 places.
  const ids = Array.from({ length: 250 }, (_, n) => `p${n}`);
  expect(
    priceUpdateHref(['p0', ...ids])
      .split('=')[1]
      ?.split(','),
  ).toEqual(ids.slice(0, 200));
});
