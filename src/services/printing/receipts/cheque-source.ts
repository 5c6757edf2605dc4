/*
 * Finds the receipt behind a cheque, which is either a sale or a collection on a customer's
 * account. A sale is read through the sales service and needs only its transaction. A collection
 * is put together from the local credit row, the customer, the ledger balance and the name of who
 * recorded it, and also gives back the input from which it can be printed. A record that can't be
 * found throws instead of giving half a receipt.
 */
import { withLocalDb } from '@/db';
import type { CreditTransactionRow, UserRow } from '@/db/schema/rows';
import {
  type AccountReceiptInput,
  accountReceiptLookNote,
  buildCustomerAccountReceiptData,
  ledgerBalanceThroughRow,
} from '@/lib/receipts/account-receipt';
import type { ReceiptTransaction } from '@/lib/receipts/receipt-data';
import type { ReceiptOutlet } from '@/lib/receipts/sale-receipt';
import { type ChequeSourceReceiptRequest, saleLookTransaction } from '@/lib/receipts/source-receipt';
import { customerService } from '@/services/customers';
import { salesService } from '@/services/sales/records';

/**
 * A sale leaves account unset, so its presence tells the two kinds apart.
 */
export interface ChequeSourceReceipt {
  transaction: ReceiptTransaction;
  /** What the receipt of a collection is printed from. */
  account?: AccountReceiptInput;
}

export async function loadLedgerBalanceThroughCreditRow(customerId: string, storeId: string, rowId: string) {
  // Deleted rows are left out. The id settles the order of rows created at the same moment, so the
  // balance is worked out over the same sequence each time.
  const rows = await withLocalDb((db) =>
    db.getAllAsync<Pick<CreditTransactionRow, 'id' | 'type' | 'amount_cents' | 'cheque_details'>>(
      `SELECT id, type, amount_cents, cheque_details FROM credit_transactions
       WHERE customer_id = ? AND store_id = ? AND deleted_at IS NULL ORDER BY created_at, id`,
      [customerId, storeId],
    ),
  );
  return ledgerBalanceThroughRow(rows, rowId);
}

export async function recorderDisplayName(userId: string | null | undefined): Promise<string | null> {
  const id = userId?.trim();
  const user = id
    ? await withLocalDb((db) => db.getFirstAsync<UserRow>('SELECT * FROM users WHERE id = ?', [id]))
    : null;
  // A missing name joins as nothing and the trim removes the space: null and "Mensah" give
  // "Mensah". With both names missing the username is used, and without that the answer is null.
  return [user?.first_name, user?.last_name].join(' ').trim() || user?.username?.trim() || null;
}

export async function loadChequeSourceReceipt(
  request: ChequeSourceReceiptRequest,
  outlet: ReceiptOutlet | null,
  currencyCode?: string | null,
): Promise<ChequeSourceReceipt> {
  if (!outlet?.id) throw new Error('Select a store before opening this receipt');
  if (request.kind === 'sale') {
    const detail = await salesService.getSaleDetail(outlet.id, request.saleId);
    if (!detail) throw new Error('Could not load this sale receipt');
    return { transaction: saleLookTransaction(detail) };
  }

  const [creditTx, customer] = await Promise.all([
    withLocalDb((db) =>
      db.getFirstAsync<CreditTransactionRow>('SELECT * FROM credit_transactions WHERE id = ? AND deleted_at IS NULL', [
        request.creditTransactionId,
      ]),
    ),
    customerService.getCustomerById(request.customerId),
  ]);
  if (!creditTx || !customer) throw new Error('Could not load this collection receipt');
  // The balance is taken from the ledger of the store that the credit row names, though the
  // receipt carries the chosen outlet.
  const balanceAfterCents = await loadLedgerBalanceThroughCreditRow(customer.id, creditTx.store_id ?? '', creditTx.id);
  // A name that came with the request saves the lookup of the user.
  const recorder = request.recordedByName?.trim() || (await recorderDisplayName(creditTx.recorded_by));
  const account = { customer, creditTx, selectedStore: outlet, currencyCode, balanceAfterCents };
  const { receiptData, customFooter } = buildCustomerAccountReceiptData(account);
  // The footer is passed on as a note in the metadata, because the transaction is returned without
  // the print options.
  const metadata = { ...receiptData.transaction.metadata, accountReceiptNote: accountReceiptLookNote(customFooter) };
  return { account, transaction: { ...receiptData.transaction, cashier_name: recorder, metadata } };
}
