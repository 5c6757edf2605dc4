/*
 * Carries the single figure of a price operation between a text field and the operation, and picks
 * the message that goes with it. readOpText turns text into a percentage or into cents,
 * withOpNumber puts that into a copy of the operation, and writeOpNumber goes the other way. NaN
 * means "no usable figure" throughout, so opMessage needs the text as well: only that tells a
 * blank field from a slip.
 */
import { isCfaFranc, moneyWithSign, unformatMoney } from '@/lib/money';
import { editorCurrencySign } from '@/lib/money/typed-amount';
import { formatCents, MAX_PRICE_CENTS, parseMoneyToCents } from './money-cells';
import type { PriceOp } from './review';

// The one figure of a rule for many prices, as it is typed and shown.

export const opNumber = (op: PriceOp): number => (op.kind === 'percent' ? op.percent : op.cents);

export const withOpNumber = (op: PriceOp, value: number): PriceOp =>
  op.kind === 'percent' ? { ...op, percent: value } : { ...op, cents: value };

/**
 * Takes "5", "5." and ".5", but no sign, no exponent and no lone point.
 */
const PLAIN = /^(\d+\.?\d*|\.\d+)$/;

/** Not a number for anything but a plain amount: "5%" and "1e3" are slips. */
export function readOpText(kind: PriceOp['kind'], text: string): number {
  const plain = unformatMoney(text);
  if (!PLAIN.test(plain)) return Number.NaN;
  const value = kind === 'percent' ? Number(plain) : (parseMoneyToCents(plain) ?? Number.NaN);
  // A row of digits too long for a number becomes Infinity, which counts as unreadable too.
  return Number.isFinite(value) ? value : Number.NaN;
}

export function writeOpNumber(op: PriceOp): string {
  const value = opNumber(op);
  if (!Number.isFinite(value) || value < 0) return '';
  return op.kind === 'percent' ? String(value) : formatCents(value);
}

const hintsIn = (sign: string, currency: string | null | undefined) => ({
  percent: `Calculated once from each unit’s starting price and rounded to ${isCfaFranc(currency) ? 'whole francs' : '2 decimal places'}.`,
  amount: `Adds or subtracts this fixed ${sign} amount on each selected unit.`,
  exact: `Sets every selected unit to this exact ${sign} price.`,
});

/** The line under the field. An error keeps the review from opening. */
export function opMessage(
  op: PriceOp,
  text: string,
  currency?: string | null,
): { tone: 'error' | 'warning' | 'hint'; message: string } {
  const sign = editorCurrencySign(currency);
  const isPercent = op.kind === 'percent';
  // Blank text passes, and the comparisons below are false for NaN, so an untouched field ends at
  // the hint.
  if (text.trim() && Number.isNaN(readOpText(op.kind, text))) {
    const what = isPercent ? 'percentage' : `${sign} amount`;
    return { tone: 'error', message: `Enter a valid ${what} (0 or greater).` };
  }
  // For an amount the result depends on each unit's start, so adjustCents checks that limit
  // instead.
  if (op.kind === 'exact' && op.cents > MAX_PRICE_CENTS)
    return { tone: 'error', message: 'Price exceeds the maximum supported value.' };
  // Exactly 100 comes to a price of 0 and keeps the hint.
  if (isPercent && op.direction === 'decrease' && op.percent > 100)
    return {
      tone: 'warning',
      message: 'Decreasing by more than 100% will mark positive prices as invalid in review.',
    };
  if (op.kind === 'exact' && op.cents === 0)
    return { tone: 'warning', message: `Setting ${moneyWithSign(sign, 0)} will show a zero-price warning in review.` };
  return { tone: 'hint', message: hintsIn(sign, currency)[op.kind] };
}
