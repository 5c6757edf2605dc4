/*
 * Runs several tills against one test server and checks that outlet settings, sample data, the
 * product limit of personal accounts and the stock badge come out the same on both sides. A test
 * opens its tills one after another, and each till is a function that runs a callback as that
 * device. The tills share the server and the auth store, so what one sends shows on another only
 * once that other has synced. Most expectations about several tills therefore come after
 * expectInStepWithServer, which syncs first and then looks for leftovers. Role changes are written
 * straight into the server's store, past the till's own database.
 */
import { describe, expect, it } from 'vitest';
import { withDbTransaction } from '@/db/db-queue';
import { updateProduct } from '@/services/catalog/product-service/update';
import { stockBadge } from '@/services/device/badges';
import { demoDataService } from '@/services/device/sample-data';
import { writeLocally } from '@/services/local-write';
import { installSyncEngine } from '@/services/local-write/sync-calls';
import { cocoaFor, sell, withOpenTill } from '@/services/sales/testing';
import {
  loadStoreSettings,
  saveCashierEndShift,
  saveRefreshInterval,
  saveRenderWeekday,
} from '@/services/settings/store-settings';
import { getInventoryStats } from '@/services/stock/inventory-list';
import { createProduct } from '@/services/stock/new-product';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { readRow, readRows } from '@/services/sync/background-sync/pull/testing';
import { storeService } from '@/services/sync/store';
import { useAuthStore } from '@/stores/auth-store';
import { TINY } from '../server/testing';
import { expectNoDrift } from './drift';
import { goOffline, goOnline } from './offline';
import { openTill } from './tills';
import { touched } from './touched';

const { storeId, owner } = TINY;
const server = withOpenTill();
const sync = () => runSyncCycle('manual');

const becomeCashier = () =>
  server().store.change({}, (write) => write.put('store_members', { id: TINY.cashier.memberId, role: 'cashier' }));

/**
 * The user is set in the shared auth store before the till opens, so the till starts out as the
 * owner's. What comes back takes a callback and passes on its result, as the tests do with the id
 * of a sale.
 */
function ownersTill(name: string) {
  useAuthStore.setState({ user: { id: owner.id, username: 'owner', phone: owner.phone, role: 'owner' } });
  return openTill(server(), name, owner);
}

/**
 * Must run inside a till's callback, because it reads that till's queue. last_error is selected
 * beside the type so that a failing test prints why a row got stuck, not merely that one did.
 */
async function expectInStepWithServer(): Promise<void> {
  await sync();
  expect(await readRows("SELECT entity_type, last_error FROM sync_queue WHERE sync_status != 'synced'")).toEqual([]);
  await expectNoDrift(storeId);
}

describe('the outlet’s settings', () => {
  it('reach every till, and what one saves offline undoes nothing of the other’s', async () => {
    // Zero is a falsy threshold, so a default applied with a plain truth test on the way to a till
    // would replace it and fail the match at the end.
    server().store.change({}, (write) => write.put('store_settings', { store_id: storeId, low_stock_threshold: 0 }));
    const [front, back] = [await ownersTill('front'), await ownersTill('back')];
    // The back till saves two settings that the front till never touches. If a till sent its whole
    // row and not just what changed, one of the two would overwrite the other's values with stale
    // ones.
    await back(async () => {
      goOffline();
      await saveRefreshInterval(storeId, 15);
      await saveRenderWeekday(storeId, 0);
    });
    await front(async () => {
      // Syncing after each value sends three separate changes and not one merged one. The last is
      // false, which is what both tills must show in the end.
      for (const enabled of [false, true, false]) {
        await saveCashierEndShift(storeId, enabled);
        await expectInStepWithServer();
      }
    });

    // Back goes first so that its offline changes reach the server before front syncs. In the
    // other order front would be checked for 15 and 0 before the server had them.
    for (const till of [back, front]) {
      await till(async () => {
        await expectInStepWithServer();
        expect(await loadStoreSettings(storeId)).toMatchObject({
          cash_up_enabled_for_cashiers: false,
          van_render_weekday: 0,
          bootstrap_interval_minutes: 15,
          low_stock_threshold: 0,
        });
      });
    }
  });

  it('are saved on a device that has no row for them yet', async () => {
    await withDbTransaction((db) => db.runAsync('DELETE FROM store_settings'));
    // Offline before the save, so no download can bring the missing row back and the save has to
    // create it itself.
    goOffline();
    await saveRenderWeekday(storeId, 2);
    // The second argument is an SQL condition, and 1 holds for any row.
    expect(await readRow('store_settings', '1')).toMatchObject({ van_render_weekday: 2 });
  });

  it('are not a cashier’s to change', async () => {
    becomeCashier();
    await saveCashierEndShift(storeId, false);
    await sync();
    expect(server().store.get('store_settings', storeId)?.cash_up_enabled_for_cashiers).toBeUndefined();
  });
});

