/*
 * Runs the sync service's review methods against a test database: recording a conflict, listing
 * what needs a decision, applying a person's choice, settling old conflicts by age, and deciding
 * about payments whose order is missing. Each test seeds queue rows and, where it matters, local
 * records, calls the service, then reads both back, since a choice has to leave the queue row and
 * the local record in agreement. Statuses carry the flow: a parked row is `failed` with reason
 * `needs_review`, a released one is `pending`, a closed one `synced`. The session is store-a's in
 * each test, so store-b rows stand for another outlet's data.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { getLocalDb, type SqlValue } from '@/db';
import { useTestDb } from '@/db/testing';
import { saveOutboxAuthorToken } from '@/lib/access/outbox-author-token-storage';
import {
  ALLOCATION_DECIDER_NEEDED_MESSAGE,
  ALLOCATION_PARENT_REVIEW_MESSAGE,
} from '@/lib/sync/review/allocation-review';
import { gate } from '../../../../../test/gate';
import { syncService } from '../index';
import { queueRow, readRow, secondsAgo, syncAs } from '../testing';

useTestDb();
// `error` stays out of the list, so whatever is logged at that level still shows in the test run.
for (const level of ['log', 'debug', 'warn'] as const) vi.spyOn(console, level).mockImplementation(() => {});
beforeEach(() => syncAs('store-a'));

/**
 * Fractions work too: `hours(5.9)` and `hours(6.1)` lie on either side of the six-hour limit
 * below.
 */
const hours = (count: number) => secondsAgo(count * 3600);

/**
 * Keys and values of one object come in the same order, so each `?` gets its own column's value:
 * `{ id: 'k', name: 'Ama' }` becomes `(id, name) VALUES (?, ?)`. Table and column names go into
 * the SQL text unbound, so pass only names written in the test, and at least one column.
 */
async function insert(table: string, row: Record<string, SqlValue>): Promise<void> {
  const columns = Object.keys(row);
  const sql = `INSERT INTO ${table} (${columns.join(', ')}) VALUES (${columns.map(() => '?').join(', ')})`;
  await (await getLocalDb()).runAsync(sql, Object.values(row));
}

const read = async (table: string, id: string) =>
  (await getLocalDb()).getFirstAsync(`SELECT * FROM ${table} WHERE id = ?`, [id]);

/**
 * `fields` is spread last, so a test can replace each default, even with null. A conflict one
 * minute old is far below the six hours and the day after which rows are treated differently.
 */
const inReview = (fields: object = {}) =>
  queueRow({ sync_status: 'failed', retry_policy_reason: 'needs_review', last_conflict_at: secondsAgo(60), ...fields });

/**
 * The payload queued for this payment repeats just its id, store, customer, amount and type. The
 * nulls and the version, which the device didn't send, must not keep the two from counting as the
 * same payment.
 */
const SAVED_PAYMENT = {
  id: 'p1',
  store_id: 'store-a',
  customer_id: 'k',
  amount_cents: 500,
  type: 'payment',
  transaction_id: null,
  deleted_at: null,
  cheque_details: null,
  visit_id: null,
  version: 7,
};

