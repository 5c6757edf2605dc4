/*
 * Brings a sale back after the server refused its void. The states it had are read by
 * `readStatesBeforeVoid` and looked for later by `restoreStates` under `before_void` in the
 * transaction's metadata, so both must agree on the field names. Ledger reversals are found by
 * computing their ids from the rows they reverse, which lets a second run meet the same rows.
 * States, goods and account are handled in one transaction, and a refused cancel shares several of
 * these steps.
 */
import type { LocalDb, ReadDb } from '@/db';
import { withDbTransaction } from '@/db/db-queue';
import { markCreditReloadOwed } from '@/db/marks/credit-reload-owed';
import type { CreditTransactionRow, SaleRow, TransactionRow } from '@/db/schema/rows';
import { nowIso } from '@/lib/dates/time';
import { stableUuidFromSeed } from '@/lib/ids/stable-ids';
import { STANDINGS } from '@/lib/sales/standings';
import { isVoidStatus, voidLedgerIdSeed, voidStockIdSeed } from '@/lib/sales/void-rules';
import { readRecord } from '@/lib/values/server-row';
import { joinAsWrite, type LocalWrite } from '@/services/local-write';
import { moveBalance, recordCreditTransaction } from '@/services/receivables/ledger';
import { setAllocationsStatusForCreditTransaction } from '@/services/receivables/shares/write';
import { localDataEvents } from '@/stores/local-data-events';
import { dropMovements } from './refused-stock';
import { readLedgerRowsOfSale } from './returns-history';
import { writeStanding } from './write-standing';

export const UNDONE_TABLES = [
  'transactions',
  'sales',
  'inventory',
  'inventory_balances',
  'inventory_adjustments',
  'products',
  'customers',
  'credit_transactions',
  'payment_allocations',
];

/**
 * `payment_status` comes from `transactions`, the rest from `sales`. Where a transaction has no
 * row in `sales`, the LEFT JOIN gives null for those.
 */
type States = Pick<SaleRow, 'lifecycle_status' | 'buyer_payment_status' | 'fulfillment_status' | 'cancelled_at'> & {
  payment_status: string | null;
};

/** How a sale stands before it is voided or cancelled, kept in its own record for the case that the server refuses that. */
export const readStatesBeforeVoid = (db: ReadDb, saleId: string): Promise<States | null> =>
  db.getFirstAsync<States>(
    `SELECT t.payment_status, s.lifecycle_status, s.buyer_payment_status, s.fulfillment_status, s.cancelled_at
     FROM transactions t LEFT JOIN sales s ON s.id = t.id WHERE t.id = ?`,
    [saleId],
  );

/**
 * The server refused a void for good: the sale stands again on this till, with its goods gone and its money owed or paid
 * as before. Doing it twice changes nothing.
 */
export async function compensateRejectedVoid(
  saleId: string,
  { inTransaction }: { inTransaction?: (db: LocalDb) => Promise<unknown> } = {},
): Promise<void> {
  const isTakenBack = await withDbTransaction(async (db, tx) => {
    // Comes before the lookup, so the caller's writes are kept even where the sale is missing and
    // false is returned.
    await inTransaction?.(db);
    const sale = await db.getFirstAsync<TransactionRow>('SELECT * FROM transactions WHERE id = ?', [saleId]);
    if (!sale?.store_id) return false;
    // Once the device was restored from a backup, the sale stands here, and what the void put on the account still waits.
    if (isVoidStatus(sale.payment_status)) await restoreStates(db, sale);
    await takeGoodsOutAgain(db, sale.store_id, saleId);
    await restoreAccount(joinAsWrite(db, tx), sale.store_id, saleId);
    if (sale.customer_id) await markCreditReloadOwed(db, sale.store_id);
    return true;
  }, `compensateRejectedVoid:${saleId}`);
  // Sent after the transaction, so that listeners read the finished state.
  if (isTakenBack) localDataEvents.emit({ source: 'background-sync', reason: 'void-rejected', tables: UNDONE_TABLES });
}

/**
 * Where nothing was kept, the sale becomes paid and completed. Kept states are spread last and
 * win: a `buyer_payment_status` of 'partially_paid' replaces the one from `STANDINGS.paid`.
 */
