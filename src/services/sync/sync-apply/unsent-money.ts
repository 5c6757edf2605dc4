import type { LocalDb } from '@/db/driver/types';
import { saleRowIsReturn } from '@/lib/sales/void-rules';
import { filledText, readRecord } from '@/lib/values/server-row';
import { readUnsentChanges } from '@/services/local-write/unsent-work';
import { refreshPaidStates } from '@/services/receivables/sale-paid-state';
import { updateLocalOriginalRefundStatus } from '@/services/sales/refund-status';

/**
 * The server's copy of a sale calls it unpaid that was paid here, and whole of which something came back here, until that
 * is sent. It may wait for days, and somebody could ask for the money again. Part of the transaction that writes the copies.
 */
export async function showUnsentMoney(
  db: LocalDb,
  storeId: string,
  isCopied: (saleId: string) => boolean = () => true,
): Promise<void> {
  const changes = await readUnsentChanges(db, ['payment_allocations', 'use_credit_allocations', 'transactions']);
  const [paid, returned] = [new Set<string>(), new Set<string>()];
  for (const { payload } of changes) {
    const record = readRecord(payload);
    const back = readRecord(record?.transaction);
    const isReturn = back !== null && saleRowIsReturn(readRecord(back.metadata)?.type, back.total_cents);
    const saleId = filledText(isReturn ? back.payment_ref : record?.sale_id);
    if (saleId && isCopied(saleId)) (isReturn ? returned : paid).add(saleId);
  }
  await refreshPaidStates(db, storeId, [...paid]);
  for (const saleId of returned) await updateLocalOriginalRefundStatus(db, saleId);
}
