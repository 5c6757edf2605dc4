/*
 * Tests both directions of a listing draft: what is sent after typing, and how the server's answer
 * is laid over the product. One product with two outlets serves all cases, one outlet with a price
 * of its own and one that follows the catalog.
 */
import { expect, it } from 'vitest';
import { changesSince } from '@/lib/values/changes';
import type { CatalogProduct } from '@/services/catalog/business-api-service';
import { changesOf, draftOf, isPriceWrong, type ListingDraft, listingKey, withSavedListings } from './drafts';

/**
 * Without its own price an outlet's effective price is 500, the same as the product's base price
 * below.
 */
const listing = (store_id: string, price_cents: number | null) => ({
  store_id,
  is_listed: true,
  is_active: true,
  marketplace_enabled: true,
  marketplace_override: null,
  price_cents,
  effective_price_cents: price_cents ?? 500,
});
const product = {
  id: 'rice',
  base_price_cents: 500,
  listings: [listing('shop', 123_456), listing('kiosk', null)],
} as unknown as CatalogProduct;

/** As a page holds it: what was typed, over what was seen there. */
const typed = (edits: Record<string, Partial<ListingDraft>>) => ({
  // Compares with the product as first seen, even when a test hands changesOf a newer one. That is
  // what lets a colleague's later change differ from the page's edits.
  changes: (key: string) => {
    const row = product.listings.find(({ store_id }) => key === listingKey(product.id, store_id));
    return changesSince(row ? draftOf(row) : {}, (edits[row?.store_id ?? ''] ?? {}) as ListingDraft);
  },
});

it.each([
  ['nothing', { shop: { is_active: true, price: '1,234.56' } }, []],
  ['the same price', { shop: { price: '1234.56' } }, []],
  ['a price', { kiosk: { price: '1,047.50' } }, [{ store_id: 'kiosk', price_cents: 104_750 }]],
  ['no price any more', { shop: { price: ' ' } }, [{ store_id: 'shop', price_cents: null }]],
  ['off', { shop: { is_active: false } }, [{ store_id: 'shop', is_active: false }]],
])('sends only what was changed: %s', (_what, edits, changes) =>
  expect(changesOf(product, typed(edits))).toEqual(changes),
);

it('leaves alone what a colleague did to either outlet while this price was typed', () => {
  // The shop was switched off and the kiosk priced at 700 in the meantime. Neither may come out,
  // just the typed 9 as 900 cents.
  const off = { ...listing('shop', 123_456), is_active: false };
  const readAgain = { ...product, listings: [off, listing('kiosk', 700)] };
  expect(changesOf(readAgain, typed({ shop: { price: '9' } }))).toEqual([{ store_id: 'shop', price_cents: 900 }]);
});

it.each(['0', 'abc', '-5'])('takes %j for no price', (price) => expect(isPriceWrong(price)).toBe(true));

it('shows what the server saved, and leaves the outlets that it doesn’t name', () => {
  // The override of false has to win over marketplace_enabled being true, and is_active has to set
  // is_listed as well.
  const saved = { store_id: 'shop', is_active: false, marketplace_enabled: true, marketplace_override: false };
  const { listings } = withSavedListings(product, [{ ...saved, price_cents: null }]);
  expect(listings).toEqual([
    {
      ...listing('shop', null),
      is_listed: false,
      is_active: false,
      marketplace_enabled: false,
      marketplace_override: false,
    },
    product.listings[1],
  ]);
});
