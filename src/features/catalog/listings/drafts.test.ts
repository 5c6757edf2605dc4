import { expect, it } from 'vitest';
import type { CatalogProduct } from '@/services/catalog/business-api-service';
import { changesOf, draftsOf, isPriceWrong, withSavedListings } from './drafts';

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
const [shop, kiosk] = draftsOf(product);

it.each([
  ['nothing', {}, {}, []],
  ['a price', {}, { price: '1,047.50' }, [{ store_id: 'kiosk', is_active: true, price_cents: 104_750 }]],
  ['no price any more', { price: ' ' }, {}, [{ store_id: 'shop', is_active: true, price_cents: null }]],
  ['off', { is_active: false }, {}, [{ store_id: 'shop', is_active: false }]],
])('sends only what was changed: %s', (_what, atShop, atKiosk, changes) => {
  const drafts = [
    { ...shop, ...atShop },
    { ...kiosk, ...atKiosk },
  ] as ReturnType<typeof draftsOf>;
  expect(changesOf(product, drafts)).toEqual(changes);
});

it.each(['0', 'abc', '-5'])('takes %j for no price', (price) =>
  expect(isPriceWrong({ store_id: 'shop', is_active: true, price })).toBe(true),
);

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
