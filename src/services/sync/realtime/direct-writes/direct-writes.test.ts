/*
 * Checks that socket events written straight into the phone's database give the same rows as a
 * sync cycle, and that they don't override newer or unsent data. Some tests do real work against
 * the test server, record its events with `overhear` and replay them through the registered
 * handlers with `hear`; others call a handler with a hand-made payload. Results are read back from
 * SQLite. The expected figures rest on the first product starting with 24 in stock at version 1.
 */
import { io } from 'socket.io-client';
import { afterEach, describe, expect, it, onTestFinished, vi } from 'vitest';
import { setSqliteDriverForTests } from '@/db';
import { withDbTransaction } from '@/db/db-queue';
import { getSyncRecoveryState } from '@/db/marks/sync-recovery-state';
import { secureStorage } from '@/lib/access/secure-storage';
import { updateCustomer } from '@/services/customers/update';
import { settleOutstandingSalePayment } from '@/services/sales/collect';
import { cocoaFor, readBalance, readCocoaStock, readSale, sell, withOpenTill } from '@/services/sales/testing';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { readRow, readRows } from '@/services/sync/background-sync/pull/testing';
import { syncService } from '@/services/sync/outbox';
import { storeService } from '@/services/sync/store';
import { TINY } from '../../../../../server/testing';
import { createPhoneDriver } from '../../../../../test/phone/driver';
import { touched } from '../../../../../test/touched';
import { initializeRealtimeSyncHandlers } from '../handlers';
import { cancelPendingSocketPull } from '../pull-wake';
import { socketService } from '../socket-service';
import { onBootstrapRequired, onCatchUp } from './catch-up';
import { onCreditUpdate, onCustomerUpdate } from './customers';
import { onProductDelete, onProductUpdate } from './products';
import { onSaleUpdate, onTransactionCreated } from './sales';
import { onInventoryUpdate } from './stock';

const { storeId, customerId, floorId, products } = TINY;
const cocoaId = products[0].id;
const server = withOpenTill();
afterEach(cancelPendingSocketPull);

/**
 * Later than anything written during a test, so an event with this stamp is never refused for its
 * age.
 */
const LATER = '2099-01-01T00:00:00.000Z';
const readCocoa = () => readRow('products', `id = '${cocoaId}'`);
const readCustomer = () => readRow('customers', `id = '${customerId}'`);

type Told = [event: string, payload: unknown][];

/** What the server tells the outlet while the work is done. */
async function overhear(work: () => Promise<unknown>): Promise<Told> {
  // `forceNew` gives this listener a connection of its own instead of one that socket.io already
  // holds for the address.
  const socket = io(server().url, { forceNew: true, auth: { token: await secureStorage.getAuthToken(), storeId } });
  const told: Told = [];
  // Attached before the connection stands, so even the first event is recorded.
  socket.onAny((event, payload) => told.push([event, payload]));
  await vi.waitFor(() => expect(socket.connected).toBe(true));
  await work();
  // Events keep their order, so this one is the last.
  server().store.change({}, (write) => write.put('store_settings', { store_id: storeId, receipt_footer: 'Bye' }));
  // Waiting for the marker, not for a fixed time, is also what lets a test show that some event
  // was not sent.
  await vi.waitFor(() => expect(told.at(-1)?.[0]).toBe('settings:update'));
  socket.disconnect();
  return told;
}

/** Hands events to the handlers as the channel would, and waits for what they write. */
async function hear(told: Told): Promise<void> {
  const stop = initializeRealtimeSyncHandlers();
  // Removes the handlers even if one of them rejects and the `stop` below is never reached.
  onTestFinished(stop);
  // Handlers start in the order of the events but don't wait for one another. An event without
  // listeners gives undefined, which `Promise.all` accepts.
  await Promise.all(told.flatMap(([event, payload]) => socketService.listeners.get(event)?.map((on) => on(payload))));
  stop();
}

