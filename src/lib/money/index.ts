import { plainQuantityText } from '@/lib/quantities/typed';

/** The currencies an outlet can sell in, with the sign written in front of an amount. */
export const SUPPORTED_CURRENCIES = {
  GHS: '₵',
  NGN: '₦',
  XOF: 'CFA',
  XAF: 'CFA',
  USD: '$',
  EUR: '€',
  GBP: '£',
  KES: 'KSh',
  ZAR: 'R',
  TZS: 'TSh',
  UGX: 'USh',
  RWF: 'FRw',
} as const;

/** CFA francs have no coin below one: a price that is worked out is rounded to whole ones. */
export const isCfaFranc = (currencyCode?: string | null): boolean => currencyCode === 'XOF' || currencyCode === 'XAF';

/** A sum that was worked out, in money that there is. */
export function payableCents(cents: number, currencyCode?: string | null): number {
  const coin = isCfaFranc(currencyCode) ? 100 : 1;
  return Math.round(cents / coin) * coin;
}

const SYMBOLS = new Map<string, string>(Object.entries(SUPPORTED_CURRENCIES));
const MONEY_TEXT = new Intl.NumberFormat('en-US', { minimumFractionDigits: 2, maximumFractionDigits: 2 });

/** A currency that isn't in the table stands for itself; without one it is the cedi. */
export function getCurrencySymbol(currencyCode?: string | null): string {
  if (!currencyCode) return SUPPORTED_CURRENCIES.GHS;
  return SYMBOLS.get(currencyCode) ?? currencyCode;
}

const isFrancSign = (sign: string): boolean => /^(CFA|XOF|XAF) ?$/.test(sign);

/** What stands right before the digits: "F CFA 27.5K". */
export const leadOf = (sign: string): string => (isFrancSign(sign) ? 'F\u00a0CFA\u00a0' : sign);

/**
 * An amount in major units behind the sign of its currency. Francs are written as people there do, "F CFA 1 250": whole,
 * but for an amount that isn't, as nobody could pay what they can't see.
 */
export function moneyWithSign(sign: string, amount: number): string {
  const text = MONEY_TEXT.format(amount);
  if (!isFrancSign(sign)) return sign + text;
  return leadOf(sign) + text.replace(/\.00$/, '').replaceAll(',', '\u00a0');
}

/** Cents as people read them: "₵2,500.75". */
export const formatCurrency = (cents: number | null | undefined, currencyCode: string | null | undefined): string =>
  moneyWithSign(getCurrencySymbol(currencyCode), Number.isFinite(cents) ? Number(cents) / 100 : 0);

/** An average is paid by nobody, so in francs it is whole. */
export const formatAverage = (cents: number, count: number, currencyCode: string | null | undefined): string =>
  formatCurrency(payableCents(count > 0 ? cents / count : 0, currencyCode), currencyCode);

/** The value in tenths, without a decimal that says nothing: "1.8", "2". */
const inTenths = (value: number) => String(Math.round(value * 10) / 10);

/** For tiles and charts, where a whole amount has no room: "₵27.5K". */
export function formatCurrencyStatShorthand(cents?: number | null, currencyCode?: string | null): string {
  const amount = Number.isFinite(cents) ? Number(cents) / 100 : 0;
  const size = Math.abs(amount);
  if (size < 1000) return formatCurrency(cents, currencyCode);
  const sign = leadOf(getCurrencySymbol(currencyCode)) + (amount < 0 ? '-' : '');
  if (size >= 1e9) return `${sign}${inTenths(size / 1e9)}B`;
  if (size >= 1e6) return `${sign}${inTenths(size / 1e6)}M`;
  const thousands = size / 1000;
  return `${sign}${thousands >= 100 ? Math.round(thousands) : inTenths(thousands)}K`;
}

/** From 100,000 on, in steps of ten thousand: "₵9.88M". */
export function formatCurrencyCompact(cents?: number | null, currencyCode?: string | null): string {
  const amount = Number.isFinite(cents) ? Number(cents) / 100 : 0;
  if (Math.abs(amount) < 100_000) return formatCurrency(cents, currencyCode);
  const size = Math.round(Math.abs(amount) / 10_000) * 10_000;
  const sign = leadOf(getCurrencySymbol(currencyCode)) + (amount < 0 ? '-' : '');
  if (size >= 1e9) return `${sign}${Number((size / 1e9).toFixed(5))}B`;
  return size >= 1e6 ? `${sign}${Number((size / 1e6).toFixed(2))}M` : `${sign}${size / 1000}K`;
}

/** What an amount field opens with: "2500.75", and whole francs as "2500". */
export const fieldAmount = (cents: number, currencyCode: string | null | undefined): string =>
  isCfaFranc(currencyCode) && cents % 100 === 0 ? String(cents / 100) : (cents / 100).toFixed(2);

