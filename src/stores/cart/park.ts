import {
  buildParkedTillLabel,
  PARKED_TILL_SCHEMA_VERSION,
  type ParkedTillSession,
  parkedItemCount,
} from '@/lib/cart/parked-till';
import { nowIso } from '@/lib/dates/time';
import { newId } from '@/lib/ids';
import { useCartStore } from './cart-store';
import { changeParkedTills } from './parked-tills';

export interface TillContext {
  userId: string;
  storeId: string;
}

const cart = useCartStore.getState;

/** Goods or an order. A visit alone is no sale. */
export const liveTillHasWork = (): boolean => cart().items.length > 0 || cart().pendingOrder !== null;

/** Null when there is nothing to park. */
export function snapshotLiveTill(whose: TillContext, givenName?: string | null): ParkedTillSession | null {
  if (!liveTillHasWork()) return null;
  const { items, mark, changedAt, pendingOrder, activeVisit, checkout } = cart();
  const customerName = givenName ?? activeVisit?.customerName ?? pendingOrder?.customerName ?? checkout.customerName;
  return {
    id: newId(),
    schemaVersion: PARKED_TILL_SCHEMA_VERSION,
    ...whose,
    pausedAt: nowIso(),
    label: buildParkedTillLabel({ customerName, itemCount: parkedItemCount(items) }),
    cart: { items, mark, changedAt, pendingOrder, activeVisit },
    checkout,
  };
}

/**
 * The open sale waits among the paused ones of whoever rang it up. A running visit stays with the till. Nothing refuses it:
 * only who presses "Pause" is held to the limit. While it is being paid, its mark keeps it from being sold twice.
 */
export function parkSale(whose: TillContext, customerName?: string | null): ParkedTillSession | null {
  const session = snapshotLiveTill(whose, customerName);
  if (!session) return null;
  changeParkedTills((sessions) => [...sessions, session]);
  // Without its customer first, the sale would lose what was agreed, and say so.
  cart().clearCart();
  cart().clearPendingOrder();
  return session;
}
