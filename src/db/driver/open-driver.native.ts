import { deleteDatabaseAsync, openDatabaseAsync, type SQLiteDatabase, type SQLiteStatement } from 'expo-sqlite';
import {
  NO_ROOM_TEXT,
  SQLITE_BUSY,
  SQLITE_CONSTRAINT,
  SQLITE_ERROR,
  SQLITE_FULL,
  SqliteError,
} from '@/lib/diagnostics/sqlite-error';
import { nativeCauseOf } from '@/platform/native-cause';
import { inlineValues } from './inline-values';
import { firstWord, isDataChange, isWrite } from './sql-text';
import type { LocalDb, SqliteDriver, SqlParams, SqlStatement } from './types';

/** SQLite on the device. Every call of its API crosses to the native side, so the aim is few of them. */
export const sqliteDriver: SqliteDriver = {
  async open(fileName) {
    // Otherwise a connection that is stuck would be handed out again to whoever wants a fresh one.
    const database = await explained(() => openDatabaseAsync(fileName, { useNewConnection: true }));
    return createHandle(new DeviceConnection(database));
  },

  async deleteFile(fileName) {
    for (const suffix of ['', '-journal', '-wal', '-shm']) {
      await deleteDatabaseAsync(fileName + suffix).catch((error) => {
        if (!/not found/i.test(String(error))) throw toSqliteError(error);
      });
    }
  },
};

function createHandle(connection: DeviceConnection): LocalDb {
  return {
    execAsync: (sql) => connection.exec(sql),
    runAsync: (sql, params = []) => connection.run(sql, params),
    getFirstAsync: <T>(sql: string, params: SqlParams = []) => connection.first<T>(sql, params),
    getAllAsync: <T>(sql: string, params: SqlParams = []) => connection.all<T>(sql, params),
    runManyAsync: (statements) => connection.runMany(statements),
    runRowsAsync: (sql, rows) => connection.runRows(sql, rows),
    isInTransactionAsync: () => connection.isInTransaction(),
    closeAsync: () => connection.close(),
  };
}

const KEPT_STATEMENTS = 64;

/** An INSERT of one plain row: what stands before and behind its values is the same for every row. */
const ONE_PLAIN_ROW = /^(\s*(?:INSERT|REPLACE)\b[^?]*?\bVALUES\s*)(\([^()]*\))(\s*(?:ON\s+CONFLICT\b[^?]*)?)$/i;

/** Runs one call after the other: the native side would run them side by side, in any order. */
class DeviceConnection {
  readonly #database: SQLiteDatabase;
  readonly #statements = new Map<string, SQLiteStatement>();
  #last: Promise<unknown> = Promise.resolve();

  constructor(database: SQLiteDatabase) {
    this.#database = database;
  }

  exec(sql: string): Promise<void> {
    return this.#inTurn(() => this.#execWhole(sql));
  }

