/*
 * Runs the drift check of a till against a test server: spoil the local database or the server,
 * let the check run, and look at the banner, the repair steps and the stored episode. The first
 * tests go through `verifyAfterSyncCycle`, as a sync cycle would. The group about the download
 * calls the escalation directly, to control which step comes next and at what hour. The anomaly
 * store, the mismatch counter and the till are shared by all tests, so they are reset after each
 * one.
 */
import { afterEach, describe, expect, it, vi } from 'vitest';
import { withDbTransaction } from '@/db/db-queue';
import { stampLastVerifiedAt } from '@/db/marks/anomaly-marks';
import { listAnomalyKinds } from '@/lib/sync/drift/anomaly';
import { getAnomalyBannerMessage } from '@/lib/sync/drift/anomaly-wording';
import { cocoaFor, readCocoaStock, sell, withOpenTill } from '@/services/sales/testing';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { readRow, readRows } from '@/services/sync/background-sync/pull/testing';
import { fetchAnomalyServerCounts } from '@/services/sync/server-counts';
import { noteCatalogDigestDirty } from '@/services/sync/server-refresh/digest-cache';
import { storeService } from '@/services/sync/store';
import { useSyncAnomalyStore } from '@/stores/sync-anomaly-store';
import { provideTill } from '@/stores/till';
import { TINY } from '../../../../server/testing';
import { IDLE_TILL } from '../../../../test/till';
import { escalateAnomalyIfNeeded } from './escalation';
import { anomalyDetectionService } from './index';

const { storeId, floorId, boxId, products } = TINY;
const cocoaId = products[0].id;
const HOUR = 3_600_000;
const server = withOpenTill();
const anomaly = useSyncAnomalyStore.getState;

afterEach(() => {
  anomaly().clearAnomaly();
  anomalyDetectionService.consecutiveMismatchesByStore.clear();
  provideTill(null);
});

/**
 * Writes past the app's own services, so the catalog digest has to be marked dirty by hand. The
 * SQL may hold several statements, as the case of the deleted product does.
 */
async function spoil(sql: string): Promise<void> {
  await withDbTransaction((db) => db.execAsync(sql));
  noteCatalogDigestDirty();
}

const check = () => anomalyDetectionService.verifyAfterSyncCycle({ storeId });
/**
 * Throws when no episode row exists, because the text `undefined` isn't JSON. A test that reads a
 * rung therefore also proves that a repair was recorded.
 */
const readEpisode = async () => JSON.parse(String((await readRow('app_state', "key LIKE '%episode%'"))?.value));

/** Checks until all is well again, and gives what the banner said on the way. */
async function checkUntilMended(): Promise<string[]> {
  // A set keeps the order of insertion, so the first entry is what the user saw first, and a
  // sentence repeated over several rounds counts once. Only what shows while the sheet is visible
  // is collected.
  const said = new Set<string>();
  const stop = useSyncAnomalyStore.subscribe(({ isResolutionSheetVisible, anomalyDetails }) => {
    if (isResolutionSheetVisible) said.add(getAnomalyBannerMessage(anomalyDetails));
  });
  // All eight rounds run even if the till is well sooner, so a banner that comes back late is
  // noticed too.
  for (let round = 0; round < 8; round += 1) await check();
  stop();
  expect(anomaly().isAnomalyActive).toBe(false);
  return [...said];
}

// Each case holds a name, the damage, the first sentence the banner must show, and a pattern for
// the last repair step. The pattern `/./` accepts any step that has a name.
it.each([
  [
    'a stock figure',
    `UPDATE inventory_balances SET quantity_base = 3 WHERE product_id = '${cocoaId}'`,
    'Stock by location on this till is different from the server.',
    /targeted_reconcile|scoped_refetch/,
  ],
  [
    'a listing',
    `UPDATE store_products SET is_active = 0 WHERE product_id = '${cocoaId}'`,
    'The product list on this till needs checking.',
    /scoped_refetch/,
  ],
  [
    'a product and its stock',
    `DELETE FROM products WHERE id = '${cocoaId}'; DELETE FROM inventory_balances WHERE product_id = '${cocoaId}'`,
    'Product list and Stock by location on this till need checking.',
    /./,
  ],
  [
    'a pack',
    `INSERT INTO product_uom_stacks (id, product_id, uom_id) VALUES ('u1', '${cocoaId}', '${boxId}')`,
    'The product list on this till needs checking.',
    /auto_bootstrap/,
  ],
  [
    'a setting',
    'UPDATE store_settings SET max_product_discount_percent = 90',
    'Shop settings on this till are different from the server.',
    /auto_bootstrap/,
  ],
])('names %s that was spoiled, and mends it', async (_what, sql, sentence, rung) => {
  await spoil(sql);
  expect((await checkUntilMended())[0]).toBe(sentence);
  await check();
  expect(anomaly().isAnomalyActive).toBe(false);
  expect((await readEpisode()).lastRung).toMatch(rung);
  // Whatever was spoiled, the stock must end at 24: the case that set it to 3 and the one that
  // deleted the row show that the repair restores it, the others that it does no harm.
  expect(await readCocoaStock()).toBe(24);
});

