/*
 * Checks what a person is told about outbox rows that sync has stopped sending, and what each
 * choice then does to the row. The tests put rows into a test database, list them as a cashier,
 * manager or owner, run a choice by its label and read the row back. A counting stub stands in for
 * the sync engine, so nothing is uploaded.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { getLocalDb } from '@/db';
import { useTestDb } from '@/db/testing';
import { resultWithoutWork } from '@/lib/sync/cycle/cycle-results';
import { AFTER_ACCESS_ENDED } from '@/lib/sync/push/push-rejection';
import { ALLOCATION_PARENT_REVIEW_MESSAGE } from '@/lib/sync/review/allocation-review';
import { installSyncEngine } from '@/services/local-write/sync-calls';
import { queueRow, readRow, syncAs } from '@/services/sync/outbox/testing';
import { gate } from '../../../test/gate';
import { listStoppedChanges, listWaitingReasons, type QueueViewer } from './stopped-changes';

/**
 * The two viewers differ in both role and canManageQueue, because some choices hang on the role
 * and others on that flag.
 */
const cashier: QueueViewer = { userId: 'u', role: gate('cashier'), canManageQueue: false };
const manager: QueueViewer = { userId: 'm', role: gate('manager'), canManageQueue: true };
const sync = vi.fn();

useTestDb();
for (const level of ['log', 'debug', 'warn'] as const) vi.spyOn(console, level).mockImplementation(() => {});
// Reports one change as sent whatever the queue holds, which is where "1 change uploaded." comes
// from further down.
installSyncEngine(async (trigger) => {
  sync();
  return resultWithoutWork(trigger, { status: 'success', succeeded: 1 });
});
beforeEach(async () => {
  sync.mockClear();
  await syncAs('store-a');
});

/**
 * A failed row of store-a unless the fields say otherwise. A payload passed in replaces the whole
 * default, so it has to name its store_id again.
 */
const refused = (fields: object) =>
  queueRow({ sync_status: 'failed', payload: { store_id: 'store-a', name: 'Milk' }, ...fields });
const conflict = { retry_policy_reason: 'needs_review', last_error: 'Version conflict', last_server_version: 7 };

/**
 * Insists on exactly one stopped change, so a row that should not be listed fails the test too.
 * `choose` gives undefined for a label that isn't offered, without running anything.
 */
async function only(viewer: QueueViewer) {
  const { changes } = await listStoppedChanges(viewer, 'store-a');
  expect(changes).toHaveLength(1);
  const [change] = changes;
  if (!change) throw new Error('nothing has stopped');
  const choose = async (label: string) => change.choices.find((choice) => choice.label === label)?.run();
  return { ...change, labels: change.choices.map(({ label }) => label), choose };
}

it('says what became of a refused sale, and sends it again', async () => {
  const id = await refused({
    entity_type: 'transactions',
    operation: 'create',
    retry_policy_reason: 'needs_review',
    last_error: 'The shop is closed.',
    push_attempts: 6,
  });
  // An ordinary row beside the refused one, which must not turn up in the list.
  await queueRow({ entity_type: 'products' });
  const sale = await only(cashier);
  expect(sale).toMatchObject({
    where: 'This sale or charge is still only on this phone.',
    refusal: 'The shop is closed.',
    labels: ['Try sending again'],
  });
  // The same refusal ends differently by role: a cashier is sent to a manager, and a manager, who
  // has nobody to ask there, to support.
  expect([sale.why, (await only(manager)).why]).toEqual([
    expect.stringMatching(/ask a manager\.$/),
    expect.stringMatching(/tell support by “Report a problem” in Settings\.$/),
  ]);
  expect(await sale.choose('Try sending again')).toEqual({ tone: 'success', text: '1 change uploaded.' });
  expect(sync).toHaveBeenCalledOnce();
  // Sending again starts the row afresh, with the 6 attempts and the old error gone. As the stub
  // changes no rows, it stays pending and so leaves the stopped list.
  expect(await readRow(id)).toMatchObject({ sync_status: 'pending', push_attempts: 0, last_error: null });
  expect((await listStoppedChanges(cashier, 'store-a')).changes).toEqual([]);
});

it.each([
  ['a manager', manager, false],
  ['a cashier', cashier, true],
])('where two versions compete, %s is led to where both are shown', async (_who, viewer, isAdvised) => {
  await refused({ entity_type: 'products', ...conflict });
  const change = await only(viewer);
  // Competing versions get no choices here for either viewer. `competes` is what leads on to the
  // place where both can be compared.
  expect(change).toMatchObject({ refusal: null, choices: [], competes: true });
  expect(change.why.endsWith('An owner or manager can sign in here and decide.')).toBe(isAdvised);
});

it('tells why a change was refused for its content, and sends it again as it is', async () => {
  const refusal = { retry_policy_reason: 'needs_review', last_error: 'That phone number is taken.' };
  const id = await refused(refusal);
  // Kept to show that sending again leaves the payload as it was and records no conflict decision.
  const { payload } = (await readRow(id)) ?? {};
  const change = await only(manager);
  expect(change.refusal).toBe(refusal.last_error);
  await change.choose('Try sending again');
  expect(await readRow(id)).toMatchObject({ sync_status: 'pending', payload, conflict_resolution: null });
});