describe('a conflict that was just answered', () => {
  // Queues a row as if it were on its way, then records the server's answer for it. The server row
  // is copied, so the shared constant can't be changed by the call, while null stays null. The
  // returned `row` is the snapshot from before the recording, which the last check of the second
  // test relies on.
  async function conflict(serverRow: object | null, fields: object = {}) {
    const id = await queueRow({ sync_status: 'processing', ...fields });
    const row = await readRow(id);
    if (!row) throw new Error('The row is gone');
    return { id, row, outcome: await syncService.recordReviewConflict(row, serverRow && { ...serverRow }, 'store-a') };
  }

  it('closes money that the server has already', async () => {
    const { store_id, customer_id, amount_cents, type } = SAVED_PAYMENT;
    const payload = { id: 'p1', store_id, customer_id, amount_cents, type };
    const fields = { entity_type: 'credit_transactions', entity_id: 'p1', operation: 'create', payload };
    const { id, outcome } = await conflict(SAVED_PAYMENT, fields);
    expect(outcome).toBe('acknowledged');
    expect(await readRow(id)).toMatchObject({
      sync_status: 'synced',
      conflict_resolution: 'idempotent_money_duplicate',
    });
  });

  it('waits for a person, with the server’s copy only where it is one', async () => {
    const payload = { id: 'k', store_id: 'store-a', name: 'Ama' };
    const fields = { entity_id: 'k', payload };
    const usable = await conflict({ id: 'k', store_id: 'store-a', name: 'Ama O.', version: 7 }, fields);
    expect(await readRow(usable.id)).toMatchObject({
      last_error: 'Version conflict',
      last_server_version: 7,
      push_attempts: 1,
    });

    // This copy belongs to store-b and has version 0, so neither its version nor its contents are
    // kept: the hint's `server` is null, and a person is told that the saved record couldn't be
    // confirmed.
    const foreign = await conflict({ id: 'k', store_id: 'store-b', version: 0 }, fields);
    const parked = await readRow(foreign.id);
    expect(parked).toMatchObject({
      last_error: 'The server could not confirm the saved record.',
      last_server_version: null,
    });
    expect(JSON.parse(parked?.payload ?? '').conflict_hint).toEqual({ strategy: 'needs_review', server: null });
    // The snapshot still says `processing`, but the row was parked by the first call. A second
    // answer for the same sending is therefore reported as `changed`.
    expect(await syncService.recordReviewConflict(foreign.row, null, 'store-a')).toBe('changed');
  });
});

describe('the list of what needs a decision', () => {
  it('shows each record once, and first of all a payment to decide about', async () => {
    await insert('customers', { id: 'k', store_id: 'store-a', name: 'Ama', phone: '024' });
    const share = { entity_type: 'payment_allocations', entity_id: 'a1' };
    const payload = {
      store_id: 'store-a',
      customer_id: 'k',
      amount_cents: 1250.6,
      review_decision: { choice: 'try_again', author_token: 'secret' },
    };
    // Three rows share the record a1, refused 60, 5 and 90 seconds ago. This one is neither the
    // newest nor the oldest; its error text makes it stand for the record, and the other two are
    // only counted, hence `[orphan, 2]`.
    const orphan = await inReview({ ...share, payload, last_error: ALLOCATION_DECIDER_NEEDED_MESSAGE });
    await inReview({ ...share, payload, last_conflict_at: secondsAgo(5) });
    await inReview({ ...share, payload, last_conflict_at: secondsAgo(90) });
    // Refused one second ago, so it heads the list. The store-b row after it must not appear at
    // all.
    const newest = await inReview({ payload: { store_id: 'store-a' }, last_conflict_at: secondsAgo(1) });
    await inReview({ payload: { store_id: 'store-b' } });

    const items = await syncService.listNeedsReview(20, { storeId: 'store-a', visibility: 'store' });
    expect(items.map((item) => [item.id, item.additionalChanges])).toEqual([
      [newest, 0],
      [orphan, 2],
    ]);
    // The customer's name and phone come from the local customers row, as the payload has only the
    // id k. The amount is rounded to whole cents, 1250.6 to 1251, and of the earlier decision only
    // its choice is passed on.
    expect(items[1]).toMatchObject({
      facts: { customerName: 'Ama', customerPhone: '024' },
      orphanPayment: { customerName: 'Ama', amountCents: 1251, needsDecider: true, pendingChoice: 'try_again' },
    });
    // Searching the whole list as text finds the author token at whatever depth it might slip in.
    expect(JSON.stringify(items)).not.toContain('secret');
  });

  it('never passes off a part as the whole', async () => {
    // How far the scan reads depends on the limit. With 1 it stops before it can tell that all
    // eight rows are store-b's, and throws, because an empty list would claim that nothing waits.
    // With 2 it gets to the end and may answer with an empty list.
    for (let n = 0; n < 8; n += 1) await inReview({ payload: { store_id: 'store-b' } });
    const scope = { storeId: 'store-a', visibility: 'store' } as const;
    await expect(syncService.listNeedsReview(1, scope)).rejects.toThrow('scan is incomplete');
    expect(await syncService.listNeedsReview(2, scope)).toEqual([]);
  });
});

