/*
 * Exercises the product, unit, volume price, warehouse and shelf services against a real local
 * database and a test server. A typical test calls a service, which writes here and queues its
 * change, then runs a sync cycle and compares the local rows with the server's store. All tests
 * share the ids in TINY, one till helper and a sign-in that runs before each of them. Trouble is
 * staged by going offline, by server faults and refusals, or by a trigger that breaks writes to
 * one local table.
 */
import { beforeEach, describe, expect, it } from 'vitest';
import { getLocalDb } from '@/db';
import { writeStockAuthority } from '@/db/stock';
import type { CreateProductInput } from '@/lib/catalog/new-product';
import type { TierRecord } from '@/lib/catalog/tier-save';
import { resultWithoutWork } from '@/lib/sync/cycle/cycle-results';
import { apiClient } from '@/services/api';
import { enqueue } from '@/services/local-write';
import { SECOND_OUTLET_ID, signInAt, withNewTill } from '@/services/session/outlet-entry/testing';
import { createProduct } from '@/services/stock/new-product';
import { applyReturnedLedgerAdjustments } from '@/services/stock/server-adjustments';
import { warehouseService } from '@/services/stock/warehouse-service';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { catalogTiersOf, unitsOf } from '../../../server/books/catalog/products';
import { balanceAt } from '../../../server/books/stock/stock';
import { TINY } from '../../../server/testing';
import { goOffline, goOnline } from '../../../test/offline';
import { touched } from '../../../test/touched';
import { productService } from './product-service';
import { categoryService } from './shelf-labels';

const { storeId, merchantId, floorId, pieceId, boxId, owner } = TINY;
const [cocoa, sugar] = TINY.products;
const till = withNewTill();
beforeEach(() => signInAt(storeId, owner));

const rows = async (sql: string) => (await getLocalDb()).getAllAsync<Record<string, unknown>>(sql);
const run = async (sql: string) => (await getLocalDb()).execAsync(sql);
/**
 * Whatever is not 'synced' counts, so a change that failed or is on its way shows up as well. The
 * order is that of queueing.
 */
const unsent = async () =>
  (await rows(`SELECT entity_type FROM sync_queue WHERE sync_status <> 'synced' ORDER BY rowid`)).map(
    (row) => row.entity_type,
  );
/**
 * Gives undefined for a product that the register doesn't offer, which is how the tests check that
 * something is off sale.
 */
const onSale = async (id: string) =>
  (await productService.loadRegisterCatalog(storeId)).find((product) => product.id === id);
const create = (more: Partial<CreateProductInput> = {}) =>
  createProduct({ storeId, name: 'Rice 5kg', priceCents: 9000, ...more });
/**
 * Only inserts into the table fail; updates and deletes still work. The trigger has a fixed name,
 * so a second one needs the first to be dropped.
 */
const failWritesTo = (table: string) =>
  run(`CREATE TRIGGER broken BEFORE INSERT ON ${table} BEGIN SELECT RAISE(ABORT, 'disk full'); END`);

/**
 * Also asserts that the queue is empty afterwards, so a test that calls this fails when a change
 * is refused or stuck. Where a cycle may leave work behind, the tests call runSyncCycle directly.
 */
async function sync(): Promise<void> {
  await runSyncCycle('manual');
  expect(await unsent()).toEqual([]);
}

