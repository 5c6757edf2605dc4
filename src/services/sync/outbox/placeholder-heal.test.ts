/*
 * Runs the heal of placeholder ids against a test database and checks both sides of it, the record
 * tables and the sync queue. A test writes rows under placeholders or plain ids, calls the heal,
 * then reads back what the tables and the queued changes hold. The expected UUIDs come from the
 * function that the heal itself uses, so the tests fix where an id is replaced, not what the new
 * one looks like. Two tests heal once more at the end, because a second pass must find nothing
 * left to do.
 */
import { beforeEach, describe, expect, it } from 'vitest';
import { getLocalDb, type LocalDb } from '@/db';
import { withDbTransaction } from '@/db/db-queue';
import { useTestDb } from '@/db/testing';
import { uuidForLocalPlaceholder } from '@/lib/sync/outbox/sync-ids';
import { healLocalPlaceholderIds } from './placeholder-heal';
import { queueRow, readRow } from './testing';

useTestDb();

const SALE = 'local-1700000000-5a1e';
/**
 * Upper case on purpose: LIKE 'local-%' in SQLite ignores the case of ASCII letters, so this one
 * is collected too.
 */
const PAYMENT = 'LOCAL-1700000001-9AF';
const ENTRY = 'local-1700000002-7';
const [sale, payment, entry] = [SALE, PAYMENT, ENTRY].map(uuidForLocalPlaceholder);

let db: LocalDb;
beforeEach(async () => {
  db = await getLocalDb();
});

it('changes nothing where all ids are sound', async () => {
  await db.runAsync("INSERT INTO sales (id) VALUES ('s1')");
  // Neither text counts. 'local-hero' begins like a placeholder but isn't one, and 'local-1-a' is
  // the name of a member, while the search looks at values alone.
  await queueRow({ entity_type: 'credit_transactions', payload: { note: 'local-hero', 'local-1-a': 1 } });
  expect(await healLocalPlaceholderIds()).toEqual({ rewritten: 0, requeued: 0 });
});

it('gives every record its UUID wherever it is named', async () => {
  await db.execAsync(`
    INSERT INTO transactions (id) VALUES ('${SALE}');
    INSERT INTO transaction_items (id, transaction_id) VALUES ('i1', '${SALE}');
    INSERT INTO payments (id, transaction_id) VALUES ('p1', '${SALE}');
    INSERT INTO receipts (id, transaction_id) VALUES ('r1', '${SALE}');
    INSERT INTO payment_allocations (id, credit_transaction_id, sale_id) VALUES ('a1', '${PAYMENT}', '${SALE}');
    INSERT INTO credit_transactions (id, transaction_id) VALUES ('${ENTRY}', NULL)`);
  // Only what follows the last colon of the entity id is renamed, so the outlet stays in front. In
  // the payload a text must be a placeholder as a whole, which is why the note keeps the old id.
  const saleRow = await queueRow({
    entity_type: 'transactions',
    entity_id: `store-a:${SALE}`,
    payload: { transaction: { id: SALE }, items: [{ transaction_id: SALE }], note: `see ${SALE}` },
    sync_status: 'failed',
    push_attempts: 4,
    last_error: 'x',
  });
  // The payload can't be parsed, so its text must stay as it is while the entity id is still
  // healed.
  const brokenRow = await queueRow({ entity_type: 'credit_transactions', entity_id: ENTRY, payload: '{half' });
  // Names the sale as well, but its type isn't among those the heal reads, so its attempts aren't
  // reset.
  const customerRow = await queueRow({ payload: { last_sale: SALE }, push_attempts: 4 });

  // Seven counts changed columns, not records: the ids of the sale and the entry, two columns of
  // the allocation, and one each in items, payments and receipts. The two requeued are the sale's
  // row and the broken one.
  expect(await healLocalPlaceholderIds()).toEqual({ rewritten: 7, requeued: 2 });
  for (const table of ['transaction_items', 'payments', 'receipts']) {
    expect(await db.getFirstAsync(`SELECT transaction_id FROM ${table}`), table).toEqual({ transaction_id: sale });
  }
  expect(await db.getFirstAsync('SELECT credit_transaction_id, sale_id FROM payment_allocations')).toEqual({
    credit_transaction_id: payment,
    sale_id: sale,
  });
  const healed = await readRow(saleRow);
  expect(healed).toMatchObject({
    entity_id: `store-a:${sale}`,
    sync_status: 'pending',
    push_attempts: 0,
    last_error: null,
  });
  expect(JSON.parse(healed?.payload ?? '')).toEqual({
    transaction: { id: sale },
    items: [{ transaction_id: sale }],
    note: `see ${SALE}`,
  });
  expect(await readRow(brokenRow)).toMatchObject({ entity_id: entry, payload: '{half' });
  expect(await readRow(customerRow)).toMatchObject({ push_attempts: 4 });
  expect(await healLocalPlaceholderIds()).toEqual({ rewritten: 0, requeued: 0 });
});

