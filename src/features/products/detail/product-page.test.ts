/*
 * Runs product page actions against a local till database and a server store held in memory, and
 * checks that both sides agree afterwards. A typical test saves through the page's own handlers,
 * reads the local result, syncs, then reads the server's rows or works out the price there. The
 * helpers load a new page on each call, so a test that needs an outdated copy must keep one from
 * before the change. Dialogs are answered by a listener that collects their titles and messages in
 * lists shared by the tests and emptied before each one.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { answerSheet, registerActionSheet } from '@/components/overlays/alerts';
import { getLocalDb } from '@/db';
import { secureStorage } from '@/lib/access/secure-storage';
import { outletProductPermissions } from '@/lib/catalog/product-permissions';
import { NO_DISCOUNT, openPriceForm, type PriceForm, typeInto } from '@/lib/catalog/workspace/price-form';
import { buildPriceSources } from '@/lib/catalog/workspace/price-sources';
import { resolvePosUnitPriceCents } from '@/lib/pricing/unit-price';
import { clearServerSession } from '@/services/access/auth/session-tokens';
import { getMerchantCatalog } from '@/services/catalog/business-api-service';
import { readLabelPrices } from '@/services/catalog/label-prices';
import { clearOutletBasePrice, setOutletBasePrice } from '@/services/catalog/outlet-price';
import { uploadImageForProduct } from '@/services/catalog/product-images/product-photos';
import { imageUploadQueue } from '@/services/catalog/product-images/upload-queue';
import { loadRegisterCatalog } from '@/services/catalog/product-service/reads';
import { deleteProductPermanently } from '@/services/catalog/product-service/retire';
import { toggleActiveStatus, updateProduct } from '@/services/catalog/product-service/update';
import { saveListings } from '@/services/catalog/save-at-outlets';
import { saveProductUomStack } from '@/services/catalog/units/unit-stacks';
import { createProductWorkspaceAdapter } from '@/services/catalog/workspace';
import { loadProductPage } from '@/services/catalog/workspace/product-page';
import { changeUnitSwitch, loadUnitRules, type SwitchChange } from '@/services/catalog/workspace/unit-switches';
import { signInAt, withNewTill } from '@/services/session/outlet-entry/testing';
import {
  queryStoreProductsPage,
  queryStoreProductsStats,
  type StoreProductsRequest,
} from '@/services/stock/store-products';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { imagesOf } from '../../../../server/books/catalog/images';
import { productsAtOutlet } from '../../../../server/books/catalog/products';
import { publicPriceAt } from '../../../../server/books/catalog/till-prices';
import { TINY } from '../../../../server/testing';
import { expectNoDrift } from '../../../../test/drift';
import { touched } from '../../../../test/touched';
import { headlineOf } from './page-figures';
import { handleUpdatePrice, handleUseCatalogPrice } from './price/save-price';
import { detailsChanges, openDetailsForm } from './sheets/details-form';

const { storeId, merchantId, catalogId, pieceId, owner } = TINY;
const [cocoa, sugar, soap] = TINY.products;
const productId = cocoa.id;
/**
 * The same product is opened in two ways: a price saved with this context belongs to the one
 * outlet, while one saved with the catalog context goes to the shared product row.
 */
const atOutlet = { kind: 'store', storeId, merchantId } as const;
const inCatalog = { kind: 'catalog', merchantId, catalogId } as const;
const till = withNewTill();

/**
 * Titles and messages are pushed together, so equal positions belong to the same dialog. A message
 * can be undefined, but its place is still taken.
 */
