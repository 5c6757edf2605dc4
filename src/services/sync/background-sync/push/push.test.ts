/*
 * Sends queued rows to a test server as a signed-in cashier, then compares the queue, the local
 * tables and the server's records with what should be left. A test queues rows, inserts the local
 * records they belong to where these matter, and may plant a fault or a refusal before it calls
 * `push()`, which runs one cycle. The outcome's counts show how the rows were settled; the stored
 * rows show what that left behind. Local data and server state carry over from one push to the
 * next within a test, so the order of inserts, faults and pushes is part of the case.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { getLocalDb, type SqlValue } from '@/db';
import { readStockReloadOwed } from '@/db/stock';
import { saveOutboxAuthorToken } from '@/lib/access/outbox-author-token-storage';
import { newId } from '@/lib/ids';
import { beginUnsettledCycle, endUnsettledCycle } from '@/lib/sync/cycle/cycle-watchdog';
import { uuidForLocalPlaceholder } from '@/lib/sync/outbox/sync-ids';
import {
  ALLOCATION_DECIDER_NEEDED_MESSAGE,
  ALLOCATION_MANUAL_RETRY_REASON,
  ALLOCATION_PARENT_REVIEW_MESSAGE,
} from '@/lib/sync/review/allocation-review';
import { authService } from '@/services/access/auth';
import { rememberOpenStore } from '@/services/access/auth/open-store';
import { gate } from '../../../../../test/gate';
import '@/services/session';
import { withSignedInCashier } from '@/services/session/testing';
import { syncService } from '@/services/sync/outbox';
import { queueRow, readRow } from '@/services/sync/outbox/testing';
import { useNoticeStore } from '@/stores/notices';
import { signIn } from '../../../../../server/test-client';
import { TINY } from '../../../../../server/testing';
import { readActiveAuthSessionContext } from '../sync-session';
import { pushOutbox } from './index';

const { storeId, cashier, owner, customerId, walkInId, floorId } = TINY;
const [COCOA, SUGAR] = TINY.products;
const server = withSignedInCashier();
// `pushChunk` logs a line for each operation it sends. `void` matters here: the spy is itself a
// function, and Vitest would call a function returned from `beforeEach` as its cleanup.
beforeEach(() => void vi.spyOn(console, 'log').mockImplementation(() => {}));

/**
 * Reads the session anew at each call, so a test that signs in somebody else between two pushes
 * sends the second one as them. The cycle's token is ended in `finally`, also when the push
 * throws, so that no cycle stays open for the next call.
 */
async function push() {
  const token = beginUnsettledCycle();
  const session = await readActiveAuthSessionContext();
  try {
    return await pushOutbox({
      trigger: 'manual',
      userRequested: true,
      session,
      signal: new AbortController().signal,
      token,
    });
  } finally {
    endUnsettledCycle(token);
  }
}

/**
 * Uses the payload's own id for the record, or makes one, so `entity_id` and the payload's `id`
 * agree. `fields` is spread last and can replace a default, such as the operation, the author or
 * the retry reason.
 */
const queue = (entity_type: string, payload: object, fields: object = {}) => {
  const id = 'id' in payload ? String(payload.id) : newId();
  return queueRow({
    entity_type,
    entity_id: id,
    operation: 'create',
    payload: { id, store_id: storeId, ...payload },
    created_by_user_id: cashier.id,
    ...fields,
  });
};

/**
 * Table and column names go into the SQL as they are; only the values are bound. Columns and
 * values come from the same object, so their order matches.
 */
async function insert(table: string, row: Record<string, SqlValue>): Promise<void> {
  const columns = Object.keys(row);
  const sql = `INSERT INTO ${table} (${columns.join(', ')}) VALUES (${columns.map(() => '?').join(', ')})`;
  await (await getLocalDb()).runAsync(sql, Object.values(row));
}

/**
 * Gives null when there is no such row, which the customer tests use to show that a record is
 * gone.
 */
async function read(table: string, id: string) {
  return (await getLocalDb()).getFirstAsync(`SELECT * FROM ${table} WHERE id = ?`, [id]);
}