it('shows another till’s sale and payment before any pull, once, and the pull agrees', async () => {
  // This phone is loaded before the sale and then set aside, so it can learn of the sale only from
  // the events. The second phone does the selling.
  const here = createPhoneDriver();
  await setSqliteDriverForTests(here);
  await storeService.downloadAndBootstrapStore(storeId);
  await setSqliteDriverForTests(createPhoneDriver());
  await storeService.downloadAndBootstrapStore(storeId);
  let saleId = '';
  const told = await overhear(async () => {
    saleId = await sell(cocoaFor(9000, 'on_account'));
    await runSyncCycle('manual');
    await settleOutstandingSalePayment({ saleId, storeId, amountCents: 2000 });
    await runSyncCycle('manual');
  });
  // Taken on both phones. `synced` is included because a row written from an event must not look
  // unsent, and the ledger ids because a payment booked twice would show as another row.
  const look = async () => ({
    balance: await readBalance(),
    stock: await readCocoaStock(),
    total: (await readSale(saleId))?.total_cents,
    tillSale: await readRows('SELECT payment_method, total_cents, synced FROM transactions'),
    lines: await readRows('SELECT base_quantity FROM sale_items'),
    ledger: await readRows('SELECT id, amount_cents FROM credit_transactions ORDER BY id'),
  });
  const there = await look();
  // 9000 on account less 2000 paid is 7000, and 24 less the 2 sold is 22. Without this check, two
  // empty snapshots would agree as well.
  expect(there).toMatchObject({ balance: 7000, stock: 22 });

  await setSqliteDriverForTests(here);
  await hear(told);
  expect(await look()).toEqual(there);
  // A handler that added amounts again on a repeat would move the balance away from 7000.
  await hear(told);
  expect(await look()).toEqual(there);
  await runSyncCycle('manual');
  expect(await look()).toEqual(there);
});

it('leaves alone what this device hasn’t sent yet', async () => {
  // No cycle runs after the sale, so it is still waiting to be sent when the events come in.
  const saleId = await sell(cocoaFor(9000, 'on_account'));
  await updateCustomer(customerId, touched({ name: 'Mine' }));
  const [debt] = await readRows('SELECT * FROM credit_transactions');
  const stock = (await readCocoa())?.stock_quantity;
  const sale = { store_id: storeId, total_cents: 1, version: 9 };

  await onTransactionCreated({ id: saleId, changes: sale });
  await onSaleUpdate({ id: saleId, changes: sale });
  await onCustomerUpdate({ id: customerId, version: 9, changes: { name: 'Theirs' } });
  await onCreditUpdate({ changes: { ...debt, amount_cents: 1 } });
  await onInventoryUpdate({ id: cocoaId, location_id: floorId, timestamp: LATER, changes: { location_quantity: 5 } });
  // Unsent stock holds back the stock column alone. The product has no unsent edit yet, so the
  // name and version 9 go in.
  await onProductUpdate({ id: cocoaId, version: 9, changes: { name: 'Theirs', stock_quantity: 5 } });

  // UNION folds equal rows into one, so a single 9000 shows that the total of 1 reached neither
  // table.
  expect(await readRows('SELECT total_cents FROM transactions UNION SELECT total_cents FROM sales')).toEqual([
    { total_cents: 9000 },
  ]);
  expect(await readCustomer()).toMatchObject({ name: 'Mine', credit_balance_cents: 9000 });
  expect(await readCocoaStock()).toBe(22);
  expect(await readCocoa()).toMatchObject({ name: 'Theirs', stock_quantity: stock });

  const edit = { id: cocoaId, store_id: storeId, name: 'Theirs' };
  // With an edit of the product itself waiting, the whole event is refused: version 10 is newer
  // than 9, yet neither name nor version moves.
  await syncService.enqueue({ entityType: 'products', entityId: cocoaId, operation: 'update', payload: edit });
  await onProductUpdate({ id: cocoaId, version: 10, changes: { name: 'Again' } });
  expect(await readCocoa()).toMatchObject({ name: 'Theirs', version: 9 });
});

