/*
 * Checks how much cash each seller is expected to hold and what a count of it leaves as variance,
 * which is counted minus expected, so a shortage is negative. Sales and counts are made on a till
 * with its own database, or posted by a second signed-in client that stands for another device. A
 * sync then brings both sides together, and the server's figures are compared with those of the
 * till. The cashier's job, the faked date and the connection last from one step to the next, so
 * the order of steps within a test matters.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { getLocalDb } from '@/db';
import { type CashUpSummary, parseCountedCents } from '@/lib/cash-up/summary';
import { nowIso } from '@/lib/dates/time';
import { newId } from '@/lib/ids';
import { apiClient } from '@/services/api';
import { writeLocally } from '@/services/local-write';
import { cocoaFor, sell, withOpenTill } from '@/services/sales/testing';
import { readCashierDayStartedAt, writeCashierDayStartedAt } from '@/services/sales/till/cashier-day';
import { loadUndoSaleScreenInput, postUndoSale } from '@/services/sales/undo';
import { voidTransaction } from '@/services/sales/void-sale';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { readRows } from '@/services/sync/background-sync/pull/testing';
import { signIn } from '../../../../server/test-client';
import { TINY } from '../../../../server/testing';
import { goOffline, goOnline } from '../../../../test/offline';
import { createCashCounter } from './save';
import { loadCashUpSummary } from './summary';

const { storeId, cashier, owner } = TINY;
const server = withOpenTill();
const mine = () => loadCashUpSummary(storeId, cashier.id);
const serversCounts = () => server().store.all('cash_ups');

/**
 * The sync lets the till learn of the new job. It also uploads what is waiting, so a sale made
 * before this call is on the server after it.
 */
async function giveJob(role: string) {
  server().store.change({}, (write) => write.put('store_members', { id: cashier.memberId, role }));
  await runSyncCycle('manual');
}

/** On the same till, whose next upload goes under the cashier's name. */
async function sellAsOwner(cents: number) {
  const saleId = await sell(cocoaFor(cents, 'cash', cents, { cashier_id: owner.id }));
  await sentBy(owner.id, saleId);
  return saleId;
}

/**
 * Puts another author on a queued entry, with a token that the server made for them. It must run
 * before the sync that sends the entry. The LIKE is needed because the entity id can carry the
 * outlet in front of the sale's id.
 */
async function sentBy(userId: string, saleId: string) {
  const token = server().services.tokens.outboxAuthor(storeId, userId);
  await (await getLocalDb()).runAsync(
    'UPDATE sync_queue SET created_by_user_id = ?, outbox_author_token = ? WHERE entity_id LIKE ?',
    [userId, token, `%${saleId}`],
  );
}

// A cashier ends a shift and may count; a manager's count is refused, as a later test shows. Tests
// that need a manager change the job themselves.
beforeEach(() => giveJob('cashier'));

it('counts offline from the device’s own rows, ends the day, and reaches the server once', async () => {
  await writeCashierDayStartedAt(storeId, cashier.id, nowIso());
  goOffline();
  await sell(cocoaFor(9000, 'cash'));
  await sellAsOwner(500);
  // The owner's 500 belongs to another drawer, so the cashier's count is held against 9000: 8750 -
  // 9000 = -250.
  await createCashCounter()({ storeId, countedCents: 8750 });
  expect(await readCashierDayStartedAt(storeId, cashier.id)).toBeNull();
  // Waits until the clock has left the millisecond in which the new period starts, so that the
  // next sale surely falls after the count.
  await vi.waitFor(async () => expect((await mine()).periodStart).not.toBe(nowIso()));
  await sell(cocoaFor(1000, 'cash'));
  expect(await mine()).toMatchObject({ cashExpectedCents: 1000, rows: [{ cash_variance_cents: -250 }] });

  // The server answers, but knows neither the sales nor the count yet.
  goOnline(server().url);
  expect((await mine()).cashExpectedCents).toBe(1000);
  await runSyncCycle('manual');
  // The server works out 9000 from the uploaded sale itself and comes to the same variance as the
  // till did offline.
  expect(serversCounts()).toMatchObject([
    { cash_expected_cents: 9000, server_expected_cents: 9000, cash_variance_cents: -250 },
  ]);
  expect(await mine()).toMatchObject({
    cashExpectedCents: 1000,
    isFromDevice: false,
    rows: [{ seller_name: 'Kofi Boateng' }],
  });
});

