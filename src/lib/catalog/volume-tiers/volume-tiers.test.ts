/*
 * Checks the volume tiers from the buttons that make them down to the price charged for a
 * quantity. Most cases turn a ladder into a short text of ranges and cents, so one string pins
 * order, quantities and prices together. The range cases go on into tierPriceCents, because taking
 * off an end is right only if the prices at the till come out as meant.
 */
import { expect, it } from 'vitest';
import { tierPriceCents } from '@/lib/pricing/unit-price';
import { addTier, applySuggestedTiers, type BulkPricing, commitTierPriceFromText } from './bulk-prices';
import {
  formatVolumeTierBreak,
  formatVolumeTierPriceEditing,
  parseVolumeTierPriceInput,
  type VolumeTierDraft,
  validateVolumeTierLadder,
} from './tier-draft';
import { formatTierMargin, formatTierSaving, normalizeTierMins } from './tier-maths';
import { addRange, priceRange, suggestSmartVolumeBreaks, withoutNeedlessEnds } from './volume-breaks';

/**
 * One off per step from 10, with tiers from 2 on. Cases spread it and change only what they are
 * about.
 */
const UNIT: BulkPricing = {
  uomId: 'u',
  channel: 'both',
  moq: 1,
  maxOrder: null,
  unitListPrice: 10,
  rule: { mode: 'fixed', value: 1 },
};
const told = (tiers: readonly VolumeTierDraft[] | null) =>
  tiers
    ?.map((tier) => `${formatVolumeTierBreak(tier.minQuantity, tier.maxQuantity)} ${tier.unitPriceCents}`)
    .join(', ');

it('each added tier is one step further and cheaper', () => {
  const first = addTier([], UNIT);
  expect(told(addTier(addTier(first, UNIT), UNIT))).toBe('2+ 900, 4+ 800, 6+ 700');
  expect(told(addTier(first, { ...UNIT, moq: 5, rule: { mode: 'percent', value: 10 } }))).toBe('6+ 900, 4+ 810');
  // The typed 9.50 stays on the row from 2, and only the suggestion from 4 is added.
  expect(told(applySuggestedTiers(commitTierPriceFromText(first, 0, '9.5', UNIT), UNIT))).toBe('2+ 950, 4+ 800');
  expect(told(applySuggestedTiers([], { ...UNIT, maxOrder: 3 }))).toBe('2+ 900');
  expect(normalizeTierMins([2, 3, 10], 1)).toEqual([2, 4, 10]);
});

it('proposes francs that can be paid', () => {
  const francs: BulkPricing = { ...UNIT, unitListPrice: 250, rule: { mode: 'percent', value: 5 }, currency: 'XOF' };
  // 5% off 250 is 237.50, and off that again 225.63. Both are rounded to whole francs that can be
  // paid, 238 and 226.
  expect(told(applySuggestedTiers([], { ...francs, maxOrder: 5 }))).toBe('2+ 23800, 4+ 22600');
  const single = { uomId: 'one', isPack: false, conversionFactor: 1, sellPriceCents: 25_000 };
  // The crate is declared further down, which works because a test's body runs after the whole
  // module has loaded. 580000 / 24 is about 24167 and rounds to 24200.
  expect(told(suggestSmartVolumeBreaks(single, [{ ...crate, sellPriceCents: 580_000 }], UNIT, 'XOF'))).toBe(
    '1–23 25000, 24+ 24200',
  );
});

it('before the unit has a price, its tier waits for one', () => {
  // A price of 0 gives an empty typed text, which marks the tier as still without a price.
  expect(addTier([], { ...UNIT, unitListPrice: 0 })).toMatchObject([{ unitPriceInputDraft: '' }]);
});

it('a half-typed price keeps the old one until it is whole', () => {
  const typing = commitTierPriceFromText(addTier([], UNIT), 0, '12.', UNIT);
  expect(typing).toMatchObject([{ unitPriceCents: 900, unitPriceInputDraft: '12.' }]);
  // The whole price replaces the cents and drops the typed text; if that stayed, the row would
  // still count as half typed.
  const [whole] = commitTierPriceFromText(typing, 0, '12.5', UNIT);
  expect([whole?.unitPriceCents, whole?.unitPriceInputDraft]).toEqual([1250, undefined]);
});