/** An amount in major units, without a sign of the currency: "2,500.75". */
export const formatMoney = (amount: number): string => MONEY_TEXT.format(amount);

export const formatAmount = (cents: number): string => formatMoney(cents / 100);

export const dollarsToCents = (amount: number): number => Math.round(amount * 100);

export const centsToDollars = (cents: number): number => cents / 100;

/**
 * The digits of a typed amount, with one decimal sign. Some keypads have only a comma: that of "7,50" is kept, and that of
 * "1,200" goes with the third digit behind it.
 */
export function plainMoneyInput(typed: string): string {
  const kept = typed.replace(/[^\d.,]|,(?=\d{3})/g, '');
  const [whole = '', ...decimals] = kept.split(/[.,]/);
  return whole + kept.charAt(whole.length) + decimals.join('').slice(0, 2);
}

/**
 * What a money field shows of what was typed into it: "4,321.5". With `pad` a whole amount gets ".00". A field that says
 * what it showed `before` takes a decimal comma too: only a deletion leaves a group with fewer than three digits.
 */
export function formatMoneyInput(text: string, pad = false, before?: string): string {
  const wasGrouping = /^,\d{3}/.test((before ?? '').slice(text.lastIndexOf(',')));
  const hasDecimalComma = text.endsWith(',') || (/,\d{1,2}$/.test(text) && !wasGrouping);
  if (before !== undefined && hasDecimalComma) return plainMoneyInput(text);
  const kept = text.replace(/[^\d.]/g, '');
  if (!kept) return '';
  const [whole = '', fraction] = kept.split('.');
  const grouped = whole.replace(/\B(?=(\d{3})+$)/g, ',');
  if (fraction !== undefined) return `${grouped}.${fraction.slice(0, 2)}`;
  return pad ? `${grouped}.00` : grouped;
}

/** The same where the field groups digits: "2,500.75". Behind ".00", one more digit would make thousands of francs. */
export const groupedFieldAmount = (cents: number, currencyCode: string | null | undefined): string =>
  formatMoneyInput(fieldAmount(cents, currencyCode));

/** "1 250", as francs are written. */
const withoutGaps = (typed: string): string => typed.replace(/(?<=\d)\s(?=\d{3}(?!\d))/g, '');

const FRANCS_IN_GROUPS = /^\s*-?[^\d.,]*0*[1-9][\d,]*(?:\.\d{3})+\D*$/;

/**
 * Francs have no hundredths, so "17.200" are seventeen thousand. In a field the first point of "1.250.000" has gone, or become
 * a comma, by the time the second is typed.
 */
export const ungroupedFrancs = (typed: string, currencyCode?: string | null): string =>
  isCfaFranc(currencyCode) && FRANCS_IN_GROUPS.test(typed) ? typed.trim().replace(/(?!^-)\D/g, '') : typed;

/** A typed amount with its decimal point. "1,250" is 1250, and "9,50" is what some keypads make of 9.50. */
export const unformatMoney = (typed: string): string => plainQuantityText(withoutGaps(typed));

/**
 * The number that a typed amount begins with. "1.234,50" may be either of two: it is none. "1 250" is 1250, and so are
 * "0,500" 500 and "1,2500" 12500: money has no thousandths, and fields that group digits leave such texts behind.
 */
export function typedAmount(typed: string): number {
  const text = withoutGaps(typed);
  const plain = text.replace(/,(?=\d{3})/g, '').replaceAll(',', '.');
  return /\..*,/.test(text) || (text.includes(',') && /\..*\./.test(plain)) ? Number.NaN : Number.parseFloat(plain);
}

/** Money as a person types it, with or without sign and commas, in major units; 0 when there is no number. */
export function parseMoneyToNumber(text: string): number {
  const amount = typedAmount(text.replace(/KSh|TSh|USh|FRw|[₵₦$€£CFA\s]|R(?=\d)/gi, ''));
  return Number.isFinite(amount) ? amount : 0;
}

/** The same in cents. */
export const parseCurrency = (text: string): number => dollarsToCents(parseMoneyToNumber(text));

const fullFormats = new Map<string, Intl.NumberFormat>();

/** Money on receipts and the payment sheet, which name their currency in full: "GH₵2,500.75". */
export function formatCurrencyInFull(cents: number, currencyCode?: string | null): string {
  const currency = currencyCode || 'GHS';
  if (isCfaFranc(currency)) return formatCurrency(cents, currency);
  const places = Number.isInteger(cents / 100) ? {} : { minimumFractionDigits: 2, maximumFractionDigits: 2 };
  const key = `${currency}/${places.minimumFractionDigits ?? ''}`;
  const format = fullFormats.get(key) ?? new Intl.NumberFormat('en-GH', { style: 'currency', currency, ...places });
  fullFormats.set(key, format);
  return format.format(Number.isFinite(cents) ? cents / 100 : 0);
}
