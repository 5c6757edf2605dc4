/*
 * Sets up a fresh database with one open outlet for tests of the pull, and writes and reads rows
 * in it directly. Changes given to `pullPage` go through `readPulledChanges` and then
 * `applyPullChangeBatch`, so a test covers reading and writing together and can check the tables
 * afterwards.
 */
import { beforeEach } from 'vitest';
import { getLocalDb } from '@/db';
import type { SqlRow, SqlValue } from '@/db/driver/types';
import { useTestDb } from '@/db/testing';
import { secureStorage } from '@/lib/access/secure-storage';
import { applyPullChangeBatch } from './apply-page';
import { readPulledChanges } from './row-change';

export const OUTLET = '5f0c2f1e-0000-4000-8000-000000000001';

/** For each test a fresh database with one outlet, which is open. */
export function withOpenOutlet(): void {
  useTestDb();
  beforeEach(async () => {
    await secureStorage.setCurrentStoreId(OUTLET);
    await insertRow('stores', { id: OUTLET, name: 'Market Street' });
  });
}

/**
 * Keys and values come in the same order, so each `?` meets its column. Only the values are bound;
 * the table and column names become part of the SQL text.
 */
export async function insertRow(table: string, row: Record<string, SqlValue>): Promise<void> {
  const columns = Object.keys(row);
  const db = await getLocalDb();
  await db.runAsync(
    `INSERT INTO ${table} (${columns.join(', ')}) VALUES (${columns.map(() => '?').join(', ')})`,
    Object.values(row),
  );
}

/** The first row, or null. */
export async function readRow(table: string, where = '1'): Promise<SqlRow | null> {
  return (await getLocalDb()).getFirstAsync(`SELECT * FROM ${table} WHERE ${where}`);
}

export async function readRows(sql: string): Promise<SqlRow[]> {
  return (await getLocalDb()).getAllAsync(sql);
}

export type SentChange = [table: string, data: Record<string, unknown>, fields?: object];

/** Takes in changes as the feed sends them, in one page. */
export function pullPage(...sent: SentChange[]) {
  // `fields` is spread last and so wins: `{ operation: 'delete' }` replaces the 'update' set here.
  const changes = sent.map(([table, data, fields]) => ({
    table,
    operation: 'update',
    entity_id: data.id ?? null,
    data,
    ...fields,
  }));
  return applyPullChangeBatch(readPulledChanges(changes));
}
