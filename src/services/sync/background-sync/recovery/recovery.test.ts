/*
 * Runs the recovery of an outlet, the flush before it and the release of held changes against a
 * test server and the local database. Each test starts from a fresh download, then puts the two
 * sides apart: by a change at the server, by a queued change here, or by both. Compacting the
 * server's store after a change takes away the way to fetch it one by one, which is what forces a
 * new download. Faults set on the server apply to the next matching request, so they must be set
 * before the call that they should hit.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { getLocalDb } from '@/db';
import { getOplogCursor, setOplogCursor } from '@/db/marks/oplog-cursor';
import {
  createBootstrapRequiredState,
  getSyncRecoveryState,
  type SyncRecoveryState,
  setSyncRecoveryState,
} from '@/db/marks/sync-recovery-state';
import { getSingleInstanceManager } from '@/platform/tabs/tab-leader';
import { apiClient } from '@/services/api';
import { withSignedInCashier } from '@/services/session/testing';
import { syncService } from '@/services/sync/outbox';
import { queueRow, readRow } from '@/services/sync/outbox/testing';
import { storeService } from '@/services/sync/store';
import { useAuthStore } from '@/stores/auth-store';
import { localDataEvents } from '@/stores/local-data-events';
import { provideTill } from '@/stores/till';
import { TINY } from '../../../../../server/testing';
import { imageFiles } from '../../../../../test/image-folder';
import { IDLE_TILL } from '../../../../../test/till';
import { runSyncCycle } from '../engine';
import {
  ensureGateBReleaseListeners,
  flushCriticalOutboundBeforeUpgrade,
  flushOutboundBeforeBootstrap,
  runLongOfflineBootstrapRecovery,
} from './index';

// The tests import the same module, so imageFiles shows what the code under test has stored.
vi.mock('@/platform/files/image-folder', () => import('../../../../../test/image-folder'));

const { storeId, cashier, customerId, products } = TINY;
const server = withSignedInCashier();

beforeEach(async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  await storeService.downloadAndBootstrapStore(storeId, { skipCatchUp: true });
});
afterEach(() => provideTill(null));

const renameAtServer = (name: string) =>
  server().store.change({}, (write) => write.put('products', { id: products[0].id, name }));
const localName = async () => {
  const db = await getLocalDb();
  return (await db.getFirstAsync<{ name: string }>('SELECT name FROM products WHERE id = ?', [products[0].id]))?.name;
};
/**
 * Only queues the change and gives the id of its row; the server learns of it when a flush or a
 * cycle sends it.
 */
const renameCustomer = (name: string) =>
  queueRow({
    entity_id: customerId,
    payload: { id: customerId, store_id: storeId, name, changed_fields: ['name'], version: 1 },
  });

/** The server has forgotten the changes that this device still lacks, and said so. */
async function fallBehind(): Promise<SyncRecoveryState> {
  // The order matters: compacting first would leave the rename in the feed, and the device could
  // still catch up without a download.
  renameAtServer('Cocoa, new tin');
  server().store.compact();
  const owed = createBootstrapRequiredState({ code: 'CURSOR_PAST_RETENTION', blockedCursor: '1' });
  await setSyncRecoveryState(storeId, owed);
  return owed;
}

