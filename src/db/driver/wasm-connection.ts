import { SQLITE_MISUSE, SqliteError } from '@/lib/diagnostics/sqlite-error';
import type { SqlParams, SqlRow, SqlStatement, SqlValue } from './types';

/** What we call of the SQLite module compiled to WebAssembly (the synchronous build). */
export interface SqliteWasmModule {
  readonly HEAPU8: Uint8Array;
  _sqlite3_malloc(bytes: number): number;
  _sqlite3_free(pointer: number): void;
  _sqlite3_open(path: number, outDb: number): number;
  _sqlite3_close(db: number): number;
  _sqlite3_extended_result_codes(db: number, on: number): number;
  _sqlite3_errcode(db: number): number;
  _sqlite3_errmsg(db: number): number;
  _sqlite3_exec(db: number, sql: number, callback: number, context: number, outMessage: number): number;
  _sqlite3_prepare_v3(db: number, sql: number, bytes: number, flags: number, outStmt: number, outTail: number): number;
  _sqlite3_step(stmt: number): number;
  _sqlite3_reset(stmt: number): number;
  _sqlite3_finalize(stmt: number): number;
  _sqlite3_clear_bindings(stmt: number): number;
  _sqlite3_bind_parameter_count(stmt: number): number;
  _sqlite3_bind_null(stmt: number, index: number): number;
  _sqlite3_bind_double(stmt: number, index: number, value: number): number;
  _sqlite3_bind_int64(stmt: number, index: number, low: number, high: number): number;
  _sqlite3_bind_text(stmt: number, index: number, pointer: number, bytes: number, destructor: number): number;
  _sqlite3_bind_blob(stmt: number, index: number, pointer: number, bytes: number, destructor: number): number;
  _sqlite3_stmt_readonly(stmt: number): number;
  _sqlite3_stmt_status(stmt: number, counter: number, reset: number): number;
  _sqlite3_column_count(stmt: number): number;
  _sqlite3_column_name(stmt: number, column: number): number;
  _sqlite3_column_type(stmt: number, column: number): number;
  _sqlite3_column_double(stmt: number, column: number): number;
  _sqlite3_column_text(stmt: number, column: number): number;
  _sqlite3_column_blob(stmt: number, column: number): number;
  _sqlite3_column_bytes(stmt: number, column: number): number;
  _sqlite3_changes(db: number): number;
  _sqlite3_get_autocommit(db: number): number;
  _sqlite3_txn_state(db: number, schemaName: number): number;
  ccall(name: string, returns: 'number', argTypes: readonly string[], args: readonly (string | number)[]): number;
  vfs_register(vfs: object, makeDefault: boolean): number;
}

const OK = 0;
const ROW = 100;
const DONE = 101;
const OPEN_READWRITE_CREATE = 2 | 4;
const PREPARE_PERSISTENT = 1;
/** Tells SQLite to copy bound bytes at once, so one scratch buffer serves every value. */
const TRANSIENT = -1;
const STATUS_REPREPARE = 5;
const TYPE_INTEGER = 1;
const TYPE_FLOAT = 2;
const TYPE_TEXT = 3;
const TYPE_BLOB = 4;

const TRANSACTION_WRITES = 2;

const CACHED_STATEMENTS = 128;
/** Only these are kept compiled: pragmas and schema statements do part of their work while they are compiled. */
const DATA_STATEMENT = /^\s*(?:select|insert|update|delete|replace|with)\b/i;

const encoder = new TextEncoder();
const decoder = new TextDecoder('utf-8', { ignoreBOM: true });

interface Statement {
  pointer: number;
  parameters: number;
  /** Whether SQLite's count of changed rows speaks of this statement; after any other it keeps an older number. */
  counts: boolean;
  cached: boolean;
  columns: string[];
  /** How often SQLite had compiled it anew, for a changed schema, when the column names were read. */
  compiled: number;
}

/**
 * One open database of the WebAssembly engine. Everything here is synchronous: the Node driver and the browser's
 * worker put their own asynchronous face before it.
 */
