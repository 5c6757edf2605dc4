import { nowIso } from '@/lib/dates/time';
import type { LocalDb, ReadDb } from '../driver/types';
import { sqliteInPlaceholders } from '../sql-helpers';

/** `app_state`: when a cart was paid, under its mark. */
export const PAID_CART = 'cart_paid';
const PREFIX = `${PAID_CART}:`;
/** Far longer than a browser that died comes back with a cart that it had kept. */
const KEPT_DAYS = 90;

/** False when the cart had been paid before. In the sale's own transaction this makes a second sale of it impossible. */
export async function notePaidCart(db: LocalDb, mark: string): Promise<boolean> {
  const note = await db.runAsync('INSERT OR IGNORE INTO app_state (key, value) VALUES (?, ?)', [
    `${PREFIX}${mark}`,
    nowIso(),
  ]);
  return note.changes > 0;
}

/** Those of the marks whose carts were paid. */
export async function readPaidCarts(db: ReadDb, marks: readonly string[]): Promise<Set<string>> {
  const notes = await db.getAllAsync<{ key: string }>(
    `SELECT key FROM app_state WHERE key IN (${sqliteInPlaceholders(marks.length)})`,
    marks.map((mark) => `${PREFIX}${mark}`),
  );
  return new Set(notes.map(({ key }) => key.slice(PREFIX.length)));
}

export async function forgetOldPaidCarts(db: LocalDb, now = Date.now()): Promise<void> {
  const cutoff = new Date(now - KEPT_DAYS * 86_400_000).toISOString();
  await db.runAsync("DELETE FROM app_state WHERE key > 'cart_paid:' AND key < 'cart_paid;' AND value < ?", [cutoff]);
}