describe('a device that was away for too long', () => {
  it('sends its own work, downloads the outlet and can go on from there', async () => {
    const owed = await fallBehind();
    await renameCustomer('Adwoa S.');
    // The 200 hours only appear in log lines here. What makes the recovery due is the state that
    // is passed along.
    expect(await runLongOfflineBootstrapRecovery(200, owed)).toBe('downloaded');
    expect(server().store.get('customers', customerId)?.name).toBe('Adwoa S.');
    expect(await localName()).toBe('Cocoa, new tin');
    expect(await getSyncRecoveryState(storeId)).toBeNull();
    expect(await storeService.fetchBootstrapStatus(storeId)).toMatchObject({ incremental_ok: true });
  });

  it('fetches the products’ thumbnails after the download', async () => {
    const picture = { id: products[0].id, image_thumbnail_url: `${server().url}/cocoa.jpg` };
    server().store.change({}, (write) => write.put('products', picture));
    // Lets the server answer the picture's address with a success, since the thumbnail is fetched
    // from there.
    server().faults.next('/cocoa.jpg', { kind: 'status', status: 200 });
    await runLongOfflineBootstrapRecovery(200, await fallBehind());
    // The recovery doesn't wait for the thumbnails, so the file may arrive after it has returned.
    await vi.waitFor(() => expect(imageFiles.size).toBe(1));
  });

  it('finds that out with its next sync, and is up to date after it', async () => {
    renameAtServer('Cocoa, new tin');
    server().store.compact();
    // No recovery state was set here: the cycle has to learn from the server that its cursor is
    // too old.
    expect(await runSyncCycle('background')).toMatchObject({ status: 'success' });
    expect(await localName()).toBe('Cocoa, new tin');
    // This change isn't compacted away. It arrives only if the download left a cursor from which
    // the feed can go on.
    renameAtServer('Cocoa, old tin');
    expect(await runSyncCycle('background')).toMatchObject({ status: 'success' });
    expect(await localName()).toBe('Cocoa, old tin');
  });

  it('gives nobody a partner’s price any more who has left meanwhile', async () => {
    const of = { merchant_id: TINY.merchantId, store_id: storeId, customer_id: customerId };
    const tables = ['partner_members', 'price_book_sell_options', 'outlet_price_books', 'institutions'];
    const write = (row: object) =>
      server().store.change({}, (writer) => {
        for (const table of tables) writer.put(table, { id: table, ...row });
      });
    const readLeft = async () => {
      const db = await getLocalDb();
      // Counts rows without a deletion time, so a row that is gone and a row that is marked as
      // deleted both count as left.
      const rows = tables.map((table) => db.getAllAsync(`SELECT id FROM ${table} WHERE deleted_at IS NULL`));
      return (await Promise.all(rows)).flat().length;
    };
    write({ ...of, product_id: products[0].id, price_book_id: 'hotels' });
    await runSyncCycle('manual');
    // Without this check the 0 at the end would also come out if the rows had never arrived.
    expect(await readLeft()).toBe(tables.length);
    write({ deleted_at: new Date().toISOString() });
    // The deletions can no longer come through the feed, so the download itself has to end these
    // rows.
    server().store.compact();
    await runSyncCycle('manual');
    expect(await readLeft()).toBe(0);
  });

  it('keeps its data while a change could get lost, and waits longer each time', async () => {
    const owed = await fallBehind();
    const rowId = await renameCustomer('Adwoa S.');
    // The push gets no answer, so the row goes back to pending and still counts as one. That is
    // enough to put the recovery off before anything is downloaded.
    server().faults.next('/sync/push', { kind: 'no-answer' });
    expect(await runLongOfflineBootstrapRecovery(200, owed)).toBe('not_done');
    expect(await localName()).toBe(products[0].name);
    expect(await readRow(rowId)).toMatchObject({ sync_status: 'pending' });

    const deferred = await getSyncRecoveryState(storeId);
    expect(deferred).toMatchObject({
      mode: 'bootstrap_deferred',
      criticalPending: 1,
      lastError: 'Critical outbound changes are still waiting to upload',
    });
    // The deferred state carries the time of the next attempt. Until then the recovery returns
    // before its flush, so not even a push goes out.
    const requests = vi.spyOn(globalThis, 'fetch');
    expect(await runLongOfflineBootstrapRecovery(200, deferred)).toBe('not_done');
    expect(requests).not.toHaveBeenCalled();
  });

  it('leaves the cashier alone during a sale', async () => {
    // The till is asked before the flush, so nothing is sent or downloaded. The hook after each
    // test takes this till away again.
    provideTill({ ...IDLE_TILL, isMidSale: () => true });
    expect(await runLongOfflineBootstrapRecovery(200, await fallBehind())).toBe('deferred_for_selling');
    expect(await localName()).toBe(products[0].name);
  });

  it('downloads nothing when the changes can still be had one by one', async () => {
    // The outlet owes a recovery, but nothing was compacted, so the server answers that the feed
    // can go on.
    const owed = createBootstrapRequiredState({});
    await setSyncRecoveryState(storeId, owed);
    const cursor = await getOplogCursor(storeId);
    renameAtServer('Cocoa, new tin');
    expect(await runLongOfflineBootstrapRecovery(200, owed)).toBe('not_done');
    // The recovery only clears the debt. Name and cursor stay as they were, because fetching the
    // change is left to the pull that follows.
    expect([await localName(), await getOplogCursor(storeId)]).toEqual([products[0].name, cursor]);
    expect(await getSyncRecoveryState(storeId)).toBeNull();
  });

  it('leaves it to somebody who begins a download meanwhile, and who may be waiting for this very sync', async () => {
    const owed = await fallBehind();
    const askServer = storeService.fetchBootstrapStatus;
    let download: Promise<unknown> | undefined;
    // Starts the other download just as the server is asked for the status. The first look for a
    // running download is over by then, so only the second one, right before downloading, can
    // notice it.
    vi.spyOn(storeService, 'fetchBootstrapStatus').mockImplementationOnce((...question) => {
      download = storeService.downloadAndBootstrapStore(storeId, { force: true, skipCatchUp: true });
      return askServer(...question);
    });
    // Keeps the other download running long enough for that second look to find it.
    server().faults.next(/bootstrap$/, { kind: 'slow', ms: 500 });
    expect(await runLongOfflineBootstrapRecovery(200, owed)).toBe('not_done');
    await download;
    expect(await localName()).toBe('Cocoa, new tin');
  });

  // Without a demand of the server the cooldown of six hours decides. At first no run is noted,
  // the date parses to NaN and the recovery is due; the second call finds a run from a moment ago.
  it('by its own count alone downloads once, not with every cycle', async () => {
    const age = async () => {
      // Puts the cursor back before each call, so that both start from the same place and only the
      // noted run sets them apart.
      await setOplogCursor('0', storeId);
      return runLongOfflineBootstrapRecovery(200);
    };
    expect(await age()).toBe('downloaded');
    expect(await age()).toBe('not_done');
  });

  it('notes why a download failed', async () => {
    // The text from the body of the answer ends up as the last error, since a failed download is
    // caught and put off with its reason.
    server().faults.next(/bootstrap$/, { kind: 'status', status: 403, body: { error: 'Not now.' } });
    expect(await runLongOfflineBootstrapRecovery(200, await fallBehind())).toBe('not_done');
    expect(await getSyncRecoveryState(storeId)).toMatchObject({ mode: 'bootstrap_deferred', lastError: 'Not now.' });
  });
});

