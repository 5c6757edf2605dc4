import { withLocalDb } from '@/db';
import { chequeStatus } from '@/lib/receivables/credit-balance';
import { wordOf } from '@/lib/values/words';
import { listSalePaymentApplications } from '@/services/receivables/shares/read';

/** The ledger row of the cheque that an order waits on: one with a share on it, else one that names it. */
export async function resolvePendingChequeCreditTransactionIdForSale(saleId: string): Promise<string | null> {
  const share = (await listSalePaymentApplications(saleId)).find(
    ({ paymentType, chequeDetails }) =>
      wordOf(paymentType) === 'cheque' && (chequeStatus(chequeDetails) ?? 'pending') === 'pending',
  );
  if (share?.creditTransactionId) return share.creditTransactionId;
  const rows = await withLocalDb((db) =>
    db.getAllAsync<{ id: string; type: string | null; cheque_details: string | null }>(
      'SELECT id, type, cheque_details FROM credit_transactions WHERE transaction_id = ? AND deleted_at IS NULL',
      [saleId],
    ),
  );
  const isOpen = (details: unknown) => !['cleared', 'cancelled'].includes(chequeStatus(details) ?? '');
  return rows.find((row) => wordOf(row.type) === 'cheque' && isOpen(row.cheque_details))?.id ?? null;
}
