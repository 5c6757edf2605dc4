/*
 * Reads expiry dates and their kinds from loosely typed values and turns them into a tone or a
 * text. All date functions go through normalizeExpiresOn, so whatever does not begin with
 * year-month-day ends as 'none' or a dash instead of an error.
 */
import { formatCalendarYmd } from '@/lib/dates/calendar-date';

export const EXPIRY_KINDS = ['sell_by', 'best_before', 'expiry', 'use_by'] as const;
export type ExpiryKind = (typeof EXPIRY_KINDS)[number];
export type ExpiryTone = 'none' | 'expired' | 'soon' | 'ok';

export const EXPIRY_KIND_LABELS: Readonly<Record<ExpiryKind, string>> = {
  sell_by: 'Sell by',
  best_before: 'Best before',
  expiry: 'Expiry',
  use_by: 'Use by',
};

const OTHER_SPELLINGS = new Map<string, ExpiryKind>([
  ['sellby', 'sell_by'],
  ['bestbefore', 'best_before'],
  ['expires', 'expiry'],
  ['expiration', 'expiry'],
  ['useby', 'use_by'],
]);

const SOON_DAYS = 30;
const NO_DATE = '—';

export function normalizeExpiresOn(value: unknown): string | null {
  // The pattern has no end anchor: a timestamp keeps its leading date as written, with no shift
  // between time zones.
  return /^\d{4}-\d{2}-\d{2}/.exec(String(value ?? '').trim())?.[0] ?? null;
}

export function normalizeExpiryKind(value: unknown): ExpiryKind | null {
  const word = String(value ?? '')
    .trim()
    .toLowerCase()
    .replace(/[\s-]+/g, '_');
  // "Best-Before" has become best_before by now and matches directly; the map catches words such
  // as "expires".
  return EXPIRY_KINDS.find((kind) => kind === word) ?? OTHER_SPELLINGS.get(word) ?? null;
}

/** Goods keep until the end of their day, by this device's clock. */
export function expiryTone(value: unknown, now = new Date()): ExpiryTone {
  const day = normalizeExpiresOn(value);
  // Without an offset the text is read as local time.
  const end = day ? Date.parse(`${day}T23:59:59`) : Number.NaN;
  if (Number.isNaN(end)) return 'none';
  if (end < now.getTime()) return 'expired';
  // setDate changes its object, so a copy protects the caller's now. It also rolls over months: 5
  // March plus 30 is 4 April.
  return end <= new Date(now).setDate(now.getDate() + SOON_DAYS) ? 'soon' : 'ok';
}

export function formatExpiresOn(value: unknown): string {
  const day = normalizeExpiresOn(value);
  return day ? formatCalendarYmd(day) : NO_DATE;
}

export function formatProductExpiry(value: unknown, kind?: ExpiryKind | null): string {
  return normalizeExpiresOn(value) ? `${EXPIRY_KIND_LABELS[kind ?? 'expiry']} ${formatExpiresOn(value)}` : NO_DATE;
}
