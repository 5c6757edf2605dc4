import { formatAmount } from '@/lib/money';
import { parseRequiredPriceCents } from '@/lib/money/typed-amount';
import type { CatalogProduct, ProductListing } from '@/services/catalog/business-api-service';
import type { ListingChange } from '@/services/catalog/save-at-outlets';

/** What somebody wants of a product at one outlet, the price as typed. Empty, it follows the catalog. */
export interface ListingDraft {
  store_id: string;
  is_active: boolean;
  price: string;
}

type Listing = CatalogProduct['listings'][number];

const draftOf = ({ store_id, is_active, price_cents }: Listing): ListingDraft => ({
  store_id,
  is_active,
  price: price_cents === null ? '' : formatAmount(price_cents),
});

export const draftsOf = ({ listings }: CatalogProduct): ListingDraft[] => listings.map(draftOf);

export const isPriceWrong = ({ price }: ListingDraft): boolean =>
  price.trim() !== '' && parseRequiredPriceCents(price) === null;

/** Only what differs is sent, so that nobody else's change at another outlet is undone. */
export function changesOf({ listings }: CatalogProduct, drafts: readonly ListingDraft[]): ListingChange[] {
  return drafts.flatMap(({ store_id, is_active, price }) => {
    const listing = listings.find((each) => each.store_id === store_id);
    const price_cents = parseRequiredPriceCents(price);
    const isPriced = listing?.price_cents !== price_cents;
    if (listing?.is_active === is_active && !isPriced) return [];
    return { store_id, is_active, ...(isPriced && { price_cents }) };
  });
}

/** Outlets that the server doesn't name stay as they were. */
export function withSavedListings(product: CatalogProduct, saved: readonly ProductListing[]): CatalogProduct {
  const listings = product.listings.map((listing) => {
    const now = saved.find(({ store_id }) => store_id === listing.store_id);
    if (!now) return listing;
    const override = now.marketplace_override ?? null;
    return {
      ...listing,
      is_listed: now.is_active,
      is_active: now.is_active,
      marketplace_enabled: override ?? now.marketplace_enabled ?? true,
      marketplace_override: override,
      price_cents: now.price_cents ?? null,
      effective_price_cents: now.price_cents ?? product.base_price_cents,
    };
  });
  return { ...product, listings };
}
