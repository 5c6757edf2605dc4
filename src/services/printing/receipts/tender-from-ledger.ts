import { withAccountTender, withLedgerTenders } from '@/lib/receipts/ledger-tenders';
import type { ReceiptTransaction } from '@/lib/receipts/receipt-data';
import { metadataOf } from '@/lib/receipts/receipt-rules';
import { withStanding } from '@/lib/receipts/standing';
import { loadSaleLinkedLedgerBySale } from '@/services/receivables/sale-ledger';

/** A copy that names its tenders and, for an earlier sale, what is paid by now. One that has its label already is done, and costs no read. */
export async function applyReceiptTenderFromLedger(transaction: ReceiptTransaction): Promise<ReceiptTransaction> {
  const metadata = metadataOf(transaction);
  if (metadata.accountReceipt) return withAccountTender(transaction);
  if (metadata.receiptTenderLabel) return transaction;
  const ledgers = await loadSaleLinkedLedgerBySale([transaction.id]);
  return withStanding(withLedgerTenders(transaction, ledgers.get(transaction.id)), ledgers);
}
