import { SQLITE_IOERR, SqliteError } from '@/lib/diagnostics/sqlite-error';
import { asTransaction } from '../as-transaction';
import { canRunAgain, connectionSettings, transactionStep } from '../sql-text';
import type { WasmConnection } from '../wasm-connection';
import { forgetTokens, leaveToken, resultOf } from './call-tokens';
import { fileReplaced, locked, storageBroken, toFailure, transactionLost } from './failures';
import type { Answer, Call, Operation, Result } from './protocol';

/** As long as SQLite itself would wait for another connection's transaction. */
const LOCK_PATIENCE_MS = 10_000;
/**
 * Older calls are confirmed before they run. A tab gives up on a silent worker only after longer than this, so nothing
 * runs that its tab has reported as failed.
 */
const FRESH_MS = 5000;
/** A call that ended so many workers, one after the other, is not tried again. */
const MOST_ATTEMPTS = 3;

export interface FileLayer {
  connect(file: string): WasmConnection;
  delete(file: string): void;
}

interface OpenFile {
  name: string;
  /** Drawn when the file is made, and kept in it: tells a tab whether it still is the file it opened. */
  id: number;
  connection: WasmConnection;
  settings: string;
  clients: Set<string>;
  /** Whose transaction is open. */
  turn: string | null;
  /** The transaction began with a savepoint, so the release of that one commits it. */
  bySavepoint: boolean;
  waiting: Waiting[];
}

interface Waiting {
  client: string;
  call: Call;
  timer: ReturnType<typeof setTimeout>;
}

/**
 * Serves the clients of all tabs from one connection a file. A transaction belongs to the client that began it: its
 * calls go on, those of the others wait. What a call commits carries the call's token, so that the next worker can tell
 * a call that was carried out from one that was lost with this one.
 *
 * It throws when the engine or the storage under it broke. Nobody has been answered then: end the worker, and let the
 * next one find out from the file what was written.
 */
export class DatabaseHost {
  readonly #worker: string;
  readonly #layer: FileLayer;
  readonly #post: (client: string, answer: Answer) => void;
  readonly #living: readonly string[];
  readonly #files = new Map<string, OpenFile>();

  /** `living` are the clients that outlived the worker before and may ask what became of their calls. */
  constructor(
    worker: string,
    living: readonly string[],
    layer: FileLayer,
    post: (client: string, answer: Answer) => void,
  ) {
    this.#worker = worker;
    this.#living = living;
    this.#layer = layer;
    this.#post = post;
  }

  join(client: string, fileName: string): void {
    try {
      const file = this.#files.get(fileName) ?? this.#open(fileName);
      file.clients.add(client);
      this.#post(client, { kind: 'ready', worker: this.#worker, fileId: file.id });
    } catch (error) {
      this.#post(client, { kind: 'refused', error: toFailure(error) });
    }
  }

  /** The client closed its handle, or its tab died. */
  leave(client: string): void {
    const file = this.#fileOf(client);
    if (!file) return;
    file.clients.delete(client);
    for (const { timer } of takeOut(file.waiting, (entry) => entry.client === client)) clearTimeout(timer);
    if (file.turn === client) {
      file.connection.exec('ROLLBACK');
      file.turn = null;
    }
    if (file.clients.size > 0) {
      this.#runWaiting(file);
    } else {
      this.#files.delete(file.name);
      file.connection.close();
    }
  }

  receive(client: string, call: Call): void {
    const file = this.#fileOf(client);
    if (!file) {
      this.#fail(client, call, fileReplaced(), false);
    } else if (file.turn !== null && file.turn !== client) {
      this.#wait(file, client, call);
    } else {
      this.#run(file, client, call);
      this.#runWaiting(file);
    }
  }

