import { withAccountTender, withLedgerTenders } from '@/lib/receipts/ledger-tenders';
import type { ReceiptTransaction } from '@/lib/receipts/receipt-data';
import { metadataOf } from '@/lib/receipts/receipt-rules';
import { withStanding } from '@/lib/receipts/standing';
import { loadSaleLinkedLedgerBySale } from '@/services/receivables/sale-ledger';
import { loadSalesMoney } from '@/services/receivables/sales-money';

/** A copy that names its tenders and, for an earlier sale, what is paid by now. One that has its label already is done, and costs no read. */
export async function applyReceiptTenderFromLedger(transaction: ReceiptTransaction): Promise<ReceiptTransaction> {
  const { id, record } = transaction;
  const metadata = metadataOf(transaction);
  if (metadata.accountReceipt) return withAccountTender(transaction);
  if (metadata.receiptTenderLabel) return transaction;
  if (!record) return withLedgerTenders(transaction, (await loadSaleLinkedLedgerBySale([id])).get(id));
  const accounts = await loadSalesMoney(record.storeId, [record]);
  return withStanding(withLedgerTenders(transaction, accounts.ledgers.get(id)), accounts);
}
