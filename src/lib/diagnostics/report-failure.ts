import { refusedWith } from '@/lib/api/api-error';
import { captureObservabilityException } from './error-reporting';
import { loggingService } from './logger';
import { SQLITE_BUSY, SQLITE_CANTOPEN, SQLITE_FULL, SQLITE_LOCKED, SqliteError } from './sqlite-error';

/** A sync that fails in the same way all day must not push everything else out of the log file. */
const MOST_IN_A_WINDOW = 3;
const WINDOW_MS = 60 * 60_000;

/** A check that no person can make fail, in words for the person all the same. */
export class FailedCheckError extends Error {
  override readonly name = 'FailedCheckError';
}

/** Thrown by the JavaScript engine, in its own words. */
const ENGINE_ERRORS = ['TypeError', 'RangeError', 'ReferenceError', 'SyntaxError'];

/** What only the program can have got wrong. A refusal is a plain `Error`, or has a class of its own. */
const PROGRAM_ERRORS = [...ENGINE_ERRORS, 'FailedCheckError', 'CycleWatchdogError'];

/** Here the person is told what to do: try again, or make room. */
const LEFT_TO_THE_PERSON = [SQLITE_BUSY, SQLITE_LOCKED, SQLITE_FULL];

/** False for a refusal, and for a server that can't be reached. */
function isUnforeseen(error: unknown): boolean {
  if (error instanceof SqliteError) return !LEFT_TO_THE_PERSON.includes(error.code & 0xff);
  return refusedWith(error, 500) || (error instanceof Error && PROGRAM_ERRORS.includes(error.name));
}

/** With these codes the drivers may say in a sentence what to do. SQLite's own begin in lower case: "database is locked". */
const MAY_BE_EXPLAINED = [...LEFT_TO_THE_PERSON, SQLITE_CANTOPEN];

/** True where the engine or SQLite speaks, which tells a person nothing. */
export function isInEngineWords(error: unknown): boolean {
  if (error instanceof SqliteError)
    return !MAY_BE_EXPLAINED.includes(error.code & 0xff) || /^[a-z]/.test(error.message);
  // A fetch without a line is a `TypeError` in a browser; on Android Expo throws a plain error with Java's text.
  return error instanceof Error && (ENGINE_ERRORS.includes(error.name) || error.message.startsWith('fetch failed: '));
}

const reported = new WeakSet<object>();

/** On its way up, each level may report the same error. */
function isReported(error: unknown): boolean {
  if (typeof error !== 'object' || error === null) return false;
  const wasReported = reported.has(error);
  reported.add(error);
  return wasReported;
}

const windows = new Map<string, { since: number; times: number }>();

const HTTP_FAILURE = /^[45]\d\d$/;

/** How many of its kind have come within the hour. Other ids and numbers make no other kind; another HTTP status does. */
function countOfKind(...failure: unknown[]): number {
  const kind = JSON.stringify(failure).replace(/[\w-]+/g, (word) =>
    /\d/.test(word) && !HTTP_FAILURE.test(word) ? '#' : word,
  );
  const now = Date.now();
  const known = windows.get(kind);
  const current = known && Math.abs(now - known.since) < WINDOW_MS ? known : { since: now, times: 0 };
  current.times += 1;
  windows.set(kind, current);
  return current.times;
}

/**
 * Writes a failure into the log file and, if nobody foresaw it, sends it to the collector: each error once, and at most
 * three of a kind in an hour. Never fails, and nobody waits for it. The details are ids and fixed words.
 */
export function reportFailure(error: unknown, context: string, details?: Record<string, string>): void {
  try {
    if (isReported(error)) return;
    const times = countOfKind(context, details, error instanceof Error ? error.message : String(error));
    if (times > MOST_IN_A_WINDOW) return;
    // The silence that follows must not look as if all were well again.
    const isLast = times === MOST_IN_A_WINDOW;
    void loggingService.logError(error, context, isLast ? { ...details, more: 'left out for up to an hour' } : details);
    if (isUnforeseen(error)) captureObservabilityException(error, { context, ...details });
  } catch (failure) {
    console.warn('A failure was not reported', failure);
  }
}

/** For work that also ends by refusals, as a sale does: those are the person's business, not support's. */
export function reportUnforeseen(error: unknown, context: string, details?: Record<string, string>): void {
  if (isUnforeseen(error)) reportFailure(error, context, details);
}
