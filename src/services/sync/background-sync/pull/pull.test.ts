/*
 * Runs whole pulls against a test server and compares the local tables, the stored position and
 * the events with what the server holds. Many tests pull once at the start, so that the next count
 * speaks of their own changes alone. Trouble is mostly made by standing in for `fetch`: a request
 * is refused, or something happens between the server's answer and its use here. The feed is on by
 * default and is turned off where a pull by time is wanted.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { getLocalDb } from '@/db';
import { getOplogCursor, setOplogChangefeedCapability, setOplogCursor } from '@/db/marks/oplog-cursor';
import { secureStorage } from '@/lib/access/secure-storage';
import { nowIso } from '@/lib/dates/time';
import { newId } from '@/lib/ids';
import { beginUnsettledCycle } from '@/lib/sync/cycle/cycle-watchdog';
import { onNoRoom } from '@/platform/storage/no-room';
import { withSignedInCashier } from '@/services/session/testing';
import { localStoreService } from '@/services/sync/local-store';
import { getLastPullServerCounts } from '@/services/sync/server-counts';
import { storeService } from '@/services/sync/store';
import { type LocalDataEvent, localDataEvents } from '@/stores/local-data-events';
import { provideTill } from '@/stores/till';
import { settleOrder } from '../../../../../server/books/orders/settle-order';
import { moveStock } from '../../../../../server/books/stock/stock';
import { TINY } from '../../../../../server/testing';
import { IDLE_TILL } from '../../../../../test/till';
import type { SyncCycleContext } from '../cycle-context';
import { pauseSync, resumeSync } from '../index';
import { readActiveAuthSessionContext } from '../sync-session';
import { pullOperations } from './index';
import { insertRow, readRow, readRows } from './testing';
import { getLastPullAt, setLastPullAt, setLastSuccessfulSyncAt } from './times';

const { storeId, customerId } = TINY;
const server = withSignedInCashier();

/**
 * Made anew for each test, since an aborted signal stays aborted and would end the later pulls
 * too.
 */
let controller: AbortController;
beforeEach(() => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  setOplogChangefeedCapability(true);
  controller = new AbortController();
});

async function pull(fields: Partial<SyncCycleContext> = {}) {
  // Read at the start of each pull, so the cycle belongs to the outlet open at that moment, and
  // one opened later counts as another.
  const session = await readActiveAuthSessionContext();
  const { signal } = controller;
  return pullOperations({
    trigger: 'background',
    userRequested: false,
    session,
    signal,
    token: beginUnsettledCycle(),
    ...fields,
  });
}

const shelves = async () =>
  (await readRows('SELECT name FROM product_categories ORDER BY name')).map(({ name }) => name);

function addShelves(count: number, name = 'Shelf'): void {
  // All shelves go into one change of the server and so share one moment. Their ids come from the
  // name: a second call with another name adds shelves, one with the same name writes over them.
  server().store.change({}, (write) => {
    for (let index = 0; index < count; index += 1) {
      write.put('product_categories', {
        id: `${name}-${index}`,
        store_id: storeId,
        name: `${name} ${index}`,
        is_active: true,
      });
    }
  });
}

/** The server changes totals without a new version. */
const owe = (cents: number) =>
  server().store.change({}, (write) => write.derive('customers', { id: customerId, credit_balance_cents: cents }));
const owedHere = async () => (await readRow('customers', `id = '${customerId}'`))?.credit_balance_cents;

/** A pull by time can't tell changes of one moment apart. */
async function nextMoment(): Promise<void> {
  const now = Date.now();
  await vi.waitUntil(() => Date.now() > now, { interval: 1 });
}