it('takes in older cash only with the server, and once when its answer is lost', async () => {
  // Only Date is faked, so timers and requests go on as usual. The sale is dated two days back,
  // and the real clock returns before the next one.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() - 2 * 86_400_000 });
  await sell(cocoaFor(4000, 'cash')).finally(() => vi.useRealTimers());
  await sell(cocoaFor(1000, 'cash'));
  await runSyncCycle('manual');
  // The 4000 from two days ago is shown apart and isn't part of what is expected now.
  expect(await mine()).toMatchObject({ cashExpectedCents: 1000, olderCashCents: 4000 });

  // One counter serves all three attempts. A new one for each try would not show that a repeated
  // save ends as a single count.
  const [save, count] = [createCashCounter(), { storeId, countedCents: 5000, includesOlderCash: true }];
  goOffline();
  await expect(save(count)).rejects.toThrow('online');
  goOnline(server().url);
  // The request gets through but its answer doesn't, so the till can't tell whether the count was
  // kept. It must therefore write no row of its own.
  server().faults.always(/cash-ups$/, { kind: 'answer-lost' });
  await expect(save(count)).rejects.toThrow();
  expect(await readRows('SELECT id FROM cash_ups')).toEqual([]);
  server().faults.clear();
  await save(count);
  await runSyncCycle('manual');
  // 1000 of today and 4000 of older cash make 5000, in one row despite the repeated save.
  expect(serversCounts()).toMatchObject([
    { cash_expected_cents: 5000, server_expected_cents: 5000, cash_variance_cents: 0 },
  ]);
  expect(await mine()).toMatchObject({ cashExpectedCents: 0, olderCashCents: 0 });
});

it('holds a count against cash that another device brings later, also when that sale is voided after it', async () => {
  const saleId = await sell(cocoaFor(4200, 'cash'));
  const now = nowIso();
  const count = { id: newId(), period_start: new Date(Date.now() - 3_600_000).toISOString(), period_end: now };
  const counter = await signIn(server(), cashier);
  // The other device knows of 2100 only, because the sale of 4200 is still waiting on this till.
  const said = { ...count, cash_counted_cents: 2100, cash_expected_cents: 2100 };
  await counter.post(`/stores/${storeId}/cash-ups`, said);
  await runSyncCycle('manual');
  // The figure the device gave stays at 2100, while the server's own rises to 4200 once the sale
  // arrives: 2100 - 4200 = -2100.
  const rows = [{ cash_expected_cents: 2100, server_expected_cents: 4200, cash_variance_cents: -2100 }];
  expect(await mine()).toMatchObject({ cashExpectedCents: 0, isFromDevice: false, rows });
  goOffline();
  // The rows were saved on the device by the summary or the sync before, so they read the same
  // without a connection.
  expect((await mine()).rows).toMatchObject(rows);

  goOnline(server().url);
  await giveJob('manager');
  await voidTransaction(saleId);
  await runSyncCycle('manual');
  // The void comes after the count and leaves its variance alone. The 4200 paid back weighs on the
  // period that follows, which had no sales, so that one stands at -4200.
  expect(serversCounts()).toMatchObject([{ cash_variance_cents: -2100 }]);
  // What was handed back came out of the next drawer.
  expect(await mine()).toMatchObject({ cashExpectedCents: -4200 });
});