/**
 * Leaves what a sale made offline leaves: two unsynced local records and one queue row that
 * carries the sale, its item and its stock movement together. For a quantity of 2 the total is
 * twice the price of COCOA and the movement is -2. The queue row's `entity_id` has the outlet's id
 * in front; the local records have the bare sale id.
 */
async function sell(quantity: number): Promise<{ saleId: string; rowId: string }> {
  const saleId = newId();
  await insert('transactions', { id: saleId, store_id: storeId, synced: 0, upload_intent: 1 });
  await insert('sales', { id: saleId, store_id: storeId, synced: 0 });
  const rowId = await queueRow({
    entity_type: 'transactions',
    entity_id: `${storeId}:${saleId}`,
    operation: 'create',
    created_by_user_id: cashier.id,
    payload: {
      transaction: { id: saleId, store_id: storeId, cashier_id: cashier.id, total_cents: COCOA.price * quantity },
      items: [{ id: newId(), product_id: COCOA.id, quantity, unit_price_cents: COCOA.price }],
      adjustments: [{ adjustment_id: newId(), store_id: storeId, product_id: COCOA.id, quantity_change: -quantity }],
    },
  });
  return { saleId, rowId };
}

/**
 * Only queues the movement; the local stock tables stay as the test set them. A negative change
 * takes goods out. `fields` can also replace the `entity_id`, as the test with the bare product id
 * does.
 */
const move = (productId: string, quantity_change: number, fields: object = {}) =>
  queueRow({
    entity_type: 'inventory',
    entity_id: `${storeId}:${productId}`,
    operation: 'create',
    created_by_user_id: cashier.id,
    payload: { store_id: storeId, product_id: productId, quantity_change, adjustment_type: 'sale' },
    ...fields,
  });

describe('a sale made offline', () => {
  it('stays unsent when the answer leaves it out', async () => {
    const { saleId, rowId } = await sell(1);
    // A successful status with no results says nothing about the row. Taking it as accepted would
    // lose the sale, so both the row and the local record must stay unsynced until the second push
    // delivers them.
    server().faults.next('/sync/push', { kind: 'status', status: 200, body: { results: [] } });
    await push();
    expect((await readRow(rowId))?.sync_status).not.toBe('synced');
    expect(await read('transactions', saleId)).toMatchObject({ synced: 0 });
    await push();
    expect(server().store.get('sales', saleId)).toBeDefined();
  });

  it('reaches the server once, also when the answer gets lost', async () => {
    const { saleId, rowId } = await sell(2);
    // The server does its work, but the till never hears of it.
    server().faults.next('/sync/push', { kind: 'answer-lost' });
    expect(await push()).toMatchObject({ succeeded: 0, failed: 0, failure: expect.any(Error) });
    // A lost answer isn't a refusal: the row goes back to pending and the attempt isn't counted
    // against it.
    expect(await readRow(rowId)).toMatchObject({ sync_status: 'pending', push_attempts: 0 });

    expect(await push()).toMatchObject({ processed: 1, succeeded: 1, failure: null });
    expect(await readRow(rowId)).toMatchObject({ sync_status: 'synced' });
    expect(await read('transactions', saleId)).toMatchObject({ synced: 1, upload_intent: 0 });
    expect(await read('sales', saleId)).toMatchObject({ synced: 1 });
    // The same row was sent twice, yet the server holds one sale.
    expect(server().store.ofOutlet('sales', storeId)).toHaveLength(1);
    // The first answer, with the stock after the sale, never arrived.
    expect(await readStockReloadOwed(await getLocalDb(), storeId)).not.toBeNull();
  });

  it('is not held up by a row that the server can’t save', async () => {
    server().refusals.next('customers', { code: '42703', error: 'column "x" does not exist' });
    const stuck = await queue('customers', { name: 'Yaw' });
    const { rowId } = await sell(1);
    // Each row is settled by its own result, so a refused customer leaves the sale alone. Both
    // were processed, one failed, and `failure` stays null because the request itself was
    // answered.
    expect(await push()).toMatchObject({ processed: 2, succeeded: 1, failed: 1, failure: null });
    expect((await readRow(rowId))?.sync_status).toBe('synced');
    expect(await readRow(stuck)).toMatchObject({ sync_status: 'failed', retry_policy_reason: 'server_fault' });
  });
});

