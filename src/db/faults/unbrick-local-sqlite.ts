import { delay } from '@/lib/dates/time';
import { isLocalWriteInFlight, isSqliteBusyError } from '../db-turn';
import { forceReleaseExclusiveWriter, recoverWebSqliteConnection } from '../index';

/**
 * Gets a stuck database going again: an exclusive writer that never let go, a statement that hangs, a connection whose
 * storage broke. Nothing is ever deleted.
 */
export async function unbrickLocalSqlite(reason: string): Promise<void> {
  forceReleaseExclusiveWriter(reason);
  if (isLocalWriteInFlight()) {
    console.warn('[SQLite] Live local write still in flight; not closing the connection', reason);
    return;
  }
  await recoverWebSqliteConnection();
}

/** Tries once more after a busy failure. All others pass through. */
export async function withUnbrickRetry<T>(label: string, operation: () => Promise<T>): Promise<T> {
  try {
    return await operation();
  } catch (error) {
    if (!isSqliteBusyError(error)) throw error;
    console.warn(`[SQLite] ${label} hit busy/VFS; unbricking and retrying once`);
    await unbrickLocalSqlite(label);
    return operation();
  }
}

export interface RetryBudget {
  maxAttempts?: number;
  baseDelayMs?: number;
  budgetMs?: number;
  sleep?: (ms: number) => Promise<void>;
  now?: () => number;
}

/** Tries a busy operation again with growing pauses. A run that has started is never cut short. */
export async function withUnbrickRetryBudget<T>(
  label: string,
  operation: () => Promise<T>,
  { maxAttempts = 4, baseDelayMs = 400, budgetMs = 12_000, sleep = delay, now = Date.now }: RetryBudget = {},
): Promise<T> {
  const attempts = Math.max(1, maxAttempts);
  const start = now();
  for (let attempt = 1; ; attempt += 1) {
    try {
      return await operation();
    } catch (error) {
      if (!isSqliteBusyError(error) || attempt >= attempts || now() - start >= budgetMs) throw error;
    }
    console.warn(`[SQLite] ${label} busy/VFS (attempt ${attempt}/${attempts}); unbrick + backoff retry`);
    await unbrickLocalSqlite(label).catch((error) =>
      console.warn(`[SQLite] ${label} unbrick failed; still retrying`, error),
    );
    const pause = Math.min(baseDelayMs * 2 ** (attempt - 1), Math.max(0, budgetMs - (now() - start)));
    if (pause > 0) await sleep(pause);
  }
}

export interface SyncControl {
  pause(): void;
  resume(): void;
}

/** Keeps sync cycles off the connection while the operation runs and, if need be, runs again. */
export async function withPausedSyncUnbrickRetry<T>(
  label: string,
  operation: () => Promise<T>,
  sync: SyncControl,
): Promise<T> {
  sync.pause();
  try {
    return await withUnbrickRetry(label, operation);
  } finally {
    sync.resume();
  }
}
