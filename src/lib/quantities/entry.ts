import { roundBaseQuantity } from './base';
import { plainQuantityText, typedQuantity } from './typed';

// What a typed quantity means, at the till and in every stock document.

/** Decimal places kept of a quantity in a unit that allows fractions. */
export const ENTRY_PLACES = 2;

export const WHOLE_UNIT_QUANTITY_MESSAGE =
  'This product sells in whole units only. Enter a whole number, or turn on Allow fractions for this unit to sell 0.5.';
export const TRANSFER_WHOLE_UNIT_MESSAGE =
  'This unit moves in whole units only. Enter a whole number, or turn on Allow fractions for this unit.';
export const FRACTION_MESSAGE =
  'Enter a whole fraction like 4/10. Incomplete fractions such as 4/, 4/0, and 1/2/3 are not quantities.';
export const TOO_SMALL_MESSAGE = 'The smallest quantity is 0.01.';
export const INVALID_QUANTITY_MESSAGE = 'Enter a valid quantity.';
export const BASE_TOO_SMALL_MESSAGE = 'Quantity is too small to move stock.';

export interface EntryRefusal {
  ok: false;
  error: 'empty' | 'invalid' | 'fraction' | 'too_small' | 'whole_only';
  message: string;
}

export type EntryQuantityResult = { ok: true; quantity: number } | EntryRefusal;

/** Its message is shown as it stands. */
export class QuantityEntryError extends Error {
  override name = 'QuantityEntryError';
}

const refuse = (error: EntryRefusal['error'], message: string): EntryRefusal => ({ ok: false, error, message });

export function confirmEntryQuantity(
  typed: string | number | null | undefined,
  options: { allowFraction?: boolean; wholeMessage?: string } = {},
): EntryQuantityResult {
  const { allowFraction = false, wholeMessage = WHOLE_UNIT_QUANTITY_MESSAGE } = options;
  const text = cleaned(typed);
  if (text === '' || text === '.') return refuse('empty', INVALID_QUANTITY_MESSAGE);

  const fraction = inspectFraction(text);
  if (fraction && !fraction.ok) return fraction;
  const isRounded = fraction !== null || allowFraction;
  const quantity = fraction
    ? Number(fraction.cents) / 100
    : allowFraction
      ? roundHalfUpPlain(text)
      : decimalNumber(text);
  if (!Number.isFinite(quantity)) return refuse('invalid', INVALID_QUANTITY_MESSAGE);
  if (quantity <= 0)
    return isRounded ? refuse('too_small', TOO_SMALL_MESSAGE) : refuse('invalid', INVALID_QUANTITY_MESSAGE);
  return allowFraction || Number.isInteger(quantity) ? { ok: true, quantity } : refuse('whole_only', wholeMessage);
}

/** To two places, half up; not a number when it can't be read. */
export function roundEntryQuantity(value: string | number): number {
  const text = cleaned(value);
  if (!text.includes('/')) return roundHalfUpPlain(text);
  const entry = confirmEntryQuantity(text, { allowFraction: true });
  return entry.ok ? entry.quantity : Number.NaN;
}

/** The number that a quantity field says, with all its places; null while it says none. "1/3" is 0.33, as at the till. */
export const enteredQuantity = (typed: string): number | null =>
  typedQuantity(withoutGaps(typed).replace(/[^-]+\/.+/, (fraction) => String(roundEntryQuantity(fraction))));

/** Stands under a fraction while it is typed: "1/3 ≈ 0.33 kg". */
export function fractionPreview(text: string | null | undefined, unitLabel?: string | null): string | null {
  const fraction = inspectFraction(cleaned(text));
  if (!fraction?.ok) return null;
  const { whole, numerator, denominator, cents, exact } = fraction;
  const typed = `${whole ? `${whole} ` : ''}${numerator}/${denominator}`;
  return `${typed} ${exact ? '=' : '≈'} ${Number(cents) / 100}${unitLabel ? ` ${unitLabel}` : ''}`;
}

/** A quantity typed in some unit, and the base units that it comes to. */
export function entryBaseQuantity(
  typed: string | number,
  allowFraction: boolean,
  conversionFactor: number,
  wholeMessage = TRANSFER_WHOLE_UNIT_MESSAGE,
): { ok: true; selected: number; base: number } | EntryRefusal {
  if (typeof typed === 'number' && (typed === 0 || !Number.isFinite(typed)))
    return refuse('empty', INVALID_QUANTITY_MESSAGE);
  const entry = confirmEntryQuantity(typed, { allowFraction, wholeMessage });
  if (!entry.ok) return entry;
  const base = roundBaseQuantity(entry.quantity * conversionFactor);
  return base > 0 ? { ok: true, selected: entry.quantity, base } : refuse('too_small', BASE_TOO_SMALL_MESSAGE);
}

const cleaned = (typed: string | number | null | undefined): string =>
  typeof typed === 'number' ? decimalToPlain(typed) : plainQuantityText(withoutGaps(typed ?? ''));

/** A blank says something only ahead of a fraction, as in "1 1/2": "1 250" is 1250, and "1 5" a slip for 15. */
const withoutGaps = (typed: string): string => typed.replace(/\s+(?!\d+\s*\/)/g, '');

/** Its shortest digits, without an exponent. */
function decimalToPlain(value: number): string {
  const [, sign = '', whole = '', fraction = '', exponent] = /^(-?)(\d)\.?(\d*)e([+-]\d+)$/.exec(String(value)) ?? [];
  if (!exponent) return String(value);
  const shift = Number(exponent);
  return (
    sign + (shift < 0 ? `0.${'0'.repeat(-shift - 1)}${whole}${fraction}` : (whole + fraction).padEnd(shift + 1, '0'))
  );
}

/** `Number` alone would also read "0x10". */
const decimalNumber = (text: string): number => (/^[\d.e+-]+$/i.test(text) ? Number(text) : Number.NaN);

/** On the digits: 1.005 is 1.01, although the floating-point number lies below it. */
function roundHalfUpPlain(text: string): number {
  const [, sign, whole = '', fraction = ''] = /^(-?)(\d*)(?:\.(\d*))?$/.exec(text) ?? [];
  if (whole + fraction === '') return Number.NaN;
  const digits = fraction.padEnd(ENTRY_PLACES + 1, '0');
  const kept = BigInt(whole + digits.slice(0, ENTRY_PLACES)) + (digits.charAt(ENTRY_PLACES) >= '5' ? 1n : 0n);
  return Number(`${sign}${kept}e-${ENTRY_PLACES}`) + 0;
}

type Fraction = { ok: true; whole: bigint; numerator: bigint; denominator: bigint; cents: bigint; exact: boolean };

/** Null for a text without a stroke. */
function inspectFraction(text: string): Fraction | EntryRefusal | null {
  if (!text.includes('/')) return null;
  const [, ones = '0', above = '0', below = '0'] = /^(?:(\d+)\s+)?(\d+)\/(\d+)$/.exec(text) ?? [];
  const isUsable = (digits: string) => Number.isSafeInteger(Number(digits)) && Number(digits) > 0;
  if (!isUsable(above) || !isUsable(below)) return refuse('fraction', FRACTION_MESSAGE);
  const [whole, numerator, denominator] = [BigInt(ones), BigInt(above), BigInt(below)];
  const rest = (numerator * 100n) % denominator;
  const cents = whole * 100n + (numerator * 100n) / denominator + (rest * 2n >= denominator ? 1n : 0n);
  return { ok: true, whole, numerator, denominator, cents, exact: rest === 0n };
}