describe('stock', () => {
  beforeEach(() => {
    server().store.change({}, (write) => write.put('store_members', { id: cashier.memberId, role: 'supervisor' }));
  });

  it('takes the server’s figure with what is still unsent on top', async () => {
    await insert('inventory_locations', { id: floorId, store_id: storeId, code: 'floor' });
    await insert('products', { id: SUGAR.id, store_id: storeId, name: SUGAR.name, stock_quantity: 1 });
    await move(SUGAR.id, -5);
    // A row marked `gate_b_waiting` with a fresh conflict time is left out of the push. Later
    // tests use the same two fields to keep a change unsent.
    await move(SUGAR.id, -3, { retry_policy_reason: 'gate_b_waiting', last_conflict_at: new Date().toISOString() });
    await push();
    const balance = await (await getLocalDb()).getFirstAsync('SELECT quantity_base FROM inventory_balances');
    // The two figures differ on purpose. Were the server's stock 50, the sent movement would make
    // it 45, which the product shows; the balance also takes off the waiting 3 and shows 42. The
    // local 1 from before counts for neither.
    expect(balance?.quantity_base).toBe(SUGAR.stock - 5 - 3);
    expect((await read('products', SUGAR.id))?.stock_quantity).toBe(SUGAR.stock - 5);
  });

  it('is loaded again where the server repeats an answer that got lost', async () => {
    await insert('inventory', { product_id: SUGAR.id, store_id: storeId, quantity: 7 });
    await move(SUGAR.id, -5);
    server().faults.next('/sync/push', { kind: 'answer-lost' });
    await push();
    expect(await push()).toMatchObject({ succeeded: 1 });
    const db = await getLocalDb();
    // A repeated answer may carry an old figure, so the local 7 stays untouched and a reload is
    // noted as owed instead.
    expect(await db.getAllAsync('SELECT quantity FROM inventory')).toEqual([{ quantity: 7 }]);
    expect(await readStockReloadOwed(db, storeId)).not.toBeNull();
  });
});

describe('stock of a server that knows only the floor', () => {
  it('takes its total with what is still unsent on top', async () => {
    const inventory = { product_id: SUGAR.id, quantity: 40, version: 3 };
    // The second movement names the product without the outlet in front. Both must still end up in
    // the one inventory row of this outlet.
    const pushed = [await move(SUGAR.id, -5), await move(SUGAR.id, -1, { entity_id: SUGAR.id })];
    await move(SUGAR.id, -3, { retry_policy_reason: 'gate_b_waiting', last_conflict_at: new Date().toISOString() });
    const results = pushed.map((id) => ({ id, success: true, server_inventory: inventory }));
    server().faults.next('/sync/push', { kind: 'status', status: 200, body: { results } });
    expect(await push()).toMatchObject({ succeeded: 2 });
    const rows = await (await getLocalDb()).getAllAsync('SELECT store_id, quantity, version FROM inventory');
    // Both results carry the same total of 40, which already includes the two sent movements. Only
    // the waiting one is added: 40 - 3 = 37. Applying the total once for each result, or taking
    // off 5 and 1 again, would give a wrong figure.
    expect(rows).toEqual([{ store_id: storeId, quantity: 37, version: 3 }]);
  });
});

