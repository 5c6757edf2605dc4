import { createTabQuestion } from '@/db/driver/cross-tab';
import type { FieldVisit } from '@/lib/field/field-selling';
import type { DisplayedLine } from '@/lib/printing/customer-display';
import { keepWebLock } from '@/platform/tabs/web-lock';

/** Where the cart keeps itself on the device. Further tabs of a browser have places whose names begin so. */
export const CART_STORAGE_KEY = 'pos-cart-storage';

/** Names the place of this tab's sale. A duplicated tab begins with a copy of that. */
export const ownTab = typeof sessionStorage === 'undefined' ? null : sessionStorage;
/** A page that is loaded anew may ask before the browser has ended the one before it. */
const RELOAD_MS = 2000;
const own = ownTab?.getItem(CART_STORAGE_KEY);
/** Taken long before the cart is loaded: another tab that starts meanwhile would go on with its sale. */
export const ownPlace = own?.startsWith(CART_STORAGE_KEY)
  ? keepWebLock(own, RELOAD_MS).then((isOurs) => (isOurs ? own : null))
  : null;

/** What sign-out, clean-ups, sync and the desktop shell need of the till. */
export interface Till {
  /** The outlet that the cart belongs to. */
  storeId(): string | null;
  setStoreId(storeId: string | null): void;
  hasLines(): boolean;
  /** For the screen that faces the customer. */
  lines?(): readonly DisplayedLine[];
  /** A payment is running, or the cashier has a cart with lines before them. */
  isMidSale(): boolean;
  /** Calls the listener after every change of the cart; the returned function ends that. */
  subscribe(listener: () => void): () => void;
  /** Empties the till. What was on it waits among the paused sales of that person at its outlet. */
  park(userId: string | null): Promise<void>;
  /** A customer was merged into another: the open sale and the parked ones follow. */
  repointCustomer(loserId: string, winnerId: string): void;
  /** The customer that a sales rep is with. */
  activeVisit?(): FieldVisit | null;
  /** Writes the cart and the parked tills to the device at once. */
  flush(): Promise<void>;
}

let till: Till | null = null;

/** Who follows the cart, each with what ends its subscription to the one that is loaded. */
const followers = new Map<() => void, (() => void) | undefined>();

/** The cart hands itself over when it loads: the sign-in screen has to clear it, and need not load all of selling. */
export function provideTill(loaded: Till | null): void {
  till = loaded;
  for (const [listener, stop] of followers) {
    stop?.();
    followers.set(listener, loaded?.subscribe(listener));
    listener();
  }
}

/** Calls the listener after every change of the cart, also of one that loads later. The returned function ends that. */
export function subscribeToTill(listener: () => void): () => void {
  followers.set(listener, till?.subscribe(listener));
  return () => {
    followers.get(listener)?.();
    followers.delete(listener);
  };
}

/** Null while no cart is loaded; then no sale is open. */
export function getTill(): Till | null {
  return till;
}

/** A cart that can't be read holds nothing up. */
function askTill(question: (loaded: Till) => boolean): boolean {
  try {
    return till !== null && question(till);
  } catch {
    return false;
  }
}

/** Nothing may interrupt the cashier by itself now. */
export function isMidSale(): boolean {
  return askTill((loaded) => loaded.isMidSale());
}

const isMidSaleElsewhere = createTabQuestion('till', { ask: 'who sells?', yes: 'I do', answerMs: 200 }, isMidSale);

/** The same for all windows of this browser: they share the database, and what keeps it busy stops them all. */
export const isAnybodyMidSale = async (): Promise<boolean> => isMidSale() || isMidSaleElsewhere();

/** There is a sale that would be lost with the session: lines in the cart, wherever the cashier is, or a payment. */
export function hasOpenSale(): boolean {
  return askTill((loaded) => loaded.hasLines() || loaded.isMidSale());
}
