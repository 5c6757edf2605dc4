/*
 * Tests the passes that keep queued changes from staying stuck, together with the purge of saved
 * rows and the choices a person has for a stopped upload. Calls go through the sync service; a
 * test queues rows in a given state, runs a pass, and checks both the count it returns and the row
 * it leaves. Times are set relative to now, so leases and cooldowns are tried from either side
 * without waiting. Several tests call a pass twice, because a row that had its chance must not get
 * it again.
 */
import { describe, expect, it, vi } from 'vitest';
import { getLocalDb } from '@/db';
import { writeAppState } from '@/db/app-state';
import { SCHEMA_LAST_HEAL_AT_KEY } from '@/db/faults/schema-fault';
import { useTestDb } from '@/db/testing';
import { useSyncAttentionStore } from '@/stores/sync-attention-store';
import { syncService } from './index';
import { PROCESSING_LEASE_MS } from './reclaim';
import { CATALOG_PERMISSION_DENIED_MESSAGE } from './review/catalog-recheck';
import { queueRow, readRow, secondsAgo } from './testing';

useTestDb();
vi.spyOn(console, 'log').mockImplementation(() => {});
vi.spyOn(console, 'warn').mockImplementation(() => {});

/**
 * Three hundred, as the helper for times counts in seconds and the lease is in milliseconds.
 */
const LEASE = PROCESSING_LEASE_MS / 1000;

describe('rows that a push left behind', () => {
  // Each pair tells whether the row is given back under the normal lease and then with a lease of
  // 0. A start 60 seconds ahead is kept both times, since it is neither past nor beyond the limit
  // for wrong clocks. That limit is the full lease even when the caller passes 0, so only the
  // start 360 seconds ahead crosses it.
  it.each([
    ['without a start', null, [true, true]],
    ['just taken', secondsAgo(1), [false, true]],
    ['taken long ago', secondsAgo(LEASE + 1), [true, true]],
    ['taken a little ahead', secondsAgo(-60), [false, false]],
    ['taken far ahead', secondsAgo(-LEASE - 60), [true, true]],
  ] as const)('%s', async (_what, processing_started_at, [afterLease, withoutLease]) => {
    const given = { sync_status: 'processing', processing_started_at, retry_count: 2 } as const;
    const id = await queueRow(given);
    expect(await syncService.reclaimStuckProcessing()).toBe(Number(afterLease));
    // Runs only if the first call left the row alone; otherwise it is pending already and there is
    // nothing to give back.
    if (!afterLease)
      expect(await syncService.reclaimStuckProcessing('Again', { leaseMs: 0 })).toBe(Number(withoutLease));
    // Giving a row back isn't a failed try, so its retry count stays at 2.
    if (withoutLease) expect(await readRow(id)).toMatchObject({ sync_status: 'pending', retry_count: 2 });
  });
});

