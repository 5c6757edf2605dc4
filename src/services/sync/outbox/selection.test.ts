/*
 * Checks which queue rows `getPending` hands to the push, in what order, and how the marking
 * methods move a row on afterwards. Whether a failed row is chosen depends on its reason, its
 * counted refusals and the time since the last one, so most tests set these fields and compare the
 * ids that come back. Marking writes those same fields, which ties the two halves together: a
 * wrong mark would send a row too early or hold it for good. One test looks at the query plans
 * instead of the rows.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { getLocalDb } from '@/db';
import { useTestDb } from '@/db/testing';
import { ALLOCATION_PARENT_WAIT_REASON } from '@/lib/sync/outbox/outbox-row';
import { syncService } from './index';
import { queueRow, readRow, secondsAgo, syncAs } from './testing';

useTestDb();
vi.spyOn(console, 'log').mockImplementation(() => {});

/**
 * Spelled with capitals on purpose: the session is store-a and one test asks for ` STORE-A `, yet
 * all of them mean the same outlet.
 */
const mine = { payload: { store_id: 'Store-A' } };

beforeEach(() => syncAs('store-a'));

/**
 * Returns ids in the order of the batch, so the tests check the order along with the choice.
 */
async function selected(options: Parameters<typeof syncService.getPending>[1], limit?: number): Promise<string[]> {
  return (await syncService.getPending(limit, options)).map((row) => row.id);
}

