/*
 * Three devices share a test server, and one long test follows the rice held in a warehouse that
 * two outlets use. Counts, corrections and transfers are made from different devices and outlets,
 * and after them expectEverywhere syncs the four device-and-outlet pairs in turn and compares what
 * they show. The steps build on one another: an expected quantity follows from the one before it,
 * so a step can't be moved or dropped alone. Later parts check the server's reports, the list of
 * warehouses while offline, a newly opened device and the repair of a device's local balances.
 */
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { getLocalDb } from '@/db';
import { runLocalMigrations } from '@/db/migrations';
import { useTestDb } from '@/db/testing';
import { qtyAt } from '@/lib/stock/workspace';
import { postCount } from '@/services/stock/count';
import { getWarehouseStockDetailsByLocation } from '@/services/stock/levels';
import { adjustStock } from '@/services/stock/server-adjustments';
import { getLocationAvailability } from '@/services/stock/warehouses';
import { loadSnapshot, saveTransfer } from '@/services/stock/workspace';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { setServedOutlets } from '../server/books/stock/serving';
import { balanceAt } from '../server/books/stock/stock';
import { OWNER } from '../server/demo/people';
import { signIn } from '../server/test-client';
import { startTestServer, type TestServer } from '../server/testing';
import { expectNoDrift } from './drift';
import { goOffline } from './offline';
import { openDevice } from './tills';

let server: TestServer;
useTestDb();
beforeAll(async () => {
  // Warnings and errors still reach the console.
  vi.spyOn(console, 'log').mockImplementation(() => {});
  vi.spyOn(console, 'info').mockImplementation(() => {});
  server = await startTestServer({ merchant: 'demo' });
});
afterAll(() => server.stop());

/**
 * Takes the first row whose name matches, so a pattern has to fit one name. Without a match the
 * result is the text 'undefined', not a missing value.
 */
const idOf = (table: string, name: RegExp) =>
  String(server.store.all(table).find((row) => name.test(`${row.name}`))?.id);

