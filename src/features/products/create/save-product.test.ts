/*
 * Runs product saving against a real local database and a test server, then compares what both
 * hold. Most cases save through saveProduct or the unit services, push the outbox with sync and
 * read the server's store. Each starts signed in as the owner, and some cut the connection or
 * break a step on purpose to see that nothing is doubled or left half made. The last two need
 * neither database nor server: they check how the form's text is judged and parsed.
 */
import { beforeEach, expect, it } from 'vitest';
import { getLocalDb } from '@/db';
import { unitChoiceNamed } from '@/lib/catalog/unit-editing/unit-choices';
import { draftFromStored, newUnitCard } from '@/lib/catalog/unit-editing/units-draft';
import { buildVolumeTierDraft } from '@/lib/catalog/volume-tiers/tier-draft';
import { loadEditableUnits, saveUnitsDraft } from '@/services/catalog/units/edit-units';
import { resolveCatalogUnitId } from '@/services/catalog/units/global-units';
import { SECOND_OUTLET_ID, signInAt, withNewTill } from '@/services/session/outlet-entry/testing';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { catalogTiersOf, unitsOf } from '../../../../server/books/catalog/products';
import { balanceAt } from '../../../../server/books/stock/stock';
import { TINY } from '../../../../server/testing';
import { expectNoDrift } from '../../../../test/drift';
import { goOffline, goOnline } from '../../../../test/offline';
import { findConnectionProblem, saveOpeningStock } from './opening-stock';
import { EMPTY_PRODUCT_FORM, type ProductForm, productFieldsOf, validateAboutProductFields } from './product-form';
import { saveProduct } from './save-product';

const { storeId, merchantId, floorId, owner, cashier } = TINY;
/**
 * The usual case: an outlet's own product, in no catalog and sold where it is made.
 */
const HOME = { storeId, merchantId, catalogId: null, listAtStore: true };
const named = (name: string) => unitChoiceNamed([], name);
const FORM: ProductForm = { ...EMPTY_PRODUCT_FORM, name: 'Ginger beer', price: '5', cost: '3', unit: named('Flask') };
const till = withNewTill();
beforeEach(() => signInAt(storeId, owner));

const rows = async (sql: string) => (await getLocalDb()).getAllAsync(sql);
/**
 * A cycle can end with rows still unsent, so the queue is read afterwards. Selecting last_error
 * makes a failing test print why a row was stuck.
 */
async function sync(): Promise<void> {
  await runSyncCycle('manual');
  expect(await rows("SELECT entity_type, last_error FROM sync_queue WHERE sync_status <> 'synced'")).toEqual([]);
  await expectNoDrift(storeId);
}

/**
 * Adds a pack of 24 with a price from 2 packs on. The context decides the route: null is the
 * outlet's own product, whose change may wait in the outbox, while a catalog context goes to the
 * server directly. The same context must be used for loading and for saving.
 */
async function addKeg(productId: string, context: Parameters<typeof saveUnitsDraft>[2] = null) {
  const draft = draftFromStored(await loadEditableUnits(productId, context), []);
  const tiers = [buildVolumeTierDraft({ uomId: '', minQuantity: 2, unitPrice: 100 })];
  return saveUnitsDraft(productId, { ...draft, packs: [newUnitCard(named('Keg'), { qty: '24', tiers })] }, context);
}

it('priced again, offline and in another unit, it is still one product with its pack, tier and stock', async () => {
  goOffline();
  // Each save is given the result of the one before, as the wizard does. That is what makes the
  // second and third calls change the product instead of making another.
  const first = await saveProduct(FORM, HOME, null);
  expect(await addKeg(first.id)).toEqual({ status: 'queued_offline' });
  // For a moment one flask costs more than a keg of them.
  const dear = await saveProduct({ ...first.form, price: '600' }, HOME, first);
  // Price, tax and base unit change in one save, after the pack exists, so this also shows that
  // renaming the base unit keeps the pack.
  const second = await saveProduct({ ...dear.form, price: '6', taxExempt: true, unit: named('Jar') }, HOME, dear);
  const floor = { id: floorId, label: 'Floor', kind: 'floor' } as const;
  // Offline, stock can be put on the floor but not in a warehouse.
  expect(await findConnectionProblem(floor)).toBeNull();
  expect(await findConnectionProblem({ ...floor, kind: 'warehouse' })).toMatchObject({
    title: 'You need a connection',
  });
  await saveOpeningStock({ storeId, productId: second.id, place: floor, quantity: 77 });
  goOnline(till.server.url);
  await sync();

  const { store } = till.server;
  // Filtering by name would show a second product if a later save had made one. The code made up
  // at the first save must still be there after the others.
  expect(store.all('products').filter(({ name }) => name === FORM.name)).toMatchObject([
    { id: first.id, sku: first.form.sku, price_cents: 600, cost_cents: 300, tax_exempt: true },
  ]);
  const units = unitsOf(store, first.id);
  // The keg costs 12000 cents, which is 24 × 500 from the first price of 5. Raising the base price
  // to 600 and renaming the unit must leave it alone.
  expect(units).toMatchObject([
    {
      display_name: 'Jar',
      uom_id: store.get('products', first.id)?.base_uom_id,
      sell_price_cents: 600,
      is_fractional: false,
    },
    { display_name: 'Keg', conversion_factor: 24, sell_price_cents: 12000 },
  ]);
  // The tier was typed as 100 and is stored as 10000 cents. It must hang on the keg's unit, not on
  // the base unit.
  expect(catalogTiersOf(store, first.id)).toMatchObject([{ uom_id: units[1]?.uom_id, unit_price_cents: 10000 }]);
  expect(balanceAt(store, storeId, first.id, floorId)).toBe(77);
});