  #wait(file: OpenFile, client: string, call: Call): void {
    const giveUp = () => {
      takeOut(file.waiting, (entry) => entry.call === call);
      this.#fail(client, call, locked(), false);
    };
    const timer = setTimeout(giveUp, call.firstSentAt + LOCK_PATIENCE_MS - Date.now());
    file.waiting.push({ client, call, timer });
  }

  #runWaiting(file: OpenFile): void {
    for (;;) {
      const next = file.waiting.findIndex(({ client }) => file.turn === null || file.turn === client);
      const [entry] = next < 0 ? [] : file.waiting.splice(next, 1);
      if (!entry) return;
      clearTimeout(entry.timer);
      this.#run(file, entry.client, entry.call);
    }
  }

  #run(file: OpenFile, client: string, call: Call): void {
    const now = Date.now();
    if (now - call.sentAt > FRESH_MS) {
      this.#post(client, { kind: 'late', worker: this.#worker, call: call.id, now });
    } else if (call.operation.kind === 'delete-file') {
      this.#deleteFile(file, client, call);
    } else {
      this.#runSql(file, client, call, call.operation);
    }
  }

  #runSql(file: OpenFile, client: string, call: Call, operation: SqlOperation): void {
    const { connection } = file;
    try {
      const result = this.#carryOut(file, client, call, operation);
      this.#succeed(client, call, result, connection.inTransaction);
    } catch (error) {
      if (isFatal(error)) throw error;
      this.#fail(client, call, error, connection.inTransaction);
    }
    file.turn = connection.inTransaction ? client : null;
  }

  #carryOut(file: OpenFile, client: string, call: Call, operation: SqlOperation): Result {
    const { connection } = file;
    const sql = textOf(operation);
    const step = transactionStep(sql);
    if (call.attempt > 1 && !connection.inTransaction) {
      const earlier = resultOf(connection, client, call);
      if (earlier !== undefined) return earlier;
      if (call.attempt > MOST_ATTEMPTS) throw storageBroken();
      if (!canRunAgain(sql)) throw transactionLost();
    }
    if (!connection.inTransaction && call.settings && call.settings !== file.settings) {
      connection.exec(call.settings);
      file.settings = call.settings;
    }
    const commits = step === 'commit' || (step === 'release' && file.bySavepoint);
    if (commits && connection.isWriting) leaveToken(connection, client, call, null);
    if (!connection.inTransaction) file.bySavepoint = step === 'savepoint';
    // Known again when the next call brings its own.
    if (connectionSettings(sql).length > 0) file.settings = '';
    return asTransaction(
      connection,
      sql,
      () => perform(connection, operation),
      (result) => leaveToken(connection, client, call, result),
    );
  }

  #deleteFile(file: OpenFile, client: string, call: Call): void {
    this.#files.delete(file.name);
    file.connection.close();
    this.#layer.delete(file.name);
    for (const waiting of takeOut(file.waiting, () => true)) {
      clearTimeout(waiting.timer);
      this.#fail(waiting.client, waiting.call, fileReplaced(), false);
    }
    for (const other of file.clients) if (other !== client) this.#post(other, { kind: 'file-deleted' });
    this.#succeed(client, call, null, false);
  }

  #open(name: string): OpenFile {
    const connection = this.#layer.connect(name);
    try {
      connection.exec('PRAGMA locking_mode = EXCLUSIVE; PRAGMA journal_mode = WAL; PRAGMA synchronous = FULL');
      const id = fileIdOf(connection);
      forgetTokens(connection, this.#living);
      const file: OpenFile = {
        name,
        id,
        connection,
        settings: '',
        clients: new Set(),
        turn: null,
        bySavepoint: false,
        waiting: [],
      };
      this.#files.set(name, file);
      return file;
    } catch (error) {
      connection.close();
      throw error;
    }
  }

  #fileOf(client: string): OpenFile | undefined {
    for (const file of this.#files.values()) if (file.clients.has(client)) return file;
    return undefined;
  }

  #succeed(client: string, call: Call, result: Result, inTransaction: boolean): void {
    this.#post(client, { kind: 'result', worker: this.#worker, call: call.id, result, inTransaction });
  }

  #fail(client: string, call: Call, error: unknown, inTransaction: boolean): void {
    this.#post(client, {
      kind: 'failure',
      worker: this.#worker,
      call: call.id,
      error: toFailure(error),
      inTransaction,
    });
  }
}

/** Takes the entries that match out of the list and gives them back. */
function takeOut<T>(list: T[], matches: (entry: T) => boolean): T[] {
  const taken = list.filter(matches);
  const left = list.filter((entry) => !matches(entry));
  list.splice(0, list.length, ...left);
  return taken;
}

/** The engine or the storage under it broke, and the state of the open transaction is anybody's guess. */
function isFatal(error: unknown): boolean {
  return (
    error instanceof WebAssembly.RuntimeError || (error instanceof SqliteError && (error.code & 0xff) === SQLITE_IOERR)
  );
}

type SqlOperation = Exclude<Operation, { kind: 'delete-file' }>;

function textOf(operation: SqlOperation): string {
  return operation.kind === 'many' ? (operation.statements[0]?.sql ?? '') : operation.sql;
}

function perform(connection: WasmConnection, operation: SqlOperation): Result {
  switch (operation.kind) {
    case 'exec':
      connection.exec(operation.sql);
      return null;
    case 'run':
      return connection.run(operation.sql, operation.params);
    case 'many':
      return connection.runMany(operation.statements);
    case 'rows':
      return connection.runRows(operation.sql, operation.rows);
    case 'select':
      return connection.table(operation.sql, operation.params, operation.limit);
  }
}

/** In the header of the file, where it needs no table. */
function fileIdOf(connection: WasmConnection): number {
  const [row] = connection.all('PRAGMA application_id');
  if (typeof row?.application_id === 'number' && row.application_id !== 0) return row.application_id;
  const id = 1 + Math.floor(Math.random() * 0x7fff_fffe);
  connection.exec(`PRAGMA application_id = ${id}`);
  return id;
}
