import { connectionSettings, type TransactionStep, transactionStep } from '../sql-text';
import { fileReplaced, toError, transactionLost } from './failures';
import type { Answer, Call, Operation, Result, Results } from './protocol';

type CallAnswer = Extract<Answer, { call: number }>;

interface Pending {
  id: number;
  operation: Operation;
  /** Such calls go alone: before them all answers are in, and nothing follows until theirs is. */
  step: TransactionStep | null;
  attempt: number;
  firstSentAt: number;
  resolve: (result: Result) => void;
  reject: (error: unknown) => void;
}

/**
 * One opened handle as its tab sees it: sends calls to the worker, matches the answers, and sees each call through when
 * the worker dies and another takes over. Calls outside a transaction are sent again; the new worker knows which ones
 * the old one had committed. An open transaction is lost: its calls fail until the caller has rolled it back.
 */
export class DbClient {
  readonly #send: (call: Call) => void;
  readonly #onFileReplaced: () => void;
  #worker: string | null = null;
  #fileId: number | null = null;
  #lastId = 0;
  #waiting: Pending[] = [];
  readonly #sent = new Map<number, Pending>();
  readonly #settings = new Map<string, string>();
  #inTransaction = false;
  #transactionLost = false;
  #fileReplaced = false;

  constructor(send: (call: Call) => void, onFileReplaced: () => void) {
    this.#send = send;
    this.#onFileReplaced = onFileReplaced;
  }

  /** The one that answers, or null before the first has said that it is ready. */
  get worker(): string | null {
    return this.#worker;
  }

  get inTransaction(): boolean {
    return this.#inTransaction;
  }

  get isIdle(): boolean {
    return this.#waiting.length === 0 && this.#sent.size === 0;
  }

  perform<O extends Operation>(operation: O): Promise<Results[O['kind']]> {
    if (this.#fileReplaced) return Promise.reject(fileReplaced());
    const result = new Promise<Result>((resolve, reject) => {
      this.#lastId += 1;
      const step = stepOf(operation);
      this.#waiting.push({ id: this.#lastId, operation, step, attempt: 0, firstSentAt: 0, resolve, reject });
      this.#sendWaiting();
    });
    // The worker answers each kind of call with its own kind of result.
    return result as Promise<Results[O['kind']]>;
  }

  receive(answer: Exclude<Answer, { kind: 'refused' }>): void {
    if (answer.kind === 'ready') this.#meet(answer.worker, answer.fileId);
    else if (answer.kind === 'file-deleted') this.#loseFile();
    else if (answer.worker === this.#worker) this.#settle(answer);
  }

  #settle(answer: CallAnswer): void {
    const call = this.#sent.get(answer.call);
    if (!call) return;
    if (answer.kind === 'late') {
      call.attempt -= 1;
      this.#sendOut(call, answer.now);
      return;
    }
    this.#sent.delete(call.id);
    this.#noteTransaction(answer.kind === 'result', answer.inTransaction);
    if (answer.kind === 'result') {
      this.#noteSettings(call);
      call.resolve(answer.result);
    } else {
      call.reject(toError(answer.error));
    }
    this.#sendWaiting();
  }

  /** Ends all calls under way. The next `ready` counts as that of a new worker. */
  disconnect(error: Error): void {
    const calls = [...this.#sent.values(), ...this.#waiting];
    this.#sent.clear();
    this.#waiting = [];
    this.#worker = null;
    this.#transactionLost = this.#inTransaction;
    for (const call of calls) call.reject(error);
  }

  #meet(worker: string, fileId: number): void {
    const isReplaced = this.#fileId !== null && this.#fileId !== fileId;
    if (isReplaced) this.#loseFile();
    if (isReplaced || this.#worker === worker) return;
    this.#fileId = fileId;
    this.#worker = worker;
    if (this.#inTransaction) this.#transactionLost = true;
    for (const call of [...this.#sent.values()]) {
      // Whether a commit came through stands in the file; everything else of a lost transaction is gone.
      if (!this.#transactionLost || call.step === 'commit' || call.step === 'release') {
        this.#sendOut(call);
      } else {
        this.#sent.delete(call.id);
        this.#failLost(call);
      }
    }
    this.#sendWaiting();
  }

  #sendWaiting(): void {
    while (this.#worker !== null || this.#transactionLost) {
      const [next] = this.#waiting;
      if (!next || (this.#sent.size > 0 && (next.step || this.#stepIsUnderWay()))) return;
      this.#waiting.shift();
      if (this.#transactionLost) this.#failLost(next);
      else this.#sendOut(next);
    }
  }

  #stepIsUnderWay(): boolean {
    for (const call of this.#sent.values()) if (call.step) return true;
    return false;
  }

  #sendOut(call: Pending, now = Date.now()): void {
    call.attempt += 1;
    call.firstSentAt ||= now;
    this.#sent.set(call.id, call);
    const [answeredBelow = call.id] = this.#sent.keys();
    try {
      this.#send({
        kind: 'call',
        id: call.id,
        operation: call.operation,
        settings: [...this.#settings.values()].join(';'),
        attempt: call.attempt,
        answeredBelow,
        firstSentAt: call.firstSentAt,
        sentAt: now,
      });
    } catch (error) {
      // A value that no message can carry. The call must not keep the later ones waiting.
      this.#sent.delete(call.id);
      call.reject(error);
    }
  }

  /** The worker that held the transaction is gone, so the caller's rollback has come true already. */
  #failLost(call: Pending): void {
    if (call.step === 'rollback') {
      this.#transactionLost = false;
      this.#inTransaction = false;
      call.resolve(null);
    } else {
      call.reject(transactionLost());
    }
  }

  #noteTransaction(succeeded: boolean, inTransaction: boolean): void {
    if (this.#transactionLost) {
      if (!succeeded) return;
      this.#transactionLost = false;
    } else if (this.#inTransaction && !inTransaction && !succeeded) {
      // SQLite itself gave the transaction up, for want of space say. What follows must not run outside of it.
      this.#transactionLost = true;
      return;
    }
    this.#inTransaction = inTransaction;
  }

  #noteSettings(call: Pending): void {
    if (this.#inTransaction || !('sql' in call.operation)) return;
    for (const [name, sql] of connectionSettings(call.operation.sql)) this.#settings.set(name, sql);
  }

  #loseFile(): void {
    if (this.#fileReplaced) return;
    this.#fileReplaced = true;
    this.disconnect(fileReplaced());
    this.#onFileReplaced();
  }
}

function stepOf(operation: Operation): TransactionStep | null {
  if (operation.kind === 'many') return transactionStep(operation.statements[0]?.sql ?? '');
  return 'sql' in operation ? transactionStep(operation.sql) : null;
}
