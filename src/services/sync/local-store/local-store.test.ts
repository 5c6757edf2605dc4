/*
 * Exercises the local store service end to end: each test writes through the service or with plain
 * SQL, then reads the tables back and compares whole rows. Every group calls freshDb, which
 * registers a setup step that fills the shared db handle before each test, and the all helper
 * reads through that same handle. Calls that take a database get db directly, while the others
 * find it themselves, so both ways in are covered. The expected rows double as a record of which
 * values are defaults, which are kept and which are replaced.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest';
import { getLocalDb, type LocalDb, type SqlValue } from '@/db';
import { useTestDb } from '@/db/testing';
import { localStoreService } from './index';

const OUTLET = '5f0c2f1e-0000-4000-8000-000000000001';
const AMA = { id: 'ama', username: 'ama' };
/**
 * Passed in as the time of writing, so that a timestamp filled in by the service can be compared
 * exactly.
 */
const NOW = '2026-03-05T10:00:00.000Z';

let db: LocalDb;
/**
 * Looks up db when called, not when defined, because the handle is assigned before each test.
 */
const all = (sql: string, ...params: SqlValue[]) => db.getAllAsync(sql, params);

/**
 * Has to be called inside a describe block, since it registers hooks for the group around it.
 */
function freshDb() {
  useTestDb();
  beforeEach(async () => {
    vi.spyOn(console, 'info').mockReturnValue();
    db = await getLocalDb();
  });
}

describe('an outlet made on this device', () => {
  freshDb();

  test('gets its settings, its owner and something to sell, and is the open one', async () => {
    // The three samples test how categories are matched: 'Soft drinks' and ' soft  Drinks' differ
    // in case and spacing but must share one category, and 'c' has none and so gets no shelf
    // label.
    const sample = (id: string, category?: string) => ({ id, name: id, category, price_cents: 100 });
    await localStoreService.bootstrapStore(
      { id: OUTLET, name: 'Kiosk', currency_code: 'GHS', timezone: 'Africa/Lagos' },
      { owner: AMA, sampleProducts: [sample('a', 'Soft drinks'), sample('b', ' soft  Drinks'), sample('c')] },
    );
    expect(await all("SELECT value FROM app_state WHERE key = 'active_store_id'")).toEqual([{ value: OUTLET }]);
    // No settings are passed in, so these are the fallbacks of ensureStoreSettings, except for the
    // timezone: the outlet's own Africa/Lagos wins over the fallback Africa/Accra.
    expect(await all('SELECT timezone, payment_methods, bootstrap_interval_minutes FROM store_settings')).toEqual([
      { timezone: 'Africa/Lagos', payment_methods: '["cash","card","mobile"]', bootstrap_interval_minutes: 60 },
    ]);
    // The id is put together from the outlet and the owner, so repeating the step names the same
    // membership again.
    expect(await all('SELECT id, user_id, role FROM store_members')).toEqual([
      { id: `member-${OUTLET}-ama`, user_id: 'ama', role: 'owner' },
    ]);
    expect(await all('SELECT id FROM product_categories')).toEqual([{ id: 'cat-soft-drinks' }]);
    expect(await all('SELECT id, shelf_label_id, stock_quantity, low_stock_threshold FROM products')).toEqual([
      { id: 'a', shelf_label_id: 'cat-soft-drinks', stock_quantity: 0, low_stock_threshold: 10 },
      { id: 'b', shelf_label_id: 'cat-soft-drinks', stock_quantity: 0, low_stock_threshold: 10 },
      { id: 'c', shelf_label_id: null, stock_quantity: 0, low_stock_threshold: 10 },
    ]);
  });

  test('a step that fails leaves nothing of it behind', async () => {
    vi.spyOn(console, 'error').mockReturnValue();
    // Makes every insert into users fail, which hits the bootstrap when it writes the owner.
    await db.execAsync("CREATE TRIGGER refuse BEFORE INSERT ON users BEGIN SELECT RAISE(ABORT, 'refused'); END");
    await expect(localStoreService.bootstrapStore({ id: OUTLET }, { owner: AMA })).rejects.toThrow('refused');
    // The outlet and its settings must be gone together with the refused owner, which shows that
    // the whole bootstrap is one transaction.
    expect(await all('SELECT id FROM stores')).toEqual([]);
    expect(await all('SELECT store_id FROM store_settings')).toEqual([]);
    // Activation looks the outlet up in stores first, so it fails here for as long as the rolled
    // back row is missing.
    await expect(localStoreService.markActiveStore(OUTLET)).rejects.toThrow(
      `Attempted to activate unknown store ${OUTLET}`,
    );
    await db.execAsync('DROP TRIGGER refuse');
    // A failed attempt must not stand in the way of the next one. The test passes if this call
    // doesn't throw.
    await localStoreService.bootstrapStore({ id: OUTLET });
  });

  test("a later copy of the outlet keeps what it doesn't speak of", async () => {
    await localStoreService.upsertStore(
      db,
      { id: OUTLET, owner_id: 'ama', platform_category_id: 'ch', target: ['b2b'] },
      NOW,
    );
    await localStoreService.upsertStore(db, { id: OUTLET, name: 'New name', is_active: false }, NOW);
    // The second copy names neither owner_id nor target. The owner survives because upsertStore
    // lists that column as one to preserve, while target isn't listed and goes from b2b back to
    // its default, b2c.
    expect(await all('SELECT name, owner_id, is_active, accepts_new_commerce, target FROM stores')).toEqual([
      { name: 'New name', owner_id: 'ama', is_active: 0, accepts_new_commerce: 1, target: '["b2c"]' },
    ]);
  });
});