let told: string[];
let messages: (string | undefined)[];
let stopListening: () => void;
beforeEach(async () => {
  const unit = { id: crypto.randomUUID(), product_id: productId, uom_id: pieceId, conversion_factor: 1 };
  // The unit row goes to the server before the sign-in because tests such as those on switches
  // look for the piece in the local model without syncing first. Only cocoa gets a row here.
  till.server.store.change({}, (write) =>
    write.put('product_uom_stacks', { ...unit, allow_selling: true, pos_enabled: true, sell_price_cents: cocoa.price }),
  );
  await signInAt(storeId, owner);
  told = [];
  messages = [];
  // Each dialog is answered with its first button that isn't styled as cancel, so confirmations
  // are accepted and plain notices dismissed. A test that expects a refusal has to get it from the
  // code, not from the person saying no.
  stopListening = registerActionSheet((request) => {
    if (!request) return;
    told.push(request.title);
    messages.push(request.message);
    // The answer waits for a microtask, so the code that raised the dialog finishes its current
    // synchronous step before the answer arrives.
    queueMicrotask(() =>
      answerSheet(
        request,
        request.buttons.find(({ style }) => style !== 'cancel'),
      ),
    );
  });
});
afterEach(() => stopListening());

const run = async (sql: string) => (await getLocalDb()).execAsync(sql);
/**
 * Entries that failed to send count as well as those still waiting, because everything but
 * 'synced' is returned.
 */
const unsent = async () =>
  (await getLocalDb()).getAllAsync(`SELECT entity_type FROM sync_queue WHERE sync_status <> 'synced'`);
/**
 * ABORT undoes only the failing statement and leaves an open transaction as it is. Earlier writes
 * therefore vanish only if the code under test rolls them back, which is what the tests with this
 * trigger find out. The name is fixed, so it must be dropped before writes to the table can
 * succeed again or a second one is made.
 */
const failWritesTo = (table: string) =>
  run(`CREATE TRIGGER broken BEFORE INSERT ON ${table} BEGIN SELECT RAISE(ABORT, 'disk full'); END`);
/**
 * A missing row becomes an empty object, so a comparison fails on the field it asks for instead of
 * on reading a property of undefined.
 */
const onServer = () => till.server.store.get('products', productId) ?? {};
const names = async (request: Partial<StoreProductsRequest>) =>
  (await queryStoreProductsPage({ storeId, ...request })).items.map(({ name }) => name);

/**
 * Use this only where every queued change should be accepted: one refused entry stays unsent and
 * fails the check. A test that expects a refusal calls the sync cycle directly.
 */
async function sync(): Promise<void> {
  await runSyncCycle('manual');
  expect(await unsent()).toEqual([]);
  await expectNoDrift(storeId);
}

/**
 * Reads the page again on every call, so the result includes all local writes so far, sent or not.
 * A missing product throws here, which spares the callers a null check.
 */
async function pageOf(context: typeof atOutlet | typeof inCatalog = atOutlet) {
  const page = await loadProductPage(context, productId);
  if (!page) throw new Error('not found');
  return page;
}

/**
 * Fills the fields that weren't typed with blanks and saves against a page loaded just now. A
 * blank price leaves the price alone: typing only a discount of 10% gives 90% of the existing
 * price. The last parameter answers every permission question alike, so a test that needs a mix of
 * rights builds its own permissions.
 */
async function save(typed: Partial<PriceForm>, context: typeof atOutlet | typeof inCatalog = atOutlet, may = true) {
  const permissions = outletProductPermissions({ can: () => may, gateRole: null }, false);
  const form = { price: '', cost: '', ...NO_DISCOUNT, ...typed };
  return handleUpdatePrice({ ...(await pageOf(context)), context, permissions }, form, 'Africa/Accra');
}

/**
 * Five separate readers must agree on the price before discount: the till's register, the products
 * tab, the page, its price overview and the shelf label. They are compared as one object, so a
 * failure names the reader that differs. All can be asked before a sync, which shows that a price
 * holds locally first.
 */
async function expectPriceEverywhere(cents: number): Promise<void> {
  const { product, model } = await pageOf();
  expect({
    till: (await loadRegisterCatalog(storeId)).find(({ id }) => id === productId)?.default_sell_option
      ?.sell_price_cents,
    tab: (await queryStoreProductsPage({ storeId, search: cocoa.sku })).items[0]?.baseSellPriceCents,
    page: product.price_cents,
    overview: buildPriceSources(model)[0]?.priceCents,
    label: (await readLabelPrices(storeId, [productId])).get(productId)?.priceCents,
  }).toEqual({ till: cents, tab: cents, page: cents, overview: cents, label: cents });
}

