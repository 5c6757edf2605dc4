import { secureStorage } from '@/lib/access/secure-storage';
import { createSingleTimer } from '@/lib/async/single-timer';
import { parseCheckout, parseSale } from '@/lib/cart/parked-till';
import type { AgreedPriceApproval, CartLine, PartnerPricing } from '@/lib/cart/records';
import { newId } from '@/lib/ids';
import { bookPriceKey } from '@/lib/pricing/partner-book';
import { isRecord } from '@/lib/values/guards';
import { filledText, readRecord } from '@/lib/values/server-row';
import { keyValueStore } from '@/platform/storage/key-value';
import { useAuthStore } from '@/stores/auth-store';
import { CART_STORAGE_KEY } from '@/stores/till';
import { buildQtyByProductId, type CartState, useCartStore } from './cart-store';
import { parkSale } from './park';
import { flushParkedTills } from './parked-tills';

/** A burst of taps costs one write. */
const WRITE_DELAY_MS = 350;

const STORED_FIELDS = [
  'items',
  'mark',
  'steps',
  'storeId',
  'pendingOrder',
  'activeVisit',
  'checkout',
  'partnerPricing',
  'salePartnerId',
  'agreedPriceApproval',
] as const satisfies readonly (keyof CartState)[];

const delayedWrite = createSingleTimer();

/** A browser's other tabs may have sales of their own: each tab is loaded anew with its last one. */
const ownTab = typeof sessionStorage === 'undefined' ? null : sessionStorage;

function keepInTab(cart: string): void {
  try {
    ownTab?.setItem(CART_STORAGE_KEY, cart);
  } catch {
    // An older one would be worse than another tab's.
    ownTab?.removeItem(CART_STORAGE_KEY);
  }
}

const tabOf = (cart: string): string | null => filledText(readRecord(readRecord(cart)?.state)?.tab);

const tab = tabOf(ownTab?.getItem(CART_STORAGE_KEY) ?? '') ?? newId();

/** Once the device holds none, as after its reset, the tab's counts no more. */
async function readKept(): Promise<string | null> {
  const kept = await keyValueStore.getItem(CART_STORAGE_KEY);
  const own = ownTab?.getItem(CART_STORAGE_KEY);
  if (!kept || !own) return kept;
  // What another tab wrote last is that one's sale: this one comes back with its own, however old.
  return keyValueStore.wasRestored?.(CART_STORAGE_KEY) && tabOf(kept) === tab ? kept : own;
}

async function forgetKept(): Promise<void> {
  if (ownTab?.getItem(CART_STORAGE_KEY)) ownTab.removeItem(CART_STORAGE_KEY);
  else await keyValueStore.removeItem(CART_STORAGE_KEY);
}

/** Whose sale it is. At a start the cart is there before it is known who goes on. */
const sellerId = async (): Promise<string | null> =>
  useAuthStore.getState().user?.id ?? secureStorage.getUserId().catch(() => null);

/** Writes the cart to the device now. */
export async function flushCart(): Promise<void> {
  await cartRestored;
  delayedWrite.disarm();
  const userId = await sellerId();
  const cart = useCartStore.getState();
  const fields = Object.fromEntries(STORED_FIELDS.map((field) => [field, cart[field]]));
  const state = { ...fields, userId, tab, partnerPricing: cart.partnerPricing && withoutPrices(cart.partnerPricing) };
  const written = JSON.stringify({ state, version: 0 });
  keepInTab(written);
  await keyValueStore.setItem(CART_STORAGE_KEY, written);
}

/** A book may hold tens of thousands of prices, and the cart is written after every tap. */
const withoutPrices = ({ prices: _, ...pricing }: PartnerPricing): StoredPricing => pricing;

type StoredPricing = Omit<PartnerPricing, 'prices'>;
const isPricing = (stored: unknown): stored is StoredPricing =>
  isRecord(stored) && typeof stored.priceBookId === 'string';

/** The lines keep their prices until the whole book is read again. */
function pricesOf(lines: readonly CartLine[]): PartnerPricing['prices'] {
  const priced = lines.flatMap((line) => {
    const cents = line.price_source === 'price_book' ? line.price_cents : line.prior_unit_price_cents;
    const isOfBook = (line.prior_price_source ?? line.price_source) === 'price_book';
    return isOfBook && cents != null && line.selected_uom_id
      ? [[bookPriceKey(line.product_id, line.selected_uom_id), cents] as const]
      : [];
  });
  return Object.fromEntries(priced);
}

const isApproval = (stored: unknown): stored is AgreedPriceApproval =>
  isRecord(stored) && typeof stored.approverUserId === 'string';

export async function restoreCart(): Promise<void> {
  const before = useCartStore.getState();
  const userId = await sellerId();
  const stored = readRecord(await readKept().catch(() => null))?.state;
  // Whoever changed the cart meanwhile, a sign-out for one, knew better.
  if (!isRecord(stored) || useCartStore.getState().items !== before.items) return;
  const sale = parseSale(stored);
  const storeId = filledText(stored.storeId);
  useCartStore.setState({
    ...sale,
    qtyByProductId: buildQtyByProductId(sale.items),
    storeId,
    checkout: parseCheckout(stored.checkout),
    partnerPricing: isPricing(stored.partnerPricing)
      ? { ...stored.partnerPricing, prices: pricesOf(sale.items) }
      : null,
    salePartnerId: filledText(stored.salePartnerId),
    agreedPriceApproval: isApproval(stored.agreedPriceApproval) ? stored.agreedPriceApproval : null,
  });
  // A browser puts tabs to sleep, and somebody else may have signed in since. The sale waits for who rang it up.
  const owner = filledText(stored.userId);
  if (!owner || owner === userId) return;
  if (storeId) parkSale({ userId: owner, storeId });
  useCartStore.getState().clearLiveSale();
  useCartStore.getState().setStoreId(null);
  const isForgotten = flushParkedTills().then(forgetKept);
  // What this person had open in another tab is next.
  return isForgotten.then(restoreCart, (error) => console.warn('[Cart] Another one was not put aside', error));
}

/** Settles when the cart of the last run is back. */
export const cartRestored: Promise<void> = restoreCart().then(() => {
  useCartStore.subscribe((now, before) => {
    if (STORED_FIELDS.every((field) => now[field] === before[field])) return;
    delayedWrite.arm(WRITE_DELAY_MS, () => void flushCart().catch(() => {}));
  });
});
