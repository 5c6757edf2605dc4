/*
 * Migrates an old database whose sale lines point at their sale with ON DELETE CASCADE, then
 * replaces the sale and expects its line to be there still.
 */
import { expect, it } from 'vitest';
import { createPhoneDriver } from '../../../test/phone/driver';
import { runLocalMigrations } from './index';

it('a file with foreign keys loses them, so that replacing a sale keeps its lines', async () => {
  const db = await createPhoneDriver().open('old.db');
  await db.execAsync(`
    CREATE TABLE transactions (id TEXT PRIMARY KEY, store_id TEXT);
    CREATE TABLE transaction_items (
      id TEXT PRIMARY KEY,
      transaction_id TEXT REFERENCES transactions(id) ON DELETE CASCADE,
      quantity REAL
    );
    INSERT INTO transactions VALUES ('t', 'st');
    INSERT INTO transaction_items VALUES ('i', 't', 2);
  `);
  await runLocalMigrations(db);
  // REPLACE deletes the old row before it inserts the new one. With enforcement on, a cascade left
  // in the table would take line 'i' along.
  await db.execAsync("PRAGMA foreign_keys = ON; INSERT OR REPLACE INTO transactions (id) VALUES ('t')");
  expect(await db.getAllAsync('SELECT id, transaction_id, quantity FROM transaction_items')).toEqual([
    { id: 'i', transaction_id: 't', quantity: 2 },
  ]);
});
