import { cartItemCountLabel, getCartLineUnitLabel } from '@/lib/cart/groups';
import { formatQuantity } from '@/lib/cart/unit-quantity';
import type { CartState } from '@/stores/cart/cart-store';

type Cart = Pick<CartState, 'items' | 'mark'>;

/** What a change of the cart is called for whoever can't see it. A sale that ends is told by its receipt. */
export function cartNews(before: Cart, now: Cart): string | null {
  const isSameSale = before.mark === null || before.mark === now.mark;
  if (before.items === now.items || !isSameSale) return null;
  const lineBefore = new Map(before.items.map((line) => [line.id, line]));
  const [line, ...others] = now.items.filter(({ id, quantity }) => lineBefore.get(id)?.quantity !== quantity);
  if (others.length > 0) return `${cartItemCountLabel(now.items)} in cart`;
  if (line)
    return `${[line.name, getCartLineUnitLabel(line)].filter(Boolean).join(', ')}: ${formatQuantity(line.quantity)} in cart`;
  const gone = before.items.find(({ id }) => !now.items.some((kept) => kept.id === id));
  return gone ? `${gone.name} removed` : null;
}
