import type { SqliteDriver, SqlParams, SqlStatement } from '@/db/driver/types';
import { threadMs } from './report';

/**
 * In the app SQLite runs in a worker or on a thread of its own; under Node it runs on the main thread. This makes its
 * answers arrive as messages, as they do in the app, and measures how long everything else holds the thread in one go.
 */
export function watchMainThread(driver: SqliteDriver): { driver: SqliteDriver; stop(): number } {
  let engineMs = 0;
  let longest = 0;
  let last = threadMs();
  let isWatching = true;

  const tick = () => {
    const now = threadMs();
    longest = Math.max(longest, now - last - engineMs);
    last = now;
    engineMs = 0;
    if (isWatching) setImmediate(tick);
  };
  setImmediate(tick);

  const inEngine = async <Result>(call: () => Promise<Result>): Promise<Result> => {
    const start = threadMs();
    const answer = call();
    engineMs += threadMs() - start;
    answer.catch(() => undefined);
    await new Promise(setImmediate);
    return answer;
  };

  return {
    /** Ends the watch and gives the longest hold in milliseconds. */
    stop() {
      isWatching = false;
      return longest;
    },
    driver: {
      deleteFile: driver.deleteFile,
      async open(fileName) {
        const db = await driver.open(fileName);
        return {
          ...db,
          execAsync: (sql: string) => inEngine(() => db.execAsync(sql)),
          runAsync: (sql: string, params?: SqlParams) => inEngine(() => db.runAsync(sql, params)),
          getFirstAsync: <T>(sql: string, params?: SqlParams) => inEngine(() => db.getFirstAsync<T>(sql, params)),
          getAllAsync: <T>(sql: string, params?: SqlParams) => inEngine(() => db.getAllAsync<T>(sql, params)),
          runManyAsync: (all: readonly SqlStatement[]) => inEngine(() => db.runManyAsync(all)),
          runRowsAsync: (sql: string, rows: readonly SqlParams[]) => inEngine(() => db.runRowsAsync(sql, rows)),
        };
      },
    },
  };
}
