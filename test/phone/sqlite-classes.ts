/*
 * Builds the two classes through which JavaScript reaches the SQLite engine. Their objects hold
 * only a number, and the engine keeps the real database or statement under it. Calls go through
 * `atOnce` when the answer is needed directly and through `later`, with a name, when it comes as a
 * promise.
 */
import type { SqlValue } from '@/db/driver/types';
import type { createNativeSqlite } from './sqlite';

interface Calls {
  /**
   * Asked for inside each call, so the engine is the one current when the call runs.
   */
  sqlite(): ReturnType<typeof createNativeSqlite>;
  /** A call whose answer comes with a promise. */
  later<T>(name: string, call: () => T): Promise<T>;
  atOnce<T>(call: () => T): T;
}

let handles = 0;
/**
 * Databases and statements draw from one counter, so no two objects share a number: a database may
 * get 1 and its first statement 2.
 */
function nextHandle(): number {
  handles += 1;
  return handles;
}

/** The native classes of expo-sqlite that its JavaScript calls. */
export function sqliteClasses({ sqlite, later, atOnce }: Calls) {
  class NativeDatabase {
    readonly id = nextHandle();

    constructor(path: string) {
      atOnce(() => sqlite().open(this.id, path));
    }

    /**
     * Nothing is left to do, because the constructor has already opened the database.
     */
    async initAsync(): Promise<void> {}
    isInTransactionSync = () => atOnce(() => sqlite().isInTransaction(this.id));
    isInTransactionAsync = () => later('NativeDatabase.isInTransactionAsync', () => sqlite().isInTransaction(this.id));
    closeSync(): void {
      atOnce(() => sqlite().close(this.id));
    }
    closeAsync = () => later('NativeDatabase.closeAsync', () => this.closeSync());
    execAsync = (sql: string) => later('NativeDatabase.execAsync', () => sqlite().exec(this.id, sql));
    prepareAsync = (statement: NativeStatement, sql: string) =>
      later('NativeDatabase.prepareAsync', () => sqlite().prepare(this.id, statement.id, sql));
  }

  class NativeStatement {
    /**
     * The number means nothing to the engine until `prepareAsync` of a database has filed a
     * statement under it.
     */
    readonly id = nextHandle();

    /**
     * The destructured `id` is the database's and `this.id` the statement's. The engine takes the
     * statement first here, but the database first in `prepare`.
     */
    runAsync = ({ id }: NativeDatabase, values: Record<string, SqlValue>, bytes: Record<string, Uint8Array>) =>
      later('NativeStatement.runAsync', () => sqlite().run(this.id, id, values, bytes));
    stepAsync = ({ id }: NativeDatabase) => later('NativeStatement.stepAsync', () => sqlite().step(this.id, id));
    getAllAsync = ({ id }: NativeDatabase) => later('NativeStatement.getAllAsync', () => sqlite().getAll(this.id, id));
    resetAsync = ({ id }: NativeDatabase) => later('NativeStatement.resetAsync', () => sqlite().reset(this.id, id));
    getColumnNamesAsync = () => later('NativeStatement.getColumnNamesAsync', () => sqlite().getColumnNames(this.id));
    finalizeAsync = ({ id }: NativeDatabase) =>
      later('NativeStatement.finalizeAsync', () => sqlite().finalize(this.id, id));
  }

  return { NativeDatabase, NativeStatement };
}
