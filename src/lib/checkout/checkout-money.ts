import { ungroupedFrancs } from '@/lib/money';

export { fieldAmount as amountText, formatCurrencyInFull as formatCheckoutMoney } from '@/lib/money';

const truncated = (value: unknown) => Math.trunc(Number(value)) || 0;

export function resolveCheckoutChargeCents(totalCents: unknown, discountCents: unknown): number {
  return Math.max(0, truncated(totalCents) - Math.max(0, truncated(discountCents)));
}

/** Digits and one decimal point: the comma of "1,000" must never be read as a point. */
export function cleanReceivedText(typed: string, currency?: string): string {
  const [units = '', ...decimals] = ungroupedFrancs(typed.replace(/[^\d.]/g, ''), currency).split('.');
  return decimals.length > 0 ? `${units}.${decimals.join('').slice(0, 2)}` : units;
}

export const receivedCentsOf = (text: string): number => Math.round((Number.parseFloat(text) || 0) * 100);
