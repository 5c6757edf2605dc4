import type { CountedGoods, PaidCart } from '@/lib/cart/paid-lines';
import { nowIso } from '@/lib/dates/time';
import type { LocalDb, ReadDb } from '../driver/types';
import { sqliteInPlaceholders } from '../sql-helpers';

/** `app_state`: when a cart was paid and which of its goods, under its mark. */
export const PAID_CART = 'cart_paid';
const PREFIX = `${PAID_CART}:`;
/** Far longer than a browser that died comes back with a cart that it had kept. */
const KEPT_DAYS = 90;

/** False when the cart had been paid before. In the sale's own transaction this makes a second sale of it impossible. */
export async function notePaidCart(
  db: LocalDb,
  mark: string,
  lines: readonly CountedGoods[],
  changedAt?: number,
): Promise<boolean> {
  const goods = lines.map(({ product_id, selected_uom_id, quantity }) => ({ product_id, selected_uom_id, quantity }));
  // The time stands first: by that old notes are found. A tab of an older release reads the goods alone, as a plain list.
  const note = await db.runAsync('INSERT OR IGNORE INTO app_state (key, value) VALUES (?, ?)', [
    `${PREFIX}${mark}`,
    `${nowIso()}${changedAt ? `,${changedAt}` : ''} ${JSON.stringify(goods)}`,
  ]);
  return note.changes > 0;
}

/** Those of the marks whose carts were paid. */
export async function readPaidCarts(db: ReadDb, marks: readonly string[]): Promise<Map<string, PaidCart>> {
  const notes = await db.getAllAsync<{ key: string; value: string }>(
    `SELECT key, value FROM app_state WHERE key IN (${sqliteInPlaceholders(marks.length)})`,
    marks.map((mark) => `${PREFIX}${mark}`),
  );
  return new Map(notes.map(({ key, value }) => [key.slice(PREFIX.length), paidIn(value)]));
}

/** Older notes name all changes, for a while behind the goods, or none. The oldest have no goods either. */
function paidIn(note: string): PaidCart {
  const [times = ''] = note.split(' ', 1);
  const paid: { goods: CountedGoods[]; steps: number[] } | CountedGoods[] | null = JSON.parse(
    note.slice(times.length) || 'null',
  );
  const { goods, steps } = paid && 'steps' in paid ? paid : { goods: paid, steps: times.split(',').slice(1) };
  return { goods, changedAt: steps.map(Number).at(-1) };
}

export async function forgetOldPaidCarts(db: LocalDb, now = Date.now()): Promise<void> {
  const cutoff = new Date(now - KEPT_DAYS * 86_400_000).toISOString();
  await db.runAsync("DELETE FROM app_state WHERE key > 'cart_paid:' AND key < 'cart_paid;' AND value < ?", [cutoff]);
}
