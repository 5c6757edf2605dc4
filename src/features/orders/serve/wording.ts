import { parseStage } from '@/lib/orders/fulfillment-stages';
import { formatItemQuantity } from '@/lib/orders/order-texts';
import { endingOf } from '@/lib/orders/report/row';
import { EXTRA_LINE_MESSAGE, isShort, shortPickMoneyText } from '@/lib/orders/short-pick';
import type { FulfilmentTicket, TicketEffect, TicketLine } from '@/lib/orders/tickets/types';
import { formatSalePaymentMethodLabel } from '@/lib/receipts/payment-labels';
import type { SalesRecord } from '@/lib/sales/sale-record';
import { messageOr } from '@/lib/values/error-message';

type Money = (cents: number) => string;

export function formatProcessAge(at: string, now: number): string {
  const minutes = Math.max(0, Math.floor((now - Date.parse(at)) / 60_000));
  if (Number.isNaN(minutes)) return '0 min ago';
  const [hours, days, weeks] = [Math.floor(minutes / 60), Math.floor(minutes / 1440), Math.floor(minutes / 10_080)];
  if (weeks > 0) return `${weeks} week${weeks === 1 ? '' : 's'} ago`;
  if (days > 0) return `${days} day${days === 1 ? '' : 's'} ago`;
  if (hours > 0) return `${hours} hr ago`;
  return minutes > 0 ? `${minutes} min ago` : 'just now';
}

export const serveLineOrderedMeta = (line: TicketLine, money: Money): string =>
  `Ordered ${formatItemQuantity(line.selectedQuantity)}${line.packName ? ` ${line.packName}` : ''} × ${money(line.unitPriceCents)}`;

/** Null for a line that is supplied in full. */
export function serveLineSupplyMeta(line: TicketLine): string | null {
  const { fulfilledSelectedQuantity: supplied, selectedQuantity: ordered } = line;
  if (supplied === null || !isShort(supplied, ordered)) return null;
  const quantities = `Supplying ${formatItemQuantity(supplied)} of ${formatItemQuantity(ordered)}`;
  return [quantities, line.shortReason?.trim()].filter(Boolean).join(' · ');
}

export const servePaidByMethodLabel = ({ money, paymentMethod, metadata }: FulfilmentTicket): string =>
  money.kind === 'settled' && money.via === 'prepaid_marketplace'
    ? 'Paid online'
    : formatSalePaymentMethodLabel(paymentMethod, metadata);

/** Of a ticket that somebody else has taken out of the queue. */
export function goneTicketText({ ticket, sale }: { ticket: FulfilmentTicket; sale: SalesRecord | null }): string {
  const ending = sale && endingOf(sale, sale.fulfillmentStatus ?? '');
  const isDelivered = sale && parseStage(sale.fulfillmentStatus) === 'delivered';
  const fate = ending
    ? `was ${ending.label.toLowerCase()}`
    : isDelivered
      ? 'was delivered'
      : 'is with somebody else now';
  return `The order of ${ticket.customerName} (#${ticket.code}) ${fate}`;
}

export function effectText(effect: TicketEffect, money: Money): string | null {
  switch (effect.kind) {
    case 'stock_captured':
      return 'Stock deducted';
    case 'short_picked':
      return effect.anythingShips ? shortPickMoneyText(effect, money) : 'Order cancelled: no items available';
    case 'payment_recorded':
      return `Recorded ${money(effect.cents)}`;
    case 'credit_payment_recorded':
      return `${money(effect.cents)} on account`;
    default:
      return null;
  }
}

const NOT_UPDATED = 'Could not update this ticket.';

/** The database's words never reach the staff. */
export function failureText(error: unknown): string {
  const message = messageOr(error, NOT_UPDATED);
  if (message === EXTRA_LINE_MESSAGE)
    return "An extra item line was added that the customer didn't order. Check before packing.";
  return /error code\s*\d+|no such column/i.test(message) ? NOT_UPDATED : message;
}
