import { SQLITE_MISUSE, SqliteError } from '@/lib/diagnostics/sqlite-error';
import type { LocalDb, SqliteDriver, SqlParams, SqlRow } from './types';
import { WorkerConnection } from './worker/connection';
import { storageUnavailable } from './worker/failures';
import { DIRECTORY, type Operation, type Results, type Table } from './worker/protocol';

/** SQLite in the browser and the desktop shell: one worker holds the files for all tabs. */
export const sqliteDriver: SqliteDriver = {
  async open(fileName, onReplaced = () => {}) {
    assertSupported();
    const connection = new WorkerConnection(fileName, onReplaced);
    const db = createHandle(connection);
    try {
      await db.execAsync('');
      return db;
    } catch (error) {
      await connection.close();
      throw error;
    }
  },

  async deleteFile(fileName) {
    assertSupported();
    let isGone = false;
    const connection = new WorkerConnection(fileName, () => {
      isGone = true;
    });
    try {
      await connection.perform({ kind: 'delete-file' });
    } catch (error) {
      // The worker died after it had deleted the file, before it could say so.
      if (!isGone) throw error;
    } finally {
      await connection.close();
    }
  },

  async hasFiles() {
    assertSupported();
    const root = await navigator.storage.getDirectory();
    try {
      await root.getDirectoryHandle(DIRECTORY);
      return true;
    } catch (error) {
      return !(error instanceof DOMException && error.name === 'NotFoundError');
    }
  },
};

function assertSupported(): void {
  if (typeof window === 'undefined') throw new Error('There is no local database engine on this platform.');
  if (!window.isSecureContext) throw storageUnavailable('the page was not loaded over https');
  const isMissing =
    !('locks' in navigator) || !navigator.storage?.getDirectory || typeof BroadcastChannel !== 'function';
  if (isMissing) throw storageUnavailable('private file storage is missing');
  // Before Chrome 108 these files answer with promises, for which SQLite can't wait. This came with the same version.
  if (!CSS.supports('height', '1dvh')) throw storageUnavailable('private file storage is too old');
}

function createHandle(connection: WorkerConnection): LocalDb {
  let isClosed = false;

  async function perform<O extends Operation>(operation: O): Promise<Results[O['kind']]> {
    if (isClosed) throw new SqliteError('database is closed', SQLITE_MISUSE);
    return connection.perform(operation);
  }

  async function select<T>(sql: string, params: SqlParams = [], limit = Number.POSITIVE_INFINITY): Promise<T[]> {
    // The caller names the shape of its rows; here is the one place where the statement's columns become that shape.
    return toRows(await perform({ kind: 'select', sql, params, limit })) as T[];
  }

  return {
    async execAsync(sql) {
      await perform({ kind: 'exec', sql });
    },
    runAsync: async (sql, params = []) => ({ changes: await perform({ kind: 'run', sql, params }) }),
    getFirstAsync: async <T>(sql: string, params?: SqlParams) => (await select<T>(sql, params, 1))[0] ?? null,
    getAllAsync: (sql, params) => select(sql, params),
    runManyAsync: (statements) => perform({ kind: 'many', statements }),
    runRowsAsync: (sql, rows) => perform({ kind: 'rows', sql, rows }),
    isInTransactionAsync: async () => connection.inTransaction,
    async closeAsync() {
      if (isClosed) return;
      isClosed = true;
      await connection.close();
    },
  };
}

function toRows({ columns, values }: Table): SqlRow[] {
  return values.map((list) => {
    const row: SqlRow = {};
    columns.forEach((name, column) => {
      row[name] = list[column] ?? null;
    });
    return row;
  });
}
