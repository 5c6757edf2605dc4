/*
 * Pulls pages of server changes into a real local database and reads the tables back with SQL. A
 * test seeds rows with `insertRow` and unsent work with `queueRow`, then pulls, mostly through
 * `pullPage`. A change that fails or has to wait for unsent work becomes a row in
 * `sync_dead_letters`, and `runSilentDeadLetterReplay` tries it again once the outbox is marked
 * sent or the cause is gone. The tests share that database and reuse ids such as `x`, `s1` and
 * `c1`, so each counts on finding no rows of an earlier test. Inside a test the order of pulls
 * matters, because later pages are judged against what earlier ones left.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { getLocalDb } from '@/db';
import { readCreditReloadOwed } from '@/db/marks/credit-reload-owed';
import { queueRow } from '@/services/sync/outbox/testing';
import { applyPullChangeBatch, nothingApplied } from './apply-page';
import { runSilentDeadLetterReplay } from './replay';
import { readPulledChanges } from './row-change';
import { insertRow, OUTLET, pullPage, readRow, readRows, type SentChange, withOpenOutlet } from './testing';

// Called at the top level, ahead of the `beforeEach` hooks in the blocks below: those insert rows
// already and need the database by then.
withOpenOutlet();
// Failing changes are provoked on purpose here, and the code under test warns and logs errors
// about them.
beforeEach(() => {
  for (const level of ['log', 'info', 'warn', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {});
});

/**
 * Spread into rows so that they belong to the open outlet; a credit row of another store is
 * refused, as the test of the failing letter shows.
 */
const store = { store_id: OUTLET };
/**
 * One hour apart and in one format, so they sort as text just as they do in time. Tests that need
 * a device clock running ahead use a date in 2040 instead.
 */
const [EARLIER, LATER, LAST] = ['2026-03-05T10:00:00.000Z', '2026-03-05T11:00:00.000Z', '2026-03-05T12:00:00.000Z'];
/**
 * There is no ORDER BY, which is enough as long as the tests that look inside expect a single
 * letter. The three columns let `toEqual` compare whole rows.
 */
const letters = () => readRows('SELECT table_name, error_message, replay_count FROM sync_dead_letters');
/**
 * Stands in for a finished push: the queue rows stay and only their status changes, which is what
 * releases the changes held back by them.
 */
const markAllSent = async () => (await getLocalDb()).runAsync("UPDATE sync_queue SET sync_status = 'synced'");

