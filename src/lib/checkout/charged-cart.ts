import { holdsMoreThan, quantitiesBeyond } from '@/lib/cart/paid-lines';
import type { CartLine } from '@/lib/cart/records';
import { readDeliveryFieldsFromSource } from '@/lib/sales/delivery-source';
import { isTenderId, methodName, TENDERS } from '@/lib/sales/tenders';
import { formatCheckoutMoney } from './checkout-money';
import { type CheckoutSale, type CompletedSale, saleMetadata } from './checkout-sale';

/** A charge pays the cart as it stood when it began. Any other tender is counted over the cart as it stands. */
export const paysByCharge = ({ payment_method }: Pick<CompletedSale, 'payment_method'>): boolean =>
  isTenderId(payment_method) && TENDERS[payment_method].isCharged;

/** Where the goods are packed for a delivery; null when the customer takes them along. */
function packedAt(metadata: CompletedSale['metadata']): string | null {
  const { fulfillment_mode, fulfillment_source_location_id } = readDeliveryFieldsFromSource(metadata);
  return fulfillment_mode === 'deliver_later' ? (fulfillment_source_location_id ?? 'floor') : null;
}

/** The same goods, leaving the same way. */
export const isSameOrder = (one: CheckoutSale, other: CheckoutSale): boolean =>
  !holdsMoreThan(one.items, other.items) &&
  !holdsMoreThan(other.items, one.items) &&
  packedAt(saleMetadata(one)) === packedAt(saleMetadata(other));

function deliveryText(charged: string | null, asked: string | null): string | false {
  if (charged === asked) return false;
  if (charged === null) return 'It is recorded as taken along, as it was then: nobody will pack or deliver it.';
  return asked === null
    ? 'It is recorded for delivery, as it was then: if the customer has the goods, complete it in Orders.'
    : 'It is packed for delivery where that was chosen then.';
}

/** What the cashier must know when the cart, its delivery or what it comes to, has changed since its charge began; null when it hasn't. */
export function changedSinceCharge(
  lines: readonly CartLine[],
  sale: CompletedSale,
  live: CheckoutSale,
): { title: string; message: string } | null {
  const { currency, chargeCents } = live;
  const gone = quantitiesBeyond(sale.items, lines).flatMap((quantity, index) =>
    quantity > 0 ? (sale.items[index]?.product_name ?? []) : [],
  );
  const leavesRest = holdsMoreThan(lines, sale.items);
  const isSameCart = !leavesRest && gone.length === 0;
  const isSameTotal = sale.total_amount_cents === chargeCents;
  const delivery = deliveryText(packedAt(sale.metadata), packedAt(saleMetadata(live)));
  if (!paysByCharge(sale) || (isSameCart && isSameTotal && !delivery)) return null;
  const goods = sale.items.map(({ quantity, product_name }) => `${quantity} × ${product_name}`).join(', ');
  const message = [
    `${formatCheckoutMoney(sale.total_amount_cents, currency)} was paid by ${methodName(sale.payment_method, 'step').toLowerCase()} for ${goods}.`,
    isSameCart && !isSameTotal && `Since then the total had changed to ${formatCheckoutMoney(chargeCents, currency)}.`,
    leavesRest && 'Only what is left in the cart is still to be paid.',
    gone.length > 0 &&
      `${gone.join(', ')} had been taken out of the cart since: it is paid, and can be returned in Sales.`,
    delivery,
  ]
    .filter(Boolean)
    .join(' ');
  return { title: leavesRest ? 'Part of this cart is paid' : 'Paid as it was charged', message };
}
