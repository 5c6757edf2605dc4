/*
 * Decides whether an order may be called off and, if not, why. The checks run from the order's
 * state through the user's role to its money, and the first that fails gives the reason, so their
 * sequence decides which refusal is reported. An order with money in can still go if it is of the
 * 'pos' channel and has a named customer. The check of the typed reason and the sentences for
 * refusal codes stand beside this and take no part in the decision.
 */
import { isWalkInCustomerName } from '@/lib/customers/walk-in';
import { wholeCents } from '@/lib/sales/cents';
import { wordOf } from '@/lib/values/words';
import { parseStage } from './fulfillment-stages';

// An order can be called off while nothing has happened to it that can't be taken back.

type Text = string | null;

export interface CancellableOrder {
  fulfillmentStatus?: Text;
  saleChannel?: Text;
  escrowStatus?: Text;
  buyerPaid?: boolean;
  amountReceivedCents?: number | null;
  storeFundsReceived?: boolean;
  storeFundsState?: Text;
  paymentStatus?: Text;
  customerId?: Text;
  customerName?: Text;
}

type Refusal =
  | 'already_cancelled'
  | 'not_in_queue'
  | 'delivered'
  | 'processing_started'
  | 'paid'
  | 'payment_state'
  | 'paid_no_customer';

/**
 * `moneyTaken` marks an order that can go although money came in, so that a caller can tell the
 * two cases apart.
 */
export type CancelEligibility = { eligible: true; moneyTaken?: true } | { eligible: false; reason: Refusal };

const refused = (reason: Refusal): CancelEligibility => ({ eligible: false, reason });

/**
 * Any state outside this list counts as money in, and of those only 'paid_out' can still lead to a
 * cancellation.
 */
const NO_MONEY_IN = ['unpaid', 'not_applicable'];

export function evaluateOrderCancelEligibility(
  order: CancellableOrder,
  { jobRole }: { jobRole?: Text } = {},
): CancelEligibility {
  const status = wordOf(order.fulfillmentStatus);
  if (status === 'cancelled' || status === 'canceled') return refused('already_cancelled');
  if (status === 'not_required' || order.saleChannel === 'unknown') return refused('not_in_queue');
  if (parseStage(status) === 'delivered') return refused('delivered');
  // Without a role this check is skipped, so a caller that wants it has to pass `jobRole`.
  if (jobRole && !mayCancelAt(status, wordOf(jobRole))) return refused('processing_started');
  return byMoney(order);
}

/**
 * An order not yet taken up may be cancelled in any role, a later one only by an owner or manager:
 * at 'packing' a manager gets true and a cashier false.
 */
function mayCancelAt(status: string, role: string): boolean {
  if (['placed', 'pending', ''].includes(status)) return true;
  // Here only a word that names no stage parses as "placed".
  return (role === 'owner' || role === 'manager') && parseStage(status) !== 'placed';
}

function byMoney(order: CancellableOrder): CancelEligibility {
  // Money in escrow refuses even a 'pos' order with a named customer, so this precedes the rules
  // for paid orders.
  if (wordOf(order.escrowStatus) === 'held_in_escrow') return refused('paid');
  // A missing payment status is read as 'pending', the one word that lets an order without money
  // through.
  const [funds, payment] = [wordOf(order.storeFundsState), wordOf(order.paymentStatus) || 'pending'];
  // One sign of money is enough, even if the other fields show none.
  const hasMoneyIn =
    order.buyerPaid ||
    wholeCents(order.amountReceivedCents) > 0 ||
    order.storeFundsReceived ||
    !NO_MONEY_IN.includes(funds);
  if (!hasMoneyIn) return payment === 'pending' ? { eligible: true } : refused('payment_state');
  if (order.saleChannel !== 'pos' || ![...NO_MONEY_IN, 'paid_out'].includes(funds)) return refused('paid');
  if (['refunded', 'partially_refunded', 'failed'].includes(payment)) return refused('payment_state');
  // A walk-in name doesn't count even with an id, since store credit needs a named customer to
  // hold it.
  const isNamed = order.customerId && !isWalkInCustomerName(order.customerName);
  return isNamed ? { eligible: true, moneyTaken: true } : refused('paid_no_customer');
}

/**
 * `offer` doubles as the second argument, from which only `jobRole` is read.
 */
export function canShowCancelOrder(offer: { canCancel: boolean; record?: CancellableOrder | null; jobRole?: Text }) {
  return Boolean(offer.canCancel && offer.record && evaluateOrderCancelEligibility(offer.record, offer).eligible);
}

export const ORDER_CANCEL_REASON_MIN = 3;
export const ORDER_CANCEL_REASON_MAX = 200;

/**
 * Lengths are those of the trimmed text: ' ab ' counts as 2 and is refused, while exactly 3 and
 * exactly 200 pass.
 */
export function validateCancelReason(text?: Text): { ok: true; reason: string } | { ok: false; message: string } {
  const reason = (text ?? '').trim();
  if (reason.length < ORDER_CANCEL_REASON_MIN)
    return { ok: false, message: `Give a reason (at least ${ORDER_CANCEL_REASON_MIN} characters).` };
  if (reason.length > ORDER_CANCEL_REASON_MAX)
    return { ok: false, message: `Keep the reason under ${ORDER_CANCEL_REASON_MAX} characters.` };
  return { ok: true, reason };
}

/**
 * In a Map a code such as 'constructor' finds nothing, where a plain object would yield an
 * inherited member.
 */
const SERVER_REFUSALS = new Map(
  Object.entries({
    PAID_CANCEL_REQUIRES_REFUND:
      'This order has been paid. Paid orders are not cancelled — return or refund it instead.',
    PAID_CANCEL_NEEDS_CUSTOMER:
      'This paid order has no named customer to hold store credit. Use Order Returns instead.',
    CANCEL_FULFILLMENT_STARTED:
      'This booking can no longer be cancelled after fulfillment starts. Ask a manager to cancel it.',
    DELIVERED_USE_RETURNS: 'This order was already delivered. Use Order Returns for a delivered sale.',
    SALE_VOIDED: 'This sale was voided. It is already closed — cancel is not needed.',
  }),
);

/**
 * Null for an unknown or missing code leaves the wording to the caller.
 */
export const orderCancelRefusalMessage = (code?: Text): string | null => SERVER_REFUSALS.get(code ?? '') ?? null;