it('is not told of a deleted stock figure as if it stood', async () => {
  const gone = { store_id: storeId, product_id: cocoaId, location_id: floorId, deleted_at: LATER };
  const told = await overhear(async () => server().store.change({}, (write) => write.put('inventory_balances', gone)));
  // No `inventory:update` may appear here, or a phone would store a figure for a balance that is
  // gone.
  expect(told.map(([event]) => event)).toEqual(['sync:start', 'settings:update']);
});

describe('a product', () => {
  // The version here is 1, so an event of version 1 is stale and one without a version makes it 2.
  // The third case has a key that is no known column: nothing is left to write, so the version
  // doesn't become 5 either. In the last, null turns into '{}', an empty string into 0 and an
  // object into JSON text.
  it.each([
    ['of the version here', { version: 1, changes: { name: 'New' } }, { name: products[0].name, version: 1 }],
    ['without a version', { changes: { name: 'New' } }, { name: 'New', version: 2 }],
    ['with no column that may be written', { version: 5, changes: { 'id = 1, name': 'New' } }, { version: 1 }],
    [
      'with empty values',
      { version: 5, changes: { spec_values: null, is_active: '', metadata: { a: 1 } } },
      { spec_values: '{}', is_active: 0, metadata: '{"a":1}', version: 5 },
    ],
  ])('%s', async (_what, event, stored) => {
    await onProductUpdate({ id: cocoaId, ...event });
    expect(await readCocoa()).toMatchObject(stored);
  });

  it('that is taken off the outlet’s list keeps its stock, and comes back when it is listed again', async () => {
    const list = async (is_active: boolean) =>
      server().store.change({}, (write) =>
        write.put('store_products', { store_id: storeId, product_id: cocoaId, is_active }),
      );
    const readListing = () => readRow('store_products', `product_id = '${cocoaId}'`);
    await hear(await overhear(() => list(false)));
    expect([(await readListing())?.is_active, await readCocoaStock()]).toEqual([0, 24]);
    // Nobody hands this event to the handlers; the cycle's pull brings it. `deleted_at` is still
    // null below because unlisting touched the listing and not the product.
    await list(true);
    await runSyncCycle('manual');
    expect([(await readListing())?.is_active, (await readCocoa())?.deleted_at]).toEqual([1, null]);
  });

  it('that is retired loses its stock', async () => {
    await onProductDelete({ id: cocoaId });
    expect([(await readCocoa())?.is_active, await readCocoaStock()]).toEqual([0, 0]);
  });
});

it.each([
  ['a later figure of the floor', { location_id: floorId, timestamp: LATER }, 5],
  ['an earlier one', { location_id: floorId, timestamp: '2001-01-01T00:00:00Z' }, 24],
  ['a figure of another place', { location_id: 'warehouse', timestamp: LATER }, 24],
  ['a figure of no place', { timestamp: LATER }, 24],
])('the floor after %s', async (_what, event, quantity) => {
  await onInventoryUpdate({ id: cocoaId, ...event, changes: { location_quantity: 5 } });
  const floor = await readRow('inventory_balances', `product_id = '${cocoaId}' AND location_id = '${floorId}'`);
  // The balance row and the product's copy of it are written by separate statements, so both are
  // checked.
  expect([floor?.quantity_base, (await readCocoa())?.stock_quantity]).toEqual([quantity, quantity]);
});

