/*
 * Tests how counts, Floor adjustments, isolation stock and return notes end up on a till and on a
 * test server. The setup gives the server a warehouse and an isolation depot and then signs the
 * owner in; from there tests change stock on either side, and runSyncCycle brings the two
 * together. A figure moved on the server is unknown to the till until the next sync, and many
 * steps depend on that order. The Floor starts with 24 cocoa and 60 sugar.
 */
import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import { getLocalDb } from '@/db';
import type { FloorAdjustmentEntry } from '@/lib/stock/floor-adjustment';
import { qtyAt } from '@/lib/stock/workspace';
import { writeLocally } from '@/services/local-write';
import { signInAt, withNewTill } from '@/services/session/outlet-entry/testing';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { balanceAt, moveStock } from '../../../server/books/stock/stock';
import { signIn } from '../../../server/test-client';
import { openSecondOutlet, TINY } from '../../../server/testing';
import { expectNoDrift } from '../../../test/drift';
import { goOffline, goOnline } from '../../../test/offline';
import { postCount } from './count';
import { adjustFloorStock } from './floor-adjustment';
import { getIsolationBalances, releaseIsolationStock, writeOffIsolationStock } from './isolation';
import { getLocalFloorStockByProductIds } from './levels';
import { recordInventoryAdjustment, writeStockMovements } from './movements';
import { listReturnNotes, saveReturn } from './return-notes';
import { loadSnapshot } from './workspace';

const { storeId, merchantId, floorId, owner, cashier, pieceId } = TINY;
const [{ id: cocoa }, { id: sugar }] = TINY.products;
const [WAREHOUSE, DEPOT] = ['30000000-0000-4000-8000-000000000002', '30000000-0000-4000-8000-000000000003'];
const asOwner = { storeId, actorUserId: owner.id, actorName: 'Ama', can: () => true };
type Found = Record<string, string>;
const till = withNewTill();
afterEach(() => expectNoDrift(TINY.storeId));

/**
 * Changes the server alone. With another outlet as by, the movement is booked for that one, as at
 * a warehouse that both draw on.
 */
const moveOnServer = (productId: string, locationId: string, change: number, by: string = storeId) =>
  till.server.store.change({}, (write) =>
    moveStock(write, till.server.store, {
      id: crypto.randomUUID(),
      storeId: by,
      productId,
      locationId,
      change,
      type: 'received',
    }),
  );
const onServer = (productId: string, placeId: string = floorId) =>
  balanceAt(till.server.store, storeId, productId, placeId);
const onFloor = async (productId: string) =>
  (await getLocalFloorStockByProductIds(storeId, [productId])).get(productId);
const ledger = async (where: string) =>
  (await getLocalDb()).getAllAsync(`SELECT * FROM inventory_adjustments WHERE ${where} ORDER BY rowid`);

beforeEach(async () => {
  till.server.store.change({}, (write) => {
    const place = { merchant_id: merchantId, is_active: true };
    // Without a store_id the warehouse belongs to the merchant, so a second outlet can draw on it
    // too; the depot is this outlet's own.
    write.put('inventory_locations', {
      ...place,
      id: WAREHOUSE,
      store_id: null,
      code: 'w',
      name: 'Tema',
      location_type: 'warehouse',
    });
    write.put('inventory_locations', {
      ...place,
      id: DEPOT,
      store_id: storeId,
      code: 'isolation',
      location_type: 'isolation',
    });
  });
  for (const productId of [cocoa, sugar]) moveOnServer(productId, WAREHOUSE, 100);
  await signInAt(storeId, owner);
});

