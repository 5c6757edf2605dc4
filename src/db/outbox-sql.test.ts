/*
 * Checks the outbox conditions against a real queue table, and the refusal rule as a plain
 * function. The tests on SQL put in rows with addRow, then ask either through matches, which runs
 * a bare condition, or through the exported query helpers. They share the db handle that is
 * fetched before each test.
 */
import { beforeEach, describe, expect, it } from 'vitest';
import { getLocalDb, type LocalDb } from './index';
import {
  hasOpenCreditOutboxForCustomerIn,
  hasStillSendingOutboxIn,
  isRefusedMoneyCreate,
  sqlOutboxStillSending,
  sqlStockOutboxStillSending,
  sqlUnresolvedMoneyVersionConflict,
  UNCONFIRMED_SAVED_ROW_MESSAGE,
} from './outbox-sql';
import { useTestDb } from './testing';

useTestDb();

let db: LocalDb;

beforeEach(async () => {
  db = await getLocalDb();
});

interface Row {
  type?: string;
  status?: string;
  reason?: string | null;
  attempts?: number | null;
  payload?: string;
  resolution?: string | null;
}

/**
 * The defaults describe a fresh row that still sends, so each case names just what differs. They
 * stand in for undefined and not for null: attempts null reaches the table as NULL and tests that
 * the condition reads it as 0.
 */
async function addRow({
  type = 'orders',
  status = 'pending',
  reason = null,
  attempts = 0,
  ...row
}: Row): Promise<void> {
  await db.runAsync(
    `INSERT INTO sync_queue (id, entity_type, entity_id, operation, payload, sync_status, retry_policy_reason,
       push_attempts, conflict_resolution) VALUES (hex(randomblob(8)), ?, 'e1', 'create', ?, ?, ?, ?, ?)`,
    [type, row.payload ?? null, status, reason, attempts, row.resolution ?? null],
  );
}

async function matches(condition: string): Promise<boolean> {
  // Compares with exactly 1, so a test must have added a single row. The alias queue lets a
  // condition be tried with or without a prefix.
  const row = await db.getFirstAsync<{ n: number }>(`SELECT COUNT(*) AS n FROM sync_queue queue WHERE ${condition}`);
  return row?.n === 1;
}

// The limit is 6 attempts: 5 still sends, 6 waits for a person. A row in processing counts as
// sending whatever its reason or attempts, as the case with 9 shows.
it.each([
  { row: { status: 'failed', attempts: 5 }, sends: true },
  { row: { status: 'failed', attempts: 6 }, sends: false },
  { row: { status: 'failed', attempts: null }, sends: true },
  { row: { status: 'pending', reason: 'needs_review' }, sends: false },
  { row: { status: 'pending', reason: 'non_retriable' }, sends: false },
  { row: { status: 'pending', reason: 'version_conflict' }, sends: true },
  { row: { status: 'processing', reason: 'needs_review', attempts: 9 }, sends: true },
  { row: { status: 'synced' }, sends: false },
])('a row still sends: $row → $sends', async ({ row, sends }) => {
  await addRow(row);
  expect(await matches(sqlOutboxStillSending('queue'))).toBe(sends);
  // Repeated and empty types are dropped before the query, and the scoped id beside the bare one
  // does no harm: 'e1' alone finds the row.
  expect(await hasStillSendingOutboxIn(db, ['orders', 'orders', ''], ['e1', 's1:e1'])).toBe(sends);
  // With no ids left the answer is false without a query.
  expect(await hasStillSendingOutboxIn(db, ['orders', ''], [])).toBe(false);
});

// Inventory rows count by their type, sales and cancellations when their payload holds an
// adjustment_id. Either way the row must still be sending, so inventory with 6 attempts doesn't
// count.
it.each([
  { row: { type: 'inventory' }, stock: true },
  { row: { type: 'inventory', attempts: 6 }, stock: false },
  { row: { type: 'transactions', payload: '{"adjustments":[{"adjustment_id":"a"}]}' }, stock: true },
  { row: { type: 'order_cancellations', payload: '{"adjustments":[{"adjustment_id":"a"}]}' }, stock: true },
  { row: { type: 'transactions', payload: '{"total":1}' }, stock: false },
])('a row changes stock: $row → $stock', async ({ row, stock }) => {
  await addRow(row);
  expect(await matches(sqlStockOutboxStillSending())).toBe(stock);
});

it("knows a customer's unsent money", async () => {
  await addRow({ type: 'credit_transactions', payload: '{"customer_id":"c1"}' });
  await addRow({ type: 'orders', payload: '{"customer_id":"c2"}' });
  const open = [];
  // The order for c2 is unsent too, but it isn't account money. An empty id is answered before any
  // query.
  for (const id of ['c1', 'c2', '']) open.push(await hasOpenCreditOutboxForCustomerIn(db, id));
  expect(open).toEqual([true, false, false]);
});

// A needs_review reason alone is not a conflict: conflict_resolution must say needs_review as
// well.
it.each([
  { row: { type: 'sales', status: 'failed', reason: 'version_conflict' }, open: true },
  { row: { type: 'sales', status: 'failed', reason: 'needs_review', resolution: 'needs_review' }, open: true },
  { row: { type: 'sales', status: 'failed', reason: 'needs_review' }, open: false },
  { row: { type: 'products', status: 'failed', reason: 'version_conflict' }, open: false },
])('a money conflict waits for a person: $row → $open', async ({ row, open }) => {
  await addRow(row);
  expect(await matches(sqlUnresolvedMoneyVersionConflict())).toBe(open);
});

describe('isRefusedMoneyCreate', () => {
  // The unconfirmed message is looked at first, so it outweighs a server copy, though not for a
  // kind without money. A cheque refused for another reason gives false because it is part of a
  // larger record. Words such as "duplicate key" mean that the server has the row.
  it.each([
    ['sales', 'INSERT', { lastError: 'ERROR: Duplicate key value' }, false],
    ['sales', 'INSERT', { lastError: 'Total must be positive' }, true],
    ['sales', 'create', {}, true],
    ['sales', 'update', {}, false],
    ['sales', 'create', { hasServerCopy: true }, false],
    ['sales', 'create', { retryPolicyReason: 'version_conflict' }, false],
    ['cheques', 'create', { lastError: UNCONFIRMED_SAVED_ROW_MESSAGE, hasServerCopy: true }, true],
    ['cheques', 'create', { lastError: 'Total must be positive' }, false],
    ['products', 'create', { lastError: UNCONFIRMED_SAVED_ROW_MESSAGE }, false],
  ])('%s %s %o → %s', (type, operation, facts, refused) => {
    expect(isRefusedMoneyCreate(type, operation, facts)).toBe(refused);
  });
});
