import { unformatMoney } from '@/lib/money';
import type { GateRole } from '@/lib/permissions/roles';
import { signedCents, wholeCents } from '@/lib/sales/cents';
import { numberOr } from '@/lib/values/server-row';
import { wordOf } from '@/lib/values/words';
import { isProfileGradePhone } from './phone';

// How much a named customer may owe. A limit of 0 allows no debt at all; no limit allows any.

type Cents = number | null | undefined;
type Text = string | null | undefined;

export const REP_CREDIT_BLOCK_MESSAGE =
  "This sale would put this customer over the credit limit. A manager has to raise the customer's limit.";
export const CREDIT_LIMIT_NEEDS_PHONE = 'Add a phone number to set a credit limit';
export const CREDIT_LIMIT_INSTITUTION_HINT = "Business clients don't have a credit limit.";

const MANAGING_ROLES = ['owner', 'admin', 'manager', 'merchant_admin'];

export type CreditVerdict =
  { action: 'allow' } | { action: 'warn' | 'block'; projectedDue: number; limitCents: number };
export type CreditAction = CreditVerdict['action'];

function limitOf(value: unknown): number | null {
  const cents = numberOr(value, -1);
  return cents >= 0 ? Math.round(cents) : null;
}

export const effectiveCreditLimitCents = (profileLimit: Cents, storeDefault: Cents): number | null =>
  limitOf(profileLimit) ?? limitOf(storeDefault);

/** Below 0 when the customer is over the limit already. */
export function creditHeadroomCents(balance: Cents, limit: Cents): number | null {
  const limitCents = limitOf(limit);
  return limitCents === null ? null : limitCents - signedCents(balance);
}

export const creditLimitDeltaAfterPaymentCents = (sale: { newCreditCents: Cents; debtClearedCents?: Cents }): number =>
  wholeCents(sale.newCreditCents) - wholeCents(sale.debtClearedCents);

/** A sale that doesn't raise the due is never refused. */
export function evaluateBusinessCreditLimit(sale: {
  isNamed?: boolean;
  balanceCents?: Cents;
  deltaCents: Cents;
  limitCents?: Cents;
  storeDefaultCents?: Cents;
  block?: boolean | number | null;
}): CreditVerdict {
  const delta = numberOr(sale.deltaCents, 0);
  const limitCents = effectiveCreditLimitCents(sale.limitCents, sale.storeDefaultCents);
  if (sale.isNamed === false || delta <= 0 || limitCents === null) return { action: 'allow' };
  const projectedDue = Math.max(0, numberOr(sale.balanceCents, 0) + delta);
  if (projectedDue <= limitCents) return { action: 'allow' };
  return { action: sale.block === true || sale.block === 1 ? 'block' : 'warn', projectedDue, limitCents };
}

/** In the field nobody is there to be asked, so a warning blocks. */
export const salesRepCreditAction = (action: CreditAction, isInField: boolean): CreditAction =>
  action !== 'allow' && isInField ? 'block' : action;

/** The limit lives on the merchant's profile of the customer, and only a complete number makes one. */
export function customerCanHoldCreditLimit(customer: {
  isDefault?: boolean | number | null;
  partyType?: Text;
  phone?: Text;
  country?: Text;
}): boolean {
  if (customer.isDefault || wordOf(customer.partyType) === 'institution') return false;
  return isProfileGradePhone(customer.phone, customer.country);
}

export const creditLimitUnavailableHint = (partyType: Text): string =>
  wordOf(partyType) === 'institution' ? CREDIT_LIMIT_INSTITUTION_HINT : CREDIT_LIMIT_NEEDS_PHONE;

export const canManageBusinessCredit = (role: GateRole, canUpdateCustomers: boolean): boolean =>
  canUpdateCustomers && MANAGING_ROLES.includes(wordOf(role));

/** The exponent moves the point in the text, where a multiplication could land just below a half. */
const centsOf = (decimal: string): number => Math.round(Number(`0${decimal}e2`));

/** Forgiving, for a customer's own limit. Null is no limit. */
export function parseCreditLimitInput(text: string): number | null {
  const cents = centsOf(unformatMoney(text.replace(/[^\d.,]/g, '')));
  return text.trim() && Number.isFinite(cents) ? cents : null;
}

/** Strict, for the outlet's default. Null is no limit, undefined no amount. */
export function parseOptionalCreditLimitInput(text: string): number | null | undefined {
  if (!text.trim()) return null;
  const decimal = unformatMoney(text);
  return /^\d+(\.\d{1,2})?$/.test(decimal) ? centsOf(decimal) : undefined;
}

export function parseTermsDaysInput(text: string): number | null {
  const days = Number(text.replace(/\D/g, ''));
  return text.trim() && Number.isFinite(days) ? days : null;
}