describe('a record that changed at the server', () => {
  it('merges a product’s edit with the newer one and sends it in the same cycle', async () => {
    const office = await signIn(server(), owner, { deviceId: 'office' });
    const edit = { id: newId(), entity_type: 'products', entity_id: COCOA.id, operation: 'update' };
    await office.push({
      ...edit,
      payload: { id: COCOA.id, price_cents: 5000, changed_fields: ['price_cents'], version: 1 },
    });
    // A plain cashier may not change a product, as the test of refusals below shows, so the edit
    // would be refused before any merge.
    server().store.change({}, (write) => write.put('store_members', { id: cashier.memberId, role: 'manager' }));

    // The payload holds an old price of 4500, but `changed_fields` names only the name. The merge
    // must go by that list, or the old price would overwrite the office's 5000.
    const payload = { id: COCOA.id, name: 'Cocoa tin', price_cents: 4500, changed_fields: ['name'], version: 1 };
    const rowId = await queue('products', payload, { operation: 'update' });
    // One row, processed twice: its first sending met the newer version, and the merged edit went
    // out again within the same push.
    expect(await push()).toMatchObject({ processed: 2, succeeded: 1, failed: 0 });
    for (const product of [server().store.get('products', COCOA.id), await read('products', COCOA.id)])
      expect(product).toMatchObject({ name: 'Cocoa tin', price_cents: 5000 });
    expect(await readRow(rowId)).toMatchObject({ sync_status: 'synced', conflict_resolution: 'rebase-product-intent' });
  });

  it('goes on showing a later price of its own that is still unsent', async () => {
    server().store.change({}, (write) => {
      write.put('products', { id: COCOA.id, price_cents: 6800 });
      write.put('store_members', { id: cashier.memberId, role: 'manager' });
    });
    await insert('products', { id: COCOA.id, store_id: storeId, name: 'Cocoa', price_cents: 4800 });
    const price = (price_cents: number) => ({ id: COCOA.id, price_cents, changed_fields: ['price_cents'], version: 1 });
    const earlier = await queue('products', price(1900), { operation: 'update' });
    const waiting = { retry_policy_reason: 'gate_b_waiting', last_conflict_at: new Date().toISOString() };
    // This later change is the one the user sees locally. Settling the earlier row must not put
    // 1900 or the server's 6800 in its place.
    await queue('products', price(4800), { operation: 'update', ...waiting });
    await push();
    expect(await readRow(earlier)).toMatchObject({ conflict_resolution: 'rebase-product-intent' });
    expect(await read('products', COCOA.id)).toMatchObject({ price_cents: 4800 });
  });

  it('moves everything to the customer that the outlet knew already', async () => {
    const twin = newId();
    await insert('customers', { id: twin, store_id: storeId, name: 'Adwoa', phone: '0240000099' });
    await insert('sales', { id: 'sale-1', store_id: storeId, customer_id: twin });
    await queue('customers', { id: twin, name: 'Adwoa', phone: '0240000099' });
    // The same customer is queued twice, so two answers point to the customer who stays. The
    // second finds the move done already, and the user gets a single notice.
    await queue('customers', { id: twin, name: 'Adwoa', phone: '0240000099' });
    await push();
    expect(await read('customers', twin)).toBeNull();
    expect(await read('customers', customerId)).toMatchObject({ name: 'Adwoa Sarpong' });
    expect(await read('sales', 'sale-1')).toMatchObject({ customer_id: customerId });
    expect(useNoticeStore.getState().notices).toHaveLength(1);
  });

  it('takes nothing of that customer from a repeated answer, which may be old', async () => {
    const twin = newId();
    await insert('customers', { id: twin, store_id: storeId, name: 'Adwoa', phone: '0240000099' });
    await queue('customers', { id: twin, name: 'Adwoa', phone: '0240000099' });
    server().faults.next('/sync/push', { kind: 'answer-lost' });
    await push();
    // Inserted between the lost answer and its repetition, so the balance of 700 is newer than
    // what the repeated answer was made from. The twin still goes, but this record keeps its
    // figure.
    await insert('customers', { id: customerId, store_id: storeId, name: 'Adwoa Sarpong', credit_balance_cents: 700 });
    await push();
    expect(await read('customers', twin)).toBeNull();
    expect(await read('customers', customerId)).toMatchObject({ credit_balance_cents: 700 });
  });

  it('leaves that customer as they were last changed here, while that is unsent', async () => {
    await insert('customers', { id: customerId, store_id: storeId, name: 'Mrs Sarpong' });
    // A failed row counts as unsent too: the name was changed here and the server doesn't have it,
    // so its record must not overwrite it.
    const stopped = { operation: 'update', sync_status: 'failed', retry_policy_reason: 'non_retriable' };
    await queue('customers', { id: customerId, name: 'Mrs Sarpong' }, stopped);
    const twin = newId();
    await insert('customers', { id: twin, store_id: storeId, name: 'Adwoa', phone: '0240000099' });
    await queue('customers', { id: twin, name: 'Adwoa', phone: '0240000099' });
    await push();
    expect(await read('customers', twin)).toBeNull();
    expect(await read('customers', customerId)).toMatchObject({ name: 'Mrs Sarpong' });
  });

  it('leaves that customer’s balance alone while money that moved it is unsent', async () => {
    await insert('customers', { id: customerId, store_id: storeId, name: 'Adwoa', credit_balance_cents: 1234 });
    const waiting = { retry_policy_reason: 'gate_b_waiting', last_conflict_at: new Date().toISOString() };
    await queue('credit_transactions', { id: newId(), customer_id: customerId, amount_cents: 1234 }, waiting);
    await queue('customers', { id: newId(), name: 'Adwoa', phone: '0240000099' });
    // Only the new customer was sent. The server's record of the one who stays doesn't include the
    // waiting 1234 yet, so taking its balance would make that money vanish from the till's view.
    expect(await push()).toMatchObject({ processed: 1, succeeded: 1 });
    expect(await read('customers', customerId)).toMatchObject({ credit_balance_cents: 1234 });
  });

  it('moves everything too when only the saved row names the customer who stays', async () => {
    const twin = newId();
    await insert('customers', { id: twin, store_id: storeId, name: 'Adwoa' });
    const rowId = await queue('customers', { id: twin, name: 'Adwoa' });
    // Nothing in this answer speaks of a merge. The saved row's id differs from the one that was
    // sent, and that alone must move the twin's records over.
    const row = { id: customerId, store_id: storeId, name: 'Adwoa Sarpong', version: 4 };
    const body = { results: [{ id: rowId, success: true, row }] };
    server().faults.next('/sync/push', { kind: 'status', status: 200, body });
    await push();
    expect([await read('customers', twin), (await read('customers', customerId))?.version]).toEqual([null, 4]);
  });

  it('learns the version that its own change was given', async () => {
    const id = newId();
    await insert('customers', { id, store_id: storeId, name: 'Yaw', created_by: 'me' });
    await queue('customers', { id, name: 'Yaw' });
    await push();
    // `created_by` shows that the answer is merged into the local record and doesn't replace it.
    expect(await read('customers', id)).toMatchObject({ version: 1, created_by: 'me' });
  });
});

