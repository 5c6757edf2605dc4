/*
 * Selects the visit's id from the cart store; cart changes that leave the id alike cause no
 * render.
 */
import { runningVisitId, useCartStore } from '@/stores/cart';

export const useRunningVisitId = (customerId: string | null): string | null =>
  useCartStore((cart) => runningVisitId(customerId, cart));
