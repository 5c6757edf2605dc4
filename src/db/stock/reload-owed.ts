import { newId } from '@/lib/ids';
import { parseQueuePayload } from '@/lib/sync/outbox/queue-payload';
import { isRecord } from '@/lib/values/guards';
import { filledText } from '@/lib/values/server-row';
import { readAppState, writeAppState } from '../app-state';
import type { LocalDb, ReadDb } from '../driver/types';
import type { SyncQueueRow } from '../schema/rows';

/** While the mark is set, the outlet's stock must be loaded from the server again as soon as nothing is unsent. */
const reloadOwedKey = (storeId: string): string => `stock_reload_owed:${storeId}`;

/** The stamp of the mark, for taking back exactly this one. */
export async function readStockReloadOwed(db: ReadDb, storeId: string): Promise<string | null> {
  return readAppState(db, reloadOwedKey(storeId));
}

export async function markStockReloadOwed(db: LocalDb, storeId: string): Promise<void> {
  await writeAppState(db, reloadOwedKey(storeId), newId());
}

/** A mark that was set anew during the reload has another stamp and stays. */
export async function clearStockReloadOwed(db: LocalDb, storeId: string, stamp: string): Promise<void> {
  await db.runAsync('DELETE FROM app_state WHERE key = ? AND value = ?', [reloadOwedKey(storeId), stamp]);
}

/**
 * A sale that the server already had was pushed again. Its stock changes stopped counting as unsent, but the server's
 * figures of this push don't show them, so the outlet's stock has to be loaded again.
 */
export async function noteResentSaleStockReload(
  db: LocalDb,
  row: Pick<SyncQueueRow, 'entity_type' | 'entity_id' | 'payload'>,
  result: { idempotent_hit?: unknown },
): Promise<boolean> {
  if (row.entity_type !== 'transactions' || result.idempotent_hit !== true) return false;
  const payload = parseQueuePayload(row.payload);
  const adjustments = payload?.adjustments;
  if (!payload || !Array.isArray(adjustments) || adjustments.length === 0) return false;
  const [first] = adjustments;
  const storeId =
    (isRecord(first) && filledText(first.store_id)) ||
    (isRecord(payload.transaction) && filledText(payload.transaction.store_id)) ||
    row.entity_id.slice(0, Math.max(0, row.entity_id.indexOf(':')));
  if (!storeId) return false;
  await markStockReloadOwed(db, storeId);
  return true;
}
