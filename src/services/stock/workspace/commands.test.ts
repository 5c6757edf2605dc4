/*
 * Drives deliveries, transfers and opening stock through the client's commands against a test
 * server, and checks the balances in the server's own store. Most cases break a request on
 * purpose, clear the fault and send the same or changed input again, to show that goods are booked
 * once. An idempotency key or the unfinished transfer ties the second attempt to the first. The
 * numbers rest on a start of 24 pieces on the floor, none in the warehouse, and 12 pieces to a
 * box. After each test the client is put back online before the drift check runs.
 */
import { afterEach, describe, expect, it, vi } from 'vitest';
import { TRANSFER_WHOLE_UNIT_MESSAGE } from '@/lib/quantities/entry';
import { receivedAtFromDate } from '@/lib/stock/receive';
import { qtyAt } from '@/lib/stock/workspace';
import { cocoaFor, sell } from '@/services/sales/testing';
import { insertRow } from '@/services/sync/background-sync/pull/testing';
import { balanceAt } from '../../../../server/books/stock/stock';
import { signIn } from '../../../../server/test-client';
import { TINY } from '../../../../server/testing';
import { expectNoDrift } from '../../../../test/drift';
import { goOffline, goOnline } from '../../../../test/offline';
import { postCount } from '../count';
import { cancelTransfer, listConsignments } from '../stock-documents';
import { getLocationAvailability } from '../warehouses';
import {
  createOutletTransfer,
  loadSnapshot,
  type ReceiveInput,
  readUnfinishedTransfer,
  saveBulkOpening,
  saveOpening,
  saveReceive,
  saveTransfer,
} from '.';
import { actingWith, SUPPLIER_ID, sync, WAREHOUSE_ID, withWarehouse } from './testing';

const { storeId, floorId, boxId, pieceId } = TINY;
const productId = TINY.products[0].id;
const server = withWarehouse();
afterEach(() => {
  // A test may end offline, as the one about refusals does, so the connection is restored before
  // anything is compared.
  goOnline(server().url);
  return expectNoDrift(TINY.storeId);
});
const manager = actingWith();

/**
 * Floor first, then warehouse, in pieces. It reads the server and not the device, so it shows what
 * was booked even when the client never got the answer.
 */
const held = () => [floorId, WAREHOUSE_ID].map((placeId) => balanceAt(server().store, storeId, productId, placeId));

/**
 * The cost is for one of the chosen unit, and without a line total it is multiplied by the
 * quantity: 2 boxes at 19.99 make 39.98.
 */
const delivered = (uomId: string, qty: number, placeId = WAREHOUSE_ID) => ({
  productId,
  placeId,
  supplierId: SUPPLIER_ID,
  uomId,
  qty,
  unitCostGhs: 19.99,
  lineTotalGhs: null,
});
/**
 * The snapshot is the manager's even when somebody else saves, so a refusal comes from the rights
 * of the one who saves and not from a poorer snapshot.
 */
const receive = async (input: ReceiveInput, who = manager) => saveReceive(who, await loadSnapshot(manager), input);

const toWarehouse = (qty: number, uomId: string = boxId) => ({
  fromPlaceId: floorId,
  toPlaceId: WAREHOUSE_ID,
  lines: [{ productId, uomId, qty }],
});
/**
 * Without a key, a repeat is recognised by the transfer that is still unfinished; with one, also
 * after it has arrived.
 */
const transfer = async (input: Parameters<typeof saveTransfer>[2], who = manager, key?: string) =>
  saveTransfer(who, await loadSnapshot(manager), input, key);

/** Until `faults.clear()`, so that the client's own repeats fail too. */
const loseAnswers = (path: RegExp) => server().faults.always(path, { kind: 'answer-lost' });