it('keeps one of each where a record stands under its UUID already', async () => {
  // The different totals show which copy survives: the rename skips an id that is taken, and the
  // leftover row is deleted.
  await db.execAsync(`
    INSERT INTO transactions (id, total_cents) VALUES ('${SALE}', 1), ('${sale}', 2);
    INSERT INTO transaction_items (id, transaction_id) VALUES ('old', '${SALE}'), ('online', '${sale}');
    INSERT INTO sale_items (id, sale_id) VALUES ('only here', '${SALE}');
    INSERT INTO payments (id, transaction_id) VALUES ('old', '${SALE}'), ('online', '${sale}'), ('unsent', '${SALE}');
    INSERT INTO sale_allocation_paid_marks (sale_id) VALUES ('${SALE}'), ('${sale}');
    INSERT INTO credit_transactions (id) VALUES ('${ENTRY}'), ('${entry}'), ('${PAYMENT}')`);
  // An open queue row protects the payment 'unsent' from being dropped as a double. 'old' has none
  // and goes, since payments exist under the UUID too.
  await queueRow({ entity_type: 'payments', entity_id: 'unsent' });
  const entryRow = await queueRow({ entity_type: 'credit_transactions', entity_id: ENTRY, sync_status: 'failed' });
  const stockRow = await queueRow({ entity_type: 'inventory', payload: { reference_id: SALE } });
  await healLocalPlaceholderIds();

  const ids = async (from: string) => (await db.getAllAsync(`SELECT id FROM ${from}`)).map(({ id }) => id).sort();
  expect(await db.getAllAsync('SELECT id, total_cents FROM transactions')).toEqual([{ id: sale, total_cents: 2 }]);
  expect(await ids('transaction_items')).toEqual(['online']);
  // No sale item stands under the UUID yet, so this one is no double and moves along.
  expect(await ids(`sale_items WHERE sale_id = '${sale}'`)).toEqual(['only here']);
  expect(await ids(`payments WHERE transaction_id = '${sale}'`)).toEqual(['online', 'unsent']);
  expect(await ids('credit_transactions')).toEqual([entry, payment].sort());
  expect(await readRow(entryRow)).toMatchObject({ entity_id: entry, sync_status: 'pending' });
  expect(await readRow(stockRow)).toMatchObject({ payload: JSON.stringify({ reference_id: sale }) });
  expect(await healLocalPlaceholderIds()).toEqual({ rewritten: 0, requeued: 0 });
});

describe('a payment’s share on the earlier balance', () => {
  const share = { entity_type: 'payment_allocations', payload: { sale_id: '__earlier_balance__', amount_cents: 5 } };

  it('moves to its own table, and so does its queued change', async () => {
    await db.runAsync(
      "INSERT INTO payment_allocations (id, credit_transaction_id, sale_id, amount_cents) VALUES ('a1', 'p1', '__earlier_balance__', 5)",
    );
    const id = await queueRow({ ...share, entity_id: 'a1', sync_status: 'failed' });
    // No id is a placeholder here; the one rewritten is the moved share.
    expect(await healLocalPlaceholderIds()).toEqual({ rewritten: 1, requeued: 1 });
    expect(await db.getAllAsync('SELECT id, amount_cents, version FROM payment_balance_allocations')).toEqual([
      { id: 'a1', amount_cents: 5, version: 1 },
    ]);
    expect(await db.getAllAsync('SELECT 1 FROM payment_allocations')).toEqual([]);
    expect(await readRow(id)).toMatchObject({
      entity_type: 'payment_balance_allocations',
      payload: '{"amount_cents":5}',
      sync_status: 'pending',
    });
  });

  // The twin is found by its id or by its payment. The second case works only because ids are
  // renamed before shares are moved: until then the two payments have different names.
  it.each([
    ['for the same payment', 'p1', 'b1', 'p1'],
    ['for that payment under its UUID', PAYMENT, 'b1', payment],
    ['under the same id', 'p1', 'a1', 'p2'],
  ])('goes when it stands there already %s', async (_how, ownPayment, twinId, twinPayment) => {
    await db.execAsync(`
      INSERT INTO payment_allocations (id, credit_transaction_id, sale_id) VALUES ('a1', '${ownPayment}', '__earlier_balance__');
      INSERT INTO payment_balance_allocations (id, credit_transaction_id) VALUES ('${twinId}', '${twinPayment}')`);
    const id = await queueRow({ ...share, entity_id: 'a1' });
    await healLocalPlaceholderIds();
    expect(await db.getAllAsync('SELECT id FROM payment_balance_allocations')).toEqual([{ id: twinId }]);
    // The share was dropped for its twin, so its queued change is closed and not sent.
    expect(await readRow(id)).toMatchObject({ sync_status: 'synced' });
  });
});

it('is undone with the transaction that it joins', async () => {
  await db.runAsync('INSERT INTO sales (id) VALUES (?)', [SALE]);
  const choice = withDbTransaction(async (_db, tx) => {
    // The token makes the heal part of the outer transaction. With a commit of its own, the UUID
    // would outlast the error.
    expect(await healLocalPlaceholderIds(tx)).toMatchObject({ rewritten: 1 });
    throw new Error('changed his mind');
  });
  await expect(choice).rejects.toThrow('changed his mind');
  expect(await db.getFirstAsync('SELECT id FROM sales')).toEqual({ id: SALE });
});