it('asks a cashier for no cash that they gave back when a sale was voided after it had been counted', async () => {
  await giveJob('manager');
  // The sale and its count both happen an hour ago. That puts them clearly before the second sale
  // and the void, which use the real clock.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() - 3_600_000 });
  const saleId = await sell(cocoaFor(10_000, 'cash'));
  await giveJob('cashier');
  await createCashCounter()({ storeId, countedCents: 10_000 }).finally(() => vi.useRealTimers());
  await runSyncCycle('manual');

  await sell(cocoaFor(30_000, 'cash'));
  await giveJob('manager');
  expect(await voidTransaction(saleId)).toMatchObject({ toGiveBackCents: 10_000 });
  // 30,000 taken less 10,000 handed back is 20,000. The till says so before the upload and the
  // server after it, and the two must agree.
  expect(await mine()).toMatchObject({ cashExpectedCents: 20_000, isFromDevice: true });
  await runSyncCycle('manual');
  expect(await mine()).toMatchObject({ cashExpectedCents: 20_000, isFromDevice: false });
  await giveJob('cashier');
  await createCashCounter()({ storeId, countedCents: 20_000 });
  await runSyncCycle('manual');
  // The first count stays at 10,000 - 10,000 and the second comes to 20,000 - 20,000; a void
  // charged to the wrong period would show in one of them.
  expect(serversCounts().map((count) => count.cash_variance_cents)).toEqual([0, 0]);
});

it('takes the cash of a voided sale out of the drawer of whoever handed it back, when its seller had counted it', async () => {
  const at = (hoursAgo: number) => new Date(Date.now() - hoursAgo * 3_600_000).toISOString();
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() - 2 * 3_600_000 });
  const saleId = await sellAsOwner(500).finally(() => vi.useRealTimers());
  const cash = { cash_expected_cents: 500, cash_counted_cents: 500 };
  // The owner's count runs from three hours ago to one hour ago, around the sale of two hours ago.
  // It is put straight into the server's store, so the till hears of it through the sync in
  // giveJob.
  const count = { id: newId(), store_id: storeId, seller_user_id: owner.id, period_start: at(3), period_end: at(1) };
  server().store.change({}, (write) => write.put('cash_ups', { ...count, ...cash }));
  await giveJob('manager');
  await voidTransaction(saleId);
  const held = async () =>
    (await loadCashUpSummary(storeId, null)).heldByOthers.map((one) => [one.sellerUserId, one.cashExpectedCents]);
  // The owner's 500 has been counted, so the cashier who voids the sale pays from their own drawer
  // and stands at -500. As a manager they end no shift and are listed under heldByOthers. The same
  // must hold before the upload, after it and offline.
  expect(await held()).toEqual([[cashier.id, -500]]);
  expect(await mine()).toMatchObject({ cashExpectedCents: -500, isFromDevice: true });
  await runSyncCycle('manual');
  expect(await held()).toEqual([[cashier.id, -500]]);
  goOffline();
  expect(await held()).toEqual([[cashier.id, -500]]);
});

// The sale is 2000 and one returned piece is worth 1000. From one drawer that leaves 2000 - 1000 =
// 1000; from two it is 2000 for the cashier and -1000 for the owner. Cancelling the whole order
// leaves 0, and a drawer at 0 isn't listed.
it.each([
  ['return_some', 'the cashier who sold it, unless another is chosen', owner.id, undefined, [1000]],
  ['return_some', 'whoever was chosen', owner.id, owner.id, [2000, -1000]],
  ['return_some', 'the cashier who pays it, whatever their till says', cashier.id, owner.id, [1000]],
  ['cancel_whole_order', 'the cashier who pays it, whatever their till says', cashier.id, owner.id, []],
] as const)('takes the cash of “%s” out of the drawer of %s', async (option, _whose, userId, drawerUserId, cents) => {
  const way = option === 'return_some' ? {} : { fulfillmentMode: 'deliver_later' };
  const saleId = await sell(cocoaFor(2000, 'cash', 2000, way));
  await runSyncCycle('manual');
  server().store.change({}, (write) =>
    write.put('store_members', { id: cashier.memberId, pack_rights: ['orders:refund'] }),
  );
  const sale = await loadUndoSaleScreenInput({ storeId, saleId, actor: { userId, role: 'owner', name: null } });
  if (!sale) return expect.unreachable();
  // When the cashier pays, the till is made to offer the owner's drawer. The expected amounts then
  // show that the server still takes the cash from the cashier.
  const drawers = userId === owner.id ? sale.drawers : [{ userId: owner.id, name: null }];
  const picks = [{ lineId: sale.lines[0]?.id ?? '', quantity: 1, condition: 'sellable', staffPlaceId: null }] as const;
  const answers = {
    option,
    picks,
    refundMethod: 'cash',
    reasonCode: 'wrong_item',
    drawerUserId,
  } as const;
  const approval = { userId: owner.id, role: 'owner', label: 'Owner' } as const;
  const undoId = newId();
  await postUndoSale(storeId, { undoId, sale: { ...sale, drawers }, answers, approval });
  // The undo was queued under the signed-in cashier, so its author has to be set before the sync
  // sends it.
  await sentBy(userId, undoId);
  await runSyncCycle('manual');
  const { notCashedUp, heldByOthers } = await loadCashUpSummary(storeId, null);
  // The two lists are joined in this order, so the cashier's amount comes before the owner's.
  expect([...notCashedUp, ...heldByOthers].map((one) => one.cashExpectedCents)).toEqual(cents);
});

