// @vitest-environment jsdom
import { screen } from '@testing-library/react';
import { expect, it } from 'vitest';
import { renderOnDevice } from '@/components/testing';
import { useTestDb } from '@/db/testing';
import { listStoppedChanges } from '@/services/device/stopped-changes';
import { syncService } from '@/services/sync/outbox';
import { queueRow, syncAs } from '@/services/sync/outbox/testing';
import { useAuthStore } from '@/stores/auth-store';
import { gate } from '../../../test/gate';
import { OutboundCard } from './status/OutboundCard';
import { StoppedChangeItem } from './uploads/StoppedChangeItem';

const STORE = 'a0000000-0000-4000-8000-000000000001';

useTestDb();

// One refused row is followed along two paths, the owner's snapshot drawn by OutboundCard and the
// stopped changes drawn by StoppedChangeItem. Their wordings differ in one word, “catalog” against
// “list”, so each getByText has to find exactly one node.
it('says in words why a product wasn’t listed', async () => {
  await syncAs(STORE);
  const refused = { retry_policy_reason: 'non_retriable', last_error: 'OFF_CATALOG_LISTING' } as const;
  await queueRow({ ...refused, entity_type: 'store_products', payload: { store_id: STORE }, sync_status: 'failed' });
  const viewer = { userId: 'ama', role: gate('manager'), canManageQueue: true };
  const { changes } = await listStoppedChanges(viewer, STORE);
  renderOnDevice(
    <>
      <OutboundCard status={await syncService.getOwnerSyncStatusSnapshot()} canManageQueue />
      {changes.map((change) => (
        <StoppedChangeItem key={change.id} change={change} />
      ))}
    </>,
  );
  expect(screen.getByText(/not on this outlet’s catalog/)).toBeTruthy();
  expect(screen.getByText(/not on this outlet’s list/)).toBeTruthy();
  // The raw error code must not reach the screen. queryByText answers null for no match, where
  // getByText would throw.
  expect(screen.queryByText(/OFF_CATALOG/)).toBeNull();
});

// The cases differ only in the outlet written into the queued row; the selected outlet stays
// STORE. A conflict of that outlet leads to the comparison, one of another outlet to opening that
// outlet first.
it.each([
  [STORE, 'Compare and decide'],
  ['another', 'Open its outlet to decide.'],
])(
  'leads nobody to compare what belongs to another outlet, where they would find nothing: %s',
  async (store_id, way) => {
    await syncAs(STORE);
    useAuthStore.setState({ selectedStore: { id: STORE, name: 'Tiny', is_active: true } });
    const conflict = { retry_policy_reason: 'needs_review', last_error: 'Version conflict' } as const;
    await queueRow({ ...conflict, payload: { store_id }, sync_status: 'failed' });
    // Null names no outlet, so the row that belongs to the other one is listed too.
    const { changes } = await listStoppedChanges({ userId: 'ama', role: gate('manager'), canManageQueue: true }, null);
    const [change] = changes;
    // Stops with a plain message if the list is empty, and narrows change for the type checker.
    if (!change) throw new Error('nothing has stopped');
    renderOnDevice(<StoppedChangeItem change={change} />);
    // The pattern covers both wordings, and the whole array is compared, so a second way shown
    // beside the right one fails the test as well.
    const ways = screen.getAllByText(/to decide|and decide/).map((node) => node.textContent);
    expect(ways).toEqual([way]);
  },
);
