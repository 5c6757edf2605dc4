/*
 * Brings the sales tables into line with the till's transactions for the current outlet. Marked
 * sales are repaired first, in one transaction; then the transactions without a sale are looked up
 * and written in batches, each in its own transaction. Both steps give a count, and listeners hear
 * of new data only if the sum isn't zero. An error in either step ends the run with a warning.
 */
import { deleteAppState } from '@/db/app-state';
import { withDbTransaction } from '@/db/db-queue';
import type { LocalDb } from '@/db/driver/types';
import { inSliceSql, readTableInSlices } from '@/db/read-slices';
import { chunkList, errorText } from '@/db/sql-helpers';
import { secureStorage } from '@/lib/access/secure-storage';
import { legacyLocalToSales, writeSalesFromTransactions } from '@/services/sync/sync-apply/sales-from-transactions';
import { localDataEvents } from '@/stores/local-data-events';
import { salesProjectionRepairKey } from './page';

/** Makes the sales that the outlet has only in its till's record, and puts marked ones right. Never fails. */
export async function runLegacyLocalToSalesBackfill(): Promise<void> {
  try {
    const storeId = await secureStorage.getCurrentStoreId();
    if (!storeId) return;
    const repaired = await withDbTransaction((db) => repairMarkedSales(db, storeId), 'pull:sales-repair');
    if (repaired + (await makeMissingSales(storeId)) === 0) return;
    const tables = ['sales', 'sale_items'];
    localDataEvents.emit({ source: 'background-sync', reason: 'legacy-local-to-sales', tables });
  } catch (error) {
    console.warn('[backgroundSync] legacyLocalToSales threw (non-fatal):', errorText(error));
  }
}

const ALL_SALES = { table: 'transactions', rows: 5000 } as const;
const SALES_A_TRANSACTION = 500;

/** Looked for outside of any write: among years of sales that takes longer than the next one can wait. */
async function makeMissingSales(storeId: string): Promise<number> {
  const missing = await readTableInSlices(ALL_SALES, (db, slice) =>
    db.getAllAsync<{ id: string }>(
      `SELECT till.id FROM transactions till NOT INDEXED
       WHERE till.store_id = ? AND till.deleted_at IS NULL AND ${inSliceSql('till')}
         AND NOT EXISTS (SELECT 1 FROM sales sale WHERE sale.id = till.id)`,
      [storeId, ...slice],
    ),
  );
  let made = 0;
  // 1200 missing sales make three transactions of 500, 500 and 200, so other writes can get in
  // between.
  for (const sales of chunkList(missing, SALES_A_TRANSACTION)) {
    const saleIds = sales.map(({ id }) => id);
    made += await withDbTransaction(
      (db) => writeSalesFromTransactions(db, { storeId, saleIds }),
      'pull:sales-backfill',
    );
  }
  return made;
}

/** A mark goes once its sale has as many lines as the till rang up. */
async function repairMarkedSales(db: LocalDb, storeId: string): Promise<number> {
  const prefix = salesProjectionRepairKey(storeId, '');
  // A range instead of LIKE: it takes keys that go on after the prefix with a character sorting
  // below "~". What follows the prefix is the sale's id.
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
    // With 3 lines sold and 2 kept the mark stays, and the next run tries again; with 3 and 3 it
    // goes. No row at all means that the sale still doesn't exist, so its mark stays, too.
    if (!lines || lines.kept < lines.sold) continue;
    await deleteAppState(db, key);
    repaired += 1;
  }
  return repaired;
}
