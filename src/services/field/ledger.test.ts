/*
 * Checks `readFieldLedger` against rows put straight into the local database: three small helpers
 * insert visits, sales and payments with shared defaults. The first test builds one growing story,
 * in which later expectations depend on rows inserted earlier, so its steps can't be reordered.
 * The second asks SQLite for its query plan, to keep the search for a day on an index.
 */
import { expect, it } from 'vitest';
import { withLocalDb } from '@/db';
import { fieldLedgerKindCounts, fieldLedgerMeta, fieldTakingsOf } from '@/lib/field/ledger-lines';
import { checkoutLedgerRowId } from '@/lib/sales/recording/ledger-rows';
import { withSignedInCashier } from '@/services/session/testing';
import { insertRow } from '@/services/sync/background-sync/pull/testing';
import { TINY } from '../../../server/testing';
import { readFieldLedger } from './ledger';

const { storeId, rep } = TINY;
withSignedInCashier();

/**
 * `more` is spread last, so a test overrides any default, here the rep or the status.
 */
const visit = (id: string, started_at: string, more = {}) =>
  insertRow('agent_visits', {
    ...{ id, started_at, store_id: storeId, agent_user_id: rep.id, customer_id: 'ama', status: 'ended' },
    ...more,
  });
const sale = (id: string, visit_id: string | null, more = {}) =>
  insertRow('sales', {
    ...{ id, visit_id, store_id: storeId, customer_id: 'ama', total_cents: 6000, placed_at: '2025-03-10T09:05:00Z' },
    ...more,
  });
/**
 * Payments are stored as negative amounts and belong to visit `v2` unless told otherwise; the
 * ledger shows them as positive.
 */
const money = (id: string, more = {}) =>
  insertRow('credit_transactions', {
    ...{ id, store_id: storeId, customer_id: 'ama', visit_id: 'v2', amount_cents: -5000, type: 'payment' },
    ...{ created_at: '2025-03-10T09:10:00Z', ...more },
  });

it('lists a day’s visits with what they brought, and reads further back only when asked', async () => {
  await insertRow('customers', { id: 'ama', store_id: storeId, name: 'Ama Stores' });
  await visit('v1', '2025-03-08T10:00:00Z', { unproductive_reason: 'owner_absent' });
  await visit('v2', '2025-03-10T09:00:00Z', { unproductive_reason: 'other' });
  // Cancelled, so it adds no stop to 10 March, and the colleague has no day at all further down.
  await visit('v3', '2025-03-10T11:00:00Z', { agent_user_id: 'colleague', status: 'cancelled' });
  await sale('van', 'v2');
  await sale('booked', 'v2', { total_cents: 20_000, metadata: '{"fulfillment_mode":"deliver_later"}' });
  // Without a visit a sale is no rep's work, so its 6000 must not show up in the amounts below.
  await sale('at the till', null);
  await money('old debt');
  // Cash for more than the van sale: what it cleared of older debts names that sale too.
  await money(checkoutLedgerRowId('van', 'debt-cleared'), { transaction_id: 'van', amount_cents: -700 });
  // Paid on the same visit as the van sale it names, so it gets no line of its own: two
  // collections are expected from three payments.
  await money('cheque for the van sale', { type: 'cheque', transaction_id: 'van', cheque_details: '{}' });

  const newest = await readFieldLedger({ storeId });
  expect(newest.hasEarlier).toBe(true);
  expect(newest.days.map((day) => [day.date, fieldLedgerKindCounts(day.lines)])).toEqual([
    ['2025-03-10', { all: 5, van_sale: 1, booked_order: 1, collection: 2, stop: 1 }],
  ]);
  // `v2` carries a reason for selling nothing, yet a sale hangs on it, and the sale wins.
  const stop = newest.days[0]?.lines.find(({ kind }) => kind === 'stop');
  expect(fieldLedgerMeta(stop ?? never())).not.toContain('No-sale');
  const amounts = newest.days.flatMap((day) => day.lines.map((line) => line.amountCents));
  expect(amounts.sort((a, b) => a - b)).toEqual([0, 700, 5000, 6000, 20_000]);
  expect(fieldTakingsOf(newest.days[0]?.lines ?? [])).toMatchObject({ vanSaleCents: 6000, collectedCents: 5700 });
  // Collected before the rep left, and put on that visit's sale.
  await insertRow('payment_allocations', {
    ...{ id: 'share', credit_transaction_id: 'old debt', sale_id: 'van', amount_cents: 2000, status: 'applied' },
  });
  // 2000 of the 5000 now pays the van sale, which is already counted as sold: 5000 - 2000 + 700 =
  // 3700.
  const [day] = (await readFieldLedger({ storeId })).days;
  expect(fieldTakingsOf(day?.lines ?? [])).toMatchObject({ vanSaleCents: 6000, collectedCents: 3700 });

  const both = await readFieldLedger({ storeId, days: 2 });
  expect(both.days.map(({ date }) => date)).toEqual(['2025-03-10', '2025-03-08']);
  expect(fieldLedgerMeta(both.days[1]?.lines[0] ?? never())).toMatch(/No-sale · Owner absent$/);
  expect((await readFieldLedger({ storeId, agentUserId: 'colleague' })).days).toEqual([]);
  expect((await readFieldLedger({ storeId, visitId: 'v1' })).days[0]?.lines).toHaveLength(1);
  // A link to somebody else's visit.
  expect((await readFieldLedger({ storeId, visitId: 'v1', agentUserId: 'colleague' })).days).toEqual([]);
});

it('finds a day by its visits, however many sales there are', async () => {
  const plan = await withLocalDb((db) =>
    db.getAllAsync<{ detail: string }>(
      `EXPLAIN QUERY PLAN SELECT v.id FROM agent_visits v WHERE v.store_id = ? AND v.started_at < ?
       ORDER BY v.started_at DESC LIMIT 1`,
      [storeId, '2025'],
    ),
  );
  // Without this index the cost of finding a day would grow with the history.
  expect(plan.map(({ detail }) => detail).join()).toContain('idx_agent_visits_day');
});

/**
 * Returns `never`, so `?? never()` removes `undefined` from the type and a missing line fails the
 * test.
 */
const never = (): never => {
  throw new Error('There is no such line.');
};