describe('a delivery', () => {
  // The two places become two consignments: 2 boxes and 3 pieces bring 27 to the warehouse for
  // 9995, and 1 piece brings the floor to 25 for 1999. The message may not claim that nothing was
  // posted, since the client can't know.
  it.each([/consignments$/, /receive$/])('is stocked once when the answer to %s is lost', async (path) => {
    const input = {
      idempotencyKey: 'k',
      lines: [delivered(boxId, 2), delivered(pieceId, 3), delivered(pieceId, 1, floorId)],
    };
    loseAnswers(path);
    expect(await receive(input)).toMatchObject({ ok: false, reason: expect.not.stringContaining('not posted') });
    server().faults.clear();
    expect(await receive(input)).toMatchObject({ ok: true });
    expect(held()).toEqual([25, 27]);
    expect((await listConsignments()).map((row) => row.total_cost).sort()).toEqual([1999, 9995]);
  });

  // While the first attempt is only created, the same key may still change its lines. Once it is
  // received, other lines under that key are refused, and the result lists what was posted, here 2
  // boxes and 1 box.
  it('takes over what was changed after a lost answer, and says so once it was posted', async () => {
    const lines = [delivered(boxId, 2)];
    const more = { idempotencyKey: 'k', lines: [...lines, delivered(boxId, 1)] };
    loseAnswers(/consignments$/);
    await receive({ idempotencyKey: 'k', lines });
    server().faults.clear();
    expect(await receive(more)).toMatchObject({ ok: true });
    expect(await receive({ idempotencyKey: 'k', lines })).toMatchObject({
      ...{ ok: false, stage: 'create', isDone: true },
      posted: { placeId: WAREHOUSE_ID, lines: [{ qty: 2 }, { qty: 1 }] },
    });
    expect(server().store.all('consignments')).toMatchObject([{ items: [{ quantity_ordered: 2 }, {}] }]);
  });

  // The first zone is ahead of UTC and the second behind it. Half past midnight in Auckland is
  // still the day before in UTC, and 23:30 in Los Angeles is already the next day, so a date cut
  // from the UTC time would be off by one.
  it.each(['Pacific/Auckland', 'America/Los_Angeles'])('keeps the typed date in %s', async (zone) => {
    vi.stubEnv('TZ', zone);
    for (const hour of [0, 23]) {
      const receivedAt = receivedAtFromDate('2026-03-05', new Date(2026, 0, 31, hour, 30));
      await receive({ receivedAt, lines: [delivered(boxId, 1)] });
    }
    vi.unstubAllEnvs();
    expect(
      server()
        .store.all('consignments')
        .map((row) => row.expected_delivery_date),
    ).toEqual(['2026-03-05', '2026-03-05']);
  });

  // The sale waits on the device while the delivery is booked at the server. Once both have met,
  // the floor has 24 less the 2 sold plus a box of 12, which is 34.
  it('comes on top of a sale that the server hasn’t had yet', async () => {
    server().faults.always('/sync/push', { kind: 'status', status: 500 });
    await sell(cocoaFor(9000, 'cash'));
    await receive({ lines: [delivered(boxId, 1, floorId)] });
    server().faults.clear();
    // Syncing is repeated until the sale has got through, as one round after the failures need not
    // be enough.
    await vi.waitFor(async () => {
      await sync();
      expect(qtyAt((await loadSnapshot(manager)).balances, productId, floorId)).toBe(34);
    }, 20_000);
    expect(await getLocationAvailability('floor', productId)).toMatchObject({ reserved: 0 });
  });

  // Two days back, so that a count made now is later than the arrival of the goods.
  const late = { receivedAt: new Date(Date.now() - 2 * 86_400_000).toISOString() };
  // Books a recount straight at the server. The last number is the stock that the change starts
  // from: 12 on 24 leaves 36.
  const count = async (placeId: string, quantity_change: number, count_base_quantity: number) => {
    const office = await signIn(server(), TINY.owner, { storeId });
    const at = { product_id: productId, location_id: placeId };
    await office.post('/inventory/adjust', { ...at, adjustment_type: 'recount', quantity_change, count_base_quantity });
  };

  // The count has already raised the floor from 24 to 36. If the box was among the counted goods,
  // nothing is added; if not, its 12 pieces make 48.
  it.each([
    [true, 36],
    [false, 48],
  ])('entered after a count asks whether its goods are in the stock already (%s)', async (areThere, expected) => {
    await count(floorId, 12, 24);
    const askIfCounted = vi.fn(async () => areThere);
    await receive({ ...late, lines: [delivered(boxId, 1, floorId)], askIfCounted });
    expect(askIfCounted).toHaveBeenCalledExactlyOnceWith([TINY.products[0].name]);
    expect(held()).toEqual([expected, 0]);
  });

  // Both counts find the 24 that the books say, so the time decides. A count at the moment of
  // arrival raises no question and the box is added, though the callback would have said yes. A
  // later count does raise it, even with a difference of 0, and the yes keeps the stock at 24.
  it.each([
    ['after the count of its day is added unasked', late.receivedAt, 0, 36],
    ['before a count that missed as much asks', new Date().toISOString(), 1, 24],
  ])('that came %s', async (_, at, questions, expected) => {
    const snapshot = await loadSnapshot(manager);
    const [counted, books] = [new Map([[productId, 24]]), new Map([[productId, { systemQty: 24, at }]])];
    await postCount(manager, snapshot, { placeId: floorId, counted, books, countedBy: '', postedBy: '' });
    await sync();
    const askIfCounted = vi.fn(async () => true);
    await receive({ ...late, lines: [delivered(boxId, 1, floorId)], askIfCounted });
    expect(askIfCounted).toHaveBeenCalledTimes(questions);
    expect(held()).toEqual([expected, 0]);
  });

  // A box and 3 pieces are the 15 that were counted, so only the 4 pieces of the other product are
  // added. The last recount takes 1 from 15 and must end at 14, which shows that the 15 weren't
  // booked a second time.
  it('of which a part was counted adds the rest, and asks once though the answer to that is lost', async () => {
    await count(WAREHOUSE_ID, 15, 0);
    // The fault is set inside the question, so the answer is given before the receive request
    // fails. The second attempt has to reuse that answer instead of asking again.
    const askIfCounted = vi.fn(async () => {
      loseAnswers(/receive$/);
      return true;
    });
    const uncounted = { ...delivered(pieceId, 4), productId: TINY.products[1].id };
    const lines = [delivered(boxId, 1), delivered(pieceId, 3), uncounted];
    const input = { ...late, idempotencyKey: 'k', askIfCounted, lines };
    expect(await receive(input)).toMatchObject({ ok: false, stage: 'receive' });
    server().faults.clear();
    expect(await receive(input)).toMatchObject({ ok: true });
    expect(askIfCounted).toHaveBeenCalledOnce();
    expect(balanceAt(server().store, storeId, uncounted.productId, WAREHOUSE_ID)).toBe(4);
    await count(WAREHOUSE_ID, -1, 15);
    expect(held()).toEqual([24, 14]);
  });

  // The till counts 36 against books of 24 while it is offline, and the server then books the box
  // that explains the difference. When the count arrives, the stock stays at 36; adding its 12 on
  // top would make 48.
  it('entered before a till sends its count of those goods is in the stock once', async () => {
    const snapshot = await loadSnapshot(manager);
    goOffline();
    const counted = new Map([[productId, 36]]);
    await postCount(manager, snapshot, { placeId: floorId, counted, countedBy: '', postedBy: '' });
    const office = await signIn(server(), TINY.owner, { storeId });
    const { id } = await office.post('/warehouse/consignments', {
      ...{ supplier_id: SUPPLIER_ID, reference_number: 'WB-1', destination_location_id: floorId },
      expected_delivery_date: late.receivedAt.slice(0, 10),
      items: [{ product_id: productId, uom_id: boxId, quantity_ordered: 1 }],
    });
    await office.post(`/warehouse/consignments/${id}/receive`);
    goOnline(server().url);
    await sync();
    expect(held()).toEqual([36, 0]);
  });
});

