import type { LocalDb, ReadDb, SqlParams, SqlRow, SqlStatement } from './driver/types';

export interface CallGuard {
  /** Says why a call may not run any more; null lets it through. */
  refuse(): Error | null;
  afterFailure?(db: LocalDb, error: unknown): Promise<void>;
}

/**
 * The shared connection as one piece of work may use it. A call that nobody awaited would otherwise run after the
 * work's transaction has ended, in the middle of somebody else's.
 */
class BoundHandle implements LocalDb {
  constructor(
    readonly base: LocalDb,
    readonly guard: CallGuard,
  ) {}

  execAsync(sql: string): Promise<void> {
    return this.#call((db) => db.execAsync(sql));
  }

  runAsync(sql: string, params?: SqlParams): Promise<{ changes: number }> {
    return this.#call((db) => db.runAsync(sql, params));
  }

  getFirstAsync<T = SqlRow>(sql: string, params?: SqlParams): Promise<T | null> {
    return this.#call((db) => db.getFirstAsync<T>(sql, params));
  }

  getAllAsync<T = SqlRow>(sql: string, params?: SqlParams): Promise<T[]> {
    return this.#call((db) => db.getAllAsync<T>(sql, params));
  }

  runManyAsync(statements: readonly SqlStatement[]): Promise<number[]> {
    return this.#call((db) => db.runManyAsync(statements));
  }

  runRowsAsync(sql: string, rows: readonly SqlParams[]): Promise<number> {
    return this.#call((db) => db.runRowsAsync(sql, rows));
  }

  isInTransactionAsync(): Promise<boolean> {
    return this.#call((db) => db.isInTransactionAsync());
  }

  closeAsync(): Promise<void> {
    return Promise.reject(new Error('The connection belongs to everybody; a transaction must not close it.'));
  }

  async #call<T>(run: (db: LocalDb) => Promise<T>): Promise<T> {
    const refusal = this.guard.refuse();
    if (refusal) throw refusal;
    try {
      return await run(this.base);
    } catch (error) {
      await this.guard.afterFailure?.(this.base, error);
      throw error;
    }
  }
}

export function bindHandle(db: LocalDb, guard: CallGuard): LocalDb {
  return new BoundHandle(baseHandle(db), guard);
}

/** The connection itself, whichever way it was handed out. */
export function baseHandle<Db extends ReadDb>(db: Db): Db | LocalDb {
  return db instanceof BoundHandle ? db.base : db;
}
