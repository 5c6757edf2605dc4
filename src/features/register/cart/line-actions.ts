import { showAlert } from '@/components/overlays/alerts';
import type { CartLine } from '@/lib/cart/records';
import { formatSellQuantityValue, getMinSellQuantity } from '@/lib/cart/sell-quantity';
import { getCartLineMaxQuantity } from '@/lib/cart/stock-caps';
import { ignoresStockCap, useCartStore } from '@/stores/cart';

const cart = useCartStore.getState;

export function removeLines(lines: readonly CartLine[]): void {
  for (const { id } of lines) cart().removeFromCart(id);
}

/** Gives whether the line took the quantity. */
export function handleUpdateQuantity(line: CartLine, quantity: number): boolean {
  if (quantity < getMinSellQuantity(line)) {
    showAlert('Remove Item', `Remove ${line.name} from cart?`, [
      { text: 'Cancel', style: 'cancel' },
      { text: 'Remove', style: 'destructive', onPress: () => removeLines([line]) },
    ]);
    return false;
  }
  const max = getCartLineMaxQuantity(line, cart().items, ignoresStockCap(cart().activeVisit));
  if (max !== null && quantity > max) {
    showAlert('Quantity limit reached', `Maximum quantity is ${formatSellQuantityValue(max)}.`);
    return false;
  }
  cart().updateQuantity(line.id, quantity);
  return true;
}
