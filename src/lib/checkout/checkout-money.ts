import { plainMoneyInput, ungroupedFrancs } from '@/lib/money';

export {
  fieldAmount as amountText,
  formatCurrencyInFull as formatCheckoutMoney,
  parseCurrency as receivedCentsOf,
} from '@/lib/money';

const truncated = (value: unknown) => Math.trunc(Number(value)) || 0;

export function resolveCheckoutChargeCents(totalCents: unknown, discountCents: unknown): number {
  return Math.max(0, truncated(totalCents) - Math.max(0, truncated(discountCents)));
}

export const cleanReceivedText = (typed: string, currency?: string): string =>
  plainMoneyInput(ungroupedFrancs(typed.replace(/[^\d.,]/g, ''), currency));
