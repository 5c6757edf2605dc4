import { holdsMoreThan, quantitiesBeyond } from '@/lib/cart/paid-lines';
import type { CartLine } from '@/lib/cart/records';
import { formatCheckoutMoney } from './checkout-money';
import type { CheckoutSale, CompletedSale } from './checkout-sale';

/** A charge pays the cart as it stood when it began. Any other tender is counted over the cart as it stands. */
export const paysByCharge = ({ payment_method }: Pick<CompletedSale, 'payment_method'>): boolean =>
  payment_method === 'card' || payment_method === 'mobile_money';

/** What the cashier must know when the cart, or what it comes to, has changed since its charge began; null when it hasn't. */
export function changedSinceCharge(
  lines: readonly CartLine[],
  sale: CompletedSale,
  { currency, chargeCents }: Pick<CheckoutSale, 'currency' | 'chargeCents'>,
): { title: string; message: string } | null {
  const gone = quantitiesBeyond(sale.items, lines).flatMap((quantity, index) =>
    quantity > 0 ? (sale.items[index]?.product_name ?? []) : [],
  );
  const leavesRest = holdsMoreThan(lines, sale.items);
  const isSameCart = !leavesRest && gone.length === 0;
  const isSameTotal = sale.total_amount_cents === chargeCents;
  if (!paysByCharge(sale) || (isSameCart && isSameTotal)) return null;
  const goods = sale.items.map(({ quantity, product_name }) => `${quantity} × ${product_name}`).join(', ');
  const message = [
    `${formatCheckoutMoney(sale.total_amount_cents, currency)} was paid by ${sale.payment_method === 'card' ? 'card' : 'mobile money'} for ${goods}.`,
    isSameCart && `Since then the total had changed to ${formatCheckoutMoney(chargeCents, currency)}.`,
    leavesRest && 'Only what is left in the cart is still to be paid.',
    gone.length > 0 &&
      `${gone.join(', ')} had been taken out of the cart since: it is paid, and can be returned in Sales.`,
  ]
    .filter(Boolean)
    .join(' ');
  return { title: leavesRest ? 'Part of this cart is paid' : 'Paid as it was charged', message };
}