describe('a person’s choice', () => {
  it('sends this device’s version as one that follows the server’s', async () => {
    // The new version follows the server's 7, not the payload's 2, so 8 is sent; a 3 would still
    // be behind the server. The attempts go back from 6 to 0, as `getPending` passes over a row
    // refused six times.
    const id = await inReview({ payload: { id: 'k', version: 2 }, last_server_version: 7, push_attempts: 6 });
    await syncService.resolveReviewKeepDevice(id);
    const row = await readRow(id);
    expect(row).toMatchObject({ sync_status: 'pending', retry_policy_reason: null, push_attempts: 0 });
    expect(JSON.parse(row?.payload ?? '')).toMatchObject({
      version: 8,
      conflict_hint: { strategy: 'merchant_keep_device' },
    });
    await expect(syncService.resolveReviewKeepDevice('gone')).rejects.toThrow('Review item not found');
  });

  it('loses no edit that was made while the kept one stood still', async () => {
    // Both timestamps get the same age, so the order of the two edits is beyond doubt: the kept
    // one is 120 seconds old, the later one 30.
    const edit = (age: number, fields: object) => ({
      entity_id: 'k',
      created_at: secondsAgo(age),
      client_timestamp: secondsAgo(age),
      payload: { id: 'k', town: 'Ho', ...fields },
    });
    const stopped = await inReview(edit(120, { name: 'Ama' }));
    const later = await queueRow(edit(30, { name: 'Abena' }));
    // Releasing comes before compacting. The older row with "Ama" is then closed in favour of the
    // newer one with "Abena"; were it the survivor, the later name would be lost.
    await syncService.resolveReviewKeepDevice(stopped);
    await syncService.compactDuplicateCustomerUpdates();
    expect((await readRow(stopped))?.sync_status).toBe('synced');
    expect(await readRow(later)).toMatchObject({ sync_status: 'pending', payload: expect.stringContaining('Abena') });
  });

  it('shows the kept customer again, whom a download and a payment had put back', async () => {
    await insert('customers', { id: 'k', name: 'Ama', town: 'Ho' });
    const stopped = await inReview({ entity_id: 'k', created_at: secondsAgo(120), payload: { id: 'k', town: 'Keta' } });
    // This row is newer but carries only a balance, and its town is the old one. Compacting must
    // not take it for a later edit: the kept row stays `pending` with Keta. The name survives in
    // the local record although the kept payload has none.
    await queueRow({ entity_id: 'k', payload: { id: 'k', town: 'Ho', local_balance_only: true } });
    await syncService.resolveReviewKeepDevice(stopped);
    await syncService.compactDuplicateCustomerUpdates();
    expect(await read('customers', 'k')).toMatchObject({ name: 'Ama', town: 'Keta' });
    expect(await readRow(stopped)).toMatchObject({
      sync_status: 'pending',
      payload: expect.stringContaining('Keta'),
    });
  });

  it('shows the online customer, once the version of this device was chosen and refused again', async () => {
    await insert('customers', { id: 'k', name: 'Ama', town: 'Ho', version: 6 });
    // The online copy and the local row both start at version 6, so the copy has to be taken in
    // although its number is no higher.
    const server = { id: 'k', name: 'Ama', town: 'Ho', version: 6 };
    const stopped = await inReview({ entity_id: 'k', payload: { id: 'k', town: 'Keta', conflict_hint: { server } } });
    await syncService.resolveReviewKeepDevice(stopped);
    expect(await read('customers', 'k')).toMatchObject({ town: 'Keta' });
    await syncService.resolveReviewKeepServer(stopped);
    expect(await read('customers', 'k')).toMatchObject({ town: 'Ho' });
  });

  it('never gives up a sale that only this device has', async () => {
    const sale = { entity_type: 'transactions', operation: 'create' };
    // No server copy is attached, so giving up this row would lose the sale. The call throws and
    // the row stays `failed`.
    const only = await inReview(sale);
    await expect(syncService.resolveReviewKeepServer(only)).rejects.toThrow('was never saved online');
    expect((await readRow(only))?.sync_status).toBe('failed');

    await insert('transactions', { id: 's', synced: 0, upload_intent: 1 });
    const payload = { conflict_hint: { server: { id: 's' } } };
    // The queue names the sale `store-a:s`, while the local row and the server's copy say `s`. The
    // local row has to be found all the same.
    const both = await inReview({ ...sale, entity_id: 'store-a:s', payload });
    await syncService.resolveReviewKeepServer(both);
    expect(await readRow(both)).toMatchObject({ sync_status: 'synced', conflict_resolution: 'server_wins' });
    // As unsent it would never take in the online version, and go out again once the row is purged.
    expect(await read('transactions', 's')).toMatchObject({ synced: 1, upload_intent: 0 });
  });

  it('can’t remove the walk-in customer', async () => {
    await insert('customers', { id: 'w', name: 'Walk-in', is_default: 1, is_active: 0, deleted_at: 'then' });
    const removal = await queueRow({ entity_id: 'w', operation: 'delete' });
    // A removal that folds the customer into another is a merge, not a loss, so it stays
    // `pending`. The plain removal is closed and the customer made active again, and w is reported
    // once.
    const fold = { merge_into_customer_id: 'k', consolidation_reason: 'duplicate_default_customer' };
    const merge = await queueRow({ entity_id: 'w', operation: 'delete', payload: fold });
    expect(await syncService.reconcileDefaultCustomerRemovalRows()).toEqual(['w']);
    expect(await read('customers', 'w')).toMatchObject({ is_active: 1, deleted_at: null });
    expect([(await readRow(removal))?.sync_status, (await readRow(merge))?.sync_status]).toEqual(['synced', 'pending']);
  });
});

