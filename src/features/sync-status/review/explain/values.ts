/*
 * Reads fields of loosely typed records as text, names, numbers, prices or dates, and answers null
 * where a value is missing or unusable, so callers can chain with `??`. Text, names and dates pass
 * through `clean` first, which turns blank strings into null.
 */
import { openPlace } from '@/components/place';
import { getCurrencySymbol, moneyWithSign } from '@/lib/money';
import { isRecord } from '@/lib/values/guards';
import type { ServerRow } from '@/lib/values/server-row';

/** One version of a record: this phone's or the saved one. */
export type Side = ServerRow | null | undefined;

export const recordOr = (value: unknown): Side => (isRecord(value) ? value : null);

export const clean = (value: unknown): string | null =>
  value === null || value === undefined ? null : String(value).trim() || null;

export const firstClean = (...values: unknown[]): string | null => values.map(clean).find(Boolean) ?? null;

/**
 * Matches eight or more hex digits alone, or a listed word with six or more later on: "Visit
 * 3fa9c1…" is an id, "Order 12" is not.
 */
const ID_LIKE = /^(?:[0-9a-f]{8,}|(?:visit|product|stock|customer|sale|order)\b.*\b[0-9a-f]{6,})…?$/i;

/** An id is never shown as a name. */
export function asName(value: unknown): string | null {
  const text = clean(value);
  return text && !ID_LIKE.test(text) ? text : null;
}

export const named = (side: Side) => asName(firstClean(side?.name, side?.customer_name, side?.business_name));

export function asNumber(value: unknown): number | null {
  // Blank text must be ruled out first, because `Number('')` is 0 and would pass as a real figure.
  const isFigure = typeof value === 'number' || (typeof value === 'string' && value.trim() !== '');
  return isFigure && Number.isFinite(Number(value)) ? Number(value) : null;
}

/** In the open outlet's currency, where the record names none. */
export function formatPrice(cents: unknown, recorded: string | null = null): string | null {
  const currency = recorded ?? openPlace().currencyCode;
  const amount = asNumber(cents);
  if (amount === null) return null;
  // Amounts come in hundredths: 1250 is shown as 12.5 of the currency.
  return moneyWithSign(currency && currency !== 'GHS' ? `${currency} ` : getCurrencySymbol(), amount / 100);
}

export const moneyRecord = (side: Side): Side => recordOr(side?.transaction) ?? side;

export function asTime(value: unknown): Date | null {
  const time = new Date(clean(value) ?? Number.NaN);
  return Number.isNaN(time.getTime()) ? null : time;
}