export class WasmConnection {
  readonly #module: SqliteWasmModule;
  readonly #statements = new Map<string, Statement>();
  #db: number;
  #scratch = 0;
  #scratchBytes = 0;

  constructor(module: SqliteWasmModule, fileName: string, vfsName: string) {
    this.#module = module;
    const out = module._sqlite3_malloc(4);
    try {
      const code = module.ccall(
        'sqlite3_open_v2',
        'number',
        ['string', 'number', 'number', 'string'],
        [fileName, out, OPEN_READWRITE_CREATE, vfsName],
      );
      this.#db = this.#readPointer(out);
      if (code !== OK) {
        const error = new SqliteError(this.#db ? this.#message() : `cannot open ${fileName}`, code);
        if (this.#db) module._sqlite3_close(this.#db);
        throw error;
      }
      module._sqlite3_extended_result_codes(this.#db, 1);
    } finally {
      module._sqlite3_free(out);
    }
  }

  get inTransaction(): boolean {
    return this.#module._sqlite3_get_autocommit(this.#handle()) === 0;
  }

  /** True when the open transaction has written, or has the right to. */
  get isWriting(): boolean {
    return this.#module._sqlite3_txn_state(this.#handle(), 0) === TRANSACTION_WRITES;
  }

  /** Runs every statement of a text; rows are dropped. */
  exec(sql: string): void {
    const db = this.#handle();
    const bytes = encoder.encode(sql);
    const text = this.#module._sqlite3_malloc(bytes.length + 1);
    try {
      this.#module.HEAPU8.set(bytes, text);
      this.#module.HEAPU8[text + bytes.length] = 0;
      const end = text + bytes.length;
      let at = text;
      while (at < end) {
        const { pointer, tail } = this.#prepare(db, at, end - at + 1, 0);
        at = tail;
        if (!pointer) continue;
        try {
          while (this.#step(pointer));
        } finally {
          this.#module._sqlite3_finalize(pointer);
        }
      }
    } finally {
      this.#module._sqlite3_free(text);
    }
  }

  run(sql: string, params: SqlParams = []): number {
    return this.runRows(sql, [params]);
  }

  /** Runs one statement for each list of values, prepared once. Gives the number of rows changed in all. */
  runRows(sql: string, rows: readonly SqlParams[]): number {
    const db = this.#handle();
    return this.#with(sql, (statement) => {
      let changed = 0;
      for (const params of rows) {
        this.#bind(statement, params);
        while (this.#step(statement.pointer));
        if (statement.counts) changed += this.#module._sqlite3_changes(db);
        this.#module._sqlite3_reset(statement.pointer);
      }
      return changed;
    });
  }

  runMany(statements: readonly SqlStatement[]): number[] {
    return statements.map(({ sql, params }) => this.run(sql, params));
  }

  all(sql: string, params: SqlParams = [], limit = Number.POSITIVE_INFINITY): SqlRow[] {
    return this.#with(sql, (statement) => {
      this.#bind(statement, params);
      const rows: SqlRow[] = [];
      while (rows.length < limit && this.#step(statement.pointer)) {
        if (rows.length === 0) this.#readColumns(statement);
        rows.push(this.#row(statement));
      }
      return rows;
    });
  }

  /** Like `all`, with the rows as lists of values: what a message between threads carries best. */
  table(sql: string, params: SqlParams, limit: number): { columns: string[]; values: SqlValue[][] } {
    return this.#with(sql, (statement) => {
      this.#bind(statement, params);
      const values: SqlValue[][] = [];
      while (values.length < limit && this.#step(statement.pointer)) {
        if (values.length === 0) this.#readColumns(statement);
        values.push(statement.columns.map((_, column) => this.#value(statement.pointer, column)));
      }
      return { columns: statement.columns, values };
    });
  }

  close(): void {
    if (!this.#db) return;
    for (const statement of this.#statements.values()) this.#module._sqlite3_finalize(statement.pointer);
    this.#statements.clear();
    const code = this.#module._sqlite3_close(this.#db);
    if (code !== OK) throw this.#error(code);
    if (this.#scratch) this.#module._sqlite3_free(this.#scratch);
    this.#scratch = 0;
    this.#scratchBytes = 0;
    this.#db = 0;
  }

  #handle(): number {
    if (!this.#db) throw new SqliteError('database is closed', SQLITE_MISUSE);
    return this.#db;
  }

  #with<T>(sql: string, work: (statement: Statement) => T): T {
    const statement = this.#take(sql);
    try {
      return work(statement);
    } finally {
      if (statement.cached) {
        this.#module._sqlite3_reset(statement.pointer);
        this.#module._sqlite3_clear_bindings(statement.pointer);
      } else {
        this.#module._sqlite3_finalize(statement.pointer);
      }
    }
  }

  #take(sql: string): Statement {
    const known = this.#statements.get(sql);
    if (known) {
      // Moved to the end, so that the first of the map is the one not used for longest.
      this.#statements.delete(sql);
      this.#statements.set(sql, known);
      return known;
    }
    const db = this.#handle();
    const bytes = encoder.encode(`${sql}\0`);
    const text = this.#copyIn(bytes);
    const cached = DATA_STATEMENT.test(sql);
    const { pointer } = this.#prepare(db, text, bytes.length, cached ? PREPARE_PERSISTENT : 0);
    if (!pointer) throw new SqliteError('no SQL statement given', SQLITE_MISUSE);
    const statement: Statement = {
      pointer,
      parameters: this.#module._sqlite3_bind_parameter_count(pointer),
      counts: cached && !this.#module._sqlite3_stmt_readonly(pointer),
      cached,
      columns: [],
      compiled: 0,
    };
    if (cached) {
      this.#statements.set(sql, statement);
      if (this.#statements.size > CACHED_STATEMENTS) this.#dropOldestStatement();
    }
    return statement;
  }

  #dropOldestStatement(): void {
    for (const [sql, statement] of this.#statements) {
      this.#statements.delete(sql);
      this.#module._sqlite3_finalize(statement.pointer);
      return;
    }
  }

  #prepare(db: number, text: number, bytes: number, flags: number): { pointer: number; tail: number } {
    const out = this.#module._sqlite3_malloc(8);
    try {
      const code = this.#module._sqlite3_prepare_v3(db, text, bytes, flags, out, out + 4);
      if (code !== OK) throw this.#error(code);
      return { pointer: this.#readPointer(out), tail: this.#readPointer(out + 4) };
    } finally {
      this.#module._sqlite3_free(out);
    }
  }

  /** True when the statement gave a row, false when it is done. */
  #step(pointer: number): boolean {
    const code = this.#module._sqlite3_step(pointer);
    if (code === ROW) return true;
    if (code === DONE) return false;
    throw this.#error(code);
  }

  #bind(statement: Statement, params: SqlParams): void {
    if (params.length !== statement.parameters) {
      throw new SqliteError(
        `the statement takes ${statement.parameters} values, ${params.length} were given`,
        SQLITE_MISUSE,
      );
    }
    params.forEach((value, index) => {
      const code = this.#bindValue(statement.pointer, index + 1, value);
      if (code !== OK) throw this.#error(code);
    });
  }

  #bindValue(stmt: number, index: number, value: unknown): number {
    const sqlite = this.#module;
    // A field that a record lacks arrives as undefined and means the same as null.
    if (value === null || value === undefined) return sqlite._sqlite3_bind_null(stmt, index);
    if (typeof value === 'string') {
      const bytes = this.#encode(value);
      return sqlite._sqlite3_bind_text(stmt, index, this.#scratch, bytes, TRANSIENT);
    }
    if (typeof value === 'number') {
      // Whole numbers go in as integers, or a text column would show 1700000000000 as "1700000000000.0".
      if (!Number.isSafeInteger(value)) return sqlite._sqlite3_bind_double(stmt, index, value);
      return sqlite._sqlite3_bind_int64(stmt, index, value | 0, Math.floor(value / 0x1_0000_0000));
    }
    if (typeof value === 'boolean') return sqlite._sqlite3_bind_int64(stmt, index, value ? 1 : 0, 0);
    // Not by its class: bytes may come from another realm, a test page's say.
    if (ArrayBuffer.isView(value)) {
      const bytes = new Uint8Array(value.buffer, value.byteOffset, value.byteLength);
      return sqlite._sqlite3_bind_blob(stmt, index, this.#copyIn(bytes), bytes.length, TRANSIENT);
    }
    throw new SqliteError(`a value of type ${typeof value} can't be stored`, SQLITE_MISUSE);
  }

  #readColumns(statement: Statement): void {
    const compiled = this.#module._sqlite3_stmt_status(statement.pointer, STATUS_REPREPARE, 0);
    if (statement.columns.length > 0 && statement.compiled === compiled) return;
    statement.compiled = compiled;
    const count = this.#module._sqlite3_column_count(statement.pointer);
    statement.columns = [];
    for (let column = 0; column < count; column += 1) {
      statement.columns.push(this.#text(this.#module._sqlite3_column_name(statement.pointer, column)));
    }
  }

  #row(statement: Statement): SqlRow {
    const row: SqlRow = {};
    statement.columns.forEach((name, column) => {
      row[name] = this.#value(statement.pointer, column);
    });
    return row;
  }

  #value(stmt: number, column: number): SqlValue {
    const sqlite = this.#module;
    switch (sqlite._sqlite3_column_type(stmt, column)) {
      case TYPE_INTEGER:
      case TYPE_FLOAT:
        // A double holds every integer that a JavaScript number can.
        return sqlite._sqlite3_column_double(stmt, column);
      case TYPE_TEXT: {
        const start = sqlite._sqlite3_column_text(stmt, column);
        return this.#decode(start, start + sqlite._sqlite3_column_bytes(stmt, column));
      }
      case TYPE_BLOB: {
        const start = sqlite._sqlite3_column_blob(stmt, column);
        return sqlite.HEAPU8.slice(start, start + sqlite._sqlite3_column_bytes(stmt, column));
      }
      default:
        return null;
    }
  }