// The wording follows the reason as well as the table: a cash_ups row is "still only on this
// phone" under needs_review, but "was not sent" under non_retriable.
it.each([
  ['cash_ups', 'needs_review', 'This change is still only on this phone.'],
  ['customers', 'needs_review', 'This change is still only on this phone.'],
  ['cash_ups', 'non_retriable', 'This change was not sent.'],
])('does not call a new row of %s saved that stopped as %s', async (entity_type, retry_policy_reason, where) => {
  await refused({ entity_type, operation: 'create', retry_policy_reason, last_error: 'No.' });
  expect(await only(cashier)).toMatchObject({ where, refusal: 'No.', labels: ['Try sending again'] });
});

it('finds a stopped change behind many that are still tried, and says what others wait for', async () => {
  // 60 is more than the 50 rows one listing takes, and these are older than the stopped one. Were
  // the limit applied before the stopped rows are picked out, the one that matters would be
  // missed.
  for (let row = 0; row < 60; row++) await refused({ created_at: '2020-01-01T00:00:00.000Z', last_error: 'Busy' });
  const id = await refused(conflict);
  const waiting = { sync_status: 'pending', retry_policy_reason: 'gate_b_waiting', last_error: 'Ama has to sign in.' };
  await refused(waiting);
  // The same reason twice, to show that it is told only once.
  await refused(waiting);
  expect((await only(cashier)).id).toBe(id);
  expect(await listWaitingReasons('store-a')).toEqual(['Ama has to sign in.']);
});

it('lets only those who manage the outlet give up what stands nowhere else', async () => {
  const id = await refused({ entity_type: 'products', retry_policy_reason: 'non_retriable', last_error: 'Not you.' });
  // With no choice left to the cashier, the text has to say whom to ask.
  expect(await only(cashier)).toMatchObject({ labels: [], why: expect.stringContaining('Ask an owner or manager') });
  await (await only(manager)).choose('Leave it on this phone');
  // Leaving a change unsent removes its outbox row altogether.
  expect(await readRow(id)).toBeNull();
});

it('sends a manager to the owner with what somebody did who had left', async () => {
  const refusal = { retry_policy_reason: 'non_retriable', last_error: AFTER_ACCESS_ENDED };
  await refused({ entity_type: 'customers', operation: 'create', ...refusal });
  // The manager may drop the change but not send it, since allowing this one is kept for the
  // owner.
  expect(await only(manager)).toMatchObject({
    labels: ['Leave it on this phone'],
    why: expect.stringMatching(/The owner can sign in here and send it again\.$/),
  });
  // Only the role differs from the manager above, so it alone brings the extra choice.
  expect((await only({ ...manager, role: gate('owner') })).labels).toContain('Try sending again');
});

it('brings a customer back whose removal was refused', async () => {
  const db = await getLocalDb();
  // The customer as a local removal left it: inactive and marked deleted, while the delete itself
  // was refused.
  await db.runAsync("INSERT INTO customers (id, name, is_active, deleted_at) VALUES ('k', 'Ama', 0, 'then')");
  await refused({ entity_id: 'k', operation: 'delete', retry_policy_reason: 'non_retriable' });
  await (await only(cashier)).choose('Stop waiting');
  expect(await db.getFirstAsync("SELECT is_active FROM customers WHERE id = 'k'")).toEqual({ is_active: 1 });
});

it('asks an owner or manager about a payment without its order', async () => {
  const payment = {
    entity_type: 'payment_allocations',
    retry_policy_reason: 'needs_review',
    last_error: ALLOCATION_PARENT_REVIEW_MESSAGE,
  };
  const id = await refused({ ...payment, payload: { store_id: 'store-a', amount_cents: 500 } });
  // A cashier sees the payment explained but gets neither choice.
  expect(await only(cashier)).toMatchObject({ labels: [], why: expect.stringContaining('needs to decide this one') });
  const decision = await only(manager);
  expect(decision.labels).toEqual(['Keep it as credit', 'Try again']);
  await decision.choose('Try again');
  // The row waits to be sent again under a reason of its own, which tells a person's retry from
  // the original refusal.
  expect(await readRow(id)).toMatchObject({ sync_status: 'pending', retry_policy_reason: 'allocation_manual_retry' });
});

it('lists what waits for another outlet only where the whole device is shown', async () => {
  await refused({ retry_policy_reason: 'store_session_mismatch', payload: { store_id: 'store-b' } });
  // The row belongs to store-b, so a listing for store-a leaves it out. Passing null lifts the
  // outlet filter, and the row appears with an explanation but nothing to choose.
  expect((await listStoppedChanges(manager, 'store-a')).changes).toEqual([]);
  expect((await listStoppedChanges(manager, null)).changes).toMatchObject([
    { why: expect.stringMatching(/^Held for Control Centre/), choices: [] },
  ]);
});