describe('members', () => {
  freshDb();

  test('are replaced with their people and passcodes, but keep where they sell from', async () => {
    // m1 has a selling location that the incoming list doesn't mention, and m9 isn't in the list
    // at all: one must keep its location, the other must go.
    await db.runAsync(
      "INSERT INTO store_members (id, store_id, sells_from_location_id) VALUES ('m1', ?, 'van'), ('m9', ?, NULL)",
      [OUTLET, OUTLET],
    );
    // Version 0 lies below the lowest one stored, and the null rotation time shows how the two
    // ways of writing a passcode differ.
    const passcode = { passcode_hash: 'h', passcode_salt: 's', version: 0, last_rotated_at: null };
    // Kofi comes without a user record and is invited by somebody further down the list, which
    // works only if all people are written before the memberships. Yaw's inviter is known to
    // nobody and, with no owner given, must end up as null.
    const members = [
      { id: 'm1', user_id: 'kofi', role: 'cashier', invited_by: 'yaw', passcode },
      {
        id: 'm2',
        user_id: 'yaw',
        invited_by: 'stranger',
        permissions: { sell: true },
        user: { id: 'yaw', username: 'Yaw' },
      },
      // Not worth a row, and no reason to keep those who have left.
      {},
    ];
    await localStoreService.replaceMembers(db, OUTLET, members, null, NOW);
    // The entry without an id must not keep m9 alive: a NULL among the ids to keep would make the
    // delete match no row.
    expect(
      await all('SELECT id, role, invited_by, permissions, sells_from_location_id FROM store_members ORDER BY id'),
    ).toEqual([
      { id: 'm1', role: 'cashier', invited_by: 'yaw', permissions: '{}', sells_from_location_id: 'van' },
      { id: 'm2', role: 'staff', invited_by: null, permissions: '{"sell":true}', sells_from_location_id: null },
    ]);
    // Kofi's id serves as his username, and his role comes from the membership. Yaw has no role in
    // either record and becomes staff.
    expect(await all('SELECT id, username, role FROM users ORDER BY id')).toEqual([
      { id: 'kofi', username: 'kofi', role: 'cashier' },
      { id: 'yaw', username: 'Yaw', role: 'staff' },
    ]);
    const stored = { user_id: 'kofi', algorithm: 'sha256', version: 1, requires_rotation: 0 };
    // A function rather than a value, because the table is read again after the second write.
    const passcodes = () =>
      all('SELECT user_id, algorithm, version, requires_rotation, last_rotated_at FROM user_passcodes');
    // In a full replacement a null rotation time counts as not given, so the time of writing takes
    // its place. Version 0 has become 1.
    expect(await passcodes()).toEqual([{ ...stored, last_rotated_at: NOW }]);
    await localStoreService.upsertMemberPasscodeRecord(OUTLET, { ...passcode, user_id: 'kofi' });
    // Written on its own, the passcode keeps its null, and that replaces the time stored before.
    expect(await passcodes()).toEqual([{ ...stored, last_rotated_at: null }]);
  });

  test('written all at once, each stands whole', async () => {
    const member = (id: string) => ({ id, user_id: id, role: 'agent', user: { id, username: id }, created_at: NOW });
    // All three are started without waiting for one another, so their transactions compete for the
    // same database.
    await Promise.all(
      ['a', 'b', 'c'].map((id) => localStoreService.upsertMemberRecord(OUTLET, member(id), { passcode_hash: id })),
    );
    // Inner joins drop a member whose user or passcode is missing, and the hash equals the id, so
    // both a lost row and a mixed-up one would show.
    expect(
      await all(
        'SELECT m.id, u.username, p.passcode_hash FROM store_members m JOIN users u ON u.id = m.user_id JOIN user_passcodes p ON p.user_id = u.id ORDER BY m.id',
      ),
    ).toEqual(['a', 'b', 'c'].map((id) => ({ id, username: id, passcode_hash: id })));
  });
});