describe('rows that the server keeps refusing', () => {
  // Null means that the row must be left alone: it waits for something, its error isn't its own
  // fault, or it has one attempt too few. An error that is already there is kept, and the general
  // sentence fills in only where there is none.
  it.each([
    [{}, 'Needs review: the server rejected this change repeatedly.'],
    [{ last_error: 'Bad value' }, 'Bad value'],
    [{ retry_policy_reason: 'gate_b_waiting' }, null],
    [{ last_error: 'deadlock detected' }, null],
    [{ last_error: 'no such column: x' }, null],
    [{ push_attempts: 5 }, null],
  ] as const)('%j', async (fields, shownError) => {
    // The fields come last, so the final case replaces the 6 with 5 and falls just below the
    // limit.
    const id = await queueRow({ push_attempts: 6, ...fields });
    expect(await syncService.escalateExhaustedPushRows()).toBe(shownError ? 1 : 0);
    if (shownError) {
      expect(await readRow(id)).toMatchObject({
        sync_status: 'failed',
        retry_policy_reason: 'needs_review',
        last_error: shownError,
      });
    }
  });

  it('are sent again after a while when the fault was the server’s', async () => {
    const fault = { sync_status: 'failed', last_error: 'Deadlock detected', push_attempts: 6 } as const;
    // 599 and 601 seconds lie on either side of the cooldown of ten minutes.
    const recent = await queueRow({ ...fault, last_conflict_at: secondsAgo(599) });
    const earlier = await queueRow({
      ...fault,
      last_conflict_at: secondsAgo(601),
      retry_policy_reason: 'needs_review',
    });
    // A version conflict is never relabelled as a server fault, whatever its error says, so it
    // keeps waiting for a decision.
    const conflict = await queueRow({ ...fault, retry_policy_reason: 'version_conflict' });
    expect(await syncService.reclaimServerFaultRows()).toBe(1);
    // The row is marked at once but not sent yet. The mark also keeps the escalation from handing
    // it to a person meanwhile.
    expect(await readRow(recent)).toMatchObject({ sync_status: 'failed', retry_policy_reason: 'server_fault' });
    expect(await readRow(earlier)).toMatchObject({ sync_status: 'pending', push_attempts: 0 });
    expect(await readRow(conflict)).toMatchObject({ retry_policy_reason: 'version_conflict' });
  });

  it('get one second chance for refusals of an older server', async () => {
    const refusal = {
      sync_status: 'failed',
      last_error: 'Insufficient stock at location',
      entity_type: 'inventory',
    } as const;
    // Ids of outlets are compared in normalized form, so 'Store-A' here answers to 'store-a'
    // below.
    const sale = { store_id: 'Store-A', adjustment_type: 'sale', reference_type: 'sale', reference_id: 's' };
    const id = await queueRow({ ...refusal, payload: { ...sale, reason: 'Delivery sale pack (floor)' } });
    // Differs only in its reason, which isn't one of those used for the stock of a sale, so it
    // gets no second chance.
    await queueRow({ ...refusal, payload: { ...sale, reason: 'Count' } });
    // Asking for another outlet must not use up the chance, as only rows that are chosen get the
    // mark.
    expect(await syncService.recheckLegacyOperationalRefusals('store-b')).toBe(0);
    expect(await syncService.recheckLegacyOperationalRefusals('store-a')).toBe(1);
    // Refused in the same way again, the row would qualify but for the mark stored under its id in
    // the app state.
    await syncService.markPushRejected(id, 'Insufficient stock at location');
    expect(await syncService.recheckLegacyOperationalRefusals('store-a')).toBe(0);
  });
});

it('shows blocked rows that would wait for ever', async () => {
  // The reason stays as it was; the row only moves to "failed" and gets a text that can be shown.
  const id = await queueRow({ retry_policy_reason: 'non_retriable' });
  expect(await syncService.promoteBlockedPendingRows()).toBe(1);
  expect(await readRow(id)).toMatchObject({
    sync_status: 'failed',
    retry_policy_reason: 'non_retriable',
    last_error: 'This phone is not allowed to upload this change.',
  });
});

it('asks for an update when a missing column isn’t mended, until it is', async () => {
  const fault = { sync_status: 'failed', last_error: 'table x has no column named y' } as const;
  const id = await queueRow({ ...fault, last_conflict_at: secondsAgo(60) });
  // Nine passes without a repair stay quiet, and the tenth, below, raises the notice.
  for (let pass = 1; pass < 10; pass++) expect(await syncService.reclaimLocalSchemaFaultRows()).toBe(0);
  // Six attempts are enough for the limit, though the row was queued without a count.
  expect(await readRow(id)).toMatchObject({ retry_policy_reason: 'local_schema_fault', push_attempts: 6 });
  expect(useSyncAttentionStore.getState().hasPendingPull).toBe(false);
  await syncService.reclaimLocalSchemaFaultRows();
  expect(useSyncAttentionStore.getState()).toMatchObject({
    reason: 'client_upgrade_required',
    upgradeMessage: 'This till needs an update or repair — one change cannot upload.',
  });
  expect(await syncService.isLocalSchemaFaultStuck()).toBe(true);

  // The repair is stamped now, later than the row's fault of a minute ago. That releases the row
  // and also takes the notice back.
  await writeAppState(await getLocalDb(), SCHEMA_LAST_HEAL_AT_KEY, new Date().toISOString());
  expect(await syncService.reclaimLocalSchemaFaultRows()).toBe(1);
  expect(await readRow(id)).toMatchObject({ sync_status: 'pending', push_attempts: 0 });
  expect(useSyncAttentionStore.getState().hasPendingPull).toBe(false);
  expect(await syncService.isLocalSchemaFaultStuck()).toBe(false);

  // Once mended it may fail like any other row: it must not be parked for another repair.
  await syncService.markFailed(id, 'No answer');
  await syncService.reclaimLocalSchemaFaultRows();
  expect((await syncService.getPending()).map((row) => row.id)).toEqual([id]);
});

