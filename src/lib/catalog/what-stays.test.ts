/*
 * Checks which old prices and costs are reported after a save, by way of the sentence that is
 * shown for them. Each case names the units that were just changed and expects the rest in order
 * of weight. The second table feeds one result into the next call, as with two saves in a row.
 */
import { expect, it } from 'vitest';
import { keptText, type PricedUnit, whatStays } from './what-stays';

/**
 * Six bottles come to 3000 and 24 to 12000, so both packs are cheaper than their bottles and count
 * as old. By cost the pack matches its bottles at 2400, while the crate at 9000 differs from 9600.
 */
const bottle = { uomId: 'bottle', name: 'Bottle', factor: 1, priceCents: 500, costCents: 400 };
const pack = { uomId: 'pack', name: 'Pack', factor: 6, priceCents: 2800, costCents: 2400 };
const crate = { uomId: 'crate', name: 'Crate', factor: 24, priceCents: 10_800, costCents: 9000 };
const fromTen = { minQuantity: 10, maxQuantity: null, unitPriceCents: 450, channel: 'both' } as const;
const osu = { storeId: 'osu', storeName: 'Osu', cents: 460, catalogCents: 500 };
const NONE: string[] = [];

// The tier for b2c is expected to go unnamed. An outlet's price comes first, then a quantity price
// above the new 5.00, and then the others.
it.each<[string, PricedUnit[], { prices?: string[]; costs?: string[] }, string]>([
  ['the packs', [bottle, pack, crate], { prices: ['bottle'] }, 'Pack stays at 28.00, Crate at 108.00.'],
  ['none that was changed too', [bottle, pack, crate], { prices: ['bottle', 'crate'] }, 'Pack stays at 28.00.'],
  ['no pack that costs what is in it', [bottle, { ...pack, priceCents: 3000 }], { prices: ['bottle'] }, ''],
  [
    'no pack that goes for the price of its bottles',
    [bottle, { ...pack, priceCents: null }],
    { prices: ['bottle'] },
    '',
  ],
  [
    'quantities and outlets',
    [{ ...bottle, volumePrices: [fromTen, { ...fromTen, channel: 'b2c' }], outletPrices: [osu] }],
    { prices: ['bottle'] },
    'Bottle in Osu stays at 4.60 (5.00 in the catalog), Bottle from 10 at 4.50.',
  ],
  [
    'first what is dearer now than one alone',
    [{ ...bottle, volumePrices: [fromTen, { ...fromTen, minQuantity: 20, unitPriceCents: 600 }] }],
    { prices: ['bottle'] },
    'Bottle from 20 stays at 6.00 (more than a single one costs), Bottle from 10 at 4.50.',
  ],
  ['another cost', [bottle, pack, crate], { costs: ['bottle'] }, 'The cost of Crate stays at 90.00.'],
  ['nothing where nothing is new', [{ ...bottle, outletPrices: [osu] }, crate], {}, ''],
])('a new price leaves %s', (_, units, { prices = NONE, costs = NONE }, text) => {
  const kept = whatStays(units, { prices: new Set(prices), costs: new Set(costs) });
  expect(keptText(kept, (cents) => (cents / 100).toFixed(2))).toBe(text);
});

it.each([
  ['the pack that was named leaves the rest as it is', 'pack', 'Crate from 10 stays at 105.00.'],
  ['the bottle again begins anew', 'bottle', 'Pack stays at 28.00, Crate at 108.00, Crate from 10 at 105.00.'],
])('after an earlier save, a new price of %s', (_, uomId, text) => {
  const units = [bottle, pack, { ...crate, volumePrices: [{ ...fromTen, unitPriceCents: 10_500 }] }];
  // The first save leaves the pack and the crate's price from 10. Naming the pack next goes on
  // from that list, so the bottle isn't brought up; naming the bottle, which isn't on it, compares
  // all units afresh.
  const first = whatStays(units, { prices: new Set(['bottle', 'crate']), costs: new Set() });
  const kept = whatStays(units, { prices: new Set([uomId]), costs: new Set() }, first);
  expect(keptText(kept, (cents) => (cents / 100).toFixed(2))).toBe(text);
});
