import { beforeEach, describe, expect, it, vi } from 'vitest';
import { getLocalDb } from '@/db';
import { useTestDb } from '@/db/testing';
import { syncEvents } from '@/stores/sync-events';
import { syncService } from './index';
import { queueRow, secondsAgo, syncAs } from './testing';

useTestDb();
vi.spyOn(console, 'log').mockImplementation(() => {});

const a = { payload: { store_id: 'store-a' } };
const b = { payload: { store_id: 'store-b' } };
const heldFor = (storeId: string) => ({
  ...(storeId === 'a' ? a : b),
  retry_policy_reason: 'store_session_mismatch' as const,
});

beforeEach(() => syncAs('store-a'));

describe('the summary of the queue', () => {
  it('is empty for an empty queue', async () => {
    const empty = { pending: 0, processing: 0, failed: 0, synced: 0, total: 0, needsReview: 0 };
    expect(await syncService.getSummary()).toEqual(empty);
    expect(await syncService.listUnsentWorkByOutlet()).toEqual([]);
  });

  it('leaves out what another outlet has to send', async () => {
    await queueRow(a);
    await queueRow(b);
    await queueRow({ ...b, push_attempts: 6 });
    await queueRow({ payload: {} });
    await queueRow(heldFor('a'));
    await queueRow(heldFor('b'));
    await queueRow({ ...a, sync_status: 'processing' });
    await queueRow({ ...a, sync_status: 'synced' });
    expect(await syncService.getSummary()).toMatchObject({ pending: 5, processing: 1, synced: 1, total: 7 });
    expect(await syncService.getSummary({ syncOutletOnly: true })).toMatchObject({ pending: 3, total: 5 });
    await syncService.publishQueueSummaryToEvents();
    expect(syncEvents.getState()).toMatchObject({ pendingCount: 4, failedCount: 0 });
  });

  it.each([
    [{ retry_policy_reason: 'needs_review' }, 1],
    [{ retry_policy_reason: 'version_conflict', last_error: 'deadlock detected' }, 0],
    [{ retry_policy_reason: 'server_fault', last_error: 'Needs review: x' }, 0],
    [{ last_error: 'ANOTHER DEVICE saved this' }, 1],
    [{ last_error: 'Bad value' }, 0],
  ] as const)('a failed row with %j needs review: %i', async (fields, needsReview) => {
    await queueRow({ ...a, ...fields, sync_status: 'failed' });
    expect(await syncService.getSummary()).toMatchObject({ failed: 1, needsReview });
    expect(await syncService.getSummaryForStore('STORE-A ')).toMatchObject({ failed: 1, needsReview });
  });
});

it('tells the outlets apart', async () => {
  await (await getLocalDb()).runAsync("INSERT INTO stores (id, name) VALUES ('store-b', 'Harbour')");
  const oldest = secondsAgo(90);
  await queueRow({ ...b, created_at: oldest });
  await queueRow({ ...a, created_at: secondsAgo(60), sync_status: 'processing' });
  await queueRow({ ...b, created_at: secondsAgo(30), sync_status: 'failed' });
  await queueRow({ payload: {} });
  expect(await syncService.listUnsentWorkByOutlet()).toEqual([
    { storeId: 'store-b', storeName: 'Harbour', pending: 1, failed: 1, oldestWaitingAt: oldest },
    { storeId: 'store-a', storeName: null, pending: 1, failed: 0, oldestWaitingAt: expect.any(String) },
  ]);
  const summary = { pending: 0, processing: 1, failed: 0, needsReview: 0, otherOutlets: 3 };
  expect(await syncService.getSummaryForStore('store-a')).toEqual(summary);
  expect(await syncService.getSummaryForStore(null)).toMatchObject({ otherOutlets: 0 });
});

it('counts each open row once, whatever keeps it and however its outlet is found', async () => {
  await (await getLocalDb()).runAsync("INSERT INTO customers (id, store_id) VALUES ('ama', 'store-a')");
  for (const owner of [a, b, { entity_id: 'ama' }]) {
    for (const sync_status of ['pending', 'processing', 'failed', 'synced'] as const) {
      for (const retry_policy_reason of [null, 'needs_review', 'store_session_mismatch', 'server_fault'] as const) {
        for (const push_attempts of [null, 6]) {
          await queueRow({ ...owner, sync_status, retry_policy_reason, push_attempts });
        }
      }
    }
  }
  const summary = { pending: 16, processing: 16, failed: 16, needsReview: 4, otherOutlets: 24 };
  expect(await syncService.getSummaryForStore('store-a')).toEqual(summary);
});

describe('unsent work of an outlet', () => {
  const sale = { ...a, entity_type: 'transactions', sync_status: 'failed' } as const;
  const cases = [
    ['a pending row', a, [1, 1, 1]],
    ['a row being sent', { ...a, sync_status: 'processing' }, [1, 1, 1]],
    ['a saved row', { ...a, sync_status: 'synced' }, [0, 0, 0]],
    ['another outlet’s', b, [0, 0, 0]],
    ['a row refused six times', { ...a, sync_status: 'failed', push_attempts: 6 }, [1, 0, 0]],
    ['a Gate-B hold', { ...a, retry_policy_reason: 'gate_b_waiting' }, [1, 0, 0]],
    ['an exhausted money conflict', { ...sale, retry_policy_reason: 'version_conflict', push_attempts: 6 }, [1, 0, 1]],
  ] as const;

  it.each(cases)('counts %s', async (_what, fields, [all, sendable, protectedMoney]) => {
    await queueRow(fields);
    const count = (options?: Parameters<typeof syncService.countUnsentForStore>[1]) =>
      syncService.countUnsentForStore(' Store-A', options);
    expect(await count()).toBe(all);
    expect(await count({ sendableOnly: true })).toBe(sendable);
    expect(await count({ sendableOnly: true, protectMoneyReview: true })).toBe(protectedMoney);
  });

  // A download would otherwise overwrite the only copy of what the till sold.
  it('goes on protecting a money conflict after it was handed to a person', async () => {
    await queueRow({ ...sale, retry_policy_reason: 'version_conflict', push_attempts: 6 });
    expect(await syncService.escalateExhaustedPushRows()).toBe(1);
    const options = { sendableOnly: true, protectMoneyReview: true };
    expect(await syncService.countUnsentForStore('store-a', options)).toBe(1);
  });
});
