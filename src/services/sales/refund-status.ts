import type { LocalDb } from '@/db';
import type { SaleRow, TransactionRow } from '@/db/schema/rows';
import { sumCents } from '@/lib/sales/cents';
import { isCodPaymentMethodName, isOnAccountPaymentMethod } from '@/lib/sales/payment-methods';
import { buyerPaymentStatus, saleRowMarkedPaid, stampedCredit } from '@/lib/sales/sale-paid-state';
import { standingByReturns } from '@/lib/sales/standings';
import { isVoidStatus } from '@/lib/sales/void-rules';
import { readRecord } from '@/lib/values/server-row';
import { readStandingReturns } from './returns-history';
import { writeStanding } from './write-standing';

const isRefundStatus = (status: string | null | undefined) => status === 'refunded' || status === 'partially_refunded';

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
  const standing = standingByReturns(totalCents, returnedCents);
  if (!standing && ![till?.payment_status, sale?.buyer_payment_status].some(isRefundStatus)) return;
  const stored = sale?.lifecycle_status;
  await writeStanding(db, saleId, {
    lifecycle_status: stored && stored !== 'returned' ? stored : 'completed',
    ...(standing ?? {
      payment_status: till && tillStatusWithoutReturns(till, sale),
      buyer_payment_status: sale && statusWithoutReturns(sale),
    }),
  });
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
