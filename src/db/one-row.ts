/*
 * Writes one record by its id or as a new row, with column names taken from the record's keys and
 * values bound in the same key order.
 */
import type { LocalDb, SqlValue } from './driver/types';
import { sqliteInPlaceholders } from './sql-helpers';

// The keys become column names: give these records that the code has built, never one from outside.

type Columns<Row> = { [Column in keyof Row]: SqlValue };

export async function insertOneRow<Row extends Columns<Row>>(db: LocalDb, table: string, row: Row): Promise<void> {
  const columns = Object.keys(row);
  await db.runAsync(
    `INSERT INTO ${table} (${columns.join(', ')}) VALUES (${sqliteInPlaceholders(columns.length)})`,
    Object.values<SqlValue>(row),
  );
}

export async function updateOneRow<Row extends Columns<Row>>(
  db: LocalDb,
  table: string,
  id: string,
  changes: Row,
): Promise<void> {
  const assignments = Object.keys(changes).map((column) => `${column} = ?`);
  // The id is bound last, for the ? after WHERE. Changes without a key would leave SET empty,
  // which SQLite refuses as a syntax error.
  await db.runAsync(`UPDATE ${table} SET ${assignments.join(', ')} WHERE id = ?`, [
    ...Object.values<SqlValue>(changes),
    id,
  ]);
}
