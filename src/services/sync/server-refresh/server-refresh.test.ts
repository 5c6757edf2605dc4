/*
 * Checks which rows on the device give way to the server's and which stay, for stock, the
 * catalogue, orders and customers. A typical test changes local rows, queues or drops an outbox
 * row, lets a reload run and then reads the tables again. A reload that is due is kept as a mark
 * in app_state, and the tests take the disappearance of that mark as the sign that it is done. The
 * stock tests run once for each way of counting. Since the pauses between reloads are measured in
 * minutes, the tests move the clock by hand instead of waiting.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { getLocalDb } from '@/db';
import { withDbTransaction } from '@/db/db-queue';
import { markStockReloadOwed } from '@/db/stock';
import { updateCustomer } from '@/services/customers/update';
import { withSignedInCashier } from '@/services/session/testing';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { insertRow, readRow, readRows } from '@/services/sync/background-sync/pull/testing';
import { runLocalDataIntegrity } from '@/services/sync/local-data-integrity';
import { syncService } from '@/services/sync/outbox';
import { queueRow } from '@/services/sync/outbox/testing';
import { fetchAnomalyServerCounts } from '@/services/sync/server-counts';
import { storeService } from '@/services/sync/store';
import { localDataEvents } from '@/stores/local-data-events';
import { moveStock } from '../../../../server/books/stock/stock';
import type { Row } from '../../../../server/data/rows';
import { TINY } from '../../../../server/testing';
import { goOffline, goOnline } from '../../../../test/offline';
import { touched } from '../../../../test/touched';
import { refreshCatalogFromServer, refreshStockFromServer, runOwedReloads } from './index';

const { storeId, customerId, floorId, boxId, pieceId } = TINY;
const [cocoa, sugar, soap] = TINY.products;

/** Owed reloads pause after each other, and know nothing of the next test. */
let minutes = 0;
// The shift grows with each test: the first runs 10 minutes ahead of real time, the second 20,
// because afterEach brings the real clock back while the variable lives on. A step of 10 is longer
// than the five minutes for which a reload pauses. Without fake timers, setSystemTime changes only
// Date, so waitFor and other timers go on as usual.
beforeEach(() => {
  minutes += 10;
  vi.setSystemTime(Date.now() + minutes * 60_000);
});
const server = withSignedInCashier();

beforeEach(() => void vi.spyOn(console, 'log').mockImplementation(() => {}));
afterEach(() => void vi.useRealTimers());

const putAtServer = (table: string, row: Row) => server().store.change({}, (write) => write.put(table, row));
const download = () => storeService.downloadAndBootstrapStore(storeId, { skipPreSync: true, skipCatchUp: true });
const run = async (sql: string) => (await getLocalDb()).execAsync(sql);
/**
 * Counts the marks of every kind of reload, whatever the outlet, so 0 means that nothing at all is
 * owed.
 */
const owed = async () => (await readRows("SELECT key FROM app_state WHERE key LIKE '%reload_owed%'")).length;
/**
 * Dropping an outbox row doesn't wait for the reload that it sets off. So the tests ask again and
 * again until the mark is gone, and read the tables only then.
 */
const untilReloaded = () => vi.waitFor(async () => expect(await owed()).toBe(0));
/**
 * Counts from the clock as the test has already shifted it, so the minutes come on top of those
 * from beforeEach.
 */
const passMinutes = (minutes: number) => vi.setSystemTime(Date.now() + minutes * 60_000);

/** The next snapshot (or other answer) is made by the server, and reaches the device only after this has happened. */
function duringNextDownload(happen: () => Promise<unknown>, address = '/bootstrap?'): void {
  // The function is taken before the spy replaces it, so that the mock can still reach the network
  // through it.
  const { fetch } = globalThis;
  const spy = vi.spyOn(globalThis, 'fetch').mockImplementation(async (url, options) => {
    const response = await fetch(url, options);
    if (!String(url).includes(address)) return response;
    // Restored before the callback runs: a sync cycle in there sends requests of its own, and one
    // to the same address would otherwise start the callback again. It also means that only the
    // first matching answer is held back.
    spy.mockRestore();
    await happen();
    return response;
  });
}

