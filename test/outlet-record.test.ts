import { expect, it, vi } from 'vitest';
import { withOpenTill } from '@/services/sales/testing';
import { followOpenOutlet } from '@/services/session/open-outlet';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { storeService } from '@/services/sync/store';
import { useAuthStore } from '@/stores/auth-store';
import { signIn } from '../server/test-client';
import { TINY } from '../server/testing';

const server = withOpenTill();

it('tells a till that sells of the address that the owner has just changed', async () => {
  const stop = followOpenOutlet();
  const till = await storeService.getLocalStore(TINY.storeId);
  useAuthStore.setState({ selectedStore: till && { ...till, role: 'cashier' } });
  const owner = await signIn(server(), TINY.owner);
  await owner.put(`/stores/${TINY.storeId}/profile`, { address_line1: '7 Station Road' });
  await runSyncCycle('manual');
  await vi.waitFor(() =>
    expect(useAuthStore.getState().selectedStore).toMatchObject({ address_line1: '7 Station Road', role: 'cashier' }),
  );
  stop();
});