describe('a count', () => {
  const draftOf = (placeId: string, counted: Record<string, number>) => ({
    placeId,
    counted: new Map(Object.entries(counted)),
    countedBy: 'kofi boateng',
    postedBy: '',
  });

  it('ends at what was counted, although it is posted twice, offline, and after a sale', async () => {
    const snapshot = await loadSnapshot(asOwner);
    goOffline();
    await recordInventoryAdjustment({ storeId, productId: cocoa, delta: -1, adjustmentType: 'manual' });
    const draft = draftOf(floorId, { [cocoa]: 20.5, [sugar]: 60 });
    // Both posts run at once, yet just one may book the difference. 20.5 is counted as 20, so
    // cocoa differs by 20 - 23 = -3, and sugar matches at 60. After the sync the server has 24 - 1
    // - 3 = 20.
    const [first] = await Promise.all([postCount(asOwner, snapshot, draft), postCount(asOwner, snapshot, draft)]);
    expect(first).toMatchObject({
      countLines: [{ systemQty: 23, countedQty: 20, varianceQty: -3 }, { varianceQty: 0 }],
    });
    const rows = await ledger("reference_type = 'count' AND quantity_change != 0");
    expect(rows).toMatchObject([
      { quantity_change: -3, adjustment_type: 'manual', counted_by: cashier.id, adjusted_by: owner.id },
    ]);
    goOnline(till.server.url);
    await runSyncCycle('manual');
    expect([await onFloor(cocoa), onServer(cocoa)]).toEqual([20, 20]);
  });

  it('is known on Home and in “Missing stock”, also where it matched, was repeated or put a miscount right', async () => {
    const snapshot = await loadSnapshot(asOwner);
    const count = (key: string, counted: Record<string, number>) =>
      postCount(asOwner, snapshot, { ...draftOf(floorId, counted), key });
    // The repeat under the same key adds no rows: two remain, one for each product, also for
    // sugar, where nothing changed.
    for (let tries = 0; tries < 2; tries++) await count('first', { [cocoa]: 14, [sugar]: 60 });
    expect(await ledger("reference_id = 'first'")).toHaveLength(2);
    await runSyncCycle('manual');
    const owned = await signIn(till.server, owner, { storeId });
    const read = async () => {
      const { issues } = await owned.get(`/stores/${storeId}/reconciliation`);
      const { rows } = await owned.get(`/merchants/${merchantId}/reports/shrinkage/data?all_dates=1`);
      const titles = ['Physical count differs from recorded stock', 'Physical stock not checked'];
      return [
        issues.filter(({ title }: { title: string }) => titles.includes(title)).map(({ detail }: Found) => detail),
        rows.map((row: Found) => row.age_label),
      ];
    };
    expect(await read()).toEqual([[expect.stringContaining('the count found 10 fewer')], ['10 missing']]);
    await count('second', { [cocoa]: 24 });
    await runSyncCycle('manual');
    expect(await read()).toEqual([[], []]);
  });

  it('ends at what was counted although a sale commits while it is being posted', async () => {
    const snapshot = await loadSnapshot(asOwner);
    // The promise comes back wrapped in an object, because an async function that returned it bare
    // would wait for it: the sale would wait for the count, and the count for the sale's turn to
    // end.
    const { counting } = await writeLocally({ reason: 'sale-recorded', tables: [] }, async (write) => {
      // The count begins while the sale holds the turn. What it reads now is out of date when it gets its own.
      const counting = postCount(asOwner, snapshot, draftOf(floorId, { [cocoa]: 20 }));
      // These reads give the count time to read 24 before the sale is booked.
      for (let reads = 0; reads < 50; reads++) await write.db.getFirstAsync('SELECT 1');
      await writeStockMovements(write, [{ storeId, productId: cocoa, delta: -2, adjustmentType: 'sale' }]);
      return { counting };
    });
    // The count is measured against 22, the stock after the sale. With the stale 24 it would take
    // off 4 and end at 18.
    expect(await counting).toMatchObject({ ok: true, countLines: [{ systemQty: 22, varianceQty: -2 }] });
    expect(await onFloor(cocoa)).toBe(20);
  });

  it.each([floorId, WAREHOUSE])(
    'takes nothing back that left %s after it, when it is posted again',
    async (placeId) => {
      const post = async (counted: number) =>
        postCount(asOwner, await loadSnapshot(asOwner), { ...draftOf(placeId, { [cocoa]: counted }), key: 'k' });
      // The server books the count, but the till doesn't get the answer, so the repeat has to be
      // recognised by its key.
      if (placeId === WAREHOUSE) till.server.faults.always('/inventory/adjust', { kind: 'answer-lost' });
      await post(20);
      till.server.faults.clear();
      await runSyncCycle('manual');
      // Leaves 18. Posting 20 again under the same key must not bring the 2 back.
      moveOnServer(cocoa, placeId, -2);
      await runSyncCycle('manual');
      expect(await post(20)).toMatchObject({ ok: true, countLines: [{ countedQty: 20 }] });
      await runSyncCycle('manual');
      expect(onServer(cocoa, placeId)).toBe(18);
      // Another figure under the same key is a new count and is booked.
      await post(17);
      await runSyncCycle('manual');
      expect(onServer(cocoa, placeId)).toBe(17);
    },
  );

  it('is refused at a warehouse whose stock has moved, and goes on from there after a sync', async () => {
    const snapshot = await loadSnapshot(asOwner);
    const draft = draftOf(WAREHOUSE, { [cocoa]: 90, [sugar]: 95 });
    moveOnServer(sugar, WAREHOUSE, -7);
    expect(await postCount(asOwner, snapshot, draft)).toMatchObject({
      ok: false,
      reason: expect.stringContaining('Count it again'),
    });
    await runSyncCycle('manual');
    // The same snapshot and draft pass now, so the sync alone made the difference. The two rows
    // below show that the refused post left none behind, not even for cocoa, whose stock hadn't
    // moved.
    expect(await postCount(asOwner, snapshot, draft)).toMatchObject({ ok: true });
    expect([onServer(cocoa, WAREHOUSE), onServer(sugar, WAREHOUSE)]).toEqual([90, 95]);
    expect(await ledger(`reference_type = 'count' AND location_id = '${WAREHOUSE}'`)).toHaveLength(2);
  });

  it.each([floorId, WAREHOUSE])('at %s counts from the moment in which it was typed', async (placeId) => {
    const held = async () => qtyAt((await loadSnapshot(asOwner)).balances, cocoa, placeId);
    const lay = await held();
    // The till hasn't heard of these yet, and they were missing on the shelf already.
    moveOnServer(cocoa, placeId, -2);
    const typed = new Map([[cocoa, { at: new Date().toISOString(), systemQty: lay }]]);
    // Puts the next movement at a later time than the typing; within the same millisecond the two
    // couldn't be told apart.
    await new Promise((next) => setTimeout(next, 5));
    moveOnServer(cocoa, placeId, -3);
    await runSyncCycle('manual');
    const post = async (counted: number, books = typed) =>
      postCount(asOwner, await loadSnapshot(asOwner), { ...draftOf(placeId, { [cocoa]: counted }), books });
    const colleague = new Map([[cocoa, { at: new Date().toISOString(), systemQty: await held() }]]);
    // On the Floor 18 are found where the books said 24, and the 2 that had already gone are among
    // the 6 missing. Only the 3 that left after the typing come off as well: 18 - 3 = 15, which is
    // lay - 9.
    await post(lay - 6);
    await runSyncCycle('manual');
    expect([await held(), onServer(cocoa, placeId)]).toEqual([lay - 9, lay - 9]);
    // Who has counted the same shelf meanwhile missed the same goods.
    await post(lay - 10, colleague);
    await runSyncCycle('manual');
    // On the Floor the colleague's books said 19 and they found 14, 5 fewer. The first count has
    // already taken off 4 of those, so just 1 goes now: 15 becomes 14, not 10.
    expect([await held(), onServer(cocoa, placeId)]).toEqual([lay - 10, lay - 10]);
  });

  it('at a warehouse leaves what another outlet takes meanwhile, and gives way to a newer count', async () => {
    const { id: other } = openSecondOutlet(till.server.store);
    const typed = new Map([[cocoa, { at: new Date().toISOString(), systemQty: 100 }]]);
    await new Promise((next) => setTimeout(next, 5));
    // The other outlet takes its 10 after the typing, so they must stay taken: 1 missing of 100
    // turns 90 into 89.
    moveOnServer(cocoa, WAREHOUSE, -10, other);
    const post = async (counted: number, books?: typeof typed) => {
      await runSyncCycle('manual');
      return postCount(asOwner, await loadSnapshot(asOwner), { ...draftOf(WAREHOUSE, { [cocoa]: counted }), books });
    };
    await post(99, typed);
    expect(onServer(cocoa, WAREHOUSE)).toBe(89);
    // Without books the count is taken as of now and sets 85. The 98 typed before it is older and
    // changes nothing.
    await post(85);
    await post(98, typed);
    expect(onServer(cocoa, WAREHOUSE)).toBe(85);
    await runSyncCycle('manual');
  });

  it.each([
    [floorId, 'warehouse', 'Cashiers cannot post a count.'],
    [WAREHOUSE, 'inventory', 'You cannot count warehouse stock.'],
  ])('at %s is refused to somebody with only the rights of the %s', async (placeId, granted, reason) => {
    // Rights for the other kind of place don't help. The snapshot is still loaded as the owner, so
    // that the post itself has to refuse.
    const context = { ...asOwner, can: (resource: string) => resource === granted };
    expect(await postCount(context, await loadSnapshot(asOwner), draftOf(placeId, { [cocoa]: 1 }))).toEqual({
      ok: false,
      reason,
    });
  });
});

