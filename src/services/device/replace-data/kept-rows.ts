import { getLocalDb, type LocalDb, type SqlValue } from '@/db';
import { PAID_CART } from '@/db/marks/paid-carts';
import { chunkList } from '@/db/sql-helpers';
import { textFile } from '@/platform/files/files';
import { CHARGE_KINDS } from '@/services/sales/online-payments/kept-attempts';
import { KEPT_DOCUMENT } from '@/services/stock/workspace/kept-documents';
import { UNFINISHED_TRANSFER } from '@/services/stock/workspace/unfinished-transfer';

const NOTES = [PAID_CART, ...Object.values(CHARGE_KINDS), KEPT_DOCUMENT, UNFINISHED_TRANSFER]
  .map((kind) => `(key > '${kind}:' AND key < '${kind};')`)
  .join(' OR ');

/**
 * What no server gives back. Without the charges under way and the carts that were paid a cart is paid twice; counts,
 * deliveries and transfers in progress are hours of work; and a server that comes back from an older copy is given again
 * what was sent to it.
 */
const KEPT = [
  ['app_state', NOTES],
  ['sync_queue', "sync_status = 'synced'"],
  // Whom somebody chose to leave only on this device, and their limit.
  ['customers', 'version = 0'],
  ['customer_profiles', 'COALESCE(version, 0) = 0'],
] as const;

const ROWS_A_CALL = 1000;

interface KeptRows {
  table: string;
  rows: Record<string, SqlValue>[];
}

const keptFile = () => textFile('documents', 'rows-to-keep.json');

async function readKeptFile(): Promise<KeptRows[]> {
  try {
    return JSON.parse((await keptFile().read()) ?? '[]');
  } catch {
    // Its own writing was cut off, so that wipe never began.
    return [];
  }
}

/** Puts aside as much as a damaged database still gives, in a file: the device may die with its wipe half done. */
export async function saveKeptRows(): Promise<void> {
  const read = async ([table, condition]: (typeof KEPT)[number]): Promise<KeptRows> => {
    const db = await getLocalDb();
    return { table, rows: await db.getAllAsync(`SELECT * FROM ${table} WHERE ${condition} ORDER BY rowid`) };
  };
  const kept = await Promise.all(KEPT.map((table) => read(table).catch(() => ({ table: table[0], rows: [] }))));
  // What an earlier wipe left there never came back.
  await keptFile().write(JSON.stringify([...kept, ...(await readKeptFile())]));
}

/** In one transaction: a device would write each row of a busy week to its disk by itself. */
export async function bringBackKeptRows(db: LocalDb): Promise<void> {
  const kept = await readKeptFile();
  await db.execAsync('BEGIN IMMEDIATE TRANSACTION');
  try {
    for (const { table, rows } of kept) await insertRows(db, table, rows);
    await db.execAsync('COMMIT');
  } catch (error) {
    await db.execAsync('ROLLBACK').catch(() => {});
    throw error;
  }
  await keptFile().remove();
}

async function insertRows(db: LocalDb, table: string, rows: KeptRows['rows']): Promise<void> {
  // The old file may have had columns that no release writes any more.
  const known = await db.getAllAsync<{ name: string }>(`PRAGMA table_info(${table})`);
  const columns = known.map(({ name }) => name).filter((name) => rows[0] && name in rows[0]);
  const sql = `INSERT OR IGNORE INTO ${table} (${columns}) VALUES (${columns.map(() => '?')})`;
  for (const page of chunkList(rows, ROWS_A_CALL)) {
    await db.runRowsAsync(
      sql,
      page.map((row) => columns.map((name) => row[name] ?? null)),
    );
  }
}
