import { SqliteError } from '@/lib/diagnostics/sqlite-error';
import type { WasmConnection } from '../wasm-connection';
import type { Call, Result } from './protocol';

/**
 * The calls that were committed, each written by its own transaction. When the worker dies before its answer arrives,
 * the next one finds here whether the call was carried out, and with what result.
 */
const TABLE =
  'CREATE TABLE driver_calls (client TEXT, call INTEGER, result TEXT, PRIMARY KEY (client, call)) WITHOUT ROWID';
const TABLE_MISSING = /no such table: driver_calls/;

export function leaveToken(connection: WasmConnection, client: string, call: Call, result: Result): void {
  const leave = () =>
    connection.run('INSERT INTO driver_calls (client, call, result) VALUES (?, ?, ?)', [
      client,
      call.id,
      JSON.stringify(result),
    ]);
  try {
    leave();
  } catch (error) {
    // The table comes with the first write, not before: a file without tables is how others know a new one.
    if (!isTableMissing(error)) throw error;
    connection.exec(TABLE);
    leave();
  }
  connection.run('DELETE FROM driver_calls WHERE client = ? AND call < ?', [client, call.answeredBelow]);
}

/** Undefined when nothing of the call was kept. */
export function resultOf(connection: WasmConnection, client: string, call: Call): Result | undefined {
  try {
    const sql = 'SELECT result FROM driver_calls WHERE client = ? AND call = ?';
    const [row] = connection.all(sql, [client, call.id]);
    return typeof row?.result === 'string' ? (JSON.parse(row.result) as Result) : undefined;
  } catch (error) {
    if (isTableMissing(error)) return undefined;
    throw error;
  }
}

/** Keeps only what these clients may still ask for. */
export function forgetTokens(connection: WasmConnection, living: readonly string[]): void {
  try {
    for (const { client = null } of connection.all('SELECT DISTINCT client FROM driver_calls')) {
      if (living.includes(String(client))) continue;
      connection.run('DELETE FROM driver_calls WHERE client = ?', [client]);
    }
  } catch (error) {
    if (!isTableMissing(error)) throw error;
  }
}

function isTableMissing(error: unknown): boolean {
  return error instanceof SqliteError && TABLE_MISSING.test(error.message);
}
