import { confirm } from '@/components/overlays/alerts';
import { formatItemQuantity, formatShortOrderReference } from '@/lib/orders/order-texts';
import { isShort, type SupplyLine, suppliesAnything } from '@/lib/orders/short-pick';

interface SuppliedOrder {
  id: string;
  isMarketplace: boolean;
  lines: readonly SupplyLine[];
  ordered: readonly { id: string; name: string; quantity: number }[];
}

/** A decision stands for good. Where all is supplied nobody is asked. */
export async function askToSupply(orders: readonly SuppliedOrder[]): Promise<boolean> {
  const short = orders.flatMap(({ lines, ordered }) =>
    ordered.flatMap(({ id, name, quantity }) => {
      const supplied = lines.find(({ itemId }) => itemId === id)?.fulfilledSelectedQuantity ?? quantity;
      return isShort(supplied, quantity) ? `${name}: ${[supplied, quantity].map(formatItemQuantity).join(' of ')}` : [];
    }),
  );
  if (short.length === 0) return true;
  const cancelled = orders
    .filter(({ isMarketplace, lines }) => isMarketplace && !suppliesAnything(lines))
    .map(({ id }) => `Order #${formatShortOrderReference(id)} is cancelled with it.`);
  const facts = [`${short.join(', ')}.`, ...cancelled, "This can't be changed later."];
  return confirm('Supply only this?', facts.join(' '), { confirmText: 'Supply only this', cancelText: 'Back' });
}
