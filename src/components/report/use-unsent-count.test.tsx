// @vitest-environment jsdom
import { renderHook, waitFor } from '@testing-library/react';
import { expect, it } from 'vitest';
import { createCustomer } from '@/services/customers/create';
import { withOpenTill } from '@/services/sales/testing';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { TINY } from '../../../server/testing';
import { useUnsentCount } from './use-unsent-count';

withOpenTill();

it('a report no longer says that a change waits once it was sent', async () => {
  const { storeId } = TINY;
  const { result } = renderHook(() => useUnsentCount(storeId));
  // The count is undefined until it is first read, so waiting for 0 shows that the hook has
  // started before a row is added.
  await waitFor(() => expect(result.current).toBe(0));
  await createCustomer({ store_id: storeId, name: 'Esi', phone: '0241112223' });
  // The hook isn't rendered again by hand: it has to notice the new customer, and later the
  // sending, by itself.
  await waitFor(() => expect(result.current).toBe(1));
  await runSyncCycle('manual');
  await waitFor(() => expect(result.current).toBe(0));
});
