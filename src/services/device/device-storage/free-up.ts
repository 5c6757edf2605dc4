import type { LocalDb } from '@/db';
import { withDbTransaction } from '@/db/db-queue';
import { noteFreedOrders } from '@/db/marks/anomaly-marks';
import { readSalesSince, writeSalesSince } from '@/db/marks/sales-since';
import { isInEscrowSql, isInPipelineSql } from '@/db/sale-sql';
import { sqliteOrderableTimestamp } from '@/db/timestamps';
import { secureStorage } from '@/lib/access/secure-storage';
import { nowIso } from '@/lib/dates/time';
import { cleanupOrphanedFiles, enforceImageCacheLru } from '@/services/catalog/product-images';
import { isSyncInProgress } from '@/services/local-write/sync-calls';
import { syncService } from '@/services/sync/outbox';
import { localDataEvents } from '@/stores/local-data-events';
import { getTill } from '@/stores/till';
import { getDeviceStorageSnapshot } from './snapshot';

const DAY_MS = 24 * 60 * 60 * 1000;
const DEFAULT_KEEP_DAYS = 180;

/** Both clean-ups delete what sync and the till work with, so both must be at rest. */
function refuseWhileBusy(purpose: string): void {
  if (isSyncInProgress()) throw new Error('Sync is in progress. Wait for it to finish, then try again.');
  if (getTill()?.hasLines()) throw new Error(`Finish or clear the open sale before ${purpose}.`);
}

/** Removes the outbox rows that the server has, and tells how many. Fails with a message for the person. */
export async function clearSyncedQueueNow(): Promise<number> {
  refuseWhileBusy('clearing the sync queue');
  return syncService.purgeSynced(nowIso(), { maxSyncedRows: 0 });
}

export interface FreedSpace {
  trimmedTransactions: number;
  trimmedSales: number;
  trimmedOrderRows: number;
  imagesCleaned: number;
  imagesLruFreed: number;
}

/**
 * Deletes the open outlet's old sales, which the server keeps, and photo files that nobody needs. Fails with a message
 * for the person while anything might still be missing at the server.
 */
export async function freeUpDeviceSpace({ keepDays = DEFAULT_KEEP_DAYS } = {}): Promise<FreedSpace> {
  refuseWhileBusy('freeing space');
  const { pending, failed, processing } = await syncService.getSummary();
  if (pending + failed + processing > 0) {
    throw new Error('Sync queue still has pending, failed, or processing items. Sync first.');
  }
  const { lastSuccessfulSyncAt } = await getDeviceStorageSnapshot();
  if (!(Date.now() - Date.parse(lastSuccessfulSyncAt ?? '') <= DAY_MS)) {
    throw new Error('Last successful sync must be within 24 hours before freeing space.');
  }
  const storeId = await secureStorage.getCurrentStoreId();
  if (!storeId) throw new Error('No active store selected.');

  const keepFrom = new Date(Date.now() - keepDays * DAY_MS).toISOString();
  const trimmed = await withDbTransaction((db) => deleteOldSales(db, storeId, keepFrom), 'freeUpDeviceSpace');
  if (trimmed.trimmedTransactions > 0) {
    const tables = ['transactions', 'transaction_items', 'sales', 'sale_items', 'orders'];
    localDataEvents.emit({ source: 'local-write', reason: 'device-space-freed', tables });
  }
  return { ...trimmed, imagesCleaned: await cleanupOrphanedFiles(), imagesLruFreed: await enforceImageCacheLru() };
}

/** The outbox may name a sale with the outlet's id before its own. What is owed, held or on its way is worked with. */
const OLD_SYNCED_SALES = `
  SELECT t.id FROM transactions t
  WHERE t.store_id = ? AND t.deleted_at IS NULL AND t.synced = 1
    AND ${sqliteOrderableTimestamp('t.created_at')} < datetime(?)
    AND NOT EXISTS (
      SELECT 1 FROM sync_queue q
      WHERE q.entity_id IN (t.id, t.store_id || ':' || t.id) AND q.sync_status IN ('pending', 'failed', 'processing'))
    AND NOT EXISTS (
      SELECT 1 FROM sales s
      WHERE s.id = t.id AND (s.buyer_payment_status IN ('unpaid', 'partially_paid')
        OR (s.buyer_payment_status = 'partially_refunded' AND s.store_funds_status IS NOT 'received')
        OR ${isInPipelineSql('s')} OR ${isInEscrowSql('s')}))`;

async function deleteOldSales(db: LocalDb, storeId: string, before: string) {
  const old = await db.getAllAsync<{ id: string }>(OLD_SYNCED_SALES, [storeId, before]);
  const ids = JSON.stringify(old.map(({ id }) => id));
  // A sale goes by one id in all of these tables.
  const remove = async (table: string, column = 'id') => {
    const { changes } = await db.runAsync(`DELETE FROM ${table} WHERE ${column} IN (SELECT value FROM json_each(?))`, [
      ids,
    ]);
    return changes;
  };
  await remove('transaction_items', 'transaction_id');
  await remove('sale_items', 'sale_id');
  const trimmed = {
    trimmedSales: await remove('sales'),
    trimmedOrderRows: await remove('orders'),
    trimmedTransactions: await remove('transactions'),
  };
  if (old.length > 0) {
    await noteFreedOrders(db, storeId, trimmed.trimmedOrderRows);
    // Reports of earlier days say that they lack some.
    const since = await readSalesSince(db, storeId);
    if (!since || since < before) await writeSalesSince(db, storeId, before);
  }
  return trimmed;
}
