/*
 * Runs the storage functions against a real test database and a faked browser. Freeing space
 * depends on shared state: the open outlet, the time of its last sync, the outbox and the till.
 * The setup before each test makes all of these allow it, and single tests then break one
 * condition at a time. The browser part replaces the globals that the code looks at, which are
 * restored afterwards.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { getLocalDb } from '@/db';
import { writeAppState } from '@/db/app-state';
import { useTestDb } from '@/db/testing';
import { secureStorage } from '@/lib/access/secure-storage';
import { lastSuccessfulSyncAtKeyForStore } from '@/lib/sync/cycle/status-keys';
import { readOlderSalesNotice } from '@/services/reports/older-sales';
import { queueRow, readRow } from '@/services/sync/outbox/testing';
import { provideTill } from '@/stores/till';
import { IDLE_TILL } from '../../../../test/till';
import {
  clearSyncedQueueNow,
  describeStoragePersistence,
  ensureStoragePersistence,
  formatBytes,
  formatCacheUsageLines,
  freeUpDeviceSpace,
  getDeviceStorageSnapshot,
  getDeviceStorageWarnings,
  getStoragePersistenceSnapshot,
} from './index';

const HOUR = 3_600_000;
const ago = (ms: number) => new Date(Date.now() - ms).toISOString();

useTestDb();
beforeEach(async () => {
  // The time of the last sync is stored for each outlet, so the outlet opened here and the key
  // written by syncedHoursAgo must agree.
  await secureStorage.setCurrentStoreId('shop');
  await syncedHoursAgo(1);
});
afterEach(async () => {
  await secureStorage.clear();
  // A till with open lines left over from a test would make the next attempt to free space fail.
  provideTill(null);
  vi.unstubAllGlobals();
});

async function syncedHoursAgo(hours: number): Promise<void> {
  await writeAppState(await getLocalDb(), lastSuccessfulSyncAtKeyForStore('shop'), ago(hours * HOUR));
}

/** A sale as the server has it, in all of its tables. */
async function sell(id: string, daysAgo: number, { synced = 1, storeId = 'shop' } = {}): Promise<void> {
  const db = await getLocalDb();
  const at = ago(daysAgo * 24 * HOUR);
  await db.runAsync('INSERT INTO transactions (id, store_id, synced, created_at) VALUES (?, ?, ?, ?)', [
    id,
    storeId,
    synced,
    at,
  ]);
  // The sale is written in both shapes, transactions with their items and sales with theirs, under
  // one id. A cleanup that misses a table then shows up as a leftover row.
  await db.runAsync('INSERT INTO transaction_items (id, transaction_id) VALUES (?, ?)', [`${id}-1`, id]);
  await db.runAsync('INSERT INTO sales (id, store_id, created_at) VALUES (?, ?, ?)', [id, storeId, at]);
  await db.runAsync('INSERT INTO sale_items (id, sale_id) VALUES (?, ?)', [`${id}-1`, id]);
  await db.runAsync('INSERT INTO orders (id, store_id) VALUES (?, ?)', [id, storeId]);
}

async function idsIn(table: string): Promise<string[]> {
  const db = await getLocalDb();
  const rows = await db.getAllAsync<{ id: string }>(`SELECT id FROM ${table} ORDER BY id`);
  return rows.map(({ id }) => id);
}

describe('freeing space', () => {
  it('deletes old sales that the server has, with all that belongs to them', async () => {
    await sell('kept-179-days', 179);
    await sell('old', 181);
    await sell('other-outlet', 181, { storeId: 'second' });
    // All of these are old and known to the server, yet unfinished. Each gets one open mark below,
    // so each shows that its column alone is enough to keep a sale.
    for (const open of ['owed', 'held', 'on-its-way', 'owed-after-return']) await sell(open, 181);
    await sell('unsynced', 181, { synced: 0 });
    const db = await getLocalDb();
    await db.runAsync("UPDATE sales SET buyer_payment_status = 'unpaid' WHERE id = 'owed'");
    await db.runAsync("UPDATE sales SET escrow_status = 'held_in_escrow' WHERE id = 'held'");
    await db.runAsync("UPDATE sales SET fulfillment_status = 'packed' WHERE id = 'on-its-way'");
    // Part of the money was returned, but the store has not received its funds, so the sale is
    // still owed and stays.
    await db.runAsync(
      "UPDATE sales SET buyer_payment_status = 'partially_refunded', store_funds_status = 'not_received' WHERE id = 'owed-after-return'",
    );
    // Only "old" goes. The line rows deleted with it are not in these counts, which is why they
    // are checked by id below.
    expect(await freeUpDeviceSpace()).toEqual({
      trimmedTransactions: 1,
      trimmedSales: 1,
      trimmedOrderRows: 1,
      imagesCleaned: 0,
      imagesLruFreed: 0,
    });
    // In alphabetical order, because idsIn sorts by id. The suffix of the lines does not upset it:
    // "owed-1" still comes before "owed-after-return-1".
    const left = ['held', 'kept-179-days', 'on-its-way', 'other-outlet', 'owed', 'owed-after-return', 'unsynced'];
    for (const table of ['transactions', 'sales', 'orders']) expect(await idsIn(table)).toEqual(left);
    const lines = left.map((id) => `${id}-1`);
    for (const table of ['transaction_items', 'sale_items']) expect(await idsIn(table)).toEqual(lines);
    // Once sales are gone, a report reaching back beyond them must say so. A period from 179 days
    // ago is still complete, one from 181 days ago is not.
    const noticeFrom = (days: number) => readOlderSalesNotice('shop', ago(days * 24 * HOUR), 'UTC');
    expect([await noticeFrom(179), await noticeFrom(181)]).toEqual([null, expect.stringMatching(/missing here\.$/)]);
  });

  it('is refused while anything may be missing at the server', async () => {
    await sell('old', 181);
    const row = await queueRow({ sync_status: 'failed' });
    await expect(freeUpDeviceSpace()).rejects.toThrow(/Sync first\.$/);
    const db = await getLocalDb();
    // The failed row has to go first, or it could be the cause of the next refusal as well and the
    // age of the sync would remain untested.
    await db.runAsync('DELETE FROM sync_queue WHERE id = ?', [row]);
    await syncedHoursAgo(25);
    await expect(freeUpDeviceSpace()).rejects.toThrow(/within 24 hours/);
    // Fresh again, so that only the open sale stands in the way.
    await syncedHoursAgo(1);
    provideTill({ ...IDLE_TILL, hasLines: () => true });
    await expect(freeUpDeviceSpace()).rejects.toThrow('Finish or clear the open sale before freeing space.');
    // Three refusals later the old sale is still here, so each came before anything was deleted.
    expect(await idsIn('transactions')).toEqual(['old']);
  });
});