describe('a page', () => {
  it('is written in the order that its tables need, and says what it changed', async () => {
    const items = [{ id: 'l1', product_id: 'p1', quantity: 2, unit_price: 250 }];
    // The product comes last although the sale's line needs it. The line carries no name of its
    // own, so `Rice 5 kg` can reach `transaction_items` only if products are written before
    // transactions.
    const result = await pullPage(
      ['transactions', { id: 's1', ...store, total_cents: 500, payment_method: 'cash', items, created_at: EARLIER }],
      ['sale_events', { id: 'e1' }],
      ['unheard_of', { id: 'x' }],
      ['products', { id: 'p1', ...store, name: 'Rice 5 kg' }],
    );
    // Four changes are sent and three count: a table that nobody knows is passed over without
    // being an error, and it is missing from `changedTables` too.
    expect(result).toMatchObject({ processed: 3, hadApplyErrors: false });
    expect([...result.changedTables].sort()).toEqual(['products', 'sale_events', 'transactions']);
    expect(await readRow('transaction_items')).toMatchObject({ product_name: 'Rice 5 kg', unit_price_cents: 250 });
    // No `sales` row was sent. It is made from the transaction, and a cash sale of 500 counts as
    // paid in full.
    expect(await readRow('sales')).toMatchObject({ id: 's1', buyer_payment_status: 'paid', amount_paid_cents: 500 });
    expect(await readRow('sale_items')).toMatchObject({ id: 'l1', sale_id: 's1' });
  });

  // Both columns belong to the key, so on a conflict no column is left to update. The second round
  // must still count as processed and leave no letter.
  it('may bring a row again that has nothing but its key', async () => {
    const item = ['fulfillment_batch_items', { batch_id: 'b1', sale_id: 's1' }] as const;
    for (const _ of [1, 2]) expect(await pullPage([...item])).toMatchObject({ processed: 1 });
    expect([await readRows('SELECT sale_id FROM fulfillment_batch_items'), await letters()]).toEqual([
      [{ sale_id: 's1' }],
      [],
    ]);
  });

  // The order stands at `packed`, version 2. Neither the transaction's `placed`, nor the sale's
  // own version 1, nor version 2 sent once more may move it back or close it.
  it('that repeats how an order began leaves it where it has come to', async () => {
    const transaction = { id: 's1', ...store, total_cents: 500, payment_method: 'cod', created_at: EARLIER };
    const sale = { ...transaction, fulfillment_status: 'packed', version: 2 };
    await pullPage(['sales', sale]);
    await pullPage(['transactions', { ...transaction, metadata: { fulfillment_status: 'placed' } }]);
    await pullPage(['sales', { ...sale, fulfillment_status: 'placed', version: 1 }]);
    await pullPage(['sales', sale]);
    expect(await readRow('sales')).toMatchObject({ fulfillment_status: 'packed', lifecycle_status: 'open' });
  });

  it('goes in without the change that fails, of which nothing stays behind', async () => {
    const db = await getLocalDb();
    // Has the same product and unit as `bad` below, so writing `bad` replaces it. That it survives
    // the failed pull shows that a failed change doesn't cost the row it would have replaced.
    await insertRow('product_uom_stacks', { id: 'old', product_id: 'p1', uom_id: 'box' });
    // Refuses just the one id, so the other row of the same table can still go in.
    await db.execAsync(`CREATE TRIGGER refuse BEFORE INSERT ON product_uom_stacks WHEN NEW.id = 'bad'
      BEGIN SELECT RAISE(ABORT, 'it breaks'); END`);
    const result = await pullPage(
      ['product_uom_stacks', { id: 'good', product_id: 'p2', uom_id: 'box' }],
      ['product_uom_stacks', { id: 'bad', product_id: 'p1', uom_id: 'box' }],
      ['customers', { id: 'c1', ...store, name: 'Ama' }],
    );
    // `good` and the customer make two. `hadApplyErrors` stays false because the failed change was
    // kept as a letter and isn't lost; the next test has the opposite case.
    expect(result).toMatchObject({ processed: 2, hadApplyErrors: false });
    expect(await readRows('SELECT id FROM product_uom_stacks ORDER BY id')).toEqual([{ id: 'good' }, { id: 'old' }]);
    expect(await letters()).toEqual([
      { table_name: 'product_uom_stacks', error_message: expect.stringContaining('it breaks'), replay_count: 0 },
    ]);

    // With the cause gone the letter goes in, and only now does `old` give way to `bad`.
    await db.execAsync('DROP TRIGGER refuse');
    expect(await runSilentDeadLetterReplay()).toMatchObject({ replayed: 1, replayedTables: ['product_uom_stacks'] });
    expect(await readRows('SELECT id FROM product_uom_stacks ORDER BY id')).toEqual([{ id: 'bad' }, { id: 'good' }]);
  });

  it('has to come again when a failed change can’t be kept', async () => {
    const db = await getLocalDb();
    // The first trigger makes a change fail, the second also refuses the letter that would have
    // kept it.
    await db.execAsync(`
      CREATE TRIGGER refuse BEFORE INSERT ON customers WHEN NEW.id = 'bad' BEGIN SELECT RAISE(ABORT, 'no'); END;
      CREATE TRIGGER full BEFORE INSERT ON sync_dead_letters BEGIN SELECT RAISE(ABORT, 'full'); END`);
    const result = await pullPage(['customers', { id: 'bad' }], ['customers', { id: 'c1', name: 'Ama' }]);
    // True tells the caller that a change is neither written nor kept, so this page can't be
    // counted as done. The other customer goes in all the same.
    expect(result).toMatchObject({ processed: 1, hadApplyErrors: true });
    expect(await readRows('SELECT id FROM customers')).toEqual([{ id: 'c1' }]);
  });

  it('is written no further once the pull has to stop', async () => {
    // More than one portion: the page is written 500 changes at a time, so 700 leave 200 for a
    // second one.
    const changes = Array.from({ length: 700 }, (_, index) => ({
      table: 'product_categories',
      operation: 'create',
      entity_id: `c${index}`,
      data: { id: `c${index}`, ...store },
    }));
    // Handed in by the test, because a call that throws returns no result; what was written before
    // the stop can be read only from here.
    const taken = nothingApplied();
    // Passes while nothing is counted yet and throws at the first check after the first portion.
    const assertGoesOn = async () => {
      if (taken.processed > 0) throw new Error('stop');
    };
    await expect(applyPullChangeBatch(changes, { taken, assertGoesOn })).rejects.toThrow('stop');
    // The tally has to match the rows that stayed: a portion counted but undone, or kept but not
    // counted, would show up here.
    expect(await readRows('SELECT COUNT(*) AS count FROM product_categories')).toEqual([{ count: taken.processed }]);
    expect(taken).toMatchObject({ processed: 500, changedTables: new Set(['product_categories']) });
  });

  it('may delete a row, write it again and delete others', async () => {
    await insertRow('product_categories', { id: 'a', name: 'Drinks' });
    // Order within one table decides the outcome. If the deletes were gathered and run at the end,
    // `a` would finish deleted; if they ran first, `b` would finish alive.
    await pullPage(
      ['product_categories', { id: 'a', deleted_at: EARLIER }],
      ['product_categories', { id: 'b', ...store, name: 'Soap' }],
      ['product_categories', { id: 'a', ...store, name: 'Drinks again', deleted_at: null }],
      ['product_categories', { id: 'b' }, { operation: 'delete', server_timestamp: LATER }],
    );
    // The delete of `b` carries no `deleted_at`, so its time is taken from the `server_timestamp`
    // beside the data.
    expect(await readRows('SELECT name, deleted_at FROM product_categories ORDER BY id')).toEqual([
      { name: 'Drinks again', deleted_at: null },
      { name: 'Soap', deleted_at: LATER },
    ]);
  });
});

