import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { withDbTransaction } from '@/db/db-queue';
import { useTestDb } from '@/db/testing';
import { readTypedVanCount } from '@/lib/field/van-counts';
import { paymentService } from '@/services/sales/tenders';
import { voidTransaction } from '@/services/sales/void-sale';
import {
  approveVanCount,
  listVanCounts,
  previewOwnVanCount,
  previewVanSettlement,
  queueOwnVanCount,
  readFieldHomeVanCount,
  sendVanCountBack,
  settleVan,
} from '@/services/stock/vans';
import { loadVanSettleDraft } from '@/services/stock/vans/settle-draft';
import { loadVanStock } from '@/services/stock/vans/van-stock';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { readRows } from '@/services/sync/background-sync/pull/testing';
import { balanceAt, moveStock } from '../server/books/stock/stock';
import { signIn, type TestClient } from '../server/test-client';
import { startTestServer, type TestServer, TINY } from '../server/testing';
import { expectNoDrift } from './drift';
import { goOffline, goOnline } from './offline';
import { openTill, type Till } from './tills';

const { storeId, floorId, rep, owner, products } = TINY;
const [cocoa] = products;

let server: TestServer;
let office: TestClient;
let phone: Till;
let desk: Till;
let vanId: string;
useTestDb();

beforeEach(async () => {
  for (const level of ['log', 'info', 'warn'] as const) vi.spyOn(console, level).mockImplementation(() => {});
  server = await startTestServer();
  office = await signIn(server, owner);
  const { van } = await office.post(`/stores/${storeId}/field-stock`, { name: 'Van 1' });
  vanId = van.id;
  await office.post(`/stores/${storeId}/field-stock/${vanId}/assign`, { user_id: rep.id });
  const loading = await signIn(server, rep);
  await loading.post(`/stores/${storeId}/agent-bags/me/loadout`, { items: [{ product_id: cocoa.id, quantity: 10 }] });
  phone = await openTill(server, 'van', rep);
  desk = await openTill(server, 'desk', owner);
});
afterEach(() => server.stop());

const inVan = () => balanceAt(server.store, storeId, cocoa.id, vanId);
const onFloor = () => balanceAt(server.store, storeId, cocoa.id, floorId);

/** Two tins for 90.00 in cash: on a visit from the van, else from the floor. */
const sellFromVan = (visitId: string | null = 'visit') =>
  paymentService.processPayment({
    amount: 9000,
    currency: 'GHS',
    method: 'cash',
    metadata: {
      store_id: storeId,
      cashier_id: rep.id,
      customer_id: TINY.customerId,
      visit_id: visitId,
      cartItems: [{ product_id: cocoa.id, product_name: 'Cocoa', quantity: 2, unit_price_cents: 4500 }],
      subtotal_cents: 9000,
      tax_cents: 0,
      total_cents: 9000,
    },
  });

async function count(id: string, counted: number, cash: number) {
  const { vanId: locationId, lines } = await loadVanSettleDraft(storeId, rep.id, 'weekly');
  await queueOwnVanCount({
    id,
    storeId,
    locationId,
    repUserId: rep.id,
    cutoff: new Date().toISOString(),
    cashCountedCents: cash,
    countedByProduct: { [cocoa.id]: counted },
    lines,
  });
}