describe('a transfer', () => {
  // 2 boxes are all that the floor has. After shipping, the synced source is at 0, so the second
  // attempt must continue the first one; checked as a new transfer, it would be refused for lack
  // of stock.
  it.each([
    [/transfers$/, 'create'],
    [/ship$/, 'ship'],
    [/receive$/, 'receive'],
  ])('moves the whole source once when the answer to %s is lost', async (path, stage) => {
    loseAnswers(path);
    expect(await transfer(toWarehouse(2))).toMatchObject({ ok: false, stage });
    server().faults.clear();
    await sync();
    expect(await transfer(toWarehouse(2))).toMatchObject({ ok: true, status: 'received' });
    expect(held()).toEqual([0, 24]);
    expect(await readUnfinishedTransfer(manager)).toBeNull();
  });

  // Nothing was shipped yet, so the transfer keeps its number and only its lines change. One box
  // moves, not three.
  it('changed after a lost answer takes the place of the one that was made', async () => {
    loseAnswers(/transfers$/);
    await transfer(toWarehouse(2));
    server().faults.clear();
    expect(await transfer(toWarehouse(1))).toMatchObject({ ok: true, ref: 'TR-0001' });
    expect(held()).toEqual([12, 12]);
    expect(server().store.all('stock_transfers')).toHaveLength(1);
  });

  // The box that was shipped returns to the floor first, which makes 24 again, and then 5 pieces
  // leave under a new number: 19 and 5.
  it('gives back what was shipped before other lines move', async () => {
    loseAnswers(/ship$/);
    await transfer(toWarehouse(1));
    server().faults.clear();
    expect(await transfer(toWarehouse(5, pieceId))).toMatchObject({ ok: true, ref: 'TR-0002' });
    expect(held()).toEqual([19, 5]);
  });

  // The goods have arrived, so there is nothing left to change. The 11 pieces would still fit in
  // the 12 on the floor, so the refusal isn't about stock.
  it('says that the earlier one went through, instead of moving more', async () => {
    loseAnswers(/receive$/);
    await transfer(toWarehouse(1));
    server().faults.clear();
    expect(await transfer(toWarehouse(11, pieceId))).toMatchObject({
      reason: expect.stringContaining('TR-0001 did go through'),
      posted: { fromPlaceId: floorId, placeId: WAREHOUSE_ID, lines: [{ uomId: boxId, qty: 1 }] },
    });
    expect(held()).toEqual([12, 12]);
  });

  // The key remains tied to the cancelled transfer, for the same quantity as well as for another.
  // A new key is needed to make the next one.
  it('that a colleague cancelled after its answer was lost is not told as made', async () => {
    const make = async (qty: number, idempotencyKey = 'k') =>
      createOutletTransfer(manager, await loadSnapshot(manager), {
        ...{ ...toWarehouse(qty), toStoreId: storeId, idempotencyKey },
      });
    const { id } = await make(1);
    await cancelTransfer(String(id));
    for (const qty of [1, 2])
      expect(await make(qty)).toMatchObject({ isDone: true, reason: expect.stringContaining('TR-0001 was made and') });
    expect(await make(1, 'next')).toMatchObject({ ok: true, ref: 'TR-0002' });
  });

  // The key outlives the arrival: a repeat with the same lines gets the same transfer back, and
  // one with other lines is told that it went through.
  it('that stands in two tabs moves once, also where one of them has changed it since', async () => {
    for (const _ of [1, 2]) expect(await transfer(toWarehouse(1), manager, 'k')).toMatchObject({ ref: 'TR-0001' });
    expect(await transfer(toWarehouse(5, pieceId), manager, 'k')).toMatchObject({
      ...{ isDone: true, reason: expect.stringContaining('TR-0001 did go through') },
    });
    expect(held()).toEqual([12, 12]);
  });

  // Both documents are created while a box holds 12 and booked when it holds 10. The floor
  // therefore goes from 24 to 14, and the warehouse gets 10 from each.
  it('and a delivery move what a box holds when they are booked', async () => {
    const owner = await signIn(server(), TINY.owner);
    const { id } = await createOutletTransfer(manager, await loadSnapshot(manager), {
      ...{ ...toWarehouse(1), toStoreId: storeId, idempotencyKey: 'k' },
    });
    server().faults.always(/receive$/, { kind: 'no-answer' });
    const delivery = await receive({ lines: [delivered(boxId, 1)] });
    server().faults.clear();
    const box = server()
      .store.all('product_uom_stacks')
      .find((row) => row.product_id === productId && row.uom_id === boxId);
    const resize = (conversion_factor: number) =>
      server().store.change({}, (write) => write.put('product_uom_stacks', { id: box?.id, conversion_factor }));
    resize(10);
    expect(await owner.get(`/warehouse/transfers/${id}`)).toMatchObject({ items: [{ base_quantity_ordered: 10 }] });
    for (const step of ['ship', 'receive']) await owner.post(`/warehouse/transfers/${id}/${step}`);
    expect(held()).toEqual([14, 10]);
    await owner.post(`/warehouse/consignments/${delivery.id}/receive`);
    expect(held()).toEqual([14, 20]);
    await sync();
  });

  // A third has no exact binary form, and three of them taken from 24 could leave a tiny
  // remainder. The comparison is exact, so the balances have to be whole again at 23 and 1.
  it('leaves nothing behind of a unit that went in thirds', async () => {
    const third = { id: 'third', type: 'count', is_active: true };
    server().store.change({}, (write) => {
      write.put('global_units', { ...third, name: 'Third', abbreviation: 'third', conversion_factor: 1 });
      write.put('product_uom_stacks', {
        id: 'third',
        product_id: productId,
        uom_id: 'third',
        conversion_factor: 1 / 3,
      });
    });
    await sync();
    for (const _ of [1, 2, 3]) expect(await transfer(toWarehouse(1, 'third'))).toMatchObject({ ok: true });
    expect(held()).toEqual([23, 1]);
  });

  // Without a key, a finished transfer no longer holds back an equal one, so two single boxes
  // empty the floor.
  it('moves the same lines again after one that arrived', async () => {
    for (const _ of [1, 2]) await transfer(toWarehouse(1));
    expect(held()).toEqual([0, 24]);
  });

  // The old snapshot still shows 24 on the floor, so the second transfer passes the check on the
  // device and it is the server's stock that stops it.
  it('is refused by the server when the source has less than this device thinks', async () => {
    const stale = await loadSnapshot(manager);
    await saveTransfer(manager, stale, toWarehouse(2));
    expect(await saveTransfer(manager, stale, toWarehouse(1))).toMatchObject({
      reason: 'Floor has only 0 of Cocoa drink 400 g.',
    });
    expect(held()).toEqual([0, 24]);
  });
});

