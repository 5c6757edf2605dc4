import { formatAmount } from '@/lib/money';
import { parseRequiredPriceCents } from '@/lib/money/typed-amount';
import type { CatalogProduct, ProductListing } from '@/services/catalog/business-api-service';
import type { ListingChange } from '@/services/catalog/save-at-outlets';

/** What somebody changed about a product at one outlet, the price as typed. Empty, it follows the catalog. */
export interface ListingEdit {
  is_active?: boolean;
  price?: string;
}

/** By outlet. Whatever isn't here stays as the server has it, also when a colleague changes it meanwhile. */
export type ListingEdits = Readonly<Record<string, ListingEdit>>;

/** A product's outlets as they would stand after the edits. */
export const draftsOf = ({ listings }: CatalogProduct, edits: ListingEdits) =>
  listings.map(({ store_id, is_active, price_cents }) => ({
    ...{ store_id, is_active, price: price_cents === null ? '' : formatAmount(price_cents) },
    ...edits[store_id],
  }));

export const isPriceWrong = ({ price = '' }: ListingEdit = {}): boolean =>
  price.trim() !== '' && parseRequiredPriceCents(price) === null;

/** Only what differs is sent, so that nobody else's change at another outlet is undone. */
export function changesOf({ listings }: CatalogProduct, edits: ListingEdits): ListingChange[] {
  return listings.flatMap((listing) => {
    const { is_active = listing.is_active, price } = edits[listing.store_id] ?? {};
    const price_cents = price === undefined ? listing.price_cents : parseRequiredPriceCents(price);
    const isPriced = listing.price_cents !== price_cents;
    if (listing.is_active === is_active && !isPriced) return [];
    return { store_id: listing.store_id, is_active, ...(isPriced && { price_cents }) };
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
