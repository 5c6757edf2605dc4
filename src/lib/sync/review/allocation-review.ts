import { formatCurrency } from '@/lib/money';
import type { GateRole } from '@/lib/permissions/roles';

// A customer's payment whose order never reached the server: the texts with which an owner or manager decides it.

export const ALLOCATION_PARENT_REVIEW_MESSAGE = "Needs review: the payment it belonged to couldn't be found.";
export const ALLOCATION_DECIDER_NEEDED_MESSAGE =
  'This decision needs an owner or manager to be signed in on this phone.';

/** The decision "try again" was taken: the next missing parent brings the row straight back to review. */
export const ALLOCATION_MANUAL_RETRY_REASON = 'allocation_manual_retry';
/** The decision "keep as credit" is on its way to the server. */
export const ALLOCATION_REVIEW_DECISION_REASON = 'allocation_review_decision';
/** The server refused a decision because it doesn't accept who took it. */
export const ALLOCATION_DECIDER_UNVERIFIED_REASON = 'allocation_decider_unverified';

export type OrphanPaymentChoice = 'keep_as_credit' | 'try_again';

export interface OrphanPaymentDetails {
  customerName: string | null;
  amountCents: number;
  currency: string | null;
  paidAt: string | null;
  collectorName: string | null;
  /** As `describeOrderForCard` gives it. */
  orderLabel: string | null;
  balanceIncludesPayment: boolean;
  needsDecider: boolean;
  pendingChoice: OrphanPaymentChoice | null;
}

interface OrphanPaymentChoiceCopy {
  label: string;
  hint: string;
  confirmTitle: string;
  confirmBody: string;
}

export interface OrphanPaymentCard {
  title: string;
  body: string;
  keepAsCredit: OrphanPaymentChoiceCopy;
  tryAgain: OrphanPaymentChoiceCopy;
  choices: OrphanPaymentChoice[];
  /** Shown to somebody who may not decide. */
  notAllowed: string;
}

export function canDecideOrphanPayment(role: GateRole): boolean {
  return ['owner', 'manager'].includes(String(role).trim().toLowerCase());
}

export function isOrphanPaymentReviewItem(item: { entityType: string; lastError?: string | null }): boolean {
  return (
    item.entityType === 'payment_allocations' &&
    (item.lastError === ALLOCATION_PARENT_REVIEW_MESSAGE || item.lastError === ALLOCATION_DECIDER_NEEDED_MESSAGE)
  );
}

/** "5 Mar", or null for a time that can't be read. */
function dayLabel(time: string | null | undefined): string | null {
  const date = new Date(time || Number.NaN);
  if (Number.isNaN(date.getTime())) return null;
  return date.toLocaleDateString('en-GB', { day: 'numeric', month: 'short', timeZone: 'UTC' });
}

export interface OrderForCard {
  receiptNumber?: string | number | null;
  placedAt?: string | null;
  totalCents?: number | null;
  currency?: string | null;
}

/** "#1042", "the order of 5 Mar for ₵20.00", or null when nothing is known about the order. */
export function describeOrderForCard(order: OrderForCard): string | null {
  const receipt = String(order.receiptNumber ?? '').trim();
  if (receipt) return receipt.startsWith('#') ? receipt : `#${receipt}`;
  const day = dayLabel(order.placedAt);
  if (!day) return null;
  if (order.totalCents == null) return `the order of ${day}`;
  return `the order of ${day} for ${formatCurrency(order.totalCents, order.currency)}`;
}

export function orphanPaymentCard(details: OrphanPaymentDetails): OrphanPaymentCard {
  const customerName = details.customerName?.trim() ?? '';
  const name = customerName || 'A customer';
  const firstName = customerName.split(/\s+/)[0] || null;
  const amount = formatCurrency(details.amountCents, details.currency);
  const waitingChoice = details.needsDecider ? details.pendingChoice : null;

  return {
    title: `Payment from ${name} needs a decision`,
    body: [
      paidSentence(details, name, amount),
      `We couldn't link it to ${orderInSentence(details.orderLabel)}.`,
      details.balanceIncludesPayment && `${firstName ? `${firstName}'s` : 'The'} balance is already correct.`,
      waitingChoice && ALLOCATION_DECIDER_NEEDED_MESSAGE,
    ]
      .filter(Boolean)
      .join(' '),
    keepAsCredit: {
      label: 'Keep it as credit',
      hint: `${amount} stays on ${firstName ? `${firstName}'s` : 'the'} account. The order stays unpaid until it is paid.`,
      confirmTitle: 'Keep it as credit?',
      confirmBody: `${amount} stays on the customer's account as credit. Their balance does not change.`,
    },
    tryAgain: {
      label: 'Try again',
      hint: 'Send it once more. If it still cannot be linked, it comes back here.',
      confirmTitle: 'Try again?',
      confirmBody: 'We will send it once more now. Nothing changes on the balance.',
    },
    choices: waitingChoice ? [waitingChoice] : ['keep_as_credit', 'try_again'],
    notAllowed: waitingChoice ? ALLOCATION_DECIDER_NEEDED_MESSAGE : 'An owner or manager needs to decide this one.',
  };
}

function paidSentence(details: OrphanPaymentDetails, name: string, amount: string): string {
  const day = dayLabel(details.paidAt);
  const collector = details.collectorName?.trim();
  return `${name} paid ${amount}${day ? ` on ${day}` : ''}${collector ? ` (collected by ${collector})` : ''}.`;
}

function orderInSentence(orderLabel: string | null): string {
  if (!orderLabel) return 'the order it was for';
  return orderLabel.startsWith('#') ? `order ${orderLabel}` : orderLabel;
}
