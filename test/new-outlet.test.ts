import { beforeEach, expect, it, vi } from 'vitest';
import { parseE164 } from '@/lib/countries/phone';
import { newId } from '@/lib/ids';
import { emptyNewOutlet, type NewOutlet, newOutletFault } from '@/lib/organisation/new-outlet';
import { changesSince } from '@/lib/values/changes';
import * as api from '@/services/catalog/business-api-service';
import { productService } from '@/services/catalog/product-service';
import { addOutlet, loadCopySources, loadOutletDefaults } from '@/services/session/added-outlet';
import { withSignedInCashier } from '@/services/session/testing';
import { openSecondOutlet, TINY } from '../server/testing';
import { expectNoDrift } from './drift';
import { openTill, type Till } from './tills';

const { merchantId, storeId: cornerId, catalogId, pieceId, products } = TINY;
const [cocoa, sugar, soap] = products;
const server = withSignedInCashier();

beforeEach(() => void vi.spyOn(console, 'log').mockImplementation(() => {}));

const KIOSK: NewOutlet = {
  ...emptyNewOutlet('GH'),
  name: 'Osu Kiosk',
  phone: parseE164('+233240000077'),
  storeTypeScope: 'standalone',
  sourceId: cornerId,
};

async function addKiosk(): Promise<string> {
  const sources = await loadCopySources(merchantId);
  const sibling = await loadOutletDefaults(cornerId);
  const add = () => addOutlet(KIOSK, { merchantId, sources, sibling, attemptKey: 'one-wizard' });
  server().faults.next(/add-for-current-user/, { kind: 'answer-lost' });
  await expect(add()).rejects.toThrow();
  const { id, hasChannel } = await add();
  expect(hasChannel).toBe(true);
  expect(server().store.all('stores')).toHaveLength(2);
  return String(id);
}

it('sells what previews, results and undone resets say, from an outlet’s first day', { timeout: 120_000 }, async () => {
  const price = { store_id: cornerId, product_id: cocoa.id, uom_id: pieceId, is_active: true, sell_price_cents: 4700 };
  server().store.change({}, (write) => write.put('store_product_sell_options', price));
  const corner = await openTill(server(), 'Corner', TINY.owner);
  const kioskId = await corner(addKiosk);
  const kiosk = await openTill(server(), 'Kiosk', TINY.owner, kioskId);
  const soldAt = (till: Till, outletId: string) =>
    till(async () => {
      await expectNoDrift(outletId);
      return productService.getProducts(outletId);
    });
  const begun = await soldAt(kiosk, kioskId);
  expect(Object.fromEntries(begun.map(({ name, price_cents }) => [name, price_cents]))).toEqual({
    [cocoa.name]: 4700,
    [sugar.name]: sugar.price,
    [soap.name]: soap.price,
  });
  expect(begun.map((product) => product.stock_quantity ?? 0)).toEqual([0, 0, 0]);

  const { preview, run } = await corner(async () => {
    const { id: drinks } = await api.createMerchantCatalog(merchantId, { name: 'Drinks' });
    const move = { target_catalog_id: drinks, product_ids: [cocoa.id], confirm: true, confirm_stock: true };
    await api.transferCatalogProducts(merchantId, catalogId, { action: 'move', ...move });
    const change = await api.previewOutletCatalogAssign(merchantId, kioskId, drinks);
    await api.putOutletAssets(merchantId, kioskId, changesSince({}, { catalog_id: drinks }));
    expect(change).toMatchObject({ products_leaving: 2, products_joining: 1 });
    const mode = { mode: 'unlist_all' } as const;
    const counts = await api.previewOutletProductReset(merchantId, kioskId, mode);
    return {
      preview: counts,
      run: () => api.runOutletProductReset(merchantId, kioskId, { ...mode, confirm_name: KIOSK.name }),
    };
  });
  expect(await soldAt(kiosk, kioskId)).toHaveLength(preview.unlist_count);
  const reset = await corner(run);
  expect(reset.unlisted_count).toBe(preview.unlist_count);
  expect(await soldAt(kiosk, kioskId)).toEqual([]);
  const undone = await corner(() => api.undoOutletProductReset(merchantId, kioskId, reset.reset_id));
  expect(undone.restored_count).toBe(preview.unlist_count);
  expect(await soldAt(kiosk, kioskId)).toMatchObject([{ name: cocoa.name }]);
  expect(await soldAt(corner, cornerId)).toHaveLength(2);
});

it('is where its phone is, and sells in the currency in which copied prices were typed', {
  timeout: 60_000,
}, async () => {
  const { store } = server();
  const abroad = openSecondOutlet(store).id;
  store.change({}, (write) => write.put('stores', { id: abroad, currency_code: 'NGN', country_code: 'NG' }));
  const office = await openTill(server(), 'Office', TINY.owner);
  const add = (outlet: Partial<NewOutlet>) =>
    office(async () => {
      const [sources, sibling] = [await loadCopySources(merchantId), await loadOutletDefaults(cornerId)];
      const { id } = await addOutlet({ ...KIOSK, ...outlet }, { merchantId, sources, sibling, attemptKey: newId() });
      return store.get('stores', String(id));
    });
  const phone = parseE164('+2250708123456');
  const abidjan = { country_code: 'CI', currency_code: 'XOF', tax_rate: 18 };
  expect(await add({ phone, listings: 'none' })).toMatchObject(abidjan);
  expect(await add({ phone, sourceId: abroad })).toMatchObject({ currency_code: 'NGN', country_code: 'NG' });
});

it.each<[string, number, Partial<NewOutlet>]>([
  ['Enter a contact phone number for this outlet', 0, { phone: parseE164('') }],
  ['Select an operating environment for this outlet', 0, { storeTypeScope: null }],
  ['Select an open market for this outlet', 0, { storeTypeScope: 'open_market' }],
  ['Pick an outlet to copy products from, or start with none listed', 1, { sourceId: null }],
  ['Enter a name for this shop’s product catalog', 1, { catalogStrategy: 'new_catalog', catalogName: ' a ' }],
  ['Select at least one warehouse, or choose None yet', 2, { warehouses: 'link' }],
  ['Enter a warehouse name, or choose None yet', 2, { warehouses: 'create', warehouseName: 'x' }],
])('stops a step: %s', (message, step, part) => {
  expect(newOutletFault(step, { ...KIOSK, ...part })).toBe(message);
  expect(newOutletFault(step, KIOSK)).toBeNull();
});