it('clears only what was sent out of the outbox', async () => {
  const [sent, waiting] = [
    await queueRow({ sync_status: 'synced', synced_at: ago(0) }),
    await queueRow({ sync_status: 'pending' }),
  ];
  expect(await clearSyncedQueueNow()).toBe(1);
  expect([await readRow(sent), await readRow(waiting)]).toMatchObject([null, { id: waiting }]);
});

it('counts what the open outlet has here, or all outlets while none is open', async () => {
  await sell('here', 1);
  await sell('there', 1, { storeId: 'second' });
  const snapshot = await getDeviceStorageSnapshot();
  expect(snapshot).toMatchObject({ saleCount: 1, transactionCount: 1, imageCacheBytesApprox: 0 });
  expect(snapshot.dbBytesApprox).toBeGreaterThan(100_000);
  expect(snapshot.lastSuccessfulSyncAt).not.toBeNull();
  // With no outlet open there is no key to look up a last sync by, so that becomes null while the
  // sales of both outlets are counted.
  await secureStorage.clearCurrentStoreId();
  expect(await getDeviceStorageSnapshot()).toMatchObject({ saleCount: 2, lastSuccessfulSyncAt: null });
});

it('warns above its limits and names sizes', async () => {
  const warnings = (productCount: number, dbBytesApprox: number | null) =>
    getDeviceStorageWarnings({ productCount, dbBytesApprox }).length;
  // The limits themselves do not warn: 2000 products and 200 MB (200 × 1,048,576 = 209,715,200
  // bytes) give none. One above warns, each for itself, and an unknown size counts as no warning.
  expect([warnings(2000, 209_715_200), warnings(2001, null), warnings(2001, 209_715_201)]).toEqual([0, 1, 2]);
  expect([1023, 1536, 1_048_576, null].map(formatBytes)).toEqual(['1023 B', '1.5 KB', '1.0 MB', 'Unknown']);

  // What can't be measured in bytes is given as a number of entries, and a size of null gets no
  // line at all. The rest of the snapshot is real, only these fields are replaced.
  const cache = { cdnCacheMeasurable: false, cdnCacheEntryCount: 4, httpCacheMeasurable: true };
  const sizes = { imageCacheBytesApprox: null, httpCacheBytesApprox: 1024, httpCacheMaxBytes: 2048 };
  expect(formatCacheUsageLines({ ...(await getDeviceStorageSnapshot()), ...cache, ...sizes })).toEqual([
    'ImageKit cache: 4 entries (opaque bytes not measurable)',
    'HTTP cache: 1.0 KB / 2.0 KB',
  ]);
});

describe('the protection of offline data', () => {
  // Without an argument this is a browser that has no storage manager, which differs from having
  // no document at all.
  const inBrowser = (storage?: object) => {
    vi.stubGlobal('document', {});
    vi.stubGlobal('navigator', { storage });
  };

  it('is asked of the browser once', async () => {
    // Set by persist and read by persisted, so a repeated look sees the grant as it would in a
    // browser.
    let isPersisted = false;
    const persist = vi.fn(async () => {
      isPersisted = true;
      return true;
    });
    inBrowser({ persisted: async () => isPersisted, persist, estimate: async () => ({ usage: 5 }) });
    const before = await getStoragePersistenceSnapshot();
    // Not yet granted reads as denied, even before anyone has asked. The estimate names no quota,
    // which becomes null instead of zero.
    expect(before).toMatchObject({ state: 'denied', usageBytes: 5, quotaBytes: null });
    // Both calls start together and must share one request, since a browser may put a question to
    // the person each time.
    const answers = await Promise.all([ensureStoragePersistence(), ensureStoragePersistence()]);
    expect(answers.map(({ state }) => state)).toEqual(['persisted', 'persisted']);
    expect(persist).toHaveBeenCalledOnce();
  });

  it('is unknown when the browser fails, and no matter outside one', async () => {
    vi.spyOn(console, 'warn').mockImplementationOnce(() => {});
    inBrowser({ persisted: () => Promise.reject(new Error('blocked')) });
    expect((await ensureStoragePersistence()).state).toBe('unknown');
    inBrowser();
    expect((await ensureStoragePersistence()).state).toBe('unsupported');
    // Takes document and navigator stubs away, so the code now runs as it does in the native app.
    vi.unstubAllGlobals();
    const { state } = await ensureStoragePersistence();
    expect(describeStoragePersistence(state)).toMatch(/stored by the app itself/);
    // The same state is worded differently for the desktop shell, where the data lies in the
    // application's own profile.
    expect(describeStoragePersistence('denied', 'web-electron')).toMatch(/desktop app profile/);
  });
});
