/*
 * Starts a server on the demo's data and asks the parity call three things: that the seeded books
 * agree, that a spoiled sale and stock row are the ones reported, and that a cashier is refused.
 */
import { expect, it } from 'vitest';
import { OWNER } from '../../demo/people';
import { signIn } from '../../test-client';
import { startTestServer, TINY } from '../../testing';

it('finds the demo’s books in agreement, and then exactly what was spoiled', async () => {
  const server = await startTestServer({ merchant: 'demo' });
  const sale = server.store.all('sales').at(-1);
  const stock = server.store.ofOutlet('inventory', String(sale?.store_id))[0];
  const owner = await signIn(server, OWNER, { storeId: String(sale?.store_id) });
  const ask = (query = '') => owner.get(`/stores/${sale?.store_id}/ledger-parity${query}`);
  expect(await ask()).toMatchObject({ sales: [], stock: [] });

  // Only `sales` and `inventory` are written here, so the books they are compared with keep their
  // figures.
  server.store.change({}, (write) => {
    write.put('sales', { id: sale?.id, total_cents: 1 });
    write.put('inventory', { ...stock, quantity: -77 });
  });
  expect(await ask()).toMatchObject({
    sales: [{ id: sale?.id, mismatches: ['total'] }],
    stock: [{ product_id: stock?.product_id, mismatches: ['stock'] }],
  });
  // The range applies to sales alone, by their day of creation, and the spoiled sale is younger
  // than 2001.
  expect((await ask('?to=2001-01-01')).sales).toEqual([]);
  await server.stop();
}, 60_000);

it('shows a cashier nothing', async () => {
  const server = await startTestServer();
  const cashier = await signIn(server, TINY.cashier);
  await expect(cashier.get(`/stores/${TINY.storeId}/ledger-parity`)).rejects.toMatchObject({ status: 403 });
  await server.stop();
});
