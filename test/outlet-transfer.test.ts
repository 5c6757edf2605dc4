import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { useTestDb } from '@/db/testing';
import { qtyAt } from '@/lib/stock/workspace';
import { fetchStockHistory } from '@/services/stock/history';
import { warehouseService } from '@/services/stock/warehouse-service';
import { createOutletTransfer, loadSnapshot, saveReceive } from '@/services/stock/workspace';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { isListedAt } from '../server/books/catalog/listings';
import { balanceAt, floorOf } from '../server/books/stock/stock';
import { CORNER_CASHIER, OWNER, STOREKEEPER } from '../server/demo/people';
import { signIn } from '../server/test-client';
import { startTestServer, type TestServer } from '../server/testing';
import { expectNoDrift } from './drift';
import { openDevice } from './tills';

let server: TestServer;
useTestDb();
beforeAll(async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  vi.spyOn(console, 'info').mockImplementation(() => {});
  server = await startTestServer({ merchant: 'demo' });
});
afterAll(() => server.stop());

it('goods go to another outlet, which then sells them', { timeout: 120_000 }, async () => {
  const { store } = server;
  const outletId = (name: RegExp) => String(store.all('stores').find((row) => name.test(row.name))?.id);
  const [wholesale, corner] = [outletId(/Wholesale/), outletId(/Corner/)];
  const [from = '', to = ''] = [floorOf(store, wholesale), floorOf(store, corner)];
  const held = (id: unknown) => [balanceAt(store, wholesale, `${id}`, from), balanceAt(store, corner, `${id}`, to)];
  const goods = store
    .all('products')
    .find(({ id }) => isListedAt(store, wholesale, id) && !isListedAt(store, corner, id) && (held(id)[0] ?? 0) > 10);
  const [productId, onFloor] = [String(goods?.id), held(goods?.id)[0] ?? 0];
  const request = (id: string) => ({
    source_store_id: wholesale,
    destination_store_id: corner,
    source_location_id: from,
    destination_location_id: to,
    items: [{ product_id: id, uom_id: String(store.get('products', id)?.base_uom_id), quantity: 6 }],
  });

  const owner = await openDevice(server, 'both', OWNER, [wholesale, corner]);
  const transferId = await owner(wholesale, async () => {
    const catering = store.all('products').find(({ catalog_id }) => catalog_id !== goods?.catalog_id);
    const refused = warehouseService.createTransfer(request(String(catering?.id)));
    await expect(refused).rejects.toThrow(`Corner Shop, Osu lacks ${catering?.name}`);

    const { id } = await warehouseService.createTransfer(request(productId));
    await warehouseService.shipTransfer(id);
    return id;
  });
  expect(held(productId)).toEqual([onFloor - 6, 0]);
  const cashier = await signIn(server, CORNER_CASHIER);
  await expect(cashier.post(`/warehouse/transfers/${transferId}/receive`)).rejects.toMatchObject({ status: 403 });

  await owner(corner, async () => {
    const preview = await warehouseService.previewReceiveTransfer(transferId);
    expect(preview).toMatchObject({ toCreate: [{ name: goods?.name, incoming_quantity: 6 }], toUpdate: [] });
    await warehouseService.receiveTransfer(transferId);
    await warehouseService.receiveTransfer(transferId);
    await expectNoDrift(corner);
    const acting = { storeId: corner, actorUserId: null, actorName: '', can: () => true };
    expect(qtyAt((await loadSnapshot(acting)).balances, productId, to)).toBe(6);
  });
  expect(held(productId)).toEqual([onFloor - 6, 6]);
  expect(isListedAt(store, corner, productId)).toBe(true);

  await owner(wholesale, async () => {
    await runSyncCycle('manual');
    const { rows } = await fetchStockHistory(wholesale, { dateScope: 'all', type: 'transfers', productId });
    const there = { name: 'Floor, Adom Corner Shop, Osu' };
    expect(rows[0]).toMatchObject({
      status: 'received',
      quantity: 6,
      from_location: { name: 'Floor' },
      to_location: there,
    });
    await expectNoDrift(wholesale);
  });
  const desk = await signIn(server, OWNER, { storeId: wholesale });
  const { rows } = await desk.get(`/merchants/${goods?.merchant_id}/reports/transfers/data?all_dates=1`);
  expect(rows[0]).toMatchObject({ store_name: 'Adom Wholesale, Makola to Adom Corner Shop, Osu' });
});

