import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import * as database from '@/db';
import { clearLocalDatabaseStorage, getLocalDb, reinitializeLocalDbAfterWipe, setSqliteDriverForTests } from '@/db';
import { readAppState, writeAppState } from '@/db/app-state';
import { withDbTransaction } from '@/db/db-queue';
import { notePaidCart } from '@/db/marks/paid-carts';
import { getOrCreateDeviceId } from '@/lib/access/device-utils';
import { STORAGE_KEYS, secureStorage } from '@/lib/access/secure-storage';
import { newId } from '@/lib/ids';
import { textFile } from '@/platform/files/files';
import { keyValueStore } from '@/platform/storage/key-value';
import { runQuickFixAction } from '@/services/device/quick-fix';
import { finishInterruptedInstall } from '@/services/device/replace-data/interrupted';
import {
  DeviceDataUnreadableError,
  restoreDeviceFromServer,
  restoreThisDeviceFromServer,
} from '@/services/device/restore-from-server';
import { installSyncEngine } from '@/services/local-write/sync-calls';
import { keepNewCharge, readCharges } from '@/services/sales/online-payments/kept-attempts';
import { paymentService } from '@/services/sales/tenders';
import { cocoaFor, readBalance, sell as sellOrder } from '@/services/sales/testing';
import { loadUndoSaleScreenInput, postUndoSale } from '@/services/sales/undo';
import { voidTransaction } from '@/services/sales/void-sale';
import { closeOpenOutlet } from '@/services/session/open-outlet';
import { withSignedInCashier } from '@/services/session/testing';
import { keptDocumentName } from '@/services/stock/workspace/kept-documents';
import { UNFINISHED_TRANSFER } from '@/services/stock/workspace/unfinished-transfer';
import { isSyncPaused } from '@/services/sync/background-sync';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { readRows } from '@/services/sync/background-sync/pull/testing';
import {
  backupPendingUploadsBeforeUpdate as backUp,
  restorePendingUploadsBackupIfNeeded,
} from '@/services/sync/emergency-rescue-service';
import { importRescuePackText } from '@/services/sync/emergency-rescue-service/pack-file';
import { localStoreService } from '@/services/sync/local-store';
import { queueRow } from '@/services/sync/outbox/testing';
import { refreshCreditFromServer } from '@/services/sync/server-refresh';
import { storeService } from '@/services/sync/store';
import { useAuthStore } from '@/stores/auth-store';
import { CART_STORAGE_KEY, getTill } from '@/stores/till';
import { openSecondOutlet, TINY } from '../server/testing';
import { goOffline, goOnline } from './offline';
import { createPhoneDriver } from './phone/driver';

const { storeId } = TINY;
const [cocoa] = TINY.products;
const server = withSignedInCashier();

const download = () => storeService.downloadAndBootstrapStore(storeId, { force: true, skipPreSync: true });
const run = async (sql: string) => (await getLocalDb()).execAsync(sql);
const count = async (from: string) => (await (await getLocalDb()).getAllAsync(`SELECT 1 FROM ${from}`)).length;
const unsent = () => count("sync_queue WHERE sync_status <> 'synced'");
const restore = () => restorePendingUploadsBackupIfNeeded(storeId);
const backupFile = () => textFile('documents', 'pending-uploads-backup.json');
const stopAll = () => run("UPDATE sync_queue SET sync_status = 'failed', retry_policy_reason = 'needs_review'");
const makeRole = (role: string) =>
  server().store.change({}, (write) => write.put('store_members', { id: TINY.cashier.memberId, role }));

async function sell(method: 'cash' | 'on_account' = 'cash'): Promise<void> {
  const cartItems = [{ product_id: cocoa.id, product_name: cocoa.name, quantity: 1, unit_price_cents: 500 }];
  const total = { subtotal_cents: 500, tax_cents: 0, total_cents: 500 };
  const metadata = { store_id: storeId, ...total, customer_id: TINY.customerId, cartItems };
  const result = await paymentService.processPayment({ method, amount: 500, currency: 'GHS', metadata });
  expect(result).toMatchObject({ success: true });
}

