/*
 * Checks which stock places are offered for a new product and for an import. Rows are written on
 * the test server and reach the device by a sync, because the first loader needs a warehouse both
 * in the server's list and in the local tables.
 */
import { expect, it } from 'vitest';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { openSecondOutlet, TINY } from '../../../server/testing';
import { withOpenTill } from '../sales/testing';
import { loadImportPlaces, loadOpeningPlaces } from './opening-places';

const { storeId, merchantId, cashier } = TINY;
const server = withOpenTill();

it('offers the Floor, then by name the warehouses that the server lists; without it the Floor alone', async () => {
  const { store, faults } = server();
  store.change({}, (write) => {
    // Tema goes in first and is the default, so only a sort by name puts Kumasi ahead.
    for (const [name, is_default] of [
      ['Tema', true],
      ['Kumasi', false],
    ] as const) {
      const place = { id: crypto.randomUUID(), merchant_id: merchantId, name, code: name.toLowerCase(), is_default };
      write.put('inventory_locations', { ...place, location_type: 'warehouse', is_active: true });
    }
  });
  await runSyncCycle('manual');
  const labels = async () => (await loadOpeningPlaces(storeId, merchantId)).map(({ label }) => label);
  const [floor, ...warehouses] = await labels();
  expect(warehouses).toEqual(['Kumasi', 'Tema']);
  // Nothing of this one is on the device.
  const unopened = openSecondOutlet(store).id;
  // This membership is written after the sync, so the import can learn of the outlet from the
  // server alone.
  store.change({}, (write) => {
    const job = {
      store_id: unopened,
      user_id: cashier.id,
      role: 'manager',
      status: 'active' as const,
      is_active: true,
    };
    write.put('store_members', { id: crypto.randomUUID(), ...job });
  });
  expect((await loadImportPlaces(unopened)).map(({ label }) => label)).toEqual(['Floor', 'Kumasi', 'Tema']);
  // The synced rows are still on the device, but without the server's list no warehouse counts as
  // allowed.
  faults.always(/warehouse\/warehouses/, { kind: 'status', status: 503 });
  expect(await labels()).toEqual([floor]);
});