describe('the change feed', () => {
  it('is taken in page by page, once', async () => {
    await pull();
    addShelves(1200);
    const events: LocalDataEvent[] = [];
    const stop = localDataEvents.subscribe((event) => events.push(event));
    // The pages of 500, 500 and 200 add up in one result and are told of in one event after the
    // last. The empty pull that follows sends none.
    expect(await pull()).toEqual({ processed: 1200, ok: true });
    expect(await pull()).toEqual({ processed: 0, ok: true });
    stop();
    expect(await shelves()).toHaveLength(1200);
    // The cursor ends in the number of the server's newest change, so nothing is left to ask for.
    expect(await getOplogCursor(storeId)).toMatch(new RegExp(`${server().store.head}$`));
    expect(events).toMatchObject([{ reason: 'pull:applied', tables: ['product_categories'] }]);
    expect(getLastPullServerCounts({ storeId })).toMatchObject({ products: TINY.products.length });
  });

  it('says whose stock it changed', async () => {
    await pull();
    const [{ id }] = TINY.products;
    const { store } = server();
    const sold = { id: newId(), storeId, productId: id, locationId: null, change: -1, type: 'sale' };
    store.change({}, (write) => moveStock(write, store, sold));
    const events: LocalDataEvent[] = [];
    const stop = localDataEvents.subscribe((event) => events.push(event));
    await pull();
    stop();
    // The lists must also match in length, so exactly one event came, and it names the sold
    // product alone.
    expect(events).toMatchObject([{ productIds: [id] }]);
  });

  it('follows the outlet to another catalogue', async () => {
    await insertRow('stores', { id: storeId, catalog_id: 'old' });
    const list = (id: string) => insertRow('store_products', { store_id: storeId, product_id: id, is_active: 1 });
    await list('of-the-old');
    await pull();
    expect(await readRow('store_products', "product_id = 'of-the-old'")).toBeNull();
    // The first pull has stored the server's catalogue id, so the second sees no switch and must
    // leave this row alone.
    await list('later');
    await pull();
    expect(await readRow('store_products', "product_id = 'later'")).toMatchObject({ is_active: 1 });
    expect(await readRow('stores')).toMatchObject({ catalog_id: TINY.catalogId });
    expect(await readRow('app_state', `key = 'catalog_switch_bootstrap:${storeId}'`)).toMatchObject({ value: '1' });
  });

  it('comes again from a page that could not be written', async () => {
    await pull();
    addShelves(600);
    const db = await getLocalDb();
    // The first trigger makes one shelf fail, the second keeps that failure from being put aside
    // as a dead letter, so the page can't be settled either way. Shelf 550 is in the second page:
    // the 500 shelves of the first stay, and the 100 of the second come again.
    await db.execAsync(`
      CREATE TRIGGER refuse BEFORE INSERT ON product_categories WHEN NEW.name = 'Shelf 550' BEGIN SELECT RAISE(ABORT, 'no'); END;
      CREATE TRIGGER full BEFORE INSERT ON sync_dead_letters BEGIN SELECT RAISE(ABORT, 'full'); END`);
    expect(await pull()).toMatchObject({ ok: false, localApplyFailed: true });
    await db.execAsync('DROP TRIGGER refuse; DROP TRIGGER full');
    expect(await pull()).toEqual({ processed: 100, ok: true });
    expect(await shelves()).toHaveLength(600);
  });

  it('tells of a sale that was paid at another till', async () => {
    const sale = { id: 's1', store_id: storeId, total_cents: 500, paid_at_checkout_cents: 0 };
    server().store.change({}, (write) => write.put('sales', { ...sale, buyer_payment_status: 'unpaid' }));
    await pull();
    // The share of 500 covers the whole total of 500, so settling the order turns the sale from
    // unpaid to paid.
    server().store.change({}, (write) => {
      const share = { store_id: storeId, sale_id: 's1', amount_cents: 500, status: 'applied' };
      write.put('payment_allocations', { id: 'share', ...share });
      settleOrder(write, server().store, 's1');
    });
    await pull();
    expect(await readRow('sales')).toMatchObject({ buyer_payment_status: 'paid', amount_paid_cents: 500 });
  });

  it('gives way to a pull by time while it can’t answer, and goes on where it was', async () => {
    await pull();
    const cursor = await getOplogCursor(storeId);
    addShelves(2);
    // Only this one request fails. The pull by time brings both shelves but leaves the feed's
    // cursor alone, so the pull after it gets the same two again and counts them.
    server().faults.next('/sync/pull', { kind: 'status', status: 503, body: { error: 'oplog_unavailable' } });
    expect(await pull()).toMatchObject({ ok: true });
    expect(await shelves()).toEqual(['Shelf 0', 'Shelf 1']);
    expect(await getOplogCursor(storeId)).toBe(cursor);
    expect(await pull()).toMatchObject({ processed: 2, ok: true });
  });

  it('leaves nothing out when it fails between two changes of one moment', async () => {
    await pull();
    addShelves(600);
    const { fetch } = globalThis;
    vi.spyOn(globalThis, 'fetch')
      .mockImplementationOnce(fetch)
      .mockImplementationOnce(async () => Response.json({ error: 'oplog_unavailable' }, { status: 503 }));
    expect(await pull()).toMatchObject({ ok: true });
    expect(await shelves()).toHaveLength(600);
  });

  it('has no old rows afterwards when a pull from an earlier time breaks off', async () => {
    const earlier = nowIso();
    await nextMoment();
    // The balance changes without a new version, so only `updated_at` tells 100 from 200, and
    // equal times don't count as newer. Each step therefore needs a moment of its own.
    owe(100);
    addShelves(600);
    await nextMoment();
    owe(200);
    server().store.change({}, (write) => write.put('product_categories', { id: 'Shelf-0', name: 'Renamed' }));
    await pull();
    await setLastPullAt(earlier, storeId);
    const { fetch } = globalThis;
    const refuse = (status: number, error: string) => async () => Response.json({ error }, { status });
    // In order: the feed refuses, the pull by time gets its first page, and its second is refused.
    // The device holds the newest state already, and a page from the earlier time must not bring
    // the balance of 100 or the old name back.
    vi.spyOn(globalThis, 'fetch')
      .mockImplementationOnce(refuse(503, 'oplog_unavailable'))
      .mockImplementationOnce((...request) => fetch(...request))
      .mockImplementationOnce(refuse(503, 'busy'));
    expect(await pull()).toMatchObject({ ok: false });
    expect(await pull()).toMatchObject({ ok: true });
    expect(await readRow('product_categories', "id = 'Shelf-0'")).toMatchObject({ name: 'Renamed' });
    expect(await owedHere()).toBe(200);
  });

  it.each([
    ['the feed can’t answer', true],
    ['the server hasn’t said yet that it has a feed', false],
  ])('has no old totals afterwards when %s and the pull by time breaks off', async (_what, isCapable) => {
    await setLastPullAt(nowIso(), storeId);
    await nextMoment();
    owe(100);
    addShelves(600);
    await nextMoment();
    owe(200);
    await pull();

    setOplogChangefeedCapability(isCapable);
    const { fetch } = globalThis;
    // A function, because the body of a Response can be read just once and this answer may be
    // given several times.
    const busy = async () => Response.json({ error: 'oplog_unavailable' }, { status: 503 });
    const fetches = vi.spyOn(globalThis, 'fetch').mockImplementation(busy);
    // Answers queued with Once are used up in order before the lasting one. With the feed that
    // makes busy, real, busy; without it real, busy. Either way just the first page of the pull by
    // time gets through.
    if (isCapable) fetches.mockImplementationOnce(busy);
    fetches.mockImplementationOnce(fetch);
    await pull();
    fetches.mockRestore();
    setOplogChangefeedCapability(true);
    expect(await pull()).toMatchObject({ ok: true });
    expect(await owedHere()).toBe(200);
  });

  it('tells of a full device when there is no room for its changes', async () => {
    await pull();
    const noRoom = vi.fn();
    onNoRoom(noRoom);
    // Caps the database at the pages it has now, so that it can't grow for the 600 shelves and
    // SQLite reports it as full.
    const [size] = await readRows('PRAGMA page_count');
    await readRows(`PRAGMA max_page_count = ${size?.page_count}`);
    addShelves(600);
    expect(await pull()).toMatchObject({ ok: false });
    expect(noRoom).toHaveBeenCalled();
  });

  it('waits with a new download while somebody is selling', async () => {
    // Cursor 1 lies behind what the compacted log still holds, so the feed can't go on from it and
    // only a new download would help.
    await setOplogCursor('1', storeId);
    server().store.compact();
    provideTill({ ...IDLE_TILL, isMidSale: () => true });
    // `toEqual` passes over the undefined `error` of a pull that was skipped without a reason.
    expect(await pull()).toEqual({ processed: 0, ok: true, skipped: true, deferredSelling: true });
    provideTill(null);
  });

  // The results are the ends that `assertPullGoesOn` throws. Aborting needs a function around it,
  // because `controller` is set only when a test begins, while this list is made before.
  const interruptions: [what: string, interrupt: () => unknown, result: object][] = [
    ['the cycle is given up', () => controller.abort(), { ok: false, error: 'Sync cycle aborted' }],
    ['sync is paused', pauseSync, { ok: true, skipped: true, recoveryPending: true }],
    ['another outlet is opened', () => secureStorage.setCurrentStoreId('other'), { ok: true, skipped: true }],
  ];

  it.each(interruptions)('is not written when %s before the answer arrives', async (_what, interrupt, result) => {
    await pull();
    addShelves(1);
    const fetched = vi.spyOn(globalThis, 'fetch').mockImplementationOnce(async (...request) => {
      const answer = await fetch(...request);
      await interrupt();
      return answer;
    });
    expect(await pull()).toEqual({ processed: 0, ...result });
    expect(fetched).toHaveBeenCalled();
    // A pause outlasts the pull, so it is lifted here, also in the cases that didn't set one.
    resumeSync();
    expect(await shelves()).toEqual([]);
  });
});

