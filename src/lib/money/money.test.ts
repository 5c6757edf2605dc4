/*
 * Runs the money helpers over tables of inputs and expected results: what a field shows while
 * somebody types, what text reads back as, and how amounts are written. Amounts are whole cents,
 * francs included, so 1,250 francs are 125,000. Field tests chain the helpers as typing does,
 * ungrouping first, then formatting, then parsing.
 */
import { describe, expect, it } from 'vitest';
import {
  formatAverage,
  formatCurrency,
  formatCurrencyCompact,
  formatCurrencyInFull,
  formatCurrencyStatShorthand,
  formatMoneyInput,
  groupedFieldAmount,
  parseCurrency,
  SUPPORTED_CURRENCIES,
  ungroupedFrancs,
} from './index';
import { lineTotalCents } from './line-total';

describe('money as a person types it', () => {
  it.each([
    ['12.345', false, '12.34'],
    ['₵-1234567', false, '1,234,567'],
    ['4321', true, '4,321.00'],
    ['12.', true, '12.'],
    ['.5', false, '.5'],
    ['1.2.3', false, '1.2'],
    ['', true, ''],
  ])('shows %j (padded: %s) as %j', (typed, pad, shown) => expect(formatMoneyInput(typed, pad)).toBe(shown));

  // Commas are dropped wherever they stand, so "1,2500" is 12,500 and gives 1,250,000 cents. Text
  // without a usable number gives 0.
  it.each([
    ['CFA 1 000', 100_000],
    ['ksh 2,500', 250_000],
    ['19.99', 1999],
    [formatMoneyInput('0500'), 50_000],
    ['1,2500', 1_250_000],
    ['12.5kg', 1250],
    ['abc', 0],
    ['1e999', 0],
  ])('reads %j as %i cents', (typed, cents) => expect(parseCurrency(typed)).toBe(cents));

  it.each([
    ['17.200', 'XOF', 1_720_000],
    ['1.250.000', 'XOF', 125_000_000],
    ['17.20', 'XOF', 1720],
    ['17.200', 'GHS', 1720],
    ['7,50', 'GHS', 750],
    ['1,200', 'GHS', 120_000],
    ['1200,5', 'GHS', 120_050],
    ['1200,5<<<', 'GHS', 12_000],
  ])('a field takes %s in %s for %i cents, sign by sign', (typed, currency, cents) => {
    // Each sign goes through the formatter with the field's previous text, and "<" deletes the
    // last one. "17.200" ends as 17,200 francs in XOF but as 17.20 in GHS, where the third decimal
    // is dropped.
    const shown = [...typed].reduce((field, sign) => {
      const text = sign === '<' ? field.slice(0, -1) : field + sign;
      return formatMoneyInput(ungroupedFrancs(text, currency), false, field);
    }, '');
    expect(parseCurrency(shown)).toBe(cents);
  });

  it.each([
    ['1,234.50', '1,34.50', 13_450],
    ['1,234.50', '1,23', 12_300],
    ['', '12.500 F', 1_250_000],
    ['0', '01.500', 150_000],
    [groupedFieldAmount(125_000, 'XOF'), `${groupedFieldAmount(125_000, 'XOF')}0`, 1_250_000],
  ])('%s made into %s is %i cents', (before, text, cents) =>
    expect(parseCurrency(formatMoneyInput(ungroupedFrancs(text, 'XOF'), false, before))).toBe(cents),
  );

  it.each(Object.keys(SUPPORTED_CURRENCIES))('reads back what it wrote in %s', (code) => {
    expect(parseCurrency(formatCurrency(123_456_789, code))).toBe(123_456_789);
  });
});

// 750 francs times 1.25 are 937.5, paid as 938 francs; in GHS the 93,750 cents stand.
it.each([
  [75_000, 1.25, 'XOF', 93_800],
  [75_000, 1.25, 'GHS', 93_750],
  [50, 0.29, 'GHS', 15],
])('%i cents a kilogram come to what can be paid for %f in %s', (unitCents, quantity, currency, cents) =>
  expect(lineTotalCents(unitCents, quantity, currency)).toBe(cents),
);

// Amounts below 100,000 keep their cents. Rounding can carry into the next unit: 995,000 becomes
// 1M, not 1,000K.
it.each([
  [9_999_999, '₵99,999.99'],
  [45_678_900, '₵460K'],
  [99_500_000, '₵1M'],
  [987_654_300, '₵9.88M'],
  [876_543_210_000, '₵8.76543B'],
  [-15_000_000, '₵-150K'],
])('shortens %i cents to %s', (cents, text) => expect(formatCurrencyCompact(cents, 'GHS')).toBe(text));

it.each([
  [125_000, 'XOF', 'F CFA 1 250', 'F CFA 1.3K'],
  [125_000, 'XAF', 'F CFA 1 250', 'F CFA 1.3K'],
  [8333, 'XOF', 'F CFA 83.33', 'F CFA 83.33'],
  [8300, 'GHS', 'GH₵83.00', '₵83.00'],
])('writes %i cents of %s in full as %s, and short as %s', (cents, currency, full, short) => {
  // The table has plain spaces, but the formatters write no-break spaces, so the expected texts
  // are converted first.
  expect([formatCurrencyInFull(cents, currency), formatCurrencyStatShorthand(cents, currency)]).toEqual(
    [full, short].map((text) => text.replaceAll(' ', '\u00a0')),
  );
});

it('rounds an average to whole francs, and to the pesewa', () => {
  // Half of 24,151 francs is 12,075.5, which rounds up.
  expect(formatAverage(2_415_100, 2, 'XOF')).toBe('F\u00a0CFA\u00a012\u00a0076');
  expect([formatAverage(1000, 3, 'GHS'), formatAverage(0, 0, 'GHS')]).toEqual(['₵3.33', '₵0.00']);
});