describe('a new product', () => {
  it.each(['legacy', 'balances_v1'] as const)(
    'has its opening stock once under %s, here and on the server',
    async (authority) => {
      // The server and the device must agree on the authority before the product is made, or the
      // two sides would count its stock by different rules.
      till.server.store.change({}, (write) =>
        write.put('store_settings', { store_id: storeId, stock_authority: authority }),
      );
      await writeStockAuthority(await getLocalDb(), storeId, authority);
      const { id } = await create({ stockQuantity: 12, taxExempt: true });
      // The same id again stands for a repeated save. Were the opening stock booked twice, the
      // checks below would find 24 and not 12.
      await create({ id, stockQuantity: 12, taxExempt: true });
      const expected = {
        stock_quantity: 12,
        tax_exempt: 1,
        sell_options: [{ uom_id: pieceId, sell_price_cents: 9000, is_fractional: false }],
      };
      expect(await onSale(id)).toMatchObject(expected);
      await sync();
      expect(await onSale(id)).toMatchObject(expected);
      expect(await rows(`SELECT quantity FROM inventory WHERE product_id = '${id}'`)).toEqual([{ quantity: 12 }]);
      // The cycle must not book the quantity again on either side: one inventory row of 12 here,
      // and 12 on the server's floor.
      expect(balanceAt(till.server.store, storeId, id, floorId)).toBe(12);
    },
  );

  it('leaves nothing behind when its last step fails', async () => {
    // The opening stock is what brings the save to this table, hence the quantity of 1. By then
    // other rows have been written, and the empty results below show that they were undone along
    // with the queued changes.
    await failWritesTo('inventory_adjustments');
    await expect(create({ stockQuantity: 1 })).rejects.toThrow('disk full');
    expect([await productService.findSimilarStoreProducts({ query: 'rice', storeId }), await unsent()]).toEqual([
      [],
      [],
    ]);
  });

  it('is refused a code that is taken, also by a save at the same moment', async () => {
    // The spaces around the code don't get it past the check, and the error names the product that
    // holds it.
    await expect(create({ sku: ' cocoa-400 ' })).rejects.toMatchObject({
      code: 'SKU_EXISTS',
      existing_name: cocoa.name,
    });
    // Both saves start before either is awaited, so a check made only ahead of the write could let
    // both through. Either may win, which is why the outcomes are sorted.
    const both = await Promise.allSettled([create({ barcode: '77' }), create({ barcode: '77' })]);
    expect(both.map(({ status }) => status).sort()).toEqual(['fulfilled', 'rejected']);
  });

  it('stays off the list when asked, also after the server has answered', async () => {
    // No barcode is passed in; the one looked up below is the one that the save gave back.
    const { id, barcode } = await create({ listAtStore: false });
    await sync();
    expect(await onSale(id)).toBeUndefined();
    expect(await productService.findProductByBarcode({ barcode, storeId })).toMatchObject({ id });
    // The product still exists and can be scanned; only a search limited to what the outlet sells
    // misses it.
    expect(await productService.findProductByBarcode({ barcode, storeId, sellableOnly: true })).toBeNull();
  });

  it.each([true, false])('can be sold at once on a device without units (online: %s)', async (isOnline) => {
    // With no units stored, the save itself has to come up with a base unit, or the till would
    // have nothing to sell the product by.
    await run('DELETE FROM global_units');
    if (!isOnline) goOffline();
    expect((await onSale((await create()).id))?.default_sell_option?.uom_name).toBe('Piece');
    // The offline case needs its network back here, because sync expects the queue to empty.
    goOnline(till.server.url);
    await sync();
  });

  it('is found among similar names and intake keys', async () => {
    for (const name of ['Brown rice', 'Rice bag']) await create({ name });
    await create({ name: 'Rice', uomStacks: [{ uomId: pieceId }, { uomId: boxId, conversion_factor: 6 }] });
    const similar = await productService.findSimilarStoreProducts({ query: 'rice', merchantId });
    // The exact name comes first, then the one that begins with the query, then the one that has
    // it further on.
    expect(similar.map(({ name }) => name)).toEqual(['Rice', 'Rice bag', 'Brown rice']);
    // The server refuses the next request for the catalog's products, so the keys come from this
    // device and localOnly gives the reason. The pack factor of 6 is the box's conversion factor.
    till.server.faults.next(/detail\/products/, { kind: 'status', status: 403 });
    const { keys, localOnly } = await productService.listIntakeCatalogKeys({ merchantId, storeId, catalogId: 'other' });
    expect([keys.find(({ name }) => name === 'Rice')?.packFactor, localOnly]).toEqual([6, 'access']);
  });
});

it.each(['Thé', 'THE', 'the'])('hints at “THÉ” by “%s”, however many names hold these letters', async (query) => {
  const { id } = await create({ name: 'THÉ' });
  // Adds 21 products, "Leather a" to "Leather u", whose names all contain "the". If plain letter
  // matches filled a limited list first, the accented name would be crowded out; it has to come
  // first.
  await run(`INSERT INTO products (id, store_id, name)
    SELECT value, '${storeId}', 'Leather ' || value FROM json_each('${JSON.stringify([...'abcdefghijklmnopqrstu'])}')`);
  expect((await productService.findSimilarStoreProducts({ query, storeId }))[0]).toMatchObject({ id });
});

