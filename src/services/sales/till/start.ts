import { subscribeToAppState } from '@/platform/app/app-state';
import { cartRestored, flushTillPersist } from '@/stores/cart';
import { dropPaidCarts } from '@/stores/cart/paid-carts';
import { startCatalogPricing } from './catalog-pricing';
import { startPartnerPricingSync } from './partner-pricing-sync';

/** Keeps the live till safe and rightly priced, whatever screen is open. The returned function ends that. */
export function startTill(): () => void {
  const stopFlushing = subscribeToAppState((state) => {
    if (state !== 'active') flushTillPersist().catch((error) => console.warn('[Cart] The till was not kept', error));
  });
  dropPaidCarts().catch((error) => console.warn('[Cart] Could not look whether the cart was paid', error));
  // The stored customer is no new one, whose chosen partnership would be dropped.
  const pricing = cartRestored.then(startPartnerPricingSync);
  const stopCatalog = startCatalogPricing();
  return () => {
    stopFlushing();
    stopCatalog();
    void pricing.then((stop) => stop());
  };
}
