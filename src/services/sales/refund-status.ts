import type { LocalDb } from '@/db';
import type { SaleRow, TransactionRow } from '@/db/schema/rows';
import { nowIso } from '@/lib/dates/time';
import { sumCents } from '@/lib/sales/cents';
import { isCodPaymentMethodName, isOnAccountPaymentMethod } from '@/lib/sales/payment-methods';
import { buyerPaymentStatus, saleRowMarkedPaid, stampedCredit } from '@/lib/sales/sale-paid-state';
import { isVoidStatus } from '@/lib/sales/void-rules';
import { readRecord } from '@/lib/values/server-row';
import { readStandingReturns } from './returns-history';

type RefundStatus = 'refunded' | 'partially_refunded';

const isRefundStatus = (status: string | null) => status === 'refunded' || status === 'partially_refunded';

/**
 * Lets a sale say how much of it has come back, by the returns that stand. Only on this device, and part of the caller's
 * transaction. A sale that was voided stays so.
 */
export async function updateLocalOriginalRefundStatus(db: LocalDb, saleId: string): Promise<void> {
  const till = await db.getFirstAsync<TransactionRow>('SELECT * FROM transactions WHERE id = ?', [saleId]);
  const sale = await db.getFirstAsync<SaleRow>('SELECT * FROM sales WHERE id = ? AND deleted_at IS NULL', [saleId]);
  if ([till?.payment_status, sale?.lifecycle_status].some(isVoidStatus)) return;

  const totalCents = Math.abs(sale?.total_cents ?? till?.total_cents ?? 0);
  const returnedCents = sumCents(await readStandingReturns(db, saleId), (back) => Math.abs(back.total_cents ?? 0));
  const status = refundStatus(totalCents, returnedCents);
  const now = nowIso();
  if (till && (status || isRefundStatus(till.payment_status))) {
    await db.runAsync('UPDATE transactions SET payment_status = ?, updated_at = ? WHERE id = ?', [
      status ?? tillStatusWithoutReturns(till, sale),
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

/** "completed" in the till's record of a sale on account or on delivery reads as paid. */
function tillStatusWithoutReturns({ payment_method: method }: TransactionRow, sale: SaleRow | null): string {
  const isPaidLater = isOnAccountPaymentMethod(method) || isCodPaymentMethodName(method);
  return isPaidLater && (!sale || statusWithoutReturns(sale) !== 'paid') ? 'pending' : 'completed';
}

function lifecycleOf({ lifecycle_status: stored }: SaleRow, status: RefundStatus | null): string {
  if (status === 'refunded') return 'returned';
  return stored && stored !== 'returned' ? stored : 'completed';
}
