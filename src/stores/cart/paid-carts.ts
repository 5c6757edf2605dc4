import { withLocalDb } from '@/db';
import { createTabChannel } from '@/db/driver/cross-tab';
import { readPaidCarts } from '@/db/marks/paid-carts';
import { useCartStore } from './cart-store';
import { changeParkedTills, useParkedTillStore } from './parked-tills';
import { cartRestored, flushCart } from './stored-cart';

const otherTabs = createTabChannel<string>('paid-carts', (mark) => (typeof mark === 'string' ? mark : null));
const listeners = new Set<() => void>();

/** Another tab may have the same cart in front of a cashier. */
export const tellOtherTabsOfPaidCart = (mark: string): void => otherTabs.post(mark);

/** Calls the listener when the live sale was emptied because another tab had been paid for it. */
export function subscribeToPaidElsewhere(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

/**
 * Takes away the live sale and the parked ones that have been paid: in another tab, or right before a crash whose browser
 * had kept an older cart. True when that was the live one.
 */
export async function dropPaidCarts(): Promise<boolean> {
  await cartRestored;
  const { sessions } = useParkedTillStore.getState();
  const marks = [useCartStore.getState().mark, ...sessions.map((session) => session.cart.mark)].filter(
    (mark) => mark !== null,
  );
  if (marks.length === 0) return false;
  const paid = await withLocalDb((db) => readPaidCarts(db, marks));
  const isPaid = (mark: string | null) => mark !== null && paid.has(mark);
  if (sessions.some((session) => isPaid(session.cart.mark)))
    changeParkedTills((list) => list.filter((session) => !isPaid(session.cart.mark)));
  const cart = useCartStore.getState();
  // A payment that is under way here finds out by itself.
  if (cart.paymentProcessing || !isPaid(cart.mark)) return false;
  cart.clearCart();
  await flushCart().catch((error) => console.warn('[Cart] The emptied cart was not kept', error));
  return true;
}

otherTabs.subscribe(() => {
  dropPaidCarts()
    .then((wasLive) => {
      if (wasLive) for (const listener of [...listeners]) listener();
    })
    .catch((error) => console.warn('[Cart] Could not look whether the cart was paid', error));
});
