/*
 * Checks against a test database which of a sale's competing lines are left undeleted. `givenSale`
 * seeds one id into up to three tables, because sale, order and till transaction share it. A case
 * then reconciles, directly or through a batch, and `liveLines` reads the outcome back.
 */
import { describe, expect, test } from 'vitest';
import { getLocalDb } from '@/db';
import { useTestDb } from '@/db/testing';
import {
  createSaleItemProjectionBatch,
  deferSaleItemProjection,
  flushSaleItemProjectionBatch,
  reconcileMarketplaceSaleItemProjection,
  shouldMaterializeMarketplaceLinesFromTransaction,
} from './sale-item-projection';

const AT = '2026-03-05T10:00:00.000Z';

interface Lines {
  /** Lines in `sale_items`. */
  sale?: string[];
  /**
   * Lines in `transaction_items`. An id listed here and under `sale` makes that sale line a copy
   * of the till's; an id under `sale` alone stands for a line from the server.
   */
  till?: string[];
  order?: string[];
}

async function givenSale(saleId: string, { sale = [], till = [], order = [] }: Lines) {
  const db = await getLocalDb();
  // The tax of 7 is a marker: `order_items` gets none here, so a 7 found later can only have
  // survived from the sale's line.
  await db.runRowsAsync(
    'INSERT INTO sale_items (id, sale_id, tax_cents) VALUES (?, ?, 7)',
    sale.map((id) => [id, saleId]),
  );
  await db.runRowsAsync(
    'INSERT INTO transaction_items (id, transaction_id) VALUES (?, ?)',
    till.map((id) => [id, saleId]),
  );
  await db.runRowsAsync(
    'INSERT INTO order_items (id, order_id, product_name) VALUES (?, ?, ?)',
    order.map((id) => [id, saleId, `from order ${id}`]),
  );
  return db;
}

/**
 * Removal only sets `deleted_at`, so removed rows must be filtered out here.
 */
async function liveLines(saleId: string) {
  const db = await getLocalDb();
  const rows = await db.getAllAsync<{ id: string }>(
    'SELECT id FROM sale_items WHERE sale_id = ? AND deleted_at IS NULL ORDER BY id',
    [saleId],
  );
  return rows.map(({ id }) => id);
}

describe('sale item projection', () => {
  useTestDb();

  // The boolean is the expected result: true for order lines or removed doubles. In the first case
  // `o1` and `o2` are copied in, then `t1` and `n1` go because no order item has their id.
  test.each<[string, Lines, string[], boolean]>([
    [
      'the lines of an order replace all others',
      { order: ['o1', 'o2'], sale: ['t1', 'n1'], till: ['t1'] },
      ['o1', 'o2'],
      true,
    ],
    ["the server's lines replace the till's", { sale: ['t1', 't2', 'n1'], till: ['t1', 't2'] }, ['n1'], true],
    [
      "the till's lines stay where there are no others",
      { sale: ['t1', 't2'], till: ['t1', 't2'] },
      ['t1', 't2'],
      false,
    ],
    ["the server's lines stay without any of the till", { sale: ['n1'] }, ['n1'], false],
  ])('%s', async (_what, lines, left, changed) => {
    const db = await givenSale('s', lines);
    expect(await reconcileMarketplaceSaleItemProjection(db, 's', AT)).toBe(changed);
    expect(await liveLines('s')).toEqual(left);
  });

  test("a copied order line keeps what only the sale's line knows", async () => {
    // The same id on both sides turns the copy into an update, which is where `skipOnUpdate`
    // applies.
    const db = await givenSale('s', { order: ['a'], sale: ['a'] });
    await reconcileMarketplaceSaleItemProjection(db, 's', AT);
    const row = await db.getFirstAsync('SELECT product_name, tax_cents, updated_at FROM sale_items');
    expect(row).toEqual({ product_name: 'from order a', tax_cents: 7, updated_at: AT });
  });

  test('one sale that fails leaves the others put right, and is reported', async () => {
    const db = await givenSale('bad', { order: ['x'] });
    await givenSale('good', { order: ['y'] });
    // Only the insert of `x` aborts. Both sales share a page, so the joint attempt fails and the
    // flush falls back to one sale at a time.
    await db.execAsync(
      "CREATE TRIGGER refuse BEFORE INSERT ON sale_items WHEN NEW.id = 'x' BEGIN SELECT RAISE(ABORT, 'refused'); END",
    );
    // A flush empties its batch before working, so each flush needs a new one.
    const fill = () => {
      const batch = createSaleItemProjectionBatch();
      // The empty id is dropped on deferring, which leaves two sales in the batch.
      for (const sale of ['bad', 'good', '']) deferSaleItemProjection(batch, sale, AT);
      return batch;
    };

    // The first error is thrown only after each sale has been tried, so `good` has its line
    // despite the rejection.
    await expect(flushSaleItemProjectionBatch(db, fill())).rejects.toThrow('refused');
    expect(await liveLines('good')).toEqual(['y']);

    const reported: unknown[] = [];
    const done = await flushSaleItemProjectionBatch(db, fill(), {
      swallowErrors: true,
      onSwallowed: (all) => reported.push(...all),
    });
    // Two sales less one failure.
    expect(done).toBe(1);
    expect(reported).toEqual([{ saleId: 'bad', error: expect.stringContaining('refused') }]);
  });

  test('lines are made from the till only for a sale without any', async () => {
    // A till line alone doesn't count: the question is whether `sale_items` or an order has lines.
    const db = await givenSale('s', { till: ['t1'] });
    expect(await shouldMaterializeMarketplaceLinesFromTransaction(db, 's')).toBe(true);
    await givenSale('s', { sale: ['t1'] });
    expect(await shouldMaterializeMarketplaceLinesFromTransaction(db, 's')).toBe(false);
  });
});