it.each([
  {
    what: 'cartons that are sold by the piece',
    is_fractional: false,
    typed: '1439',
    counted: 9.9931,
    told: [1440, 1439, ' (10 boxes)'],
  },
  {
    what: 'rolls from which any length is cut',
    is_fractional: true,
    typed: '9.4972',
    counted: 9.4972,
    told: [10, 9.4972, ''],
  },
])('$what are counted as people see them', async ({ is_fractional, typed, counted, told }) => {
  const { pieceId, boxId } = TINY;
  const unit = { product_id: cocoa.id, is_fractional };
  server.store.change({}, (write) => {
    write.put('products', { id: cocoa.id, base_uom_id: boxId });
    write.put('product_uom_stacks', { ...unit, id: 'whole', uom_id: boxId, conversion_factor: 1 });
    write.put('product_uom_stacks', { ...unit, id: 'part', uom_id: pieceId, conversion_factor: 1 / 144 });
  });
  await phone(async () => {
    await runSyncCycle('manual');
    const draft = await loadVanSettleDraft(storeId, rep.id, 'weekly');
    const entry = { quantities: { [cocoa.id]: typed }, cash: '0', reason: '' };
    expect(readTypedVanCount('weekly', draft, entry)).toMatchObject({ countedByProduct: { [cocoa.id]: counted } });
    await count('count-1', counted, 0);
    await runSyncCycle('manual');
  });
  await desk(async () => {
    await runSyncCycle('manual');
    const [waiting] = await listVanCounts(storeId);
    expect(waiting?.lines).toMatchObject([{ expected: told[0], counted: told[1], packs: told[2] }]);
    if (waiting) await approveVanCount(storeId, waiting);
    await expectNoDrift(storeId);
    const { lines } = await loadVanStock({ storeId, userId: rep.id, seesAll: true, chosenId: vanId });
    expect(lines.map((line) => line.heldLabel)).toEqual([is_fractional ? '9.4972' : '9 box · 143 pc']);
  });
});

const phaseHere = async () => (await readFieldHomeVanCount(storeId, rep.id)).phase;

it('a count made offline is sent back, made again and approved: van and cash are then what was counted', async () => {
  await phone(async () => {
    await sellFromVan();
    goOffline();
    await count('count-1', 5, 8500);
    expect(await phaseHere()).toBe('uploading');
  });
  await phone(async () => {
    await runSyncCycle('manual');
    expect(await phaseHere()).toBe('pending_review');
  });
  const first = await desk(async () => {
    const [waiting] = await listVanCounts(storeId);
    expect(waiting).toMatchObject({ cash_expected_cents: 9000, cash_counted_cents: 8500, status: 'pending_review' });
    expect(waiting?.lines).toMatchObject([{ expected: 8, counted: 5 }]);
    if (!waiting) throw new Error('No count waits.');
    await sendVanCountBack(storeId, waiting, 'Look under the seat');
    return waiting;
  });
  await phone(async () => {
    await runSyncCycle('manual');
    expect(await readFieldHomeVanCount(storeId, rep.id)).toMatchObject({
      phase: 'returned',
      row: { return_reason: 'Look under the seat' },
    });
    await count('count-1', 6, 8500);
    await runSyncCycle('manual');
    await sellFromVan();
    await runSyncCycle('manual');
  });
  await desk(async () => {
    await expect(approveVanCount(storeId, first)).rejects.toThrow('counted again');
    const [waiting] = await listVanCounts(storeId);
    expect(waiting?.lines).toMatchObject([{ expected: 8, counted: 6 }]);
    if (waiting) await approveVanCount(storeId, waiting);
    await expectNoDrift(storeId);
  });
  expect(inVan()).toBe(4);
  const { notCashedUp, rows } = await office.get(`/stores/${storeId}/cash-ups/summary`);
  expect(notCashedUp).toMatchObject([{ sellerUserId: rep.id, cashExpectedCents: 9000 }]);
  expect(rows).toMatchObject([{ cash_variance_cents: -500 }]);
  await phone(async () => {
    await expectNoDrift(storeId);
    expect(await phaseHere()).toBe('confirmed');
  });
});

it('goods that moved before the count of a phone whose clock is slow were there to be counted', async () => {
  const driver = await signIn(server, rep);
  const anHourAgo = new Date(Date.now() - 3_600_000).toISOString();
  await driver.push({
    id: 'slow',
    entity_type: 'van_settlements',
    entity_id: 'slow',
    operation: 'create',
    queued_at: new Date().toISOString(),
    payload: { count_cutoff: anHourAgo, cash_counted_cents: 0, counted_by_product: { [cocoa.id]: 9 } },
  });
  await desk(async () => {
    const [waiting] = await listVanCounts(storeId);
    expect(waiting?.lines).toMatchObject([{ expected: 10, counted: 9 }]);
    if (waiting) await approveVanCount(storeId, waiting);
  });
  expect(inVan()).toBe(9);
});