describe.each(['balances_v1', 'legacy'])('stock counted as %s', (authority) => {
  const isByPlace = authority === 'balances_v1';
  const [table, column] = isByPlace ? ['inventory_balances', 'quantity_base'] : ['inventory', 'quantity'];
  const stockOf = async ({ id }: { id: string }) => (await readRow(table, `product_id = '${id}'`))?.[column];

  // The way of counting is set at the server and reaches the device with the download, so each
  // test starts with the server's figures in the table that it will read.
  beforeEach(async () => {
    putAtServer('store_settings', { store_id: storeId, stock_authority: authority });
    await download();
  });

  /** As a count at this till writes it. Gives the outbox row. */
  async function move(product: (typeof TINY.products)[number], change: number, { isRefused = false } = {}) {
    const id = crypto.randomUUID();
    const movement = { store_id: storeId, product_id: product.id, location_id: isByPlace ? floorId : null };
    const at = new Date(Date.now() + 1000).toISOString();
    const after = product.stock + change;
    await insertRow('inventory_adjustments', {
      ...movement,
      id,
      quantity_after: after,
      applies_balance: 1,
      created_at: at,
    });
    await run(`UPDATE ${table} SET ${column} = ${after} WHERE product_id = '${product.id}'`);
    return queueRow({
      entity_type: 'inventory',
      entity_id: `${storeId}:${product.id}`,
      payload: { ...movement, type: 'inventory_adjustment', adjustment_id: id, quantity_change: change },
      ...(isRefused && { sync_status: 'failed', retry_policy_reason: 'needs_review' }),
    });
  }

  it.each([
    ['not sent', syncService.discardOutboundUpload],
    ['given up for the online version', syncService.resolveReviewKeepServer],
  ])('takes back a movement that is %s, and the ledger doesn’t bring it again', async (_how, drop) => {
    // Subscribed before the drop, as the reload starts by itself and could otherwise tell of its
    // end before anyone listens.
    const told = vi.fn();
    const stop = localDataEvents.subscribe(told);
    await drop(await move(cocoa, -3, { isRefused: true }));
    await untilReloaded();
    await vi.waitFor(() => expect(told).toHaveBeenCalledWith(expect.objectContaining({ reason: 'server-refresh' })));
    stop();
    // The ledger row of -3 was written along with the movement. The integrity run compares figures
    // with the ledger, so this is where a leftover row would take the 3 off again.
    await runLocalDataIntegrity({ trigger: 'startup' });
    expect(await stockOf(cocoa)).toBe(cocoa.stock);
    expect(await readRow('products', `id = '${cocoa.id}'`)).toMatchObject({ stock_quantity: cocoa.stock });
  });

  // Two movements are open: cocoa's is dropped, sugar's is still to be sent. A reload now would
  // overwrite sugar's +5 with a server figure that doesn't know of it, so the refresh must answer
  // pending_outbox and leave both figures as they are.
  it('waits for unsent movements, and follows the cycle that has sent them', async () => {
    const unsent = await move(sugar, 5);
    await syncService.discardOutboundUpload(await move(cocoa, -3, { isRefused: true }));
    expect(await refreshStockFromServer(storeId)).toMatchObject({ skipReason: 'pending_outbox' });
    expect([await stockOf(cocoa), await stockOf(sugar)]).toEqual([cocoa.stock - 3, sugar.stock + 5]);

    // Stands for the arrival of sugar's movement at the server. Without it the reload would
    // rightly bring back sugar.stock, and the +5 expected below would be gone.
    moveAtServer(sugar.id, 5);
    await syncService.markSynced(unsent);
    await runSyncCycle('background');
    await untilReloaded();
    expect([await stockOf(cocoa), await stockOf(sugar)]).toEqual([cocoa.stock, sugar.stock + 5]);
  });

  function moveAtServer(productId: string, change: number): void {
    const { store } = server();
    store.change({}, (write) =>
      moveStock(write, store, { id: crypto.randomUUID(), storeId, productId, change, type: 'sale' }),
    );
  }

  // The snapshot is made before the movement, and the same -2 then happens on the device and at
  // the server. Taking the snapshot as it is would give sugar.stock, and counting both sides would
  // give sugar.stock - 4. The right figure is sugar.stock - 2, after the reload as well as after
  // the cycle that follows the sending.
  it('counts a movement once that was made during the download, and is under way when it ends', async () => {
    let unsent = '';
    duringNextDownload(async () => {
      unsent = await move(sugar, -2);
      moveAtServer(sugar.id, -2);
    });
    await refreshStockFromServer(storeId, { force: true });
    expect([await owed(), await stockOf(sugar)]).toEqual([0, sugar.stock - 2]);
    await syncService.markSynced(unsent);
    await runSyncCycle('manual');
    expect(await stockOf(sugar)).toBe(sugar.stock - 2);
  });

  // Soap's -1 is pulled while an older snapshot is still on its way, and that snapshot holds
  // soap.stock. The cycle after the reload must therefore bring the newer figure once more,
  // although the device had pulled it already. Cocoa is set to 0 first, so that its return proves
  // that the snapshot was applied.
  it('has the newer figure again that was pulled during the download', async () => {
    await run(`UPDATE ${table} SET ${column} = 0 WHERE product_id = '${cocoa.id}'`);
    duringNextDownload(async () => {
      moveAtServer(soap.id, -1);
      await runSyncCycle('manual');
      expect(await stockOf(soap)).toBe(soap.stock - 1);
    });
    await refreshStockFromServer(storeId, { force: true });
    await runSyncCycle('manual');
    expect([await stockOf(cocoa), await stockOf(soap)]).toEqual([cocoa.stock, soap.stock - 1]);
  });

  // The drop starts a reload by itself, and the explicit run asks for it a second time. The spy
  // only records, and is set before the drop so that the first request counts too.
  it('downloads once when a cycle ends during the reload', async () => {
    const calls = vi.spyOn(globalThis, 'fetch');
    await syncService.discardOutboundUpload(await move(cocoa, -3, { isRefused: true }));
    await runOwedReloads(storeId);
    expect(await owed()).toBe(0);
    expect(calls.mock.calls.filter(([url]) => String(url).includes('/bootstrap?'))).toHaveLength(1);
  });

  // A bootstrap that isn't found gives a snapshot without stock rows. That must not be read as
  // empty shelves, so the refresh reports it and the figures stay.
  it('leaves the shelves alone when the server answers without them', async () => {
    server().faults.next(/bootstrap$/, { kind: 'status', status: 404 });
    expect(await refreshStockFromServer(storeId, { force: true })).toMatchObject({
      skipReason: 'empty_server_snapshot',
    });
    expect(await stockOf(cocoa)).toBe(cocoa.stock);
  });

  // The server's figures are fetched once and kept, and the drift is made on the device: three
  // products at 0.0001 each put the sum off by 0.0003, which survives the rounding to six
  // decimals. The first call finds no drift and starts no pause, so the second may reload its
  // three rows. The third finds drift again but comes too early, and five minutes later the same
  // drift is put right.
  it('follows figures that differ from the server’s, at most every five minutes', async () => {
    const serverCounts = await fetchAnomalyServerCounts();
    const refresh = () => refreshStockFromServer(storeId, { serverCounts });
    const drift = () => run(`UPDATE ${table} SET ${column} = ${column} - 0.0001`);
    expect(await refresh()).toMatchObject({ skipReason: 'no_drift' });
    await drift();
    expect(await refresh()).toEqual({ applied: 3, skipped: false });
    await drift();
    expect(await refresh()).toMatchObject({ skipReason: 'throttled' });
    passMinutes(5);
    await refresh();
    expect(await stockOf(cocoa)).toBe(cocoa.stock);
  });
});