  run(sql: string, params: SqlParams): Promise<{ changes: number }> {
    return this.#withStatement(sql, async (statement) => {
      const { changes } = await statement.executeAsync([...params]);
      return { changes: isDataChange(sql) ? changes : 0 };
    });
  }

  first<T>(sql: string, params: SqlParams): Promise<T | null> {
    return this.#withStatement(sql, async (statement) => {
      const result = await statement.executeAsync<T>([...params]);
      // Where the first step gave no row, `getFirstAsync` takes it again: a change would happen twice.
      if (isDataChange(sql)) return (await result.getAllAsync())[0] ?? null;
      const row = await result.getFirstAsync();
      // With rows left to read the statement would keep the file from changing.
      await result.resetAsync();
      return row;
    });
  }

  all<T>(sql: string, params: SqlParams): Promise<T[]> {
    return this.#withStatement(sql, async (statement) => (await statement.executeAsync<T>([...params])).getAllAsync());
  }

  /** All statements in one text, which also notes what each one changed. */
  runMany(statements: readonly SqlStatement[]): Promise<number[]> {
    return this.#runCounted(
      statements[0]?.sql ?? '',
      statements.map(({ sql, params = [] }) => {
        const count = isDataChange(sql) ? 'changes()' : '0';
        return `${inlineValues(sql)(params)}\n;INSERT INTO temp.call_changes VALUES (${count})`;
      }),
    );
  }

  async runRows(sql: string, rows: readonly SqlParams[]): Promise<number> {
    const [, start, values, rest = ''] = ONE_PLAIN_ROW.exec(sql) ?? [];
    // SQLite works out a query in there once for the whole statement.
    if (start && values && rows.length > 0 && !/\bSELECT\b/i.test(rest)) {
      // Parsing the same statement for each row would take most of a download.
      const fillRow = inlineValues(values);
      const all = start + rows.map((row) => fillRow(row)).join() + rest;
      const [changed = 0] = await this.#runCounted(sql, [`${all}\n;INSERT INTO temp.call_changes VALUES (changes())`]);
      return changed;
    }
    const fill = inlineValues(sql);
    const changes = await this.#runCounted(sql, [
      'INSERT INTO temp.call_changes VALUES (0)',
      ...rows.map((row) => `${fill(row)}\n;UPDATE temp.call_changes SET rows = rows + changes()`),
    ]);
    return changes[0] ?? 0;
  }

  isInTransaction(): Promise<boolean> {
    return this.#inTurn(() => this.#database.isInTransactionAsync());
  }

  close(): Promise<void> {
    return this.#inTurn(async () => {
      for (const statement of this.#statements.values()) await statement.finalizeAsync();
      this.#statements.clear();
      await this.#database.closeAsync();
    });
  }

  #runCounted(firstSql: string, texts: readonly string[]): Promise<number[]> {
    return this.#inTurn(async () => {
      const start = 'CREATE TEMP TABLE IF NOT EXISTS call_changes (rows INTEGER);DELETE FROM temp.call_changes';
      await this.#execWhole([start, ...texts].join('\n;'), firstSql);
      const counts = await this.#database.getAllAsync<{ rows: number }>('SELECT rows FROM temp.call_changes');
      return counts.map(({ rows }) => rows);
    });
  }

  /** Where no transaction is open, the text becomes one. */
  async #execWhole(text: string, firstSql = text): Promise<void> {
    if (!isWrite(firstSql) || this.#database.isInTransactionSync()) return this.#database.execAsync(text);
    try {
      await this.#database.execAsync(`BEGIN;${text}\n;COMMIT`);
    } catch (error) {
      if (this.#database.isInTransactionSync()) await this.#database.execAsync('ROLLBACK');
      throw error;
    }
  }

  /** Preparing and finalizing cost a crossing each, so the statements in use are kept. */
  #withStatement<T>(sql: string, work: (statement: SQLiteStatement) => Promise<T>): Promise<T> {
    return this.#inTurn(async () => {
      const statement = this.#statements.get(sql) ?? (await this.#database.prepareAsync(sql));
      // Put back at the end, so that the first of the map is the one not used for longest.
      this.#statements.delete(sql);
      try {
        const result = await work(statement);
        // The others do part of their work while they are prepared.
        if (!isDataChange(sql) && firstWord(sql) !== 'SELECT') await statement.finalizeAsync();
        else this.#statements.set(sql, statement);
        return result;
      } catch (error) {
        await statement.finalizeAsync().catch(() => {});
        throw error;
      } finally {
        await this.#dropOldStatements();
      }
    });
  }

  async #dropOldStatements(): Promise<void> {
    for (const [sql, statement] of this.#statements) {
      if (this.#statements.size <= KEPT_STATEMENTS) return;
      this.#statements.delete(sql);
      await statement.finalizeAsync();
    }
  }

  #inTurn<T>(work: () => Promise<T>): Promise<T> {
    const result = this.#last.then(() => explained(work));
    this.#last = result.catch(() => {});
    return result;
  }
}

async function explained<T>(work: () => Promise<T>): Promise<T> {
  try {
    return await work();
  } catch (error) {
    throw toSqliteError(error);
  }
}

const CODES: readonly [RegExp, number][] = [
  [/database (?:table )?is locked/, SQLITE_BUSY],
  [/database or disk is full/, SQLITE_FULL],
  [/constraint failed/, SQLITE_CONSTRAINT],
];

/** The native side wraps SQLite's message in its own, and gives the code as a character of that number or not at all. */
function toSqliteError(error: unknown): unknown {
  if (error instanceof SqliteError || !(error instanceof Error)) return error;
  const text = nativeCauseOf(error);
  const [, code, message = text] = /Error code (?:(\d+)|.): (.*)/s.exec(text) ?? [];
  const known = code ? Number(code) : CODES.find(([pattern]) => pattern.test(text))?.[1];
  return new SqliteError(known === SQLITE_FULL ? NO_ROOM_TEXT : message.trim(), known ?? SQLITE_ERROR);
}