it('matches when each of two devices counted its own cash without hearing of the other', async () => {
  goOffline();
  await sell(cocoaFor(4200, 'cash'));
  await createCashCounter()({ storeId, countedCents: 4200 });
  const counter = await signIn(server(), cashier);
  // Two hours ago, one hour ago and now: the other device counts two periods that meet at noon,
  // both with 0 in the drawer.
  const [start, noon, end] = [2, 1, 0].map((hours) => new Date(Date.now() - hours * 3_600_000).toISOString());
  for (const [period_start, period_end] of [
    [start, noon],
    [noon, end],
  ]) {
    const count = { id: newId(), period_start, period_end, cash_counted_cents: 0, cash_expected_cents: 0 };
    await counter.post(`/stores/${storeId}/cash-ups`, count);
  }
  goOnline(server().url);
  await runSyncCycle('manual');
  const figures = serversCounts().map((count) => [count.server_expected_cents, count.cash_variance_cents]);
  // The sale falls within the second period of the other device, yet that device said 0. The 4200
  // goes to the till's own count, which took it in, and none of the three shows a variance.
  expect(figures).toEqual([
    [0, 0],
    [0, 0],
    [4200, 0],
  ]);
});

it('asks a seller once for cash that they counted on another device, when this one knew of its sales only', async () => {
  // The period start is read from the till before the sale, so the other device's count begins
  // where the till's own period does.
  const count = { id: newId(), period_start: (await mine()).periodStart };
  await sell(cocoaFor(4200, 'cash'));
  await runSyncCycle('manual');
  const counter = await signIn(server(), cashier);
  const said = { ...count, period_end: nowIso(), cash_counted_cents: 4200, cash_expected_cents: 4200 };
  await counter.post(`/stores/${storeId}/cash-ups`, said);
  // Offline from here on, the till can't hear that the 4200 has been counted elsewhere.
  goOffline();
  await sell(cocoaFor(2100, 'cash'));
  await createCashCounter()({ storeId, countedCents: 2000 });
  goOnline(server().url);
  await runSyncCycle('manual');
  // The 4200 is used up by the first count, so the second is held against 2100 and is 100 short.
  // Asking for both sales again would give 2000 - 6300 = -4300.
  expect(serversCounts().map((one) => [one.server_expected_cents, one.cash_variance_cents])).toEqual([
    [4200, 0],
    [2100, -100],
  ]);
});