describe('the catalogue', () => {
  const option = (product: { id: string }, uomId: string, cents: number) => ({
    store_id: storeId,
    product_id: product.id,
    uom_id: uomId,
    sell_price_cents: cents,
  });
  const listingOf = ({ id }: { id: string }) => readRow('store_products', `product_id = '${id}'`);
  // Sorted by price and not by product, so the expected lists run from low to high and say nothing
  // of the owner. Each option in a test therefore needs a price of its own.
  const optionPrices = async () =>
    (await readRows('SELECT sell_price_cents AS cents FROM store_product_sell_options ORDER BY 1')).map(
      (row) => row.cents,
    );
  const names = async (table: string) =>
    (await readRows(`SELECT name FROM ${table} ORDER BY id`)).map((row) => row.name);
  // The entity id carries the key of the row: the plain id for products and categories, outlet and
  // product for a listing, and outlet, product and unit for a sell option.
  const change = (type: string, id: string) => ({ entity_type: type, entity_id: id, payload: { store_id: storeId } });
  const refused = (type: string, id: string) =>
    queueRow({ ...change(type, id), sync_status: 'failed', retry_policy_reason: 'non_retriable' });

  beforeEach(async () => {
    for (const id of ['a', 'b']) putAtServer('product_categories', { id, store_id: storeId, name: `Shelf ${id}` });
    putAtServer('store_product_sell_options', option(cocoa, boxId, 100));
    putAtServer('store_product_sell_options', option(sugar, boxId, 200));
    await download();
  });

  // Every listing is switched off locally at price 1, and the options go from 100 and 200 to 101
  // and 201. Only what has an unsent row of this outlet may stay so: sugar's listing, sugar's box
  // at 201, and the listing called new. Cocoa and soap return to the server's state, cocoa's box
  // goes back to 100, and the piece option at 300 and the listing called gone disappear, since
  // neither the server nor the outbox knows them.
  it('takes back a dropped listing and its units, but not what is still to be sent', async () => {
    await run(`UPDATE store_products SET is_active = 0, price_cents = 1;
      UPDATE store_product_sell_options SET sell_price_cents = sell_price_cents + 1`);
    await insertRow('store_product_sell_options', option(cocoa, pieceId, 300));
    for (const id of ['new', 'gone']) await insertRow('store_products', { store_id: storeId, product_id: id });
    await queueRow(change('store_product_sell_options', `${storeId}:${sugar.id}:${boxId}`));
    for (const id of [sugar.id, 'new']) await queueRow(change('store_products', `${storeId}:${id}`));
    // This row names soap under another outlet, so it must not protect soap's listing here.
    await queueRow({ entity_type: 'store_products', entity_id: `elsewhere:${soap.id}`, payload: {} });

    await syncService.discardOutboundUpload(await refused('store_products', `${storeId}:${cocoa.id}`));
    await untilReloaded();
    expect(await Promise.all([cocoa, soap, sugar, { id: 'new' }, { id: 'gone' }].map(listingOf))).toMatchObject([
      { is_active: 1, price_cents: null },
      { is_active: 1, price_cents: null },
      { is_active: 0, price_cents: 1 },
      { is_active: 1 },
      null,
    ]);
    expect(await optionPrices()).toEqual([100, 201]);
  });

  // Both rows get the same local name, and only the outbox tells them apart. The names are read in
  // order of id, so the first expected one belongs to the dropped change and the second to the
  // unsent one.
  it.each([
    ['products', cocoa.id, sugar.id, [cocoa.name, 'Mine', soap.name]],
    ['product_categories', 'a', 'b', ['Shelf a', 'Mine']],
  ])('takes back a dropped change of %s, but not an unsent one', async (table, dropped, unsent, expected) => {
    await run(`UPDATE ${table} SET name = 'Mine' WHERE id IN ('${dropped}', '${unsent}')`);
    await queueRow(change(table, unsent));
    await syncService.discardOutboundUpload(await refused(table, dropped));
    await untilReloaded();
    expect(await names(table)).toEqual(expected);
  });

  // The network goes before the drop, so the reload that it sets off can't succeed. The mark has
  // to outlive the failed attempt, because it is all that tells the next cycle to try again.
  it('does so after the next cycle when the change was dropped without a network', async () => {
    await run("UPDATE product_categories SET name = 'Mine' WHERE id = 'a'");
    goOffline();
    await syncService.discardOutboundUpload(await refused('product_categories', 'a'));
    await runOwedReloads(storeId);
    expect(await owed()).toBeGreaterThan(0);
    goOnline(server().url);
    await runSyncCycle('background');
    await untilReloaded();
    expect(await names('product_categories')).toEqual(['Shelf a', 'Shelf b']);
  });

  // The listing exists only on the device. It goes away only if the reload replaces the outlet's
  // listings, since merging the new ones in would leave it behind.
  it('loads the listings of another catalogue after the cycle that told of it', async () => {
    await insertRow('store_products', { store_id: storeId, product_id: 'of-the-old' });
    putAtServer('stores', { id: storeId, catalog_id: 'another' });
    await runSyncCycle('background');
    await untilReloaded();
    expect(await listingOf({ id: 'of-the-old' })).toBeNull();
  });

  // The answer is made first, then the server changes and a cycle pulls the changes, and only then
  // does the older answer arrive. The next cycle has to bring all of them again: cocoa at 777,
  // sugar switched off, rice, and the options at 150 and 500 beside the untouched 200. Soap's
  // local price of 1 turning back to null shows that the older answer was really applied in
  // between.
  it('has newer listings again that were pulled while older ones were on their way', async () => {
    await run(`UPDATE store_products SET price_cents = 1 WHERE product_id = '${soap.id}'`);
    duringNextDownload(async () => {
      putAtServer('store_products', { store_id: storeId, product_id: cocoa.id, price_cents: 777 });
      putAtServer('products', { id: sugar.id, is_active: false });
      putAtServer('products', { id: 'rice', name: 'Rice', catalog_id: TINY.catalogId, merchant_id: TINY.merchantId });
      putAtServer('store_products', { store_id: storeId, product_id: 'rice', is_active: true });
      putAtServer('store_product_sell_options', option(cocoa, boxId, 150));
      putAtServer('store_product_sell_options', option(soap, boxId, 500));
      await runSyncCycle('manual');
    }, 'envelope=1');
    await refreshCatalogFromServer(storeId, { force: true });
    await runSyncCycle('manual');
    expect(await Promise.all([cocoa, { id: 'rice' }, soap].map(listingOf))).toMatchObject([
      { price_cents: 777 },
      { is_active: 1 },
      { price_cents: null },
    ]);
    expect(await readRow('products', `id = '${sugar.id}'`)).toMatchObject({ is_active: 0 });
    expect(await optionPrices()).toEqual([150, 200, 500]);
  });

  // The two are kept for different reasons. Sugar has an outbox row, while soap has none, and only
  // its product_images row and the local file path speak for it. Cocoa's dropped change is there
  // just to set off the reload.
  it('keeps a product’s own photo, and a product switched off for all outlets, until they are sent', async () => {
    await insertRow('product_images', { id: 'photo', product_id: soap.id, image_path: 'file:///photo.jpg' });
    await run(`UPDATE products SET image_path = 'file:///photo.jpg' WHERE id = '${soap.id}';
      UPDATE products SET is_active = 0 WHERE id = '${sugar.id}'`);
    await queueRow({ entity_type: 'products', entity_id: sugar.id, payload: { is_active: false } });
    await syncService.discardOutboundUpload(await refused('products', cocoa.id));
    await untilReloaded();
    expect(await readRow('products', `id = '${soap.id}'`)).toMatchObject({ image_path: 'file:///photo.jpg' });
    expect(await readRow('products', `id = '${sugar.id}'`)).toMatchObject({ is_active: 0 });
  });

  // Each answer comes with status 200 but lacks something: it says that it isn't complete, has no
  // time, has no listings, or is no object with these fields at all. An empty list in such an
  // answer must not count as an outlet without products.
  it.each([
    { complete: false, as_of: '2026-01-01T00:00:00.000Z', listings: [] },
    { complete: true, listings: [] },
    { complete: true, as_of: '2026-01-01T00:00:00.000Z' },
    [],
  ])('switches nothing off for the answer %j', async (body) => {
    server().faults.next('/products', { kind: 'status', status: 200, body });
    expect(await refreshCatalogFromServer(storeId, { force: true })).toMatchObject({
      skipReason: 'incomplete_envelope',
    });
    expect(await listingOf(cocoa)).toMatchObject({ is_active: 1 });
  });

  // One product is switched off and another added, so the number of active listings is the same as
  // before and a comparison of counts alone would see nothing. Soap can be switched off on the
  // spot, but the device has no product row for rice, so the result names it and asks for a
  // bootstrap.
  it('notices other products of the same number, and names those that the device lacks', async () => {
    const refresh = async () => refreshCatalogFromServer(storeId, { serverCounts: await fetchAnomalyServerCounts() });
    expect(await refresh()).toMatchObject({ skipReason: 'no_drift' });
    putAtServer('store_products', { store_id: storeId, product_id: soap.id, is_active: false });
    putAtServer('products', { id: 'rice', name: 'Rice', catalog_id: TINY.catalogId, merchant_id: TINY.merchantId });
    putAtServer('store_products', { store_id: storeId, product_id: 'rice', is_active: true });
    expect(await refresh()).toMatchObject({ missingProductIds: ['rice'], needsBootstrap: true });
    expect(await listingOf(soap)).toMatchObject({ is_active: 0 });
    expect(await refresh()).toMatchObject({ skipReason: 'throttled' });
  });
});

