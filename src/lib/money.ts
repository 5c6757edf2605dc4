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