it('hides no shortage behind cash that another device counted for the whole day', async () => {
  const at = (hoursAgo: number) => Date.now() - hoursAgo * 3_600_000;
  for (const [cents, hoursAgo] of [
    [4200, 3],
    [2100, 1],
  ] as const) {
    vi.useFakeTimers({ toFake: ['Date'], now: at(hoursAgo) });
    await sell(cocoaFor(cents, 'cash')).finally(() => vi.useRealTimers());
  }
  await runSyncCycle('manual');
  const counter = await signIn(server(), cashier);
  // Each row gives the hours from and until, then the expected and the counted cents. The last
  // count spans both sales but says 4200, which is the older sale alone.
  for (const [from, until, cash_expected_cents, cash_counted_cents] of [
    [4, 2, 0, 0],
    [2, 0, 2100, 100],
    [4, 0.5, 4200, 4200],
  ] as const) {
    const [period_start, period_end] = [from, until].map((hoursAgo) => new Date(at(hoursAgo)).toISOString());
    const count = { id: newId(), period_start, period_end, cash_expected_cents, cash_counted_cents };
    await counter.post(`/stores/${storeId}/cash-ups`, count);
  }
  // The 4200 settles the sale that the first count had missed. The second count keeps its shortage
  // of 100 - 2100 = -2000, although the third period also covers that sale.
  expect(serversCounts().map((count) => count.cash_variance_cents)).toEqual([0, -2000, 0]);
});

it('misses no cash that the other device paid back between the two counts', async () => {
  await giveJob('manager');
  const at = (hoursAgo: number) => Date.now() - hoursAgo * 3_600_000;
  vi.useFakeTimers({ toFake: ['Date'], now: at(3) });
  const saleId = await sell(cocoaFor(4200, 'cash')).finally(() => vi.useRealTimers());
  const sale = await loadUndoSaleScreenInput({
    storeId,
    saleId,
    actor: { userId: cashier.id, role: 'manager', name: null },
  });
  const picks = [{ lineId: sale?.lines[0]?.id ?? '', quantity: 1, condition: 'sellable', staffPlaceId: null }] as const;
  const answers = { option: 'return_some', picks, refundMethod: 'cash', reasonCode: 'wrong_item' } as const;
  const approval = { userId: cashier.id, role: 'manager', label: 'Manager' } as const;
  // The return is made by the real clock, three hours after the sale. It therefore falls after the
  // first count below ends and before the second one does.
  await postUndoSale(storeId, { undoId: newId(), sale: sale ?? expect.unreachable(), answers, approval });
  await runSyncCycle('manual');
  const counter = await signIn(server(), cashier);
  // The first count ends two hours ago and says 0, though the sale lies within it. The second
  // starts at the same point and says 2100, which is 4200 less the 2100 paid back, so neither is
  // off.
  for (const [until, cents] of [
    [2, 0],
    [0, 2100],
  ] as const) {
    const [period_start, period_end] = [4, until].map((hoursAgo) => new Date(at(hoursAgo)).toISOString());
    const count = { id: newId(), period_start, period_end, cash_expected_cents: cents, cash_counted_cents: cents };
    await counter.post(`/stores/${storeId}/cash-ups`, count);
  }
  expect(serversCounts().map((count) => count.cash_variance_cents)).toEqual([0, 0]);
});

it('misses no cash in a first day’s count that the other device took in later, as older cash', async () => {
  const at = (hoursAgo: number) => Date.now() - hoursAgo * 3_600_000;
  for (const cents of [1000, 4200]) {
    vi.useFakeTimers({ toFake: ['Date'], now: at(30) });
    await sell(cocoaFor(cents, 'cash')).finally(() => vi.useRealTimers());
  }
  await runSyncCycle('manual');
  const counter = await signIn(server(), cashier);
  // Both sales are 30 hours old. They lie outside the first count's eight hours and can enter it
  // only as older cash, but they are inside the second count's 48 to 28 hours. The first accounts
  // for 1000 and the second for 4200, so both match.
  for (const [from, until, cents, include_older_cash] of [
    [8, 0, 1000, true],
    [48, 28, 4200, false],
  ] as const) {
    const [period_start, period_end] = [from, until].map((hoursAgo) => new Date(at(hoursAgo)).toISOString());
    const cash = { cash_expected_cents: cents, cash_counted_cents: cents, include_older_cash };
    await counter.post(`/stores/${storeId}/cash-ups`, { id: newId(), period_start, period_end, ...cash });
  }
  expect(serversCounts().map((count) => count.cash_variance_cents)).toEqual([0, 0]);
});