async function cancel(saleId: string): Promise<void> {
  const actor = { role: 'manager', userId: TINY.cashier.id, name: 'Ama' };
  const sale = await loadUndoSaleScreenInput({ storeId, saleId, actor });
  if (!sale) throw new Error('no sale');
  await postUndoSale(storeId, {
    undoId: newId(),
    sale: { ...sale, connectivity: 'online' },
    answers: { option: 'cancel_whole_order', picks: [], refundMethod: null, reasonCode: 'wrong_item' },
    approval: { userId: TINY.cashier.id, role: 'manager', label: 'Manager' },
  });
}

async function loseDatabase({ andFiles = false } = {}): Promise<void> {
  await clearLocalDatabaseStorage();
  await reinitializeLocalDbAfterWipe();
  const keys = await keyValueStore.getAllKeys();
  if (andFiles) await keyValueStore.multiRemove(keys.filter((key) => /^(?:file|rescue):/.test(key)));
}

/** Sends all that waits, and gives how many sales the server has then. */
async function salesAtServer(): Promise<number> {
  await run("UPDATE sync_queue SET sync_status = 'pending', retry_policy_reason = NULL WHERE sync_status = 'failed'");
  await runSyncCycle('manual');
  return server().store.all('sales').length;
}

beforeEach(async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  await download();
});
afterEach(() => void vi.unstubAllGlobals());

describe('a backup of a database that is gone', () => {
  it.each([
    ['local', false],
    ['cloud', true],
  ])('comes back from the %s copy, with its ledger rows', async (source, andFiles) => {
    await sell('on_account');
    await backUp();
    await loseDatabase({ andFiles });
    expect(await restore()).toMatchObject({ ok: true, restored: true, source });
    expect([await count('transactions'), await count('credit_transactions')]).toEqual([1, 1]);
    expect(await restore()).toMatchObject({ skipped: true });
    await download();
    expect(await salesAtServer()).toBe(1);
    expect(server().store.get('customers', TINY.customerId)?.credit_balance_cents).toBe(500);
  });

  it.each([false, true])('outlives newer backups, an update and a silent server (files gone: %s)', async (andFiles) => {
    await sell();
    await backUp();
    await loseDatabase({ andFiles });
    await download();
    server().faults.always(/pending-upload-backup/, { kind: 'not-json', status: 404 });
    await backUp();
    server().faults.clear();
    await backUp();
    await sell();
    await backUp();
    await restore();
    expect(await salesAtServer()).toBe(2);
  });

  it('reaches an owner although a colleague has left a newer one from the next database', async () => {
    await sell();
    await backUp();
    const left = server().store.all('upload_backups')[0];
    server().store.change({}, (write) => {
      write.put('upload_backups', { ...left, id: 'of a colleague', saved_by: newId() });
      write.put('upload_backups', { id: left?.id, pack: null });
    });
    await loseDatabase({ andFiles: true });
    await download();
    await sell();
    await backUp();
    makeRole('owner');
    await run("DELETE FROM app_state WHERE key LIKE 'rescue:cloud_seen:%'");
    await restore();
    expect(await salesAtServer()).toBe(2);
  });

  it('comes back when a reinstalled device takes its old id only after its first sync', async () => {
    await sell();
    await backUp();
    const oldId = await getOrCreateDeviceId();
    await loseDatabase({ andFiles: true });
    await secureStorage.setItem(STORAGE_KEYS.DEVICE_ID, 'new_web_device');
    expect(await restore()).toMatchObject({ skipped: true });
    await secureStorage.setItem(STORAGE_KEYS.DEVICE_ID, oldId);
    await backUp();
    expect(await restore()).toMatchObject({ restored: true, source: 'cloud' });
  });

  it.each([
    ['void', 'transactions'],
    ['cancel', 'order_cancellations'],
  ])('with the %s of an order that was handed over leaves it standing, and nothing to send', async (how, type) => {
    const LATER = { fulfillmentMode: 'deliver_later', fulfillment_mode: 'deliver_later' };
    const saleId = await sellOrder(cocoaFor(500, 'on_account', 500, LATER));
    await runSyncCycle('manual');
    await (how === 'void' ? voidTransaction(saleId) : cancel(saleId));
    await backUp();
    await loseDatabase();
    await download();
    await restore();
    server().refusals.next(type, { code: 'INELIGIBLE_SALE', error: 'It has been handed over.' });
    await runSyncCycle('manual');
    await runSyncCycle('manual');
    expect(await readRows("SELECT entity_type, last_error FROM sync_queue WHERE sync_status <> 'synced'")).toEqual([]);
    expect(await count("sales WHERE lifecycle_status = 'open'")).toBe(1);
    await refreshCreditFromServer(storeId);
    expect(await readBalance()).toBe(500);
  });

  it('is still there when the next database is lost as well', async () => {
    await sell();
    await backUp();
    for (const _ of ['first', 'second']) {
      await loseDatabase();
      await restorePendingUploadsBackupIfNeeded(storeId, { askServer: false });
    }
    expect(await unsent()).toBe(1);
  });

  it('is taken from the next place when the file is cut', async () => {
    await sell();
    await backUp();
    await backupFile().write((await backupFile().read())?.slice(0, 200) ?? '');
    await loseDatabase();
    expect(await restore()).toMatchObject({ queueInserted: 1, source: 'local' });
  });

  it('never brings a database what it has given up itself', async () => {
    await queueRow({ payload: { store_id: storeId } });
    await backUp();
    await run("DELETE FROM sync_queue; DELETE FROM app_state WHERE key LIKE 'rescue:cloud_seen:%'");
    expect(await restore()).toMatchObject({ skipped: true });
  });
});