describe('sample data', () => {
  // Looks the sample up in the server's store at the time of the call, so the data must have been
  // seeded and sent first. It goes by the is_demo mark at the server, not by what a till has
  // changed locally.
  const sampleLine = () => {
    const product = server()
      .store.all('products')
      .find((row) => row.is_demo);
    return { product_id: String(product?.id), product_name: 'Sample product', quantity: 1, unit_price_cents: 1000 };
  };
  // Each line costs 1000, so one extra line makes a total of 2000, paid in cash to the exact
  // amount.
  const sellSample = (...others: object[]) => {
    const total = 1000 * (1 + others.length);
    return sell(cocoaFor(total, 'cash', total, { cartItems: [sampleLine(), ...others] }));
  };
  // Cleared rows may stay in the table with deleted_at set, hence the condition.
  const idsIn = async (table: string) =>
    (await readRows(`SELECT id FROM ${table} WHERE deleted_at IS NULL`)).map(({ id }) => id);

  it.each(['online', 'offline'])(
    'goes %s with its sales, from every till; a sale with real goods stays',
    async (how) => {
      // A separate till seeds the data, so front and back both know it from the server and not
      // from their own work.
      await (await ownersTill('first'))(() => storeService.seedSampleData(storeId));
      const [front, back] = [await ownersTill('front'), await ownersTill('back')];
      const mixed = await front(async () => {
        await sellSample();
        // The spread comes first, so the real product's id replaces the sample's. The sale then
        // has one sample line and one real line, and the real one must keep the whole sale alive
        // with both lines.
        const kept = await sellSample({ ...sampleLine(), product_id: TINY.products[0].id });
        await sync();
        return kept;
      });
      // Back has to hold the sales already, otherwise the later check would not show that clearing
      // on front removes them here too.
      await back(sync);
      await front(async () => {
        // This sale has not been synced explicitly when the clearing starts. With the first one it
        // makes the two deleted transactions expected below; the mixed sale is not counted.
        await sellSample();
        if (how === 'offline') goOffline();
        expect(await demoDataService.shouldShowClearDemoButton(storeId)).toBe(true);
        expect(await demoDataService.clearDemoData(storeId)).toMatchObject({
          productsDeleted: 1,
          transactionsDeleted: 2,
        });
        goOnline(server().url);
      });

      for (const till of [front, back]) {
        await till(async () => {
          await expectInStepWithServer();
          expect([await idsIn('transactions'), await idsIn('sales')]).toEqual([[mixed], [mixed]]);
          expect(await readRows(`SELECT id FROM transaction_items WHERE transaction_id = '${mixed}'`)).toHaveLength(2);
          expect(await demoDataService.shouldShowClearDemoButton(storeId)).toBe(false);
        });
      }
    },
  );

  it('leaves a renamed sample and its sales on every till, also when neither was sent yet', async () => {
    await (await ownersTill('first'))(() => storeService.seedSampleData(storeId));
    const [front, back] = [await ownersTill('front'), await ownersTill('back')];
    // The id is taken before the rename. sellSample finds the same product again later, because
    // front is offline and the server still has it marked as a sample.
    const id = sampleLine().product_id;
    const sale = await front(async () => {
      goOffline();
      await updateProduct(id, touched({ name: 'Shea butter' }));
      const sold = await sellSample();
      goOnline(server().url);
      // The engine is installed just for the clearing, so that clearing can call for a sync while
      // the rename and the sale are still unsent. It is taken out even when the clearing fails, so
      // that it doesn't run on in later tests.
      installSyncEngine(runSyncCycle);
      await demoDataService.clearDemoData(storeId).finally(() => installSyncEngine(null));
      return sold;
    });
    for (const till of [front, back]) {
      await till(async () => {
        await expectInStepWithServer();
        expect(await idsIn('sales')).toEqual([sale]);
        // Renaming has made the sample an ordinary product: the mark is gone and the clearing
        // passed it by.
        expect(await readRow('products', `id = '${id}'`)).toMatchObject({ is_demo: 0, deleted_at: null });
      });
    }
  });

  it('takes no real sale along whose product a device calls a sample', async () => {
    const { id } = TINY.products[0];
    await (await ownersTill('front'))(async () => {
      const sale = await sell(cocoaFor(1000, 'cash'));
      const payload = {
        id,
        store_id: storeId,
        is_demo: true,
        description: 'Old',
        changed_fields: ['is_demo', 'description'],
      };
      // Queues the change directly, without the product service, so that the server is told that a
      // real product is a sample. The sale of it must survive the clearing that follows.
      await writeLocally({ reason: 'forged', tables: [] }, ({ enqueue }) =>
        enqueue({ entityType: 'products', entityId: id, operation: 'update', payload }),
      );
      await sync();
      await demoDataService.clearDemoData(storeId);
      expect(server().store.get('transactions', sale)?.deleted_at).toBeFalsy();
    });
  });

  it('stays when the server says that the person may not clear it', async () => {
    becomeCashier();
    await demoDataService.seedDemoData(storeId);
    // The refusal has to reach the caller, and the device must still have its seven products
    // afterwards. Removing them locally before the server's answer would fail the next check.
    await expect(demoDataService.clearDemoData(storeId)).rejects.toMatchObject({ statusCode: 403 });
    expect(await demoDataService.getDemoDataStatus(storeId)).toMatchObject({
      demoProductCount: 7,
      hasBeenCleared: false,
    });
  });
});