it('finds nothing on a healthy till with weighed goods, prices of its own and an unsent sale', async () => {
  server().store.change({}, (write) => {
    for (const [index, { id }] of products.entries()) {
      const place = { store_id: storeId, product_id: id, location_id: floorId };
      write.put('inventory_balances', { ...place, quantity_base: [20.1, 0.2, 0.3][index] });
    }
    const box = { product_id: cocoaId, uom_id: boxId };
    write.put('store_product_sell_options', { ...box, store_id: storeId, sell_price_cents: 99 });
    write.put('product_price_tiers', { ...box, id: 't1', min_quantity: 2.5, unit_price_cents: 90 });
    // The keys stand out of alphabetical order, with a null and a fraction nested inside, so that
    // a difference in mere notation would show up as false drift.
    const tax_configuration = { z: [true, null], a: { rate: 12.5 } };
    write.put('store_settings', { store_id: storeId, tax_configuration, max_product_discount_percent: 12.5 });
  });
  await storeService.downloadAndBootstrapStore(storeId, { force: true });
  const cachedCounts = await fetchAnomalyServerCounts();
  if (!cachedCounts) throw new Error('no counts');
  // The same three quantities added in another order, plus 1e-13: equal as stock, but not as
  // floating-point numbers. An exact comparison would count a mismatch here.
  const otherOrder = { ...cachedCounts, inventory_balances_floor_quantity_sum: 0.3 + 0.2 + 20.1 + 1e-13 };
  await anomalyDetectionService.verifyAfterSyncCycle({ storeId, cachedCounts: otherOrder });
  // The map is emptied between tests, so 0 rather than undefined shows that a check compared the
  // figures and found them equal.
  expect(anomalyDetectionService.consecutiveMismatchesByStore.get(storeId)).toBe(0);

  await sell(cocoaFor(9000, 'cash'));
  expect(await checkUntilMended()).toEqual([]);
  // The server has the sale now, and the till doesn't know.
  server().faults.next('/sync/push', { kind: 'answer-lost' });
  await runSyncCycle('manual');
  expect(await checkUntilMended()).toEqual([]);
  expect(await readRows("SELECT 1 FROM app_state WHERE key LIKE '%episode%'")).toEqual([]);
});

it('doesn’t take a change that it hasn’t pulled yet for drift', async () => {
  server().store.change({}, (write) => write.put('store_settings', { store_id: storeId, low_stock_threshold: 3 }));
  expect(await checkUntilMended()).toEqual([]);
});

