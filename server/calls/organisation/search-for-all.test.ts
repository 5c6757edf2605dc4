/*
 * Checks how strictly product searches match, against a fresh server and six products for each
 * test. Lists from which products are changed in bulk must find only what was meant, while plain
 * lookup and its export may find more.
 */
import { afterEach, beforeEach, expect, it } from 'vitest';
import { signIn, type TestClient } from '../../test-client';
import { startTestServer, type TestServer, TINY } from '../../testing';

const { merchantId, catalogId, storeId } = TINY;

let server: TestServer;
let owner: TestClient;
beforeEach(async () => {
  server = await startTestServer();
  owner = await signIn(server, TINY.owner, { storeId });
  // Near misses on purpose: "Toilet" contains "oil", and 125 and PAP-225 both contain 25.
  const goods = {
    'Sunhill oil 25 l': 'OIL-25',
    'Sardines in oil 125 g': 'FIS-1',
    'Toilet roll': 'PAP-225',
    'Milo 400 g': 'MIL-1',
    'Milo 24x400g': 'MIL-2',
    'Milo 1400 g': 'MIL-3',
  };
  server.store.change({}, (write) => {
    for (const [name, sku] of Object.entries(goods))
      write.put('products', { id: sku, merchant_id: merchantId, catalog_id: catalogId, name, sku, is_active: true });
  });
});
afterEach(() => server.stop());

it.each([
  ['turned off at an outlet', `/merchants/${merchantId}/outlets/${storeId}/catalog-listings?`],
  ['picked for new prices', `/merchants/${merchantId}/catalog?to_change=1&`],
])('all that a search finds is %s, and that is what was searched for', async (_, path) => {
  const found = async (search: string) =>
    (await owner.get(`${path}search=${encodeURIComponent(search)}`)).products
      .map(({ name }: { name: string }) => name)
      .sort();
  expect(await found('oil 25')).toEqual(['Sunhill oil 25 l']);
  // 400 may follow the "x" of 24x400g, but inside 1400 it is part of another number.
  expect(await found('MILO 400')).toEqual(['Milo 24x400g', 'Milo 400 g']);
  // Nobody's name has these two, so the codes may say it.
  expect(await found('roll 225')).toEqual(['Toilet roll']);
  // A single word is looked for everywhere.
  expect(await found('25')).toEqual(expect.arrayContaining(['Sardines in oil 125 g', 'Toilet roll']));
});

it('whoever looks something up finds it wherever the words stand', async () => {
  const { products } = await owner.get(`/merchants/${merchantId}/catalog?search=oil%2025`);
  // The same words found one product above. Here the sardines match through 125, and the toilet
  // roll through its name and code together.
  expect(products).toHaveLength(3);
  expect((await owner.get(`/merchants/${merchantId}/catalog/export?search=oil%2025`)).csv).toContain('Sardines');
});