it('moves a balance by a cheque once it is cleared, and never by another outlet’s row', async () => {
  const row = { id: 'c1', customer_id: customerId, store_id: storeId, type: 'cheque', amount_cents: -500 };
  const balances = [];
  // Only 'cleared' moves the balance, and its repeat has the same id, so -500 doesn't become
  // -1000.
  for (const status of ['pending', 'deposited', 'cleared', 'cleared']) {
    await onCreditUpdate({ changes: { ...row, cheque_details: { status } } });
    balances.push(await readBalance());
  }
  expect(balances).toEqual([0, 0, -500, -500]);
  await onCreditUpdate({ changes: { ...row, id: 'c2', type: 'payment', store_id: 'second' } });
  expect(await readBalance()).toBe(-500);
});

it('gives an online sale a row in the till’s book, unless it was deleted', async () => {
  const sale = { store_id: storeId, channel: 'online_b2c', total_cents: 700, items: [{ id: 'l1', quantity: 1 }] };
  // This sale has a total too, so `deleted_at` alone keeps it out of `transactions`.
  await onSaleUpdate({ id: 'gone', changes: { ...sale, items: [], deleted_at: LATER } });
  await onSaleUpdate({ id: 'online', changes: sale });
  // The event names no payment method or status, hence 'cod' and 'pending'.
  expect(await readRows('SELECT id, payment_method, payment_status, total_cents, synced FROM transactions')).toEqual([
    { id: 'online', payment_method: 'cod', payment_status: 'pending', total_cents: 700, synced: 1 },
  ]);
  expect(await readRows('SELECT sale_id FROM sale_items')).toEqual([{ sale_id: 'online' }]);
});

describe('a catch-up', () => {
  // The number gives both the id and the second of the timestamp, so it has to stay below 60.
  const shelf = (n: number, name = `Shelf ${n}`, version = 1) => ({
    table: 'product_categories',
    rowId: `s${n}`,
    data: { store_id: storeId, name, version },
    timestamp: `2026-01-01T00:00:${String(n).padStart(2, '0')}Z`,
  });
  const readShelves = () => readRows('SELECT name FROM product_categories');

  it('stops at an event that fails, and keeps those before it', async () => {
    await withDbTransaction((db) =>
      db.execAsync(`CREATE TRIGGER spoil BEFORE INSERT ON product_categories WHEN NEW.id = 's29'
        BEGIN SELECT RAISE(ABORT, 'spoiled'); END`),
    );
    const cursor = vi.spyOn(socketService, 'persistAppliedCatchupCursor');
    await onCatchUp({ events: Array.from({ length: 60 }, (_, n) => shelf(n)) });
    // Shelves 0 to 28 make 29 rows. The cursor stops at second 28, so the failed event doesn't
    // count as applied, and nothing after it is written.
    expect(await readShelves()).toHaveLength(29);
    expect(cursor).toHaveBeenCalledExactlyOnceWith('2026-01-01T00:00:28Z');
  });

  it('writes pages in their order, and nothing older than what is here', async () => {
    // `s0` comes last in a long page, so if the second page didn't wait, 'First' would overwrite
    // it. In order, 'Second' replaces 'First' at the equal version 2, and 'Long ago' is refused
    // for its version 1.
    const long = [...Array.from({ length: 30 }, (_, n) => shelf(n + 1)), shelf(0, 'First', 2)];
    await Promise.all([
      onCatchUp({ events: long, hasMore: true }),
      onCatchUp({ events: [shelf(0, 'Second', 2), shelf(0, 'Long ago', 1)] }),
    ]);
    expect(await readRow('product_categories', "id = 's0'")).toMatchObject({ name: 'Second' });
  });

  it('that the server can’t serve leaves the outlet to be downloaded anew', async () => {
    await onBootstrapRequired({ cursor: 'c1' });
    // An event without a cursor counts as another attempt but must not wipe the 'c1' already
    // noted.
    await onBootstrapRequired({});
    expect(await getSyncRecoveryState(storeId)).toMatchObject({
      mode: 'bootstrap_required',
      code: 'CURSOR_PAST_RETENTION',
      blockedCursor: 'c1',
      attempts: 2,
    });
  });
});
