import type { LocalDb } from '@/db';
import { withDbTransaction } from '@/db/db-queue';
import { markCreditReloadOwed } from '@/db/marks/credit-reload-owed';
import { markTableReloadOwed } from '@/db/marks/table-reload-owed';
import {
  DROPPED_ROW_CATALOG_TYPES,
  DROPPED_ROW_CREDIT_TYPES,
  DROPPED_ROW_ORDER_TYPES,
  DROPPED_ROW_STOCK_TYPES,
} from '@/db/outbox-sql';
import type { SyncQueueRow } from '@/db/schema/rows';
import { markStockReloadOwed } from '@/db/stock';
import { filledText, readRecord } from '@/lib/values/server-row';
import { bareId } from '@/services/local-write/unsent-work';
import { reloadOwed } from './reload';

// A person may give up a change without a network, and the application may end before the reload does. The server's rows
// haven't changed, so no pull would ever put the device right: the reload is noted as owed until it has been done.

type DroppedChange = Pick<SyncQueueRow, 'entity_type' | 'entity_id' | 'operation' | 'payload'>;

/** Belongs in the transaction that drops the change. */
export async function noteDroppedChange(db: LocalDb, change: DroppedChange, storeId: string | null): Promise<void> {
  if (!storeId) return;
  const type = change.entity_type;
  const isAmong = (types: readonly string[]) => types.includes(type);
  // Deleting a product has also taken its stock and its units.
  const isProductDelete = type === 'products' && change.operation === 'delete';
  if (isAmong(DROPPED_ROW_CREDIT_TYPES)) await markCreditReloadOwed(db, storeId);
  if (isAmong(DROPPED_ROW_STOCK_TYPES) || isProductDelete) await markStockReloadOwed(db, storeId);
  if (isAmong(DROPPED_ROW_ORDER_TYPES)) await markTableReloadOwed(db, storeId, `orders:${bareId(change.entity_id)}`);
  if (isAmong([...DROPPED_ROW_CATALOG_TYPES, 'customers'])) await markTableReloadOwed(db, storeId, type);
  // A change of a product may have touched its listing as well.
  if (isAmong(DROPPED_ROW_CATALOG_TYPES)) await markTableReloadOwed(db, storeId, 'store_products');
  if (isProductDelete) await markTableReloadOwed(db, storeId, 'product_uom_stacks');
  if (type === 'inventory') await forgetMovement(db, filledText(readRecord(change.payload)?.adjustment_id));
}

/** Left in the ledger, it would set the total again at the next check. One that the server has confirmed sets none. */
async function forgetMovement(db: LocalDb, id: string | null): Promise<void> {
  await db.runAsync('DELETE FROM inventory_adjustments WHERE id = ? AND COALESCE(applies_balance, 1) = 1', [id]);
}

/** The device still shows what a dropped change did. Loads that part of the outlet anew at once, in the background. */
export function reloadAfterDroppedRow(entityType: string | null | undefined, storeId: string | null | undefined): void {
  if (!entityType || !storeId) return;
  reloadOwed(storeId).catch((error) => {
    console.warn('[syncService]', entityType, 'reload after a dropped upload failed', error);
  });
}

/** Loads the outlet's customer accounts anew: balances, their ledger, and how payments are split. */
export async function refreshCreditFromServer(storeId: string): Promise<void> {
  await withDbTransaction((db) => markCreditReloadOwed(db, storeId), `creditReload:${storeId}`);
  await reloadOwed(storeId);
}

/** A download is large. On a busy till, or a line that it is too much for, it must not begin again after every cycle. */
const PAUSE_MS = 5 * 60_000;

let isUnderWay = false;
let endedAtMs = Number.NEGATIVE_INFINITY;

/** Does what the outlet still owes, if anything. Never fails. */
export async function runOwedReloads(storeId: string): Promise<void> {
  if (isUnderWay || Math.abs(Date.now() - endedAtMs) < PAUSE_MS) return;
  isUnderWay = true;
  try {
    if ((await reloadOwed(storeId)) !== null) endedAtMs = Date.now();
  } catch (error) {
    endedAtMs = Date.now();
    console.warn('[serverRefresh] An owed reload failed, and is tried again later', error);
  } finally {
    isUnderWay = false;
  }
}
