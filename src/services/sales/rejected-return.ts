import type { LocalDb } from '@/db';
import { type QueueToken, withDbTransaction } from '@/db/db-queue';
import { markCreditReloadOwed } from '@/db/marks/credit-reload-owed';
import { REJECTED_RETURN_MARKER } from '@/db/sale-sql';
import type { CreditTransactionRow, TransactionRow } from '@/db/schema/rows';
import { nowIso } from '@/lib/dates/time';
import { returnDebtReductionIdForReturn, stableUuidFromSeed } from '@/lib/ids/stable-ids';
import { creditRowBalanceAmount } from '@/lib/receivables/credit-balance';
import { STANDINGS } from '@/lib/sales/standings';
import { REJECTED_RETURN_NOTE } from '@/lib/sales/void-rules';
import { filledText, readRecord } from '@/lib/values/server-row';
import { joinAsWrite, type LocalWrite } from '@/services/local-write';
import { recordCreditTransaction } from '@/services/receivables/ledger';
import { refreshSalePaidStateForAllocations } from '@/services/receivables/sale-paid-state';
import { localDataEvents } from '@/stores/local-data-events';
import { updateLocalOriginalRefundStatus } from './refund-status';
import { dropMovements } from './refused-stock';
import { writeStanding } from './write-standing';

const TABLES = [
  'transactions',
  'sales',
  'payments',
  'inventory',
  'inventory_balances',
  'inventory_adjustments',
  'products',
  'customers',
  'credit_transactions',
];

interface CompensationOptions {
  /** Written together with it, whether anything was left to take back or not. */
  inTransaction?: (db: LocalDb) => Promise<unknown>;
}

/**
 * Takes back what a return moved on this device, after the server refused it for good; the return stays as a cancelled
 * record. Doing it twice changes nothing.
 *
 * A return is found in what it moved by its id: as `reference_id` of its stock movements, as `transaction_id` of its
 * refund and its ledger rows, and in the id of the row that lowered the debt on its sale.
 */
export async function compensateRejectedReturn(
  returnId: string,
  reason: string,
  { inTransaction }: CompensationOptions = {},
): Promise<void> {
  const isTakenBack = await withDbTransaction(async (db, tx) => {
    await inTransaction?.(db);
    const refused = await db.getFirstAsync<TransactionRow>('SELECT * FROM transactions WHERE id = ?', [returnId]);
    if (!refused || refused.notes?.includes(REJECTED_RETURN_MARKER)) return false;
    await cancelReturn(db, refused, reason);
    if (refused.store_id) await dropMovements(db, refused.store_id, { type: 'return', id: returnId });
    await takeBackCredit(joinAsWrite(db, tx), returnId);
    await restoreSale(db, refused, tx);
    // The return came off what the customer has bought in all. By how much can't be told any more; the server knows.
    if (refused.store_id && refused.customer_id) await markCreditReloadOwed(db, refused.store_id);
    return true;
  }, `compensateRejectedReturn:${returnId}`);
  if (isTakenBack) localDataEvents.emit({ source: 'background-sync', reason: 'return-rejected', tables: TABLES });
}

async function cancelReturn(db: LocalDb, { id, notes }: TransactionRow, reason: string): Promise<void> {
  const at = nowIso();
  const noted = { notes: [notes, `${REJECTED_RETURN_MARKER} ${reason}]`].filter(Boolean).join(' ') };
  const sale = { ...noted, cancel_reason: reason, cancelled_at: at };
  await writeStanding(db, id, STANDINGS.returnClosed, { at, till: noted, sale });
  await db.runAsync("UPDATE payments SET status = 'cancelled', updated_at = ? WHERE transaction_id = ?", [at, id]);
}

/** Ledger rows travel by themselves, and the server may have taken them: each is answered by its opposite. */
async function takeBackCredit(write: LocalWrite, returnId: string): Promise<void> {
  const rows = await write.db.getAllAsync<CreditTransactionRow>(
    'SELECT * FROM credit_transactions WHERE (id = ? OR transaction_id = ?) AND deleted_at IS NULL',
    [returnDebtReductionIdForReturn(returnId), returnId],
  );
  for (const row of rows) {
    const cents = creditRowBalanceAmount(row);
    if (cents === 0 || !row.customer_id || !row.store_id) continue;
    await recordCreditTransaction(write, row.customer_id, row.store_id, -cents, 'adjustment', {
      id: stableUuidFromSeed(`vesk:rejected-return:${row.id}`),
      // What came off a sale's debt is owed on that sale again. The return itself is nothing that the server knows.
      transactionId: row.transaction_id === returnId ? null : row.transaction_id,
      notes: `${REJECTED_RETURN_NOTE} ${returnId}`,
      recordedBy: row.recorded_by,
      visitId: row.visit_id,
      skipCustomerSync: true,
    });
  }
}

/** The sale that the goods came from counts them as sold again, and is as paid as its shares make it. */
async function restoreSale(db: LocalDb, refused: TransactionRow, tx: QueueToken): Promise<void> {
  const saleId = filledText(readRecord(refused.metadata)?.originalTransactionId) ?? refused.payment_ref;
  if (!saleId) return;
  await updateLocalOriginalRefundStatus(db, saleId);
  if (refused.store_id) await refreshSalePaidStateForAllocations(refused.store_id, [saleId], { tx });
}