describe('a snapshot that another tab writes during a pull', () => {
  // Fetches the snapshot now but writes it only when the returned function is called, so it can be
  // older than what is pulled in between.
  async function makeSnapshot() {
    const payload = await storeService.getBootstrapData(storeId);
    return () => localStoreService.importBootstrapPayload({ ...payload.store, id: storeId }, payload);
  }

  /** The work is done when the server has answered the pull's request of that number. */
  function beforeAnswer(wanted: number, work: () => Promise<unknown>): void {
    const { fetch } = globalThis;
    let requests = 0;
    vi.spyOn(globalThis, 'fetch').mockImplementation(async (url, init) => {
      const answer = await fetch(url, init);
      // Requests to other paths, such as those of the work itself, pass uncounted.
      if (String(url).endsWith('/sync/pull') && ++requests === wanted) await work();
      return answer;
    });
  }

  it.each([true, false])('loses none of the later changes that were here already (feed: %s)', async (isCapable) => {
    setOplogChangefeedCapability(isCapable);
    await pull();
    const writeSnapshot = await makeSnapshot();
    for (const name of ['Left', 'Right']) {
      await nextMoment();
      addShelves(500, name);
    }
    // The snapshot was made before either group of shelves, so writing it now sets the outlet
    // back. The position must go back with it, or the next pull would go on behind the first 500
    // and never bring them again.
    beforeAnswer(2, writeSnapshot);
    await pull();
    await pull();
    expect(await shelves()).toHaveLength(1000);
  });

  it('is not undone by an older page', async () => {
    await pull();
    addShelves(1);
    // The answer still holds the old name, while the snapshot is made after the renaming and
    // written before the page can be. Its new id ends the pull as skipped, and the page is
    // dropped.
    beforeAnswer(1, async () => {
      server().store.change({}, (write) => write.put('product_categories', { id: 'Shelf-0', name: 'Renamed' }));
      await (await makeSnapshot())();
    });
    expect(await pull()).toMatchObject({ ok: true, skipped: true });
    expect(await shelves()).toEqual(['Renamed']);
  });
});

