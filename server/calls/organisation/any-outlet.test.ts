/*
 * Checks that calls which name no outlet aren't bound to the one open on the phone: it's enough
 * that another outlet of the organisation admits the device or gives the right. Each test opens a
 * second outlet and makes the two differ.
 */
import { afterEach, beforeEach, expect, it } from 'vitest';
import { joinTeam } from '../../books/outlets';
import { signIn } from '../../test-client';
import { openSecondOutlet, startTestServer, type TestServer, TINY } from '../../testing';

const { merchantId, storeId, owner, cashier, products } = TINY;
let server: TestServer;
beforeEach(async () => {
  server = await startTestServer();
});
afterEach(() => server.stop());

it.each(['team', 'catalogs', 'warehouses', 'role-packs'])(
  'a phone that the open outlet has blocked reads “%s”, as long as another outlet lets it in',
  async (page) => {
    const { id: second } = openSecondOutlet(server.store);
    const client = await signIn(server, owner, { deviceId: 'phone', storeId });
    // The row id contains the outlet, so blocking the phone at the second outlet adds a row and
    // leaves the first block in place.
    const block = (id: string) =>
      server.store.change({}, (write) =>
        write.put('store_devices', { id: `phone:${id}`, store_id: id, device_id: 'phone', status: 'blocked' }),
      );
    block(storeId);
    await expect(client.get(`/merchants/${merchantId}/${page}`)).resolves.toBeDefined();
    // With both outlets blocked, no way in is left and the same page must answer 403.
    block(second);
    await expect(client.get(`/merchants/${merchantId}/${page}`)).rejects.toMatchObject({ status: 403 });
  },
);

it('who manages one outlet and only sells at the open one changes a product and its pictures', async () => {
  const { id: second } = openSecondOutlet(server.store);
  // The cashier becomes a manager at the second outlet but signs in at the first, where they only
  // sell.
  const job = { storeId: second, userId: cashier.id, role: 'manager', invitedBy: owner.id };
  server.store.change({}, (write) => joinTeam(write, job));
  const client = await signIn(server, cashier, { storeId });
  const file = { image_url: 'https://ik.example.com/milo.jpg', image_path: '/f1', imagekit_file_id: 'f1' };
  const media = await client.post(`/merchants/${merchantId}/media`, { ...file, slug: 'milo', name: 'Milo' });
  const product = `/products/${products[0].id}`;
  await client.post(`${product}/images/from-media`, { media_asset_id: media.id });
  await expect(client.put(product, { name: 'Milo' })).resolves.toMatchObject({ name: 'Milo' });
  // Where the call names the outlet, its rights hold.
  client.headers['X-Store-Id'] = storeId;
  await expect(client.put(product, { name: 'Mine' })).rejects.toMatchObject({ status: 403 });
});