/**
 * Here the discount counts, unlike in the check above. The till's figure is what the default unit
 * costs after it, and the page's is the stored discount price, which is null without a discount.
 * Both are equal only while a discount applies.
 */
async function charged() {
  const product = (await loadRegisterCatalog(storeId)).find(({ id }) => id === productId);
  if (!product) throw new Error('not sold');
  const { unitPriceCents } = resolvePosUnitPriceCents({ product, sellOption: product.default_sell_option });
  return { till: unitPriceCents, page: (await pageOf()).product.discount_price_cents };
}

/**
 * Loads the model and the rules just before the change, so the switch is never refused as
 * outdated. A refusal comes back as an error text in the result instead of being thrown.
 */
async function flip(change: Omit<SwitchChange, 'uomId'>) {
  const { model } = await pageOf();
  return changeUnitSwitch(
    atOutlet,
    { model, rules: await loadUnitRules(atOutlet, model) },
    { uomId: pieceId, ...change },
  );
}

describe('a price', () => {
  // Price and cost go different ways: the server's product keeps the catalog price while the cost
  // of 40.00 lands on it as 4000. The 5000 shows up only once the outlet's own price is laid over
  // that row. Clearing answers true when there was an own price to remove and false the second
  // time.
  it('changed at an outlet holds there and nowhere else, until the outlet follows the catalog again', async () => {
    expect(await save({ price: '50', cost: '40' })).toBe(true);
    expect(told).toEqual(['Change price at this outlet?', 'Price Updated']);
    await expectPriceEverywhere(5000);
    await sync();
    await expectPriceEverywhere(5000);
    expect(onServer()).toMatchObject({ price_cents: cocoa.price, cost_cents: 4000 });
    expect(productsAtOutlet(till.server.store, storeId, [onServer()])[0]?.price_cents).toBe(5000);

    expect(await clearOutletBasePrice({ storeId, productId })).toBe(true);
    await sync();
    await expectPriceEverywhere(cocoa.price);
    expect(await clearOutletBasePrice({ storeId, productId })).toBe(false);
  });

  // The sum that counts is the price after discount. At 50.00 with 50% off, 25.00 is under the
  // cost of 30.00 and is warned about; with 20% off, 40.00 is not. The last row loses money too,
  // but its message must not give the cost away to someone who may not see it.
  it.each<[typed: Partial<PriceForm>, canViewCosts: boolean, message: RegExp]>([
    [{ price: '20', cost: '30' }, true, /at ₵20\.00 is below the cost of ₵30\.00\.$/],
    [{ price: '50', cost: '30', discountPercentage: '50' }, true, /at ₵25\.00 is below the cost of ₵30\.00\.$/],
    [{ price: '50', cost: '30', discountPercentage: '20' }, true, /successfully\.$/],
    [{ price: '20', cost: '30' }, false, /successfully\.$/],
  ])('saved as %j is said to lose money, where costs may be seen: %s', async (typed, canViewCosts, message) => {
    const page = { ...(await pageOf()), context: atOutlet };
    // Every right is granted first and the view of costs is then overridden, so that it alone
    // decides between the first row and the last.
    const permissions = { ...outletProductPermissions({ can: () => true, gateRole: null }, false), canViewCosts };
    const form = { price: '', cost: '', ...NO_DISCOUNT, ...typed };
    await handleUpdatePrice({ ...page, permissions }, form, 'Africa/Accra');
    expect(messages.at(-1)).toMatch(message);
  });

  it('changed in the catalog reaches the till, and an older copy can’t overwrite it', async () => {
    // The version is taken before the save, so it belongs to the state that the save replaces.
    // Passing it again later stands for a page that was left open, and the price of 1 must be
    // turned down.
    const { version } = (await pageOf(inCatalog)).product;
    expect(await save({ price: '47' }, inCatalog)).toBe(true);
    await sync();
    await expectPriceEverywhere(4700);
    await expect(
      createProductWorkspaceAdapter(inCatalog).saveProductFields(productId, touched({ priceCents: 1 }), version),
    ).rejects.toThrow('changed elsewhere');
  });

  // Sugar gets no unit row in the setup, so its outlet price has to reach the list without one to
  // hang on.
  it('shows on the tab also for a product without unit rows', async () => {
    await setOutletBasePrice({ storeId, productId: sugar.id, priceCents: 1900 });
    expect((await queryStoreProductsPage({ storeId, search: sugar.sku })).items[0]?.baseSellPriceCents).toBe(1900);
  });

  // Two barriers are tried apart. The first save is stopped by the form's permissions and must
  // leave the queue empty; the second goes round the form as a signed-in cashier and has to meet a
  // 403.
  it('is not the cashier’s to change, here or on the server', async () => {
    expect(await save({ price: '1' }, atOutlet, false)).toBe(false);
    expect([told, await unsent()]).toEqual([['Read-only access'], []]);
    await signInAt(storeId, TINY.cashier);
    await expect(
      createProductWorkspaceAdapter(inCatalog).saveProductFields(productId, touched({ priceCents: 1 })),
    ).rejects.toMatchObject({ statusCode: 403 });
  });

  it('leaves the price and discount that a colleague set while the cost was being typed', async () => {
    // Loaded before the colleague's change and used again below, so the save works from an
    // outdated page. The save helper would load a new one and hide the case.
    const { product, outlet } = await pageOf();
    // An outlet that follows no catalog has no prices beside the product's.
    const db = await getLocalDb();
    await db.execAsync("DELETE FROM store_products; DELETE FROM app_state WHERE key LIKE 'catalog_mode:%'");
    await updateProduct(productId, touched({ priceCents: 6000, discount: { discountPriceCents: 4000 } }));
    const permissions = outletProductPermissions({ can: () => true, gateRole: null }, false);
    const typed = { price: '', cost: '30', ...NO_DISCOUNT };
    await handleUpdatePrice({ product, outlet, context: atOutlet, permissions }, typed, 'Africa/Accra');
    // The row is read directly, since all three values must sit on the product itself: 6000 and
    // 4000 from the colleague, 3000 from the typed cost.
    const saved = await db.getFirstAsync('SELECT * FROM products WHERE id = ?', [productId]);
    expect(saved).toMatchObject({ price_cents: 6000, cost_cents: 3000, discount_price_cents: 4000 });
  });

  // The percentage is shared while each outlet applies it to its own price. With 10% off, an own
  // price of 30.00 gives 27.00 here, and an outlet without one keeps 90% of the catalog price.
  // Raising it to 20% moves both: 24.00 here and 80% of the catalog price elsewhere.
  it('of one outlet leaves a discount in percent to the others, and takes it off itself', async () => {
    await save({ discountPercentage: '10' });
    // The form is opened after the discount was saved, so it carries the percentage along when
    // only the price is typed over.
    const opened = openPriceForm((await pageOf()).product, 'Africa/Accra');
    await save(typeInto(opened, 'price', '30'));
    await sync();
    const shared = Math.round(cocoa.price * 0.9);
    expect(await charged()).toEqual({ till: 2700, page: 2700 });
    expect(onServer().discount_price_cents).toBe(shared);
    const { store } = till.server;
    const outlet = store.all('stores').find(({ id }) => id === storeId);
    if (!outlet) throw new Error('no outlet');
    // Changing only the id yields an outlet that has no price of its own, so the same call shows
    // what the others charge.
    const priceAt = (id: string) => publicPriceAt(store, { ...outlet, id }, onServer(), pieceId);
    expect([priceAt(storeId), priceAt('another')]).toEqual([2700, shared]);

    await save(typeInto(openPriceForm((await pageOf()).product, 'Africa/Accra'), 'discountPercentage', '20'));
    await sync();
    expect([await charged(), onServer().discount_price_cents]).toEqual([
      { till: 2400, page: 2400 },
      Math.round(cocoa.price * 0.8),
    ]);

    // 24.80 can't be paid in francs.
    await (await getLocalDb()).execAsync("UPDATE stores SET currency_code = 'XOF'");
    await save(typeInto(openPriceForm((await pageOf()).product, 'Africa/Accra'), 'price', '31'));
    await sync();
    expect(await charged()).toEqual({ till: 2500, page: 2500 });
    // Only the local outlet was switched to francs, so the server's sum is handed the currency by
    // hand. Amounts stay in hundredths: 2500 means 25 francs.
    expect(publicPriceAt(store, { ...outlet, currency_code: 'XOF' }, onServer(), pieceId)).toBe(2500);
  });

  // The percentage must be applied again to the new price, not kept as an old amount: 12.00 less
  // 10% is 1080 and 9.50 gives 855. For 255 francs the result of 229.50 is rounded to a whole 230,
  // stored as 23000.
  it.each([
    ['dearer', 'GHS', '12', 1080],
    ['cheaper', 'GHS', '9.50', 855],
    ['whole francs', 'XOF', '255', 23000],
  ])('of the catalog takes a discount in percent along: %s', async (_, currency, price, cents) => {
    const { store } = till.server;
    store.change({}, (write) => write.put('stores', { id: storeId, currency_code: currency }));
    await save({ discountPercentage: '10' });
    await sync();
    expect(await save({ price }, inCatalog)).toBe(true);
    await sync();
    expect(await charged()).toEqual({ till: cents, page: cents });
    // Outlet and catalog page must show the same figure, since this outlet has no price of its own
    // to set them apart.
    for (const context of [atOutlet, inCatalog])
      expect(buildPriceSources((await pageOf(context)).model)[0]?.priceCents).toBe(cents);
    const outlet = store.all('stores').find(({ id }) => id === storeId);
    expect(outlet && publicPriceAt(store, outlet, onServer(), pieceId)).toBe(cents);
  });

  // A discount typed as an amount was meant for the old unit's price, so 9.00 must not be charged
  // for a carton at 240.00. Replacing the base unit therefore clears it, here and after the sync
  // on the server.
  it('of a piece that was typed as a discount isn’t asked for the carton that takes its place', async () => {
    await save({ discountPrice: '9' });
    await sync();
    const carton = String(till.server.store.all('global_units').find(({ id }) => id !== pieceId)?.id);
    const unit = { conversion_factor: 1, allow_selling: true, pos_enabled: true };
    await saveProductUomStack(productId, [{ ...unit, uom_id: carton, sell_price_cents: 24_000 }], carton);
    expect(await charged()).toEqual({ till: 24_000, page: null });
    await sync();
    expect(onServer()).toMatchObject({ base_uom_id: carton, discount_price_cents: null });
  });

  // The outlet's price and its queue entry stand or fall together. If the price stayed without the
  // entry, this till would charge something the server never hears of.
  it('that can’t be queued is not saved, and the person hears so', async () => {
    await failWritesTo('sync_queue');
    expect(await save({ price: '50' })).toBe(false);
    expect(told.at(-1)).toBe('Outlet price not saved');
    await expectPriceEverywhere(cocoa.price);
  });

  // Off and on again ends where the catalog stands, and the sync sends that before the price is
  // set. The price must then still find its way up as a change of its own.
  it('can be set after the outlet’s switches went back to the catalog’s', async () => {
    await flip({ key: 'pos', next: false });
    await flip({ key: 'pos', next: true });
    await sync();
    await setOutletBasePrice({ storeId, productId, priceCents: 4900 });
    await sync();
    await expectPriceEverywhere(4900);
  });
});

