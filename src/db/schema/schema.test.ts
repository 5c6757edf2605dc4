/*
 * Runs the schema text through the phone test driver and holds the outcome against what SQLite
 * reports. The shared `db` is opened and given the schema before each test. The first group covers
 * running the text twice and replacing parent rows. The second compares `SCHEMA_TABLES` with
 * SQLite's own catalogue and tries `addColumnSql` on a filled table.
 */
import { beforeEach, describe, expect, it } from 'vitest';
import { createPhoneDriver } from '../../../test/phone/driver';
import type { LocalDb } from '../driver/types';
import { addColumnSql, SCHEMA_TABLES, type SchemaColumn } from './columns';
import { LOCAL_DB_SCHEMA } from './index';

let db: LocalDb;

beforeEach(async () => {
  db = await createPhoneDriver().open('schema.db');
  await db.execAsync(LOCAL_DB_SCHEMA);
});

describe('the schema text', () => {
  it('runs again on a file that has it and leaves its rows alone', async () => {
    // Names no status or retry count, so the values expected below can only come from the column
    // defaults.
    await db.runAsync(
      "INSERT INTO sync_queue (id, entity_type, entity_id, operation) VALUES ('q', 'sales', 's', 'create')",
    );
    await db.execAsync(LOCAL_DB_SCHEMA);
    expect(await db.getFirstAsync('SELECT sync_status, retry_count FROM sync_queue')).toEqual({
      sync_status: 'pending',
      retry_count: 0,
    });
  });

  // A snapshot replaces parents whole while children still wait for upload.
  it('keeps children when their parent is replaced or deleted', async () => {
    await db.execAsync(`
      PRAGMA foreign_keys = ON;
      INSERT INTO stores (id) VALUES ('st');
      INSERT INTO products (id, store_id) VALUES ('p', 'st');
      INSERT INTO customers (id, store_id) VALUES ('c', 'st');
      INSERT INTO transactions (id, store_id, customer_id) VALUES ('t', 'st', 'c');
      INSERT INTO transaction_items (id, transaction_id, product_id) VALUES ('i', 't', 'p');
      INSERT INTO inventory (product_id, store_id, quantity) VALUES ('p', 'st', 5);
      INSERT INTO credit_transactions (id, customer_id, store_id, transaction_id) VALUES ('d', 'c', 'st', 't');

      INSERT OR REPLACE INTO stores (id) VALUES ('st');
      INSERT OR REPLACE INTO products (id, store_id) VALUES ('p', 'st');
      INSERT OR REPLACE INTO customers (id, store_id) VALUES ('c', 'st');
      INSERT OR REPLACE INTO transactions (id, store_id) VALUES ('t', 'st');
      DELETE FROM products; DELETE FROM customers; DELETE FROM transactions; DELETE FROM stores;
    `);
    for (const child of ['transaction_items', 'inventory', 'credit_transactions']) {
      expect(await db.getAllAsync(`SELECT * FROM ${child}`), child).toHaveLength(1);
    }
  });
});

describe('the schema as data', () => {
  interface TableInfo {
    name: string;
    type: string;
    notnull: number;
    dflt_value: string | null;
    pk: number;
  }

  it('says what SQLite says', async () => {
    const tables = await db.getAllAsync<{ name: string }>(
      "SELECT name FROM sqlite_master WHERE type = 'table' AND name NOT LIKE 'sqlite_%'",
    );
    expect([...SCHEMA_TABLES.keys()].sort()).toEqual(tables.map((table) => table.name).sort());
    for (const table of SCHEMA_TABLES.values()) {
      const info = await db.getAllAsync<TableInfo>(`PRAGMA table_info(${table.name})`);
      // `table_info` lists columns in table order, so the comparison covers their order as well.
      const columns = info.map(
        ({ name, type, notnull, dflt_value }): SchemaColumn => ({
          name,
          type,
          notNull: notnull === 1,
          ...(dflt_value !== null && { defaultSql: dflt_value }),
        }),
      );
      // `pk` is 0 outside the key, else the column's place in it, counted from 1. In
      // `inventory_balances`, `id` has 0 and `location_id` 3.
      const key = info.filter((column) => column.pk > 0).sort((a, b) => a.pk - b.pk);
      // SQLite reports a default written as an expression without its outer parentheses, so they
      // come off here too.
      expect(
        table.columns.map((column) => ({
          ...column,
          ...(column.defaultSql && { defaultSql: column.defaultSql.replace(/^\((.*)\)$/, '$1') }),
        })),
        table.name,
      ).toEqual(columns);
      expect(table.primaryKey, table.name).toEqual(key.map((column) => column.name));
    }
  });

  it('can add every kind of column to a table that already has a row', async () => {
    // The row matters: SQLite refuses some added columns, such as one with a non-constant default,
    // only when the table has rows.
    await db.execAsync("CREATE TABLE old (first TEXT); INSERT INTO old VALUES ('kept')");
    const columns = [...SCHEMA_TABLES.values()].flatMap((table) => table.columns);
    // Blanking the name makes columns of equal definition share a key, so each distinct definition
    // is tried once.
    const kinds = new Map(columns.map((column) => [JSON.stringify({ ...column, name: '' }), column]));
    for (const [index, column] of [...kinds.values()].entries()) {
      await db.execAsync(addColumnSql('old', { ...column, name: `c${index}` }));
    }
    expect(await db.getAllAsync('SELECT first FROM old')).toEqual([{ first: 'kept' }]);
  });
});
