import { formatCurrency } from '@/lib/money';
import { signedCents, sumCents, wholeCents } from '@/lib/sales/cents';

// A customer's running total, as people read it. Above 0 the customer owes; below 0 the outlet holds store credit.

export const CUSTOMER_HAS_DUE_PREDICATE = 'credit_balance_cents > 0';
export const CUSTOMER_HAS_DUE_PREDICATE_C = `c.${CUSTOMER_HAS_DUE_PREDICATE}`;

export type CustomerBalanceKind = 'owes' | 'credit' | 'settled';

export interface BalanceSummary {
  owingCount: number;
  dueCents: number;
  creditCents: number;
}

export const customerDueCents = wholeCents;

export const storeCreditCents = (balance: unknown): number => wholeCents(-signedCents(balance));

export function customerListBalanceKind(balance: unknown): CustomerBalanceKind {
  if (customerDueCents(balance) > 0) return 'owes';
  return storeCreditCents(balance) > 0 ? 'credit' : 'settled';
}

export const customerBalancePillLabel = (balance: unknown, currencyCode?: string | null): string =>
  `${customerDueCents(balance) > 0 ? 'Due' : 'Credit'} ${formatCurrency(Math.abs(signedCents(balance)), currencyCode)}`;

export const customerListStatusLabel = (balance: unknown, currencyCode?: string | null): string =>
  signedCents(balance) === 0 ? 'Settled' : customerBalancePillLabel(balance, currencyCode);

const TONES = { owes: 'warning', credit: 'success', settled: 'neutral' } as const;

export const customerListStatusTone = (balance: unknown) => TONES[customerListBalanceKind(balance)];

export function summarizeCustomerListBalances(
  customers: readonly { credit_balance_cents?: number | null }[],
): BalanceSummary {
  const balances = customers.map((customer) => customer.credit_balance_cents);
  return {
    owingCount: balances.filter((balance) => customerDueCents(balance) > 0).length,
    dueCents: sumCents(balances, customerDueCents),
    creditCents: sumCents(balances, storeCreditCents),
  };
}

/** The part of a payment that is more than the customer owes. */
export const paymentStoreCreditCents = (dueCents: unknown, amountCents: unknown): number =>
  wholeCents(wholeCents(amountCents) - customerDueCents(dueCents));

export type PaymentCheck =
  | { ok: true; storeCreditCents: number; needsBalanceConfirm: boolean }
  | { ok: false; message: string; storeCreditCents: 0 };

/** Paying too much is allowed once somebody has confirmed it. A cheque can't: it moves nothing until it clears. */
export function validatePaymentAgainstCustomerDue(payment: {
  dueCents: number;
  amountCents: number;
  type?: string;
}): PaymentCheck {
  if (wholeCents(payment.amountCents) === 0) return { ok: false, message: 'Enter a valid amount', storeCreditCents: 0 };
  const excess = payment.type === 'cheque' ? 0 : paymentStoreCreditCents(payment.dueCents, payment.amountCents);
  return { ok: true, storeCreditCents: excess, needsBalanceConfirm: excess > 0 };
}

/** Names the outlet: the same person may owe at another one, and each keeps its own account. */
export function balanceRemainderConfirmMessage(
  excessCents: number,
  formatMoney: (cents: number) => string,
  outletName: string,
): string {
  if (wholeCents(excessCents) === 0) return 'Record this payment?';
  return `This is ${formatMoney(wholeCents(excessCents))} more than they owe at ${outletName || 'this outlet'}. The rest goes to their balance there. Continue?`;
}
