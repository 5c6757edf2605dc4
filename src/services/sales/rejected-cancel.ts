/*
 * Puts a cancelled order back on this device in a single transaction: first its states and its
 * closed refunds, then goods and account. The states come from what was kept in the order's
 * metadata before the cancel, through the same helpers that a refused void uses. Listeners are
 * told once the transaction is over.
 */
import type { LocalDb } from '@/db';
import { withDbTransaction } from '@/db/db-queue';
import { markCreditReloadOwed } from '@/db/marks/credit-reload-owed';
import type { SaleRow, TransactionRow } from '@/db/schema/rows';
import { cancelRestIdForSale, creditReversalIdForSale, stableUuidFromSeed } from '@/lib/ids/stable-ids';
import { STANDINGS } from '@/lib/sales/standings';
import { cancelStockIdSeed, isVoidStatus } from '@/lib/sales/void-rules';
import { joinAsWrite, type LocalWrite } from '@/services/local-write';
import { localDataEvents } from '@/stores/local-data-events';
import { dropMovements } from './refused-stock';
import { restoreStates, takeReversalBack, UNDONE_TABLES } from './rejected-void';
import { readClosedRefunds } from './returns-history';
import { writeStanding } from './write-standing';

/**
 * The server refused to call an order off, as another till had handed it over: here it stands again too. The cheque that
 * was handed back and the older debts that were paid are refused by themselves.
 */
export async function compensateRejectedCancel(
  saleId: string,
  { inTransaction }: { inTransaction?: (db: LocalDb) => Promise<unknown> } = {},
): Promise<void> {
  await withDbTransaction(async (db, tx) => {
    // Runs before the order is looked up, so the caller's own writes are kept even where there is
    // nothing to restore.
    await inTransaction?.(db);
    const sale = await db.getFirstAsync<SaleRow>('SELECT * FROM sales WHERE id = ?', [saleId]);
    if (!sale?.store_id) return;
    await restoreOrder(db, sale);
    await takeGoodsOutAgain(db, sale.store_id, saleId);
    await restoreAccount(joinAsWrite(db, tx), sale.store_id, saleId);
    if (sale.customer_id) await markCreditReloadOwed(db, sale.store_id);
  }, `compensateRejectedCancel:${saleId}`);
  localDataEvents.emit({ source: 'background-sync', reason: 'cancel-rejected', tables: UNDONE_TABLES });
}

/** The colleague's step may have been written here already. Then that holds. */
async function restoreOrder(db: LocalDb, sale: SaleRow): Promise<void> {
  // Ends this step alone. Goods and account are still dealt with by the caller.
  if (!isVoidStatus(sale.lifecycle_status)) return;
  // Read before the patch below clears `before_void`, as `restoreStates` takes the earlier states
  // from this row's metadata.
  const till = await db.getFirstAsync<TransactionRow>('SELECT * FROM transactions WHERE id = ?', [sale.id]);
  // In `json_patch` a null removes the key. The nulls have to be written out, since
  // `JSON.stringify` would leave out an undefined one and the old value would stay.
  const forgotten = JSON.stringify({ undo: null, cancel_store_credit_cents: null, before_void: null });
  if (till) await restoreStates(db, till);
  await db.runManyAsync([
    {
      sql: 'UPDATE transactions SET metadata = json_patch(metadata, ?) WHERE id = ?',
      params: [forgotten, sale.id],
    },
    {
      sql: 'UPDATE sales SET source = json_patch(source, ?), cancel_reason = NULL WHERE id = ?',
      params: [forgotten, sale.id],
    },
  ]);
  // Returns that were closed along with the order hold again.
  for (const { id } of await readClosedRefunds(db, sale.id))
    await writeStanding(db, id, STANDINGS.returnHolds, { source: { cancelledWithSale: null } });
}

async function takeGoodsOutAgain(db: LocalDb, storeId: string, saleId: string): Promise<void> {
  // UNION gives a line that is in both tables only once, and `?1` lets one parameter serve both
  // halves.
  const lines = await db.getAllAsync<{ id: string }>(
    'SELECT id FROM sale_items WHERE sale_id = ?1 UNION SELECT id FROM transaction_items WHERE transaction_id = ?1',
    [saleId],
  );
  await dropMovements(
    db,
    storeId,
    lines.map(({ id }) => stableUuidFromSeed(cancelStockIdSeed(saleId, id))),
  );
}

/**
 * Both ids follow from the sale's id alone. Where one of these rows was never written,
 * `takeReversalBack` finds none and leaves the balance as it is.
 */
async function restoreAccount(write: LocalWrite, storeId: string, saleId: string): Promise<void> {
  for (const id of [creditReversalIdForSale(saleId), cancelRestIdForSale(saleId)])
    await takeReversalBack(write, storeId, id);
}