it('hides no shortage behind the count of a van that was settled before this one came', async () => {
  await sell(cocoaFor(4200, 'cash'));
  await runSyncCycle('manual');
  const [period_start, period_end] = [new Date(Date.now() - 3_600_000).toISOString(), nowIso()];
  const [said, older] = [{ period_start, period_end, cash_expected_cents: 4200 }, { include_older_cash: true }];
  const van = {
    ...said,
    ...older,
    id: newId(),
    store_id: storeId,
    seller_user_id: cashier.id,
    van_settlement_id: newId(),
  };
  // The settled van's count claims the same period and the same 4200, but with nothing in the
  // drawer. It is written into the store directly, before the cashier's own count is posted.
  server().store.change({}, (write) => write.put('cash_ups', { ...van, cash_counted_cents: 0 }));
  const counter = await signIn(server(), cashier);
  await counter.post(`/stores/${storeId}/cash-ups`, { ...said, id: newId(), cash_counted_cents: 4100 });
  // The sale still counts for the cashier: 4100 - 4200 = -100. Had the van's count used it up, the
  // missing 100 would not show.
  expect(serversCounts()).toContainEqual(expect.objectContaining({ cash_variance_cents: -100 }));
});

it('hides no shortage, and makes no drawer over, when a sale is voided that either of two devices had counted', async () => {
  await giveJob('manager');
  await sell(cocoaFor(2100, 'cash'));
  // The customer hands over 6200 for a sale of 4200 and leaves the 2000 change as credit, so the
  // drawer holds 6200 from this sale.
  const saleId = await sell(cocoaFor(4200, 'cash', 6200, { changeToCredit: true, newCredit: 2000 }));
  await runSyncCycle('manual');
  const counter = await signIn(server(), cashier);
  const [period_start, period_end] = [new Date(Date.now() - 3_600_000).toISOString(), nowIso()];
  for (const [cash_expected_cents, cash_counted_cents] of [
    [2100, 2100],
    [6200, 6100],
  ]) {
    const count = { id: newId(), period_start, period_end, cash_expected_cents, cash_counted_cents };
    await counter.post(`/stores/${storeId}/cash-ups`, count);
  }
  await voidTransaction(saleId);
  await runSyncCycle('manual');
  // Each count matches one sale: 2100 - 2100 = 0 and 6100 - 6200 = -100. The void comes later and
  // must change neither of them.
  expect(serversCounts().map((count) => count.cash_variance_cents)).toEqual([0, -100]);
});

it('expects the cash of a sale that the answering server lacks, and lets no cashier change the count', async () => {
  await sell(cocoaFor(9000, 'cash'));
  // The server answers but hasn't received the sale, so the till adds its own and marks the figure
  // as coming from the device.
  expect(await mine()).toMatchObject({ cashExpectedCents: 9000, isFromDevice: true });
  await createCashCounter()({ storeId, countedCents: 5000 });
  await runSyncCycle('manual');

  const entityId = String(serversCounts()[0]?.id);
  const payload = { id: entityId, store_id: storeId, cash_counted_cents: 9000, cash_variance_cents: 0 };
  // Queues the change without touching the local row, as a till would that tried to raise the
  // count to 9000 after the fact. The server has to keep 5000 - 9000 = -4000.
  await writeLocally({ reason: 'cash-up-saved', tables: [] }, ({ enqueue }) =>
    enqueue({ entityType: 'cash_ups', entityId, operation: 'update', payload }),
  );
  await runSyncCycle('manual');
  expect(serversCounts()).toMatchObject([{ cash_counted_cents: 5000, cash_variance_cents: -4000 }]);
});

