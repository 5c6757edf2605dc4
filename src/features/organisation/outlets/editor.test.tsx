// @vitest-environment jsdom
import { act, renderHook, waitFor } from '@testing-library/react';
import { expect, it } from 'vitest';
import { withOpenTill } from '@/services/sales/testing';
import { signIn } from '../../../../server/test-client';
import { TINY } from '../../../../server/testing';
import { gate } from '../../../../test/gate';
import { openTill } from '../../../../test/tills';
import { type OutletRights, useOutletConfiguration } from './editor';

const { merchantId, storeId, owner } = TINY;
const server = withOpenTill();
const RIGHTS: OutletRights = {
  canUpdateSettings: true,
  isOutletOwner: true,
  canEditPayoutNumber: true,
  canClose: true,
  canEditProducts: true,
  gateRole: gate('owner'),
};

// An edit must survive a reading that fails halfway, and must still be saved afterwards. The
// outlet begins with “tamale”, the person picks “tema”, the second reading fails, and the save
// must bring “tema” to the server.
it('saves what was chosen for an outlet although a part of it couldn’t be read again meanwhile', async () => {
  const warehouse = { merchant_id: merchantId, location_type: 'warehouse', is_active: true };
  server().store.change({}, (write) => {
    for (const id of ['tema', 'tamale']) write.put('inventory_locations', { ...warehouse, id, name: id, code: id });
  });
  const assets = `/merchants/${merchantId}/outlets/${storeId}/assets`;
  const client = await signIn(server(), owner, { storeId });
  // The server holds “tamale” first, so the “tema” found at the end can only have come from the
  // save.
  await client.put(assets, { warehouse_ids: ['tamale'] });
  await (await openTill(server(), 'office', owner))(async () => {
    const { result } = renderHook(() => useOutletConfiguration(merchantId, storeId));
    await waitFor(() => expect(result.current.saved).not.toBeNull());
    act(() => result.current.set({ warehouseIds: ['tema'] }));
    // Just the assets fail, so the rest of the outlet can still be read.
    server().faults.always(assets, { kind: 'status', status: 500 });
    await act(async () => {
      // Handing over the saved copy makes load throw before it replaces saved or edited.
      await expect(result.current.load(result.current.saved ?? undefined)).rejects.toThrow('couldn’t be read again');
    });
    // The fault has to go before the save, which works on the same assets.
    server().faults.clear();
    await act(async () => expect(await result.current.save(RIGHTS)).toBe(true));
    expect(await client.get(assets)).toMatchObject({ warehouse_ids: ['tema'] });
  });
});
