import { createSingleTimer } from '@/lib/async/single-timer';
import { changesWhatIsSold } from '@/lib/catalog/register-tables';
import { productService } from '@/services/catalog/product-service';
import { type CartState, cartRestored, useCartStore } from '@/stores/cart';
import { localDataEvents } from '@/stores/local-data-events';

/** A sync tells of many pages, which are read once. */
const QUIET_MS = 400;
/** A discount begins and ends without anybody's change. */
const CLOCK_MS = 60_000;

const cart = useCartStore.getState;

const countAgreed = ({ items }: CartState) => items.filter((line) => line.price_source === 'agreed').length;

async function priceAnew(): Promise<void> {
  const { storeId, items } = cart();
  if (!storeId || items.length === 0) return;
  const catalog = await productService.loadRegisterCatalog(storeId, [...new Set(items.map((line) => line.product_id))]);
  // What was rung up meanwhile isn't among these.
  if (cart().items !== items) return priceAnew();
  cart().applyCatalogPrices(catalog);
}

/** Sells the open cart as the outlet sells its goods now. */
export function priceCart(): void {
  priceAnew().catch((error) => console.warn('[Cart] The prices could not be looked up', error));
}

/** Does so whatever screen is open and after a night. */
export function startCatalogPricing(): () => void {
  const quiet = createSingleTimer();
  const stop = localDataEvents.subscribe(({ tables }) => {
    if (changesWhatIsSold(tables)) quiet.arm(QUIET_MS, priceCart);
  });
  // When an agreement ends, its line gets the price from before it, which may be another by now.
  const stopCart = useCartStore.subscribe((now, before) => {
    if (now.items !== before.items && countAgreed(now) < countAgreed(before)) priceCart();
  });
  void cartRestored.then(priceCart);
  const clock = setInterval(priceCart, CLOCK_MS);
  return () => {
    stop();
    stopCart();
    clearInterval(clock);
    quiet.disarm();
  };
}
