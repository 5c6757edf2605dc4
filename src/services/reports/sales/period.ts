import { withLocalDb } from '@/db';
import type { SqlValue } from '@/db/driver/types';
import { letOthersFirst } from '@/db/read-slices';
import { chunkList } from '@/db/sql-helpers';
import { sqliteExactTimestampSql } from '@/db/timestamps';
import { breathe } from '@/lib/async/breathe';
import { addCalendarDay, utcMidnight } from '@/lib/dates/calendar-date';
import { zoneOffsets } from '@/lib/dates/zone-offsets';
import { loadStoreTimezone } from '@/services/settings/store-timezone';

const DAY = 86_400;
/** A sale that waits for the database gets its turn between two slices: a slow device reads fewer rows at a time. */
const SLICE_MS = 10;
const [FEWEST_ROWS, MOST_ROWS] = [250, 2000];
const PORTION = 1000;

export interface ReportPeriod {
  storeId: string;
  startBusinessDate: string;
  endBusinessDate: string;
}

const secondOf = (ymd: string) => utcMidnight(ymd).getTime() / 1000;

export const dateOfDayNumber = (day: number) => new Date(day * DAY * 1000).toISOString().slice(0, 10);

/** The outlet's clock as SQL over a column of stored times, so that the database adds up by the outlet's days and hours. */
export async function outletClockSql({ storeId, startBusinessDate, endBusinessDate }: ReportPeriod, column: string) {
  const [first, last] = [secondOf(startBusinessDate), secondOf(endBusinessDate)];
  const offsets = zoneOffsets(await loadStoreTimezone(storeId), first - DAY, last + 2 * DAY);
  const utc = `COALESCE(unixepoch(${column}), unixepoch(${sqliteExactTimestampSql(column)}))`;
  const offset = offsets.reduce(
    (earlier, { from, seconds }) => (earlier ? `IIF(${utc} >= ${from}, ${seconds}, ${earlier})` : `${seconds}`),
    '',
  );
  const local = `(${utc} + ${offset})`;
  const day = `(${local} / ${DAY})`;
  return { day, hour: `(${local} / 3600 % 24)`, isInPeriod: `${day} BETWEEN ${first / DAY} AND ${last / DAY}` };
}

/** A table that isn't there has no rows. Any other failure is the report's: part of the figures would pass for all. */
export function readRows<Row>(sql: string, params: SqlValue[]): Promise<Row[]> {
  return withLocalDb((db) => db.getAllAsync<Row>(sql, params)).catch((error: unknown) => {
    if (/no such table/i.test(String(error))) return [];
    throw error;
  });
}

/** A table with an index on outlet and time. Queries call it `s`. */
export interface TimedTable {
  table: string;
  time: string;
}

export interface SliceSql {
  /** The outlet's rows of this slice that aren't deleted and lie in the period. */
  where: string;
  day: string;
  hour: string;
}

/** Runs a query over the period a slice at a time, oldest first. A group may come in several slices: `take` adds up. */
export async function readInSlices<Row>(
  period: ReportPeriod,
  { table, time }: TimedTable,
  sqlOf: (slice: SliceSql) => string,
  take: (row: Row) => void,
): Promise<void> {
  const { isInPeriod, ...clock } = await outletClockSql(period, `s.${time}`);
  const where = `s.store_id = ?1 AND s.${time} >= ?2 AND s.${time} < ?3 AND s.deleted_at IS NULL AND ${isInPeriod}`;
  const sql = sqlOf({ where, ...clock });
  const nextSliceSql = `SELECT ${time} AS at FROM ${table} WHERE store_id = ?1 AND ${time} > ?2 AND ${time} < ?3
    ORDER BY ${time} LIMIT 1 OFFSET ?4`;
  // Whole days of UTC around the period: as text they hold every zone and every spelling of a time.
  const end = addCalendarDay(period.endBusinessDate, 2);
  let rows = FEWEST_ROWS;
  for (let from = addCalendarDay(period.startBusinessDate, -1); from < end; ) {
    await letOthersFirst();
    const startedAt = performance.now();
    const [next] = await readRows<{ at: string }>(nextSliceSql, [period.storeId, from, end, rows]);
    const to = next?.at ?? end;
    for (const row of await readRows<Row>(sql, [period.storeId, from, to])) take(row);
    const fitting = Math.round((rows * SLICE_MS) / (performance.now() - startedAt));
    rows = Math.min(Math.max(fitting, FEWEST_ROWS), MOST_ROWS);
    from = to;
    await breathe();
  }
}

/** For what a report asks of the customers or products that it has found. */
export async function inPortions<T>(found: readonly T[], work: (portion: T[]) => Promise<void>): Promise<void> {
  for (const portion of chunkList(found, PORTION)) {
    await letOthersFirst();
    await work(portion);
    await breathe();
  }
}