describe('with a cap of 20% on discounts', () => {
  // Runs after the setup at the top, so the till is already signed in when the cap reaches it
  // through the sync.
  beforeEach(async () => {
    till.server.store.change({}, (write) =>
      write.put('store_settings', { store_id: storeId, max_product_discount_percent: 20 }),
    );
    await sync();
  });

  // At 10.00 a cap of 20% allows 8.00 and nothing lower, so 7.90, which is 21% off, is turned
  // down. In the last row two edits wait in the queue together: 4.00 is fine against its own 5.00,
  // but would be 60% off if it were measured against the later 10.00.
  it.each([
    ['a new price', () => Promise.resolve()],
    ['a new price, after an unsent edit', () => updateProduct(productId, touched({ name: 'Cocoa' }))],
    ['the price of its own time', () => save({ price: '5', discountPrice: '4' })],
  ])('a discount is measured against %s, here and on the server', async (_, earlier) => {
    await earlier();
    expect(await save({ price: '10', discountPrice: '7.90' })).toBe(false);
    expect(await save({ price: '10', discountPrice: '8' })).toBe(true);
    await sync();
    expect(onServer().discount_price_cents).toBe(800);
  });

  // Both values travel in one change, and 800 is exactly 20% off the new 1000. Measuring against
  // the price already stored would judge the discount by the wrong figure.
  it('a discount is measured against a new price of the product that was saved with it', async () => {
    await updateProduct(productId, touched({ priceCents: 1000, discount: { discountPriceCents: 800 } }));
    await sync();
    expect(onServer().discount_price_cents).toBe(800);
  });

  it('the server refuses a larger one that got past the form', async () => {
    // The two fields contradict each other: 5% would be within the cap, but a price of one cent is
    // far beyond it. The server has to go by the price.
    await updateProduct(productId, touched({ discount: { discountPriceCents: 1, discountPercentage: 5 } }));
    // The cycle is run directly because the refused change stays in the queue, where the sync
    // helper would fail on it.
    await runSyncCycle('manual');
    expect(onServer().discount_price_cents).toBeFalsy();
    expect(await unsent()).toEqual([{ entity_type: 'products' }]);
  });
});