describe('a backup file', () => {
  let text = '';
  beforeEach(async () => {
    await sell();
    await backUp();
    text = (await backupFile().read()) ?? '';
    await loseDatabase({ andFiles: true });
  });

  it('is read once, whatever columns it names', async () => {
    const pack = JSON.parse(text);
    pack.related.transactions[0]['x") VALUES (1); DROP TABLE sales; --'] = 1;
    pack.queue[0].sync_status = 'processing';
    expect(await importRescuePackText(JSON.stringify(pack))).toMatchObject({ queueInserted: 1, queueSkipped: 0 });
    pack.queue[0].id = newId();
    const again = await importRescuePackText(JSON.stringify(pack));
    expect(again).toEqual({ ok: true, queueInserted: 0, queueSkipped: 1, relatedInserted: 0 });
    expect([await count('sale_items'), await count("sync_queue WHERE sync_status = 'pending'")]).toEqual([1, 1]);
  });

  it.each([
    ['not valid JSON', () => text.slice(0, -30)],
    ['empty or invalid', () => 'null'],
    ['is not an Vesk POS', () => '{"format":"other"}'],
    ['Unsupported backup version (2)', () => text.replace('"formatVersion":1', '"formatVersion":2')],
    ['missing store or queue', () => text.replace('"queue":[', '"queue":[null,')],
    ['for another store', () => text.replace(storeId, newId())],
  ])('is refused as "%s" and changes nothing', async (words, spoilt) => {
    const { error } = await importRescuePackText(spoilt()).catch((failure) => ({ error: failure.message }));
    expect(error).toContain(words);
    expect([await count('sync_queue'), await count('transactions')]).toEqual([0, 0]);
  });
});

const markOldFile = () => run('CREATE TABLE old_file (id)');
const isOldFile = async () => (await count("sqlite_master WHERE name = 'old_file'")) === 1;

/** Somebody sells while the unsent work is on its way to the server, so between its backup and the wipe. */
function sellDuringNextBackup(): void {
  const { fetch } = globalThis;
  const spy = vi.spyOn(globalThis, 'fetch').mockImplementation(async (url, options) => {
    if (String(url).endsWith('-backup') && options?.body) {
      spy.mockRestore();
      await sell();
    }
    return fetch(url, options);
  });
}

