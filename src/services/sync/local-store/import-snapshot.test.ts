/*
 * Runs snapshot imports against a test database and reads the tables back with SQL. A test usually
 * seeds local rows and outbox changes, passes a server answer through the same normalizing step to
 * the import, and then checks which side won for each row. The outbox decides much of this: a row
 * that an unsent change speaks of is kept, and others give way to the server's. The helpers share
 * `db`, which is set before each test, so they work only inside one.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest';
import { getLocalDb, type LocalDb, type SqlValue } from '@/db';
import { noteFreedOrders, readFreedOrders } from '@/db/marks/anomaly-marks';
import { readStockReloadOwed } from '@/db/stock';
import { useTestDb } from '@/db/testing';
import type { BootstrapAnswer } from '@/services/sync/store/bootstrap-payload';
import { normalizeBootstrapPayload } from '@/services/sync/store/normalize-payload';
import { localStoreService } from './index';

const OUTLET = '5f0c2f1e-0000-4000-8000-000000000001';
/**
 * A second outlet. Its rows turn up beside those of OUTLET to show that the import neither
 * replaces nor adopts them.
 */
const OTHER = '5f0c2f1e-0000-4000-8000-000000000002';
/**
 * He claims to be the owner. The membership test relies on this claim having no effect by itself.
 */
const KOFI = { id: 'kofi', username: 'kofi', phone: '', role: 'owner' };

let db: LocalDb;

/**
 * The spread is shallow, so an answer with its own `store` replaces the default one whole, name
 * and currency included. The id is set last, so each import is for OUTLET whatever the answer
 * says.
 */
function importSnapshot(answer: BootstrapAnswer, owner: typeof KOFI | null = null) {
  const payload = normalizeBootstrapPayload({ store: { name: 'Market Street', currency_code: 'GHS' }, ...answer });
  return localStoreService.importBootstrapPayload({ ...payload.store, id: OUTLET }, payload, { owner });
}

const all = (sql: string, ...params: SqlValue[]) => db.getAllAsync(sql, params);
const idsOf = async (table: string) => (await all(`SELECT id FROM ${table} ORDER BY id`)).map(({ id }) => id);

/**
 * Counts on across the tests and is never reset, so no two queued changes share an id.
 */
let queued = 0;
/**
 * Puts a pending change in the outbox. Tests that need another state update `sync_status`
 * afterwards, often for the whole table at once.
 */
async function queue(entityType: string, entityId: string, payload: object = {}, operation = 'update') {
  queued += 1;
  await db.runAsync(
    "INSERT INTO sync_queue (id, entity_type, entity_id, operation, payload, sync_status) VALUES (?, ?, ?, ?, ?, 'pending')",
    [`q${queued}`, entityType, entityId, operation, JSON.stringify(payload)],
  );
}