// When the piece can't be sold in store, the crate of 24 takes over as the unit whose price is
// named. Till, heading, label and merchant listing must then all say 240.00 for a crate. Once the
// outlet has its own 250.00, they all say that, before and after the sync.
it.each([
  ['isn’t sold', { allow_selling: false }],
  ['isn’t sold in store', { pos_enabled: false }],
])('says one price and one unit of goods whose piece %s, and an outlet’s own is charged', async (_, piece) => {
  const { store } = till.server;
  const carton = String(store.all('global_units').find(({ id }) => id !== pieceId)?.id);
  const [base] = store.ofProduct('product_uom_stacks', productId);
  store.change({}, (write) => {
    // Spreading the existing row keeps its id, so the piece is changed in place and doesn't become
    // a second row.
    write.put('product_uom_stacks', { ...base, ...piece });
    write.put('product_uom_stacks', {
      ...{ id: crypto.randomUUID(), product_id: productId, uom_id: carton, display_name: 'Crate' },
      ...{ conversion_factor: 24, allow_selling: true, pos_enabled: true, sell_price_cents: 24_000 },
    });
  });
  await sync();
  // Asks again on every call, so the same question can be put after each step and its answers
  // compared as a whole.
  const said = async () => {
    const page = await pageOf();
    const { products } = await getMerchantCatalog(merchantId, { search: cocoa.sku });
    const [listing] = products[0]?.listings.filter(({ store_id }) => store_id === storeId) ?? [];
    return {
      till: (await charged()).till,
      heading: headlineOf(page),
      label: (await readLabelPrices(storeId, [productId])).get(productId),
      listing: [listing?.effective_price_cents, listing?.catalog_price?.label, products[0]?.default_sell_unit?.label],
      hasOwnPrice: Boolean(page.outlet?.ownPrice),
    };
  };
  // Hides the outer list of dialog titles within this test, so only the messages can be checked
  // here. An own price is expected whenever the amount differs from the catalog's 24,000.
  const told = (cents: number) => ({
    till: cents,
    heading: expect.objectContaining({ priceCents: cents, unitLabel: 'Crate' }),
    label: { priceCents: cents, unitName: 'Crate' },
    listing: [cents, 'Crate', 'Crate'],
    hasOwnPrice: cents !== 24_000,
  });
  expect(await said()).toEqual(told(24_000));
  await saveListings(merchantId, productId, [{ store_id: storeId, price_cents: 25_000 }]);
  expect(await said()).toEqual(told(25_000));
  await sync();
  expect(await said()).toEqual(told(25_000));
  const permissions = outletProductPermissions({ can: () => true, gateRole: null }, false);
  // The confirmation must name both prices before the own one is dropped. The listener accepts it,
  // which is why 240.00 is back after the sync.
  await handleUseCatalogPrice({ ...(await pageOf()), context: atOutlet, permissions });
  expect(messages.at(-1)).toMatch(/250\.00 here, .*240\.00 in the catalog/);
  await sync();
  expect(await said()).toEqual(told(24_000));
});