it('counts by a clock that is behind for a period that the server keeps as it is', async () => {
  await createCashCounter()({ storeId, countedCents: 0 });
  await runSyncCycle('manual');
  // The clock now stands an hour before the count that has just been made, so the second count
  // can't simply run from the end of the first to the present.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() - 3_600_000 });
  await createCashCounter()({ storeId, countedCents: 100 }).finally(() => vi.useRealTimers());
  await runSyncCycle('manual');
  const [count] = await readRows('SELECT id, period_start, period_end FROM cash_ups WHERE cash_counted_cents = 100');
  // Id, start and end must be the same on both sides; had the server moved the period, the till's
  // row would describe another one.
  expect(serversCounts()).toContainEqual(expect.objectContaining(count));
});

it('takes no count while the date is years back, which would leave out what was sold before', async () => {
  goOffline();
  await sell(cocoaFor(1000, 'cash'));
  // By this date the sale just made lies years in the future, beyond the end of any period that
  // closes now.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.parse('2021-01-01') });
  const count = createCashCounter()({ storeId, countedCents: 1000 }).finally(() => vi.useRealTimers());
  await expect(count).rejects.toThrow('Set this device’s date');
  // The refused count leaves no row behind, and the 1000 is still to be counted.
  expect(await mine()).toMatchObject({ cashExpectedCents: 1000, rows: [] });
});

it('keeps no count whose outbox entry could not be written', async () => {
  // The trigger makes every insert into the outbox fail. The count and its outbox entry have to
  // stand or fall together, because a count kept alone would never reach the server.
  await (await getLocalDb()).execAsync(
    `CREATE TRIGGER full BEFORE INSERT ON sync_queue BEGIN SELECT RAISE(ABORT, 'disk full'); END`,
  );
  await expect(createCashCounter()({ storeId, countedCents: 100 })).rejects.toThrow();
  expect(await readRows('SELECT id FROM cash_ups')).toEqual([]);
});

it('asks only those who end a shift for their cash, and lists what an owner holds apart', async () => {
  await sell(cocoaFor(1000, 'cash'));
  await sellAsOwner(500);
  const people = ({ notCashedUp, heldByOthers }: Pick<CashUpSummary, 'notCashedUp' | 'heldByOthers'>) =>
    [notCashedUp, heldByOthers].map((held) => held.map((one) => one.sellerUserId));
  // The cashier ends a shift and is asked for a count; the owner's cash is listed in the second
  // place. The till and the server must divide people alike.
  const expected = [[cashier.id], [owner.id]];
  expect(people(await loadCashUpSummary(storeId, null))).toEqual(expected);
  await runSyncCycle('manual');
  const office = await signIn(server(), owner);
  const answer = await office.get(`/stores/${storeId}/cash-ups/summary`);
  // The total covers both lists: 1000 of the cashier and 500 of the owner.
  expect([people(answer), answer.cashExpectedCents]).toEqual([expected, 1500]);
});

it('is for those who end a shift, and only for their own cash', async () => {
  // A count in the owner's name, sent while the cashier is signed in.
  const forged = { id: 'c1', seller_user_id: owner.id, cash_counted_cents: 1, cash_expected_cents: 1 };
  await expect(apiClient.post(`/stores/${storeId}/cash-ups`, forged)).rejects.toMatchObject({ statusCode: 403 });
  // Asks for the summary of the whole outlet, which a cashier doesn't get.
  await expect(apiClient.get(`/stores/${storeId}/cash-ups/summary`)).rejects.toMatchObject({ statusCode: 403 });
  await giveJob('manager');
  await expect(createCashCounter()({ storeId, countedCents: 100 })).rejects.toThrow('no shift');
});

// A comma followed by two digits at the end is a decimal sign, while commas before a dot only
// group thousands. Nothing typed is 0. 1e400 is beyond what a number can hold and becomes null,
// not an infinite amount.
it.each([
  ['12.5', 1250],
  ['', 0],
  ['12,50', 1250],
  ['1,004,650.00', 100465000],
  ['1e400', null],
])('reads the typed "%s" as %s', (typed, cents) => {
  expect(parseCountedCents(typed)).toBe(cents);
});