it('lets changes of the server be tried again after the schema was repaired', async () => {
  const db = await getLocalDb();
  // The capitals show that the error is recognized in any case. The second letter has another
  // error and must keep its count.
  await db.execAsync(`INSERT INTO sync_dead_letters (id, error_message, replay_count) VALUES
    ('1', 'NO SUCH COLUMN: x', 6), ('2', 'Bad value', 6)`);
  expect(await syncService.reclaimLocalSchemaFaultDeadLettersIfHealApplied()).toBe(0);
  await writeAppState(db, SCHEMA_LAST_HEAL_AT_KEY, new Date().toISOString());
  expect(await syncService.reclaimLocalSchemaFaultDeadLettersIfHealApplied()).toBe(1);
  expect(await db.getAllAsync('SELECT replay_count FROM sync_dead_letters ORDER BY id')).toEqual([
    { replay_count: 0 },
    { replay_count: 6 },
  ]);
  // A database without this table must give 0 and not an error.
  await db.execAsync('DROP TABLE sync_dead_letters');
  expect(await syncService.reclaimLocalSchemaFaultDeadLetters()).toBe(0);
});

it('sends a refused catalogue change again once a manager signs in', async () => {
  // One of them was taken back into the team, which leaves the mark of the removal.
  await (await getLocalDb()).execAsync(`
    INSERT INTO store_members (id, store_id, user_id, role, status, is_active, deleted_at) VALUES
      ('m1', 'store-a', 'boss', 'owner', 'active', 1, '2026-01-01'),
      ('m2', 'store-a', 'cashier', 'cashier', 'active', 1, NULL),
      ('m3', 'store-a', 'boss-2', 'manager', 'active', 1, NULL)`);
  const id = await queueRow({ entity_type: 'products', payload: { store_id: 'store-a' }, sync_status: 'processing' });
  const refuseFor = async (userId: string) => {
    await syncService.recordCatalogPermissionDenial(id, 'store-a', userId);
    await syncService.markPushRejected(id, CATALOG_PERMISSION_DENIED_MESSAGE, { retryPolicyReason: 'non_retriable' });
  };
  // The row was refused while 'boss-2' was signed in, so his being a manager doesn't help: sending
  // it for him again would change nothing. The cashier fails by role, and 'boss' is the first who
  // may succeed.
  await refuseFor('boss-2');
  expect(await syncService.recheckCatalogPermissionRows('store-a', 'cashier')).toBe(0);
  expect(await syncService.recheckCatalogPermissionRows('store-a', 'boss-2')).toBe(0);
  expect(await syncService.recheckCatalogPermissionRows('store-a', 'boss')).toBe(1);
  expect(await readRow(id)).toMatchObject({ sync_status: 'pending', retry_policy_reason: null, push_attempts: 0 });
  await refuseFor('somebody');
  // The row was already sent again for 'boss', and a later refusal under another name doesn't earn
  // him another try.
  expect(await syncService.recheckCatalogPermissionRows('store-a', 'boss')).toBe(0);
});