describe('parts of a snapshot', () => {
  freshDb();

  test("customers get the server's money and keep their names", async () => {
    await db.runAsync('INSERT INTO stores (id) VALUES (?)', [OUTLET]);
    await db.execAsync(
      "INSERT INTO customers (id, name, created_by, primary_owner_id) VALUES ('ama', 'Ama from next door', 'kofi', 'kofi')",
    );
    // The first customer clashes with a stored one on name and owner, the second has nothing but
    // an id and shows the defaults, and the third can't be stored.
    const customers = [
      { id: 'ama', name: 'AMA K', credit_balance_cents: 300, primary_owner_id: null },
      { id: 'new' },
      { name: 'no id' },
    ];
    const credits = [{ id: 'debt', customer_id: 'ama', amount_cents: 300 }];
    const apply = (skip: boolean, list = customers) =>
      localStoreService.applyServerCreditSnapshot(OUTLET, list, credits, null, { skipIfPending: async () => skip });
    // Neither a pending change nor an empty customer list may apply anything. The credits are
    // passed in both times, so the next check proves that they were held back as well.
    expect([await apply(true), await apply(false, [])]).toEqual([0, 0]);
    expect(await all('SELECT id FROM credit_transactions')).toEqual([]);
    // The result counts the customers handed in, including the one without an id: 3, though only
    // two rows are stored. Leaving out the credits in the next call gives the same number.
    expect(await apply(false)).toBe(3);
    expect(await localStoreService.applyServerCreditSnapshot(OUTLET, customers)).toBe(3);
    // The balance comes from the server, but the name given on this device stays. A field that is
    // absent, such as created_by, keeps its value, whereas the explicit null for primary_owner_id
    // clears it.
    expect(
      await all(
        'SELECT id, store_id, name, credit_balance_cents, created_by, primary_owner_id FROM customers ORDER BY id',
      ),
    ).toEqual([
      {
        id: 'ama',
        store_id: OUTLET,
        name: 'Ama from next door',
        credit_balance_cents: 300,
        created_by: 'kofi',
        primary_owner_id: null,
      },
      {
        id: 'new',
        store_id: OUTLET,
        name: 'Unknown Customer',
        credit_balance_cents: 0,
        created_by: null,
        primary_owner_id: null,
      },
    ]);
    // The second call brought no credits, and that must not remove the one stored by the first.
    expect(await all('SELECT id FROM credit_transactions')).toEqual([{ id: 'debt' }]);
  });

  test('the stock comes with its ledger', async () => {
    // A ledger far longer than the stock list, to show that all of its entries arrive and not just
    // a first batch.
    const ledger = Array.from({ length: 600 }, (_, index) => ({
      id: `a${index}`,
      product_id: 'rice',
      store_id: OUTLET,
    }));
    // The quantity comes as text and must be stored as a number.
    const inventory = [{ product_id: 'rice', quantity: '5' }];
    // The result counts the stock rows and leaves out the 600 ledger entries.
    expect(
      await localStoreService.applyServerInventorySnapshot(OUTLET, { inventory, inventory_adjustments: ledger }),
    ).toBe(1);
    expect(await all('SELECT COUNT(*) AS n FROM inventory_adjustments')).toEqual([{ n: 600 }]);
    // A bare list is accepted too. An empty one counts as nothing to apply, so the 5 stored before
    // remains.
    expect(await localStoreService.applyServerInventorySnapshot(OUTLET, [])).toBe(0);
    expect(await all('SELECT quantity FROM inventory')).toEqual([{ quantity: 5 }]);
  });

  test('balances wait for unsent stock, and only the floor forgets what the server no longer names', async () => {
    await db.runAsync(
      "INSERT INTO inventory_locations (id, store_id, code) VALUES ('floor', ?, 'floor'), ('wh', ?, 'main')",
      [OUTLET, OUTLET],
    );
    // Rice is on the floor and soap is in both places. The snapshot will mention rice alone, which
    // puts the two soap rows to the test.
    await db.runRowsAsync(
      'INSERT INTO inventory_balances (product_id, store_id, location_id, quantity_base) VALUES (?, ?, ?, 1)',
      [
        ['rice', OUTLET, 'floor'],
        ['soap', OUTLET, 'floor'],
        ['soap', OUTLET, 'wh'],
      ],
    );
    // An unsent stock change is named by outlet and product, joined by a colon. This single entry
    // for rice must hold back the whole snapshot.
    await db.runAsync(
      "INSERT INTO sync_queue (id, entity_type, entity_id, operation) VALUES ('q', 'inventory', ?, 'update')",
      [`${OUTLET}:rice`],
    );
    const balance = { product_id: 'rice', location_id: 'floor', store_id: OUTLET };
    // The same balance comes twice, and the later quantity must win. The last two entries, one of
    // another outlet and one without a location, must be left out.
    const apply = () =>
      localStoreService.applyServerBalancesSnapshot(OUTLET, [
        { ...balance, quantity_base: 8 },
        { ...balance, quantity_base: 9 },
        { ...balance, store_id: 'other' },
        { product_id: 'rice' },
      ]);
    expect(await apply()).toBe(0);
    await db.execAsync('DELETE FROM sync_queue');
    await db.runAsync("INSERT INTO store_settings (store_id, stock_authority) VALUES (?, 'balances_v1')", [OUTLET]);
    await db.runAsync("INSERT INTO inventory (product_id, store_id, quantity) VALUES ('rice', ?, 4)", [OUTLET]);
    // Both copies of the doubled balance are counted, so two are applied although they end in one
    // row.
    expect(await apply()).toBe(2);
    // With balances_v1 as the stock authority, the product's total follows the balances: 4 becomes
    // 9.
    expect(await all('SELECT quantity FROM inventory')).toEqual([{ quantity: 9 }]);
    // Soap has gone from the floor, which the snapshot speaks for, but its warehouse row stays.
    expect(
      await all('SELECT product_id, location_id, quantity_base FROM inventory_balances ORDER BY product_id'),
    ).toEqual([
      { product_id: 'rice', location_id: 'floor', quantity_base: 9 },
      { product_id: 'soap', location_id: 'wh', quantity_base: 1 },
    ]);
  });
});