it('leaves an outlet’s switches to the business’s owners and admins', async () => {
  const { store } = till.server;
  const own = store.all('store_members').find(({ user_id }) => user_id === TINY.cashier.id);
  // The role is changed before the sign-in, so the session starts as a manager's. Clearing the
  // member's own permissions leaves the role to decide: selling is refused, fractions are allowed.
  store.change({}, (write) => write.put('store_members', { ...own, role: 'manager', permissions: null }));
  await signInAt(storeId, TINY.cashier);
  expect((await flip({ key: 'sell', next: false })).error).toMatch('owners and admins');
  expect(await flip({ key: 'fractions', next: true })).toEqual({ success: 'Unit updated' });
});

// Price and switch end up on the same unit of the outlet's listing, so writing a price must not
// turn selling on again.
it('keeps a unit that the outlet switched off so, over a new price', async () => {
  expect(await flip({ key: 'sell', next: false })).toEqual({});
  await setOutletBasePrice({ storeId, productId, priceCents: 4900 });
  await sync();
  expect((await pageOf()).model.listings[0]?.units[0]).toMatchObject({ is_active: false, sell_price_cents: 4900 });
});

it('refuses a unit rule that somebody else changed first', async () => {
  const { model } = await pageOf();
  // Model and rules are kept from before the other change. The flip below loads its own copy and
  // succeeds, which makes this one outdated.
  const stale = { model, rules: await loadUnitRules(atOutlet, model) };
  expect(await flip({ key: 'fractions', next: true })).toEqual({ success: 'Unit updated' });
  expect((await pageOf()).model.units[0]?.is_fractional).toBe(true);
  expect((await changeUnitSwitch(atOutlet, stale, { uomId: pieceId, key: 'fractions', next: false })).error).toMatch(
    'changed elsewhere',
  );
});

