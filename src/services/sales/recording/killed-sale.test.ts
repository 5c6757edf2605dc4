/*
 * Checks that recording a sale is atomic on the till. The database driver is wrapped so that the
 * files are copied before each statement of one sale, and every copy is then opened as if the app
 * had restarted. Row counts and totals from each copy must match the state before the sale or the
 * state after it, with nothing in between.
 */
import { expect, it, vi } from 'vitest';
import { getLocalDb, type LocalDb, setSqliteDriverForTests } from '@/db';
import type { MemoryFiles } from '@/db/driver/node';
import type { SqliteDriver } from '@/db/driver/types';
import { TINY } from '../../../../server/testing';
import { createPhoneDriver } from '../../../../test/phone/driver';
import { cocoaFor, sell } from '../testing';

/**
 * TOTAL gives 0 where SUM would give null on an empty table. The balance is read without a filter,
 * which works because the test adds a single customer.
 */
const TRACES = `SELECT
  (SELECT COUNT(*) FROM transactions) AS till, (SELECT COUNT(*) FROM transaction_items) AS tillLines,
  (SELECT COUNT(*) FROM sales) AS sales, (SELECT COUNT(*) FROM sale_items) AS lines,
  (SELECT COUNT(*) FROM inventory_adjustments) AS movements, (SELECT TOTAL(quantity) FROM inventory) AS stock,
  (SELECT COUNT(*) FROM credit_transactions) AS ledger, (SELECT COUNT(*) FROM payment_allocations) AS shares,
  (SELECT credit_balance_cents FROM customers) AS balance, (SELECT COUNT(*) FROM sync_queue) AS outbox`;

it('is all there or not at all, killed at any statement', async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  const disk = createPhoneDriver();
  /** The files as a process that died just then would have left them. */
  let remains: MemoryFiles[] | null = null;
  const mayDie = <T>(statement: () => T): T => {
    // The copy is taken before the statement runs, so it lacks that statement's effect. While
    // remains is null nothing is copied.
    remains?.push(disk.copyFiles());
    return statement();
  };
  const watched = (db: LocalDb): LocalDb => ({
    execAsync: (sql) => mayDie(() => db.execAsync(sql)),
    runAsync: (sql, params) => mayDie(() => db.runAsync(sql, params)),
    runRowsAsync: (sql, rows) => mayDie(() => db.runRowsAsync(sql, rows)),
    getFirstAsync: (sql, params) => mayDie(() => db.getFirstAsync(sql, params)),
    getAllAsync: (sql, params) => mayDie(() => db.getAllAsync(sql, params)),
    // A batch is run one statement at a time, so that a kill can also fall between two statements
    // of it.
    async runManyAsync(statements) {
      const changes = [];
      for (const statement of statements) changes.push(...(await mayDie(() => db.runManyAsync([statement]))));
      return changes;
    },
    isInTransactionAsync: () => db.isInTransactionAsync(),
    closeAsync: () => db.closeAsync(),
  });
  const driver: SqliteDriver = { ...disk, open: async (name) => watched(await disk.open(name)) };
  await setSqliteDriverForTests(driver);
  const db = await getLocalDb();
  await db.runAsync("INSERT INTO customers (id, store_id, name) VALUES (?, ?, 'Adwoa')", [
    TINY.customerId,
    TINY.storeId,
  ]);
  const olderId = await sell(cocoaFor(3000, 'on_account'));
  const without = await db.getFirstAsync(TRACES);

  // Copying starts only now, so the setup and the older sale are not among the kill points.
  remains = [];
  const olderAllocationLines = [{ saleId: olderId, amountCents: 3000 }];
  // Of the 9000 in cash, 6000 goes to this sale and 3000 clears the older one. The balance becomes
  // 3000 + 4000 - 3000 = 4000.
  await sell(
    cocoaFor(10_000, 'cash', 9000, { isPartial: true, salePaidCents: 6000, debtCleared: 3000, olderAllocationLines }),
  );
  // The last copy shows the files after the final statement, which no copy taken beforehand could.
  const crashes = [...remains, disk.copyFiles()];
  remains = null;
  const whole = {
    till: 2,
    tillLines: 2,
    sales: 2,
    lines: 2,
    movements: 2,
    stock: -4,
    ledger: 3,
    shares: 1,
    balance: 4000,
    outbox: 6,
  };

  // Equal states collapse into one string. The set keeps the order of first appearance, so the
  // untouched state has to come first.
  const found = new Set<string>();
  for (const files of crashes) {
    const restarted = createPhoneDriver();
    restarted.replaceFiles(files);
    await setSqliteDriverForTests(restarted);
    found.add(JSON.stringify(await (await getLocalDb()).getFirstAsync(TRACES)));
  }
  // Guards against a wrapper that copies too little, which would leave few moments tested.
  expect(crashes.length).toBeGreaterThan(25);
  expect([...found].map((traces) => JSON.parse(traces))).toEqual([without, whole]);
});
