import type { CatalogProduct, SellOption } from '@/lib/catalog/product';
import { bookPriceForLine } from '@/lib/pricing/partner-book';
import { resolvePosUnitPriceCents, type UnitPriceResolution } from '@/lib/pricing/unit-price';
import { useCartStore } from '@/stores/cart';

/** What the cart would ask for one of this unit now: the price on a tile is the price on the line. */
export function useUnitPrice(product: CatalogProduct, sellOption: SellOption | null): UnitPriceResolution {
  const uomId = sellOption?.uom_id ?? product.base_uom_id;
  const partnerBookUnitPriceCents = useCartStore((cart) => bookPriceForLine(cart.partnerPricing, product.id, uomId));
  const priceTiers = product.price_tiers?.filter((tier) => tier.uom_id === uomId);
  return resolvePosUnitPriceCents({ product, sellOption, partnerBookUnitPriceCents, priceTiers });
}