describe('the repair', () => {
  beforeEach(async () => {
    await sell();
    await stopAll();
    await markOldFile();
  });

  it('replaces the database and keeps what is unsent, also a sale made at the last moment', async () => {
    sellDuringNextBackup();
    expect(await runQuickFixAction('repair_device')).toEqual({ ok: true });
    expect([await isOldFile(), await count('products'), await count('transactions')]).toEqual([false, 3, 2]);
    expect(await salesAtServer()).toBe(2);
  });

  it('brings the outlet that failed to open where none is open, with what is unsent', async () => {
    await closeOpenOutlet();
    expect(await runQuickFixAction('download_failed', undefined, storeId)).toEqual({ ok: true });
    expect([await isOldFile(), await count('products'), await unsent()]).toEqual([false, 3, 1]);
  });

  it('still has the count that somebody is typing, and the transfer that has yet to arrive', async () => {
    const notes = [
      keptDocumentName('count', storeId, TINY.owner.id),
      `${UNFINISHED_TRANSFER}:${storeId}:${TINY.owner.id}`,
    ];
    await withDbTransaction(async (db) => {
      for (const name of notes) await writeAppState(db, name, '{"id":"typed"}');
    });
    expect(await runQuickFixAction('repair_device')).toEqual({ ok: true });
    const db = await getLocalDb();
    expect(await Promise.all(notes.map((name) => readAppState(db, name)))).toEqual(notes.map(() => '{"id":"typed"}'));
  });

  it('still knows a charge under way, and which carts were paid', async () => {
    const paid = { storeId, saleId: newId(), totalCents: 500 };
    const charge = await keepNewCharge(paid, { method: 'mobile_money', amountCents: 500, wasSent: true });
    await withDbTransaction((db) => notePaidCart(db, 'a cart', []));
    expect(await runQuickFixAction('repair_device')).toEqual({ ok: true });
    expect(await readCharges()).toEqual([expect.objectContaining({ id: charge.id, wasSent: true })]);
    expect(await withDbTransaction((db) => notePaidCart(db, 'a cart', []))).toBe(false);
  });

  it('still has them, and the open sale, when the device died right after the wipe', async () => {
    const typed = keptDocumentName('count', storeId, TINY.owner.id);
    getTill()?.setStoreId(storeId);
    await getTill()?.flush();
    await withDbTransaction((db) => writeAppState(db, typed, '{"id":"typed"}'));
    const onDisk = await keyValueStore.getAllKeys();
    vi.spyOn(database, 'reinitializeLocalDbAfterWipe').mockRejectedValueOnce(new Error('Killed'));
    expect(await runQuickFixAction('repair_device')).toMatchObject({ ok: false });
    // A browser writes its files at once, and its keys seconds later.
    const isLost = (key: string) => !key.startsWith('file:') && !onDisk.includes(key);
    await keyValueStore.multiRemove((await keyValueStore.getAllKeys()).filter(isLost));
    await finishInterruptedInstall();
    expect([await isOldFile(), await count('products')]).toEqual([false, 3]);
    expect(await readAppState(await getLocalDb(), typed)).toBe('{"id":"typed"}');
    expect(await keyValueStore.getItem(CART_STORAGE_KEY)).toContain(storeId);
  });

  it('sends what only lacked a column of the old database', async () => {
    await run(
      "UPDATE sync_queue SET push_attempts = 99, retry_policy_reason = 'local_schema_fault', last_error = 'no such column: x'",
    );
    expect(await runQuickFixAction('repair_device')).toEqual({ ok: true });
    await runSyncCycle('manual');
    expect(server().store.all('sales')).toHaveLength(1);
  });

  it.each<[string, string, () => unknown]>([
    ['a sale can still be sent', 'have not uploaded', () => sell()],
    ['the outbox is unreadable', 'Restore from server', () => run('ALTER TABLE sync_queue RENAME TO broken')],
    ['there is no network', 'left unchanged', goOffline],
    ['the download is refused', '', () => server().faults.always(/bootstrap/, { kind: 'status', status: 403 })],
    [
      'the backup fails',
      'Full',
      () => {
        const { setItem } = keyValueStore;
        vi.spyOn(keyValueStore, 'setItem').mockImplementation((key, value) =>
          key.includes('pending-uploads') ? Promise.reject(new Error('Full')) : setItem(key, value),
        );
      },
    ],
  ])('wipes nothing when %s', async (_, words, happen) => {
    await happen();
    expect(await runQuickFixAction('repair_device')).toEqual({ ok: false, error: expect.stringContaining(words) });
    await finishInterruptedInstall();
    expect([await isOldFile(), isSyncPaused()]).toEqual([true, false]);
  });

  it('is finished by the next start, without a network, when it died after the wipe', async () => {
    vi.spyOn(localStoreService, 'importBootstrapPayload').mockRejectedValueOnce(new Error('Killed'));
    expect(await runQuickFixAction('repair_device')).toMatchObject({ ok: false });
    goOffline();
    await finishInterruptedInstall();
    expect([await count('products'), await unsent()]).toEqual([3, 1]);
    goOnline(server().url);
    expect(await salesAtServer()).toBe(1);
  });
});

