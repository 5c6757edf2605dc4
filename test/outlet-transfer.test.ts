import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { useTestDb } from '@/db/testing';
import { qtyAt } from '@/lib/stock/workspace';
import { fetchStockHistory } from '@/services/stock/history';
import { warehouseService } from '@/services/stock/warehouse-service';
import { loadSnapshot } from '@/services/stock/workspace';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { isListedAt } from '../server/books/listings';
import { balanceAt, floorOf } from '../server/books/stock';
import { CORNER_CASHIER, OWNER } from '../server/demo/people';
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
});