describe('work that this device hasn’t sent', () => {
  // The queued entry often has another type or id than the changed row: a sale's records wait for
  // the transaction queued as outlet and id, and a line waits for its parent, found through
  // `sale_id` or `order_id`. The field that says `theirs` is the one to be checked.
  const cases: [what: string, table: string, queued: [type: string, id: string], row: Record<string, unknown>][] = [
    ['a customer', 'customers', ['customers', 'x'], { name: 'theirs' }],
    ['a sale', 'transactions', ['transactions', `${OUTLET}:x`], { notes: 'theirs' }],
    ['a sale’s commerce record', 'sales', ['transactions', `${OUTLET}:x`], { notes: 'theirs', version: 9 }],
    ['a line of a sale', 'sale_items', ['sales', 's1'], { sale_id: 's1', product_name: 'theirs' }],
    ['an order', 'orders', ['transactions', `${OUTLET}:x`], { notes: 'theirs' }],
    ['a line of an order', 'order_items', ['orders', 'o1'], { order_id: 'o1', product_name: 'theirs' }],
    ['a shelf label', 'product_categories', ['product_categories', 'x'], { name: 'theirs' }],
    ['a visit', 'agent_visits', ['agent_visits', 'x'], { notes: 'theirs' }],
  ];

  it.each(cases)('keeps the server from changing %s until it is sent', async (_what, table, [type, id], row) => {
    const column = Object.keys(row).find((name) => row[name] === 'theirs') ?? '';
    await insertRow(table, { id: 'x', [column]: 'ours' });
    // A push that failed counts as unsent just like one that hasn't been tried.
    await queueRow({ entity_type: type, entity_id: id, sync_status: 'failed' });
    const change = { id: 'x', ...store, ...row, updated_at: LATER };
    expect(await pullPage([table, change])).toMatchObject({ processed: 0 });
    // A held letter isn't even attempted, so waiting doesn't raise its `replay_count` and can't
    // use up the six tries that a failing letter has.
    expect(await runSilentDeadLetterReplay()).toMatchObject({ attempted: 0 });
    expect(await readRow(table)).toMatchObject({ [column]: 'ours' });
    expect(await letters()).toMatchObject([{ error_message: `DEFERRED_PENDING_LOCAL:${table}:x`, replay_count: 0 }]);

    await markAllSent();
    expect(await runSilentDeadLetterReplay()).toMatchObject({ replayed: 1 });
    expect(await readRow(table)).toMatchObject({ [column]: 'theirs' });
    expect(await letters()).toEqual([]);
  });

  it('is not undone by a change that has waited too long', async () => {
    await insertRow('customers', { id: 'x', name: 'ours', version: 4 });
    await insertRow('customers', { id: 'y', name: 'ours', version: 4 });
    for (const id of ['x', 'y']) await queueRow({ entity_type: 'customers', entity_id: id });
    // Both rows stand at version 4 here, and version 5 of each becomes a letter while the queue
    // holds them.
    const theirs = (id: string, version: number): SentChange => [
      'customers',
      { id, ...store, name: `version ${version}`, version },
    ];
    await pullPage(theirs('x', 5), theirs('y', 5));
    await markAllSent();
    // The newer change makes the waiting one needless.
    await pullPage(theirs('x', 6));
    expect(await letters()).toHaveLength(1);
    // The server's answer to the push has brought this row ahead.
    await (await getLocalDb()).runAsync("UPDATE customers SET version = 6 WHERE id = 'y'");
    // The letter of `y` counts as replayed although its version 5 is behind the 6 known here: it
    // is settled and goes away without writing, so the name stays `ours`.
    expect(await runSilentDeadLetterReplay()).toMatchObject({ replayed: 1 });
    expect(await readRows('SELECT name FROM customers ORDER BY id')).toEqual([{ name: 'version 6' }, { name: 'ours' }]);
  });

  it('keeps the version that the feed gave a change while it waits', async () => {
    await insertRow('sales', { id: 's1', ...store, notes: 'ours', version: 4 });
    await queueRow({ entity_type: 'sales', entity_id: 's1' });
    // The version stands beside the data, not in it. The letter has to carry it along, or the
    // replayed row would not end at 5.
    await pullPage(['sales', { id: 's1', ...store, notes: 'theirs' }, { version: 5 }]);
    await markAllSent();
    await runSilentDeadLetterReplay();
    expect(await readRow('sales')).toMatchObject({ notes: 'theirs', version: 5 });
  });

  it('gives way to the server’s first copy, whatever its clock said', async () => {
    // Version 0 against the server's 1: the version decides, even though this row's time lies
    // years ahead.
    await insertRow('customers', { id: 'x', name: 'ours', version: 0, updated_at: '2040-01-01T00:00:00.000Z' });
    await queueRow({ entity_type: 'customers', entity_id: 'x' });
    await pullPage(['customers', { id: 'x', ...store, name: 'theirs', version: 1, updated_at: LATER }]);
    await markAllSent();
    await runSilentDeadLetterReplay();
    expect(await readRow('customers')).toMatchObject({ name: 'theirs' });
  });

  it('gives way to totals that changed without a new version, whatever the clocks said', async () => {
    // Both sides have version 2, and by time the local row would win. The waiting change must be
    // written nevertheless, or the second visit would be missing.
    await insertRow('customers', { id: 'x', version: 2, total_visits: 1, updated_at: '2040-01-01T00:00:00.000Z' });
    await queueRow({ entity_type: 'customers', entity_id: 'x' });
    await pullPage(['customers', { id: 'x', ...store, version: 2, total_visits: 2, updated_at: LATER }]);
    await markAllSent();
    await runSilentDeadLetterReplay();
    expect(await readRow('customers')).toMatchObject({ total_visits: 2 });
  });

  it('takes the letters of a row in the server’s order', async () => {
    await insertRow('customers', { id: 'x', version: 2, updated_at: '2040-01-01T00:00:00.000Z' });
    await queueRow({ entity_type: 'customers', entity_id: 'x' });
    const change = { id: 'x', ...store, version: 2 };
    // Same row, same version, but the change sent first has the later time. Sorted by
    // `updated_at`, 500 would be written first and 0 would win; in the order of arrival it ends at
    // 500.
    await pullPage(
      ['customers', { ...change, credit_balance_cents: 0, updated_at: '2040-01-01T00:00:00.000Z' }],
      ['customers', { ...change, credit_balance_cents: 500, updated_at: LATER }],
    );
    await markAllSent();
    await runSilentDeadLetterReplay();
    expect(await readRow('customers')).toMatchObject({ credit_balance_cents: 500 });
  });

  it('stays unsent when the server repeats the sale’s header', async () => {
    // Nothing is queued here: `synced` and `upload_intent` on the row itself mark it as unsent.
    await insertRow('transactions', { id: 's1', ...store, synced: 0, upload_intent: 1, cashier_id: 'kofi' });
    await insertRow('transaction_items', { id: 'l1', transaction_id: 's1', quantity: 2 });
    const items = [{ id: 'l1', quantity: 1 }];
    const header = { id: 's1', ...store, notes: 'theirs', cashier_id: '', items };
    expect(await pullPage(['transactions', header, { operation: 'upsert' }])).toMatchObject({ processed: 1 });
    // The server's note is taken, but an empty cashier doesn't wipe `kofi`, and both marks stay,
    // so the sale will still be sent.
    expect(await readRow('transactions')).toMatchObject({
      notes: 'theirs',
      cashier_id: 'kofi',
      synced: 0,
      upload_intent: 1,
    });
    // The server's line says 1; the lines of an unsent sale are kept as they were made here.
    expect(await readRow('transaction_items')).toMatchObject({ quantity: 2 });
    // A delete doesn't go through either while the transaction is unsent.
    expect(await pullPage(['sales', { id: 's1' }, { operation: 'delete' }])).toMatchObject({ processed: 0 });
  });

  it('doesn’t hold up letters that are free to go', async () => {
    await queueRow({ entity_type: 'customers', entity_id: 'held' });
    // These changes are older than the free one. A replay that took a limited number of the oldest
    // letters and only then looked which are held might never get to the free one.
    const held = Array.from(
      { length: 550 },
      (_, version): SentChange => ['customers', { id: 'held', ...store, version }],
    );
    await pullPage(...held);
    // Queued only so that the change turns into a letter; deleting the entry afterwards sets that
    // letter free.
    await queueRow({ entity_type: 'product_categories', entity_id: 'free' });
    await pullPage(['product_categories', { id: 'free', ...store, name: 'Soap' }]);
    await (await getLocalDb()).runAsync("DELETE FROM sync_queue WHERE entity_id = 'free'");
    expect(await runSilentDeadLetterReplay()).toMatchObject({ attempted: 1, replayed: 1 });
  });
});

