import { type FileStore, FileVfs } from '@/db/driver/file-vfs';
import type { SqlValue } from '@/db/driver/types';
import type { SqliteWasmModule } from '@/db/driver/wasm-connection';

const OK = 0;
const BUSY = 5;
const ROW = 100;
const DONE = 101;
/** SQLite copies bound bytes at once. */
const TRANSIENT = -1;

/**
 * What expo-sqlite does on Android below its JavaScript, on the engine that the other tests run on: each call does what
 * SQLiteModule.kt and its C++ do, and throws what they throw. Whoever calls gives databases and statements their numbers.
 */
export function createNativeSqlite(sqlite: SqliteWasmModule, files: FileStore) {
  const databases = new Map<number, { pointer: number; path: string }>();
  const statements = new Map<number, { pointer: number; databaseId: number }>();
  sqlite.vfs_register(new FileVfs(sqlite, files), true);

  let memory = Buffer.from(sqlite.HEAPU8.buffer);
  /** SQLite's memory moves when it grows. */
  function heap(): Buffer {
    if (memory.buffer !== sqlite.HEAPU8.buffer) memory = Buffer.from(sqlite.HEAPU8.buffer);
    return memory;
  }
  const text = (at: number, end = heap().indexOf(0, at)) => heap().toString('utf8', at, end);

  /** Lends SQLite these bytes, with a zero behind them. */
  function lend<T>(value: string | Uint8Array, use: (at: number, length: number) => T): T {
    const bytes = typeof value === 'string' ? Buffer.from(value) : value;
    const at = sqlite._sqlite3_malloc(bytes.length + 1);
    heap().set(bytes, at);
    heap()[at + bytes.length] = 0;
    try {
      return use(at, bytes.length);
    } finally {
      sqlite._sqlite3_free(at);
    }
  }

  const out = sqlite._sqlite3_malloc(4);
  /** With the pointer that the call leaves at `out`. */
  function result(call: () => number): { code: number; pointer: number } {
    heap().writeUInt32LE(0, out);
    const code = call();
    return { code, pointer: heap().readUInt32LE(out) };
  }

  /** The C++ appends the code as a character, not as digits. */
  const errorOf = (db: number) =>
    new Error(`Error code ${String.fromCharCode(sqlite._sqlite3_errcode(db))}: ${text(sqlite._sqlite3_errmsg(db))}`);

  function opened<T>(map: Map<number, T>, id: number): T {
    const found = map.get(id);
    if (found === undefined) throw new Error('Access to closed resource');
    return found;
  }
  const database = (id: number) => opened(databases, id).pointer;
  const statement = (id: number) => opened(statements, id).pointer;

  function exec(db: number, sql: string): void {
    const { code, pointer } = result(() => lend(sql, (at) => sqlite._sqlite3_exec(db, at, 0, 0, out)));
    if (code === OK || !pointer) return;
    const message = text(pointer);
    sqlite._sqlite3_free(pointer);
    throw new Error(message);
  }

  function bind(pointer: number, index: number, value: SqlValue): number {
    if (value === null) return sqlite._sqlite3_bind_null(pointer, index);
    if (typeof value === 'string')
      return lend(value, (at, length) => sqlite._sqlite3_bind_text(pointer, index, at, length, TRANSIENT));
    if (ArrayBuffer.isView(value))
      return lend(value, (at, length) => sqlite._sqlite3_bind_blob(pointer, index, at, length, TRANSIENT));
    if (typeof value !== 'number') throw new Error(`a value of type ${typeof value} can't be stored`);
    if (!Number.isInteger(value)) return sqlite._sqlite3_bind_double(pointer, index, value);
    // Kotlin makes a Long of each whole number, the largest one where it is larger.
    if (value >= 2 ** 63) return sqlite._sqlite3_bind_int64(pointer, index, -1, 2 ** 31 - 1);
    if (value < -(2 ** 63)) return sqlite._sqlite3_bind_int64(pointer, index, 0, -(2 ** 31));
    return sqlite._sqlite3_bind_int64(pointer, index, value | 0, Math.floor(value / 2 ** 32));
  }

  function columnValue(pointer: number, column: number): SqlValue {
    switch (sqlite._sqlite3_column_type(pointer, column)) {
      case 1:
      case 2:
        return sqlite._sqlite3_column_double(pointer, column);
      case 3: {
        const at = sqlite._sqlite3_column_text(pointer, column);
        return text(at, at + sqlite._sqlite3_column_bytes(pointer, column));
      }
      case 4: {
        const at = sqlite._sqlite3_column_blob(pointer, column);
        return sqlite.HEAPU8.slice(at, at + sqlite._sqlite3_column_bytes(pointer, column));
      }
      default:
        return null;
    }
  }

  function columnValues(pointer: number): SqlValue[] {
    const values: SqlValue[] = [];
    const count = sqlite._sqlite3_column_count(pointer);
    for (let column = 0; column < count; column += 1) values.push(columnValue(pointer, column));
    return values;
  }

  /** True when the statement gave a row, false when it is done. */
  function step(pointer: number, db: number): boolean {
    const code = sqlite._sqlite3_step(pointer);
    if (code === ROW) return true;
    if (code === DONE) return false;
    throw errorOf(db);
  }

  return {
    /** Two connections to one file are one here: there is no shared memory, by which a phone keeps them apart. */
    open(id: number, path: string): void {
      const shared = Array.from(databases.values()).find((other) => other.path === path);
      if (shared) return void databases.set(id, shared);
      const { code, pointer } = result(() => lend(path, (at) => sqlite._sqlite3_open(at, out)));
      if (code !== OK) throw new Error(`Could not open database ${path}.`);
      databases.set(id, { pointer, path });
      // Otherwise SQLite writes no WAL without that memory.
      exec(pointer, 'PRAGMA locking_mode = EXCLUSIVE');
    },

    close(id: number): void {
      const db = database(id);
      databases.delete(id);
      for (const [statementId, { pointer, databaseId }] of statements) {
        if (databaseId !== id) continue;
        sqlite._sqlite3_finalize(pointer);
        statements.delete(statementId);
      }
      if (Array.from(databases.values()).some((other) => other.pointer === db)) return;
      if (sqlite._sqlite3_close(db) !== OK) throw errorOf(db);
    },

    delete(path: string): void {
      if (Array.from(databases.values()).some((database) => database.path === path))
        throw new Error(`Unable to delete database '${path}' that is currently open. Close it prior to deletion.`);
      if (!files.exists(path)) throw new Error(`Database '${path}' not found`);
      files.delete(path);
    },

    exec: (id: number, sql: string): void => exec(database(id), sql),
    isInTransaction: (id: number): boolean => sqlite._sqlite3_get_autocommit(database(id)) === 0,

    prepare(id: number, statementId: number, sql: string): void {
      const db = database(id);
      const { code, pointer } = result(() =>
        lend(sql, (at, length) => sqlite._sqlite3_prepare_v3(db, at, length + 1, 0, out, 0)),
      );
      if (code !== OK) throw errorOf(db);
      statements.set(statementId, { pointer, databaseId: id });
    },

    /** Values and bytes go by their place, counted from 0. */
    run(id: number, databaseId: number, values: Record<string, SqlValue>, bytes: Record<string, Uint8Array>) {
      const db = database(databaseId);
      const pointer = statement(id);
      sqlite._sqlite3_reset(pointer);
      sqlite._sqlite3_clear_bindings(pointer);
      const given = [...Object.entries(values), ...Object.entries(bytes)];
      // A phone takes a missing value for null, and drops one too many. A browser refuses both, and so do the tests.
      const expected = sqlite._sqlite3_bind_parameter_count(pointer);
      if (given.length !== expected)
        throw new Error(`the statement takes ${expected} values, ${given.length} were given`);
      for (const [place, value] of given) bind(pointer, Number(place) + 1, value);
      const code = sqlite._sqlite3_step(pointer);
      if (code !== ROW && code !== DONE) {
        const error = errorOf(db);
        if ((code & 0xff) === BUSY) sqlite._sqlite3_reset(pointer);
        throw error;
      }
      return { changes: sqlite._sqlite3_changes(db), firstRowValues: code === ROW ? columnValues(pointer) : [] };
    },

    step(id: number, databaseId: number): SqlValue[] | null {
      const db = database(databaseId);
      return step(statement(id), db) ? columnValues(statement(id)) : null;
    },

    getAll(id: number, databaseId: number): SqlValue[][] {
      const db = database(databaseId);
      const pointer = statement(id);
      const rows: SqlValue[][] = [];
      while (step(pointer, db)) rows.push(columnValues(pointer));
      return rows;
    },

    reset(id: number, databaseId: number): void {
      const db = database(databaseId);
      if (sqlite._sqlite3_reset(statement(id)) !== OK) throw errorOf(db);
    },

    getColumnNames(id: number): string[] {
      const pointer = statement(id);
      const count = sqlite._sqlite3_column_count(pointer);
      return Array.from({ length: count }, (_, column) => text(sqlite._sqlite3_column_name(pointer, column)));
    },

    finalize(id: number, databaseId: number): void {
      const db = database(databaseId);
      const pointer = statement(id);
      statements.delete(id);
      if (sqlite._sqlite3_finalize(pointer) !== OK) throw errorOf(db);
    },
  };
}