// The pause follows the attempt, not its success. After any of the three answers a reload is owed
// anew, and the run right after it must leave the mark alone. Five minutes later the same call
// clears it. For 200 no fault is set, and the server gives its real answer.
it.each([400, 404, 200])('pauses after an owed reload was answered with %i', async (status) => {
  putAtServer('store_settings', { store_id: storeId, stock_authority: 'balances_v1' });
  await download();
  const owe = () => withDbTransaction((db) => markStockReloadOwed(db, storeId));
  await owe();
  if (status !== 200) server().faults.next(/bootstrap$/, { kind: 'status', status });
  await runOwedReloads(storeId);
  await owe();
  await runOwedReloads(storeId);
  expect(await owed()).toBe(1);
  passMinutes(5);
  await runOwedReloads(storeId);
  expect(await owed()).toBe(0);
});

// All three orders are changed locally, and they differ in their outbox rows. The dropped change
// of o1 has a second row still waiting, so its local text stays. The only change of o2 is dropped,
// so the server's text returns. Nothing of o3 was dropped, so it isn't reloaded, which shows that
// the reload works order by order.
it('brings back the server’s order after a dropped change, unless another change of it still goes out', async () => {
  await download();
  const ids = ['o1', 'o2', 'o3'];
  server().store.change({}, (write) => {
    for (const id of ids) write.put('orders', { id, store_id: storeId, notes: 'Server' });
  });
  await runSyncCycle('manual');
  await run("UPDATE orders SET notes = 'Mine'");
  await queueRow({ entity_type: 'orders', entity_id: 'o1' });
  for (const entity_id of ['o1', 'o2']) {
    await syncService.resolveReviewKeepServer(
      await queueRow({ entity_type: 'orders', entity_id, sync_status: 'failed' }),
    );
  }
  await untilReloaded();
  expect((await readRows('SELECT notes FROM orders ORDER BY id')).map((order) => order.notes)).toEqual([
    'Mine',
    'Server',
    'Mine',
  ]);
});