describe('a letter that keeps failing', () => {
  it('is left alone after the sixth time', async () => {
    // Belongs to another store than the open outlet, so no replay can make it succeed.
    await pullPage(['credit_transactions', { id: 'd1', store_id: 'elsewhere', amount_cents: 100, type: 'debit' }]);
    expect(await letters()).toMatchObject([{ error_message: expect.stringMatching(/^\[INVALID_CREDIT_SCOPE\]/) }]);
    // The failure during the pull itself doesn't count: it takes six replays, and only the sixth
    // reports the letter as exhausted.
    for (let time = 1; time <= 6; time += 1) {
      expect(await runSilentDeadLetterReplay()).toMatchObject({ failed: 1, exhausted: time === 6 ? 1 : 0 });
    }
    expect(await runSilentDeadLetterReplay()).toMatchObject({ attempted: 0 });
    // The letter isn't deleted. It stays with the time at which it was reported and is no longer
    // attempted.
    expect(await readRow('sync_dead_letters')).toMatchObject({ support_reported_at: expect.any(String) });
  });
});

describe('a customer’s balance', () => {
  // Sends the balance as a whole, while `debt` and `cheque` below send single ledger rows. The
  // tests check that the same money isn't counted by both ways.
  const customer = (credit_balance_cents: number, at = LATER): SentChange => [
    'customers',
    { id: 'c1', ...store, name: 'Ama', credit_balance_cents, updated_at: at },
  ];
  const debt = (id: string, amount_cents: number, at = LATER): SentChange => [
    'credit_transactions',
    { id, ...store, customer_id: 'c1', amount_cents, type: 'debit', created_at: at },
    { server_timestamp: at },
  ];
  // The id is fixed, so a second call is a new state of the same cheque and not another one. The
  // amount is negative because it lessens the debt.
  const cheque = (status: string): SentChange => [
    'credit_transactions',
    { id: 'q', ...store, customer_id: 'c1', amount_cents: -500, type: 'cheque', cheque_details: { status } },
    { server_timestamp: LAST },
  ];
  const balance = async () => (await readRow('customers'))?.credit_balance_cents;
  // Each test starts from 1000 as of `EARLIER`, so what is sent with the default time is newer.
  beforeEach(() => insertRow('customers', { id: 'c1', ...store, credit_balance_cents: 1000, updated_at: EARLIER }));

  it('is loaded anew where an edit of the customer waits for a choice', async () => {
    await (await getLocalDb()).runAsync("UPDATE customers SET updated_at = '2040-01-01T00:00:00.000Z'");
    // An edit that failed and waits for a choice, on a customer whose own time is ahead of the
    // server's.
    const review = { sync_status: 'failed', retry_policy_reason: 'needs_review' } as const;
    await queueRow({ entity_type: 'customers', entity_id: 'c1', operation: 'update', payload: {}, ...review });
    await pullPage([
      'credit_transactions',
      { id: 'p', ...store, customer_id: 'c1', type: 'payment', amount_cents: -300 },
    ]);
    // The payment leaves a mark for this outlet that its credit has to be loaded again, instead of
    // relying on the sum kept here.
    expect(await readCreditReloadOwed(await getLocalDb(), store.store_id)).toBeTruthy();
  });

  it('that the server sends holds its ledger already', async () => {
    // 1000 and the debt of 300 make the 1300 that the server sends. Adding the ledger row on top
    // would give 1600.
    await pullPage(debt('d1', 300), customer(1300));
    expect(await balance()).toBe(1300);
    // The other way round in the page, with the same result: 1500, not 1700.
    await pullPage(customer(1500, LAST), debt('d2', 200, LAST));
    expect(await balance()).toBe(1500);
    // The ledger row may come a page later than the balance that holds it, and a row may come twice.
    await pullPage(customer(1600, LAST));
    // `d3` is no later than the balance of 1600 that came before it, and `d1` is known already, so
    // neither adds anything.
    await pullPage(debt('d3', 100, LAST), debt('d1', 300));
    expect(await balance()).toBe(1600);
  });

  it('follows a ledger that comes without it', async () => {
    // Without a balance from the server the ledger moves it: 1000 + 300 = 1300. When the same row
    // then comes with 500, only the difference of 200 is added, which makes 1500 and not 1800.
    await pullPage(debt('d1', 300));
    await pullPage(debt('d1', 500));
    expect(await balance()).toBe(1500);
    // A pending cheque moves nothing. Once cleared it takes off 500, and its repetition in the
    // same page takes off nothing more.
    await pullPage(cheque('pending'));
    expect(await balance()).toBe(1500);
    await pullPage(cheque('cleared'), cheque('cleared'));
    expect(await balance()).toBe(1000);
  });

  it('that unsent money has moved stays, and takes in the money of others', async () => {
    // Unsent money of this customer: the server's balance can't contain it yet.
    await queueRow({ entity_type: 'credit_transactions', entity_id: 'mine', payload: { customer_id: 'c1' } });
    // The name is taken, the balance isn't: 1300 comes from 1000 plus the ledger row of 300. The
    // 7000 below proves it, since it changes nothing.
    await pullPage(customer(1300), debt('d1', 300));
    expect(await readRow('customers')).toMatchObject({ name: 'Ama', credit_balance_cents: 1300 });
    await pullPage(customer(7000));
    expect(await balance()).toBe(1300);
  });

  it('is the server’s while only what a payment pays is unsent, also after a page that broke off before its ledger', async () => {
    // The page that broke off: the balance is in, its ledger row isn't.
    await pullPage(customer(1300));
    // An allocation only says what a payment pays and doesn't move the balance, so unlike an
    // unsent ledger row it doesn't keep the server's figure out. The debt that follows must not
    // turn 1300 into 1600.
    await queueRow({ entity_type: 'payment_allocations', entity_id: 'share', payload: { customer_id: 'c1' } });
    await pullPage(customer(1300), debt('d1', 300));
    expect(await balance()).toBe(1300);
  });
});

