import { reportFailure, reportUnforeseen } from '@/lib/diagnostics/report-failure';
import { SqliteError } from '@/lib/diagnostics/sqlite-error';
import { bindHandle } from './bound-handle';
import type { LocalDb } from './driver/types';
import { getLocalDb } from './index';
import { beginWrite, dbQueue, endWrite, type QueueToken, runTurn, runWrite } from './turn-queue';

export { dbQueue, type QueueToken } from './turn-queue';

type TransactionWork<T> = (db: LocalDb, tx: QueueToken) => Promise<T>;

/**
 * Every write of synced data goes through here: one transaction at a time, in the order they were asked for. What the
 * work wrote stands as a whole, or not at all when it throws. Nested work gets the token, or it waits for ever behind
 * the transaction it is part of. The label names the write and its main id in the logs: "createProduct:<id>".
 */
export function withDbTransaction<T>(
  work: TransactionWork<T>,
  label = 'transaction',
  token?: QueueToken | null,
): Promise<T> {
  if (token && dbQueue.isOnQueueTurn(token)) return runOnHeldTurn(token, label, work);
  return runTurn('ui', label, (turn) => runWrite(() => runTransaction(turn, work)));
}

export interface QueuedOptions {
  /** The work begins and ends its own transaction. */
  ownBegin?: boolean;
  /** A turn the caller holds: the work runs on it. */
  queueToken?: QueueToken | null;
}

/** A turn of the same queue for work that brings its own BEGIN and COMMIT, or that belongs to a turn under way. */
export function withQueuedTransaction<T>(
  work: (token: QueueToken) => Promise<T>,
  label = 'transaction',
  { ownBegin = false, queueToken = null }: QueuedOptions = {},
): Promise<T> {
  if (queueToken && dbQueue.isOnQueueTurn(queueToken)) return runWrite(() => work(queueToken));
  if (!ownBegin) return withDbTransaction((_db, tx) => work(tx), label);
  return runTurn('ui', label, (turn) =>
    runWrite(async () => {
      try {
        return await work(turn);
      } finally {
        await endForgottenTransaction(label);
      }
    }),
  );
}

/** The handle for one turn: its calls are refused once the turn is over. */
export function bindTransactionDb(db: LocalDb, token: QueueToken): LocalDb {
  return bindHandle(db, {
    refuse: () => (dbQueue.isOnQueueTurn(token) ? null : new Error(`The database turn "${token.label}" is over.`)),
  });
}

let trackedTransactions = 0;

/** For work that runs its own BEGIN on the shared connection. Always paired with `endTrackedTransaction`. */
export function beginTrackedTransaction(): void {
  trackedTransactions += 1;
  beginWrite();
}

export function endTrackedTransaction(): void {
  if (trackedTransactions === 0) return;
  trackedTransactions -= 1;
  endWrite();
}

export function isDbTransactionOpen(): boolean {
  return trackedTransactions > 0;
}

interface OpenTransaction {
  /** Set once the transaction can't be committed any more. */
  failure: unknown;
  ended: boolean;
}

/** The transaction this queue has open; there is one connection, so there is one at most. */
let current: OpenTransaction | null = null;

async function runTransaction<T>(turn: QueueToken, work: TransactionWork<T>): Promise<T> {
  const db = await getLocalDb();
  await begin(db);
  beginTrackedTransaction();
  const transaction: OpenTransaction = { failure: null, ended: false };
  current = transaction;
  try {
    const result = await work(bindToTransaction(db, transaction, turn.label), turn);
    if (transaction.failure) throw transaction.failure;
    transaction.ended = true;
    await db.execAsync('COMMIT');
    return result;
  } catch (error) {
    transaction.ended = true;
    // What the work itself refuses is no fault of the database.
    const report = error instanceof SqliteError ? reportFailure : reportUnforeseen;
    report(error, 'Database', { write: turn.label });
    // After some failures SQLite has rolled back already and refuses to do it again.
    await db.execAsync('ROLLBACK').catch(() => {});
    throw error;
  } finally {
    current = null;
    endTrackedTransaction();
  }
}