describe('a server without a change feed', () => {
  // Runs after the outer `beforeEach`, which has just turned the feed on.
  beforeEach(() => setOplogChangefeedCapability(false));

  it('is asked for everything since the last time', async () => {
    addShelves(600);
    expect(await pull()).toMatchObject({ ok: true });
    const since = await getLastPullAt(storeId);
    // A missing time fails here too: `Date.parse('')` gives NaN, which is not less than any
    // number.
    expect(Date.now() - Date.parse(since ?? '')).toBeLessThan(60_000);
    addShelves(1, 'New shelf');
    expect(await pull()).toEqual({ processed: 1, ok: true });
    expect(await shelves()).toHaveLength(601);
  });

  it.each([
    ['missing', null, 14],
    ['in the future', 10, 14],
    ['just a little ahead', 4, 0],
  ])('is asked from a safe time when the last one is %s', async (_what, minutesAhead, daysBack) => {
    // Null stays null, and then nothing is stored. A time 10 minutes ahead is given up for one 14
    // days back, while 4 minutes ahead is still accepted.
    const stored = minutesAhead && new Date(Date.now() + minutesAhead * 60_000).toISOString();
    if (stored) await setLastPullAt(stored, storeId);
    const bodies: string[] = [];
    vi.spyOn(globalThis, 'fetch').mockImplementationOnce(async (url, init) => {
      bodies.push(String(init?.body));
      return fetch(url, init);
    });
    await pull();
    const { last_sync } = JSON.parse(bodies[0] ?? '{}');
    // A time that is kept must be sent unchanged. Otherwise two digits leave 0.005 days, about
    // seven minutes, for the time that the test itself takes.
    if (daysBack === 0) expect(last_sync).toBe(stored);
    else expect((Date.now() - Date.parse(last_sync)) / 86_400_000).toBeCloseTo(daysBack, 2);
  });

  it('isn’t asked right after a long absence, which brought the whole outlet', async () => {
    // Eight days count as a long absence, so the check before the pull loads the whole outlet.
    // Nobody asked for this cycle, so the pull by time is then skipped, yet the products are here.
    const longAgo = new Date(Date.now() - 8 * 86_400_000).toISOString();
    await setLastSuccessfulSyncAt(longAgo, storeId);
    vi.spyOn(server().store, 'changesAfter').mockName('feed');
    server().store.compact();
    expect(await pull()).toMatchObject({
      skipped: true,
      error: expect.stringMatching(/^This device was just refreshed/),
    });
    expect(await readRow('products')).not.toBeNull();
  });
});

it('pulls nothing while no outlet is open', async () => {
  // With no outlet open there is no position to go on from, and the pull ends before it asks the
  // server for changes.
  await secureStorage.clear();
  const error = 'Open a store on this device before downloading updates.';
  expect(await pull()).toEqual({ processed: 0, ok: true, skipped: true, error });
});