describe('choosing what to send', () => {
  it('takes the outlet’s own rows, oldest first, also those that only the changed record can place', async () => {
    await (await getLocalDb()).runAsync("INSERT INTO products (id, store_id) VALUES ('p1', 'store-a')");
    const second = await queueRow({ ...mine, created_at: secondsAgo(20) });
    await queueRow({ payload: { store_id: 'store-b' }, created_at: secondsAgo(40) });
    // Its payload names no outlet; the products row p1 inserted above places it in store-a. At 30
    // seconds it is older than `second` and comes first. The row with an empty payload can't be
    // placed and turns up only when no outlet is asked for, as one of the four.
    const first = await queueRow({ entity_type: 'products', entity_id: 'p1', created_at: secondsAgo(30) });
    await queueRow({ payload: {} });
    expect(await selected({ storeId: ' STORE-A ' })).toEqual([first, second]);
    expect(await selected({ storeId: 'store-a', excludeIds: new Set([first]) })).toEqual([second]);
    expect(await selected({ storeId: null })).toEqual([]);
    expect(await syncService.getPending(10)).toHaveLength(4);
  });

  const missingParent = { retry_policy_reason: ALLOCATION_PARENT_WAIT_REASON } as const;
  // With three retries the hold lies between the two cases below: still on after 100 seconds, over
  // after 130.
  const gateB = { retry_policy_reason: 'gate_b_waiting', retry_count: 3 } as const;
  // The last value is how many seconds ago the row was refused; -60 puts that in the future. A
  // time in the future or one that can't be read lets the row go, as it might otherwise be held
  // for very long. Five counted refusals still pass, six don't.
  it.each<[string, Parameters<typeof queueRow>[0], boolean, number?]>([
    ['a parked row', { retry_policy_reason: 'needs_review' }, false],
    ['a refused row', { retry_policy_reason: 'non_retriable' }, false],
    ['a row refused six times', { push_attempts: 6 }, false],
    ['a row refused five times', { push_attempts: 5 }, true],
    ['a row whose attempts were never counted', { push_attempts: null }, true],
    ['a row being sent', { sync_status: 'processing' }, false],
    ['a server fault', { retry_policy_reason: 'server_fault' }, true, 1],
    ['a Gate-B hold', gateB, false, 100],
    ['one that ran out', gateB, true, 130],
    ['one from a wrong clock', gateB, true, -60],
    ['one without a time', { ...gateB, last_conflict_at: 'soon' }, true],
    ['a missing parent', missingParent, false, 5],
    ['one long ago', missingParent, true, 7200],
  ])('%s: %j', async (_what, fields, isSent, refusedSecondsAgo) => {
    // Without a number nothing is overwritten, so that the unreadable time `soon` stays in its
    // row.
    const refusal = refusedSecondsAgo === undefined ? {} : { last_conflict_at: secondsAgo(refusedSecondsAgo) };
    await queueRow({ ...mine, sync_status: 'failed', ...fields, ...refusal });
    expect(await selected({ storeId: 'store-a' })).toHaveLength(isSent ? 1 : 0);
    expect(await syncService.getPending()).toHaveLength(isSent ? 1 : 0);
  });

  it('gives the places to money but keeps the order of the queue', async () => {
    // With three places for four rows, oldest first would leave out the sale. `moneyFirst` leaves
    // out the price instead, yet returns the rest by age and not with the sale in front. With four
    // places nothing has to give way, and the price leads again.
    const price = await queueRow({ ...mine, entity_type: 'products', created_at: secondsAgo(40) });
    const customer = await queueRow({ ...mine, operation: 'create', created_at: secondsAgo(30) });
    const edit = await queueRow({ ...mine, created_at: secondsAgo(20) });
    const sale = await queueRow({ ...mine, entity_type: 'transactions', created_at: secondsAgo(10) });
    expect(await selected({ storeId: 'store-a', moneyFirst: true }, 3)).toEqual([customer, edit, sale]);
    expect(await selected({ storeId: 'store-a', moneyFirst: true }, 4)).toEqual([price, customer, edit, sale]);
    // This option is narrower: the new customer and the sale pass, the edit of a customer and the
    // price don't.
    expect(await selected({ storeId: 'store-a', quarantineExemptOnly: true })).toEqual([customer, sale]);
  });

  it('parts neither a cancel from what it takes back on the account, nor what was written in one moment', async () => {
    const cancel = await queueRow({ ...mine, entity_type: 'order_cancellations', created_at: secondsAgo(30) });
    await queueRow({ ...mine, entity_type: 'products', created_at: secondsAgo(40) });
    const of = { ...mine, entity_type: 'credit_transactions' };
    const reversal = await queueRow({ ...of, created_at: secondsAgo(20) });
    // One value for both rows makes their `created_at` equal, which is what marks them as written
    // together.
    const checkout = secondsAgo(10);
    await queueRow({ ...of, id: 'a charge', created_at: checkout });
    await queueRow({ ...mine, id: 'its sale', entity_type: 'transactions', created_at: checkout });
    // Only two rows come back for three places. The third would split the charge from its sale, so
    // it stays empty, and the older product doesn't get it either.
    expect(await selected({ storeId: 'store-a', moneyFirst: true }, 3)).toEqual([cancel, reversal]);
  });

  it('sends the goods that left with an order ahead of their return, however much money waits', async () => {
    const [packed, returned] = [secondsAgo(20), secondsAgo(10)];
    // An older stock row of no particular order. It shows that `a goods` gets its place through
    // the moment it shares with `b order`, not because it is inventory: with four places this row
    // is still left out.
    const count = await queueRow({ ...mine, entity_type: 'inventory', created_at: secondsAgo(30) });
    await queueRow({ ...mine, id: 'a goods', entity_type: 'inventory', created_at: packed });
    await queueRow({ ...mine, id: 'b order', entity_type: 'transactions', created_at: packed });
    for (const id of ['c return', 'd money']) {
      await queueRow({ ...mine, id, entity_type: 'transactions', created_at: returned });
    }
    // Three money rows wait for two places, but the goods packed with the order take one of them.
    // Otherwise the return could reach the server before the goods had left.
    expect(await selected({ storeId: 'store-a', moneyFirst: true }, 2)).toEqual(['a goods', 'b order']);
    expect(await selected({ storeId: 'store-a', moneyFirst: true }, 4)).not.toContain(count);
  });
});

