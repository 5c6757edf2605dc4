/*
 * Starts a real test server on a folder of data, copies that folder, lets tills go on working,
 * then starts the server from the older copy and checks that the tills bring back what it lost.
 * The usual path is to open tills, call copyFolder, do work that the copy won't hold, restart with
 * fromCopy, sync the tills in a chosen order, and compare server.store with the rows on the tills.
 * A till is called with a function, which then runs as that device, so the order of these calls
 * decides what the server hears first. The folder and the server are shared module variables, and
 * restart replaces the server, so helpers must read them when they run.
 */
import { cpSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest';
import { onTurn } from '@/db/on-turn';
import { useTestDb } from '@/db/testing';
import { secureStorage } from '@/lib/access/secure-storage';
import { newId } from '@/lib/ids';
import { setOutletBasePrice } from '@/services/catalog/outlet-price';
import { updateProduct } from '@/services/catalog/product-service/update';
import { updateCustomer } from '@/services/customers/update';
import { runQuickFixAction } from '@/services/device/quick-fix';
import { restoreDeviceFromServer } from '@/services/device/restore-from-server';
import { installSyncEngine } from '@/services/local-write/sync-calls';
import { assignTransaction } from '@/services/orders/assign-sale';
import { collectCodPayment } from '@/services/orders/payment';
import { commitShortPick } from '@/services/orders/short-pick';
import { markOrderDelivered } from '@/services/orders/stages';
import { recordCustomerPaymentWithAllocations } from '@/services/receivables';
import { cocoaFor, readBalance, readCocoaStock, readSale, sell } from '@/services/sales/testing';
import { loadUndoSaleScreenInput, postUndoSale } from '@/services/sales/undo';
import { getTill, provideTill } from '@/stores/till';
import '@/services/session';
import { createProduct } from '@/services/stock/new-product';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { readRow, readRows } from '@/services/sync/background-sync/pull/testing';
import { storeService } from '@/services/sync/store';
import { useAuthStore } from '@/stores/auth-store';
import { allAnswered, switchEvatOn } from '../server/fiscal/testing';
import { signIn } from '../server/test-client';
import { startTestServer, type TestServer, TINY } from '../server/testing';
import { goOnline } from './offline';
import { type Person, takeOver } from './take-over';
import { openTill, type Till } from './tills';
import { touched } from './touched';

const { storeId, customerId, owner, products } = TINY;
const soap = products[2];

useTestDb();

let folder: string;
/**
 * A restart puts another instance here. Read server.store anew after it, as a store kept from
 * before belongs to the stopped server.
 */
let server: TestServer;
const at = (name: string) => join(folder, name);

beforeEach(async () => {
  for (const level of ['log', 'info', 'warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue();
  folder = mkdtempSync(join(tmpdir(), 'restored-'));
  server = await startTestServer({ dataFolder: at('data') });
});
afterEach(async () => {
  // This store is module-wide state, so a user left in it would still be signed in when the next
  // test begins.
  useAuthStore.setState({ user: null });
  // The server works in the folder that the next line deletes, so it has to stop first.
  await server.stop();
  rmSync(folder, { recursive: true });
});

/** Nothing is written meanwhile. */
const copyFolder = () => cpSync(at('data'), at('copy'), { recursive: true });

/**
 * Without options the next server goes on with the same data. With fromCopy the data is first
 * swapped for the copy, and with fresh it is deleted. If both are given, fresh wins, because its
 * deletion runs last.
 */
async function restart({ fromCopy = false, fresh = false, hoursBehind = 0 } = {}): Promise<void> {
  // Read while the old server's address is at hand and used again below, so that tills opened
  // before the restart find the new server where the old one was.
  const port = Number(new URL(server.url).port);
  await server.stop();
  if (fromCopy) {
    // Copying into a folder that exists would leave files written since the copy beside the old
    // ones, so the data is removed first. The copy itself stays, and a test can go back to it more
    // than once.
    rmSync(at('data'), { recursive: true });
    cpSync(at('copy'), at('data'), { recursive: true });
  }
  if (fresh) rmSync(at('data'), { recursive: true });
  // Worked out at each call, so the server's clock runs on at normal speed but stays behind: one
  // hour is 3,600,000 milliseconds.
  const now = () => new Date(Date.now() - hoursBehind * 3_600_000);
  server = await startTestServer({ dataFolder: at('data'), port, now });
  // The first request finds out that the old server's connections are closed.
  await fetch(server.url).catch(() => {});
}

const sync = () => runSyncCycle('manual');
/**
 * The error is read along with the type, so a failed comparison with an empty list shows what is
 * still waiting and why it was held back.
 */
const readUnsent = () => readRows("SELECT entity_type, last_error FROM sync_queue WHERE sync_status <> 'synced'");

/** Two tins each on account, by both tills, as the server and both tills have them. */
async function expectBothSales(tills: Till[], ids: string[]): Promise<void> {
  // The tills go round twice. In the first round the first till syncs before the second has sent
  // its sale again, so it can get that sale only in the next round.
  for (const till of [...tills, ...tills]) await till(sync);
  // The order in which sales return doesn't matter, hence the sorting. The whole list is compared,
  // so a sale that is there twice fails as surely as one that is missing.
  expect(
    server.store
      .all('sales')
      .map(({ id }) => id)
      .sort(),
  ).toEqual([...ids].sort());
  // Each sale puts 1000 cents on the account: three ids give 3000, and a sale that was booked
  // twice would make it 4000.
  expect(server.store.get('customers', customerId)?.credit_balance_cents).toBe(ids.length * 1000);
  for (const till of tills) {
    const books = await till(async () => ({
      sales: (await Promise.all(ids.map(readSale))).map((sale) => sale?.total_cents),
      balance: await readBalance(),
      cocoa: await readCocoaStock(),
      unsent: await readUnsent(),
    }));
    // Stock starts at 24 tins and each sale takes two, so three sales leave 18. The queue has to
    // be empty too: right figures with a change still waiting aren't enough.
    expect(books).toEqual({
      sales: ids.map(() => 1000),
      balance: ids.length * 1000,
      cocoa: 24 - 2 * ids.length,
      unsent: [],
    });
  }
}

/**
 * The server has the sale by the time the id is returned. A copy made before this call therefore
 * lacks the sale, and one made after it holds it.
 */
const sellAndSync = async () => {
  const id = await sell(cocoaFor(1000, 'on_account'));
  await sync();
  return id;
};

// Several servers and many sync cycles run in one test, which can take longer than the default
// limit of Vitest.
describe('a server that comes back from a copy', { timeout: 60_000 }, () => {
  // Each case is a title and a step that runs after the server is back from its copy and before
  // the tills sync for the comparison. The first case does nothing there, so it shows the plain
  // course.
  it.each<[string, (tills: Till[]) => Promise<unknown>]>([
    ['at the next sync', async () => {}],
    [
      'also where somebody signs in and downloads before that',
      async ([first]) => first?.(() => storeService.downloadAndBootstrapStore(storeId, { force: true })),
    ],
    [
      'also where that is done with a session that has run out',
      async ([first]) =>
        first?.(async () => {
          // Replaces the till's token just before the download, so that the download is asked for
          // with a session that no sign-in has given out.
          await secureStorage.setAuthToken('ran out');
          await storeService.downloadAndBootstrapStore(storeId, { force: true });
        }),
    ],
    [
      'also when others have worked on before the till comes',
      async ([, second]) => {
        // These hundred changes have nothing to do with the sales but make the history of the
        // restored server longer. A till that only looked for a history shorter than the one it
        // knew might then miss that the server is an older one.
        for (let count = 0; count < 100; count += 1)
          server.store.change({}, (write) => write.put('customers', { id: TINY.walkInId, notes: `${count}` }));
        await second?.(sync);
      },
    ],
    ['also after another restart', () => restart()],
  ])('gets every sale again, once, %s', async (_, meanwhile) => {
    const tills = [await openTill(server, 'first'), await openTill(server, 'second')] as const;
    // This sale is in the copy and must not be doubled when the tills send again. The two below
    // come after the copy, one from each till, and have to return.
    const before = await tills[0](sellAndSync);
    copyFolder();
    const lost = [await tills[0](sellAndSync), await tills[1](sellAndSync)];
    // The first till now also fetches the sale of the second, so it goes into the restart knowing
    // a sale that it didn't make.
    await tills[0](sync);
    await restart({ fromCopy: true });
    // Proves that the loss has happened. Without this check the test could pass on a server that
    // still had all three sales.
    expect(server.store.all('sales')).toHaveLength(1);
    await meanwhile([...tills]);
    await expectBothSales([...tills], [before, ...lost]);
  });

  it('on a machine whose clock is behind gets what the old one took last', async () => {
    const tills = [await openTill(server, 'first'), await openTill(server, 'second')];
    const ids = [await tills[0]?.(sellAndSync)];
    copyFolder();
    ids.push(await tills[1]?.(sellAndSync));
    // The new server's time is an hour earlier than the time at which the old one took the second
    // sale, so what is new can't be told by comparing the two clocks.
    await restart({ fromCopy: true, hoursBehind: 1 });
    await expectBothSales(tills, ids.map(String));
  });

  it('takes a price that is typed on a catalog’s page, and the next one', async () => {
    copyFolder();
    await restart({ fromCopy: true });
    const office = await signIn(server, owner, { storeId });
    // No till takes part here. Each round reads the version that the restored server gives now and
    // sends it back with the price, so the second write builds on the version that the first one
    // left.
    for (const price_cents of [700, 800]) {
      const { version } = await office.get(`/products/${soap.id}`);
      expect(await office.put(`/products/${soap.id}`, { version, price_cents })).toMatchObject({ price_cents });
    }
  });

  it('that is put back later than a restart gets what came before and after it', async () => {
    const till = await openTill(server, 'first');
    copyFolder();
    // Both sales are later than the copy, but a plain restart lies between them. The till has to
    // return what it sent to two runs of the server, not just to the last one.
    const lost = [await till(sellAndSync)];
    await restart();
    lost.push(await till(sellAndSync));
    await restart({ fromCopy: true });
    await expectBothSales([till], lost);
  });

  // The numbers are the places of the tills in the order they sync after the restart. With [1, 0]
  // the later edit arrives first, and the earlier one that follows must not replace it.
  it.each([{ order: [0, 1] }, { order: [1, 0] }])(
    'keeps the later of two edits when tills return them in the order $order',
    async ({ order }) => {
      const tills = [await openTill(server, 'first', owner), await openTill(server, 'second', owner)] as const;
      copyFolder();
      const newId = await tills[0](async () => {
        // Only this edit sets the town, and the later one changes just the name. The right end is
        // a mix of both, 'Later' in 'Tema', so neither till's record may simply replace the
        // other's.
        await updateCustomer(customerId, touched({ name: 'Earlier', town: 'Tema' }));
        await setOutletBasePrice({ storeId, productId: soap.id, priceCents: 700 });
        const { id } = await createProduct({ storeId, name: 'New', priceCents: 500 });
        await sync();
        return id;
      });
      // The sync comes before the edits so that they are made on top of the first till's work. The
      // second till also needs the new product before it can rename it.
      await tills[1](async () => {
        await sync();
        await updateCustomer(customerId, touched({ name: 'Later' }));
        await setOutletBasePrice({ storeId, productId: soap.id, priceCents: 800 });
        await updateProduct(newId, touched({ name: 'New, renamed', priceCents: 600 }));
        await sync();
      });
      await restart({ fromCopy: true });
      // With [1, 0] the second till offers its change of the new product while the restored server
      // doesn't know that product yet. The second round comes after the first till has returned
      // it.
      for (const index of [...order, ...order]) await tills[index]?.(sync);
      // The change of a product that wasn't there yet is offered again after a while.
      await tills[1](() =>
        onTurn('test', (db) => db.runAsync("UPDATE sync_queue SET last_conflict_at = '2026-01-01T00:00:00.000Z'")),
      );
      // The second till goes first because its held change has to reach the server before the
      // first till syncs and is read.
      for (const till of [tills[1], tills[0]]) {
        const seen = await till(async () => {
          await sync();
          return {
            customer: await readRow('customers', `id = '${customerId}'`),
            price: await readRow('store_product_sell_options', `product_id = '${soap.id}'`),
            made: await readRow('products', `id = '${newId}'`),
            madeUnit: await readRow('product_uom_stacks', `product_id = '${newId}'`),
            unsent: await readUnsent(),
          };
        });
        // The price of 800 and the unit price of 600 come from the second till's edits. An empty
        // array matches only an empty array here, so nothing may be left waiting.
        expect(seen).toMatchObject({
          customer: { name: 'Later', town: 'Tema' },
          price: { sell_price_cents: 800 },
          made: { name: 'New, renamed' },
          madeUnit: { sell_price_cents: 600 },
          unsent: [],
        });
      }
      expect(server.store.get('customers', customerId)).toMatchObject({ name: 'Later', town: 'Tema' });
    },
  );

  it('twice keeps the later edit, though the earlier one came back last the first time', async () => {
    const tills = [await openTill(server, 'first', owner), await openTill(server, 'second', owner)] as const;
    copyFolder();
    // The index pairs name and till: the first writes 'Earlier', the second 'Later'. Each syncs
    // before its edit, so the second edit is made knowing the first.
    for (const [index, name] of ['Earlier', 'Later'].entries())
      await tills[index]?.(async () => {
        await sync();
        await updateCustomer(customerId, touched({ name }));
        await sync();
      });
    // Both passes go back to the same copy. In the second, the tills arrive with whatever the
    // first return has left in their records, which must not turn the order of the edits round.
    for (const _time of ['once', 'twice']) {
      await restart({ fromCopy: true });
      // The second till comes first, so 'Earlier' is the last to arrive and would win if the
      // server went by arrival.
      for (const till of [tills[1], tills[0]]) await till(sync);
      expect(server.store.get('customers', customerId)?.name).toBe('Later');
    }
  });

  it('keeps what was edited since, though a till takes a payment by the record that was lost', async () => {
    const [editor, collector] = [await openTill(server, 'first', owner), await openTill(server, 'second')];
    copyFolder();
    // Changed on the server itself, so no till has this edit to send again. The collector fetches
    // it and takes the payment by a record that the copy doesn't hold.
    server.store.change({}, (write) => write.put('customers', { id: customerId, town: 'Lost' }));
    await collector(async () => {
      await sync();
      const payment = { storeId, customerId, amountCents: 400, type: 'payment', recordedBy: TINY.cashier.id } as const;
      await recordCustomerPaymentWithAllocations(payment);
    });
    await restart({ fromCopy: true });
    await editor(async () => {
      // The editor changes the name without syncing first, and its edit is on the restored server
      // before the collector's payment gets there.
      await updateCustomer(customerId, touched({ name: 'Later' }));
      await sync();
    });
    await collector(sync);
    // Nothing was owed, so a payment of 400 takes the balance to -400. Both halves count: the
    // payment must arrive and must not bring the old name with it.
    expect(server.store.get('customers', customerId)).toMatchObject({ name: 'Later', credit_balance_cents: -400 });
  });

  it('keeps it too where a till that has only sent its lost payment again takes the next one', async () => {
    const [editor, collector] = [await openTill(server, 'first', owner), await openTill(server, 'second')];
    copyFolder();
    const payment = { storeId, customerId, amountCents: 400, type: 'payment', recordedBy: TINY.cashier.id } as const;
    const collect = () => recordCustomerPaymentWithAllocations(payment);
    await collector(async () => {
      await collect();
      await sync();
    });
    await restart({ fromCopy: true });
    await editor(async () => {
      await updateCustomer(customerId, touched({ name: 'Later' }));
      await sync();
    });
    // Pulling and downloading fail with 503 while sending still works. The collector can return
    // its lost payment but doesn't learn of the new name, so the next payment is again taken by
    // the old record.
    server.faults.always(/^\/(sync\/pull|stores\/.*\/bootstrap)/, { kind: 'status', status: 503 });
    await collector(async () => {
      // A cash sale leaves the customer's account alone, which is why the balance at the end holds
      // just the two payments: 2 × -400 = -800.
      await sell(cocoaFor(1000, 'cash'));
      await sync();
      await collect();
    });
    server.faults.clear();
    await collector(sync);
    expect(server.store.get('customers', customerId)).toMatchObject({ name: 'Later', credit_balance_cents: -800 });
  });

  it('asks whose words hold where a till edits the record that was lost, and somebody has edited it since', async () => {
    const tills = [await openTill(server, 'first', owner), await openTill(server, 'second', owner)] as const;
    copyFolder();
    server.store.change({}, (write) => write.put('customers', { id: customerId, town: 'Lost' }));
    await tills[1](async () => {
      await sync();
      // Made on the record with the town 'Lost', which is gone after the restart. Unlike the
      // payments above, this is an edit of the record's own words.
      await updateCustomer(customerId, touched({ notes: 'Closed on Fridays' }));
    });
    await restart({ fromCopy: true });
    await tills[0](async () => {
      await updateCustomer(customerId, touched({ name: 'Later' }));
      await sync();
    });
    await tills[1](sync);
    expect(server.store.get('customers', customerId)?.name).toBe('Later');
    // The two edits touch different fields, yet the till's edit isn't merged in. It stays in the
    // queue, as the only row there, with the conflict as its error.
    expect(await tills[1](readUnsent)).toMatchObject([{ entity_type: 'customers', last_error: 'Version conflict' }]);
  });

  it('keeps what was edited since, though its history is cut before a till returns a payment', async () => {
    const [editor, collector] = [await openTill(server, 'first', owner), await openTill(server, 'second')];
    copyFolder();
    await collector(async () => {
      const payment = { storeId, customerId, amountCents: 400, type: 'payment', recordedBy: TINY.cashier.id } as const;
      await recordCustomerPaymentWithAllocations(payment);
      await sync();
    });
    await restart({ fromCopy: true });
    await editor(async () => {
      await updateCustomer(customerId, touched({ name: 'Later' }));
      await sync();
    });
    // The cut has to fall between the editor's sync and the collector's. The payment then meets a
    // server that can't look up in its history that the name was changed.
    server.store.compact();
    await collector(sync);
    expect(server.store.get('customers', customerId)).toMatchObject({ name: 'Later', credit_balance_cents: -400 });
  });

  it('is told the right balance also where a payment comes before the sale of another till', async () => {
    const [seller, collector] = [await openTill(server, 'first'), await openTill(server, 'second')];
    copyFolder();
    await seller(sellAndSync);
    await collector(async () => {
      await sync();
      const payment = { storeId, customerId, amountCents: 400, type: 'payment', recordedBy: TINY.cashier.id } as const;
      await recordCustomerPaymentWithAllocations(payment);
      await sync();
    });
    await restart({ fromCopy: true });
    // The collector goes first, so the payment reaches the server while the sale is still missing
    // from it. The second round lets each till fetch what the other has returned.
    for (const till of [collector, seller, collector, seller]) await till(sync);
    // The sale of 1000 less the payment of 400 leaves 600, whichever of the two the server hears
    // of first.
    for (const till of [collector, seller]) expect(await till(readBalance)).toBe(600);
  });

  it('charges for what was delivered, though it has lost the decision that some was missing', async () => {
    const [packer, other] = [await openTill(server, 'first', owner), await openTill(server, 'second', owner)];
    const later = { fulfillmentMode: 'deliver_later', fulfillment_mode: 'deliver_later' };
    const id = await packer(async () => {
      const order = await sell(cocoaFor(1000, 'cod', 1000, later));
      await sync();
      return order;
    });
    // The copy has the open order of two tins but none of what follows: the short pick, the money
    // and the delivery.
    copyFolder();
    await packer(async () => {
      const itemId = String((await readRow('sale_items', `sale_id = '${id}'`))?.id);
      // One of the two tins is handed over. The line's id comes from the till's own row, as the
      // short pick is recorded for each line of the order.
      const lines = [{ itemId, fulfilledSelectedQuantity: 1 }];
      await commitShortPick({ storeId, saleId: id, lines, marketplace: false, online: true });
      await collectCodPayment({ storeId, saleId: id, isPos: true, tender: 'cash' });
      await markOrderDelivered({ storeId, saleId: id, actorId: owner.id, isPos: true });
      await sync();
    });
    await restart({ fromCopy: true });
    for (const till of [packer, other, packer, other]) await till(sync);
    // The balance is settled and 23 tins are left, 24 less the one delivered. A stock of 22 would
    // mean that both tins were booked although one was missing.
    for (const till of [packer, other])
      expect(await till(async () => [await readBalance(), await readCocoaStock(), await readUnsent()])).toEqual([
        0,
        23,
        [],
      ]);
  });

  it('takes a return of goods whose hand-over it has lost, though a colleague had called the order off', async () => {
    const [giver, other] = [await openTill(server, 'first', owner), await openTill(server, 'second', owner)];
    // Reads the sale as the till that runs it knows it, so the same call can end differently on
    // two tills. Both options concern the whole sale, so there are no lines to pick.
    const undo = async (saleId: string, option: 'cancel_whole_order' | 'return_everything') => {
      const actor = { role: 'owner', userId: owner.id, name: 'Owner' };
      const sale = await loadUndoSaleScreenInput({ storeId, saleId, actor });
      if (!sale) throw new Error('no sale');
      const answers = { option, picks: [], refundMethod: 'cash', reasonCode: 'wrong_item' };
      const approval = { userId: owner.id, role: 'owner', label: 'Owner' } as const;
      await postUndoSale(storeId, { undoId: newId(), sale, answers, approval });
    };
    const later = { fulfillmentMode: 'deliver_later', fulfillment_mode: 'deliver_later' };
    const id = await giver(async () => {
      const order = await sell(cocoaFor(1000, 'on_account', 1000, later));
      await sync();
      return order;
    });
    await other(async () => {
      await sync();
      await undo(id, 'cancel_whole_order');
      await sync();
    });
    copyFolder();
    await giver(async () => {
      // The giver hasn't synced since the colleague cancelled, so its till still has an open order
      // to deliver. The copy was made in between and holds the cancellation without the hand-over.
      await markOrderDelivered({ storeId, saleId: id, actorId: owner.id, isPos: true });
      await sync();
    });
    expect(server.store.get('sales', id)?.fulfillment_status).toBe('delivered');
    await restart({ fromCopy: true });
    // The restored server is back at the cancellation, while the giver's till knows that the goods
    // went out and can therefore take them back.
    expect(server.store.get('sales', id)?.lifecycle_status).toBe('cancelled');
    await giver(async () => {
      await undo(id, 'return_everything');
      await sync();
    });
    expect(server.store.get('sales', id)?.lifecycle_status).toBe('returned');
    for (const till of [giver, other, giver]) {
      await till(sync);
      const books = await till(async () => [await readBalance(), await readCocoaStock(), await readUnsent()]);
      // After the full return nothing is owed and all 24 tins are there. Booking both the
      // cancellation and the return would give more than 24.
      expect(books).toEqual([0, 24, []]);
    }
  });

  it('books the goods and the cashier of a sale that a colleague has touched, whoever comes back first', async () => {
    const [seller, colleague] = [await openTill(server, 'first'), await openTill(server, 'second', owner)];
    copyFolder();
    const id = await seller(sellAndSync);
    await colleague(async () => {
      await sync();
      await assignTransaction(id, owner.id);
      await sync();
    });
    // Kept before the restart, which replaces the store, so that the cashier can be compared with
    // the one on record before the loss.
    const before = server.store.get('sales', id);
    await restart({ fromCopy: true });
    // The colleague comes first, so the server hears of the sale from a till that only assigned
    // it, before the till that sold the goods has returned.
    for (const till of [colleague, seller, colleague, seller]) await till(sync);
    expect(server.store.get('sales', id)).toMatchObject({ recorded_by: before?.recorded_by });
    for (const till of [colleague, seller]) expect(await till(readCocoaStock)).toBe(22);
  });

  it('gives sales that come again, in another order, the tax invoices that their customers have', async () => {
    switchEvatOn(server);
    const tills = [await openTill(server, 'first'), await openTill(server, 'second')];
    const readInvoices = async () => {
      await allAnswered(server);
      // Sorted by sale, so that the lists from before and after can be compared place by place
      // although the invoices were made in another order.
      return server.store.all('fiscal_events').sort((a, b) => String(a.sale_id).localeCompare(String(b.sale_id)));
    };
    copyFolder();
    for (const till of tills) await till(sellAndSync);
    const before = await readInvoices();
    await restart({ fromCopy: true });
    // The sales return in the opposite order. A server that numbered them afresh as they came
    // would swap their invoice numbers.
    for (const till of tills.reverse()) await till(sync);
    const after = await readInvoices();
    const numbersOf = (invoices: typeof after) =>
      invoices.map((one) => [one.sale_id, one.invoice_number, one.signature]);
    expect(numbersOf(after)).toEqual(numbersOf(before));
    for (const [at, { stamped_at }] of after.entries())
      expect(String(stamped_at) < String(before[at]?.stamped_at)).toBe(true);
  });

  it('gets what somebody sold who was hired since, once the owner signs in at the till', async () => {
    const till = await openTill(server, 'first', owner);
    copyFolder();
    const hire = { firstName: 'Esi', lastName: 'Boateng', phone: '+233240000077', passcode: '482913', role: 'cashier' };
    const office = await signIn(server, owner);
    await office.post(`/stores/${storeId}/staff/create-member`, hire);
    // The server gave out the id when the cashier was hired, so it is looked up by phone. This
    // happens after the copy, and the restored server therefore doesn't know this person.
    const { id } = server.store.having('users', 'phone', hire.phone)[0] ?? {};
    const take = async (person: Person) => {
      await takeOver(server, person);
      goOnline(server.url);
    };
    const sold = await till(async () => {
      await take({ ...TINY.cashier, ...hire, id: String(id) });
      return sellAndSync();
    });
    expect(server.store.get('sales', sold)).toBeDefined();
    await restart({ fromCopy: true });
    await till(async () => {
      // Another cashier syncs first, and the queue isn't checked at that point. It has to be empty
      // only after the owner has signed in and synced twice.
      await take(TINY.cashier);
      await sync();
      await take(owner);
      await sync();
      await sync();
      expect(await readUnsent()).toEqual([]);
    });
    expect(server.store.all('sales')).toMatchObject([{ id: sold }]);
    expect(server.store.get('customers', customerId)?.credit_balance_cents).toBe(1000);
  });

  it('gets what a till had sent before it was repaired', async () => {
    const till = await openTill(server, 'first');
    const tills = [till, await openTill(server, 'second')];
    copyFolder();
    const sold = await till(sellAndSync);
    // The repair falls between sending the sale and losing it. Whatever it does to the till's
    // data, the till must still be able to send that sale again.
    await till(async () => {
      goOnline(server.url);
      expect(await runQuickFixAction('repair_device')).toEqual({ ok: true });
    });
    await restart({ fromCopy: true });
    await expectBothSales(tills, [sold]);
  });

  it('gets the sales also where the till is restored from it with a cart open', async () => {
    const till = await openTill(server, 'first', owner);
    copyFolder();
    const sold = await till(sellAndSync);
    await restart({ fromCopy: true });
    const cart = getTill();
    if (!cart) throw new Error('no cart');
    // Keeps the till as it is but has it always answer that a sale is under way, so the restore
    // has to cope with an open cart.
    provideTill({ ...cart, isMidSale: () => true });
    // The test doesn't call sync after the restart. The sale can return only through what the
    // restore itself sets going, for which it needs an engine.
    installSyncEngine(runSyncCycle);
    // Registered before the restore runs, so the cart and the engine are put back even if the test
    // fails. Both are module-wide and would reach later tests.
    onTestFinished(() => {
      provideTill(cart);
      installSyncEngine(null);
    });
    await till(async () => {
      await takeOver(server, owner);
      goOnline(server.url);
      await restoreDeviceFromServer(storeId);
    });
    expect(server.store.all('sales')).toMatchObject([{ id: sold }]);
  });
});

it('a merchant begun anew gets nothing of the one before', async () => {
  const till = await openTill(server, 'first');
  await till(sellAndSync);
  // The data is deleted instead of being swapped for a copy, so this server isn't an older state
  // of the one the till knew. Sending the sale again would be wrong here.
  await restart({ fresh: true });
  await till(sync);
  // The plain restart keeps the new merchant's data. It checks that the till doesn't take this
  // second change of server for a reason to return the old sale.
  await restart();
  await till(sync);
  expect(server.store.all('sales')).toEqual([]);
  expect(await till(() => readRows('SELECT id FROM sales'))).toEqual([]);
});