async function begin(db: LocalDb): Promise<void> {
  try {
    await db.execAsync('BEGIN IMMEDIATE TRANSACTION');
  } catch (error) {
    // A transaction that nobody knows of has no owner left to end it, and would keep every write out for good.
    if (isDbTransactionOpen() || !(await db.isInTransactionAsync())) throw error;
    console.warn('[DB] Rolling back a transaction that was left open');
    await db.execAsync('ROLLBACK');
    await db.execAsync('BEGIN IMMEDIATE TRANSACTION');
  }
}

function bindToTransaction(db: LocalDb, transaction: OpenTransaction, label: string): LocalDb {
  return bindHandle(db, {
    refuse() {
      if (transaction.ended) return new Error(`The transaction "${label}" is over; one of its calls was not awaited.`);
      return transaction.failure ? new Error(`The transaction "${label}" has failed and takes no more calls.`) : null;
    },
    // When storage is full or broken SQLite gives up the whole transaction. Later calls would be written by themselves.
    async afterFailure(base, error) {
      const stillOpen = await base.isInTransactionAsync().catch(() => false);
      if (stillOpen) return;
      // The work may go on without this call, and then fails by what follows.
      reportFailure(error, 'Database', { write: label });
      transaction.failure ??= new Error(`The database gave up the transaction "${label}".`);
    },
  });
}

async function runOnHeldTurn<T>(token: QueueToken, label: string, work: TransactionWork<T>): Promise<T> {
  const db = await getLocalDb();
  // The turn may be one whose work began a transaction of its own.
  if (current || (await db.isInTransactionAsync())) return joinTransaction(db, token, label, work);
  return runWrite(() => runTransaction({ label, parent: token }, work));
}

interface Parts {
  running: number;
  sideBySide: boolean;
}

const partsOf = new WeakMap<QueueToken, Parts>();
let savepoints = 0;

/** A part that fails is undone by itself, so that outer work which goes on without it doesn't commit half of it. */
async function joinTransaction<T>(
  db: LocalDb,
  parent: QueueToken,
  label: string,
  work: TransactionWork<T>,
): Promise<T> {
  const transaction = current ?? { failure: null, ended: false };
  const parts = partsOf.get(parent) ?? { running: 0, sideBySide: false };
  partsOf.set(parent, parts);
  parts.running += 1;
  // What is written side by side can't be undone apart: then a failure ends the whole transaction.
  if (parts.running > 1) parts.sideBySide = true;
  savepoints += 1;
  const savepoint = parts.sideBySide ? null : `part_${savepoints}`;
  try {
    if (savepoint) await db.execAsync(`SAVEPOINT ${savepoint}`);
    const result = await work(bindToTransaction(db, transaction, label), { label, parent });
    if (savepoint) await db.execAsync(`RELEASE ${savepoint}`);
    return result;
  } catch (error) {
    const undone = savepoint && !parts.sideBySide && (await undoPart(db, savepoint));
    if (!undone) transaction.failure ??= error;
    throw error;
  } finally {
    parts.running -= 1;
    if (parts.running === 0) parts.sideBySide = false;
  }
}

async function undoPart(db: LocalDb, savepoint: string): Promise<boolean> {
  try {
    await db.execAsync(`ROLLBACK TO ${savepoint}`);
    await db.execAsync(`RELEASE ${savepoint}`);
    return true;
  } catch {
    return false;
  }
}

async function endForgottenTransaction(label: string): Promise<void> {
  try {
    const db = await getLocalDb();
    if (!(await db.isInTransactionAsync())) return;
    console.warn(`[DB] "${label}" left its transaction open; rolling it back`);
    await db.execAsync('ROLLBACK');
  } catch (error) {
    console.warn(`[DB] Could not check how "${label}" left its transaction`, error);
  }
}
