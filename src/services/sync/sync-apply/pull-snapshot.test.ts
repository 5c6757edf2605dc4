/*
 * Runs the snapshot import and the catalogue row writers against a test database and reads the
 * tables back with plain SQL. Within a test the steps build on each other: a first write sets the
 * stored state, and a second shows which columns an update may change. Rows put into the outbox by
 * hand stand for work of this device that the server doesn't have yet.
 */
import { describe, expect, test } from 'vitest';
import { getLocalDb } from '@/db';
import { useTestDb } from '@/db/testing';
import {
  applyProductRow,
  applySellOptionRow,
  applyStoreProductListingChange,
  applyUomStackRows,
} from '@/services/catalog/catalog-rows';
import { importBootstrapPullSnapshot } from './pull-snapshot';

const OUTLET = '5f0c2f1e-0000-4000-8000-000000000001';

async function all(sql: string) {
  return (await getLocalDb()).getAllAsync(sql);
}

describe('the optional lists of a snapshot', () => {
  useTestDb();

  test('rows of other outlets stay out, and a count being sent stays as it is', async () => {
    const db = await getLocalDb();
    // This must be there before the import, which reads the outbox to decide which settlements to
    // hold back.
    await db.execAsync(`INSERT INTO van_settlements (id, store_id, status) VALUES ('v1', '${OUTLET}', 'counted');
      INSERT INTO sync_queue (id, entity_type, entity_id, operation, sync_status)
      VALUES ('q', 'van_settlements', 'v1', 'create', 'processing')`);
    const mine = { store_id: OUTLET };
    const foreign = { store_id: 'other' };
    // Order lines, institutions, departments and price books carry no outlet here, and the import
    // doesn't filter them by one.
    const counts = await importBootstrapPullSnapshot(db, OUTLET, {
      orders: [
        { id: 'o1', ...mine },
        { id: 'o2', ...foreign },
      ],
      order_items: [{ id: 'l1', order_id: 'o1' }],
      cash_ups: [
        { id: 'c1', ...mine, seller_user_id: 'ama', cash_counted_cents: 5 },
        { id: 'c2', ...foreign },
      ],
      van_settlements: [
        { id: 'v1', ...mine, status: 'open' },
        { id: 'v2', ...mine, period_end: '2026-01-31' },
      ],
      van_settlement_lines: [{ id: 'vl', ...mine, settlement_id: 'v1', counted: '2.5' }],
      institutions: [{ id: 'i1', name: 'Clinic' }],
      departments: [{ id: 'd1', assigned_dates: 'monday' }],
      price_books: [{ id: 'p1', valid_from: '2026-01-01T00:00:00Z', valid_to: null, is_active: false }],
      outlet_price_books: [
        { id: 'x1', ...mine },
        { id: 'x2', ...foreign },
      ],
    });
    // Both settlements count, although v1 is held back: the number is taken from the outlet's rows
    // before that check.
    expect(counts).toEqual({ orders: 1, cashUps: 1, vanSettlements: 2 });
    expect(await all('SELECT id FROM orders')).toEqual([{ id: 'o1' }]);
    expect(await all('SELECT id, sale_id FROM sale_items')).toEqual([{ id: 'l1', sale_id: 'o1' }]);
    // v1 shows no cutoff because its stored row wasn't touched. v2 came without one and takes its
    // period_end.
    expect(await all('SELECT id, status, count_cutoff FROM van_settlements ORDER BY id')).toEqual([
      { id: 'v1', status: 'counted', count_cutoff: null },
      { id: 'v2', status: null, count_cutoff: '2026-01-31' },
    ]);
    // The server's copy comes in once that count is sent.
    expect(await all('SELECT table_name FROM sync_dead_letters')).toEqual([{ table_name: 'van_settlements' }]);
    // The line is written even though its settlement is held back. The text '2.5' is read back as
    // a number, and the missing sold becomes 0.
    expect(await all('SELECT counted, sold FROM van_settlement_lines')).toEqual([{ counted: 2.5, sold: 0 }]);
    expect(await all('SELECT assigned_dates FROM departments')).toEqual([{ assigned_dates: '[]' }]);
    // Only the first ten characters of the timestamp are kept; a null end passes through as null.
    expect(await all('SELECT valid_from, valid_to, is_active FROM price_books')).toEqual([
      { valid_from: '2026-01-01', valid_to: null, is_active: 0 },
    ]);
    expect(await all('SELECT id FROM outlet_price_books')).toEqual([{ id: 'x1' }]);

    // The same id again, so this takes the update path: the counted cash goes from 5 to 9, but the
    // seller isn't among the columns an update may write. The lists left out count as empty.
    await importBootstrapPullSnapshot(db, OUTLET, {
      cash_ups: [{ id: 'c1', ...mine, seller_user_id: 'kofi', cash_counted_cents: 9, confirmed_at: '2026-02-01' }],
    });
    expect(await all('SELECT seller_user_id, cash_counted_cents, confirmed_at, created_at FROM cash_ups')).toEqual([
      { seller_user_id: 'ama', cash_counted_cents: 9, confirmed_at: '2026-02-01', created_at: null },
    ]);
  });
});

