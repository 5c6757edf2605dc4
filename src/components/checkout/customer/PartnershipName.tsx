import { Hint } from '@/components/kit/Words';
import { checkoutPartnershipDisplayName } from '@/lib/cart/persona';
import { effectiveCartCustomerId, useCartStore } from '@/stores/cart';

/** By whose prices the customer buys: somebody in two partnerships may have been given the other's. */
export function PartnershipName() {
  const name = useCartStore((cart) =>
    checkoutPartnershipDisplayName({ ...cart, effectiveCustomerId: effectiveCartCustomerId(cart) }),
  );
  return name ? <Hint numberOfLines={1}>Partner: {name}</Hint> : null;
}
