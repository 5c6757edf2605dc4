/*
 * Pins down, character by character, the texts that the digests are made of, from input that mixes
 * null, true, 1, half cents, odd spacing and unsorted keys.
 */
import { expect, it } from 'vitest';
import { canonicalizeMembershipIds, projectCatalogValueLine, stableStringify } from './catalog-digests';

// The real server writes these very texts, so they are spelt out here.

it('lists ids in order, without empty ones', () => {
  expect(canonicalizeMembershipIds(['b', 'a', '', 'a', 'B'])).toBe('B\na\na\nb');
});

it('writes what a product sells at', () => {
  const line = projectCatalogValueLine({
    id: 'P',
    is_active: 1,
    sellOptions: [
      { uom_id: 'U2', is_active: null, sell_price_cents: null },
      { uom_id: 'U1', is_active: true, sell_price_cents: 1499.5 },
    ],
    tiers: [{ id: 'T1', uom_id: 'U1', min_quantity: 10, unit_price_cents: 1400, channel: 'b2b', store_id: null }],
    stacks: [{ id: 'S1', uom_id: null, conversion_factor: 0.5 }],
  });
  // U1 comes first though U2 was given first, 1499.5 cents round up to 1500, and a missing price
  // leaves nothing after its colon, while a missing unit is written as null.
  expect(line).toBe('P\t1\tU1:1:1500,U2:0:\tT1:U1:10:1400:b2b:\tS1:null:0.5');
});

it.each([
  [' { "b": [true, "x"], "a": null } ', '{"a":,"b":[1,x]}'],
  [{ b: [true, 'x'], a: null }, '{"a":,"b":[1,x]}'],
  ['{not json}', '{not json}'],
  [' GHS ', ' GHS '],
])('writes the setting %j as %j', (value, text) => {
  expect(stableStringify(value)).toBe(text);
});