describe('a change of a product', () => {
  it('sets the price that the till charges, and keeps what another device changed meanwhile', async () => {
    const { id } = await create();
    await sync();
    // The server's copy gets a new name while this till still has the old one. The price change
    // must not carry the old name along, so both changes survive.
    till.server.store.change({ deviceId: 'other' }, (write) => write.put('products', { id, name: 'Jasmine rice' }));
    await productService.update(id, touched({ priceCents: 9500 }));
    expect(await onSale(id)).toMatchObject({ price_cents: 9500 });
    // This first cycle may leave work behind; only the second, inside sync, has to empty the
    // queue.
    await runSyncCycle('manual');
    await sync();
    expect(await onSale(id)).toMatchObject({ name: 'Jasmine rice', price_cents: 9500 });
    expect(await productService.getProduct(storeId, id)).toMatchObject({ name: 'Jasmine rice', price_cents: 9500 });
  });

  it.each([
    ['its price', () => productService.update(cocoa.id, touched({ priceCents: 4700 }))],
    [
      'its units',
      () => warehouseService.saveProductUomStack(cocoa.id, [{ uom_id: pieceId, sell_price_cents: 4700 }], pieceId),
    ],
  ])('to %s goes out from here, though another outlet made the product', async (_what, change) => {
    till.addSecondOutlet(owner.id, 'owner');
    // After the sync below, this device knows the product as the second outlet's.
    till.server.store.change({}, (write) => write.put('products', { id: cocoa.id, store_id: SECOND_OUTLET_ID }));
    await sync();
    // A rename that this till hasn't seen makes its next change start from an outdated copy.
    till.server.store.change({ deviceId: 'other' }, (write) => write.put('products', { id: cocoa.id, name: 'Newer' }));
    await change();
    await runSyncCycle('manual');
    await sync();
    // The new price arrives, but the product stays with the second outlet: a change sent from here
    // must not claim it for this one.
    expect(till.server.store.get('products', cocoa.id)).toMatchObject({
      price_cents: 4700,
      store_id: SECOND_OUTLET_ID,
    });
    expect(await productService.getById(cocoa.id)).toMatchObject({ store_id: SECOND_OUTLET_ID });
  });

  it('queues nothing when nothing changes, or a code is taken', async () => {
    // These are the values already stored, so there is no difference to send.
    await productService.update(cocoa.id, touched({ sku: cocoa.sku, priceCents: cocoa.price }));
    await expect(productService.update(cocoa.id, touched({ name: 'X', barcode: sugar.barcode }))).rejects.toThrow(
      sugar.name,
    );
    // An unknown id gives null and queues nothing either.
    expect([await productService.update('none', touched({})), await unsent()]).toEqual([null, []]);
  });

  it("switches the outlet's listing, not the merchant's product", async () => {
    expect(await productService.update(cocoa.id, touched({ isActive: false }))).toMatchObject({ is_active: 0 });
    // Only the listing is queued. The product row belongs to the merchant, and other outlets may
    // go on selling it, so the server's copy stays active.
    expect(await unsent()).toEqual(['store_products']);
    await sync();
    expect([await onSale(cocoa.id), till.server.store.get('products', cocoa.id)?.is_active]).toEqual([undefined, true]);
  });

  // The last number is how many changes wait after the removal. Online it goes straight to the
  // server, so 0; offline it is queued, so 1. An unsent listing change makes it queue even online,
  // behind the earlier one, so 1 + 1 = 2.
  it.each([
    ['online', async () => {}, 0],
    ['offline', async () => goOffline(), 1],
    ['behind an unsent listing', () => productService.toggleActiveStatus(cocoa.id, true), 2],
  ])('takes it off sale %s', async (_when, prepare, queued) => {
    await prepare();
    expect(await productService.deleteProduct(cocoa.id)).toBe(true);
    expect(await unsent()).toHaveLength(queued);
    goOnline(till.server.url);
    await sync();
    expect(await onSale(cocoa.id)).toBeUndefined();
    expect(await productService.getProduct(storeId, cocoa.id)).toMatchObject({ is_active: false });
  });
});

