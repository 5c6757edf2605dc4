/*
 * Turns raw order and balance values into the short labels of a customer brief. Each function
 * stands alone and has an answer for missing values: a dash, null, or a default label.
 */
import { PART_PAID_MONEY_LABEL } from '@/lib/sales/part-paid';
import { wordOf } from '@/lib/values/words';

// What a sales rep reads of a customer during a visit.

export const STOP_HUB_HISTORY_LIMIT = 5;
export const STOP_HUB_PAYMENT_TYPES = ['payment', 'mobile_money', 'cheque'] as const;
export const STOP_HUB_CHARGE_TYPES = ['debit', 'credit', 'adjustment'] as const;

type Text = string | null;

export interface BriefOrder {
  id: string;
  placedAt: Text;
  totalCents: number;
  fulfillmentStatus: string;
  paymentMethod: Text;
  buyerPaymentStatus: Text;
  itemCount: number;
  firstItemName: Text;
  moneyLabel?: Text;
}

const STATUS_LABELS: Readonly<Record<string, string>> = {
  refunded: 'Returned',
  partially_refunded: 'Partly returned',
  partially_paid: PART_PAID_MONEY_LABEL,
  partial: PART_PAID_MONEY_LABEL,
  paid: 'Paid',
  completed: 'Paid',
};

export function stopHubOrderMoneyLabel(
  order: Pick<BriefOrder, 'paymentMethod' | 'buyerPaymentStatus' | 'moneyLabel'>,
): string {
  const ofMethod = ['on_account', 'credit'].includes(wordOf(order.paymentMethod)) ? 'On account' : 'Unpaid';
  // The order's own label wins, then a known payment status, and the method decides last: a
  // refunded order on credit reads "Returned", not "On account".
  return order.moneyLabel || STATUS_LABELS[wordOf(order.buyerPaymentStatus)] || ofMethod;
}

export function owingHeadline(balanceCents: number): { label: 'Due' | 'Store credit' | 'Settled'; cents: number } {
  const cents = Number.isFinite(balanceCents) ? Math.round(balanceCents) : 0;
  // Rounding comes first, so a balance of 0.4 or -0.4 cents is settled and not due or credit.
  // Below this line a negative balance is the customer's credit and is shown without its sign.
  if (cents === 0) return { label: 'Settled', cents: 0 };
  return cents > 0 ? { label: 'Due', cents } : { label: 'Store credit', cents: -cents };
}

/** "Sugar · +2"; null when nothing is known of the goods. */
export function orderItemSubtitle(firstItemName: Text | undefined, itemCount: number): string | null {
  const count = Number.isFinite(itemCount) ? Math.max(0, Math.round(itemCount)) : 0;
  const name = firstItemName?.trim();
  if (name) return count > 1 ? `${name} · +${count - 1}` : name;
  if (count === 0) return null;
  return count === 1 ? '1 item' : `${count} items`;
}

const MONTHS = ['Jan', 'Feb', 'Mar', 'Apr', 'May', 'Jun', 'Jul', 'Aug', 'Sep', 'Oct', 'Nov', 'Dec'];

/** "5 Mar", in another year with it. */
export function stopHubWhenLabel(isoText: Text | undefined, now = new Date()): string {
  // new Date(null) would be a valid day in 1970; NaN makes a missing date invalid, so that it ends
  // as the dash.
  const at = new Date(isoText || Number.NaN);
  if (Number.isNaN(at.getTime())) return '—';
  const day = `${at.getDate()} ${MONTHS[at.getMonth()]}`;
  return at.getFullYear() === now.getFullYear() ? day : `${day} ${at.getFullYear()}`;
}

/**
 * '12ab-34cd-56ef' becomes '12AB34CD'. Two ids may share these eight characters, so this is for
 * reading, not for lookups.
 */
export const stopHubShortId = (id: string): string => id.replaceAll('-', '').slice(0, 8).toUpperCase();
