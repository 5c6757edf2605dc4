import { expect, it } from 'vitest';
import type { CatalogProduct } from '@/services/catalog/business-api-service';
import { changesOf, isPriceWrong, withSavedListings } from './drafts';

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

it.each([
  ['nothing', { shop: { is_active: true, price: '1,234.56' } }, []],
  ['a price', { kiosk: { price: '1,047.50' } }, [{ store_id: 'kiosk', is_active: true, price_cents: 104_750 }]],
  ['no price any more', { shop: { price: ' ' } }, [{ store_id: 'shop', is_active: true, price_cents: null }]],
  ['off', { shop: { is_active: false } }, [{ store_id: 'shop', is_active: false }]],
])('sends only what was changed: %s', (_what, edits, changes) => expect(changesOf(product, edits)).toEqual(changes));

it('keeps the price that a colleague gave another outlet while this one was typed', () => {
  const readAgain = { ...product, listings: [listing('shop', 123_456), listing('kiosk', 700)] };
  expect(changesOf(readAgain, { shop: { price: '9' } })).toEqual([
    { store_id: 'shop', is_active: true, price_cents: 900 },
  ]);
});

it.each(['0', 'abc', '-5'])('takes %j for no price', (price) => expect(isPriceWrong({ price })).toBe(true));

it('shows what the server saved, and leaves the outlets that it doesn’t name', () => {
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
