import type { CatalogProduct, SellOption } from '@/lib/catalog/product';
import { bookPriceForLine } from '@/lib/pricing/partner-book';
import { resolvePosUnitPriceCents, type UnitPriceResolution } from '@/lib/pricing/unit-price';
import { useCartStore } from '@/stores/cart';

/** How often prices are looked at again. */
export const PRICE_CLOCK_MS = 30_000;

/**
 * What the cart would ask for one of this unit now: the price on a tile is the price on the line. `now` comes from a clock
 * (`useNow`), as a discount may end while somebody looks at its price.
 */
export function useUnitPrice(product: CatalogProduct, sellOption: SellOption | null, now: number): UnitPriceResolution {
  const uomId = sellOption?.uom_id ?? product.base_uom_id;
  const partnerBookUnitPriceCents = useCartStore((cart) => bookPriceForLine(cart.partnerPricing, product.id, uomId));
  const priceTiers = product.price_tiers?.filter((tier) => tier.uom_id === uomId);
  return resolvePosUnitPriceCents({ product, sellOption, now: new Date(now), partnerBookUnitPriceCents, priceTiers });
}