describe('a change that waits', () => {
  it('goes when its author signs in', async () => {
    const rowId = await queue('customers', { name: 'Yaw' }, { created_by_user_id: owner.id });
    // Looked at, but neither accepted nor refused: a change goes out only under its author's
    // sign-in. The next push doesn't even pick it up.
    expect(await push()).toMatchObject({ processed: 1, succeeded: 0, failed: 0 });
    expect(await readRow(rowId)).toMatchObject({ sync_status: 'pending', retry_policy_reason: 'gate_b_waiting' });
    expect(await push()).toMatchObject({ processed: 0 });

    await authService.login({ phone: owner.phone, passcode: owner.passcode });
    // A push needs an open outlet as well as a token: `PushSession` fails its check before a batch
    // while no outlet is open.
    await rememberOpenStore(storeId);
    expect(await push()).toMatchObject({ succeeded: 1 });
  });

  it('waits for its own outlet, or for its payment', async () => {
    server().refusals.next('customers', { reason: 'store_session_mismatch', retriable: true, error: 'Not here' });
    const elsewhere = await queue('customers', { name: 'Yaw' });
    const share = { customer_id: customerId, credit_transaction_id: newId(), sale_id: newId(), amount_cents: 100 };
    const early = await queue('payment_allocations', share);
    // `share` has no id, so this is a second, separate share. Its reason marks a retry that a
    // person asked for, and `waitForPaymentOrOrder` then parks it for review at once instead of
    // waiting again. That is the one failure counted below; the other two rows wait.
    const again = await queue('payment_allocations', share, { retry_policy_reason: ALLOCATION_MANUAL_RETRY_REASON });
    expect(await push()).toMatchObject({ processed: 3, succeeded: 0, failed: 1 });
    const reasons = await Promise.all(
      [elsewhere, early, again].map(async (id) => (await readRow(id))?.retry_policy_reason),
    );
    expect(reasons).toEqual(['store_session_mismatch', 'allocation_parent_wait', 'needs_review']);
  });

  it('waits for an owner or manager behind the decision about a lost payment', async () => {
    const share = { id: newId(), customer_id: customerId, credit_transaction_id: newId(), amount_cents: 100 };
    const rowId = await queue('payment_allocations', share, {
      sync_status: 'failed',
      last_error: ALLOCATION_PARENT_REVIEW_MESSAGE,
    });
    // The decision is the owner's, but the cashier stays signed in and sends it. The server can't
    // take the cashier's word for who decided.
    const decide = () =>
      syncService.resolveOrphanPayment(rowId, 'keep_as_credit', { role: gate('owner'), userId: owner.id });
    await decide();
    await push();
    expect(await readRow(rowId)).toMatchObject({ last_error: ALLOCATION_DECIDER_NEEDED_MESSAGE });

    // Signs in beside the till's own session, only to fetch the token that vouches for the owner.
    // Once it is saved, the same decision has to be made again before it can go out.
    const office = await signIn(server(), owner);
    const { outbox_author_token: token } = await office.get(`/stores/${storeId}/bootstrap`);
    await saveOutboxAuthorToken(storeId, owner.id, token);
    await decide();
    expect(await push()).toMatchObject({ succeeded: 1 });
    const saved = server().store.get('payment_allocations', share.id);
    expect(saved).toMatchObject({ status: 'reversed' });
    // The token proves who decided and must not end up in the saved record.
    expect(JSON.stringify(saved)).not.toContain(token);
  });

  it('outlives the access of the one who sends it', async () => {
    const rowId = await queue('customers', { name: 'Yaw' });
    const answer = {
      results: [{ id: rowId, success: false, reason: 'after_revoke' }],
      drain_only: true,
      cutoff_at: new Date(Date.now() + 60_000).toISOString(),
    };
    server().faults.next('/sync/push', { kind: 'status', status: 200, body: answer });
    // Losing access doesn't make the change wrong, so it isn't counted as failed and stays
    // pending. The cutoff reaches the caller unchanged, by way of `readStanding`.
    expect(await push()).toMatchObject({ failed: 0, membershipCutoffAt: answer.cutoff_at });
    expect(await readRow(rowId)).toMatchObject({ sync_status: 'pending', retry_policy_reason: 'auth_required' });
  });
});

