import { createTabChannel } from '@/db/driver/cross-tab';
import { isPosRoute } from '@/lib/cart/mid-sale';
import { effectiveCartCustomerId } from '@/lib/cart/records';
import { repointCartSnapshot, repointParkedSession } from '@/lib/sync/review/customer-merge';
import { isRecord } from '@/lib/values/guards';
import { useAuthStore } from '@/stores/auth-store';
import { getObservedPathname } from '@/stores/navigation';
import { provideTill } from '@/stores/till';
import { useCartStore } from './cart-store';
import { parkSale } from './park';
import { changeParkedTills, flushParkedTills } from './parked-tills';
import { cartRestored, flushCart } from './stored-cart';

export { repriceCartItems } from '@/lib/cart/line-pricing';
export { EMPTY_CART_CHECKOUT, effectiveCartCustomerId } from '@/lib/cart/records';
export { wouldOversellStock } from '@/lib/cart/stock-caps';
export { CART_STORAGE_KEY } from '@/stores/till';
export {
  type CartState,
  type CartStore,
  cartTotalCents,
  ignoresStockCap,
  runningVisit,
  runningVisitId,
  useCartStore,
} from './cart-store';
export { parkSale } from './park';
export { useParkedTillStore } from './parked-tills';
export { cartRestored } from './stored-cart';

/** Writes the parked tills and the cart to the device now: in this order a sale on its way to being parked is never in neither. */
export async function flushTillPersist(): Promise<void> {
  await flushParkedTills();
  await flushCart();
}

const cart = useCartStore.getState;

interface MergedCustomer {
  loserId: string;
  winnerId: string;
}

/** Each tab has an open sale of its own; the paused ones are everybody's. */
const otherTabs = createTabChannel<MergedCustomer>('merged-customers', (data) => {
  const { loserId, winnerId } = isRecord(data) ? data : {};
  return typeof loserId === 'string' && typeof winnerId === 'string' ? { loserId, winnerId } : null;
});
otherTabs.subscribe(repointOpenSale);

function repointCustomer(loserId: string, winnerId: string): void {
  changeParkedTills((sessions) => sessions.map((session) => repointParkedSession(session, loserId, winnerId)));
  repointOpenSale({ loserId, winnerId });
  otherTabs.post({ loserId, winnerId });
}

function repointOpenSale({ loserId, winnerId }: MergedCustomer): void {
  const repoint = () => useCartStore.setState(repointCartSnapshot(cart(), loserId, winnerId));
  repoint();
  // A run for the background task may end long before the delayed write.
  cartRestored
    .then(repoint)
    .then(flushTillPersist)
    .catch((error) => console.warn('[Cart] The merged customer was not kept', error));
}

async function park(userId: string | null): Promise<void> {
  await cartRestored;
  const { storeId } = cart();
  if (userId && storeId) parkSale({ userId, storeId });
  cart().clearLiveSale();
}

/** For whatever begins a sale at an outlet: one that is open at another waits there, where another tab may have left it. */
export function takeCartTo(storeId: string): void {
  const { storeId: from } = cart();
  const userId = useAuthStore.getState().user?.id;
  if (userId && from && from !== storeId) parkSale({ userId, storeId: from });
  cart().setStoreId(storeId);
}

/**
 * Begins a customer's order. Goods that were rung up for somebody else wait among the paused sales; those of nobody become
 * theirs, and are in their hand: without any, the order is to be delivered. Gives the sale that was paused.
 */
export function openSaleFor(storeId: string, customer: { id: string; name: string | null; phone: string | null }) {
  takeCartTo(storeId);
  const userId = useAuthStore.getState().user?.id;
  const buyerId = effectiveCartCustomerId(cart());
  const isOthers = buyerId !== null && buyerId !== customer.id && !cart().paymentProcessing;
  const paused = isOthers && userId ? parkSale({ userId, storeId }) : null;
  if (isOthers && !paused) cart().clearCart();
  cart().setCheckout({
    ...{ customerId: customer.id, customerName: customer.name, customerPhone: customer.phone },
    ...(cart().items.length === 0 && { fulfillmentMode: 'deliver_later' }),
  });
  return paused;
}

provideTill({
  storeId: () => cart().storeId,
  setStoreId: (storeId) => cart().setStoreId(storeId),
  lines: () => cart().items,
  hasLines: () => cart().items.length > 0,
  isMidSale: () => cart().paymentProcessing || (cart().items.length > 0 && isPosRoute(getObservedPathname())),
  subscribe: useCartStore.subscribe,
  park,
  repointCustomer,
  activeVisit: () => cart().activeVisit,
  flush: flushTillPersist,
});