describe('stock', () => {
  const stock = (quantity: number, version: number, updated_at = LATER): SentChange => [
    'inventory',
    { ...store, product_id: 'p1', quantity, version, updated_at },
  ];
  const onFloor = async () => (await readRow('inventory'))?.quantity;
  // The product has a stock figure of its own, which should follow `inventory`; 1 is a value that
  // the tests don't expect to see again.
  beforeEach(() => insertRow('products', { id: 'p1', ...store, stock_quantity: 1 }));

  it('of the server is lessened by what was sold here meanwhile', async () => {
    const adjustments = [{ adjustment_id: 'a1', product_id: 'p1', quantity_change: -3 }];
    await queueRow({ entity_type: 'transactions', entity_id: `${OUTLET}:s1`, payload: { adjustments } });
    // The unsent sale of 3 comes off the server's latest figure, 10 - 3 = 7, and only once
    // although two figures arrive in the page.
    await pullPage(stock(12, 2), stock(10, 3));
    expect(await onFloor()).toBe(7);
    expect(await readRow('products')).toMatchObject({ stock_quantity: 7 });
  });

  it('that is older than what is known here is left out', async () => {
    await pullPage(stock(10, 5));
    // Version 4 loses to 5 in spite of its later time. It counts as processed, because leaving out
    // an old figure is a proper outcome.
    expect(await pullPage(stock(4, 4, LAST))).toMatchObject({ processed: 1 });
    expect(await onFloor()).toBe(10);
    await insertRow('inventory_adjustments', {
      id: 'a',
      ...store,
      product_id: 'p1',
      quantity_after: 6,
      created_at: LAST,
    });
    // Version 6 is newer, but its time lies before the adjustment made at `LAST`, so it can't know
    // of that one and is left out.
    await pullPage(stock(8, 6));
    expect(await onFloor()).toBe(10);
  });

  it('that is counted by place comes from the places', async () => {
    await pullPage(['store_settings', { ...store, stock_authority: 'balances_v1' }]);
    await insertRow('inventory_locations', { id: 'f', ...store, code: 'floor' });
    const at = (location_id: string, quantity_base: number): SentChange => [
      'inventory_balances',
      { ...store, product_id: 'p1', location_id, quantity_base },
    ];
    // Once the setting names the balances as authority, the 99 is ignored and only the place with
    // code `floor` counts: 20, without the 5 in the van.
    await pullPage(stock(99, 1), at('f', 20), at('van', 5));
    expect(await onFloor()).toBe(20);
    // The data is empty, so outlet, product and place have to be read from the id.
    await pullPage(['inventory_balances', {}, { operation: 'delete', entity_id: `${OUTLET}:p1:van` }]);
    expect(await readRows('SELECT location_id FROM inventory_balances')).toEqual([{ location_id: 'f' }]);
  });

  it('in a warehouse stays when an older part of another outlet’s feed brings it once more', async () => {
    const inWarehouse = (store_id: string, quantity_base: number, version: number): SentChange => [
      'inventory_balances',
      { store_id, product_id: 'p1', location_id: 'warehouse', quantity_base, version },
    ];
    await pullPage(inWarehouse(OUTLET, 20, 5), inWarehouse('other', -3, 2));
    // Versions are compared for each outlet by itself: 4 is behind the 5 of this outlet, while 3
    // is ahead of the 2 of the other. Comparing across outlets would drop the second change too.
    await pullPage(inWarehouse(OUTLET, 90, 4), inWarehouse('other', -8, 3));
    const rows = await readRows('SELECT quantity_base FROM inventory_balances ORDER BY quantity_base');
    expect(rows).toEqual([{ quantity_base: -8 }, { quantity_base: 20 }]);
  });

  it('of one outlet goes without that of the others', async () => {
    await insertRow('inventory', { product_id: 'p1', store_id: 'other', quantity: 5 });
    await pullPage(stock(10, 1));
    // `inventory` is keyed by outlet and product. Going by the product alone would delete the
    // other outlet's row as well.
    await pullPage(['inventory', { deleted_at: LAST }, { entity_id: `${OUTLET}:p1` }]);
    expect(await readRows('SELECT store_id FROM inventory WHERE deleted_at IS NULL')).toEqual([{ store_id: 'other' }]);
  });
});

