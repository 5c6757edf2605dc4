import { isWrite } from './sql-text';
import type { WasmConnection } from './wasm-connection';

/**
 * Keeps what a call writes as a whole or not at all: where no transaction is open, the call becomes one. `beforeCommit`
 * runs within it if anything was written.
 */
export function asTransaction<T>(
  connection: WasmConnection,
  sql: string,
  work: () => T,
  beforeCommit?: (result: T) => void,
): T {
  if (connection.inTransaction || !isWrite(sql)) return work();
  connection.exec('BEGIN');
  try {
    const result = work();
    if (connection.isWriting) beforeCommit?.(result);
    connection.exec('COMMIT');
    return result;
  } catch (error) {
    if (connection.inTransaction) connection.exec('ROLLBACK');
    throw error;
  }
}