export async function restoreStates(db: LocalDb, { id, metadata }: TransactionRow): Promise<void> {
  const before: Partial<States> = readRecord(readRecord(metadata)?.before_void) ?? {};
  // `cancelled_at` falls back to null, which clears the time that the void set.
  const { fulfillment_status, cancelled_at = null, ...standing } = before;
  // The fulfilment is written only where it is known. Otherwise `stage` is empty, spreads to
  // nothing and leaves the field as it is.
  const stage = fulfillment_status && { fulfillment_status };
  await writeStanding(
    db,
    id,
    { ...STANDINGS.paid, lifecycle_status: 'completed', ...standing },
    {
      metadata: {
        ...{ voided_at: null, voided_by: null, before_void: null },
        ...(stage && { ...stage, fulfillmentStatus: fulfillment_status }),
      },
      sale: { ...stage, cancelled_at },
    },
  );
}

async function takeGoodsOutAgain(db: LocalDb, storeId: string, saleId: string): Promise<void> {
  const movements = await db.getAllAsync<{ id: string; product_id: string }>(
    "SELECT id, product_id FROM inventory_adjustments WHERE reference_id = ? AND reference_type = 'void'",
    [saleId],
  );
  // A void's movement has an id computed from sale and product. A row with any other id under the
  // same reference isn't counted as this void's own.
  const own = movements.filter(({ id, product_id }) => id === stableUuidFromSeed(voidStockIdSeed(saleId, product_id)));
  await dropMovements(
    db,
    storeId,
    own.map(({ id }) => id),
  );
}

async function restoreAccount(write: LocalWrite, storeId: string, saleId: string): Promise<void> {
  for (const { id } of await readLedgerRowsOfSale(write.db, saleId)) {
    const cents = await takeReversalBack(write, storeId, stableUuidFromSeed(voidLedgerIdSeed(id)));
    // A positive reversal had raised the balance, so it undid a payment. That payment counts
    // again, and its shares in the sales it paid go from reversed back to applied. With 0 there
    // was no reversal, and a negative one undid a charge, which has no shares to bring back.
    if (cents > 0)
      await setAllocationsStatusForCreditTransaction(write, id, 'applied', storeId, { onlyFromStatus: 'reversed' });
  }
}

/**
 * The server takes no reversal of a sale that isn't void, so what is still unsent goes. A row that it has is answered by
 * its opposite. Gives its amount.
 */
export async function takeReversalBack(write: LocalWrite, storeId: string, id: string): Promise<number> {
  const { db } = write;
  // The number of deleted rows decides below which way the reversal is undone, so this has to come
  // first.
  const unsent = await db.runAsync(
    "DELETE FROM sync_queue WHERE entity_type = 'credit_transactions' AND entity_id = ? AND sync_status <> 'synced'",
    [id],
  );
  const row = await db.getFirstAsync<CreditTransactionRow>('SELECT * FROM credit_transactions WHERE id = ?', [id]);
  // A second run ends here if the first one deleted the row, so the balance isn't moved twice.
  if (!row?.customer_id || !row.amount_cents) return 0;
  const { customer_id: customerId, amount_cents: cents } = row;
  const oppositeId = stableUuidFromSeed(`vesk:rejected-void:${id}`);
  // The server never took this reversal, so the row can go without a trace. A reversal of 6000 had
  // raised the balance by 6000, and the same amount comes off again.
  if (unsent.changes > 0) {
    await db.runAsync('DELETE FROM credit_transactions WHERE id = ?', [id]);
    await moveBalance(db, customerId, -cents, nowIso());
  } else if (!(await db.getFirstAsync('SELECT 1 FROM credit_transactions WHERE id = ?', [oppositeId]))) {
    // The opposite has an id computed from the reversal's. Finding it means that an earlier run
    // has answered this row already, and a second one would move the balance again.
    await recordCreditTransaction(write, customerId, storeId, -cents, 'adjustment', {
      id: oppositeId,
      transactionId: row.transaction_id,
      notes: 'The void of this sale was not accepted',
      recordedBy: row.recorded_by,
      skipCustomerSync: true,
    });
  }
  // Given back even where the opposite was there before, so the caller's step for the shares is
  // repeated too.
  return cents;
}
