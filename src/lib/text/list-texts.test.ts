/*
 * Covers the short forms that lists use where room is scarce: initials for a name, a shortened
 * amount, and a label parted from its value.
 */
import { describe, expect, it } from 'vitest';
import { formatCurrencyStatShorthand } from '@/lib/money';
import { estimateMoneyTextWidth, pickFittingMoneyDisplay, splitTrailingLabeledAmount } from '@/lib/money/fitting-money';
import { getInitials } from './initials';

// "(500ml)" doesn't begin with a letter, so "Water" is the last word. "Élodie" has no word that
// begins with A to Z, so the letters left in the whole text serve: "lodie" gives LO.
it.each([
  ['Bottled Water (500ml)', 'BW'],
  ['No store selected', 'NS'],
  ['System', 'SY'],
  ['Élodie', 'LO'],
  ['₵32.00', '?'],
  [null, '?'],
])('the initials of %s are %s', (name, initials) => {
  expect(getInitials(name)).toBe(initials);
});

describe('an amount in a narrow place', () => {
  it.each([
    ['not measured yet', 200, 0, '₵24,680.00'],
    ['wide enough within a point', 81, 80, '₵24,680.00'],
    ['too narrow', 82, 80, '₵24.7K'],
  ])('%s', (_room, fullWidth, available, shown) => {
    expect(pickFittingMoneyDisplay('₵24,680.00', '₵24.7K', fullWidth, available)).toBe(shown);
  });

  it('is estimated before it is drawn', () => {
    expect(estimateMoneyTextWidth('₵32.00', 16)).toBeCloseTo(55.68);
  });

  // The unit is chosen before rounding: 999,999.99 is still below a million and reads 1000K, not
  // 1M.
  it.each([
    [99_999, '₵999.99'],
    [100_000, '₵1K'],
    [2_750_000, '₵27.5K'],
    [45_678_900, '₵457K'],
    [99_999_999, '₵1000K'],
    [150_000_000, '₵1.5M'],
    [200_000_000_000, '₵2B'],
    [-250_000, '₵-2.5K'],
  ])('%i cents shorten to %s', (cents, text) => {
    expect(formatCurrencyStatShorthand(cents, 'GHS')).toBe(text);
  });
});

it('splits a label from what stands behind it', () => {
  expect(splitTrailingLabeledAmount(' Bottled Water (500ml) ')).toEqual({ label: 'Bottled Water', value: '(500ml)' });
  // With nothing in front of it, an amount is itself the label.
  expect(splitTrailingLabeledAmount('₵32.00')).toEqual({ label: '₵32.00', value: '' });
});