describe('a delete', () => {
  it('takes a product out of use, also while it is being changed here', async () => {
    await insertRow('products', { id: 'p1', is_active: 1, stock_quantity: 5 });
    await insertRow('store_products', { ...store, product_id: 'p1', is_active: 1, version: null });
    // The unsent edit holds back the new name as a letter, but not the delete after it; the delete
    // also clears that letter away.
    await queueRow({ entity_type: 'products', entity_id: 'p1' });
    await pullPage(['products', { id: 'p1', name: 'Rice', version: 2 }]);
    await pullPage(['products', { id: 'p1', deleted_at: LATER }]);
    expect(await readRow('products')).toMatchObject({ deleted_at: LATER, is_active: 0, stock_quantity: 0 });
    expect(await readRow('store_products')).toMatchObject({ is_active: 0, version: 1 });
    expect(await letters()).toEqual([]);
  });

  // Each row gives the table, what the row had before and what has to be left; null means that the
  // row itself is gone. A member keeps the `revoked_at` it had instead of taking the time of the
  // delete.
  it.each([
    ['store_members', { revoked_at: EARLIER }, { status: 'revoked', revoked_at: EARLIER, deleted_at: LATER }],
    ['users', { is_active: 1 }, { is_active: 0 }],
    ['customers', { is_active: 1 }, { is_active: 0, deleted_at: LATER }],
    ['product_images', {}, { deleted_at: LATER }],
    ['global_units', {}, null],
    ['role_permissions', {}, null],
  ] as const)('of %s', async (table, before, after) => {
    await insertRow(table, { id: 'x', ...before });
    await pullPage([table, { id: 'x', deleted_at: LATER }]);
    const row = await readRow(table);
    if (after) expect(row).toMatchObject(after);
    else expect(row).toBeNull();
  });

  it('is told from a member who was let in again', async () => {
    const member = { id: 'm1', ...store, user_id: 'u1', status: 'active', is_active: true };
    // The row was updated after its `deleted_at` and says that it is active, so the old mark is
    // dropped and not taken for a delete.
    await pullPage(['store_members', { ...member, deleted_at: EARLIER, updated_at: LATER }]);
    expect(await readRow('store_members')).toMatchObject({ status: 'active', is_active: 1, deleted_at: null });
  });

  it.each(['merchant_members', 'location_assignments'])('takes the right away that a row of %s gave', async (table) => {
    await insertRow(table, { id: 'x', user_id: 'u1', is_active: 1 });
    await pullPage([table, { id: 'x', user_id: 'u1', is_active: false }]);
    // Whether the row is removed or only switched off doesn't matter here: no active one may be
    // left.
    expect(await readRow(table, 'is_active = 1')).toBeNull();
  });
});

