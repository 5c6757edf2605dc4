import type { LocalDb } from '@/db';
import type { SaleRow, TransactionRow } from '@/db/schema/rows';
import { nowIso } from '@/lib/dates/time';
import { buyerPaymentStatus, saleRowMarkedPaid, stampedCredit } from '@/lib/sales/sale-paid-state';
import { readRecord } from '@/lib/values/server-row';

type RefundStatus = 'refunded' | 'partially_refunded';

const isRefundStatus = (status: string | null) => status === 'refunded' || status === 'partially_refunded';
const VOID_STATUSES = ['cancelled', 'canceled', 'void', 'voided'];

/**
 * Lets a sale say how much of it has come back, by the returns that stand. Only on this device, and part of the caller's
 * transaction. A sale that was voided stays so.
 */
export async function updateLocalOriginalRefundStatus(db: LocalDb, saleId: string): Promise<void> {
  const till = await db.getFirstAsync<TransactionRow>('SELECT * FROM transactions WHERE id = ?', [saleId]);
  const sale = await db.getFirstAsync<SaleRow>('SELECT * FROM sales WHERE id = ? AND deleted_at IS NULL', [saleId]);
  if ([till?.payment_status, sale?.lifecycle_status].some((status) => VOID_STATUSES.includes(status ?? ''))) return;

  const totalCents = Math.abs(sale?.total_cents ?? till?.total_cents ?? 0);
  const status = refundStatus(totalCents, await sumReturnedCents(db, saleId));
  const now = nowIso();
  if (till && (status || isRefundStatus(till.payment_status))) {
    await db.runAsync('UPDATE transactions SET payment_status = ?, updated_at = ? WHERE id = ?', [
      status ?? 'completed',
      now,
      saleId,
    ]);
  }
  if (sale && (status || isRefundStatus(sale.buyer_payment_status))) {
    await db.runAsync('UPDATE sales SET buyer_payment_status = ?, lifecycle_status = ?, updated_at = ? WHERE id = ?', [
      status ?? statusWithoutReturns(sale),
      lifecycleOf(sale, status),
      now,
      saleId,
    ]);
  }
}

function refundStatus(totalCents: number, returnedCents: number): RefundStatus | null {
  if (returnedCents === 0) return null;
  return totalCents > 0 && returnedCents >= totalCents ? 'refunded' : 'partially_refunded';
}

/** A sale on account is owed again. */
function statusWithoutReturns(sale: SaleRow): string {
  if (saleRowMarkedPaid(sale)) return 'paid';
  const creditCents = stampedCredit(readRecord(sale.source) ?? {});
  return buyerPaymentStatus(sale.total_cents ?? 0, sale.amount_paid_cents ?? 0, creditCents);
}

function lifecycleOf({ lifecycle_status: stored }: SaleRow, status: RefundStatus | null): string {
  if (status === 'refunded') return 'returned';
  return stored && stored !== 'returned' ? stored : 'completed';
}

async function sumReturnedCents(db: LocalDb, saleId: string): Promise<number> {
  const inMetadata = (key: string) => `CASE WHEN json_valid(metadata) THEN json_extract(metadata, '$.${key}') END`;
  const row = await db.getFirstAsync<{ cents: number | null }>(
    `SELECT SUM(ABS(total_cents)) AS cents FROM transactions
     WHERE (payment_ref = ?1 OR ${inMetadata('originalTransactionId')} = ?1)
       AND (total_cents < 0 OR ${inMetadata('type')} = 'return') AND COALESCE(payment_status, '') <> 'cancelled'`,
    [saleId],
  );
  return row?.cents ?? 0;
}