describe('the download of the outlet', () => {
  const details = { settingsMismatch: { local: 0, server: 1 } };
  // Takes one step of the repair, with the clock moved on by `hours`. Undefined means that the
  // step was carried out; otherwise the result is the reason for leaving it out.
  const climb = async (hours = 0) =>
    (await escalateAnomalyIfNeeded(storeId, details, null, { nowMs: Date.now() + hours * HOUR })).skipped;

  // Two climbs use up the milder steps, so the next one is the download.
  async function reachIt(): Promise<void> {
    await spoil('UPDATE store_settings SET max_product_discount_percent = 90');
    await climb();
    await climb();
  }

  it('comes once a day, and once more after a change of catalog that only success uses up', async () => {
    await reachIt();
    expect(await climb()).toBeUndefined();
    await reachIt();
    // The download above ran at hour 0, so 23 hours later the daily limit still holds.
    expect(await climb(23)).toBe('circuit_breaker');

    // This row lets one more download through in spite of the limit. It is gone once that has
    // succeeded.
    await spoil(`INSERT INTO app_state VALUES ('catalog_switch_bootstrap:${storeId}', '1')`);
    await check();
    expect(await readRow('app_state', "key LIKE 'catalog_switch%'")).toBeFalsy();
  });

  it('backs off while it keeps failing', async () => {
    await reachIt();
    await spoil(`INSERT INTO app_state VALUES ('catalog_switch_bootstrap:${storeId}', '1')`);
    server().faults.next(`/stores/${storeId}/bootstrap/status`, { kind: 'status', status: 500 });
    // The array is evaluated in order: the first climb meets the 500, the second is held back by
    // the wait that follows a failure. The catalog row survives both, and an hour later the
    // download may run again.
    expect([await climb(), await climb()]).toEqual(['import_failed', 'backing_off']);
    expect(await readRow('app_state', "key LIKE 'catalog_switch%'")).toBeTruthy();
    expect(await climb(1)).toBeUndefined();
  });

  it('waits for unsent sales, and for the end of a sale that is open', async () => {
    await reachIt();
    provideTill({ ...IDLE_TILL, isMidSale: () => true });
    expect(await climb()).toBe('deferred_selling');
    provideTill(null);
    await sell(cocoaFor(9000, 'cash'));
    expect(await climb()).toBe('pushable_outbox');
    // The spoiled value is still there, which proves that neither climb replaced the local data.
    expect((await readRow('store_settings', '1'))?.max_product_discount_percent).toBe(90);
  });

  it('isn’t fetched again for a sale that begins while it is on its way', async () => {
    await reachIt();
    // The first two questions are answered with no, so the download starts; from the third on a
    // sale is open.
    const isMidSale = vi
      .fn(() => true)
      .mockReturnValueOnce(false)
      .mockReturnValueOnce(false);
    provideTill({ ...IDLE_TILL, isMidSale });
    // Not awaited, because it can't finish until the till is idle again further down.
    const download = climb();
    // A third question means that the download has met the open sale. The old 90 must still stand
    // then, as nothing may be replaced in the middle of a sale.
    await vi.waitFor(() => expect(isMidSale.mock.calls.length).toBeGreaterThan(2));
    expect((await readRow('store_settings', '1'))?.max_product_discount_percent).toBe(90);
    provideTill(IDLE_TILL);
    expect(await download).toBeUndefined();
    expect((await readRow('store_settings', '1'))?.max_product_discount_percent).not.toBe(90);
  });
});

it('says so after six hours without a check, and stays quiet once dismissed', async () => {
  // Without counts from the server nothing can be compared, so only the age of the last check
  // matters. It is stamped as now, and the limit lies between 5.9 and 6 hours.
  const offline = { storeId, skipCountsRefetchOnFailedPull: true };
  const after = (hours: number) =>
    anomalyDetectionService.verifyAfterSyncCycle({ ...offline, nowMs: Date.now() + hours * HOUR });
  await stampLastVerifiedAt(storeId);
  await after(5.9);
  expect(anomaly().isAnomalyActive).toBe(false);
  await after(6);
  expect([listAnomalyKinds(anomaly().anomalyDetails), anomaly().isResolutionSheetVisible]).toEqual([
    ['verification_stale'],
    true,
  ]);
  anomaly().hideResolutionSheet();
  // Hiding the sheet doesn't wait for the snooze to be saved, so the test does, before it checks
  // again.
  await vi.waitFor(async () => expect(await readRow('app_state', "key LIKE '%snooze%'")).toBeTruthy());
  await after(7);
  expect(anomaly()).toMatchObject({ isAnomalyActive: true, isResolutionSheetVisible: false });
  // A check that reaches the server ends the anomaly, snoozed or not.
  await check();
  expect(anomaly().isAnomalyActive).toBe(false);
});

it('tells of an upload that keeps failing, and repairs nothing for it', async () => {
  await sell(cocoaFor(9000, 'cash'));
  await spoil("UPDATE sync_queue SET sync_status = 'failed', push_attempts = 3 WHERE entity_type = 'transactions'");
  await check();
  expect(anomaly()).toMatchObject({ anomalySeverity: 'error', anomalyDetails: { pendingErrorsCount: 1 } });
  // No episode row means that no repair was begun: fetching data anew wouldn't get a failed upload
  // through.
  expect(await readRows("SELECT 1 FROM app_state WHERE key LIKE '%episode%'")).toEqual([]);
});