describe('conflicts that settle themselves', () => {
  const server = { id: 'k', store_id: 'store-a', name: 'Ama O.', version: 7, updated_at: hours(9), deleted_at: null };
  // The defaults meet every condition for settling, at 6.1 hours just past the limit, so a test
  // has to break only one. `copy` changes the server's row alone; a `payload` in `fields` would
  // replace the whole payload, hint included.
  const parked = (fields: object = {}, copy: object = server) =>
    inReview({
      entity_id: 'k',
      payload: {
        id: 'k',
        store_id: 'store-a',
        name: 'Ama',
        updated_at: hours(8),
        conflict_hint: { strategy: 'needs_review', server: copy },
      },
      last_conflict_at: hours(6.1),
      ...fields,
    });
  // The default mock is made anew for each call and writes nothing. The customer test still finds
  // the online name in the table, so customers are written without this callback; for products it
  // is handed the change.
  const settle = (applyChange = vi.fn(async () => true)) =>
    syncService.resolveAutomaticReviewConflicts('store-a', applyChange);
  const statusOf = async (id: string) => (await readRow(id))?.sync_status;

  beforeEach(() =>
    insert('customers', { id: 'k', store_id: 'store-a', name: 'Ama', version: 2, updated_at: hours(8) }),
  );

  it('let the online version win after six hours', async () => {
    const id = await parked();
    await settle();
    expect(await readRow(id)).toMatchObject({
      sync_status: 'synced',
      conflict_resolution: 'stale_non_money_server_wins',
    });
    expect(await read('customers', 'k')).toMatchObject({ name: 'Ama O.', version: 7 });
  });

  // Each case breaks one condition. They are functions because their rows can be queued only once
  // the test runs, after the customer has been inserted.
  it.each<[string, () => Promise<string>]>([
    ['too young', () => parked({ last_conflict_at: hours(5.9) })],
    ['without a time', () => parked({ last_conflict_at: null })],
    ['about a deleted record', () => parked({}, { ...server, deleted_at: hours(1) })],
    ['of another outlet', () => parked({}, { ...server, store_id: 'store-b' })],
    [
      'followed by another change',
      async () => {
        await queueRow({ entity_id: 'k' });
        return parked();
      },
    ],
    [
      'older than what was done here since',
      async () => {
        // The local record now changed one hour ago, after both the queued edit (8 hours) and the
        // conflict (6.1 hours). The online version would overwrite that newer work.
        await (await getLocalDb()).runAsync('UPDATE customers SET updated_at = ?', [hours(1)]);
        return parked();
      },
    ],
  ])('but not one %s', async (_what, park) => {
    const id = await park();
    await settle();
    expect(await statusOf(id)).toBe('failed');
  });

  it('are taken back as a whole when the saved version can’t be written', async () => {
    await insert('products', { id: 'k', store_id: 'store-a', name: 'Milk', updated_at: hours(8) });
    const id = await parked({ entity_type: 'products' });
    // The callback reports that it couldn't write, so the row must not be closed either. The
    // second run settles the same row, which shows that the first left it fit for another try.
    await settle(vi.fn(async () => false));
    expect(await statusOf(id)).toBe('failed');
    const apply = vi.fn(async () => true);
    await settle(apply);
    expect(await statusOf(id)).toBe('synced');
    expect(apply.mock.calls[0]).toMatchObject([{}, { table: 'products', data: { name: 'Ama O.' } }]);
  });

  it('count as aged money after a day, once a record', async () => {
    const sale = { entity_type: 'sales', entity_id: 's', payload: { store_id: 'store-a' } };
    // Two rows of one sale count once, and the older gives the age: 30 hours, not 25. The sale of
    // 23 hours is under a day and the other outlet's is left out, while `Store-A` matches store-a.
    // Rounding absorbs the time the test itself takes.
    await inReview({ ...sale, last_conflict_at: hours(25) });
    await inReview({ ...sale, last_conflict_at: hours(30) });
    await inReview({ ...sale, entity_id: 'young', last_conflict_at: hours(23) });
    await inReview({ ...sale, entity_id: 'elsewhere', payload: { store_id: 'store-b' }, last_conflict_at: hours(30) });
    const { count, oldestAgeSeconds } = await syncService.getAgedMoneyReview('Store-A');
    expect([count, Math.round((oldestAgeSeconds ?? 0) / 3600)]).toEqual([1, 30]);
  });
});

