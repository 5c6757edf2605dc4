import { beforeEach, expect, it, vi } from 'vitest';
import { changesSince } from '@/lib/values/changes';
import * as api from '@/services/catalog/business-api-service';
import { productService } from '@/services/catalog/product-service';
import { withSignedInCashier } from '@/services/session/testing';
import { openSecondOutlet, TINY } from '../server/testing';
import { expectNoDrift } from './drift';
import { openTill, type Till } from './tills';

const { merchantId, catalogId, storeId: shopId, pieceId, products } = TINY;
const [cocoa, sugar, soap] = products;
const server = withSignedInCashier();

let shop: Till;
let kiosk: Till;
let kioskId: string;
beforeEach(async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  kioskId = openSecondOutlet(server().store).id;
  shop = await openTill(server(), 'Shop', TINY.owner);
  kiosk = await openTill(server(), 'Kiosk', TINY.owner, kioskId);
});

/** What each till sells and for how much, once it has synced and found no drift. */
async function soldAt(till: Till, outletId: string) {
  return till(async () => {
    await expectNoDrift(outletId);
    const sold = await productService.getProducts(outletId);
    return Object.fromEntries(sold.map(({ name, price_cents }) => [name, price_cents]));
  });
}

const sold = async () => [await soldAt(shop, shopId), await soldAt(kiosk, kioskId)];

it('brings both tills what is written to the organisation’s catalog', { timeout: 120_000 }, async () => {
  await shop(async () => {
    const listings = [
      { store_id: shopId, is_active: false },
      { store_id: kioskId, is_active: true, price_cents: 4700 },
    ];
    const saved = await api.updateProductCatalogListings(merchantId, cocoa.id, listings);
    await api.syncStoreProductsLocally(
      saved.listings.map(({ marketplace_override, ...listing }) => ({
        ...listing,
        product_id: cocoa.id,
        marketplace_enabled: marketplace_override,
      })),
    );
    await api.patchOutletCatalogListings(merchantId, kioskId, { product_ids: [sugar.id], is_listed: true });
    const { id: shelf_label_id } = await api.createMerchantShelfLabel(merchantId, { name: 'Sweet', store_id: kioskId });
    const moves = [{ product_id: sugar.id, shelf_label_id }];
    await api.patchOutletCatalogListings(merchantId, kioskId, { shelf_label_updates: moves });
    const change = { product_id: sugar.id, uom_id: pieceId, sell_price_cents: 2000 };
    expect((await api.savePriceUpdateRows(merchantId, [change])).results).toMatchObject([{ status: 'saved' }]);
  });
  expect(await sold()).toEqual([
    { [sugar.name]: 2000, [soap.name]: soap.price },
    { [cocoa.name]: 4700, [sugar.name]: 2000 },
  ]);

  const reset = await shop(async () => {
    const { id } = await api.createMerchantCatalog(merchantId, { name: 'Drinks' });
    await api.putOutletAssets(merchantId, kioskId, changesSince({}, { catalog_id: id }));
    const move = { action: 'move', target_catalog_id: id, product_ids: [cocoa.id], confirm: true, confirm_stock: true };
    await api.transferCatalogProducts(merchantId, catalogId, { ...move, action: 'move' });
    const request = { mode: 'new_catalog', new_catalog_name: 'Empty', confirm_name: 'Tiny Shop' } as const;
    return api.runOutletProductReset(merchantId, shopId, request);
  });
  expect(await sold()).toEqual([{}, { [cocoa.name]: 4700 }]);

  await shop(async () => {
    await api.undoOutletProductReset(merchantId, shopId, reset.reset_id);
    await api.deleteCatalogProductMaster(merchantId, soap.id, { confirm_name: soap.name });
  });
  expect(await sold()).toEqual([{ [sugar.name]: 2000 }, { [cocoa.name]: 4700 }]);
});
