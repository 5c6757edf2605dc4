import { SQLITE_BUSY, SQLITE_LOCKED } from '@/lib/diagnostics/sqlite-error';
import { isWebSqliteVfsOrAccessError } from './sql-helpers';
import { type DbLane, isWriteInFlight, type QueueToken, runTurn, waitForWritesToEnd } from './turn-queue';
import { withTimeoutOr } from './with-timeout';

export { withTimeoutOr } from './with-timeout';

export interface DbTurn {
  /** Pass it on to `withDbTransaction`, so that the transaction runs on this turn. */
  readonly queueToken: QueueToken;
}

/** Runs the work when the database has time for its lane. Maintenance lets everybody else go first. */
export function withDbTurn<T>(lane: DbLane, label: string, work: (turn: DbTurn) => Promise<T>): Promise<T> {
  return runTurn(lane, label, (queueToken) => work({ queueToken }));
}

/** Waits until the lane would get its turn, but no longer than the limit. */
export async function waitForDbTurnSlot(lane: DbLane, ms: number): Promise<void> {
  await withTimeoutOr(
    runTurn(lane, 'wait-for-slot', async () => {}),
    ms,
    undefined,
  );
}

export function isLocalWriteInFlight(): boolean {
  return isWriteInFlight();
}

/** True when no local write runs any more, false when the limit passed first. */
export function waitForLocalWriteIdle(ms: number): Promise<boolean> {
  return withTimeoutOr(
    waitForWritesToEnd().then(() => true),
    ms,
    false,
  );
}

class DbBusyError extends Error {
  override readonly name = 'DbBusyError';
}

export function createDbBusyError(message: string): Error {
  return new DbBusyError(message);
}

const BUSY_TEXT = /database (?:table )?is (?:locked|busy)|SQLITE_(?:BUSY|LOCKED)|database is closed|closed resource/i;

/** True for a failure that is worth another try because somebody else had the database, or its connection was renewed. */
export function isSqliteBusyError(error: unknown): boolean {
  if (error instanceof DbBusyError || isWebSqliteVfsOrAccessError(error)) return true;
  if (typeof error !== 'object' || error === null) return false;
  const code = 'code' in error && typeof error.code === 'number' ? error.code & 0xff : 0;
  if (code === SQLITE_BUSY || code === SQLITE_LOCKED) return true;
  return 'message' in error && typeof error.message === 'string' && BUSY_TEXT.test(error.message);
}
