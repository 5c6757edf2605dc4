import { getLocalDb } from '@/db';
import { PAID_CART } from '@/db/marks/paid-carts';
import { CHARGE_KINDS } from '@/services/sales/online-payments/kept-attempts';
import { KEPT_DOCUMENT } from '@/services/stock/workspace/kept-documents';
import { UNFINISHED_TRANSFER } from '@/services/stock/workspace/unfinished-transfer';

interface Note {
  key: string;
  value: string | null;
}

const IS_KEPT = [PAID_CART, ...Object.values(CHARGE_KINDS), KEPT_DOCUMENT, UNFINISHED_TRANSFER]
  .map((kind) => `(key > '${kind}:' AND key < '${kind};')`)
  .join(' OR ');

/**
 * What no server gives back. Without the charges under way and the carts that were paid a cart is paid twice; counts,
 * deliveries and transfers in progress are hours of work.
 */
export async function readKeptNotes(): Promise<Note[]> {
  const db = await getLocalDb();
  return db.getAllAsync<Note>(`SELECT key, value FROM app_state WHERE ${IS_KEPT}`);
}

export async function writeKeptNotes(notes: readonly Note[]): Promise<void> {
  const db = await getLocalDb();
  const rows = notes.map(({ key, value }) => [key, value]);
  await db.runRowsAsync('INSERT OR IGNORE INTO app_state (key, value) VALUES (?, ?)', rows);
}