// Results and messages are matched by position. A command that went through would show as false in
// the list, so it can't pass unnoticed.
it('refuses what may not be, and moves nothing', async () => {
  const vansOnly = actingWith(['agents:manage']);
  // Each line fits by itself, but 2 boxes and 1 piece are 25 of the 24 available, so the lines
  // have to be added up.
  const twice = { ...toWarehouse(2), lines: [...toWarehouse(2).lines, ...toWarehouse(1, pieceId).lines] };
  const snapshot = await loadSnapshot(manager);
  const results = [
    await receive({ lines: [delivered(boxId, 1)] }, vansOnly),
    await receive({ lines: [delivered(boxId, 1.5)] }),
    await receive({ lines: [] }),
    await transfer(toWarehouse(1), vansOnly),
    await transfer(twice),
    await transfer({ ...toWarehouse(1), toPlaceId: floorId }),
    await saveOpening(vansOnly, snapshot, { productId, lines: [{ placeId: WAREHOUSE_ID, uomId: boxId, qty: 1 }] }),
  ];
  // The empty delivery now gets the message about the connection and not the one about quantities,
  // so the connection is checked first.
  goOffline();
  results.push(
    await saveTransfer(manager, snapshot, toWarehouse(1)),
    await saveReceive(manager, snapshot, { lines: [] }),
  );
  expect(results.map((result) => !result.ok && result.reason)).toEqual([
    'You cannot receive stock.',
    TRANSFER_WHOLE_UNIT_MESSAGE,
    'Add at least one qty.',
    'You cannot transfer stock.',
    'Not enough qty in the source for that line (24 available). That is 2 boxes.',
    'Source and destination must be different.',
    'Cashiers cannot record opening stock.',
    'Connect to transfer stock.',
    'Connect to receive stock.',
  ]);
  expect(held()).toEqual([24, 0]);
});