it.each(['resolveReviewKeepServer', 'discardOutboundUpload'] as const)(
  'brings back the number and the limit that the server has of a customer after %s',
  async (giveUp) => {
    await download();
    putAtServer('store_members', { id: TINY.cashier.memberId, role: 'manager' });
    // This first limit is accepted and synced, so the state to come back to is 50,000 and not an
    // empty field.
    await updateCustomer(customerId, touched({ credit_limit_cents: 50_000 }));
    await runSyncCycle('manual');
    const shown = `SELECT phone, credit_limit_cents FROM customers JOIN customer_profiles profile ON profile.id = profile_id
      WHERE customers.id = '${customerId}'`;
    const before = await readRows(shown);
    await updateCustomer(customerId, touched({ phone: '+233245550103', credit_limit_cents: 90_000 }));
    // The refusal names only the phone number, but both fields were sent in one change. Giving it
    // up must therefore take back the limit of 90,000 as well.
    server().refusals.next('customers', { code: 'PHONE_CONFLICT', error: 'A customer with this phone number exists.' });
    await runSyncCycle('manual');
    expect(await readRows(shown)).toEqual([{ phone: '+233245550103', credit_limit_cents: 90_000 }]);
    const [refused] = await syncService.listNeedsReview();
    await syncService[giveUp](refused?.id ?? '');
    await vi.waitFor(async () => expect(await readRows(shown)).toEqual(before));
  },
);
