import { type ReadDb, withLocalDb } from '@/db';
import { jsonKeySql, returnedSaleIdSql, returnsTableSql, standingReturnSql } from '@/db/sale-sql';
import type { CreditTransactionRow, TransactionItemRow, TransactionRow } from '@/db/schema/rows';
import { addBaseQuantities } from '@/lib/quantities/base';
import { returnDebtReductionsCents } from '@/lib/receivables/sale-debt';
import { sumCents } from '@/lib/sales/cents';
import { legCents, readUndoLegs } from '@/lib/sales/undo/legs';
import { unsuppliedLineId } from '@/lib/sales/undo/sale';
import { filledText, readRecord } from '@/lib/values/server-row';

// What has come back of a sale so far. With `db` a read is part of the caller's transaction.

const reading = <T>(db: ReadDb | undefined, read: (db: ReadDb) => Promise<T>) => (db ? read(db) : withLocalDb(read));

const IS_RETURN_OF_SALE = `${returnedSaleIdSql('back')} = ? AND ${standingReturnSql('back')}`;

export function readStandingReturns(db: ReadDb, saleId: string): Promise<TransactionRow[]> {
  return db.getAllAsync(`SELECT back.* FROM ${returnsTableSql('back')} WHERE ${IS_RETURN_OF_SALE}`, [saleId]);
}

/** Refunds that hold no more, as the sale was called off or stands all the same. Their money was paid. */
export const readClosedRefunds = (db: ReadDb, saleId: string) =>
  db.getAllAsync<{ id: string }>(
    `SELECT back.id FROM transactions back CROSS JOIN sales record ON record.id = back.id
     WHERE back.payment_ref = ? AND ${jsonKeySql('record.source', 'cancelledWithSale')}`,
    [saleId],
  );

export function readReturnedLines(db: ReadDb, saleId: string, excludeReturnId = ''): Promise<TransactionItemRow[]> {
  return db.getAllAsync(
    `SELECT line.* FROM ${returnsTableSql('back')} CROSS JOIN transaction_items line ON line.transaction_id = back.id
     WHERE ${IS_RETURN_OF_SALE} AND back.id <> ? AND line.deleted_at IS NULL`,
    [saleId, excludeReturnId],
  );
}

export interface ReturnMoneyHistory {
  /** What returns took off the sale's debt. */
  priorOutstandingReductionCents: number;
  /** What they paid out. */
  alreadyRefundedCents: number;
}

export function getLocalReturnMoneyHistory(saleId: string, db?: ReadDb): Promise<ReturnMoneyHistory> {
  return reading(db, async (handle) => ({
    priorOutstandingReductionCents: returnDebtReductionsCents(await readLedgerRowsOfSale(handle, saleId)),
    alreadyRefundedCents: sumCents(await readStandingReturns(handle, saleId), paidOutCents),
  }));
}

/** A return's total is the value of its goods. Where it lists what became of that value, the part that came off a debt was never paid out. */
function paidOutCents(back: TransactionRow): number {
  const metadata = readRecord(back.metadata) ?? {};
  if (metadata.type !== 'return' || metadata.refundMethod === 'replacement') return 0;
  const legs = readUndoLegs(metadata);
  return legs ? legCents(legs, 'refund', 'store_credit') : Math.abs(back.total_cents ?? 0);
}

/**
 * In the units that were sold (2 cartons are 2), by the id of the sale's line, or by "product:<id>" where a return names
 * no line.
 */
export async function getLocalReturnedQuantities(
  saleId: string,
  { db, excludeReturnId }: { db?: ReadDb; excludeReturnId?: string } = {},
): Promise<Map<string, number>> {
  const quantities = new Map<string, number>();
  for (const line of await reading(db, (handle) => readReturnedLines(handle, saleId, excludeReturnId))) {
    const { originalItemId, notSupplied } = readRecord(line.metadata) ?? {};
    const itemId = filledText(originalItemId);
    const key = itemId
      ? notSupplied
        ? unsuppliedLineId(itemId)
        : itemId
      : line.product_id && `product:${line.product_id}`;
    if (key && line.quantity) quantities.set(key, addBaseQuantities([quantities.get(key), Math.abs(line.quantity)]));
  }
  return quantities;
}

export function readLedgerRowsOfSale(db: ReadDb, saleId: string): Promise<CreditTransactionRow[]> {
  return db.getAllAsync(
    'SELECT * FROM credit_transactions WHERE transaction_id = ? AND deleted_at IS NULL ORDER BY created_at, rowid',
    [saleId],
  );
}

export async function loadSaleChequeLedgerRows(saleId: string, db?: ReadDb): Promise<CreditTransactionRow[]> {
  const rows = await reading(db, (handle) => readLedgerRowsOfSale(handle, saleId));
  return rows.filter((row) => row.type === 'cheque');
}