it('a catalog’s product gets its pack and tier on the server, past the outbox', async () => {
  const [cocoa] = TINY.products;
  // The product needs a base unit row with factor 1 before a pack can be added to it.
  const imported = { id: 'imported', product_id: cocoa.id, uom_id: TINY.pieceId, conversion_factor: 1 };
  till.server.store.change({}, (write) => write.put('product_uom_stacks', imported));
  expect(await addKeg(cocoa.id, { kind: 'catalog', merchantId, catalogId: null })).toEqual({ status: 'confirmed' });
  // Both the base unit and the new pack must be open to buying and selling in every channel.
  const onSale = { allow_selling: true, allow_buying: true, pos_enabled: true, marketplace_enabled: true };
  expect(unitsOf(till.server.store, cocoa.id)).toMatchObject([
    { ...onSale, conversion_factor: 1 },
    { ...onSale, conversion_factor: 24 },
  ]);
  expect(catalogTiersOf(till.server.store, cocoa.id)).toHaveLength(1);
  // An empty queue proves that the change went straight to the server.
  expect(await rows('SELECT 1 FROM sync_queue')).toEqual([]);
});

it('a unit made offline is made once, and not at all without its outbox row', async () => {
  goOffline();
  // Case and outer spaces don't make another unit, so "Keg" and " keg" must give the same id even
  // when no server can be asked.
  expect(await resolveCatalogUnitId(named('Keg'))).toBe(await resolveCatalogUnitId(named(' keg')));
  // The trigger makes each insert into the outbox fail, as a full disk would.
  await (await getLocalDb()).execAsync(
    "CREATE TRIGGER broken BEFORE INSERT ON sync_queue BEGIN SELECT RAISE(ABORT, 'disk full'); END",
  );
  await expect(resolveCatalogUnitId(named('Drum'))).rejects.toThrow('disk full');
  // Drum must be gone although its own insert was sound: a unit without an outbox row would never
  // reach the server. Keg was made before the trigger and stays.
  expect(await rows("SELECT name FROM global_units WHERE name IN ('Keg', 'Drum')")).toEqual([{ name: 'Keg' }]);
});

it('a unit whose answer was lost is made once', async () => {
  // The caller gets no answer to its request for the unit, so it can't tell whether the server
  // made it. After the sync there must be one Keg, under the id that the caller was given.
  till.server.faults.next('/units', { kind: 'answer-lost' });
  const id = await resolveCatalogUnitId(named('Keg'));
  await sync();
  expect(till.server.store.all('global_units').filter(({ name }) => name === 'Keg')).toMatchObject([{ id }]);
});

// The open outlet is always listed. The second one is listed only if the user is a manager there
// too, and a missing right there must not stop the product from being made.
it.each([
  ['manager', [storeId, SECOND_OUTLET_ID]],
  ['cashier', [storeId]],
])('a manager who is %s at the other outlet lists a product at %j', async (job, outlets) => {
  const { store } = till.server;
  store.change({}, (write) => write.put('store_members', { id: cashier.memberId, role: 'manager' }));
  till.addSecondOutlet(cashier.id, job);
  await signInAt(storeId, cashier);
  const { id } = await saveProduct({ ...FORM, alsoListAtStoreIds: [SECOND_OUTLET_ID] }, HOME, null);
  await sync();
  // Gives the outlet of each listing of this product, so a listing too many or too few changes the
  // array.
  expect(store.all('store_products').flatMap((row) => (row.product_id === id ? row.store_id : []))).toEqual(outlets);
});

// The first row has two faults and expects the name to be reported, which fixes the order of the
// checks. The last one passes with words after the number.
it.each<[Partial<ProductForm>, string | undefined]>([
  [{ name: ' ', lowStock: '-2' }, 'Name needed'],
  [{ lowStock: 'abc' }, 'Check low-stock number'],
  [{ expiresOn: '2027-02-30' }, 'Check the shelf-life date'],
  [{ lowStock: '7 units', expiresOn: '2027-02-28' }, undefined],
])('about %j: %s', (typed, title) => expect(validateAboutProductFields({ ...FORM, ...typed })?.title).toBe(title));

// parseInt alone would stop at the gap and give 1, so the grouping has to be taken out first.
it('takes a low-stock number as stock is shown beside francs', () =>
  expect(productFieldsOf({ ...FORM, lowStock: '1 250' }).lowStockThreshold).toBe(1250));
