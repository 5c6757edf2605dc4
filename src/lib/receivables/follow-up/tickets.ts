/*
 * Decides which sales belong in the payment follow-up queue, whether a payment may be recorded on
 * one, and which labels and filters go with it. A sale closed for collection is out of both the
 * queue and the offer. Being listed is the wider rule: a sale the buyer has paid can still be
 * listed while its payment status is unsure, but it takes no further payment.
 */
import { wholeCents } from '@/lib/sales/cents';
import { isSalePartPaid, PART_PAID_MONEY_LABEL } from '@/lib/sales/part-paid';
import { isSaleClosedForCollection, type SaleMoneyFacts } from '@/lib/sales/sale-money';
import { isTenderId, TENDERS } from '@/lib/sales/tenders';
import { trimmedText, wordOf } from '@/lib/values/words';

// Which sales somebody still has to chase money for, and how such a ticket reads.

type Text = string | null | undefined;

export interface FollowUpTicket extends SaleMoneyFacts {
  deliverySettlement?: Text;
  deliveryPaymentStatus?: Text;
  shippingCents?: number | null;
  moneyStatusLabel?: Text;
}

export const PAYMENT_FOLLOW_UP_QUICK_DATE_PRESETS = ['today', 'thisWeek', 'thisMonth', 'lastMonth'] as const;
export const PAYMENT_FOLLOW_UP_DATE_PRESETS = ['all', ...PAYMENT_FOLLOW_UP_QUICK_DATE_PRESETS] as const;
export const PAYMENT_FOLLOW_UP_DEFAULT_DATE_PRESET = 'all';
export const PAYMENT_FOLLOW_UP_STATUS_KEYS = [
  'new',
  'processing',
  'packing',
  'packed',
  'out_for_delivery',
  'delivered',
] as const;
export const PAYMENT_FOLLOW_UP_DEFAULT_STATUSES = PAYMENT_FOLLOW_UP_STATUS_KEYS;
export const PAYMENT_FOLLOW_UP_EMPTY_COPY =
  'No customers owe money at this outlet for the current filters. Each line is a customer Due (same as the customer page). Open Filters to widen the date or statuses for order history.';

const UNSURE_STATUSES = ['failed', 'processing'];
/**
 * The on-account method is matched in several spellings.
 */
const PAID_LATER_METHODS = ['on_account', 'on-account', 'account', 'cod'];

/**
 * Failed or processing keeps a sale in the queue even when the buyer counts as paid, because the
 * outcome still needs a look.
 */
export const isPaymentFollowUpTicket = (ticket: FollowUpTicket): boolean =>
  !isSaleClosedForCollection(ticket) && (!ticket.buyerPaid || UNSURE_STATUSES.includes(wordOf(ticket.paymentStatus)));

export const filterPaymentFollowUpQueueOrders = <Ticket extends FollowUpTicket>(tickets: readonly Ticket[]): Ticket[] =>
  tickets.filter(isPaymentFollowUpTicket);

/** Whether the sale is offered "Record payment". */
export function canRecordPaymentFollowUp(ticket: FollowUpTicket): boolean {
  if (isSaleClosedForCollection(ticket) || ticket.buyerPaid) return false;
  // Either the method or the status is enough: a cash on delivery sale qualifies whatever its
  // status says, and a cash sale does once it is part paid.
  return (
    PAID_LATER_METHODS.includes(wordOf(ticket.paymentMethod)) ||
    [...UNSURE_STATUSES, 'pending', 'unpaid', 'partially_paid'].includes(wordOf(ticket.paymentStatus))
  );
}

/**
 * No keys, or an empty choice, means the default statuses rather than none. The result is a fresh
 * array, so callers can change it without touching the shared constant.
 */
export const paymentFollowUpStatusFilter = (keys?: readonly string[] | null): string[] => [
  ...(keys?.length ? keys : PAYMENT_FOLLOW_UP_DEFAULT_STATUSES),
];

export const togglePaymentStatusFilter = (keys: readonly string[], key: string): string[] =>
  keys.includes(key) ? keys.filter((other) => other !== key) : [...keys, key];

export const shouldShowPaymentPhoneDetail = (isSplit: boolean, selected: unknown): boolean =>
  !isSplit && Boolean(selected);

export function formatPaymentFollowUpMethodLabel(method: Text): string {
  // Makes "on-account" into "on_account" before the lookup among tenders. A method that is no
  // tender shows its own words with spaces for underscores, and an empty one shows a dash.
  const id = wordOf(method).replace('-', '_');
  return (isTenderId(id) ? TENDERS[id].names.list : wordOf(method).replaceAll('_', ' ')) || '—';
}

/**
 * Placeholder texts count as missing, so a subtitle doesn't join "N/A" or a dash to the real
 * parts.
 */
function known(label: Text, blanks: readonly string[]): string | null {
  const text = trimmedText(label);
  return text && !blanks.includes(text) ? text : null;
}

export const paymentFollowUpTicketSubtitle = (methodLabel: Text, dateLabel: Text): string =>
  [known(methodLabel, ['N/A']), known(dateLabel, ['N/A', '—'])].filter(Boolean).join(' · ');

export function paymentFollowUpListSubtitle(institutionName: Text, methodLabel: Text, dueLabel: Text): string {
  const due = known(dueLabel, ['N/A', '—']);
  return [trimmedText(institutionName), known(methodLabel, ['N/A']), due && `Due ${due}`].filter(Boolean).join(' · ');
}

const canCollectDeliveryFee = (ticket: FollowUpTicket): boolean =>
  ticket.deliverySettlement === 'store_collect' &&
  ticket.deliveryPaymentStatus === 'unpaid' &&
  wholeCents(ticket.shippingCents) > 0;

/**
 * The first match wins. A failed or processing payment comes before an unpaid delivery fee, and
 * the fee before a part payment, so a part-paid sale with a fee to collect reads "Fee unpaid".
 */
export function paymentFollowUpTrailingMeta(ticket: FollowUpTicket): { label: string; tone: 'danger' | 'warning' } {
  const status = wordOf(ticket.paymentStatus);
  if (status === 'failed') return { label: 'Failed', tone: 'danger' };
  if (status === 'processing') return { label: 'Processing', tone: 'danger' };
  if (canCollectDeliveryFee(ticket)) return { label: 'Fee unpaid', tone: 'warning' };
  const isPartPaid = !ticket.buyerPaid && isSalePartPaid({ ...ticket, buyerPaymentStatus: status });
  return {
    label: isPartPaid ? PART_PAID_MONEY_LABEL : (trimmedText(ticket.moneyStatusLabel) ?? 'Unpaid'),
    tone: 'warning',
  };
}