describe('catalogue rows', () => {
  useTestDb();

  test("a second copy keeps stock, first time and the merchant that it doesn't name", async () => {
    const db = await getLocalDb();
    const product = {
      id: 'p',
      tenant_id: OUTLET,
      category_id: 'c',
      merchant_id: 'm',
      stock_quantity: 4,
      created_at: 'a',
    };
    expect(await applyProductRow(db, product)).toBe(true);
    // Stock 9 and time 'b' are ignored in favour of the stored 4 and 'a', and the null merchant
    // leaves 'm'. The name shows that the update did run.
    await applyProductRow(db, { ...product, merchant_id: null, stock_quantity: 9, created_at: 'b', name: 'Rice' });
    expect(await applyProductRow(db, { name: 'without id' })).toBe(false);
    expect(
      await all('SELECT store_id, shelf_label_id, merchant_id, stock_quantity, created_at, name FROM products'),
    ).toEqual([
      { store_id: OUTLET, shelf_label_id: 'c', merchant_id: 'm', stock_quantity: 4, created_at: 'a', name: 'Rice' },
    ]);
  });

  test('a product keeps one stack for each unit', async () => {
    const db = await getLocalDb();
    await applyUomStackRows(db, [{ id: 'old', product_id: 'p', uom_id: 'box' }]);
    // The last row for a unit wins: 'new' replaces both the stored 'old' and 'twice' from its own
    // batch.
    await applyUomStackRows(db, [
      { id: 'twice', product_id: 'p', uom_id: 'box' },
      { id: 'new', product_id: 'p', uom_id: 'box' },
      { id: 'each', product_id: 'p', uom_id: 'each' },
    ]);
    expect(await all('SELECT id FROM product_uom_stacks ORDER BY id')).toEqual([{ id: 'each' }, { id: 'new' }]);
  });

  test('an unsent choice of the outlet wins over the listing of the server until it is being sent', async () => {
    const db = await getLocalDb();
    // The entity id joins outlet and product with a colon. No sync_status is given, so the
    // column's default has to count as unsent.
    await db.runAsync(
      `INSERT INTO sync_queue (id, entity_type, entity_id, operation, payload) VALUES ('q', 'store_products', ?, 'update', ?)`,
      [`${OUTLET}:p`, '{"is_active":false}'],
    );
    const listing = { store_id: OUTLET, product_id: 'p', is_active: true };
    // With no row this gives undefined, so the check after the delete also proves that the listing
    // is still there.
    const isActive = async () => (await all('SELECT is_active FROM store_products'))[0];
    await applyStoreProductListingChange(db, listing, 'update');
    expect(await isActive()).toEqual({ is_active: 0 });
    // From here on the queued choice no longer overrides the server, and the same listing now
    // switches the product on.
    await db.execAsync("UPDATE sync_queue SET sync_status = 'processing'");
    await applyStoreProductListingChange(db, listing, 'update');
    expect(await isActive()).toEqual({ is_active: 1 });
    await applyStoreProductListingChange(db, listing, 'delete');
    expect(await isActive()).toEqual({ is_active: 0 });
  });

  test('a deleted unit override goes, one marked inactive stays to hide the unit', async () => {
    const db = await getLocalDb();
    const option = { store_id: OUTLET, product_id: 'p', uom_id: 'box' };
    // No override is stored yet, so this delete itself writes the inactive row. Without is_active,
    // the next one removes it.
    await applySellOptionRow(db, { ...option, is_active: 0 }, 'delete');
    expect(await all('SELECT is_active FROM store_product_sell_options')).toEqual([{ is_active: 0 }]);
    await applySellOptionRow(db, option, 'delete');
    expect(await all('SELECT is_active FROM store_product_sell_options')).toEqual([]);
  });
});
