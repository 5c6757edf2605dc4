/*
 * Turns a product's outlet listings into editable drafts, the edits into the smallest set of
 * changes to send, and the saved answer back into the product. Edits are looked up by a key of
 * product and outlet, so whoever stores them must build it with listingKey.
 */
import type { Edits } from '@/components/data/use-edits';
import { fieldAmount } from '@/lib/money';
import { parseRequiredPriceCents } from '@/lib/money/typed-amount';
import type { CatalogProduct, ProductListing } from '@/services/catalog/business-api-service';
import type { ListingChange } from '@/services/catalog/save-at-outlets';

/** A product at one outlet, the price as typed. Empty, it follows the catalog. */
export interface ListingDraft {
  is_active: boolean;
  price: string;
}

export const listingKey = (productId: string, storeId: string) => `${productId} ${storeId}`;

export const draftOf = (
  { is_active, price_cents }: CatalogProduct['listings'][number],
  currencyCode?: string | null,
): ListingDraft => ({
  is_active,
  price: price_cents === null ? '' : fieldAmount(price_cents, currencyCode),
});

/**
 * An untouched price arrives as undefined and counts as empty, which is allowed.
 */
export const isPriceWrong = (price = ''): boolean => price.trim() !== '' && parseRequiredPriceCents(price) === null;

/** Only what was touched is sent, so that nobody else's change is undone. */
export function changesOf(
  { id, listings }: CatalogProduct,
  edits: Pick<Edits<ListingDraft>, 'changes'>,
): ListingChange[] {
  return listings.flatMap(({ store_id, price_cents: now }) => {
    const { price, is_active } = edits.changes(listingKey(id, store_id));
    // Both blank and unreadable text parse to null, which clears the outlet's price, so
    // isPriceWrong has to be checked before this is called.
    const price_cents = price === undefined ? now : parseRequiredPriceCents(price);
    // With 500 saved, a price that parses to 500 again adds nothing, however it was written.
    const change = { ...(is_active !== undefined && { is_active }), ...(price_cents !== now && { price_cents }) };
    // The empty array makes flatMap drop the outlet altogether.
    return Object.keys(change).length > 0 ? { store_id, ...change } : [];
  });
}

/** Outlets that the server doesn't name stay as they were. */
export function withSavedListings(product: CatalogProduct, saved: readonly ProductListing[]): CatalogProduct {
  const listings = product.listings.map((listing) => {
    const now = saved.find(({ store_id }) => store_id === listing.store_id);
    if (!now) return listing;
    // An override, even false, decides whether it is online. Without one the server's
    // marketplace_enabled counts, then true.
    const override = now.marketplace_override ?? null;
    return {
      ...listing,
      is_listed: now.is_active,
      is_active: now.is_active,
      marketplace_enabled: override ?? now.marketplace_enabled ?? true,
      marketplace_override: override,
      price_cents: now.price_cents ?? null,
      effective_price_cents: now.price_cents ?? listing.catalog_price?.price_cents ?? product.base_price_cents,
    };
  });
  return { ...product, listings };
}