describe("a product's units", () => {
  // The factor of 3 is wrong on purpose: this is the base unit, and the save is expected to turn
  // it into 1.
  const piece = {
    uom_id: pieceId,
    conversion_factor: 3,
    allow_selling: true,
    sell_price_cents: 4700,
    buy_cost_cents: 4000,
  };
  const box = {
    uom_id: boxId,
    conversion_factor: 12,
    allow_selling: true,
    is_default_pos: true,
    sell_price_cents: 50000,
  };
  const save = (...stack: (typeof piece | typeof box)[]) =>
    warehouseService.saveProductUomStack(cocoa.id, stack, pieceId);

  it.each(['here', 'on the server, when this device fails'])('are saved %s', async (where) => {
    // With the local table broken, the save has to reach the server instead and still report
    // success.
    if (where !== 'here') await failWritesTo('product_uom_stacks');
    expect(await save(piece, box)).toEqual({ success: true, base_uom_id: pieceId });
    // The cycle must be able to write the units here again. Where no trigger was made, IF EXISTS
    // lets this pass.
    await run('DROP TRIGGER IF EXISTS broken');
    await sync();
    const sold = {
      sell_options: [{ uom_id: pieceId, conversion_factor: 1, sell_price_cents: 4700 }, { conversion_factor: 12 }],
      default_sell_option: { uom_id: boxId },
    };
    // The base unit's price and cost become the product's own, while the box is what the till
    // offers first.
    expect(await onSale(cocoa.id)).toMatchObject({ ...sold, price_cents: 4700, cost_cents: 4000 });
    expect(await apiClient.get(`/products/${cocoa.id}/sell-options`)).toMatchObject(sold);
  });

  it('keep their ids and discounts, and one that is left out goes', async () => {
    await save(piece, box);
    // The stacks passed to save have no discount, so it is set directly; the next save must not
    // wipe it.
    await run('UPDATE product_uom_stacks SET discount_price_cents = 4000');
    const [before] = await warehouseService.getProductUomStack(cocoa.id);
    // Saving the piece alone removes the box, but the piece must keep its row and id and not be
    // deleted and made anew.
    await save(piece);
    await warehouseService.mirrorUnitFraction(cocoa.id, pieceId, false);
    expect(await warehouseService.getProductUomStack(cocoa.id)).toMatchObject([
      { id: before?.id, discount_price_cents: 4000, is_fractional: true },
    ]);
    await sync();
    expect(unitsOf(till.server.store, cocoa.id)).toMatchObject([{ id: before?.id }]);
  });
});

describe('volume prices', () => {
  const tier = (unitPriceCents: number): TierRecord => ({
    uomId: pieceId,
    minQuantity: 10,
    maxQuantity: null,
    unitPriceCents,
    channel: 'both',
  });
  const save = (...tiers: TierRecord[]) => warehouseService.saveProductPriceTiers(cocoa.id, tiers);
  const prices = async () => (await warehouseService.getProductPriceTiers(cocoa.id)).map((row) => row.unitPriceCents);
  const serverPrices = () => catalogTiersOf(till.server.store, cocoa.id).map((row) => row.unit_price_cents);
  // The till's sync is a mock. This makes its next call run one real cycle, so it has to be set up
  // again before each save that should reach the server.
  const withCycle = () => till.sync.mockImplementationOnce(() => runSyncCycle('manual'));

  it('are confirmed, also an empty set', async () => {
    // Each set replaces the one before: two tiers, then one, then none. The last round shows that
    // an empty set removes the 3800 tier from the server too.
    for (const tiers of [[tier(4000), tier(3900)], [tier(3800)], []]) {
      withCycle();
      expect(await save(...tiers)).toEqual({ status: 'confirmed' });
      expect(serverPrices().sort()).toEqual(tiers.map((one) => one.unitPriceCents).sort());
    }
  });

  // In each case no answer about the tier comes back, so the save keeps it here and leaves it
  // queued. In the last case withCycle returns the mock, which is truthy, so the fault after && is
  // set up as well.
  it.each([
    ['without a network', () => goOffline()],
    ['when the cycle is skipped', () => till.sync.mockResolvedValueOnce(resultWithoutWork('manual', {}))],
    [
      'when the server is at fault',
      () => withCycle() && till.server.faults.always('/sync/push', { kind: 'status', status: 500 }),
    ],
  ])('wait %s', async (_when, prepare) => {
    prepare();
    expect([await save(tier(4000)), await prices(), await unsent()]).toEqual([
      { status: 'queued_offline' },
      [4000],
      ['product_price_tiers'],
    ]);
  });

  it("are rolled back when refused, and a price book's unsent tier still goes out", async () => {
    withCycle();
    // Gives the rollback a confirmed price to return to.
    await save(tier(4000));
    till.server.refusals.next('product_price_tiers', { code: 'PERMISSION_DENIED', error: 'Not allowed.' }, 2);
    till.sync.mockImplementationOnce(async () => {
      const result = await runSyncCycle('manual');
      // Queued after the cycle but before the save sees its result. It concerns the same product
      // and the same kind of row, so a rollback that cleared the queue by product would lose it.
      await enqueue(
        {
          entityType: 'product_price_tiers',
          entityId: 't',
          operation: 'create',
          payload: { product_id: cocoa.id, price_book_id: 'b' },
        },
        { db: await getLocalDb() },
      );
      return result;
    });
    expect(await save(tier(1))).toMatchObject({ status: 'rejected' });
    expect(await prices()).toEqual([4000]);
    expect(await rows(`SELECT entity_id FROM sync_queue WHERE sync_status <> 'synced'`)).toEqual([{ entity_id: 't' }]);
  });

  it('go straight to the server when they cannot be written here, and never count as waiting', async () => {
    await failWritesTo('product_price_tiers');
    // A tier that can't be stored here can't be queued either, so it is sent directly and the
    // server's answer decides.
    expect([await save(tier(4000)), serverPrices()]).toEqual([{ status: 'confirmed' }, [4000]]);
    goOffline();
    // With neither a local row nor a network nothing holds the tier, so it must be reported as
    // rejected and not as queued.
    expect(await save(tier(3000))).toMatchObject({ status: 'rejected' });
  });
});