it('stops a personal account at 20 products of its own outlet until it has a photo ID', async () => {
  server().store.change({}, (write) => write.put('users', { id: TINY.cashier.id, account_kind: 'personal' }));
  useAuthStore.setState(({ user }) => ({ user: user && { ...user, account_kind: 'personal' } }));
  const add = (n: number) => createProduct({ storeId, catalogId: 'catalog', name: `Beads ${n}`, priceCents: 100 });
  // The outlet isn't the cashier's own yet, so nothing stops the additions. With three products to
  // begin with, n would run from 3 to 20, which is 18 more and 21 in all. Only the change of owner
  // below makes the same call fail.
  for (let n = TINY.products.length; n <= 20; n++) await add(n);
  await withDbTransaction((db) => db.runAsync('UPDATE stores SET owner_id = ?', [TINY.cashier.id]));
  await expect(add(20)).rejects.toThrow('Personal accounts can list up to 20 products without a photo ID.');
  server().store.change({}, (write) => write.put('identity_documents', { id: TINY.cashier.id }));
  await add(20);
});

it('keeps the stock badge right from the products that sales name', async () => {
  const [cocoa] = TINY.products;
  // A threshold of 22 lets one sale tip the product into low stock.
  await withDbTransaction((db) => db.runAsync('UPDATE products SET low_stock_threshold = 22 WHERE id = ?', [cocoa.id]));
  const stop = stockBadge.follow(storeId, () => {});
  const isRight = async () => {
    const { lowStock, outOfStock } = await getInventoryStats(storeId);
    // The badge follows a sale with a delay, so it is polled until it agrees with the counts taken
    // from the inventory.
    await expect.poll(() => stockBadge.read(storeId)).toEqual({ lowStockCount: lowStock, outOfStockCount: outOfStock });
    return lowStock + outOfStock;
  };
  const before = await isRight();
  await sell(cocoaFor(1000, 'cash'));
  expect(await isRight()).toBe(before + 1);
  // Eleven more sales take the product from low to out of stock. It leaves one count and enters
  // the other, so the sum stays at one above the start.
  for (let left = 22; left > 0; left -= 2) await sell(cocoaFor(1000, 'cash'));
  expect(await isRight()).toBe(before + 1);
  stop();
});