it('lists, pages, filters and counts the outlet’s products', async () => {
  // The date has long passed, and such goods still count as expiring in the filter and the
  // statistics below.
  await updateProduct(sugar.id, touched({ expiresOn: '2020-01-31', expiryKind: 'use_by' }));
  const first = await queryStoreProductsPage({ storeId, limit: 2 });
  expect(first).toMatchObject({
    totalMatching: 3,
    hasMore: true,
    items: [{ name: soap.name }, { displayedQtyBase: cocoa.stock }],
  });
  // The cursor continues after soap and cocoa, so the last page holds only sugar and gives no
  // further cursor.
  expect(await queryStoreProductsPage({ storeId, limit: 1, cursor: first.nextCursor })).toMatchObject({
    nextCursor: null,
    items: [{ name: sugar.name }],
  });
  // Without a full count the total says only that there is more: one row on the page and one
  // beyond it make 2, although three products match.
  expect(await queryStoreProductsPage({ storeId, limit: 1, countsAll: false })).toMatchObject({
    totalMatching: 2,
    hasMore: true,
  });
  expect([await names({ stockFilter: 'low_stock' }), await names({ stockFilter: 'expiring' })]).toEqual([
    [soap.name],
    [sugar.name],
  ]);
  expect(await queryStoreProductsStats(storeId)).toEqual({ totalProducts: 3, inStock: 2, expiring: 1 });

  // A product switched off leaves the default list but can still be found with the inactive
  // filter, and its page still opens.
  await toggleActiveStatus(productId, false);
  await sync();
  expect([await names({ search: 'cocoa' }), await names({ activityFilter: 'inactive' })]).toEqual([[], [cocoa.name]]);
  expect((await pageOf()).product.is_active).toBe(0);
  expect(till.server.store.get('products', sugar.id)?.expires_on).toBe('2020-01-31');
});