const adjust = (entry: Partial<FloorAdjustmentEntry>, more = {}) =>
  adjustFloorStock({
    storeId,
    productId: cocoa,
    units: [],
    mode: 'set',
    quantity: 0,
    reason: 'other',
    notes: '',
    ...entry,
    ...more,
  });

describe('an adjustment of the Floor', () => {
  // These refusals come back as a value and aren't thrown. 25 is one more than the stock; 24 is
  // just possible and so gets as far as the missing reason.
  it.each([
    [{ quantity: null }, 'Invalid Quantity'],
    [{ mode: 'add', quantity: 0 }, 'Invalid Quantity'],
    [{ mode: 'remove', quantity: 25, reason: '' }, 'Insufficient Stock'],
    [{ mode: 'remove', quantity: 24, reason: '' }, 'Reason Required'],
    [{ quantity: 24 }, 'No change'],
  ] as const)('%o is refused with "%s"', async (entry, title) => {
    expect(await adjust(entry)).toMatchObject({ title });
    expect(await onFloor(cocoa)).toBe(24);
  });

  it('that is saved twice sets the stock once', async () => {
    // Both ask for 2.5, so whichever comes second finds nothing to change.
    await Promise.all([adjust({ quantity: 2.5, reason: 'theft' }), adjust({ quantity: 2.5, reason: 'theft' })]);
    expect(await ledger("reason = 'theft'")).toMatchObject([{ quantity_after: 2.5, adjustment_type: 'loss' }]);
  });

  it('is an opening document when it is the first stock', async () => {
    // Refused while 24 are in stock. Once the stock is set to 0 it passes, although the product
    // has movements by then.
    expect(await adjust({ quantity: 6 }, { isOpening: true })).toMatchObject({ title: 'Already opened' });
    await adjust({ quantity: 0 });
    await adjust({ quantity: 6 }, { isOpening: true });
    expect(await ledger('quantity_change = 6')).toMatchObject([{ reference_type: 'opening' }]);
  });

  it('takes no damaged goods off the Floor while the depot is unknown', async () => {
    // Damaged goods move to the depot. With its row gone from the till there is nowhere to put
    // them, so the call throws and the 3 stay on the Floor.
    await (await getLocalDb()).runAsync('DELETE FROM inventory_locations WHERE id = ?', [DEPOT]);
    await expect(adjust({ mode: 'remove', quantity: 3, reason: 'damage' })).rejects.toThrow(/sync first/);
    expect(await onFloor(cocoa)).toBe(24);
  });
});

