/*
 * Exercises the business calls against a test server with a signed-in cashier, and checks both
 * what the server answers and what ends up in the local tables. The tests share one product, which
 * gets a box unit before each of them. They start in the cashier's role; those that need more
 * rights raise it on the server first, while the session stays the same. Where a test saves
 * something, it reads the local tables afterwards to see that they follow the server.
 */
import { beforeEach, expect, it } from 'vitest';
import { changesSince } from '@/lib/values/changes';
import { uploadProductImage } from '@/services/documents/photos';
import '@/services/session';
import { withSignedInCashier } from '@/services/session/testing';
import { readRows } from '@/services/sync/background-sync/pull/testing';
import { storeService } from '@/services/sync/store';
import { TINY } from '../../../../server/testing';
import { saveListings } from '../save-at-outlets';
import * as api from '.';

const { merchantId, catalogId, storeId, boxId } = TINY;
const productId = TINY.products[0].id;
const server = withSignedInCashier();
/**
 * Rewrites the role of the signed-in member in the server's store, so the calls that follow are
 * judged by the new role without another sign-in.
 */
const workAs = (role: string) =>
  server().store.change({}, (write) => write.put('store_members', { id: TINY.cashier.memberId, role }));
beforeEach(() => {
  const box = { id: 'box', product_id: productId, uom_id: boxId, conversion_factor: 12, buy_cost_cents: 45_600 };
  server().store.change({}, (write) => write.put('product_uom_stacks', box));
});

/**
 * Null stands for no setting of the outlet's own; the tests spread this and replace just the
 * price.
 */
const unit = { uom_id: boxId, is_active: true, marketplace_enabled: null, pos_enabled: null, sell_price_cents: null };

it('shows a cashier a product without its costs, lets them change nothing, and knows no other merchant', async () => {
  const view = await api.getMerchantProduct(merchantId, productId, catalogId);
  expect(view).toMatchObject({ units: [{ uom_name: 'Box' }], stock: [{ store_id: storeId, quantity: 24 }] });
  // The box costs 45,600 for 12 pieces, which is 3,800 a piece. The whole answer is searched as
  // text, so neither figure can hide in a nested field.
  expect(JSON.stringify(view)).not.toMatch(/3800|45600/);
  expect(await api.listMerchantCatalogs(merchantId)).toMatchObject([
    { id: catalogId, assigned_stores: [{ id: storeId }] },
  ]);
  // Wrapped in functions so that a call starts only when its own rejection is awaited.
  for (const call of [
    () => api.updateProductStoreSellOptions(merchantId, productId, storeId, [unit]),
    () => api.patchCatalogUnitRules(merchantId, catalogId, []),
    () => api.getBusinessDetail(merchantId),
    () => api.listMerchantCatalogs('others'),
  ]) {
    await expect(call()).rejects.toMatchObject({ statusCode: 403 });
  }
});

it('changes a unit’s rule only for somebody who saw the latest', async () => {
  workAs('manager');
  const { rows } = await api.getCatalogUnitRules(merchantId, catalogId, [productId]);
  const change = { product_id: productId, uom_id: boxId, expected_token: rows[0]?.snapshot_token ?? '' };
  // Both carry the same token. The first change is accepted and makes the token outdated, so the
  // second is refused, although it touches another field. The refusal comes back as a result of
  // that change; the call as a whole succeeds.
  const changes = [
    { ...change, pos_enabled: false },
    { ...change, is_fractional: true },
  ];
  expect((await api.patchCatalogUnitRules(merchantId, catalogId, changes)).results).toMatchObject([
    { status: 'updated' },
    { status: 'conflict', code: 'STALE' },
  ]);
});

it('keeps an outlet’s own price here as the server has it, and drops it with the override', async () => {
  workAs('owner');
  const save = async (sell_price_cents: number | null) => {
    const { units } = await api.updateProductStoreSellOptions(merchantId, productId, storeId, [
      { ...unit, sell_price_cents },
    ]);
    // Price and override flag are taken from the server's answer, not from what was sent, so the
    // local row shows what was really saved.
    await api.syncStoreProductSellOptionsLocally(
      units.map((saved) => ({
        ...unit,
        sell_price_cents: saved.sell_price_cents,
        has_override: saved.has_override,
        store_id: storeId,
        product_id: productId,
      })),
    );
    // There is no WHERE clause, so an empty list means that no outlet price is left at all.
    return readRows('SELECT sell_price_cents FROM store_product_sell_options');
  };
  expect(await save(50_000)).toEqual([{ sell_price_cents: 50_000 }]);
  expect(await save(null)).toEqual([]);
});

it('shows a saved listing here with the outlet’s price, and drops that with the server’s', async () => {
  workAs('owner');
  const listing = { store_id: storeId, product_id: productId, shelf_label_id: 'own shelf' };
  // The shelf label is set on the server before the download, so the local row starts out with it,
  // and the test can see that saving a price doesn't wipe it.
  server().store.change({}, (write) => write.put('store_products', listing));
  await storeService.downloadAndBootstrapStore(storeId);
  const save = async (price_cents: number | null) => {
    // A null price also takes the listing out of sale.
    const rows = [{ store_id: storeId, is_active: price_cents !== null, price_cents }];
    await saveListings(merchantId, productId, rows);
    return [
      await readRows(`SELECT is_active, shelf_label_id, version FROM store_products WHERE product_id = '${productId}'`),
      await readRows('SELECT uom_id, sell_price_cents FROM store_product_sell_options'),
    ];
  };
  const kept = { shelf_label_id: 'own shelf', version: 2 };
  // The price is expected under the piece unit in a table of its own, while the listing keeps its
  // label. Saving null then turns is_active to 0 and removes the price row, but the listing itself
  // stays.
  expect(await save(4700)).toEqual([[{ is_active: 1, ...kept }], [{ uom_id: TINY.pieceId, sell_price_cents: 4700 }]]);
  expect(await save(null)).toEqual([[{ is_active: 0, ...kept }], []]);
});

it('puts a business under review with its first document, and takes that back with the last', async () => {
  workAs('owner');
  // The file name is the same for both uploads below, so the refusal with 415 can only come from
  // the content.
  const upload = (text: string) =>
    uploadProductImage(URL.createObjectURL(new Blob([text])), { fileName: 'permit.pdf' });
  await expect(upload('<script>')).rejects.toMatchObject({ statusCode: 415 });
  const { path, url } = await upload('%PDF-1.4');
  // The path from the upload ties the document to its file; the address asked for later must equal
  // the one that the upload gave.
  const { document } = await api.registerBusinessDocument(merchantId, { doc_type: 'operating_permit', file_key: path });
  await api.updateBusinessProfile(merchantId, changesSince({}, { entity_type: 'individual', tin: 'P001' }));
  expect(api.extractMerchantProfileState(await api.getBusinessDetail(merchantId))).toMatchObject({
    entityType: 'individual',
    tin: 'P001',
    kycStatus: 'pending',
    documents: [{ id: document.id }],
  });
  expect(await api.getBusinessDocumentUrl(merchantId, document.id)).toEqual({ url });
  // This was the only document, so the status falls back from pending to not_started.
  expect(await api.deleteBusinessDocument(merchantId, document.id)).toEqual({ kyc_status: 'not_started' });
});
