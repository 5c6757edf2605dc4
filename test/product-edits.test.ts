import { beforeEach, expect, it, vi } from 'vitest';
import { getLocalDb } from '@/db';
import { draftFromStored, newUnitCard, type UnitsDraft } from '@/lib/catalog/unit-editing/units-draft';
import { apiClient } from '@/services/api';
import { getMerchantPriceUpdate, savePriceUpdateRows } from '@/services/catalog/business-api-service/price-update';
import { readOutletProducts } from '@/services/catalog/product-service/local-list';
import { deleteProductPermanently } from '@/services/catalog/product-service/retire';
import { updateProduct } from '@/services/catalog/product-service/update';
import { loadEditableUnits, saveUnitsSince } from '@/services/catalog/units/edit-units';
import { loadDeviceUnitCatalog } from '@/services/catalog/units/global-units';
import { cocoaFor, sell, withOpenTill } from '@/services/sales/testing';
import { listInventoryProducts } from '@/services/stock';
import { createProduct } from '@/services/stock/new-product';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { readRows } from '@/services/sync/background-sync/pull/testing';
import { syncService } from '@/services/sync/outbox';
import { catalogTiersOf, unitsOf } from '../server/books/catalog/products';
import { TINY } from '../server/testing';
import { expectNoDrift } from './drift';
import { goOffline, goOnline } from './offline';
import { openTill, type Till } from './tills';
import { touched } from './touched';

// Two people change one product, and don't know of each other.

const { merchantId, storeId, cashier, boxId, pieceId, products } = TINY;
const productId = products[0].id;
const server = withOpenTill();
let [till, other]: Till[] = [];

beforeEach(async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  const piece = { id: crypto.randomUUID(), product_id: productId, uom_id: pieceId, conversion_factor: 1 };
  server().store.change({}, (write) => {
    write.put('store_members', { id: cashier.memberId, role: 'owner' });
    write.put('product_uom_stacks', { ...piece, allow_selling: true, allow_buying: true, sell_price_cents: 4500 });
  });
  till = await openTill(server(), 'till');
  other = await openTill(server(), 'other');
});

async function offline<Result>(work: () => Promise<Result>): Promise<Result> {
  goOffline();
  const result = await work();
  goOnline(server().url);
  return result;
}

async function openUnits(context: Parameters<typeof loadEditableUnits>[1] = null) {
  const stored = await loadEditableUnits(productId, context);
  const draft = draftFromStored(stored, await loadDeviceUnitCatalog());
  return { draft, save: saveUnitsSince(stored, productId, context) };
}

const withBox = (draft: UnitsDraft, qty: string): UnitsDraft => ({
  ...draft,
  packs: [newUnitCard({ id: boxId, name: 'Box', abbr: 'box' }, { qty, sellPrice: '500' })],
});

async function addBox(qty: string): Promise<void> {
  const { draft, save } = await openUnits();
  await save(withBox(draft, qty));
}

async function raisePrice(): Promise<void> {
  const { rows } = await getMerchantPriceUpdate(merchantId, [productId]);
  const changes = rows.map(({ product_id, uom_id }) => ({ product_id, uom_id, sell_price_cents: 6000 }));
  await savePriceUpdateRows(merchantId, changes);
}

const unitsOnServer = () =>
  unitsOf(server().store, productId).map((unit) => [unit.uom_id, unit.conversion_factor, unit.sell_price_cents]);
const readUnsent = () => readRows("SELECT entity_type, last_error FROM sync_queue WHERE sync_status <> 'synced'");

it('keeps one unit of two that tills added without a network: the later', { timeout: 60_000 }, async () => {
  await till?.(() => offline(() => addBox('12')));
  await other?.(() => offline(() => addBox('24')));
  for (const at of [till, other, till, other]) await at?.(() => expectNoDrift(storeId));
  expect(unitsOnServer()).toEqual([
    [pieceId, 1, 4500],
    [boxId, 24, 50_000],
  ]);
});

