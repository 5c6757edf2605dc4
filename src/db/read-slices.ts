import { type ReadDb, withLocalDb } from './index';
import { isWriteInFlight, waitForWritesToEnd } from './turn-queue';
import { withTimeoutOr } from './with-timeout';

// All tabs share one connection, and a sale is some twenty calls on it: each waits for the statement that runs. So a read
// of a whole table goes in parts that take about ten milliseconds, and lets whoever is writing finish first.

export const PRODUCTS_A_SLICE = 500;
export const ALL_PRODUCTS = { table: 'products', rows: PRODUCTS_A_SLICE } as const;

/** A pull can go on writing for minutes. */
const MOST_WAIT_MS = 100;

const awaited = new Set<Promise<void>>();

/** For what a person stands and waits for: its reads, too, go before the slices. */
export function aheadOfSlices<T>(work: () => Promise<T>): Promise<T> {
  const running = work();
  const ended: Promise<void> = running.then(
    () => void awaited.delete(ended),
    () => void awaited.delete(ended),
  );
  awaited.add(ended);
  return running;
}

export async function readSlice<T>(read: (db: ReadDb) => Promise<T>): Promise<T> {
  await letOthersFirst();
  return withLocalDb(read);
}

/** Before each part of a long read. */
export async function letOthersFirst(): Promise<void> {
  const ahead = isWriteInFlight() ? [...awaited, waitForWritesToEnd()] : [...awaited];
  if (ahead.length > 0) await withTimeoutOr(Promise.all(ahead), MOST_WAIT_MS, undefined);
}

/** Condition: the row lies in the slice. Binds the slice. */
export const inSliceSql = (alias: string): string => `${alias}.rowid > ? AND ${alias}.rowid <= ?`;

/** Reads a table as it lies in the file. A change meanwhile is told to the screens like any other. */
export async function readTableInSlices<Row>(
  { table, rows }: { table: 'products' | 'transactions'; rows: number },
  read: (db: ReadDb, slice: readonly [after: number, upTo: number]) => Promise<Row[]>,
): Promise<Row[]> {
  const found: Row[] = [];
  for (let after: number | null = 0; after !== null; ) {
    const from: number = after;
    after = await readSlice(async (db) => {
      const last = await db.getFirstAsync<{ id: number }>(
        `SELECT rowid AS id FROM ${table} WHERE rowid > ? ORDER BY rowid LIMIT 1 OFFSET ?`,
        [from, rows - 1],
      );
      for (const row of await read(db, [from, last?.id ?? Number.MAX_SAFE_INTEGER])) found.push(row);
      return last?.id ?? null;
    });
  }
  return found;
}
