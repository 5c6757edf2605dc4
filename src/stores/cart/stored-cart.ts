import { secureStorage } from '@/lib/access/secure-storage';
import { createSingleTimer } from '@/lib/async/single-timer';
import { parseCheckout, parseSale } from '@/lib/cart/parked-till';
import type { AgreedPriceApproval, CartLine, PartnerPricing } from '@/lib/cart/records';
import { newId } from '@/lib/ids';
import { bookPriceKey } from '@/lib/pricing/partner-book';
import { isRecord } from '@/lib/values/guards';
import { filledText, readRecord } from '@/lib/values/server-row';
import { keyValueStore } from '@/platform/storage/key-value';
import { keepWebLock } from '@/platform/tabs/web-lock';
import { useAuthStore } from '@/stores/auth-store';
import { CART_STORAGE_KEY, ownPlace, ownTab } from '@/stores/till';
import { buildQtyByProductId, type CartState, useCartStore } from './cart-store';
import { parkSale } from './park';
import { flushParkedTills } from './parked-tills';

/** A burst of taps costs one write. */
const WRITE_DELAY_MS = 350;

const STORED_FIELDS = [
  'items',
  'mark',
  'changedAt',
  'storeId',
  'pendingOrder',
  'activeVisit',
  'checkout',
  'partnerPricing',
  'salePartnerId',
  'agreedPriceApproval',
] as const satisfies readonly (keyof CartState)[];

const delayedWrite = createSingleTimer();

// An open sale belongs to one tab of a browser. It lies in a place of its own on the device, whose lock the tab holds for as
// long as it lives. Who begins takes a free place, and goes on with what a tab that is gone has left there.

/** In the tab itself: a cart for which the device has no room. The last one that it took may lack goods. */
const UNKEPT_KEY = 'unkept-cart';

const stateOf = (cart: string | null | undefined) => readRecord(readRecord(cart)?.state);
const readCart = async (from: string) => stateOf(await keyValueStore.getItem(from));

async function keepCart(at: string, cart: string): Promise<void> {
  try {
    await keyValueStore.setItem(at, cart);
    ownTab?.removeItem(UNKEPT_KEY);
  } catch (error) {
    ownTab?.setItem(UNKEPT_KEY, cart);
    throw error;
  }
}

async function takePlace(): Promise<string> {
  const own = await ownPlace;
  if (own) return own;
  // A duplicated tab has a copy.
  ownTab?.removeItem(UNKEPT_KEY);
  const places = (await keyValueStore.getAllKeys()).filter((key) => key.startsWith(CART_STORAGE_KEY));
  const sales = await Promise.all(places.map(async (at) => ({ at, ...parseSale((await readCart(at)) ?? {}) })));
  const left = sales.filter(({ items }) => items.length > 0).sort((one, other) => other.changedAt - one.changedAt);
  const another = `${CART_STORAGE_KEY}:${newId()}`;
  const all = [...left.map((sale) => sale.at), CART_STORAGE_KEY, ...places, another];
  for (const at of all) if (await keepWebLock(at)) return at;
  return another;
}

/** Where the tab names its place, an older release kept its sale, and on the device that of whichever tab wrote last. */
async function moveIn(place: string): Promise<string> {
  const old = ownTab?.getItem(CART_STORAGE_KEY) ?? '';
  const state = stateOf(old);
  if (state && state.tab !== (await readCart(place))?.tab) await keepCart(place, old).catch(() => {});
  ownTab?.setItem(CART_STORAGE_KEY, place);
  return place;
}

const place = takePlace()
  .then(moveIn)
  .catch(() => CART_STORAGE_KEY);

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
  const state = { ...fields, userId, partnerPricing: cart.partnerPricing && withoutPrices(cart.partnerPricing) };
  await keepCart(await place, JSON.stringify({ state, version: 0 }));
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
  const at = await place;
  const stored = stateOf(ownTab?.getItem(UNKEPT_KEY)) ?? (await readCart(at).catch(() => null));
  // Whoever changed the cart meanwhile, a sign-out for one, knew better.
  if (!stored || useCartStore.getState().items !== before.items) return;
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
  await flushParkedTills()
    .then(() => {
      ownTab?.removeItem(UNKEPT_KEY);
      return keyValueStore.removeItem(at);
    })
    .catch((error) => console.warn('[Cart] Another one was not put aside', error));
}

/** Settles when the cart of the last run is back. */
export const cartRestored: Promise<void> = restoreCart().then(() => {
  useCartStore.subscribe((now, before) => {
    if (STORED_FIELDS.every((field) => now[field] === before[field])) return;
    delayedWrite.arm(WRITE_DELAY_MS, () => void flushCart().catch(() => {}));
  });
  // A repair in another tab removes what the device keeps of every sale.
  globalThis.addEventListener?.('storage', async ({ key, newValue }) => {
    if (newValue === null && key === (await place)) await flushCart().catch(() => {});
  });
});
