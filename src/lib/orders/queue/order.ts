/*
 * Makes the row of the Orders tab out of a stored sale and the money linked to it, and decides
 * when an order needs no more attention. The shown stage is settled first, because the search text
 * and the later test for settled orders both read it from the result. Payment by the buyer and
 * arrival of the money at the store are separate questions here, and a settled order normally
 * needs a yes to both.
 */
import { formatStoreDate, formatStoreDateTime } from '@/lib/dates/store-instant';
import { formatCurrency } from '@/lib/money';
import { isSalePartPaid, PART_PAID_MONEY_LABEL, saleBalanceDueCents } from '@/lib/sales/part-paid';
import { PAID_TILL_STATUSES } from '@/lib/sales/sale-due';
import { PARTLY_RETURNED_LABEL } from '@/lib/sales/sale-money';
import { originFromVisitId, type SaleOrigin, saleOriginFilterLabel, saleOriginLabel } from '@/lib/sales/sale-origin';
import type { SalesRecord } from '@/lib/sales/sale-record';
import { isVoidStatus } from '@/lib/sales/void-rules';
import { fold } from '@/lib/values/fold';
import { wordOf } from '@/lib/values/words';
import { orderMoneyFigures, type WithLinkedMoney } from '../linked-money';
import { formatShortOrderReference } from '../order-texts';

// One order as the Orders tab shows it.

export interface OutletFormats {
  timezone: string;
  currencyCode: string;
}

/**
 * Generic, so that a caller with a richer record gets its own fields back.
 */
export type QueueOrder<Record extends SalesRecord = SalesRecord> = WithLinkedMoney<Record> & {
  origin: SaleOrigin;
  methodLabel: string;
  /** Whoever was given the order, else who sold it. */
  staffName: string | null;
  owedCents: number;
  /** "Partial · GH₵ 12.00 owed". */
  owedHint: string | null;
  /**
   * Already folded, so a search has to be folded the same way before it is compared.
   */
  searchText: string;
};

/**
 * A partial refund counts as paid: money must have come in before some of it could go back.
 */
const hasBuyerPaid = (order: SalesRecord): boolean =>
  order.buyerPaid ||
  [...PAID_TILL_STATUSES, 'partially_refunded', 'partial_refund', 'partial-refund'].includes(
    wordOf(order.paymentStatus),
  );

/** A return counts as a refund also where it only took something off the customer's debt. */
const owesAfterReturn = (order: WithLinkedMoney<SalesRecord>): boolean =>
  order.moneyStatusLabel === PARTLY_RETURNED_LABEL && Boolean(order.linkedDueCents);

/**
 * Funds in the state "paid_out" count as well, even where they are not marked as received.
 */
export const holdsMoney = (order: SalesRecord): boolean =>
  order.storeFundsReceived || order.storeFundsState === 'paid_out';

/** Delivered, paid, and the money is here, or all of it came back: nothing is left to do. */
export function isSettledOrder(order: SalesRecord): boolean {
  // Comes before the refund test, so an undelivered order stays open even when refunded, and a
  // failed payment is never settled.
  if (!['delivered', 'fulfilled'].includes(wordOf(order.fulfillmentStatus)) || wordOf(order.paymentStatus) === 'failed')
    return false;
  // A full refund ends the matter without a look at the balance or at the store's funds.
  if (wordOf(order.buyerPaymentStatus) === 'refunded') return true;
  const { totalCents, amountReceivedCents, creditAppliedCents } = order;
  // Both checks are given the amount received, so that they judge by the same figure.
  const hasRest =
    isSalePartPaid({ ...order, amountPaidCents: amountReceivedCents }) &&
    saleBalanceDueCents(totalCents, amountReceivedCents, creditAppliedCents) > 0;
  return !hasRest && hasBuyerPaid(order) && holdsMoney(order);
}

/** A void leaves the stage as it was. What was handed over at the counter can be opened by its address. */
function shownStageOf({ lifecycleStatus, fulfillmentStatus }: SalesRecord) {
  // Without this a voided order that had been delivered could pass for settled and be hidden with
  // the finished ones.
  if (isVoidStatus(lifecycleStatus)) return 'cancelled';
  return wordOf(fulfillmentStatus) === 'not_required' ? 'delivered' : fulfillmentStatus;
}

export function queueOrderOf<Record extends SalesRecord>(
  record: WithLinkedMoney<Record>,
  { timezone, currencyCode }: OutletFormats,
  assigneeName?: string | null,
): QueueOrder<Record> {
  // Replaces the stored stage in everything below, so a search for "cancelled" finds a voided
  // order.
  const order = { ...record, fulfillmentStatus: shownStageOf(record) };
  const origin = originFromVisitId(order.visitId);
  // An empty label falls through to the method too, and the dash stands where both are missing.
  const methodLabel = order.paymentMethodLabel || order.paymentMethod || '—';
  const staffName = assigneeName ?? order.cashierName;
  const owesRest = owesAfterReturn(order);
  // A partly returned order counts as paid by its status, but while something is still due on it,
  // it must not be treated as settled here.
  const { owedCents, partPaid } = orderMoneyFigures(order, {
    settled: order.paymentStatus === 'refunded' || (hasBuyerPaid(order) && !owesRest),
  });
  const owed = `${formatCurrency(owedCents, currencyCode)} owed`;
  // Holds what a person may read off the screen and type: the short number with its "#", the date
  // in the store's timezone, the formatted amount. The cashier is listed beside the staff name,
  // which may be the assignee's. Line breaks keep neighbouring fields from running together into a
  // false match.
  const searched = [
    order.id,
    `#${formatShortOrderReference(order.id)}`,
    methodLabel,
    order.paymentStatus,
    order.fulfillmentStatus,
    staffName ?? 'unassigned',
    order.cashierName,
    order.customerName,
    order.customerPhone,
    formatStoreDateTime(order.createdAt, timezone),
    formatCurrency(order.totalCents, currencyCode),
    saleOriginLabel(origin),
    saleOriginFilterLabel(origin),
  ];
  return {
    ...order,
    origin,
    methodLabel,
    staffName,
    owedCents,
    owedHint: owedCents === 0 ? null : partPaid && !owesRest ? `${PART_PAID_MONEY_LABEL} · ${owed}` : owed,
    searchText: fold(searched.join('\n')),
  };
}

export const customerOf = (order: SalesRecord): string => order.customerName?.trim() || 'Walk-in Customer';

/**
 * A batch without a code goes by the first eight characters of its id; without either, the
 * subtitle leaves it out.
 */
export const batchLabelOf = (order: SalesRecord): string | undefined =>
  order.fulfillmentBatchCode ?? order.fulfillmentBatchId?.slice(0, 8);

export const queueSubtitleOf = (order: QueueOrder, timezone: string): string =>
  [order.methodLabel, formatStoreDate(order.createdAt, timezone), batchLabelOf(order), order.owedHint]
    .filter(Boolean)
    .join(' · ');

export function formatOrderDetailTitle(
  customerName: string | null | undefined,
  orderId: string | null | undefined,
): string {
  // "Ama" with an id ending in 3f9a1c gives "Ama · 3F9A1C". Without a name it is "Order 3F9A1C",
  // without an id just the name, and with neither an empty text.
  const [name, reference] = [customerName?.trim(), formatShortOrderReference(orderId)];
  if (!reference) return name ?? '';
  return name ? `${name} · ${reference}` : `Order ${reference}`;
}