describe('importing a snapshot', () => {
  useTestDb();
  beforeEach(async () => {
    vi.spyOn(console, 'info').mockReturnValue();
    db = await getLocalDb();
  });

  // An empty list and an absent one mean different things. The second answer has `customers: []`,
  // which empties the table, but no `categories`, so c1 stays. The category came without an outlet
  // and got the one being imported.
  test('it replaces what the server owns, and leaves lists alone that the answer lacks', async () => {
    await importSnapshot({
      categories: [{ id: 'c1', name: 'Drinks' }],
      products: [{ id: 'p1' }, { id: 'p2' }],
      customers: [{ id: 'ama' }],
    });
    await importSnapshot({ products: [{ id: 'p2' }, { id: 'p3' }], customers: [] });
    expect(await idsOf('products')).toEqual(['p2', 'p3']);
    expect(await idsOf('customers')).toEqual([]);
    expect(await all('SELECT id, store_id, is_active FROM product_categories')).toEqual([
      { id: 'c1', store_id: OUTLET, is_active: 1 },
    ]);
  });

  // Both customers have a ledger row and neither is named by the first answer. 'gone' is marked as
  // deleted and not removed, because their payments still count. 'stopped' has a create that never
  // got through, so the server can't know them and their absence proves nothing.
  test('a customer with an account whom the server lacks counts as deleted, but not one who never reached it', async () => {
    for (const id of ['gone', 'stopped']) {
      await db.runAsync('INSERT INTO customers (id, store_id) VALUES (?, ?)', [id, OUTLET]);
      await db.runAsync('INSERT INTO credit_transactions (id, store_id, customer_id) VALUES (?, ?, ?)', [
        id,
        OUTLET,
        id,
      ]);
    }
    await queue('customers', 'stopped', {}, 'create');
    // The create has failed for good and will not be sent by itself, yet it must still count as
    // unsent.
    await db.execAsync("UPDATE sync_queue SET sync_status = 'failed', retry_policy_reason = 'non_retriable'");
    const living = () => all('SELECT id FROM customers WHERE deleted_at IS NULL ORDER BY id');
    await importSnapshot({ customers: [{ id: 'ama' }] });
    expect(await living()).toEqual([{ id: 'ama' }, { id: 'stopped' }]);
    // Named again, 'gone' loses the deletion mark. 'ama' has no ledger row, so she is simply
    // removed when this answer leaves her out.
    await importSnapshot({ customers: [{ id: 'gone' }] });
    expect(await living()).toEqual([{ id: 'gone' }, { id: 'stopped' }]);
  });

  // Two orders are noted as freed and only one comes back, but the count drops to 0 as a whole and
  // not by one.
  test('orders that made room here come back, and are no longer taken for gone', async () => {
    await noteFreedOrders(db, OUTLET, 2);
    await importSnapshot({ orders: [{ id: 'old' }] });
    expect(await readFreedOrders(db, OUTLET)).toBe(0);
  });

  // The same rule is checked for lists that are scoped in different ways: by outlet, through a
  // product, or not at all for the shared units.
  test.each([
    ['products', 'p'],
    ['product_categories', 'p'],
    ['product_uom_stacks', 'p'],
    ['product_price_tiers', 'p'],
    ['global_units', 'p'],
  ])('a row of %s changed here stays, and one deleted here stays away', async (table, id) => {
    // The answer calls this list `categories`; the others go by the name of their table.
    const key = table === 'product_categories' ? 'categories' : table;
    // One shape serves all tables, so it carries both a product and an outlet. `created_at` tells
    // in the end which side wrote the row.
    const row = (rowId: string) => ({ id: rowId, product_id: 'own', store_id: OUTLET, created_at: 'server' });
    await db.runAsync("INSERT INTO products (id, store_id) VALUES ('own', ?)", [OUTLET]);
    await db.runAsync(`INSERT INTO ${table} (id, created_at) VALUES (?, 'here')`, [id]);
    // The local row has to lie within the scope that the import replaces, or it would survive
    // without any protection. UoM stacks are found through their product, the others by their
    // outlet, and units need neither.
    if (table !== 'global_units')
      await db.runAsync(
        `UPDATE ${table} SET ${table === 'product_uom_stacks' ? "product_id = 'own'" : `store_id = '${OUTLET}'`}`,
      );
    // The payload names no product, so for price tiers the rule about whole ladders doesn't apply
    // and the row is protected by its own id.
    await queue(table, id);
    await queue(table, 'gone', {}, 'delete');
    // 'p' is held back because of its unsent update and 'gone' because of its unsent deletion, so
    // of the three only 'new' is written.
    await importSnapshot({ [key]: [row(id), row('gone'), row('new')] });
    expect(await all(`SELECT id, created_at FROM ${table} WHERE id <> 'own' ORDER BY id`)).toEqual([
      { id: 'new', created_at: 'server' },
      { id: 'p', created_at: 'here' },
    ]);
  });

  test('a product whose price ladder was changed here keeps the whole ladder', async () => {
    const tier = (id: string, product_id: string, unit_price_cents: number) => ({
      id,
      product_id,
      unit_price_cents,
      store_id: OUTLET,
    });
    const products = [{ id: 'rice' }, { id: 'soap' }];
    await importSnapshot({
      products,
      product_price_tiers: [tier('a', 'rice', 10), tier('b', 'rice', 9), tier('c', 'soap', 5)],
    });
    // Both tiers of rice are changed here, but only 'a' gets an outbox entry. That 'b' also stays
    // at 1 must therefore come from the product named in the payload.
    await db.execAsync("UPDATE product_price_tiers SET unit_price_cents = 1 WHERE id IN ('a', 'b')");
    await queue('product_price_tiers', 'a', { product_id: 'rice' });
    await importSnapshot({
      products,
      product_price_tiers: [tier('a', 'rice', 20), tier('b', 'rice', 19), tier('c', 'soap', 6)],
    });
    // The server's 19 for 'b' doesn't last, since the ladder read beforehand is written back after
    // the replacement. Soap has no unsent change and takes the server's 6.
    expect(await all('SELECT id, unit_price_cents FROM product_price_tiers ORDER BY id')).toEqual([
      { id: 'a', unit_price_cents: 1 },
      { id: 'b', unit_price_cents: 1 },
      { id: 'c', unit_price_cents: 6 },
    ]);
  });

  test('photos that are only on this device come before the images of the server', async () => {
    const products = [
      { id: 'rice', image_url: 'from the record' },
      { id: 'soap', image_url: 'from the record' },
    ];
    // Its path looks like that of a local file, but the https address shows that it was uploaded.
    // It is therefore not preserved, and goes when the next answer leaves it out.
    const uploaded = { id: 'old', product_id: 'rice', image_path: '/cdn/old.jpg', image_url: 'https://cdn/old.jpg' };
    await importSnapshot({ products, product_images: [uploaded] });
    await db.execAsync(
      "INSERT INTO product_images (id, product_id, image_path, display_order) VALUES ('photo', 'rice', 'file:///photo.jpg', 0)",
    );
    // The change is filed under the product's id while its payload names a single image. Only that
    // image may stay away; 'new' belongs to the same product and must still arrive.
    await queue('product_images', 'rice', { id: 'dropped', product_id: 'rice' }, 'delete');

    const image = { product_id: 'rice', display_order: 0, thumbnail_url: 'thumb' };
    // Only 'new' passes. 'dropped' was deleted here, 'x' was deleted on the server, and the
    // product of 'z' isn't among those of the outlet.
    await importSnapshot({
      products,
      product_images: [
        { ...image, id: 'new' },
        { ...image, id: 'dropped' },
        { ...image, id: 'x', deleted_at: 'y' },
        { ...image, id: 'z', product_id: 'nowhere' },
      ],
    });
    // Both images ask for place 0. The local photo keeps it and the server's image moves to 1.
    expect(
      await all('SELECT id, display_order, image_thumbnail_url FROM product_images ORDER BY display_order'),
    ).toEqual([
      { id: 'photo', display_order: 0, image_thumbnail_url: null },
      { id: 'new', display_order: 1, image_thumbnail_url: 'thumb' },
    ]);
    // Rice takes all image columns from its first image, so the old address is cleared to null and
    // not mixed with the new path. Soap has no images, so its record is left as it came.
    expect(await all('SELECT image_path, image_url FROM products ORDER BY id')).toEqual([
      { image_path: 'file:///photo.jpg', image_url: null },
      { image_path: null, image_url: 'from the record' },
    ]);
  });

  test("what was sold here and isn't sent yet is taken off the server's stock", async () => {
    // The first and third adjustments name no location and count for the shop floor. The second
    // names the warehouse and must leave the quantity on the floor alone.
    await queue('transactions', `${OUTLET}:sale`, {
      adjustments: [
        { adjustment_id: '1', product_id: 'rice', quantity_change: -3 },
        { adjustment_id: '2', product_id: 'rice', quantity_change: -50, location_id: 'warehouse' },
        { adjustment_id: '3', product_id: 'soap', quantity_change: 4 },
      ],
    });
    const balance = { product_id: 'rice', quantity_base: 100 };
    await importSnapshot({
      products: [{ id: 'rice' }, { id: 'soap' }],
      inventory_locations: [
        { id: 'floor', store_id: OUTLET, code: 'floor' },
        { id: 'warehouse', store_id: OUTLET, code: 'main' },
      ],
      inventory: [{ product_id: 'rice', quantity: 10 }],
      inventory_balances: [
        { ...balance, location_id: 'floor' },
        { ...balance, location_id: 'warehouse' },
      ],
    });
    // Rice is 10 - 3 = 7, without the 50 from the warehouse. Soap isn't in the server's list, so
    // its 4 is counted from zero in a new row.
    expect(await all('SELECT product_id, quantity FROM inventory ORDER BY product_id')).toEqual([
      { product_id: 'rice', quantity: 7 },
      { product_id: 'soap', quantity: 4 },
    ]);
    // The product carries a copy of the quantity, which has to follow the corrected figure and not
    // the server's 10.
    expect(await all("SELECT stock_quantity FROM products WHERE id = 'rice'")).toEqual([{ stock_quantity: 7 }]);
    // Each place is corrected by itself: 100 - 3 = 97 on the floor and 100 - 50 = 50 in the
    // warehouse. Soap gets a balance on the floor although the answer had none.
    expect(await all('SELECT product_id, location_id, quantity_base FROM inventory_balances ORDER BY 1, 2')).toEqual([
      { product_id: 'rice', location_id: 'floor', quantity_base: 97 },
      { product_id: 'rice', location_id: 'warehouse', quantity_base: 50 },
      { product_id: 'soap', location_id: 'floor', quantity_base: 4 },
    ]);
  });

  // A pending sale can't be in the snapshot yet, so taking it off is exact. One in 'processing'
  // may have reached the server before the snapshot was made or not; taking it off could count it
  // twice, so a reload is noted as owed.
  test('stock is loaded again when the snapshot may already hold a sale that was on its way', async () => {
    await queue('transactions', `${OUTLET}:s1`, { adjustments: [{ adjustment_id: 'a1' }] }, 'create');
    await importSnapshot({ inventory: [] });
    expect(await readStockReloadOwed(db, OUTLET)).toBeNull();
    await db.execAsync("UPDATE sync_queue SET sync_status = 'processing'");
    await importSnapshot({ inventory: [] });
    expect(await readStockReloadOwed(db, OUTLET)).not.toBeNull();
  });

  test('a customer with an unsent payment keeps their balance, and so does the ledger row', async () => {
    const customers = [
      { id: 'ama', credit_balance_cents: 500 },
      { id: 'yaw', credit_balance_cents: 500 },
    ];
    // 'debt2' has an empty type, which becomes 'payment', and names a sale that isn't stored here,
    // which is kept as it is. 'stranger' has no known customer and is dropped without a warning,
    // while 'foreign' belongs to another outlet and is dropped with one.
    const credits = [
      { id: 'debt', customer_id: 'ama', amount_cents: 500, type: 'debit' },
      { id: 'debt2', customer_id: 'yaw', amount_cents: 500, type: '', transaction_id: 'not here' },
      { id: 'stranger', customer_id: 'nobody' },
      { id: 'foreign', customer_id: 'yaw', store_id: OTHER },
    ];
    await importSnapshot({ customers, credit_transactions: [] });
    // Stands for a payment made here: the local figures are 100 while the server still says 500.
    await db.execAsync(`UPDATE customers SET credit_balance_cents = 100;
      INSERT INTO credit_transactions (id, customer_id, store_id, amount_cents) VALUES ('debt', 'ama', '${OUTLET}', 100)`);
    // This one change protects two rows, the ledger row by its own id and ama through the customer
    // in the payload. Yaw has none and takes the server's balance.
    await queue('credit_transactions', 'debt', { customer_id: 'ama' });
    const warned = vi.spyOn(console, 'warn').mockReturnValue();
    await importSnapshot({ customers, credit_transactions: credits });
    expect(await all('SELECT id, credit_balance_cents FROM customers ORDER BY id')).toEqual([
      { id: 'ama', credit_balance_cents: 100 },
      { id: 'yaw', credit_balance_cents: 500 },
    ]);
    expect(await all('SELECT id, amount_cents, type, transaction_id FROM credit_transactions ORDER BY id')).toEqual([
      { id: 'debt', amount_cents: 100, type: 'payment', transaction_id: null },
      { id: 'debt2', amount_cents: 500, type: 'payment', transaction_id: 'not here' },
    ]);
    expect(warned).toHaveBeenCalledWith(expect.stringContaining('invalid scope'), 'foreign', expect.anything());
  });

  // The same refusal ends in two ways. The server has no 'esi', so the local record is the only
  // one and stays, but it does have 'yaw', and its copy wins over the refused edit. The ledger row
  // 'old' has no outbox entry and goes with the empty list.
  test('what the server has refused stays here as the only record, until it has a copy of its own', async () => {
    await db.execAsync(`INSERT INTO stores (id) VALUES ('${OUTLET}');
      INSERT INTO customers (id, store_id, name) VALUES ('esi', '${OUTLET}', 'here'), ('yaw', '${OUTLET}', 'here');
      INSERT INTO credit_transactions (id, customer_id, store_id) VALUES ('debt', 'esi', '${OUTLET}'), ('old', 'esi', '${OUTLET}')`);
    await queue('customers', 'esi', {}, 'create');
    await queue('customers', 'yaw');
    await queue('credit_transactions', 'debt', {}, 'create');
    await db.execAsync("UPDATE sync_queue SET sync_status = 'failed', retry_policy_reason = 'non_retriable'");
    await importSnapshot({ customers: [{ id: 'yaw', name: 'server' }], credit_transactions: [] });
    expect(await all('SELECT id, name FROM customers ORDER BY id')).toEqual([
      { id: 'esi', name: 'here' },
      { id: 'yaw', name: 'server' },
    ]);
    expect(await idsOf('credit_transactions')).toEqual(['debt']);
  });

  test('a sale that the server lacks stays while its return or its cancel is unsent', async () => {
    // 'back' is an unsent return that points to 'sold' through `payment_ref`, and 'off' gets an
    // unsent cancellation below. Both sales are marked as synced, so only these links keep them.
    // 'old' has no such link and goes.
    await db.execAsync(`
      INSERT INTO transactions (id, store_id, total_cents, payment_ref, synced, upload_intent)
      VALUES ('sold', '${OUTLET}', 500, NULL, 1, 0), ('back', '${OUTLET}', -500, 'sold', 0, 1),
        ('off', '${OUTLET}', 500, NULL, 1, 0), ('old', '${OUTLET}', 500, NULL, 1, 0);
      INSERT INTO sales (id, store_id, synced)
      VALUES ('sold', '${OUTLET}', 1), ('back', '${OUTLET}', 0), ('off', '${OUTLET}', 1), ('old', '${OUTLET}', 1)`);
    await queue('order_cancellations', 'off', {}, 'create');
    await importSnapshot({ transactions: [], sales: [] });
    expect([await idsOf('transactions'), await idsOf('sales')]).toEqual([
      ['back', 'off', 'sold'],
      ['back', 'off', 'sold'],
    ]);
  });

  test('sales of this device stay until the server has them; all others are replaced', async () => {
    // The fractional quantity shows that amounts aren't rounded. `selected_quantity` isn't sent,
    // and is expected to be filled from `quantity`.
    const lines = (sale: string) => [{ id: `${sale}-server`, quantity: 2.6 }];
    const answer = ['unsent', 'edited', 'stub', 'new'].map((id) => ({ id, notes: 'server', items: lines(id) }));
    // The flags make the cases. 'unsent' waits for upload, 'edited' is synced but gets a queued
    // change, and 'stub' is neither synced nor meant for upload, so the server may replace it.
    // 'old' is synced and absent from the answer, and 'elsewhere' is out of scope.
    await db.execAsync(`
      INSERT INTO transactions (id, store_id, notes, synced, upload_intent) VALUES
        ('unsent', '${OUTLET}', 'here', 0, 1), ('edited', '${OUTLET}', 'here', 1, 0),
        ('stub', '${OUTLET}', 'here', 0, 0), ('old', '${OUTLET}', 'here', 1, 0), ('elsewhere', '${OTHER}', 'here', 1, 0);
      INSERT INTO transaction_items (id, transaction_id) VALUES ('unsent-here', 'unsent'), ('stub-here', 'stub'), ('old-here', 'old');
      INSERT INTO sales (id, store_id, notes, synced) VALUES ('unsent', '${OUTLET}', 'here', 0), ('old', '${OUTLET}', 'here', 1)`);
    await queue('transactions', `${OUTLET}:edited`);
    await importSnapshot({ transactions: answer, sales: answer });

    expect(await all('SELECT id, notes, synced, upload_intent FROM transactions ORDER BY id')).toEqual([
      { id: 'edited', notes: 'here', synced: 1, upload_intent: 0 },
      { id: 'elsewhere', notes: 'here', synced: 1, upload_intent: 0 },
      { id: 'new', notes: 'server', synced: 1, upload_intent: 0 },
      { id: 'stub', notes: 'server', synced: 1, upload_intent: 0 },
      { id: 'unsent', notes: 'here', synced: 0, upload_intent: 1 },
    ]);
    // Lines follow their sale. 'edited' is kept and had no lines here, so the server's line for it
    // isn't written either.
    expect(await all('SELECT id, quantity, selected_quantity FROM transaction_items ORDER BY id')).toEqual([
      { id: 'new-server', quantity: 2.6, selected_quantity: 2.6 },
      { id: 'stub-server', quantity: 2.6, selected_quantity: 2.6 },
      { id: 'unsent-here', quantity: 0, selected_quantity: null },
    ]);
    // 'edited' had no row in this table and its change is queued for `transactions`, so the
    // server's row is taken here although the one above was held back.
    expect(await all('SELECT id, notes FROM sales ORDER BY id')).toEqual([
      { id: 'edited', notes: 'server' },
      { id: 'new', notes: 'server' },
      { id: 'stub', notes: 'server' },
      { id: 'unsent', notes: 'here' },
    ]);
    // The change feed never brings these again.
    const kept = "json_extract(payload, '$.entity_id') AS id, table_name AS source";
    // Server rows that had to give way are set aside and not lost. They are read in the order they
    // were stored.
    expect(await all(`SELECT ${kept} FROM sync_dead_letters ORDER BY rowid`)).toEqual([
      { id: 'unsent', source: 'transactions' },
      { id: 'edited', source: 'transactions' },
      { id: 'unsent', source: 'sales' },
      { id: 'unsent-server', source: 'sale_items' },
    ]);
  });

  test('changes that waited from before are not taken in after it', async () => {
    // Three of these must go: 'older' is about this outlet and a list that the answer has,
    // 'listed' is about a unit that the answer names, and 'restored' would delete a customer whom
    // the answer names. The deletion of 'yaw' stays, as the answer doesn't name him.
    await db.execAsync(`INSERT INTO sync_dead_letters (id, table_name, operation, payload) VALUES
      ('older', 'customers', 'update', '{"entity_id":"ama","data":{"id":"ama","store_id":"${OUTLET}"}}'),
      ('foreign', 'customers', 'update', '{"entity_id":"esi","data":{"id":"esi","store_id":"${OTHER}"}}'),
      ('nameless', 'customers', 'update', '{"entity_id":"kojo","data":{"id":"kojo"}}'),
      ('listed', 'global_units', 'update', '{"entity_id":"tin","data":{"id":"tin"}}'),
      ('removed', 'customers', 'delete', '{"entity_id":"yaw","data":{"id":"yaw","store_id":"${OUTLET}"}}'),
      ('restored', 'customers', 'delete', '{"entity_id":"efua","data":{"id":"efua","store_id":"${OUTLET}"}}'),
      ('unreadable', 'customers', 'update', '{'),
      ('not told', 'agent_visits', 'update', '{"entity_id":"v","data":{"id":"v"}}')`);
    await importSnapshot({
      customers: [{ id: 'efua', name: 'Efua' }],
      global_units: [{ id: 'tin', name: 'Tin', abbreviation: 'tin' }],
    });
    expect(await idsOf('sync_dead_letters')).toEqual(['foreign', 'nameless', 'not told', 'removed', 'unreadable']);
  });

  test('the outbox keeps what is in it, sent or not, and takes nothing from the server', async () => {
    await queue('customers', 'ama');
    // An entry already sent must survive as well, since an import isn't the place where the outbox
    // is cleared.
    await db.execAsync(
      "INSERT INTO sync_queue (id, entity_type, entity_id, operation, sync_status) VALUES ('done', 'x', 'y', 'create', 'synced')",
    );
    await importSnapshot({ syncQueue: [{ id: 'theirs', entity_type: 'x' }] });
    expect(await idsOf('sync_queue')).not.toContain('theirs');
    expect(await all('SELECT entity_id FROM sync_queue')).toEqual([{ entity_id: 'ama' }, { entity_id: 'y' }]);
  });

  // The same person is passed as owner three times, with three results. The server's list makes
  // him a cashier, an empty list gives him no membership at all, and only `owner_id` on the store
  // makes him the owner, under an id built from outlet and user.
  test('a cashier who downloads an outlet stays a cashier; only whom the server names owns it', async () => {
    const members = [{ id: 'm1', user_id: 'kofi', role: 'cashier', user: { id: 'kofi', username: 'kofi' } }];
    const roles = () => all('SELECT id, role FROM store_members');
    await importSnapshot({ members }, KOFI);
    expect(await roles()).toEqual([{ id: 'm1', role: 'cashier' }]);
    await importSnapshot({ members: [] }, KOFI);
    expect(await roles()).toEqual([]);
    await importSnapshot({ members: [], store: { owner_id: 'kofi' } }, KOFI);
    expect(await roles()).toEqual([{ id: `member-${OUTLET}-kofi`, role: 'owner' }]);
  });

  test("settings changed here stay, but the stock authority is the server's", async () => {
    // None of these values is stored as sent: the interval of 2 becomes 5, the unreadable
    // threshold becomes 10, and the protocol version changes from text to a number.
    await importSnapshot({
      settings: { sync_interval_minutes: 2, low_stock_threshold: 'x', store_protocol_version: '2' },
    });
    const settings = () =>
      all(
        'SELECT sync_interval_minutes, low_stock_threshold, stock_authority, timezone, store_protocol_version, owner_wizard_completed_at FROM store_settings',
      );
    const first = {
      sync_interval_minutes: 5,
      low_stock_threshold: 10,
      stock_authority: 'legacy',
      timezone: 'Africa/Accra',
      store_protocol_version: 2,
      owner_wizard_completed_at: null,
    };
    expect(await settings()).toEqual([first]);
    await db.execAsync("UPDATE store_settings SET sync_interval_minutes = 30, owner_wizard_completed_at = 'yes'");
    await queue('store_settings', OUTLET);
    // With a change waiting, the local interval of 30 holds against the server's 20. The stock
    // authority is taken all the same, because it decides how stock is counted and isn't the
    // device's to choose.
    await importSnapshot({ settings: { sync_interval_minutes: 20, stock_authority: 'balances_v1' } });
    expect(await settings()).toEqual([
      { ...first, sync_interval_minutes: 30, stock_authority: 'balances_v1', owner_wizard_completed_at: 'yes' },
    ]);
    await db.execAsync('DELETE FROM sync_queue');
    // With the outbox empty the server's 20 applies. Fields that this answer lacks don't all
    // behave alike: the protocol version falls back to 0, while the stock authority and the
    // finished wizard stay.
    await importSnapshot({ settings: { sync_interval_minutes: 20 } });
    expect(await settings()).toEqual([
      {
        ...first,
        sync_interval_minutes: 20,
        stock_authority: 'balances_v1',
        store_protocol_version: 0,
        owner_wizard_completed_at: 'yes',
      },
    ]);
  });

  test('a till finds every product and every sale while a new snapshot is written', async () => {
    const rows = Array.from({ length: 2000 }, (_, index) => ({ id: `r${index}`, total_cents: 5 }));
    const answer = { products: rows, transactions: rows, sales: rows };
    // The first import makes the state before the second equal to the state after it, so any other
    // count seen in between must be a half-written one.
    await importSnapshot(answer);
    let isWriting = true;
    // The flag is cleared on failure too, or the loop below would never end. Awaiting `writing`
    // afterwards brings such a failure out.
    const writing = importSnapshot(answer).finally(() => {
      isWriting = false;
    });
    const found = new Set<string>();
    while (isWriting) {
      const counts = await all(`SELECT (SELECT COUNT(*) FROM products) AS products,
        (SELECT SUM(total_cents) FROM transactions) AS taken, (SELECT SUM(total_cents) FROM sales) AS sold`);
      found.add(JSON.stringify(counts));
      // Gives the event loop a turn between reads, so that the import can go on.
      await new Promise(setImmediate);
    }
    await writing;
    // A set with one entry means that each read saw the same figures: 2000 products, and 2000 × 5
    // = 10000 for either kind of sale.
    expect([...found]).toEqual(['[{"products":2000,"taken":10000,"sold":10000}]']);
  });

  test('a full disk leaves the old data and says so', async () => {
    await importSnapshot({ products: [{ id: 'old' }], customers: [{ id: 'ama' }] });
    await queue('customers', 'ama', { note: 'unsent' });
    const pages = await db.getFirstAsync<{ page_count: number }>('PRAGMA page_count');
    // Leaves room for 20 more pages, about 80 kB at SQLite's usual page size of 4096 bytes. The
    // descriptions alone take 3000 × 200 = 600,000 characters, so the import runs out of room
    // partway.
    await db.execAsync(`PRAGMA max_page_count = ${(pages?.page_count ?? 0) + 20}`);
    const products = Array.from({ length: 3000 }, (_, index) => ({ id: `p${index}`, description: 'x'.repeat(200) }));
    await expect(importSnapshot({ products, customers: [] })).rejects.toThrow('no room left');
    // A transaction left open would block the writes that follow, so the failed import has to
    // close its own.
    expect(await db.isInTransactionAsync()).toBe(false);
    expect(await idsOf('products')).toEqual(['old']);
    // The answer's empty list would have removed 'ama'. That she is still here shows that the
    // rollback covers all lists and not just the one that ran out of room.
    expect(await idsOf('customers')).toEqual(['ama']);
    expect(await all('SELECT entity_id FROM sync_queue')).toEqual([{ entity_id: 'ama' }]);
  });
});
