import { deleteAppState } from '@/db/app-state';
import { withDbTransaction } from '@/db/db-queue';
import type { LocalDb } from '@/db/driver/types';
import { errorText } from '@/db/sql-helpers';
import { legacyLocalToSales, writeSalesFromTransactions } from '@/services/sync/sync-apply/sales-from-transactions';
import { localDataEvents } from '@/stores/local-data-events';
import { readOpenStoreId, salesProjectionRepairKey } from './page';

/** Makes the sales that the outlet has only in its till's record, and puts marked ones right. Never fails. */
export async function runLegacyLocalToSalesBackfill(): Promise<void> {
  try {
    const storeId = await readOpenStoreId();
    if (!storeId) return;
    const repaired = await withDbTransaction((db) => repairMarkedSales(db, storeId), 'pull:sales-repair');
    if (repaired + (await makeMissingSales(storeId)) === 0) return;
    const tables = ['sales', 'sale_items'];
    localDataEvents.emit({ source: 'background-sync', reason: 'legacy-local-to-sales', tables });
  } catch (error) {
    console.warn('[backgroundSync] legacyLocalToSales threw (non-fatal):', errorText(error));
  }
}

const SALES_A_TRANSACTION = 500;

async function makeMissingSales(storeId: string): Promise<number> {
  let made = 0;
  for (let last = SALES_A_TRANSACTION; last === SALES_A_TRANSACTION; made += last) {
    last = await withDbTransaction(
      (db) => writeSalesFromTransactions(db, { storeId, limit: SALES_A_TRANSACTION }),
      'pull:sales-backfill',
    );
  }
  return made;
}

/** A mark goes once its sale has as many lines as the till rang up. */
async function repairMarkedSales(db: LocalDb, storeId: string): Promise<number> {
  const prefix = salesProjectionRepairKey(storeId, '');
  const marks = await db.getAllAsync<{ key: string }>('SELECT key FROM app_state WHERE key > ? AND key < ?', [
    prefix,
    `${prefix}~`,
  ]);
  let repaired = 0;
  for (const { key } of marks) {
    const saleId = key.slice(prefix.length);
    await legacyLocalToSales(db, storeId, saleId, { repairProjection: true });
    const lines = await db.getFirstAsync<{ sold: number; kept: number }>(
      `SELECT (SELECT COUNT(*) FROM transaction_items WHERE transaction_id = sales.id AND deleted_at IS NULL) AS sold,
         (SELECT COUNT(*) FROM sale_items WHERE sale_id = sales.id AND deleted_at IS NULL) AS kept
       FROM sales WHERE id = ?`,
      [saleId],
    );
    if (!lines || lines.kept < lines.sold) continue;
    await deleteAppState(db, key);
    repaired += 1;
  }
  return repaired;
}