it('a settlement whose answer is lost moves the goods once, and a sale that arrives later takes nothing more', async () => {
  await phone(async () => {
    goOffline();
    await sellFromVan();
  });
  const request = {
    id: 'settlement-1',
    locationId: vanId,
    repUserId: rep.id,
    cashCountedCents: 9000,
    countedByProduct: { [cocoa.id]: 8 },
    lines: [{ productId: cocoa.id, expected: 10 }],
    lastCountId: null,
  };
  await desk(async () => {
    expect(await previewVanSettlement(storeId, vanId, rep.id)).toMatchObject({ lines: [{ expected: 10 }] });
    const loadedSince = { ...request, lines: [{ productId: cocoa.id, expected: 9 }] };
    await expect(settleVan(storeId, loadedSince)).rejects.toThrow('has come into the van since');
    server.faults.next(/\/settle$/, { kind: 'answer-lost' });
    await expect(settleVan(storeId, request)).rejects.toThrow();
    await settleVan(storeId, request);
    await expect(settleVan(storeId, { ...request, cashCountedCents: 1 })).rejects.toThrow('settled already');
    await expect(settleVan(storeId, { ...request, id: 'settlement-2' })).rejects.toThrow('count again');
  });
  expect([inVan(), onFloor()]).toEqual([0, 22]);

  await phone(() => runSyncCycle('manual').then(() => expectNoDrift(storeId)));
  expect([inVan(), onFloor()]).toEqual([0, 22]);
  const line = server.store.get('van_settlement_lines', `settlement-1:${cocoa.id}`);
  expect(line).toMatchObject({ expected: 8, counted: 8, variance: 0, late_arrivals: -2 });

  // With an empty van, but cash of the shop.
  await phone(() => sellFromVan(null).then(() => runSyncCycle('manual')));
  const leave = () => office.delete(`/stores/${storeId}/staff/${rep.memberId}`);
  const unassign = () => office.post(`/stores/${storeId}/field-stock/${vanId}/unassign`, { confirm_in_use: true });
  const unsettled = { code: 'FIELD_STOCK_UNSETTLED', cash_cents: 9000, holder_user_id: rep.id };
  for (const refused of [leave, unassign]) await expect(refused()).rejects.toMatchObject({ body: unsettled });
  const handedIn = { id: 'settlement-3', countedByProduct: {}, lastCountId: request.id };
  await desk(() => settleVan(storeId, { ...request, ...handedIn }));
  await unassign();
  await leave();
});

it('the rep counts against what this phone has sold, also before it is sent', async () => {
  await phone(async () => {
    goOffline();
    await sellFromVan();
    const here = await previewOwnVanCount(storeId, rep.id);
    goOnline(server.url);
    const online = await previewOwnVanCount(storeId, rep.id);
    server.faults.next(/preview$/, { kind: 'not-json' });
    const behindPage = await previewOwnVanCount(storeId, rep.id);
    for (const preview of [here, online, behindPage])
      expect(preview).toMatchObject({ lines: [{ expected: 8 }], cashExpectedCents: null });
  });
});

it('a van is settled by its goods’ names and parts where its outlet was never opened', async () => {
  const packet = { id: 'packet', product_id: cocoa.id, uom_id: TINY.boxId, display_name: 'Packet' };
  server.store.change({}, (write) => {
    write.put('product_uom_stacks', { ...packet, conversion_factor: 0.25 });
    moveStock(write, server.store, {
      id: 'one',
      storeId,
      productId: cocoa.id,
      locationId: vanId,
      change: 0.25,
      type: 'transfer',
    });
  });
  await desk(async () => {
    for (const table of ['products', 'product_uom_stacks', 'inventory_locations'])
      await withDbTransaction((db) => db.runAsync(`DELETE FROM ${table}`));
    const draft = await loadVanSettleDraft(storeId, rep.id, 'settle');
    expect(draft.lines).toMatchObject([{ name: cocoa.name, expected: 10.25, loose: { part: 0.25, name: 'Packets' } }]);
    const typed = readTypedVanCount('settle', draft, { quantities: { [cocoa.id]: '41' }, cash: '0', reason: '' });
    expect(typed).toEqual({ cashCountedCents: 0, countedByProduct: { [cocoa.id]: 10.25 } });
  });
});

