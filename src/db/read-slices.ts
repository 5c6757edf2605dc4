import { type ReadDb, withLocalDb } from './index';
import { isWriteInFlight, waitForWritesToEnd } from './turn-queue';
import { withTimeoutOr } from './with-timeout';

// All tabs share one connection, and a sale is some twenty calls on it: each waits for the statement that runs. So a read
// of all products goes in parts that take about ten milliseconds, and lets whoever is writing finish first.

export const PRODUCTS_A_SLICE = 500;

/** A pull can go on writing for minutes. */
const MOST_WAIT_MS = 100;

export async function readSlice<T>(read: (db: ReadDb) => Promise<T>): Promise<T> {
  if (isWriteInFlight()) await withTimeoutOr(waitForWritesToEnd(), MOST_WAIT_MS, undefined);
  return withLocalDb(read);
}

/** Condition: the product lies in the slice. Binds the slice. */
export const IN_SLICE_SQL = 'p.rowid > ? AND p.rowid <= ?';

/** Reads all products as they lie in the file. A change meanwhile is told to the screens like any other. */
export async function readProductsInSlices<Row>(
  read: (db: ReadDb, slice: readonly [after: number, upTo: number]) => Promise<Row[]>,
): Promise<Row[]> {
  const rows: Row[] = [];
  for (let after: number | null = 0; after !== null; ) {
    const from: number = after;
    after = await readSlice(async (db) => {
      const last = await db.getFirstAsync<{ id: number }>(
        'SELECT rowid AS id FROM products WHERE rowid > ? ORDER BY rowid LIMIT 1 OFFSET ?',
        [from, PRODUCTS_A_SLICE - 1],
      );
      for (const row of await read(db, [from, last?.id ?? Number.MAX_SAFE_INTEGER])) rows.push(row);
      return last?.id ?? null;
    });
  }
  return rows;
}