describe('a payment whose order was never found', () => {
  const orphan = (fields: object = {}) =>
    inReview({
      entity_type: 'payment_allocations',
      entity_id: 'a1',
      payload: { id: 'a1', store_id: 'store-a', status: 'applied' },
      last_error: ALLOCATION_PARENT_REVIEW_MESSAGE,
      ...fields,
    });
  // The role arrives with a space and a capital, and is stored in the decision as `manager`.
  const manager = { role: gate(' Manager'), userId: 'u1' };
  const decisionOf = async (id: string) => JSON.parse((await readRow(id))?.payload ?? '').review_decision;

  it('is sent again with who decided so', async () => {
    // The token has to be saved before the decision is made, which copies it into the payload as
    // `author_token`.
    await saveOutboxAuthorToken('store-a', 'u1', 'token-1');
    const id = await orphan();
    await expect(
      syncService.resolveOrphanPayment(id, 'try_again', { role: gate('cashier'), userId: 'u2' }),
    ).rejects.toThrow('Only an owner or manager');
    expect(await syncService.resolveOrphanPayment(id, 'try_again', manager)).toBe(true);
    expect(await readRow(id)).toMatchObject({ sync_status: 'pending', retry_policy_reason: 'allocation_manual_retry' });
    const decision = await decisionOf(id);
    expect(decision).toMatchObject({
      choice: 'try_again',
      decided_by: 'u1',
      decided_role: 'manager',
      author_token: 'token-1',
    });

    // Deciding the same again after the row was handed back keeps the decision's id, so it remains
    // one decision and not a second one.
    await syncService.markOrphanDecisionNeedsDecider(id);
    expect(await syncService.resolveOrphanPayment(id, 'try_again', manager)).toBe(true);
    expect((await decisionOf(id)).id).toBe(decision.id);
  });

  it('can’t be decided anew while a decision waits for its owner', async () => {
    // The waiting decision is `keep_as_credit`, so `try_again` would contradict it and gets false;
    // repeating the same choice was accepted above. An unknown id gives false too, whereas
    // `resolveReviewKeepDevice` throws.
    const payload = { id: 'a1', review_decision: { id: 'd1', choice: 'keep_as_credit' } };
    const id = await orphan({ payload, last_error: ALLOCATION_DECIDER_NEEDED_MESSAGE });
    expect(await syncService.resolveOrphanPayment(id, 'try_again', manager)).toBe(false);
    expect(await syncService.resolveOrphanPayment('gone', 'try_again', manager)).toBe(false);
  });
});