it.each([
  ['without a network', null],
  ['in a form that stayed open', null],
  ['in a form that stayed open, of the catalog', { kind: 'catalog', merchantId, catalogId: TINY.catalogId } as const],
])('leaves prices that the office changed while a pack was added %s', { timeout: 60_000 }, async (way, context) => {
  await till?.(async () => {
    const form = await openUnits(context);
    const save = () => form.save(withBox(form.draft, '12'));
    if (way === 'without a network') await offline(save);
    await raisePrice();
    const tier = { uom_id: pieceId, min_quantity: 10, unit_price_cents: 4000, channel: 'both' };
    await apiClient.put(`/products/${productId}/price-tiers`, { tiers: [tier] });
    await runSyncCycle('manual');
    // Also when the same form is saved once more.
    if (way !== 'without a network') await save();
    await form.save(withBox({ ...form.draft, base: { ...form.draft.base, minSell: '2' } }, '12'));
    await expectNoDrift(storeId);
    expect(unitsOnServer()).toEqual([
      [pieceId, 1, 6000],
      [boxId, 12, 50_000],
    ]);
    expect(catalogTiersOf(server().store, productId)).toMatchObject([tier]);

    // What the person types holds, also when it is what stood there as the form opened.
    for (const sellPrice of ['70', '45']) {
      await form.save({ ...withBox(form.draft, '12'), base: { ...form.draft.base, sellPrice } });
      await expectNoDrift(storeId);
      expect(unitsOnServer()[0]).toEqual([pieceId, 1, Number(sellPrice) * 100]);
    }
  });
});

it.each(['gets another barcode', 'is given up', 'is deleted'])(
  'a new product whose barcode another till gave away first %s',
  { timeout: 60_000 },
  async (end) => {
    const make = async () => {
      const { id } = await createProduct({ storeId, name: 'Tea', priceCents: 900, stockQuantity: 3, barcode: '777' });
      await updateProduct(id, touched({ name: 'Green tea', description: 'Fresh' }));
      const cartItems = [{ product_id: id, product_name: 'Tea', quantity: 2, unit_price_cents: 400 }];
      await sell(cocoaFor(800, 'cash', 800, { cartItems }));
      return id;
    };
    await other?.(() => offline(make));
    await other?.(() => expectNoDrift(storeId));
    await till?.(async () => {
      const id = await offline(make);
      await runSyncCycle('manual');
      const refused = await readRows(
        "SELECT id, last_error FROM sync_queue WHERE retry_policy_reason = 'needs_review'",
      );
      expect(refused).toMatchObject([{ last_error: expect.stringContaining('already on Green tea.') }]);

      if (end === 'is given up') await syncService.resolveReviewKeepServer(String(refused[0]?.id));
      else if (end === 'is deleted') await deleteProductPermanently({ productId: id, storeId, role: 'owner' });
      else await updateProduct(id, touched({ barcode: '778', name: 'Black tea', priceCents: 950 }));
      await vi.waitFor(async () => {
        await runSyncCycle('manual');
        expect(await readUnsent()).toEqual([]);
      });
      await expectNoDrift(storeId);
      const changed = { barcode: '778', name: 'Black tea', description: 'Fresh', price_cents: 950 };
      const kept = end === 'gets another barcode' && changed;
      expect(server().store.get('products', id)).toEqual(kept ? expect.objectContaining(kept) : undefined);
    });
  },
);

it('each outlet keeps a product on a shelf of its own', async () => {
  const { store } = server();
  const shelf = (id: string, store_id: string) => ({ id, store_id, name: id, sort_order: 0, is_active: true });
  const [theirs, ours] = [crypto.randomUUID(), crypto.randomUUID()];
  store.change({}, (write) => {
    write.put('product_categories', shelf(theirs, crypto.randomUUID()));
    write.put('product_categories', shelf(ours, storeId));
    write.put('products', { id: productId, shelf_label_id: theirs });
  });
  await runSyncCycle('manual');
  // A device of both outlets knows the other's shelf.
  await (await getLocalDb()).runAsync(
    'INSERT OR IGNORE INTO product_categories (id, store_id, name) VALUES (?, ?, ?)',
    [theirs, 'kiosk', 'Theirs'],
  );
  await updateProduct(productId, touched({ shelfLabelId: ours }));
  const shown = async () => (await readOutletProducts(storeId, [productId]))[0]?.shelf_label_name;
  expect(await shown()).toBe(ours);
  await runSyncCycle('manual');
  expect([store.get('products', productId), store.get('store_products', `${storeId}:${productId}`)]).toMatchObject([
    { shelf_label_id: theirs },
    { shelf_label_id: ours, is_active: true },
  ]);
  expect(await shown()).toBe(ours);
  const found = async (search: string) => (await listInventoryProducts({ storeId, search })).totalMatching;
  expect([await found(ours), await found('Theirs'), await found(theirs)]).toEqual([1, 0, 0]);
  await expectNoDrift(storeId);
});
