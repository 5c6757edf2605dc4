/*
 * Writes the stock figures from push answers into the local tables. `adoptServerStock` picks the
 * answers and takes them in groups, and `adoptServerInventoryFromPushResult` chooses by the form
 * of each: a repeated one only marks the outlet for a stock reload, a location balance goes to
 * `adoptBalance`, and an outlet-wide quantity goes to `adoptFloor`. The last two add the movements
 * still unsent here, or the server's figure would hide them.
 */
import type { LocalDb } from '@/db';
import { withDbTransaction } from '@/db/db-queue';
import { markStockReloadOwed, noteResentSaleStockReload, sumPendingStockDelta } from '@/db/stock';
import { nowIso } from '@/lib/dates/time';
import type { OutboxEntry } from '@/lib/sync/outbox/outbox-row';
import type { PushResult } from '@/lib/sync/push/push-result';
import { filledText, numberOr, type ServerRow } from '@/lib/values/server-row';
import { writeServerLocationBalance } from '@/services/stock/server-balance';
import type { AnsweredRow } from './types';

/** Few enough that a sale at this till hardly waits for them. */
const ROWS_A_TRANSACTION = 20;

/** Takes over the stock figures that the server answered for pushed movements. One that can't be written is left out. */
export async function adoptServerStock(saved: readonly AnsweredRow[]): Promise<void> {
  // Repeated answers of other entity types are let in only for `noteResentSaleStockReload`; the
  // code that takes over figures returns before touching them.
  const answers = saved.filter(({ row, result }) => row.entity_type === 'inventory' || result.idempotent_hit);
  // 45 answers make groups of 20, 20 and 5, each a transaction of its own.
  for (let start = 0; start < answers.length; start += ROWS_A_TRANSACTION) {
    await withDbTransaction(async (_db, turn) => {
      for (const { row, result } of answers.slice(start, start + ROWS_A_TRANSACTION)) {
        try {
          // The inner transaction is given the outer one's turn. Its catch sits inside the loop,
          // so a row that fails is logged and the rest of the group goes on.
          await withDbTransaction((db) => adoptServerInventoryFromPushResult(db, row, result), 'adopt-stock', turn);
        } catch (error) {
          console.warn('[backgroundSync] Failed to adopt server inventory after push', row.id, error);
        }
      }
    }, 'outbox:adopt-stock');
  }
}

/** What this device sold or moved since, and hasn't sent yet, is laid on top of the server's figure. */
async function adoptServerInventoryFromPushResult(db: LocalDb, row: OutboxEntry, result: PushResult): Promise<void> {
  const { server_location_balance: balance, server_inventory: inventory } = result;
  // Prefers the record's own time, then the time of the answer, and this device's clock only when
  // both are missing.
  const time = (record: ServerRow) => filledText(record.updated_at) ?? result.server_timestamp ?? nowIso();
  await noteResentSaleStockReload(db, row, result);
  if (row.entity_type !== 'inventory') return;
  if (result.idempotent_hit) {
    // The first answer comes again, with a figure that may be long out of date.
    const storeId = filledText((balance ?? inventory)?.store_id) ?? outletOf(row);
    // With no store in the answer, the part of the entity id before the colon serves: 's1:p1'
    // gives 's1'. An id without a colon gives an empty text, and nothing is marked.
    if (storeId) await markStockReloadOwed(db, storeId);
  } else if (balance && names(balance, ['product_id', 'location_id', 'store_id']) && balance.quantity_after != null) {
    // A `quantity_after` of 0 is a real figure and passes; only null or undefined rules the
    // balance out.
    await adoptBalance(db, balance, time(balance));
  } else if (inventory && names(inventory, ['product_id']) && inventory.quantity != null) {
    await adoptFloor(db, row, inventory, time(inventory));
  }
}

/** Empty for a row that names only the product. */
const outletOf = ({ entity_id }: OutboxEntry): string => entity_id.slice(0, Math.max(0, entity_id.indexOf(':')));

const names = (record: ServerRow, ids: readonly string[]) => ids.every((id) => filledText(record[id]) !== null);

async function adoptBalance(db: LocalDb, balance: ServerRow, time: string): Promise<void> {
  const [storeId, productId, locationId] = [balance.store_id, balance.product_id, balance.location_id].map(String);
  const quantityAfter = Number(balance.quantity_after);
  if (!storeId || !productId || !locationId || !Number.isFinite(quantityAfter)) return;
  // A missing earlier quantity counts as 0, so the change is then the whole new quantity. With 10
  // before and 7 after it is -3.
  const quantityBefore = numberOr(balance.quantity_before, 0);
  const adjustmentId = filledText(balance.adjustment_id);
  // Looked up before the balance is written, to tell whether this device already holds the
  // movement. Without an adjustment id no row matches, as `id = NULL` is never true in SQL.
  const known = await db.getFirstAsync('SELECT 1 FROM inventory_adjustments WHERE id = ?', [adjustmentId]);
  await writeServerLocationBalance(db, {
    adjustmentId,
    storeId,
    productId,
    locationId,
    quantityBefore,
    quantityAfter,
    quantityChange: quantityAfter - quantityBefore,
    adjustmentType: 'correction',
    // A movement of this device says itself why it was made.
    reason: known ? null : 'Server location balance acknowledgement',
    timestamp: time,
  });
  // The update below adds to the quantity already in the row, so it must follow the write of the
  // server's balance. With 7 from the server and an unsent delta of -2 the row ends at 5.
  const unsent = await sumPendingStockDelta(db, { storeId, productId, locationId });
  if (unsent.delta === 0) return;
  await db.runAsync(
    `UPDATE inventory_balances SET quantity_base = quantity_base + ?, updated_at = ?
     WHERE product_id = ? AND store_id = ? AND location_id = ?`,
    [unsent.delta, time, productId, storeId, locationId],
  );
}

/** The older form of the answer, which knows only the outlet's floor. */
async function adoptFloor(db: LocalDb, row: OutboxEntry, inventory: ServerRow, time: string): Promise<void> {
  const productId = String(inventory.product_id);
  const storeId = filledText(inventory.store_id) ?? outletOf(row);
  const serverQuantity = Number(inventory.quantity);
  if (!storeId || !Number.isFinite(serverQuantity)) return;

  const unsent = await sumPendingStockDelta(db, { storeId, productId });
  // Here the sum is made before the write, which then replaces the stored quantity: 12 from the
  // server and a delta of -3 are stored as 9.
  const quantity = serverQuantity + unsent.delta;
  // `Number.isFinite` doesn't convert, so a version sent as text becomes null too. The COALESCE
  // below then keeps the version already stored.
  const version = Number.isFinite(inventory.version) ? Number(inventory.version) : null;
  // The conflict branch also clears `deleted_at`, so a row that was marked deleted here counts
  // again once the server names a quantity for it.
  await db.runAsync(
    `INSERT INTO inventory (product_id, store_id, quantity, version, updated_at) VALUES (?, ?, ?, ?, ?)
     ON CONFLICT(product_id, store_id) DO UPDATE SET quantity = excluded.quantity,
       version = COALESCE(excluded.version, version), deleted_at = NULL, updated_at = excluded.updated_at`,
    [productId, storeId, quantity, version, time],
  );
  // The product carries the same number, and the shared transaction lets both tables change or
  // neither.
  await db.runAsync('UPDATE products SET stock_quantity = ?, updated_at = ? WHERE id = ?', [quantity, time, productId]);
  console.log('[backgroundSync] Adopted server inventory after push', {
    entityId: row.entity_id,
    quantity,
    version,
    hasUnsentChanges: unsent.rows > 0,
  });
}
