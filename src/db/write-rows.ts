import { breathe } from '@/lib/async/breathe';
import type { LocalDb, SqlParams } from './driver/types';

/** Few enough that a slow phone maps them between two frames or three, many enough that the calls cost little. */
const ROWS_A_CALL = 250;

/**
 * Runs one statement for each record, many records a call. While the engine writes one lot, the values of the next are
 * put together, and between lots the screen gets its turn.
 */
export async function writeRows<T>(
  db: LocalDb,
  sql: string,
  records: readonly T[],
  bind: (record: T) => SqlParams,
): Promise<void> {
  let writing: Promise<unknown> = Promise.resolve();
  for (let start = 0; start < records.length; start += ROWS_A_CALL) {
    const rows = records.slice(start, start + ROWS_A_CALL).map(bind);
    await writing;
    writing = db.runRowsAsync(sql, rows);
    // Its failure is met when it is awaited; until then it must not count as one that nobody handles.
    writing.catch(() => undefined);
    await breathe();
  }
  await writing;
}