it('switches the product at the page’s own outlet, whichever was opened since', async () => {
  // The stored current outlet now differs from the page's, so the change lands correctly only if
  // the outlet passed as the third argument is used.
  await secureStorage.setCurrentStoreId('opened-in-another-tab');
  await toggleActiveStatus(productId, false, storeId);
  expect((await pageOf()).product.is_active).toBe(0);
});

it('keeps what a colleague changed while the details were being edited', async () => {
  const { product, model } = await pageOf();
  // The form as opened serves as the baseline. Only fields that differ from it are saved, here the
  // name, so the barcode and threshold changed in between aren't written back to their old values.
  const opened = openDetailsForm(product, model.units);
  await updateProduct(productId, touched({ barcode: '99', lowStockThreshold: 3 }));
  await updateProduct(productId, detailsChanges({ ...opened, name: 'Cocoa' }, opened));
  expect((await pageOf()).product).toMatchObject({ name: 'Cocoa', barcode: '99', low_stock_threshold: 3 });
});

// The failing queue write comes after the rights check and must leave the product listed, so the
// removal can't be half done. After the trigger is dropped, the same call succeeds, and the server
// keeps the row with a deletion mark.
it('deletes a product with the right only, whole or not at all', async () => {
  const remove = (role: string) => deleteProductPermanently({ productId, storeId, role });
  await expect(remove('cashier')).rejects.toThrow('permission');
  await failWritesTo('sync_queue');
  await expect(remove('owner')).rejects.toThrow('disk full');
  expect(await names({})).toContain(cocoa.name);

  await run('DROP TRIGGER broken');
  await remove('owner');
  await sync();
  expect(await names({ activityFilter: 'all' })).not.toContain(cocoa.name);
  expect(onServer().deleted_at).toBeTruthy();
});

describe('a photo', () => {
  // Uploads may still be waiting or running when a test ends, and the queue is one shared object,
  // so it is shut down before the next test starts.
  afterEach(() => imageUploadQueue.destroy());

  async function takePhoto() {
    const uri = URL.createObjectURL(new Blob([new Uint8Array([0xff, 0xd8, 0xff, 1, 2, 3])]));
    return uploadImageForProduct((await pageOf()).product, storeId, { uri, source: 'camera' });
  }

  // Waits until the queue holds nothing more for this product, since an upload can outlast the
  // call that started it. Exactly one image on each side rules out a lost photo as well as one
  // stored twice.
  async function expectItEverywhere() {
    await vi.waitUntil(() => imageUploadQueue.getUploadsForProduct(productId).length === 0);
    const { product, images } = await pageOf();
    expect([images.length, imagesOf(till.server.store, productId).length]).toEqual([1, 1]);
    expect(product.image_url).toBe(onServer().image_url);
  }

  // The device can't tell a lost answer from a failed upload, so it queues the photo and sends it
  // again. The second attempt must not add a second image.
  it('is there once when the answer to its upload is lost', async () => {
    till.server.faults.next(`/products/${productId}/images`, { kind: 'answer-lost' });
    expect(await takePhoto()).toMatchObject({ queued: true });
    await expectItEverywhere();
  });

  it('is on this device before it is on its way', async () => {
    till.server.faults.next('/uploads', { kind: 'slow', ms: 500 });
    // Left unawaited on purpose, so the page can be read while the upload is held up. The photo
    // must show locally while the server still has none.
    const taken = takePhoto();
    await vi.waitFor(async () => expect((await pageOf()).images).toHaveLength(1));
    expect(imagesOf(till.server.store, productId)).toEqual([]);
    expect(await taken).toEqual({ queued: false });
    await expectItEverywhere();
  });

  it('that waits for the passcode goes up once it was entered', async () => {
    // Without a server session the photo can only be queued. Signing in again and resuming the
    // queue has to send it without taking it anew.
    await clearServerSession();
    expect(await takePhoto()).toMatchObject({ queued: true });
    await signInAt(storeId, owner);
    await imageUploadQueue.resume();
    await expectItEverywhere();
  });
});
