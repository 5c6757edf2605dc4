import { describe, expect, it } from 'vitest';
import { withDbTransaction } from '@/db/db-queue';
import { stockBadge } from '@/services/device/badges';
import { demoDataService } from '@/services/device/sample-data';
import { cocoaFor, sell, withOpenTill } from '@/services/sales/testing';
import {
  loadStoreSettings,
  saveCashierEndShift,
  saveRefreshInterval,
  saveRenderWeekday,
} from '@/services/settings/store-settings';
import { getInventoryStats } from '@/services/stock/inventory-list';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { readRow, readRows } from '@/services/sync/background-sync/pull/testing';
import { storeService } from '@/services/sync/store';
import { useAuthStore } from '@/stores/auth-store';
import { TINY } from '../server/testing';
import { expectNoDrift } from './drift';
import { goOffline, goOnline } from './offline';
import { openTill } from './tills';

const { storeId, owner } = TINY;
const server = withOpenTill();
const sync = () => runSyncCycle('manual');

const becomeCashier = () =>
  server().store.change({}, (write) => write.put('store_members', { id: TINY.cashier.memberId, role: 'cashier' }));

function ownersTill(name: string) {
  useAuthStore.setState({ user: { id: owner.id, username: 'owner', phone: owner.phone, role: 'owner' } });
  return openTill(server(), name, owner);
}

async function expectInStepWithServer(): Promise<void> {
  await sync();
  expect(await readRows("SELECT entity_type, last_error FROM sync_queue WHERE sync_status != 'synced'")).toEqual([]);
  await expectNoDrift(storeId);
}

describe('the outlet’s settings', () => {
  it('reach every till, and what one saves offline undoes nothing of the other’s', async () => {
    server().store.change({}, (write) => write.put('store_settings', { store_id: storeId, low_stock_threshold: 0 }));
    const [front, back] = [await ownersTill('front'), await ownersTill('back')];
    await back(async () => {
      goOffline();
      await saveRefreshInterval(storeId, 15);
      await saveRenderWeekday(storeId, 0);
    });
    await front(async () => {
      for (const enabled of [false, true, false]) {
        await saveCashierEndShift(storeId, enabled);
        await expectInStepWithServer();
      }
    });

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
    goOffline();
    await saveRenderWeekday(storeId, 2);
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
  const sampleLine = () => {
    const product = server()
      .store.all('products')
      .find((row) => row.is_demo);
    return { product_id: String(product?.id), product_name: 'Sample product', quantity: 1, unit_price_cents: 1000 };
  };
  const sellSample = (...others: object[]) => {
    const total = 1000 * (1 + others.length);
    return sell(cocoaFor(total, 'cash', total, { cartItems: [sampleLine(), ...others] }));
  };
  const idsIn = async (table: string) =>
    (await readRows(`SELECT id FROM ${table} WHERE deleted_at IS NULL`)).map(({ id }) => id);

  it.each(['online', 'offline'])(
    'goes %s with its sales, from every till; a sale with real goods stays',
    async (how) => {
      await (await ownersTill('first'))(() => storeService.seedSampleData(storeId));
      const [front, back] = [await ownersTill('front'), await ownersTill('back')];
      const mixed = await front(async () => {
        await sellSample();
        const kept = await sellSample({ ...sampleLine(), product_id: TINY.products[0].id });
        await sync();
        return kept;
      });
      await back(sync);
      await front(async () => {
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

  it('stays when the server says that the person may not clear it', async () => {
    becomeCashier();
    await demoDataService.seedDemoData(storeId);
    await expect(demoDataService.clearDemoData(storeId)).rejects.toMatchObject({ statusCode: 403 });
    expect(await demoDataService.getDemoDataStatus(storeId)).toMatchObject({
      demoProductCount: 7,
      hasBeenCleared: false,
    });
  });
});

it('keeps the stock badge right from the products that sales name', async () => {
  const [cocoa] = TINY.products;
  await withDbTransaction((db) => db.runAsync('UPDATE products SET low_stock_threshold = 22 WHERE id = ?', [cocoa.id]));
  const stop = stockBadge.follow(storeId, () => {});
  const isRight = async () => {
    const { lowStock, outOfStock } = await getInventoryStats(storeId);
    await expect.poll(() => stockBadge.read(storeId)).toEqual({ lowStockCount: lowStock, outOfStockCount: outOfStock });
    return lowStock + outOfStock;
  };
  const before = await isRight();
  await sell(cocoaFor(1000, 'cash'));
  expect(await isRight()).toBe(before + 1);
  for (let left = 22; left > 0; left -= 2) await sell(cocoaFor(1000, 'cash'));
  expect(await isRight()).toBe(before + 1);
  stop();
});