describe('damaged goods', () => {
  const goods = (quantity_base: number) => ({ product_id: cocoa, quantity_base, reason_type: 'expiry' });
  // Moves 5 from the Floor to the depot, which leaves 19. The sync has to follow, because writing
  // off and releasing happen on the server.
  beforeEach(async () => {
    await adjust({ mode: 'remove', quantity: 5, reason: 'expiry', notes: 'batch A' });
    await runSyncCycle('manual');
  });

  it('wait in isolation, and are written off or released', async () => {
    expect(await getIsolationBalances(storeId)).toMatchObject([{ product_id: cocoa, quantity_base: 5 }]);
    await writeOffIsolationStock(storeId, goods(3));
    // Refused because 5 - 3 leaves 2. Releasing those 2 brings the Floor to 19 + 2 = 21, while
    // what was written off is gone.
    await expect(releaseIsolationStock(storeId, goods(3))).rejects.toThrow('Only 2 left in isolation.');
    await releaseIsolationStock(storeId, goods(2));
    expect([await onFloor(cocoa), onServer(cocoa), await getIsolationBalances(storeId)]).toEqual([21, 21, []]);
    await runSyncCycle('manual');
    expect(await ledger("reference_type LIKE 'isolation%'")).toHaveLength(3);
  });

  it.each([
    [/write-off$/, writeOffIsolationStock, 3, [19, 2]],
    [/release$/, releaseIsolationStock, 2, [21, 3]],
  ])('leave once when the answer to %s is lost', async (path, act, quantity, left) => {
    // Both tries share the key. The first has already moved the goods on the server when its
    // answer is lost; booked twice, a release of 2 would leave 23 and 1.
    const body = { ...goods(quantity), idempotency_key: 'first try' };
    till.server.faults.next(path, { kind: 'answer-lost' });
    await act(storeId, body).catch(() => {});
    await act(storeId, body);
    expect([onServer(cocoa), onServer(cocoa, DEPOT)]).toEqual(left);
    expect(await onFloor(cocoa)).toBe(left[0]);
  });

  it('are reported as released although this device fails to copy it', async () => {
    // Makes each insert into the till's ledger fail. The release must still resolve, as the server
    // has the goods back on the Floor: 19 + 5 = 24.
    await (await getLocalDb()).execAsync(
      "CREATE TRIGGER is_full BEFORE INSERT ON inventory_adjustments BEGIN SELECT RAISE(ABORT, 'disk full'); END",
    );
    await releaseIsolationStock(storeId, goods(5));
    expect(onServer(cocoa)).toBe(24);
  });

  it('are not the cashier’s to write off or release', async () => {
    await signInAt(storeId, cashier);
    for (const act of [writeOffIsolationStock, releaseIsolationStock])
      await expect(act(storeId, goods(1))).rejects.toMatchObject({ statusCode: 403 });
  });
});

it('keeps a noted return, and moves no stock for it', async () => {
  const input = {
    returnKind: 'supplier' as const,
    party: ' Tema Mills ',
    placeId: floorId,
    lines: [{ productId: cocoa, uomId: pieceId, qty: 2 }],
  };
  const snapshot = await loadSnapshot(asOwner);
  // Unlike equal counts, two equal returns saved at once become two notes, and the list gives the
  // newer first.
  await Promise.all([saveReturn(snapshot, input), saveReturn(snapshot, input)]);
  expect(await listReturnNotes(storeId)).toMatchObject([{ id: 'RET-0002', party: 'Tema Mills' }, { id: 'RET-0001' }]);
  expect(await onFloor(cocoa)).toBe(24);
});