// Text that could still grow into a price is incomplete, other text that isn't one is invalid. A
// leading point needs a digit before it, so "." is incomplete but ".5" is invalid.
it.each([
  ['incomplete', ['', '.', '12.']],
  ['invalid', ['-1', '+1', '1e3', '12.345', '.5']],
  ['ok', ['0', '1,234.5']],
])('prices that are %s', (status, texts) => {
  for (const text of texts) expect(parseVolumeTierPriceInput(text).status).toBe(status);
});

// Trailing zeros are dropped, so 1250 is shown as 12.5. The odd and large amounts make sure that
// going through a decimal and back doesn't lose a cent.
it('a shown price reads back as itself', () => {
  for (const cents of [0, 1, 10, 1205, 1250, 1999, 100_000_029])
    expect(parseVolumeTierPriceInput(formatVolumeTierPriceEditing(cents))).toEqual({ status: 'ok', cents });
});

it('finds overlaps in any order', () => {
  // The later range is passed first, so this passes only if the ranges are sorted before
  // neighbours are compared.
  expect(validateVolumeTierLadder([priceRange(UNIT, 5, null, 1), priceRange(UNIT, 2, 9, 1)], 'Carton')).toBe(
    'Carton: 2–9 overlaps 5+',
  );
  // An open end before another tier is no overlap, as it stops where the next begins.
  expect(validateVolumeTierLadder([priceRange(UNIT, 2, null, 1), priceRange(UNIT, 5, 9, 1)], 'Carton')).toBeNull();
});

it('words savings and margins in the outlet’s currency', () => {
  expect(formatTierSaving(10, 12, 'value', '₦')).toEqual({ text: '₦2.00 more', kind: 'premium' });
  expect(formatTierMargin(8, 10, 'percent', '₦')).toEqual({ text: 'Loss 25.0%', kind: 'loss' });
});

/**
 * Has to stand above the table below, which reads it while the tests are being collected.
 */
const crate = { uomId: 'crate', isPack: true, conversionFactor: 24, sellPriceCents: 10800 };
// The single bottle pays 10800 / 24 = 450 from 24 on, the crate 5% less from its second, and the
// six-pack 2700 from 4, as four of them fill a crate.
it.each([
  [{ uomId: 'one', isPack: false, conversionFactor: 1, sellPriceCents: 500 }, '1–23 500, 24+ 450'],
  [crate, '1–1 10800, 2+ 10260'],
  [{ uomId: 'six', isPack: true, conversionFactor: 6, sellPriceCents: 2900 }, '1–3 2900, 4+ 2700'],
])('suggests breaks for %j from the crate', (unit, ranges) =>
  expect(told(suggestSmartVolumeBreaks(unit, [crate, unit], UNIT))).toBe(ranges),
);

// Null means that no tier covers the quantity. In the second case both ranges hold 4 and the one
// that starts later wins.
it.each([
  [
    [2, 4],
    [5, null],
    [950, 950, 900, 900],
  ],
  [
    [2, 4],
    [4, null],
    [900, 900, 900, 900],
  ],
  // The first would take over again after the last one's end.
  [
    [2, 4],
    [5, 7],
    [950, null, 900, null],
  ],
  [
    [2, 3],
    [5, null],
    [null, null, 900, 900],
  ],
])('ranges %j and %j price 4, 4.5, 5 and 8 kg at %j', (first, second, expected) => {
  // The first range costs 950 and the second 900, so an expected price also tells which range gave
  // it.
  const ranges = [first, second].map(([from, to], at) => priceRange(UNIT, from ?? 0, to ?? null, 950 - 50 * at));
  // tierPriceCents reads rows with the server's field names, so the drafts are renamed first.
  const tiers = withoutNeedlessEnds(ranges).map((range) => ({
    channel: range.channel,
    min_quantity: range.minQuantity,
    max_quantity: range.maxQuantity,
    unit_price_cents: range.unitPriceCents,
  }));
  expect([4, 4.5, 5, 8].map((quantity) => tierPriceCents(tiers, quantity))).toEqual(expected);
});

it('a new range closes the open one', () => {
  // 10+ shrinks to 10–10, and the new range takes the crate's own price.
  expect(told(addRange([priceRange(UNIT, 1, 9, 5), priceRange(UNIT, 10, null, 4)], crate, UNIT))).toBe(
    '1–9 5, 10–10 4, 11+ 10800',
  );
});