it('a settled van is empty in the books, also of what it sold more of than it had', async () => {
  const sold = { id: 'sold', storeId, productId: cocoa.id, locationId: vanId, change: -12, type: 'sale', by: rep.id };
  server.store.change({}, (write) => moveStock(write, server.store, { ...sold, reason: null }));
  await desk(async () => {
    const { vanId: locationId, lines, lastCountId } = await loadVanSettleDraft(storeId, rep.id, 'settle');
    const countedByProduct = Object.fromEntries(lines.map(({ productId }) => [productId, 0]));
    const settlement = { id: 'settlement', locationId, repUserId: rep.id, lines, lastCountId, countedByProduct };
    await settleVan(storeId, { ...settlement, cashCountedCents: 0 });
  });
  expect(inVan()).toBe(0);
});

it('a suspended rep’s van can be settled, and is right once the cash of their offline phone is heard of', async () => {
  await phone(async () => {
    goOffline();
    await sellFromVan();
  });
  await office.post(`/stores/${storeId}/staff/${rep.memberId}/suspend`);
  await desk(async () => {
    const { vanId: locationId, lines, lastCountId } = await loadVanSettleDraft(storeId, rep.id, 'settle');
    const cash = { cashCountedCents: 9000, countedByProduct: { [cocoa.id]: 8 } };
    await settleVan(storeId, { id: 'settlement', locationId, repUserId: rep.id, lines, lastCountId, ...cash });
  });
  const figures = () =>
    ['van_settlements', 'cash_ups'].map((table) => {
      const row = server.store.get(table, 'settlement');
      return [row?.cash_expected_cents, row?.cash_variance_cents];
    });
  const over = [0, 9000];
  expect(figures()).toEqual([over, over]);
  await office.post(`/stores/${storeId}/staff/${rep.memberId}/unsuspend`);
  await phone(() => runSyncCycle('manual'));
  const right = [9000, 0];
  expect(figures()).toEqual([right, right]);
});

it('a count of a van that was taken meanwhile is closed, moves nothing, and leaves nothing to send', async () => {
  await office.post(`/stores/${storeId}/field-stock/${vanId}/unassign`, { confirm_in_use: true });
  await phone(async () => {
    goOffline();
    await count('own', 3, 0);
  });
  await phone(async () => {
    await expectNoDrift(storeId);
    expect(await phaseHere()).toBe('superseded');
    expect(await readRows("SELECT last_error FROM sync_queue WHERE sync_status <> 'synced'")).toEqual([]);
  });
  expect(inVan()).toBe(10);
});

it('what a rep did offline moves no goods twice, after two settlements, a release or the loss of the van', async () => {
  const post = (path: string, body: object) => office.post(`/stores/${storeId}/field-stock/${vanId}/${path}`, body);
  const settlement = (counted: number) => {
    return { rep_user_id: rep.id, cash_counted_cents: 0, counted_by_product: { [cocoa.id]: counted } };
  };
  const load = async (quantity: number) => {
    const items = [{ product_id: cocoa.id, quantity }];
    await (await signIn(server, rep)).post(`/stores/${storeId}/agent-bags/me/loadout`, { items });
  };
  const sellOffline = (isVoidedAfter = false) =>
    phone(async () => {
      goOffline();
      const { transactionId } = await sellFromVan();
      if (isVoidedAfter) await voidTransaction(String(transactionId));
    });
  const send = () => phone(() => expectNoDrift(storeId));

  await sellOffline();
  await sellOffline(true);
  // On the phone the van had no cocoa left, so the rep's own count says nothing of it.
  const own = { id: 'own', store_id: storeId, location_id: vanId, mode: 'keep', status: 'confirmed' };
  server.store.change({}, (write) =>
    write.put('van_settlements', { ...own, count_cutoff: new Date().toISOString(), deleted_at: null }),
  );
  await post('settle', settlement(8));
  await load(5);
  await post('settle', settlement(5));
  await send();
  expect([inVan(), onFloor()]).toEqual([0, 22]);

  await load(4);
  await sellOffline();
  await post('release', { ...settlement(2), reason: 'In hospital' });
  await send();
  expect([inVan(), onFloor()]).toEqual([0, 20]);

  await post('assign', { user_id: rep.id });
  await load(4);
  await send();
  await sellOffline();
  await post('unassign', { confirm_in_use: true });
  await sellOffline();
  await send();
  expect([inVan(), onFloor()]).toEqual([0, 16]);
});
