import { afterEach, beforeEach, expect, it } from 'vitest';
import { signIn } from '../../test-client';
import { openSecondOutlet, startTestServer, type TestServer, TINY } from '../../testing';

const { merchantId, storeId, owner } = TINY;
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
    const block = (id: string) =>
      server.store.change({}, (write) =>
        write.put('store_devices', { id: `phone:${id}`, store_id: id, device_id: 'phone', status: 'blocked' }),
      );
    block(storeId);
    await expect(client.get(`/merchants/${merchantId}/${page}`)).resolves.toBeDefined();
    block(second);
    await expect(client.get(`/merchants/${merchantId}/${page}`)).rejects.toMatchObject({ status: 403 });
  },
);
