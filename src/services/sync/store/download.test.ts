/*
 * Downloads a tiny outlet from a test server into a test database, and checks what the device
 * holds afterwards. Sync cycles are mocked, while login, requests, reading and import run for real
 * unless a test replaces one. Faults are queued on the server by path, or a small server of the
 * test's own breaks the connection. The first tests cover the result of a download; the failure
 * tests start from a good copy and check that it survives; the last group covers catching up with
 * a copy that is already here.
 */
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { setApiBaseUrlForTests } from '@/constants/api';
import { clearLocalDatabaseStorage, getLocalDb, type LocalDb, reinitializeLocalDbAfterWipe } from '@/db';
import { createDbBusyError } from '@/db/db-turn';
import { markCreditReloadOwed } from '@/db/marks/credit-reload-owed';
import { getOplogCursor } from '@/db/marks/oplog-cursor';
import {
  createBootstrapRequiredState,
  getSyncRecoveryState,
  setSyncRecoveryState,
} from '@/db/marks/sync-recovery-state';
import { markStockReloadOwed } from '@/db/stock';
import { useTestDb } from '@/db/testing';
import { secureStorage } from '@/lib/access/secure-storage';
import { clearNetworkUsageStats, getNetworkUsageRows } from '@/lib/network/network-usage';
import type { SyncCycleResult } from '@/lib/sync/cycle/cycle-result';
import { keyValueStore } from '@/platform/storage/key-value';
import { authService } from '@/services/access/auth';
import { isServerUnreachableError } from '@/services/api';
import { installSyncEngine } from '@/services/local-write/sync-calls';
import { isSyncPaused } from '@/services/sync/background-sync';
import { localStoreService } from '@/services/sync/local-store';
import { startTestServer, type TestServer, TINY } from '../../../../server/testing';
import { goOnline } from '../../../../test/offline';
import { fetchBootstrapEnvelope } from './envelope';
import { storeService } from './index';

const { storeId, cashier, products } = TINY;

let db: LocalDb;
let server: TestServer;
/**
 * Succeeds without sending anything, so queued rows stay pending unless a test changes them
 * itself.
 */
const sync = vi.fn(async () => ({ status: 'success', pullSuccess: true }) as SyncCycleResult);

const all = (sql: string) => db.getAllAsync(sql);

/**
 * Leaves one change of this outlet waiting: a download must keep the row, and catching up must
 * notice it.
 */
async function queueUnsentCustomer() {
  await db.runAsync(
    `INSERT INTO sync_queue (id, entity_type, entity_id, operation, payload, sync_status, created_at)
     VALUES ('q', 'customers', 'ama', 'create', ?, 'pending', '2026-03-05')`,
    [JSON.stringify({ id: 'ama', store_id: storeId })],
  );
}

