/*
 * Runs whole cycles against the test server to see how the answer to the schema handshake holds
 * sync back or lets it go on. Faults change one handshake answer at a time. The accepted answer
 * lives in the module and outlasts a test, so the second test depends on the clock being moved.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { isOplogChangefeedCapable } from '@/db/marks/oplog-cursor';
import { withSignedInCashier } from '@/services/session/testing';
import { queueRow, readRow } from '@/services/sync/outbox/testing';
import { useQuickFixStore } from '@/stores/quick-fix-store';
import { useSyncAttentionStore } from '@/stores/sync-attention-store';
import { TINY } from '../../../../server/testing';
import { runSyncCycle } from './engine';

const HANDSHAKE = '/sync/schema-handshake';
const server = withSignedInCashier();

beforeEach(() => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
});
afterEach(() => {
  vi.useRealTimers();
  useSyncAttentionStore.getState().clearPendingPull();
});

it('keeps everything here until the application is updated, and asks anew each time', async () => {
  const rowId = await queueRow({ payload: { store_id: TINY.storeId, name: 'Yaw' } });
  const drift = { kind: 'client_schema_outdated', upgrade_message: 'Version 2 is out.' };
  server().faults.next(HANDSHAKE, { kind: 'status', status: 200, body: { client: { drift } } });
  expect(await runSyncCycle('manual')).toMatchObject({ status: 'skipped', errorMessage: 'Version 2 is out.' });
  // The cycle ends before it sends anything, so the row loses none of its tries.
  expect(await readRow(rowId)).toMatchObject({ sync_status: 'pending', retry_count: 0 });
  expect(useSyncAttentionStore.getState().reason).toBe('client_upgrade_required');
  expect(useQuickFixStore.getState()).toMatchObject({ visible: true, kind: 'update_app' });

  // An answer that blocks sync is not kept as accepted. This cycle therefore asks again, gets the
  // server's usual answer and sends the row.
  expect(await runSyncCycle('manual')).toMatchObject({ status: 'success', succeeded: 1 });
  expect(isOplogChangefeedCapable()).toBe(true);
});

it('asks once an hour, and goes on when nobody answers', async () => {
  // One hour ahead, an answer accepted by the test before has reached VALID_FOR_MS and no longer
  // counts.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 3_600_000 });
  const asked = vi.spyOn(globalThis, 'fetch');
  const handshakes = () => asked.mock.calls.filter(([url]) => String(url).endsWith(HANDSHAKE)).length;
  server().faults.next(HANDSHAKE, { kind: 'status', status: 500 });
  // The first cycle gets the 500, accepts nothing and still succeeds. The second asks again and is
  // answered; the third finds that answer fresh, so the count stays at 2.
  for (const count of [1, 2, 2]) {
    expect(await runSyncCycle('manual')).toMatchObject({ status: 'success' });
    expect(handshakes()).toBe(count);
  }
});
