/*
 * Builds the errors that the worker and its clients report, and takes them across threads. The
 * host passes what it catches through `toFailure`, which leaves a plain message and code that can
 * be posted; the client turns these back into a `SqliteError` with `toError`. Several failures
 * share the code SQLITE_BUSY, so only their messages tell them apart.
 */
import {
  NO_ROOM_TEXT,
  OTHER_WINDOW_SILENT_TEXT,
  SQLITE_BUSY,
  SQLITE_CANTOPEN,
  SQLITE_ERROR,
  SQLITE_FULL,
  SqliteError,
} from '@/lib/diagnostics/sqlite-error';
import type { Failure } from './protocol';

export const locked = () => new SqliteError('database is locked', SQLITE_BUSY);

export const transactionLost = () =>
  new SqliteError('This change was interrupted and nothing of it was saved. Try again.', SQLITE_BUSY);

export const fileReplaced = () =>
  new SqliteError('The local data was replaced in another window. Try again.', SQLITE_BUSY);

export const ownerSilent = () => new SqliteError(OTHER_WINDOW_SILENT_TEXT, SQLITE_BUSY);

export const storageBroken = () =>
  new SqliteError(
    "The browser's storage for the local data keeps failing (invalid VFS state). Restart the browser, then try again.",
    SQLITE_CANTOPEN,
  );

export const storageUnavailable = (reason: string) =>
  new SqliteError(
    `This browser can't keep the shop's data here. Use a current Chrome, Edge, Firefox or Safari in a normal, not a private, window. (${reason})`,
    SQLITE_CANTOPEN,
  );

export const engineMissing = (reason = 'no file') =>
  new SqliteError(
    `The local database could not be loaded. Check the connection and load the page again. (${reason})`,
    SQLITE_CANTOPEN,
  );

/** Why the browser refused its private files. */
export function explainStorage(error: unknown): SqliteError {
  // What isn't a DOMException has no name to go by: its text becomes the reason shown in brackets.
  const name = error instanceof DOMException ? error.name : String(error);
  if (name === 'QuotaExceededError') return new SqliteError('database or disk is full', SQLITE_FULL);
  // Held by a worker that is on its way out.
  if (name === 'NoModificationAllowedError') return new SqliteError(`database is locked (${name})`, SQLITE_BUSY);
  return storageUnavailable(name);
}

/** What of an error crosses to another thread. */
export function toFailure(error: unknown): Failure {
  if (error instanceof SqliteError) {
    // The low byte of an extended SQLite code is the primary one: 266 gives 10, an I/O error. The
    // full code is still what crosses over.
    const isFull = (error.code & 0xff) === SQLITE_FULL;
    return { message: isFull ? `${NO_ROOM_TEXT} (quota exceeded)` : error.message, code: error.code };
  }
  return { message: error instanceof Error ? error.message : String(error), code: SQLITE_ERROR };
}

export function toError(failure: Failure): SqliteError {
  // Whatever class the error had before, it arrives as a `SqliteError`; one that had no code
  // carries SQLITE_ERROR.
  return new SqliteError(failure.message, failure.code);
}