describe('downloading an outlet', () => {
  useTestDb();

  beforeEach(async () => {
    for (const level of ['info', 'warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue();
    installSyncEngine(sync);
    db = await getLocalDb();
    server = await startTestServer();
    // Login needs the address of the running server, and the downloads need the session that login
    // leaves behind.
    goOnline(server.url);
    await authService.login({ phone: cashier.phone, passcode: cashier.passcode });
  });

  afterEach(async () => {
    await server.stop();
    // The session and other notes are kept outside the database, so they would otherwise last into
    // the next test.
    await keyValueStore.multiRemove(await keyValueStore.getAllKeys());
    vi.restoreAllMocks();
    // Forgets the calls but keeps the succeeding answer from the declaration.
    sync.mockClear();
  });

  /** The pauses between attempts pass at once; everything else keeps its time. */
  function hurry() {
    // Taken before the spy is set: a call to the global from within the replacement would come
    // back to the replacement.
    const { setTimeout: wait } = globalThis;
    // Pauses of 1000, 2000 and 4000 ms become 0, while other delays, such as a timeout of 300 ms,
    // are left alone.
    const shortened = (work: () => void, ms = 0) => wait(work, [1000, 2000, 4000].includes(ms) ? 0 : ms);
    vi.spyOn(globalThis, 'setTimeout').mockImplementation(shortened as typeof setTimeout);
  }

  test('a deleted customer stays in the books, and a deleted product goes, also where the device was away', async () => {
    const paid = { id: 'paid', store_id: storeId, customer_id: TINY.customerId, type: 'payment', amount_cents: -700 };
    const gone = { deleted_at: '2026-03-01T00:00:00.000Z' };
    // Put on the server before the first download, so the device holds the payment when its
    // customer is deleted.
    server.store.change({}, (write) => write.put('credit_transactions', paid));
    await storeService.downloadAndBootstrapStore(storeId);
    // Both marks are set by hand, to see that a download of the whole outlet removes them.
    await markCreditReloadOwed(db, storeId);
    await markStockReloadOwed(db, storeId);
    server.store.change({}, (write) => {
      write.put('customers', { id: TINY.customerId, ...gone });
      write.put('products', { id: products[0].id, ...gone });
    });
    // Without `force` the copy made a moment ago would count as fresh, and the deletions would not
    // arrive.
    await storeService.downloadAndBootstrapStore(storeId, { force: true });
    expect(await all('SELECT amount_cents FROM credit_transactions')).toEqual([{ amount_cents: -700 }]);
    expect(await all('SELECT id FROM products WHERE deleted_at IS NOT NULL')).toEqual([{ id: products[0].id }]);
    // The whole outlet brought what these were about.
    expect(await all("SELECT key FROM app_state WHERE key LIKE '%reload_owed%'")).toEqual([]);

    // Now the customer isn't marked as deleted but absent from the list altogether, as for a
    // device that missed the deletion. The import is called directly because the server wouldn't
    // leave the row out.
    const { customers, ...payload } = await storeService.getBootstrapData(storeId);
    const withoutThem = { ...payload, customers: customers.filter(({ id }) => id !== TINY.customerId) };
    await localStoreService.importBootstrapPayload({ id: storeId, name: 'Tiny Shop' }, withoutThem);
    expect(await all('SELECT amount_cents FROM credit_transactions')).toEqual([{ amount_cents: -700 }]);
    // The import turns the absence into a deletion mark and keeps the row, so the payment still
    // has its customer.
    expect(await all('SELECT id FROM customers WHERE deleted_at IS NOT NULL')).toEqual([{ id: TINY.customerId }]);
  });

  test('counts as used data with what goes over the line', async () => {
    // Leaves the one request below as the whole count.
    await clearNetworkUsageStats();
    const { payload } = await fetchBootstrapEnvelope(storeId);
    // The expected size is an eighth of the text's length, rounded down: 8007 characters count as
    // 1000 bytes.
    const packedBytes = Math.trunc(JSON.stringify(payload).length / 8);
    expect(await getNetworkUsageRows()).toMatchObject([{ httpRequestCount: 1, httpDownloadBytes: packedBytes }]);
  });

  /** Enough customers for several lines. */
  function addCustomers(): string[] {
    // The line break inside a name is escaped in JSON, so it mustn't be taken for the end of a
    // line. The currency sign takes several bytes, which a reader has to keep together across
    // pieces.
    const names = Array.from({ length: 2500 }, (_none, at) => `Ama ${at}\nowes ₵20`);
    server.store.change({}, (write) => {
      for (const name of names) write.put('customers', { id: name, store_id: storeId, name });
    });
    return names;
  }

  test('is read a line at a time where lists are long: no phone has room for a busy outlet’s text', async () => {
    const names = addCustomers();
    // The spy lets the calls through and keeps the texts, whose lengths are measured below.
    const parse = vi.spyOn(JSON, 'parse');
    const { customers, store } = await storeService.getBootstrapData(storeId);
    const lengths = parse.mock.calls.map(([text]) => String(text).length);
    expect(store?.id).toBe(storeId);
    expect(customers.map(({ name }) => name)).toEqual(expect.arrayContaining(names));
    // Parsing the customers in one go would take a text at least as long as their whole list, and
    // fail this.
    expect(Math.max(...lengths)).toBeLessThan(JSON.stringify(customers).length / 2);
  });

  // JSON escapes line breaks inside values, so the ones in these layouts stand between tokens, and
  // the Windows row changes nothing but the layout.
  test.each([
    ['in one line', (answer: unknown) => JSON.stringify(answer)],
    ['with a line break at its end', (answer: unknown) => `${JSON.stringify(answer)}\n`],
    ['laid out for people', (answer: unknown) => JSON.stringify(answer, null, 2)],
    ['laid out on Windows', (answer: unknown) => JSON.stringify(answer, null, 2).replaceAll('\n', '\r\n')],
  ])('is read from a server that sends it %s', async (_how, write) => {
    const answer = {
      version: '7',
      customers: Array.from({ length: 10_000 }, (_none, at) => ({ id: `ama ${at}`, tags: [1, 2] })),
      settings: { a: [{}, {}] },
    };
    const onPiece = vi.fn();
    const { payload } = await storeService.parseBootstrapResponse(new Response(write(answer)), storeId, { onPiece });
    expect(payload).toEqual(answer);
    // It came as one piece, and a slow phone that is still reading it isn't out of time.
    expect(onPiece.mock.calls.length).toBeGreaterThan(1);
  });

  test('everybody who asks shares one download; it leaves the outlet ready to sell and to sync', async () => {
    // A recovery state left from earlier, which a finished download has to clear; see the check
    // further down.
    await setSyncRecoveryState(storeId, createBootstrapRequiredState({ blockedCursor: '7' }));
    await queueUnsentCustomer();
    const requests = vi.spyOn(globalThis, 'fetch');
    const stages: string[] = [];
    const onProgress = ({ stage }: { stage: string }) => stages.push(stage);
    // The second call starts while the first is under way, and joins it although it brings no
    // `onProgress`.
    const [first, second] = await Promise.all([
      storeService.downloadAndBootstrapStore(storeId, { onProgress }),
      storeService.downloadAndBootstrapStore(storeId),
    ]);
    expect(second).toBe(first);
    // The question mark matters: it keeps requests to `/bootstrap/status` out of the count.
    expect(requests.mock.calls.filter(([url]) => String(url).includes('/bootstrap?'))).toHaveLength(1);
    expect(first).toMatchObject({
      status: 'updated',
      store: { id: storeId, name: 'Tiny Shop', target: ['b2b', 'b2c'] },
    });
    // The order is part of the check: `presync` stands before `fetching`, so waiting changes get
    // their chance to leave before the snapshot is taken.
    expect(stages).toEqual([
      'checking',
      'presync',
      'context',
      'fetching',
      'processing',
      'importing',
      'finalizing',
      'completed',
    ]);
    expect(sync).toHaveBeenCalledTimes(1);

    expect(await all('SELECT COUNT(*) AS n FROM products')).toEqual([{ n: products.length }]);
    expect(await all(`SELECT role FROM store_members WHERE user_id = '${cashier.id}'`)).toEqual([{ role: 'cashier' }]);
    // The mocked cycle didn't send the customer, and the import must not throw the change away.
    expect(await all('SELECT entity_id FROM sync_queue')).toEqual([{ entity_id: 'ama' }]);
    expect(await storeService.getLocalStoreStatus(storeId)).toEqual({ available: true, metadata: first.metadata });
    expect(first.metadata.counts).toMatchObject({ products: products.length });
    // The cursor stands where the snapshot does, so the next pull goes on from there.
    expect(await getOplogCursor(storeId)).toBe(first.metadata.version);
    expect(await getSyncRecoveryState(storeId)).toBeNull();
    expect(storeService.isBootstrapInProgress(storeId)).toBe(false);

    requests.mockClear();
    // With `skipCatchUp` even the question about the server's state falls away, hence no request
    // at all.
    const again = await storeService.downloadAndBootstrapStore(storeId, { skipCatchUp: true });
    expect(again).toEqual({ ...first, status: 'fresh' });
    expect(requests).not.toHaveBeenCalled();

    // Hours later the copy opens at once as well. A new snapshot has to follow once a day.
    const openHoursLater = async (hours: number) => {
      // Moves the stored time back and leaves the clock alone: 23 hours are 82,800,000 ms.
      const at = new Date(Date.now() - hours * 3_600_000).toISOString();
      await db.runAsync("UPDATE app_state SET value = ? WHERE key LIKE 'bootstrap:last_time:%'", [at]);
      return storeService.downloadAndBootstrapStore(storeId, { skipCatchUp: true });
    };
    expect(await openHoursLater(23)).toEqual({ ...first, status: 'fresh' });
    // One hour on either side of a day. `toEqual` also makes sure that the younger copy doesn't
    // carry `owesSnapshot`.
    expect(await openHoursLater(25)).toEqual({ ...first, status: 'fresh', owesSnapshot: true });
    // Opening merely reports the debt; it doesn't fetch the snapshot.
    expect(requests.mock.calls.filter(([url]) => String(url).includes('/bootstrap?'))).toEqual([]);
  });

  test('who opens an outlet that is here doesn’t wait for its new snapshot', async () => {
    await storeService.downloadAndBootstrapStore(storeId);
    // Holds the answer back for half a second, long enough to open the outlet in the meantime.
    server.faults.next(/bootstrap$/, { kind: 'slow', ms: 500 });
    const renewed = storeService.downloadAndBootstrapStore(storeId, { force: true });
    // The pause shows that the renewal is really at work; before that the next call would prove
    // little.
    await vi.waitFor(() => expect(isSyncPaused()).toBe(true));
    expect((await storeService.downloadAndBootstrapStore(storeId)).status).toBe('fresh');
    // Still running after the other call has returned, so that call did not wait for it.
    expect(storeService.isBootstrapInProgress(storeId)).toBe(true);
    expect((await renewed).status).toBe('updated');
  });

  test('an outlet whose database was lost counts as not here, though its note was left', async () => {
    await storeService.downloadAndBootstrapStore(storeId, { skipCatchUp: true });
    expect(await storeService.getBootstrapMetadata(storeId)).toMatchObject({ version: expect.any(String) });
    // Empties the database alone and opens a new one, so whatever is noted elsewhere still tells
    // of the download.
    await clearLocalDatabaseStorage();
    await reinitializeLocalDbAfterWipe();
    expect(await storeService.getBootstrapMetadata(storeId)).toBeNull();
  });

  test('a busy database costs a second try, not a second download', async () => {
    const requests = vi.spyOn(globalThis, 'fetch');
    const busy = createDbBusyError('database is locked');
    // Rejects once; the next call reaches the real import with the answer that is already here.
    vi.spyOn(localStoreService, 'importBootstrapPayload').mockRejectedValueOnce(busy);
    expect((await storeService.downloadAndBootstrapStore(storeId)).status).toBe('updated');
    expect(requests.mock.calls.filter(([url]) => String(url).includes('/bootstrap?'))).toHaveLength(1);
    // Sync rests during a download and has to be released after a retry too.
    expect(isSyncPaused()).toBe(false);
  });

  test('a user name that got lost on this device is asked for again', async () => {
    // Login has stored the name, so it is emptied here to bring about the loss.
    await secureStorage.setUsername('');
    const { username } = await storeService.resolveBootstrapUserContext();
    expect(username).toBeTruthy();
    expect(await secureStorage.getUsername()).toBe(username);
  });

  describe('when it fails', () => {
    // Gives the failures something to lose: a full copy and a change that hasn't been sent.
    beforeEach(async () => {
      await storeService.downloadAndBootstrapStore(storeId);
      await queueUnsentCustomer();
    });

    // `force` gets past the fresh copy, and `skipPreSync` leaves the download as the one thing
    // that can fail.
    const tryAgain = () => storeService.downloadAndBootstrapStore(storeId, { force: true, skipPreSync: true });

    async function expectNothingChanged() {
      expect(await all('SELECT COUNT(*) AS n FROM products')).toEqual([{ n: products.length }]);
      expect(await all('SELECT entity_id FROM sync_queue')).toEqual([{ entity_id: 'ama' }]);
      // A failed attempt must not make the old copy count as stale either.
      expect(await storeService.isBootstrapFresh(storeId)).toBe(true);
    }

    test.each([
      ['a slow network brings takes as long as it needs', true],
      ['stops coming is given up', false],
    ])('an answer that %s', async (_what, ends) => {
      const dripping: Server = createServer(async (_request, response) => {
        // Fourteen characters at 40 ms each take about 560 ms, longer than the timeout of 300,
        // though no gap comes near it. The answer passes only if the time starts again with each
        // piece; without the closing brace, silence uses it up.
        for (const piece of '{"version":"7"') {
          response.write(piece);
          await new Promise((next) => setTimeout(next, 40));
        }
        if (ends) response.end('}');
      });
      await new Promise<void>((resolve) => dripping.listen(0, '127.0.0.1', resolve));
      setApiBaseUrlForTests(`http://127.0.0.1:${(dripping.address() as AddressInfo).port}`);
      // The error is kept as a value, so the server is closed before an expectation can throw.
      const fetched = await fetchBootstrapEnvelope(storeId, { timeoutMs: 300 }).catch((error: unknown) => error);
      // The unfinished answer would otherwise hold its connection, and with it the server, open.
      dripping.closeAllConnections();
      dripping.close();
      expect(fetched).toMatchObject(ends ? { version: '7' } : { reason: 'network_timeout' });
    });

    test('a connection that breaks half-way is tried again, then named', async () => {
      const answer = JSON.stringify({ products: [{ id: 'half' }] });
      let calls = 0;
      const cutting: Server = createServer((_request, response) => {
        calls += 1;
        // Announces 28 bytes, of which 20 are sent before the socket is destroyed, so the client
        // sees a break and not an end.
        response.writeHead(200, { 'Content-Length': String(answer.length) });
        response.write(answer.slice(0, 20), () => response.destroy());
      });
      await new Promise<void>((resolve) => cutting.listen(0, '127.0.0.1', resolve));
      setApiBaseUrlForTests(`http://127.0.0.1:${(cutting.address() as AddressInfo).port}`);
      hurry();
      const failure = await tryAgain().catch((error: unknown) => error);
      cutting.close();
      expect(failure).toMatchObject({
        message: expect.stringContaining('The connection was lost during the download.'),
      });
      // By which screens offer help with the connection.
      expect(isServerUnreachableError(failure)).toBe(true);
      // One attempt and three more, with a pause before each of the three.
      expect(calls).toBe(4);
      await expectNothingChanged();
    });

    test('an answer that breaks off is none, wherever it does, though a phone takes it for whole', async () => {
      // Makes the answer long enough to be sent in several lines, which gives the cuts below their
      // places.
      addCustomers();
      const request = vi.spyOn(globalThis, 'fetch');
      await fetchBootstrapEnvelope(storeId);
      // Repeats the recorded request with its own arguments to get the raw text, line breaks
      // included.
      const text = await (await fetch(...(request.mock.lastCall ?? ['']))).text();
      const lineEnds = [...text.matchAll(/\n/g)].map(({ index }) => index);
      expect(lineEnds).toHaveLength(2);
      hurry();
      // Cuts before, at, just after and 500 characters past both line breaks, and one character
      // before the end: nine texts.
      const ends = [...lineEnds.flatMap((at) => [at - 1, at, at + 1, at + 500]), text.length - 1];
      // Ends in brackets like a whole answer although the later lines are absent, so a look at the
      // end of the text isn't enough.
      const closedTooSoon = `${text.slice(0, lineEnds[0])}\n]}`;
      for (const part of [...ends.map((end) => text.slice(0, end)), closedTooSoon]) {
        // Builds a new `Response` for each call, because a body can be read just once and the
        // attempts are repeated.
        request.mockImplementation(async () => new Response(part));
        await expect(tryAgain()).rejects.toThrow('Invalid bootstrap response');
      }
      request.mockImplementation(async () => new Response(''));
      await expect(tryAgain()).rejects.toThrow('sent no data');
      await expectNothingChanged();
      request.mockImplementation(async () => new Response(text));
      // The uncut text passes by the same way, so the refusals came from the cuts. The outlet's
      // own customers bring the count above the 2500 added.
      expect((await tryAgain()).metadata.counts?.customers).toBeGreaterThan(2500);
    });

    test('a text that is too long for a phone’s engine isn’t fetched four times', async () => {
      // Stands in for an engine that can't make a string of this length.
      vi.spyOn(TextDecoder.prototype, 'decode').mockImplementation(() => {
        throw new RangeError('String length exceeds limit');
      });
      const requests = vi.spyOn(globalThis, 'fetch');
      await expect(tryAgain()).rejects.toThrow('too long for this device');
      // Another attempt would bring the same text and meet the same limit.
      expect(requests.mock.calls.filter(([url]) => String(url).includes('/bootstrap?'))).toHaveLength(1);
      await expectNothingChanged();
    });

    test.each([
      [{ kind: 'not-json' } as const, 'Invalid bootstrap response (200).'],
      [{ kind: 'status', status: 503, body: { error: 'Back soon.' } } as const, 'Back soon.'],
    ])('after %j four times it gives up', async (fault, message) => {
      // Four faults, for the first attempt and its three repeats. With one fewer the last attempt
      // would succeed, as the next test shows.
      server.faults.next(/bootstrap$/, fault, 4);
      hurry();
      // The text of the 503 reaches the person, but its status code isn't passed on.
      await expect(tryAgain()).rejects.toMatchObject({ message, statusCode: undefined });
      await expectNothingChanged();
    });

    test('three failures and then an answer are a success', async () => {
      server.faults.next(/bootstrap$/, { kind: 'no-answer' }, 3);
      hurry();
      expect((await tryAgain()).status).toBe('updated');
    });

    test.each([
      ['a damaged answer', { products: { id: 'x' } }, 'arrived damaged'],
      ['an empty answer', {}, 'sent no data'],
      ["another outlet's data", { store: { id: 'other' }, products: [] }, "another store's data"],
    ])('%s is refused', async (_what, body, message) => {
      // One fault is enough to show that there is no repeat: a second request would get the real
      // answer and succeed.
      server.faults.next(/bootstrap$/, { kind: 'status', status: 200, body });
      await expect(tryAgain()).rejects.toThrow(message);
      await expectNothingChanged();
    });

    test('who has lost access is told at once', async () => {
      const body = { error: 'You no longer work here.', reason: 'revoked' };
      server.faults.next(/bootstrap$/, { kind: 'status', status: 403, body });
      // Unlike the 503 above, a refusal keeps its status, reason and body for the caller.
      await expect(tryAgain()).rejects.toMatchObject({ statusCode: 403, reason: 'revoked', payload: body });
      await expectNothingChanged();
    });

    test('an abort ends the wait for the next attempt', async () => {
      server.faults.next(/bootstrap$/, { kind: 'no-answer' });
      const abort = new AbortController();
      const download = storeService.downloadAndBootstrapStore(storeId, { force: true, signal: abort.signal });
      // Waits for the warning, so the abort falls into the pause. `hurry` isn't used here, and the
      // full 1000 ms would have to pass otherwise.
      await vi.waitFor(() => expect(console.warn).toHaveBeenCalledWith(expect.stringContaining('retrying in 1000ms')));
      abort.abort();
      await expect(download).rejects.toMatchObject({ name: 'AbortError' });
    });
  });

  describe('catching up', () => {
    beforeEach(() => storeService.downloadAndBootstrapStore(storeId));

    const serverSays = (status: object, times = 1) =>
      server.faults.next(/bootstrap\/status$/, { kind: 'status', status: 200, body: status }, times);
    // Counts on a spied `fetch`, so a test has to set the spy before the work it measures.
    const snapshots = () => vi.mocked(fetch).mock.calls.filter(([url]) => String(url).includes('/bootstrap?')).length;

    // The two numbers are the expected cycles and snapshots. In the third row a cycle tries to
    // send the waiting change, which stays, and so the snapshot is left out.
    test.each([
      ['the feed goes on: only a sync', [{ incremental_ok: true }], false, 1, 0],
      ['a snapshot is needed and nothing waits', [{ snapshot_required: true }], false, 0, 1],
      ['changes wait and stay: no snapshot', [{ snapshot_required: true }], true, 1, 0],
      ['nothing to do', [{}], false, 0, 0],
    ])('%s', async (_what, answers, hasUnsent, syncs, downloads) => {
      for (const answer of answers) serverSays(answer);
      if (hasUnsent) await queueUnsentCustomer();
      vi.spyOn(globalThis, 'fetch');
      // The download in the set-up ran a cycle of its own, which must not count.
      sync.mockClear();
      await storeService.catchUpStore(storeId);
      expect([sync.mock.calls.length, snapshots()]).toEqual([syncs, downloads]);
    });

    test.each([
      ['a page of something in between', 200, { kind: 'not-json' }],
      ['a server in trouble', 500, { kind: 'status', status: 500, body: { error: 'Down.' } }],
    ] as const)('%s is no answer', async (_what, status, fault) => {
      server.faults.next(/bootstrap\/status$/, fault);
      // Even a 200 fails when its body can't be read, and the text `Down.` of the 500 doesn't get
      // into the error.
      const nothingSaid = { message: `Bootstrap status failed (${status})`, payload: undefined };
      await expect(storeService.fetchBootstrapStatus(storeId)).rejects.toMatchObject(nothingSaid);
    });

    test('once everything is sent the server is asked again', async () => {
      // Two answers in order: a snapshot is needed at first, and after the sending the feed is
      // enough.
      serverSays({ snapshot_required: true });
      serverSays({ incremental_ok: true });
      await queueUnsentCustomer();
      vi.spyOn(globalThis, 'fetch');
      // Plays a cycle that sends everything, so nothing waits when the queue is looked at again.
      sync.mockImplementationOnce(async () => {
        await db.runAsync("UPDATE sync_queue SET sync_status = 'synced'");
        return { status: 'success' } as SyncCycleResult;
      });
      await storeService.catchUpStore(storeId);
      expect(snapshots()).toBe(0);
      // Both are questions about the state; the mocked cycle makes no request.
      expect(vi.mocked(fetch)).toHaveBeenCalledTimes(2);
    });
  });
});