// The transfer and the delivery are already finished, and the bodies are incomplete. The answer is
// still 403, so the right is checked before the document's state or content.
it('lets nobody without the right take any step at the server', async () => {
  const { id } = await transfer(toWarehouse(1));
  const delivery = await receive({ lines: [delivered(boxId, 1)] });
  const rep = await signIn(server(), TINY.rep);
  const paths = [
    'transfers',
    'consignments',
    `consignments/${delivery.id}/receive`,
    ...['ship', 'receive', 'cancel'].map((step) => `transfers/${id}/${step}`),
  ];
  for (const path of paths)
    await expect(rep.post(`/warehouse/${path}`, { source_store_id: storeId })).rejects.toMatchObject({ status: 403 });
});

// Leaves three documents in different states: a delivery that was received without the client
// knowing, one that is only created, and a transfer that is shipped but not received. That gives
// 12 and 12. The ids are there although the commands failed, because a failure names what was
// written before it.
it('lets a receiver receive and not send, and nobody book at a warehouse that was closed meanwhile', async () => {
  const { store } = server();
  loseAnswers(/receive$/);
  const delivery = await receive({ lines: [delivered(boxId, 1)] });
  server().faults.clear();
  server().faults.always(/receive$/, { kind: 'no-answer' });
  const unposted = await receive({ lines: [delivered(boxId, 2)] });
  const transferred = await transfer(toWarehouse(1));
  server().faults.clear();
  expect(held()).toEqual([12, 12]);

  const paths = [`consignments/${unposted.id}/receive`, `transfers/${transferred.id}/receive`];
  const open = (is_active: boolean) =>
    store.change({}, (write) => write.put('inventory_locations', { id: WAREHOUSE_ID, is_active }));
  const owner = await signIn(server(), TINY.owner);
  open(false);
  for (const path of paths)
    await expect(owner.post(`/warehouse/${path}`)).rejects.toMatchObject({ body: { code: 'LOCATION_INACTIVE' } });
  // Repeating a receipt that was already booked succeeds even at a closed warehouse, because it
  // moves nothing.
  await owner.post(`/warehouse/consignments/${delivery.id}/receive`);
  expect(held()).toEqual([12, 12]);
  open(true);

  // The right to take transfers in covers receiving only. Cancelling is refused, and the box then
  // brings the warehouse to 24.
  const rights = { role: 'cashier', pack_rights: ['warehouse:transfer_in'] };
  store.change({}, (write) => write.put('store_members', { id: TINY.cashier.memberId, ...rights }));
  const receiver = await signIn(server(), TINY.cashier);
  const path = `/warehouse/transfers/${transferred.id}`;
  expect(await receiver.get(path)).toMatchObject({ can_send: false, can_receive: true });
  await expect(receiver.post(`${path}/cancel`)).rejects.toMatchObject({ status: 403 });
  await receiver.post(`${path}/receive`);
  expect(held()).toEqual([12, 24]);
});