describe('a warehouse', () => {
  const place = { product_id: cocoa.id, store_id: storeId, location_id: 'depot' };
  const adjust = (quantity_change: number, more = {}) =>
    warehouseService.adjustStock({ ...place, adjustment_type: 'restock', quantity_change, ...more });
  const held = () => rows(`SELECT quantity_base FROM inventory_balances WHERE location_id = 'depot'`);
  beforeEach(() => {
    till.server.store.change({}, (write) =>
      write.put('inventory_locations', { id: 'depot', merchant_id: merchantId, location_type: 'warehouse' }),
    );
  });

  it('shows an adjustment at once, and refuses a stale count and goods that are not there', async () => {
    // The depot now holds 10. A recount based on 9 is stale, and taking 11 is more than there is.
    // The recount based on 10 passes, and the final 9 shows that the refused ones changed nothing.
    await adjust(10);
    await expect(adjust(-1, { adjustment_type: 'recount', count_base_quantity: 9 })).rejects.toMatchObject({
      reason: 'count_base_stale',
    });
    await expect(adjust(-11)).rejects.toThrow('Insufficient stock');
    await adjust(-1, { adjustment_type: 'recount', count_base_quantity: 10 });
    expect(await held()).toEqual([{ quantity_base: 9 }]);
  });

  it('reports what the server did as done, even when it cannot be copied here', async () => {
    await failWritesTo('inventory_adjustments');
    // Forgets earlier calls, so the check below can only be met by a sync that this adjustment
    // asked for.
    till.sync.mockClear();
    expect(await adjust(10)).toMatchObject({ location_balance: { quantity_after: 10 } });
    expect(till.sync).toHaveBeenCalled();
  });

  it('takes the ledger rows of an answer that are whole', async () => {
    // The capital letter in the type and the quantity given as text are accepted: the depot ends
    // up with a balance of 4.
    const row = { ...place, id: 'a', adjustment_type: 'Transfer', quantity_after: '4' };
    const answered = [
      row,
      { ...row, id: 'b', location_id: null },
      { ...row, adjustment_type: 'magic' },
      { ...row, store_id: ' ' },
    ];
    // Two of the four rows are applied and none counts as failed, so rows that aren't whole are
    // left out without being reported.
    expect([await applyReturnedLedgerAdjustments(answered), await held()]).toEqual([
      { applied: 2, failed: 0 },
      [{ quantity_base: 4 }],
    ]);
  });
});

it('keeps shelves in their order, and a removed one away, through a sync', async () => {
  const make = (name: string, sortOrder?: number) =>
    categoryService.create({ storeId, name, sortOrder, description: 'By the door' });
  // The awaits run one after another, so the shelves are made in the order written.
  const [soap, tins] = [await make('Soap'), await make('Tins'), await make('Drinks', 1)];
  // Only the name is changed; the description has to survive both the update and the sync.
  await categoryService.update(soap.id, touched({ name: 'Bleach' }));
  await categoryService.delete(tins.id);
  await sync();
  expect(await categoryService.getAll(storeId)).toMatchObject([
    { name: 'Bleach', description: 'By the door' },
    { name: 'Drinks' },
  ]);
});

it('gets sample products once, and a supplier', async () => {
  const { products } = await productService.seedSampleProducts(storeId);
  await run('DELETE FROM products');
  // The local table was just emptied, so the full count can only come from the server, which must
  // therefore have the samples too.
  expect(await productService.getProducts(storeId)).toHaveLength(TINY.products.length + products.length);
  expect(await productService.seedSampleProducts(storeId)).toMatchObject({ message: 'Using fallback sample products' });
  expect(await warehouseService.createSupplier({ merchant_id: merchantId, vendor_name: 'Mills' })).toMatchObject({
    vendor_name: 'Mills',
  });
});
