/*
 * Records sales in a local test database without an outbox row, and checks that they are queued
 * again and reach the server. The sweep is run directly, through the outbox upkeep and as part of
 * a whole sync cycle. The modules under test keep their state from one test to the next, so each
 * test either forces the sweep or relies on what the ones before it have left.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { getLocalDb } from '@/db';
import { newId } from '@/lib/ids';
import { withSignedInCashier } from '@/services/session/testing';
import { TINY } from '../../../../../server/testing';
import { runSyncCycle } from '../engine';
import { insertRow, readRows } from '../pull/testing';
import { hasSweptOrphanedLocalWrites, sweepOrphanedLocalWrites } from './outbox-sweep';
import { tidyOutbox } from './outbox-upkeep';

const { storeId, cashier, products } = TINY;
const server = withSignedInCashier();
beforeEach(() => void vi.spyOn(console, 'log').mockImplementation(() => {}));

/** A sale that the till recorded, and whose outbox row is gone. */
async function loseSale(fields: Record<string, string | number> = {}): Promise<string> {
  const id = newId();
  // With upload_intent at 1 the sweep may queue the sale again; a test that sets it to 0 gets a
  // sale that is only counted.
  await insertRow('transactions', {
    id,
    store_id: storeId,
    cashier_id: cashier.id,
    total_cents: 4500,
    payment_method: 'cash',
    payment_status: 'completed',
    synced: 0,
    upload_intent: 1,
    created_at: new Date().toISOString(),
    ...fields,
  });
  const line = { product_id: products[0].id, product_name: 'Cocoa', quantity: 1, unit_price_cents: 4500 };
  await insertRow('transaction_items', { id: newId(), transaction_id: id, ...line });
  return id;
}

// First in this file: the outbox is looked through at the first cycle of a run.
it('goes on in the next cycles while sales are left, and not only after a restart', async () => {
  // One sale more than the 25 that a pass takes, so that the last one has to wait for another
  // cycle.
  for (let sale = 0; sale < 26; sale += 1) await loseSale();
  const queuedAfterNextCycle = async () => {
    await tidyOutbox({ session: { storeId, userId: cashier.id, tokenIat: null } });
    return (await readRows('SELECT id FROM sync_queue')).length;
  };
  const db = await getLocalDb();
  // While the trigger stands, each insert into the outbox fails. The cycle then reports 25 failed
  // sales, and that is what makes the next one look again.
  await db.execAsync("CREATE TRIGGER refusing BEFORE INSERT ON sync_queue BEGIN SELECT RAISE(ABORT, 'full'); END");
  expect(await queuedAfterNextCycle()).toBe(0);
  await db.execAsync('DROP TRIGGER refusing');
  // The first cycle queues 25 sales and defers one, the second adds that one: 25 + 1 = 26. The
  // elements are awaited from left to right, so the cycles don't overlap.
  expect([await queuedAfterNextCycle(), await queuedAfterNextCycle()]).toEqual([25, 26]);
});

it('sends sales whose outbox row was lost, and keeps their lines single', async () => {
  const saleId = await loseSale();
  // The second call arrives while the first pass is still running and joins it. Both get the very
  // same report object, and the sale is queued once.
  const [first, second] = await Promise.all([1, 2].map(() => sweepOrphanedLocalWrites({ force: true })));
  expect(first).toEqual({ scanned: 1, requeued: 1, failed: 0, unconfirmed: 0, deferred: 0 });
  expect(second).toBe(first);
  expect(hasSweptOrphanedLocalWrites()).toBe(true);
  expect(await runSyncCycle('manual')).toMatchObject({ status: 'success', succeeded: 1 });
  expect(server().store.get('sales', saleId)).toMatchObject({ idempotency_key: saleId, total_cents: 4500 });

  // The sale comes back with the server's changes.
  expect(await readRows('SELECT synced, upload_intent FROM transactions')).toEqual([{ synced: 1, upload_intent: 0 }]);
  expect(await readRows('SELECT id FROM transaction_items')).toHaveLength(1);
  expect(await readRows('SELECT id FROM sale_items WHERE deleted_at IS NULL')).toHaveLength(1);
});

it('leaves alone what it can’t be sure of, and takes the oldest first', async () => {
  // Thirty sales, with hours 10 to 39. The times are sorted as text, so it doesn't matter that a
  // day has no hour 39.
  for (let hour = 10; hour < 40; hour += 1) await loseSale({ created_at: `2026-03-05T${hour}` });
  await loseSale({ upload_intent: 0 });
  await loseSale({ deleted_at: '2026-03-05' });
  const report = await sweepOrphanedLocalWrites({ force: true });
  // The search reads at most 26 rows, so deferred is 1 although five sales are left. The sale
  // without intent is the unconfirmed one, and the deleted sale appears in no count.
  expect(report).toEqual({ scanned: 25, requeued: 25, failed: 0, unconfirmed: 1, deferred: 1 });
  const waiting = `SELECT created_at FROM transactions WHERE upload_intent = 1 AND deleted_at IS NULL
    AND store_id || ':' || id NOT IN (SELECT entity_id FROM sync_queue) ORDER BY created_at`;
  // Hours 10 to 34 have been queued, which leaves hour 35 as the oldest.
  expect((await readRows(waiting))[0]).toEqual({ created_at: '2026-03-05T35' });
  // A sweep has already run, so without force the answer is an empty report and the five sales go
  // on waiting.
  expect(await sweepOrphanedLocalWrites()).toMatchObject({ scanned: 0 });
  expect(await sweepOrphanedLocalWrites({ force: true })).toMatchObject({ requeued: 5 });
});
