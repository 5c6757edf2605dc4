import { getLocalDb } from '@/db';
import { PAID_CART } from '@/db/marks/paid-carts';
import { CHARGE_KINDS } from '@/services/sales/online-payments/kept-attempts';

interface Note {
  key: string;
  value: string | null;
}

const IS_MONEY_NOTE = [PAID_CART, ...Object.values(CHARGE_KINDS)]
  .map((kind) => `(key > '${kind}:' AND key < '${kind};')`)
  .join(' OR ');

/** The charges under way and the carts that were paid. No server gives them back, and without them a cart is paid twice. */
export async function readMoneyNotes(): Promise<Note[]> {
  const db = await getLocalDb();
  return db.getAllAsync<Note>(`SELECT key, value FROM app_state WHERE ${IS_MONEY_NOTE}`);
}

export async function writeMoneyNotes(notes: readonly Note[]): Promise<void> {
  const db = await getLocalDb();
  const rows = notes.map(({ key, value }) => [key, value]);
  await db.runRowsAsync('INSERT OR IGNORE INTO app_state (key, value) VALUES (?, ?)', rows);
}