// A count of 0 would let the download go ahead over changes that nobody could count, so a failed
// count gives 1.
it('counts what can’t be counted as unsent', async () => {
  vi.spyOn(syncService, 'countUnsentForStore').mockRejectedValue(new Error('database is locked'));
  expect(await flushOutboundBeforeBootstrap()).toEqual({ remainingCritical: 1 });
});

it('sends nothing twice when a cycle starts meanwhile', async () => {
  await renameCustomer('Adwoa S.');
  const post = vi.spyOn(apiClient, 'post');
  const pushes = () => post.mock.calls.filter(([path]) => path === '/sync/push');
  // The answer has to be slow: the cycle below must start while the row is still being sent.
  server().faults.next('/sync/push', { kind: 'slow', ms: 1000 });
  const flush = flushCriticalOutboundBeforeUpgrade();
  // Only once the push is on its way is the row marked as processing, which a cycle could mistake
  // for left behind.
  await vi.waitFor(() => expect(pushes()).toHaveLength(1));
  await runSyncCycle('manual');
  expect(await flush).toEqual({ remainingCritical: 0 });
  expect(pushes()).toHaveLength(1);
});

it('leaves the rows alone that the leading tab is sending', async () => {
  const rowId = await renameCustomer('Adwoa S.');
  // Plays the part of the leading tab, which has taken the row and is sending it.
  await syncService.markProcessing([rowId]);
  vi.stubGlobal('document', {});
  // A tab that doesn't lead must not reclaim or push, so the flush only counts. The row stays in
  // processing and still counts as unsent.
  vi.spyOn(getSingleInstanceManager(), 'getStatus').mockReturnValue('secondary');
  const flush = await flushCriticalOutboundBeforeUpgrade();
  vi.unstubAllGlobals();
  expect(flush).toEqual({ remainingCritical: 1 });
  expect(await readRow(rowId)).toMatchObject({ sync_status: 'processing' });
});

it('lets held changes go when their author, their outlet or somebody’s rights come back', async () => {
  // Releasing 0 rows also means that no follow-up sync is requested while the test runs.
  const released = vi.spyOn(syncService, 'releaseGateBWaitingRows').mockResolvedValue(0);
  const stop = ensureGateBReleaseListeners();
  const { user } = useAuthStore.getState();
  // Changes neither the user nor the outlet, so it must not release anything; nor must the
  // sign-out after it.
  useAuthStore.setState({ offlineRecoveryMessage: 'Hello.' });
  useAuthStore.setState({ user: null, isAuthenticated: false });
  useAuthStore.setState({ user, isAuthenticated: true });
  useAuthStore.setState({ currentStoreId: 'Second' });
  // Neither the table nor the reason has to do with membership, so this event is passed over,
  // unlike the next one.
  localDataEvents.emit({ source: 'background-sync', reason: 'pull:applied', tables: ['products'] });
  localDataEvents.emit({ source: 'background-sync', reason: 'pull:applied', tables: ['store_members'] });
  // The release for a membership event first waits for the outlet's id, so the third call comes a
  // little later.
  await vi.waitFor(() => expect(released).toHaveBeenCalledTimes(3));
  expect(released.mock.calls.map(([event]) => event)).toEqual([
    { kind: 'author_sign_in', userId: cashier.id, storeId, forceAllForUser: true },
    { kind: 'store_switch', storeId: 'second', previousStoreId: storeId },
    { kind: 'membership_event', storeId },
  ]);
  stop();
  // Another switch of outlet, which would have made a fourth call had the listeners still been
  // there.
  useAuthStore.setState({ currentStoreId: storeId });
  expect(released).toHaveBeenCalledTimes(3);
});