// The wait near the end may take 120 seconds by itself, so the limit has to be well above that.
it('a warehouse holds one quantity, whichever outlet counts, corrects or moves it', { timeout: 240_000 }, async () => {
  const [wholesale, corner] = [idOf('stores', /Wholesale/), idOf('stores', /Corner/)];
  const [tema, rice] = [idOf('inventory_locations', /^Tema/), idOf('products', /jasmine rice/i)];
  const owner = String(server.store.all('users').find((row) => row.phone === OWNER.phone)?.id);
  // Every permission is granted, so a refusal in this test comes from the stock rules.
  const acting = (storeId: string) => ({ storeId, actorUserId: owner, actorName: 'Owner', can: () => true });

  const both = await openDevice(server, 'both', OWNER, [wholesale, corner]);
  const first = await openDevice(server, 'first', OWNER, [wholesale]);
  const second = await openDevice(server, 'second', OWNER, [corner]);
  // The order matters: these are taken apart by position further down. The device that holds both
  // outlets appears twice, once for each.
  const places = [
    { at: both, storeId: wholesale },
    { at: both, storeId: corner },
    { at: first, storeId: wholesale },
    { at: second, storeId: corner },
  ];
  type Place = (typeof places)[number];

  // The listed quantities stay an array, so a separate row for each outlet would fail the
  // comparison even if the numbers added up.
  const readSeen = async (storeId: string) => ({
    snapshot: qtyAt((await loadSnapshot(acting(storeId))).balances, rice, tema),
    listed: (await getWarehouseStockDetailsByLocation(tema))
      .filter((row) => row.product_id === rice)
      .map((row) => row.quantity_base),
    onServer: (await getLocationAvailability(tema, rice)).onHand,
  });
  // A place is compared right after its own sync, before later places have synced. A change must
  // therefore have reached the server before this is called.
  async function expectEverywhere(quantity: number) {
    for (const { at, storeId } of places) {
      const seen = await at(storeId, async () => {
        await runSyncCycle('manual');
        return readSeen(storeId);
      });
      expect(seen).toEqual({ snapshot: quantity, listed: [quantity], onServer: quantity });
    }
  }
  // The quantity is what was found, not a difference. The snapshot is loaded anew for each count,
  // so the system quantity it is held against is current.
  const count = ({ at, storeId }: Place, quantity: number) =>
    at(storeId, async () => {
      const draft = { placeId: tema, counted: new Map([[rice, quantity]]), countedBy: '', postedBy: '' };
      return postCount(acting(storeId), await loadSnapshot(acting(storeId)), draft);
    });
  // Takes a signed difference, unlike a count: 2 on a stock of 35 gives 37.
  const adjust = ({ at, storeId }: Place, quantity_change: number) =>
    at(storeId, () =>
      adjustStock({
        product_id: rice,
        store_id: storeId,
        location_id: tema,
        location_type: 'warehouse',
        adjustment_type: 'correction',
        quantity_change,
        reason: 'Torn bags',
      }),
    );
  // The floor belongs to the acting outlet, so the goods leave the shared warehouse. The quantity
  // is in the product's base unit, so 7 takes exactly 7 off the balance.
  const toFloor = ({ at, storeId }: Place, qty: number) =>
    at(storeId, async () => {
      const snapshot = await loadSnapshot(acting(storeId));
      const uomId = String(server.store.get('products', rice)?.base_uom_id);
      const lines = [{ productId: rice, uomId, qty }];
      return saveTransfer(acting(storeId), snapshot, { fromPlaceId: tema, toPlaceId: snapshot.floor?.id ?? '', lines });
    });

  const opening = balanceAt(server.store, corner, rice, tema);
  // Makes the count of 40 a shortage: from an opening 100 the variance would be -60.
  expect(opening).toBeGreaterThan(40);
  await expectEverywhere(opening);

  // The corner shop never booked any there, so its part goes below 0.
  const [bothWholesale, bothCorner, onlyWholesale, onlyCorner] = places as [Place, Place, Place, Place];
  const counted = { systemQty: opening, countedQty: 40, varianceQty: 40 - opening };
  expect(await count(bothCorner, 40)).toMatchObject({ ok: true, countLines: [counted] });
  const row = { quantity_before: opening, quantity_after: 40 };
  // The adjustment is filed under the corner shop, yet its before and after are those of the whole
  // warehouse. It must still be the newest row when this reads it.
  expect(server.store.all('inventory_adjustments').at(-1)).toMatchObject({ store_id: corner, ...row });
  await expectEverywhere(40);
  // Two outlets on two devices change the same figure: 40 - 5 + 2 = 37. The transfers then leave
  // 37 - 7 - 10 = 20.
  await adjust(onlyCorner, -5);
  await adjust(bothWholesale, 2);
  await expectEverywhere(37);
  expect(await toFloor(onlyCorner, 7)).toMatchObject({ ok: true });
  expect(await toFloor(onlyWholesale, 10)).toMatchObject({ ok: true });
  await expectEverywhere(20);
  // One more than the 20 that are left.
  await expect(adjust(onlyWholesale, -21)).rejects.toThrow('Insufficient stock');
  expect(await count(onlyWholesale, 1000)).toMatchObject({ ok: true });
  await expectEverywhere(1000);

  // Reports of either outlet know the whole, and list only its own documents.
  const client = await signIn(server, OWNER, { storeId: corner });
  for (const storeId of [wholesale, corner]) {
    const { rows } = await client.get(`/stores/${storeId}/stock-snapshot?view=by_location&location_id=${tema}`);
    expect(rows.find((row: { product: { id: string } }) => row.product.id === rice)).toMatchObject({
      quantity_base: 1000,
    });
    const history = await client.get(
      `/stores/${storeId}/stock-history?all_dates=1&place_id=${tema}&product_id=${rice}`,
    );
    // An array matches only at equal length, so a second balance for the other outlet would fail
    // here.
    expect(history.balances.latest).toMatchObject([{ quantity: 1000 }]);
    const own = server.store.ofOutlet('inventory_adjustments', storeId);
    const documents = own.filter((row) => row.product_id === rice && row.location_id === tema);
    expect(history.rows).toHaveLength(documents.length);
  }

  // Which outlets a warehouse serves is known offline too, and follows a change.
  const warehousesAt = (storeId: string) =>
    both(storeId, async () => {
      // The sync has to come first, because the list is then read without a connection.
      await runSyncCycle('manual');
      goOffline();
      const { locations } = await loadSnapshot(acting(storeId));
      return locations.filter((place) => place.locationType === 'warehouse').map((place) => place.name);
    });
  expect(await warehousesAt(wholesale)).toEqual(['Tema Warehouse']);
  expect(await warehousesAt(corner)).toEqual(['Osu Store Room', 'Tema Warehouse']);
  // The new list replaces the old one: the corner shop isn't in it and loses the store room. The
  // devices learn of it at their next sync.
  setServedOutlets(server.store, 'warehouse', idOf('inventory_locations', /^Osu/), [wholesale]);
  expect(await warehousesAt(wholesale)).toEqual(['Osu Store Room', 'Tema Warehouse']);
  expect(await warehousesAt(corner)).toEqual(['Tema Warehouse']);

  const fresh = await openDevice(server, 'fresh', OWNER, [corner]);
  // No sync is started here, so opening the device must already have brought the whole balance.
  expect(await fresh(corner, () => readSeen(corner))).toMatchObject({ snapshot: 1000, listed: [1000] });
  // An older release kept only what its own outlet had booked, and has pulled past the rest.
  await second(corner, async () => {
    const db = await getLocalDb();
    await db.runAsync('DELETE FROM inventory_balances WHERE store_id <> ?', [corner]);
    // With its entry gone, the repair no longer counts as applied when the migrations run again.
    await db.runAsync("DELETE FROM applied_repairs WHERE id = 'stock.shared_warehouses'");
    await runLocalMigrations(db, { force: true });
    // One cycle may not bring everything back, so syncing and reading are repeated until both
    // figures fit or the time is up.
    await vi.waitFor(async () => {
      await runSyncCycle('manual');
      expect(await readSeen(corner)).toMatchObject({ snapshot: 1000, listed: [1000] });
    }, 120_000);
  });
  for (const { at, storeId } of places) await at(storeId, () => expectNoDrift(storeId));
});