// The pull fails too, so the device can't learn from a sync that the warehouse was opened. The
// second save must still leave 24 and not 48.
it('opens a warehouse once when the answer is lost', async () => {
  const snapshot = await loadSnapshot(manager);
  const input = { productId, lines: [{ placeId: WAREHOUSE_ID, uomId: boxId, qty: 2 }] };
  server().faults.always('/sync/pull', { kind: 'status', status: 500 });
  server().faults.next('/inventory/adjust', { kind: 'answer-lost' });
  await saveOpening(manager, snapshot, input);
  await saveOpening(manager, snapshot, input);
  expect(held()).toEqual([24, 24]);
});

// 2 boxes and 3 base units make 27. The lines share a request, so the failed attempt leaves no
// half behind that would block the second one.
it('opens a place with two packs in one call, which is whole or nothing', async () => {
  const snapshot = await loadSnapshot(manager);
  const baseId = snapshot.productsById.get(productId)?.uoms[0].id ?? '';
  const lines = [
    { placeId: WAREHOUSE_ID, uomId: boxId, qty: 2 },
    { placeId: WAREHOUSE_ID, uomId: baseId, qty: 3 },
  ];
  server().faults.always('/inventory/adjust', { kind: 'no-answer' });
  expect(await saveOpening(manager, snapshot, { productId, lines })).toMatchObject({ ok: false });
  server().faults.clear();
  expect(await saveOpening(manager, snapshot, { productId, lines })).toMatchObject({ ok: true });
  expect(held()).toEqual([24, 27]);
});

// The count record exists without any balance, and the snapshot says that its records were not
// read. The save has to look for itself and refuse, even though the stock is 0.
it('opens no place with a stock record, also when the screen had not read the ledger', async () => {
  const row = { id: 'counted', store_id: storeId, product_id: productId, location_id: WAREHOUSE_ID };
  await insertRow('inventory_adjustments', { ...row, reference_type: 'count' });
  const snapshot = { ...(await loadSnapshot(manager)), records: null };
  const lines = [{ placeId: WAREHOUSE_ID, uomId: boxId, qty: 2 }];
  expect(await saveOpening(manager, snapshot, { productId, lines })).toMatchObject({
    reason: expect.stringContaining('Depot already has stock'),
  });
  expect(held()).toEqual([24, 0]);
});

// The second save gets the very result object of the first, so it joined the running one. The bulk
// save differs and is refused, although the shared snapshot is older than the opening; the
// warehouse stays at 24 and doesn't reach 31.
it('records an opening once, however many saves overlap', async () => {
  const snapshot = await loadSnapshot(manager);
  const open = (placeId: string) =>
    saveOpening(manager, snapshot, { productId, lines: [{ placeId, uomId: boxId, qty: 2 }] });
  const [first, second, onFloor, bulk] = await Promise.all([
    open(WAREHOUSE_ID),
    open(WAREHOUSE_ID),
    open(floorId),
    saveBulkOpening(manager, snapshot, [{ productId, qtyByPlace: { [WAREHOUSE_ID]: 7 } }]),
  ]);
  expect(second).toBe(first);
  expect(bulk).toMatchObject({ reason: expect.stringContaining('Depot already has stock') });
  expect(onFloor).toMatchObject({ reason: expect.stringContaining('Floor already has stock') });
  expect(held()).toEqual([24, 24]);
});