describe('a sale', () => {
  it('learns from its transaction where the goods are, unless it knows better', async () => {
    const sale = { id: 's1', ...store, fulfillment_status: 'packed', lifecycle_status: 'open', version: 2 };
    const header = (status: string) => ({ id: 's1', ...store, metadata: { fulfillmentStatus: status } });
    // The transaction knows of a later step than the sale, so `delivered` wins and closes the sale
    // as well.
    await pullPage(['sales', sale], ['transactions', header('delivered')]);
    expect(await readRow('sales')).toMatchObject({ fulfillment_status: 'delivered', lifecycle_status: 'completed' });
    // `packing` would be a step back and is ignored. `shipped` also lies before `delivered`, but
    // it comes with version 3 of the sale itself, and that one rules.
    await pullPage(
      ['transactions', header('packing')],
      ['sales', { ...sale, fulfillment_status: 'shipped', version: 3 }],
    );
    expect(await readRow('sales')).toMatchObject({ fulfillment_status: 'shipped' });
  });

  // Cancelled is final for what the transaction reports: a header that says `packed` doesn't open
  // the sale again, nor do the repeated pages after it.
  it('stays cancelled when the pages repeat how its order went', async () => {
    const sale = { id: 's1', ...store, fulfillment_status: 'cancelled', lifecycle_status: 'cancelled', version: 2 };
    const header = (status: string) => ({ id: 's1', ...store, metadata: { fulfillmentStatus: status } });
    await pullPage(['sales', sale]);
    await pullPage(['transactions', header('packed')]);
    await pullPage(['transactions', header('cancelled')]);
    await pullPage(['sales', sale]);
    expect(await readRow('sales')).toMatchObject({ fulfillment_status: 'cancelled', lifecycle_status: 'cancelled' });
  });

  // Only order lines are sent; each also becomes a sale line with the same id, and so the delete
  // has to reach both.
  it('loses the line that its order loses', async () => {
    const line = (id: string, fields = {}): SentChange => ['order_items', { id, order_id: 's1', ...fields }];
    await pullPage(line('a'), line('b'));
    await pullPage(line('b', { deleted_at: LATER }));
    expect(await readRows('SELECT id FROM sale_items WHERE deleted_at IS NULL')).toEqual([{ id: 'a' }]);
  });

  it('made here from a transaction gives way to the server’s', async () => {
    // Creates a sale on this device that the server hasn't numbered. The server's version 1 must
    // replace it, and not be taken for something already known.
    await pullPage(['transactions', { id: 's1', ...store, total_cents: 500 }]);
    await pullPage(['sales', { id: 's1', ...store, channel: 'field', total_cents: 500 }, { version: 1 }]);
    expect(await readRow('sales')).toMatchObject({ channel: 'field', version: 1, synced: 1 });
  });
});