describe('a refusal', () => {
  it('stops each change in its own way', async () => {
    const product = await queue('products', { id: COCOA.id, price_cents: 1 }, { operation: 'update' });
    const limited = await queue('credit_transactions', { customer_id: customerId, type: 'debit', amount_cents: 5 });
    // The blank error forces the till to find its own words, since the text expected below can't
    // come from the server.
    server().refusals.next('credit_transactions', { code: 'CREDIT_LIMIT', error: ' ' });
    // The till has switched the walk-in customer off already. The server refuses that removal, so
    // the row is closed in the server's favour and `is_active` goes back to 1.
    await insert('customers', { id: walkInId, store_id: storeId, name: 'Walk-in', is_default: 1, is_active: 0 });
    const removal = await queue('customers', { id: walkInId, is_active: 0 }, { operation: 'update' });
    await push();
    expect(await readRow(product)).toMatchObject({
      retry_policy_reason: 'non_retriable',
      last_error: 'Your role does not allow this change.',
    });
    expect(await readRow(limited)).toMatchObject({
      retry_policy_reason: 'needs_review',
      last_error: expect.stringContaining('over the credit limit'),
    });
    expect(await readRow(removal)).toMatchObject({ sync_status: 'synced', conflict_resolution: 'server_wins' });
    expect(await read('customers', walkInId)).toMatchObject({ is_active: 1 });
  });

  it('of an id that an older version made up gives the record a proper one', async () => {
    const placeholder = 'local-1700000000-9af';
    await insert('credit_transactions', {
      id: placeholder,
      customer_id: customerId,
      type: 'payment',
      amount_cents: -5,
    });
    const payload = { id: placeholder, customer_id: customerId, type: 'payment', amount_cents: -5 };
    const rowId = await queue('credit_transactions', payload);
    await push();
    // The refusal costs a cycle but not the change: the row is pending again under a new id. That
    // id is worked out from the placeholder, so the test can compute the same one, and the second
    // push is accepted.
    expect(await readRow(rowId)).toMatchObject({
      sync_status: 'pending',
      entity_id: uuidForLocalPlaceholder(placeholder),
    });
    expect(await push()).toMatchObject({ succeeded: 1 });
  });
});
