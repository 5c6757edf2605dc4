/** What SQLite stores and gives back. */
export type SqlValue = string | number | null | Uint8Array;
export type SqlParams = readonly SqlValue[];
export type SqlRow = Record<string, SqlValue>;

export interface SqlStatement {
  sql: string;
  params?: SqlParams;
}

/**
 * One open database. All engines (device, browser worker, Node) speak this, so services never know which one
 * they run on. A statement costs a message or a bridge call: use the `Many` forms for bulk work.
 *
 * Where no transaction is open, a call is one: what it writes is kept as a whole or not at all. A pragma therefore gets
 * a call without other statements, as most do nothing inside a transaction. Take the number of changed rows from the
 * call's result: an engine may write a note of its own behind it, which SQLite's `changes()` then speaks of.
 */
export interface LocalDb {
  /** Statements without bound values; several may stand in one text. BEGIN, COMMIT and the like get a call each. */
  execAsync(sql: string): Promise<void>;
  runAsync(sql: string, params?: SqlParams): Promise<{ changes: number }>;
  getFirstAsync<T = SqlRow>(sql: string, params?: SqlParams): Promise<T | null>;
  getAllAsync<T = SqlRow>(sql: string, params?: SqlParams): Promise<T[]>;
  /** Runs the statements in order in one call; stops at the first failure. Gives the rows each one changed. */
  runManyAsync(statements: readonly SqlStatement[]): Promise<number[]>;
  /**
   * Runs one statement once for each row of values, prepared once, in one call. Gives all changed rows. When one is refused
   * inside an open transaction, those before it may stay or not: whoever goes on needs a savepoint.
   */
  runRowsAsync(sql: string, rows: readonly SqlParams[]): Promise<number>;
  isInTransactionAsync(): Promise<boolean>;
  closeAsync(): Promise<void>;
}

/** For whatever only reads. A transaction's handle is one too, and sees what that transaction wrote. */
export type ReadDb = Pick<LocalDb, 'getFirstAsync' | 'getAllAsync' | 'isInTransactionAsync'>;

/** An SQLite engine of one platform. */
export interface SqliteDriver {
  /** `onReplaced` tells that another tab has deleted the file: this handle refuses every call then, open a new one. */
  open(fileName: string, onReplaced?: () => void): Promise<LocalDb>;
  /** Deletes the file and its journals; a file that doesn't exist is no error. */
  deleteFile(fileName: string): Promise<void>;
  /** Whether this device ever had a database. Engines that make one in no time don't say. */
  hasFiles?(): Promise<boolean>;
}