it('doesn’t open a visit again that has ended here', async () => {
  await insertRow('agent_visits', { id: 'v1', status: 'ended' });
  // Counted as processed, so the outdated status is dropped for good and doesn't wait as a letter.
  expect(await pullPage(['agent_visits', { id: 'v1', status: 'active' }])).toMatchObject({ processed: 1 });
  expect(await readRow('agent_visits')).toMatchObject({ status: 'ended' });
});

it('keeps what a customer’s change leaves out', async () => {
  const known = { created_by: 'kofi', primary_owner_id: 'esi', party_type: 'institution', institution_id: 'school' };
  await insertRow('customers', { id: 'c1', ...store, town: 'Tema', ...known });
  // A field that is absent stays, a field that is null is cleared: the owner goes, the town
  // remains until the next change names it. `is_active` is absent too, and the 0 shows that no
  // default is put in its place.
  await pullPage(['customers', { id: 'c1', name: 'School', primary_owner_id: null }]);
  expect(await readRow('customers')).toMatchObject({ ...known, primary_owner_id: null, town: 'Tema', is_active: 0 });
  await pullPage(['customers', { id: 'c1', name: 'School', town: null }]);
  expect(await readRow('customers')).toMatchObject({ town: null });
});

it.each([
  ['a payment that is new here has the accounts loaded anew', 'new', true],
  ['one that is known asks for nothing', 'known', false],
])('with a customer who seems newer by this till’s clock, %s', async (_, paymentId, isOwed) => {
  const payment = { ...store, customer_id: 'x', type: 'payment', amount_cents: -900, created_at: EARLIER };
  // Same version on both sides, but this row's time is later, so the server's 300 looks outdated.
  // It is really 1200 - 900, the balance after the payment.
  await insertRow('customers', { id: 'x', ...store, version: 2, credit_balance_cents: 1200, updated_at: LAST });
  // The same payment under another id: in the first case the sent one is new here, in the second
  // it is this very row.
  await insertRow('credit_transactions', { id: 'known', ...payment });
  const sent = [
    ['credit_transactions', { id: paymentId, ...payment }],
    ['customers', { id: 'x', ...store, version: 2, credit_balance_cents: 300, updated_at: LATER }],
  ] as const;
  const changes = sent.map(([table, data]) => ({ table, operation: 'update', entity_id: data.id, data }));
  await applyPullChangeBatch(readPulledChanges(changes), { mayBeOvertaken: true });
  // Only a payment not yet known puts the balance kept here in doubt, and then the mark to load
  // the accounts again has to be set.
  expect(Boolean(await readCreditReloadOwed(await getLocalDb(), OUTLET))).toBe(isOwed);
});