describe('the restore from the server', () => {
  const archived = () => JSON.stringify(server().store.all('reset_archives').at(-1)?.pack);
  beforeEach(async () => {
    makeRole('manager');
    await sell();
    await stopAll();
    await backUp();
    await markOldFile();
  });

  it('leaves the unsent work with support, without tokens and with a last-moment sale, and not here', async () => {
    sellDuringNextBackup();
    const { archives } = await restoreDeviceFromServer(storeId);
    expect(archives).toEqual([{ storeId, archiveId: expect.any(String), unsentChanges: 2 }]);
    expect(archived()).not.toMatch(/author_token":"/);
    await restore();
    expect([await isOldFile(), await count('products'), await unsent()]).toEqual([false, 3, 0]);
    expect(await backupFile().read()).toBeNull();
  });

  it('first sends what waits here for another outlet', async () => {
    const { id: kioskId } = openSecondOutlet(server().store);
    const member = server().store.get('store_members', TINY.cashier.memberId);
    server().store.change({}, (write) => write.put('store_members', { ...member, id: newId(), store_id: kioskId }));
    await storeService.downloadAndBootstrapStore(kioskId);
    const [id, payload] = [newId(), { store_id: kioskId, name: 'Yaw', phone: '+233240000098' }];
    await queueRow({ entity_type: 'customers', entity_id: id, operation: 'create', payload: { id, ...payload } });
    installSyncEngine(runSyncCycle);
    await restoreThisDeviceFromServer().finally(() => installSyncEngine(null));
    expect(server().store.get('customers', id)).toMatchObject({ name: 'Yaw' });
  });

  it('leaves no outlet open when it is of the whole device', async () => {
    await restoreThisDeviceFromServer();
    expect([useAuthStore.getState().currentStoreId, await count('products')]).toEqual([null, 3]);
  });

  const answer = (path: RegExp, status: number) => () =>
    server().faults.always(path, { kind: 'status', status, body: {} });
  it.each<[string, () => unknown]>([
    ['Ask an owner or manager', () => makeRole('cashier')],
    ['could not be matched', () => queueRow()],
    ['a shop you cannot restore', () => queueRow({ payload: { store_id: newId() } })],
    ['than can be saved for support', () => queueRow({ payload: { store_id: storeId, note: 'x'.repeat(4_200_000) } })],
    ['download is incomplete', answer(/bootstrap/, 200)],
    ['backup was not saved', answer(/server-reset-backup/, 200)],
    ['Could not verify', answer(/auth\/context/, 400)],
  ])('stops with "%s" and clears nothing', async (words, happen) => {
    await happen();
    await expect(restoreDeviceFromServer(storeId)).rejects.toThrow(words);
    expect([await isOldFile(), isSyncPaused()]).toEqual([true, false]);
    expect(await backupFile().read()).not.toBeNull();
  });

  it('mends a device whose database does not open at all', async () => {
    let isBroken = true;
    const fresh = createPhoneDriver();
    await setSqliteDriverForTests({
      ...fresh,
      open: (...file) => (isBroken ? Promise.reject(new Error('file is not a database')) : fresh.open(...file)),
      deleteFile: async () => {
        isBroken = false;
      },
    });
    await expect(restoreDeviceFromServer(storeId)).rejects.toThrow(DeviceDataUnreadableError);
    const outcome = await restoreDeviceFromServer(storeId, undefined, { allowUnreadableData: true });
    expect(outcome).toMatchObject({ incompleteBackup: true, archives: [{ unsentChanges: 1 }] });
    expect(await count('products')).toBe(3);
  });

  it('goes on with the last backup of an unreadable outbox only when it is told to', async () => {
    await run('ALTER TABLE sync_queue RENAME TO broken');
    await expect(restoreDeviceFromServer(storeId)).rejects.toThrow(DeviceDataUnreadableError);
    const outcome = await restoreDeviceFromServer(storeId, undefined, { allowUnreadableData: true });
    expect(outcome).toMatchObject({ incompleteBackup: true, archives: [{ unsentChanges: 1 }] });
    expect(archived()).toContain('local_database_unreadable_last_backup_only');
    expect([await count('products'), await unsent()]).toEqual([3, 0]);
  });
});