it('clears away saved rows, first the old ones and then those beyond the cap', async () => {
  for (const age of [500, 400, 300, 200, 100]) await queueRow({ sync_status: 'synced', synced_at: secondsAgo(age) });
  // Unsent, so neither the cutoff nor the cap may touch it, even with a cap of 0.
  await queueRow();
  expect(await syncService.purgeSynced(secondsAgo(450))).toBe(1);
  // The cutoff finds nothing more, so this one is due to the cap: of the four left, the newest
  // three stay and the one of 400 seconds ago goes.
  expect(await syncService.purgeSynced(secondsAgo(450), { maxSyncedRows: 3 })).toBe(1);
  expect(await syncService.purgeSynced(secondsAgo(450), { maxSyncedRows: 0 })).toBe(3);
  expect(await syncService.getSummary()).toMatchObject({ pending: 1, synced: 0 });
});

describe('a person’s choice for a stopped upload', () => {
  it('sends it again as if for the first time', async () => {
    // The two marks about waiting leave the payload, while the outlet's id stays, though its name
    // begins with "local_" too.
    const id = await queueRow({
      sync_status: 'failed',
      push_attempts: 6,
      retry_count: 9,
      retry_policy_reason: 'needs_review',
      last_error: 'x',
      payload: { id: 'a', local_gate_b_waiting: {}, local_parent_missing_since: 'x', local_outbox_store_id: 's' },
    });
    expect(await syncService.retryOutboundUpload(id)).toBe(true);
    const row = await readRow(id);
    expect(row).toMatchObject({ sync_status: 'pending', push_attempts: 0, retry_count: 0, retry_policy_reason: null });
    expect(JSON.parse(row?.payload ?? '')).toEqual({ id: 'a', local_outbox_store_id: 's' });
    await syncService.markProcessing(id);
    // A push has the row now, so it can't be reset under it.
    expect(await syncService.retryOutboundUpload(id)).toBe(false);
  });

  it('gives up a stopped change, but never money', async () => {
    const stopped = { sync_status: 'failed', payload: { store_id: 'store-a' } } as const;
    const edit = await queueRow({ ...stopped, entity_type: 'customers' });
    const cashUp = await queueRow({ ...stopped, entity_type: 'cash_ups' });
    const waiting = await queueRow({ entity_type: 'products' });
    // The method is handed over unbound, so it has to work without "this". The customer's edit may
    // go; the cash-up is refused for its type, and the product because it is still waiting and not
    // stopped.
    expect(await Promise.all([edit, cashUp, waiting].map(syncService.discardOutboundUpload))).toEqual([
      true,
      false,
      false,
    ]);
    expect(await readRow(edit)).toBeNull();
    expect(await readRow(cashUp)).not.toBeNull();
  });
});

it('closes a refused share of a payment whose money stays on the account', async () => {
  await (await getLocalDb()).execAsync(
    "INSERT INTO payment_allocations (id, store_id) VALUES ('a1', 'Store-A'), ('a2', 'b')",
  );
  const parked = {
    entity_type: 'payment_allocations',
    operation: 'create',
    sync_status: 'failed',
    retry_policy_reason: 'needs_review',
  } as const;
  // Only this row meets all the conditions. The next belongs to another outlet, and the last names
  // the same share but has a different error.
  const id = await queueRow({ ...parked, entity_id: 'a1', last_error: 'Order is cancelled or voided' });
  await queueRow({ ...parked, entity_id: 'a2', last_error: 'Order is cancelled or voided' });
  await queueRow({ ...parked, entity_id: 'a1', last_error: 'Something else' });
  expect(await syncService.autoResolveRefusedAllocationCreates('store-a')).toBe(1);
  const reversed = await (await getLocalDb()).getAllAsync(
    "SELECT id FROM payment_allocations WHERE status = 'reversed'",
  );
  // The local share is reversed along with closing the row, so the device no longer counts it as
  // standing.
  expect(reversed).toEqual([{ id: 'a1' }]);
  expect(await readRow(id)).toMatchObject({ sync_status: 'synced' });
});