describe('rows that another outlet’s session was refused', () => {
  // A refusal 290 seconds old is just short of the wait that the second test finds over at 301.
  // The first test gets its row at that same age, so there the wait doesn't count: what matters is
  // that the refusing outlet isn't the one syncing now.
  const refusedBy = (storeId: string) => ({
    retry_policy_reason: 'store_session_mismatch' as const,
    payload: { store_id: 'store-a', local_store_mismatch_refused_by: storeId },
    last_conflict_at: secondsAgo(290),
    retry_count: 4,
  });

  it('wait until their own outlet syncs', async () => {
    const id = await queueRow(refusedBy('Store-B'));
    expect(await selected({ storeId: 'store-a' })).toEqual([id]);
    // Now the outlet that refused the row is syncing. It would refuse it again, so the row stays
    // back even when no outlet is asked for.
    await syncAs('store-b');
    expect(await selected({ storeId: 'store-b' })).toEqual([]);
    expect(await syncService.getPending()).toEqual([]);
  });

  it('are tried again after a while when their own outlet was refused them', async () => {
    const id = await queueRow(refusedBy('store-a'));
    expect(await selected({ storeId: 'store-a' })).toEqual([]);
    await (await getLocalDb()).runAsync('UPDATE sync_queue SET last_conflict_at = ?', [secondsAgo(301)]);
    expect(await selected({ storeId: 'store-a' })).toEqual([id]);
  });
});

// The push is asked for every few seconds; it must not read a long queue for it.
it('finds the next batch through an index', async () => {
  const plans: string[] = [];
  const db = await getLocalDb();
  // Bound before the spy is set; otherwise the mock would call itself without end.
  const getAll = db.getAllAsync.bind(db);
  const spy = vi.spyOn(db, 'getAllAsync').mockImplementation(async (sql, params) => {
    // Explains each query with its own parameters and then runs it, so the service goes on with
    // real rows.
    const plan = await getAll<{ detail: string }>(`EXPLAIN QUERY PLAN ${sql}`, params);
    plans.push(plan.map((step) => step.detail).join('; '));
    return getAll(sql, params);
  });
  // A mismatched row, a money row and a goods row give the queries something to find, so that
  // those depending on earlier results run as well.
  await queueRow({ retry_policy_reason: 'store_session_mismatch' });
  for (const entity_type of ['transactions', 'inventory']) await queueRow({ ...mine, entity_type });
  await syncService.getPending(1, { storeId: 'store-a', moneyFirst: true });
  await syncService.getPending(1);
  spy.mockRestore();
  // The count guards the loop below, which would pass on an empty list. It covers both calls
  // together and changes when a query is added or dropped.
  expect(plans).toHaveLength(6);
  for (const plan of plans) {
    expect(plan).toMatch(/USING (COVERING )?INDEX idx_sync_queue/);
    // The `$` still allows a scan that goes through an index, as its detail continues after the
    // table name. A temporary B-tree for the order would mean reading all matching rows before the
    // first one is returned.
    expect(plan).not.toMatch(/SCAN sync_queue$|USE TEMP B-TREE FOR ORDER/);
  }
});

