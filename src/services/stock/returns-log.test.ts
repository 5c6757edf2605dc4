/*
 * Checks the returns log from the stored rows up to its summaries: rows go in as SQL,
 * `queryReturnLines` reads them, and the builders group the lines by return and by product.
 */
import { expect, it } from 'vitest';
import { getLocalDb } from '@/db';
import { useTestDb } from '@/db/testing';
import { buildProductReturnSummaries, buildReturnLog, filterReturnLog } from '@/lib/stock/returns-log';
import { queryReturnLines } from './returns-log';

useTestDb();

it('lists each line of a standing return once, however often it is queued', async () => {
  const db = await getLocalDb();
  // Compared as plain text, `old` would come first, since its `T` ranks above the blank in the
  // time of `new`; the expected order needs both forms read as times. The last three are left out
  // by the mark in the notes, the status and the outlet. `new` has two queue rows, so a plain join
  // on the queue would count its lines twice.
  await db.execAsync(`
    INSERT INTO transactions (id, store_id, total_cents, payment_method, payment_status, notes, metadata, created_at) VALUES
      ('new', 's', -900, 'cash', 'completed', 'Return: Damaged', '{"type":"return"}', '2026-03-02 09:00:00'),
      ('old', 's', -100, 'card', 'completed', NULL, '{"type":"return"}', '2026-03-02T08:00:00.000Z'),
      ('refused', 's', -100, 'cash', 'completed', 'x [rejected: no]', '{"type":"return"}', '2026-03-03'),
      ('cancelled', 's', -100, 'cash', 'cancelled', NULL, '{"type":"return"}', '2026-03-03'),
      ('elsewhere', 'other', -100, 'cash', 'completed', NULL, '{"type":"return"}', '2026-03-03');
    INSERT INTO transaction_items (id, transaction_id, product_id, product_name, quantity, metadata)
      SELECT id, id, 'rice', 'Rice', -3, '{"condition":"sellable","reasonCode":"wrong_item"}' FROM transactions
      UNION ALL VALUES ('second', 'new', 'oil', 'Oil', -2, '{"condition":"damaged"}');
    INSERT INTO sync_queue (id, entity_type, entity_id, operation, sync_status) VALUES
      ('1', 'transactions', 's:new', 'create', 'failed'), ('2', 'transactions', 's:new', 'update', 'pending'),
      ('3', 'transactions', 's:old', 'create', 'synced')`);
  const lines = await queryReturnLines('s');
  const log = buildReturnLog(lines);
  // `new` has 3 rice and 2 oil, and only the sellable rice is restocked. Its reason comes from the
  // notes, less their prefix, ahead of the line's `wrong_item`; `old` has no notes and falls back
  // on the line.
  expect(log).toMatchObject([
    { id: 'new', reason: 'Damaged', unitCount: 5, restockedUnits: 3, refundAmountCents: 900, hasPendingSync: true },
    { id: 'old', reason: 'wrong_item', unitCount: 3, hasPendingSync: false },
  ]);
  expect(buildProductReturnSummaries(lines)).toMatchObject([
    { productName: 'Rice', returnCount: 2, units: 6, restockedUnits: 6 },
    { productName: 'Oil', returnCount: 1, units: 2, restockedUnits: 0 },
  ]);
  expect([filterReturnLog(log, 'CARD')[0]?.id, filterReturnLog(log, '', 'oil').length]).toEqual(['old', 1]);
});

it.each([
  ['tin', 12, 1],
  ['carton', 1, 1 / 12],
])('adds up a carton and four tins that came back in tins, where stock is kept by the %s', async (_, carton, tin) => {
  const db = await getLocalDb();
  await db.runAsync(
    `INSERT INTO product_uom_stacks (id, product_id, uom_id, conversion_factor) VALUES ('1', 'milk', 'carton', ?), ('2', 'milk', 'tin', ?)`,
    [carton, tin],
  );
  await db.execAsync(`
    INSERT INTO global_units (id, name, abbreviation) VALUES ('carton', 'Carton', 'ctn'), ('tin', 'Tin', 'tin');
    INSERT INTO transactions (id, store_id, payment_status, metadata) VALUES ('r', 's', 'completed', '{"type":"return"}')`);
  for (const [id, quantity, base] of [
    ['a', -1, -carton],
    ['b', -4, Number((-4 * tin).toFixed(4))],
  ] as const)
    await db.runAsync(
      `INSERT INTO transaction_items (id, transaction_id, product_id, quantity, base_quantity) VALUES (?, 'r', 'milk', ?, ?)`,
      [id, quantity, base],
    );
  expect(buildProductReturnSummaries(await queryReturnLines('s'))).toMatchObject([{ units: 16 }]);
});
