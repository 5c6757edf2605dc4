import { dollarsToCents, getCurrencySymbol, typedAmount, unformatMoney } from './index';

// Amounts in the product forms. Unlike `parseMoneyToNumber` these tell "nothing typed" from 0: a blank price isn't free.

/** The number that the text begins with. */
export function parseMoneyAmount(text: string): number | null {
  const amount = typedAmount(text);
  return Number.isFinite(amount) ? amount : null;
}

export function parsePositiveNumber(text: string): number | null {
  const amount = parseMoneyAmount(text);
  return amount !== null && amount > 0 ? amount : null;
}

export function parseRequiredPriceCents(text: string): number | null {
  const amount = parsePositiveNumber(text);
  return (amount && dollarsToCents(amount)) || null;
}

export function parseOptionalCostCents(text: string): { cents: number | null; invalid: boolean } {
  const amount = parseMoneyAmount(text);
  if (amount !== null && amount >= 0) return { cents: dollarsToCents(amount), invalid: false };
  return { cents: null, invalid: unformatMoney(text).trim() !== '' };
}

/** The sign in the unit editors, which write the cedi in full. */
export function editorCurrencySign(currencyCode?: string | null): string {
  return !currencyCode || currencyCode === 'GHS' ? 'GH₵' : getCurrencySymbol(currencyCode);
}