it('a delivery is stocked once and sent on once, whatever answers are lost', { timeout: 120_000 }, async () => {
  const { store, faults } = server;
  const outletId = (name: RegExp) => String(store.all('stores').find((row) => name.test(row.name))?.id);
  const [wholesale, corner] = [outletId(/Wholesale/), outletId(/Corner/)];
  const tema = String(store.all('inventory_locations').find(({ code }) => code === 'tema')?.id);
  const floor = floorOf(store, corner) ?? '';
  const unit = store
    .all('product_uom_stacks')
    .find(
      ({ conversion_factor, product_id }) => conversion_factor === 12 && isListedAt(store, corner, `${product_id}`),
    );
  const [productId, uomId] = [String(unit?.product_id), String(unit?.uom_id)];
  const held = () => [balanceAt(store, corner, productId, tema), balanceAt(store, corner, productId, floor)];
  const [before = 0, onFloor = 0] = held();
  const acting = { storeId: corner, actorUserId: null, actorName: '', can: () => true };
  const lose = (path: RegExp) => faults.always(path, { kind: 'answer-lost' });

  const owner = await openDevice(server, 'lost', OWNER, [corner, wholesale]);
  await owner(corner, async () => {
    const supplierId = String((await warehouseService.getSuppliers())[0]?.id);
    const cartons = { supplierId, placeId: tema, productId, uomId, qty: 3, unitCostGhs: null, lineTotalGhs: null };
    const receive = async () =>
      saveReceive(acting, await loadSnapshot(acting), {
        idempotencyKey: 'entry',
        referenceNumber: 'PO',
        lines: [cartons],
      });
    const entry = async () =>
      (await warehouseService.listConsignments()).filter((row) => row.reference_number === 'PO');
    faults.always(/consignments\/.*receive$/, { kind: 'no-answer' });
    expect(await receive()).toMatchObject({ ok: false, stage: 'receive' });
    faults.clear();
    expect(await entry()).toMatchObject([{ status: 'ordered' }]);
    lose(/consignments\/.*receive$/);
    expect(await receive()).toMatchObject({ ok: false, stage: 'receive' });
    faults.clear();
    const [posted] = await entry();
    expect(posted).toMatchObject({ status: 'received' });
    await warehouseService.receiveConsignment(String(posted?.id));
    expect(await receive()).toMatchObject({ ok: true, id: posted?.id });
    expect(held()).toEqual([before + 36, onFloor]);

    const toFloor = { fromPlaceId: tema, toPlaceId: floor, toStoreId: corner, idempotencyKey: 'send' };
    const send = async () =>
      createOutletTransfer(acting, await loadSnapshot(acting), { ...toFloor, lines: [{ productId, uomId, qty: 2 }] });
    const open = async () => (await warehouseService.listOpenTransfers()).filter(({ store_id }) => store_id === corner);
    lose(/transfers$/);
    expect(await send()).toMatchObject({ ok: false, stage: 'create' });
    faults.clear();
    const made = await send();
    expect(await open()).toMatchObject([{ id: made.id, destination_store_name: expect.stringContaining('Corner') }]);
    await warehouseService.shipTransfer(String(made.id));
    await warehouseService.receiveTransfer(String(made.id));
    expect(await open()).toEqual([]);
    await expectNoDrift(corner);
  });
  expect(held()).toEqual([before + 12, onFloor + 24]);
  const keeper = await signIn(server, STOREKEEPER);
  const listed: { total_cost: unknown }[] = await keeper.get('/warehouse/consignments');
  expect(new Set(listed.map((row) => row.total_cost))).toEqual(new Set([null]));
  await owner(wholesale, async () => {
    await runSyncCycle('manual');
    const balances = (await loadSnapshot({ ...acting, storeId: wholesale })).balances;
    expect(qtyAt(balances, productId, tema)).toBe(before + 12);
    await expectNoDrift(wholesale);
  });
  const numbers = store.all('stock_transfers').map(({ reference_number }) => reference_number);
  expect(new Set(numbers).size).toBe(numbers.length);
});