  #decode(start: number, end: number): string {
    const heap = this.#module.HEAPU8;
    // Short plain text is most of what is read, and quicker put together here than through the decoder.
    if (end - start <= 24) {
      let text = '';
      for (let at = start; at < end; at += 1) {
        const byte = heap[at] ?? 0;
        if (byte >= 0x80) return decoder.decode(heap.subarray(start, end));
        text += String.fromCharCode(byte);
      }
      return text;
    }
    return decoder.decode(heap.subarray(start, end));
  }

  #text(pointer: number): string {
    return this.#decode(pointer, this.#module.HEAPU8.indexOf(0, pointer));
  }

  #copyIn(bytes: Uint8Array): number {
    this.#makeRoom(bytes.length);
    this.#module.HEAPU8.set(bytes, this.#scratch);
    return this.#scratch;
  }

  /** Puts the text into the scratch buffer and gives its length in bytes. */
  #encode(text: string): number {
    this.#makeRoom(text.length * 3);
    const heap = this.#module.HEAPU8;
    const start = this.#scratch;
    // As for reading: the encoder costs more than short plain text takes.
    if (text.length <= 64) {
      let at = 0;
      for (; at < text.length; at += 1) {
        const code = text.charCodeAt(at);
        if (code >= 0x80) break;
        heap[start + at] = code;
      }
      if (at === text.length) return at;
    }
    return encoder.encodeInto(text, heap.subarray(start, start + this.#scratchBytes)).written;
  }

  #makeRoom(bytes: number): void {
    if (this.#scratch && bytes <= this.#scratchBytes) return;
    if (this.#scratch) this.#module._sqlite3_free(this.#scratch);
    this.#scratchBytes = Math.max(1024, bytes * 2);
    this.#scratch = this.#module._sqlite3_malloc(this.#scratchBytes);
  }

  #readPointer(at: number): number {
    const heap = this.#module.HEAPU8;
    return new DataView(heap.buffer, heap.byteOffset).getUint32(at, true);
  }

  #message(): string {
    return this.#text(this.#module._sqlite3_errmsg(this.#db));
  }

  #error(code: number): SqliteError {
    return new SqliteError(this.#message(), code);
  }
}
