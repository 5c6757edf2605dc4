import { withLocalDb } from '@/db';
import { createTabChannel } from '@/db/driver/cross-tab';
import { readPaidCarts } from '@/db/marks/paid-carts';
import {
  type CartCopy,
  holdsMoreThan,
  paidCartNotice,
  paidGoodsOf,
  partPaidText,
  type SaleGoods,
  unpaidRest,
} from '@/lib/cart/paid-lines';
import { withGoods } from '@/lib/cart/parked-till';
import { showNotice } from '../notices';
import { useCartStore } from './cart-store';
import { changeParkedTills, useParkedTillStore } from './parked-tills';
import { cartRestored, flushCart } from './stored-cart';

const otherTabs = createTabChannel<string>('paid-carts', (mark) => (typeof mark === 'string' ? mark : null));
const listeners = new Set<() => void>();

/** A late payment may be for a sale that was paused since, and is open in another tab. */
export const tellOtherTabsOfPaidCart = (mark: string): void => otherTabs.post(mark);

/** Calls the listener when goods left the live sale because another tab had heard of their payment. */
export function subscribeToPaidElsewhere(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

interface DroppedGoods {
  /** Goods are gone from the live sale. */
  wasLive: boolean;
  /** What was paid of sales that are still open, and what wasn't. */
  partPaid: string | null;
}

/**
 * Takes out of the live sale and the parked ones what has been paid: by a charge that was paid late, or right before a crash
 * whose browser had kept an older cart.
 */
export async function dropPaidCarts(): Promise<DroppedGoods> {
  await cartRestored;
  const parked = useParkedTillStore.getState().sessions.map((session) => session.cart);
  const marks = [useCartStore.getState(), ...parked].flatMap(({ mark }) => mark ?? []);
  if (marks.length === 0) return { wasLive: false, partPaid: null };
  const paid = await withLocalDb((db) => readPaidCarts(db, marks));
  const paidOf = (sale: CartCopy) => {
    const payment = paid.get(sale.mark ?? '');
    return payment && paidGoodsOf(sale, payment);
  };
  const restOf = (sale: CartCopy): SaleGoods => {
    const goods = paidOf(sale);
    return goods === undefined ? sale : unpaidRest(sale, goods);
  };

  if (parked.some((sale) => restOf(sale) !== sale)) {
    changeParkedTills((sessions) =>
      sessions.flatMap((session) => {
        const rest = restOf(session.cart);
        if (rest === session.cart) return session;
        return rest.items.length > 0 ? withGoods(session, rest) : [];
      }),
    );
  }
  const live = useCartStore.getState();
  // A payment that is under way here finds out by itself.
  const rest = live.paymentProcessing ? live : restOf(live);
  if (rest !== live) {
    live.takeOutPaid(paidOf(live) ?? null);
    await flushCart().catch((error) => console.warn('[Cart] The emptied cart was not kept', error));
  }
  const texts = [partPaidText(live, rest), ...parked.map((sale) => partPaidText(sale, restOf(sale)))];
  return { wasLive: holdsMoreThan(live.items, rest.items), partPaid: texts.filter(Boolean).join(' ') || null };
}

otherTabs.subscribe(() => {
  dropPaidCarts()
    .then(({ wasLive, partPaid }) => {
      if (wasLive) for (const listener of [...listeners]) listener();
      if (wasLive || partPaid) showNotice(paidCartNotice(partPaid));
    })
    .catch((error) => console.warn('[Cart] Could not look whether the cart was paid', error));
});