describe('marking rows', () => {
  it('follows a row from the queue to the server', async () => {
    const id = await queueRow({ ...mine, client_timestamp: '', last_error: 'x', retry_count: 1 });
    // Sending counts as a try at once, 1 to 2, and clears the old error. `markSynced` sets the
    // count back to 0 and stamps both server times with one value.
    await syncService.markProcessing([id]);
    const sent = await readRow(id);
    expect(sent).toMatchObject({ sync_status: 'processing', retry_count: 2, last_error: null });
    expect(sent?.client_timestamp).toBe(sent?.processing_started_at);

    await syncService.markSynced(id);
    const saved = await readRow(id);
    expect(saved).toMatchObject({ sync_status: 'synced', retry_count: 0, processing_started_at: null });
    expect(saved?.server_timestamp).toBe(saved?.synced_at);
  });

  // It would go out again behind that person's back, or from two pushes at once.
  it('takes only what is still there to be sent', async () => {
    // The third row is queued as `failed` because `discardOutboundUpload` deletes only such rows.
    // All three change after being chosen, so `markProcessing` returns just the fourth; the caller
    // must send what is in that set, not what it had chosen.
    const chosen = [await queueRow(), await queueRow(), await queueRow({ sync_status: 'failed' })];
    const [sent = '', settled = '', givenUp = ''] = chosen;
    await syncService.markProcessing(sent);
    await syncService.markSynced(settled);
    await syncService.discardOutboundUpload(givenUp);
    const left = await queueRow();
    expect(await syncService.markProcessing([...chosen, left])).toEqual(new Set([left]));
    expect(await readRow(settled)).toMatchObject({ sync_status: 'synced' });
  });

  it('keeps what an unanswered row waits for, but not what a refused one waited for', async () => {
    const id = await queueRow({ retry_policy_reason: 'server_fault', last_server_version: 3 });
    // No answer says nothing about the row itself, so its reason stays and no refusal is counted.
    // A real refusal counts and clears the reason, but keeps the server version 3 for a later
    // choice.
    await syncService.markFailed(id, 'No answer');
    expect(await readRow(id)).toMatchObject({
      sync_status: 'failed',
      retry_policy_reason: 'server_fault',
      push_attempts: 0,
    });
    await syncService.markPushRejected(id, 'Bad value', { lastConflictAt: '2026-01-01T00:00:00.000Z' });
    expect(await readRow(id)).toMatchObject({
      retry_policy_reason: null,
      push_attempts: 1,
      last_error: 'Bad value',
      last_server_version: 3,
      last_conflict_at: '2026-01-01T00:00:00.000Z',
    });
    // A lack of stock goes to a person right away, here at the second refusal, without using up
    // the six.
    await syncService.markPushRejected(id, 'Insufficient stock at location');
    expect(await readRow(id)).toMatchObject({ retry_policy_reason: 'needs_review', push_attempts: 2 });
  });

  it('lets a row wait for its parent, then asks a person', async () => {
    const id = await queueRow({ entity_type: 'payment_allocations', payload: { id: 'a1' } });
    // The time is handed to the method, so nine days can pass without waiting or a mocked clock.
    const now = Date.now();
    expect(await syncService.markAllocationParentMissing(id, 'Waiting', now)).toBe('retry');
    expect(await readRow(id)).toMatchObject({
      sync_status: 'failed',
      retry_policy_reason: ALLOCATION_PARENT_WAIT_REASON,
      last_error: 'Waiting',
      push_attempts: 0,
    });
    const days = 24 * 3600 * 1000;
    const otherStore = { waitingOnOtherStore: true, refusedByStoreId: 'B' };
    // Nine days are too long for a missing parent, but not while the row waits for another outlet.
    // The date of the first miss stays in the payload, so this detour doesn't start the wait anew,
    // and the next ordinary miss parks the row. The refusing outlet `B` is stored as `b`.
    expect(await syncService.markAllocationParentMissing(id, 'Elsewhere', now + 9 * days, otherStore)).toBe('retry');
    const held = await readRow(id);
    expect(held).toMatchObject({ sync_status: 'pending', retry_policy_reason: 'store_session_mismatch' });
    expect(JSON.parse(held?.payload ?? '')).toEqual({
      id: 'a1',
      local_parent_missing_since: new Date(now).toISOString(),
      local_store_mismatch_refused_by: 'b',
    });
    expect(await syncService.markAllocationParentMissing(id, 'Waiting', now + 9 * days)).toBe('parked');
    expect(await readRow(id)).toMatchObject({
      retry_policy_reason: 'needs_review',
      push_attempts: 1,
      last_error: "Needs review: the payment it belonged to couldn't be found.",
    });
  });
});
