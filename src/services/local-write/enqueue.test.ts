/*
 * Tests the outbox through syncService against a test database: how a change is queued, found,
 * cancelled and given its outlet. Every test starts as store-a with nobody signed in; those that
 * need an author call signIn themselves. Rows in a particular state are planted with queueRow,
 * while enqueue is used where queuing itself is under test. The results are then read back from
 * the stored row or asked of the service.
 */
import { beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest';
import { getLocalDb } from '@/db';
import { writeAppState } from '@/db/app-state';
import { withDbTransaction } from '@/db/db-queue';
import { useTestDb } from '@/db/testing';
import { saveOutboxAuthorToken } from '@/lib/access/outbox-author-token-storage';
import { OfflineReadOnlyError } from '@/lib/session/session-policy';
import { syncService } from '@/services/sync/outbox/index';
import { queueRow, readRow, syncAs } from '@/services/sync/outbox/testing';
import { useAuthStore } from '@/stores/auth-store';
import { syncEvents } from '@/stores/sync-events';

useTestDb();
vi.spyOn(console, 'log').mockImplementation(() => {});

/**
 * Shared by the tests that enqueue. The const assertion keeps the operation a literal type instead
 * of a plain string.
 */
const item = {
  entityType: 'customers',
  entityId: 'c1',
  operation: 'update',
  payload: { id: 'c1', name: 'Ama' },
} as const;

// The auth store outlives a single test, so a user left by signIn would otherwise become the
// author of later rows.
beforeEach(async () => {
  await syncAs('store-a');
  useAuthStore.setState({ user: null, selectedStore: null });
});

function signIn(): void {
  useAuthStore.setState({
    user: { id: 'user-1', username: 'ama', phone: '+233200000001', role: 'cashier' },
    selectedStore: { id: 'store-a', name: 'A', currency_code: 'GHS', is_active: true },
  });
}

describe('queuing a change', () => {
  it('writes one pending row with its author and the author’s token', async () => {
    signIn();
    // Stored under the same outlet and user that signIn selects; the row's token is expected to be
    // this one.
    await saveOutboxAuthorToken('store-a', 'user-1', 'token-1');
    const row = await readRow(await syncService.enqueue(item));
    expect(row).toMatchObject({
      entity_type: 'customers',
      entity_id: 'c1',
      operation: 'update',
      sync_status: 'pending',
      retry_count: 0,
      push_attempts: 0,
      created_by_user_id: 'user-1',
      outbox_author_token: 'token-1',
      retry_policy_reason: null,
    });
    expect(JSON.parse(row?.payload ?? '')).toEqual(item.payload);
    // Both times must agree even where the queue moves created_at, as the next test shows.
    expect(row?.client_timestamp).toBe(row?.created_at);
  });

  it('puts it behind those that wait, also when the clock was set back since', async () => {
    // Lies far ahead of the real clock, which therefore looks as if it had been set back.
    const id = await queueRow({ created_at: '2099-03-05T10:00:00.999Z', payload: { store_id: 'store-a' } });
    // Later still, but already synced, so it must not push the new row behind it.
    await queueRow({ created_at: '2099-03-06T10:00:00.000Z', sync_status: 'synced' });
    const row = await readRow(await syncService.enqueue(item));
    // One millisecond after the waiting row: 10:00:00.999 becomes 10:00:01.000.
    expect(row).toMatchObject({ created_at: '2099-03-05T10:00:01.000Z', client_timestamp: row?.created_at });
    // Rows being sent still count for the order, so the next one lands at 10:00:01.001 and not at
    // the present time.
    await syncService.markProcessing([id, row?.id ?? '']);
    expect((await readRow(await syncService.enqueue(item)))?.created_at).toBe('2099-03-05T10:00:01.001Z');
  });

  it('works without a session, and then tells the health state', async () => {
    const row = await readRow(await syncService.enqueue(item, { assertPolicy: false }));
    expect(row).toMatchObject({ created_by_user_id: null, outbox_author_token: null });
    // The count is updated some time after enqueue has returned, hence the polling.
    await vi.waitFor(() => expect(syncEvents.getState().pendingCount).toBe(1));
  });

  it('is refused while this device may write nothing new, unless the caller knows better', async () => {
    // A last sync this long ago is what makes the device read-only here.
    await writeAppState(await getLocalDb(), 'sync:last_successful_sync_at', '2020-01-01T00:00:00.000Z');
    await expect(syncService.enqueue(item)).rejects.toThrow(OfflineReadOnlyError);
    // The refusal must come before anything is written, so no row may be left behind.
    expect(await syncService.hasPending('customers', 'c1')).toBe(false);
    await syncService.enqueue(item, { assertPolicy: false });
    expect(await syncService.hasPending('customers', 'c1')).toBe(true);
  });

  it('stands or falls with the caller’s transaction', async () => {
    // Handing over db makes enqueue write within the caller's transaction; the error is thrown
    // after queuing, so the rollback has a row to undo.
    const queue = (fails: boolean) =>
      withDbTransaction(async (db) => {
        await db.runAsync("INSERT INTO customers (id, name) VALUES ('c1', 'Ama')");
        await syncService.enqueue(item, { db });
        if (fails) throw new Error('no');
      });
    await expect(queue(true)).rejects.toThrow('no');
    expect(await syncService.hasPending('customers', 'c1')).toBe(false);
    await queue(false);
    expect(await syncService.hasPending('customers', 'c1')).toBe(true);
  });

  it('keeps the order of one record’s changes that are made in the same millisecond', async () => {
    // Only Date stands still, which gives all ten changes the same clock reading; real timers go
    // on for whatever awaits them.
    vi.useFakeTimers({ toFake: ['Date'] });
    // Registered at once, so the real clock returns even when an expectation fails.
    onTestFinished(() => void vi.useRealTimers());
    const ids: string[] = [];
    await withDbTransaction(async (db) => {
      for (let change = 0; change < 10; change++) ids.push(await syncService.enqueue(item, { db }));
    });
    // Expects the order of the enqueue calls, though the clock alone couldn't tell the rows apart.
    expect((await syncService.getPending()).map(({ id }) => id)).toEqual(ids);
  });

  // All writers share one connection: what is written beside an open transaction would go with its rollback.
  it('survives the rollback of somebody else’s open transaction', async () => {
    let queued: Promise<string> | undefined;
    const other = withDbTransaction(async () => {
      // Called without db and not awaited in here, so it stands for an unrelated writer. Its
      // promise is kept for the check after the rollback.
      queued = syncService.enqueue(item);
      // Keeps the transaction open long enough for the other write to run into it.
      await new Promise((resolve) => setTimeout(resolve, 20));
      throw new Error('rolled back');
    });
    await expect(other).rejects.toThrow('rolled back');
    expect(await readRow((await queued) ?? '')).not.toBeNull();
  });
});

it('finds and takes back open changes, but not one that is being sent', async () => {
  await queueRow({ entity_id: 'c1', sync_status: 'processing' });
  await queueRow({ entity_id: 'c1', sync_status: 'failed' });
  await queueRow({ entity_id: 'c2', sync_status: 'synced' });
  // Only the failed row goes, hence 1; the one being processed stays.
  expect(await syncService.cancelPending('customers', 'c1')).toBe(1);
  // True because of the processing row of c1. The blank type beside it must not disturb the
  // search.
  expect(await syncService.hasOpenOutbox(['customers', ''], ['c1', 'c2'])).toBe(true);
  // The only row of c2 is synced, which no longer counts as open.
  expect(await syncService.hasOpenOutbox(['customers'], ['c2'])).toBe(false);
  expect(await syncService.hasOpenOutbox(['customers'], [''])).toBe(false);
});

describe('noting the outlet of rows that name none', () => {
  it('finds it in the changed record or the author’s token, else asks a person', async () => {
    // Written with capitals on purpose: the stamp is expected in lower case.
    await (await getLocalDb()).runAsync("INSERT INTO products (id, store_id) VALUES ('p1', 'Store-A')");
    // The token's first part is base64 of JSON, from which store-b is to be read.
    const claims = btoa(JSON.stringify({ user_id: 'u', store_id: 'store-b' }));
    const held = { retry_policy_reason: 'store_session_mismatch' } as const;
    const byProduct = await queueRow({ ...held, entity_type: 'product_images', payload: { product_id: 'p1' } });
    // A store_id of null counts as naming none, so the token decides.
    const byToken = await queueRow({ payload: { store_id: null }, outbox_author_token: `${claims}.signature` });
    const nowhere = await queueRow({ payload: {} });
    // Names its outlet one level down, in data, which is enough to be left unstamped.
    const named = await queueRow({ payload: { data: { store_id: 'x' } } });
    // Stamped are the product's row and the token's; the empty payload without a token is the one
    // for review.
    expect(await syncService.stampQueueOwnerStores()).toEqual({ stamped: 2, needsReview: 1 });

    const outletOf = async (id: string) => JSON.parse((await readRow(id))?.payload ?? '').local_outbox_store_id;
    expect(await Promise.all([byProduct, byToken, named].map(outletOf))).toEqual(['store-a', 'store-b', undefined]);
    expect(await readRow(nowhere)).toMatchObject({ sync_status: 'failed', retry_policy_reason: 'needs_review' });
  });
});
