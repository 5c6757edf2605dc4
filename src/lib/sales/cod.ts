/*
 * Decides, from amounts the caller passes in, whether a cash-on-delivery order may be marked
 * delivered, and keeps the wording and limits that go with that answer. The functions hold no
 * state and read no ledger, so a stale figure gives a stale answer. One works out how much debt
 * undelivered goods take away, one tells whether payment can be collected from the order sheet,
 * and the delivery decision turns what is still owed into a pass or a refusal. The override
 * helpers answer false whatever they are given, which matches the decision: it has no overridden
 * outcome.
 */
import { wholeCents } from './cents';
import { isCodPaymentMethodName } from './payment-methods';

// Cash on delivery: money that is still owed holds the delivery back, and nobody may override that.

export const COD_UNPAID_DELIVERY_CODE = 'COD_UNPAID_DELIVERY';
export const COD_UNPAID_DELIVERY_MESSAGE =
  "This cash-on-delivery order isn't fully paid yet. Collect the payment first.";
export const COD_COLLECT_FULL_MESSAGE = 'Collect the full payment first.';
export const COD_KEEPS_SOME_MESSAGE =
  'If the customer keeps only some of the goods, collect nothing here: have the order recorded as refused at the door, then sell what they keep at the till.';
export const COD_CHEQUE_NOT_CLEARED_MESSAGE =
  "A cheque on this cash-on-delivery order hasn't cleared yet. It can be marked delivered once the cheque clears.";
export const COD_CHEQUE_WAITING_PAYMENT_MESSAGE =
  "The cheque hasn't cleared yet. This order can be delivered once it clears.";
export const COD_BALANCE_CHANGED_MESSAGE = 'The amount owed on this order has changed. Check it and collect again.';
/** With what is owed at the door, the sum of both. */
export const deliveryFeeText = (money: (cents: number) => string, feeCents: number, owedCents: number): string =>
  `The delivery fee of ${money(feeCents)} comes on top${owedCents > 0 ? `: ${money(owedCents + feeCents)} in all` : ''}.`;
/** Where mobile money is only recorded. */
export const NO_PROMPT_MESSAGE = 'No prompt is sent. Collect only what has arrived.';
export const COD_ON_ACCOUNT_NOT_AVAILABLE_MESSAGE =
  'On account is not available on this order. Collect the payment, or ask a manager to override.';
export const COD_OVERRIDE_REASON_REQUIRED_MESSAGE = 'Enter a reason for the override.';
export const COD_OVERRIDE_NOT_ALLOWED_MESSAGE = 'Cash-on-delivery must be paid in full before it is marked delivered.';
export const COD_NO_CHEQUE_MESSAGE =
  "A cheque can't pay a cash-on-delivery order. Collect cash or MoMo when it is delivered.";
export const COD_OVERRIDE_MIN_REASON_LENGTH = 3;
export const COD_OVERRIDE_MAX_REASON_LENGTH = 500;
export const COD_DELIVERY_OVERRIDE_METADATA_KEY = 'cod_delivery_override';

export const COD_COLLECTED_NOTE = 'CoD collected from Orders';

/** Marks the ledger row that takes undelivered goods off the sale's debt. */
export const COD_SHORT_SUPPLY_NOTE = 'CoD short supply: not delivered';

/** What was not delivered comes off the debt, but never more than was booked. */
export function codShortSupplyTargetCents(sale: {
  debitCents?: number | null;
  shortSupplyGoodsCents?: number | null;
  shortSupplyShippingCents?: number | null;
}): number {
  const shortCents = wholeCents(sale.shortSupplyGoodsCents) + wholeCents(sale.shortSupplyShippingCents);
  // With 3000 of goods and 500 of shipping short against a debit of 2000, the result is 2000, not
  // 3500, so the debt can reach zero but not turn into a credit.
  return Math.min(shortCents, wholeCents(sale.debitCents));
}

export function showCollectPaymentOnOrderSheet(order: {
  cancelled?: boolean;
  paymentMethod?: string | null;
  balanceDueCents: number;
  canTakePayment: boolean;
}): boolean {
  if (order.cancelled) return false;
  return isCodPaymentMethodName(order.paymentMethod) && order.balanceDueCents > 0 && order.canTakePayment;
}

/**
 * Runs of whitespace, line breaks included, become one space before the cut, so the maximum length
 * counts cleaned text. Null gives an empty string. The minimum length is not checked here.
 */
export const normalizeCodOverrideReason = (reason?: string | null): string =>
  (reason ?? '').replace(/\s+/g, ' ').trim().slice(0, COD_OVERRIDE_MAX_REASON_LENGTH);

export const canOverrideCodDelivery = (_anybody?: unknown): boolean => false;

export const codOverrideAllowed = (_user: {
  role?: string | null;
  canFulfil?: boolean;
  permissionsReady?: boolean;
}): boolean => false;

/**
 * Check ok first: only a refusal carries a reason and a message. The literal types null and false
 * keep a granted override from compiling.
 */
export type CodDeliveryDecision =
  | { ok: true; owedCents: number; override: null }
  | { ok: false; owedCents: number; reason: 'cod_unpaid' | 'needs_permission'; message: string; canOverride: false };

/** Asking for an override only changes the words of the refusal. */
export function decideCodDelivery(delivery: {
  owedCents?: number | null;
  canOverride?: boolean;
  overrideReason?: string | null;
}): CodDeliveryDecision {
  const owedCents = wholeCents(delivery.owedCents);
  if (owedCents === 0) return { ok: true, owedCents, override: null };
  const refusal = { ok: false, owedCents, canOverride: false } as const;
  // Any string counts as asking for an override, even an empty one; null or undefined gets the
  // plain unpaid refusal. Both carry the same owed amount.
  return typeof delivery.overrideReason === 'string'
    ? { ...refusal, reason: 'needs_permission', message: COD_OVERRIDE_NOT_ALLOWED_MESSAGE }
    : { ...refusal, reason: 'cod_unpaid', message: COD_UNPAID_DELIVERY_MESSAGE };
}
