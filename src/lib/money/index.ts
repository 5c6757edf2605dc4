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

const SYMBOLS = new Map<string, string>(Object.entries(SUPPORTED_CURRENCIES));
const MONEY_TEXT = new Intl.NumberFormat('en-US', { minimumFractionDigits: 2, maximumFractionDigits: 2 });

/** A currency that isn't in the table stands for itself; without one it is the cedi. */
export function getCurrencySymbol(currencyCode?: string | null): string {
  if (!currencyCode) return SUPPORTED_CURRENCIES.GHS;
  return SYMBOLS.get(currencyCode) ?? currencyCode;
}

/** Cents as people read them: "₵2,500.75". */
export function formatCurrency(cents?: number | null, currencyCode?: string | null): string {
  const amount = Number.isFinite(cents) ? Number(cents) / 100 : 0;
  return getCurrencySymbol(currencyCode) + MONEY_TEXT.format(amount);
}

/** The value in tenths, without a decimal that says nothing: "1.8", "2". */
const inTenths = (value: number) => String(Math.round(value * 10) / 10);

/** For tiles and charts, where a whole amount has no room: "₵27.5K". */
export function formatCurrencyStatShorthand(cents?: number | null, currencyCode?: string | null): string {
  const amount = Number.isFinite(cents) ? Number(cents) / 100 : 0;
  const size = Math.abs(amount);
  if (size < 1000) return formatCurrency(cents, currencyCode);
  const sign = getCurrencySymbol(currencyCode) + (amount < 0 ? '-' : '');
  if (size >= 1e9) return `${sign}${inTenths(size / 1e9)}B`;
  if (size >= 1e6) return `${sign}${inTenths(size / 1e6)}M`;
  const thousands = size / 1000;
  return `${sign}${thousands >= 100 ? Math.round(thousands) : inTenths(thousands)}K`;
}
