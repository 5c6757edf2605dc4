import { withLocalDb } from '@/db';
import { chequeStatus, parseChequeDetails } from '@/lib/receivables/cheque-details';
import {
  type ChequeLedgerRow,
  type ChequeListRow,
  chequeRowFromCreditRow,
  isChequeOpen,
  type PendingChequeItem,
} from '@/lib/receivables/cheque-list';
import { signedCents } from '@/lib/sales/cents';
import { trimmedText } from '@/lib/values/words';

export const CHEQUE_LIST_TABLES = ['credit_transactions', 'customers', 'users'];

const CHEQUES = `SELECT ct.id, ct.customer_id, ct.store_id, ct.transaction_id, ct.amount_cents, ct.recorded_by, ct.visit_id,
    ct.created_at, ct.cheque_details, c.name AS customer_name,
    COALESCE(NULLIF(TRIM(COALESCE(u.first_name, '') || ' ' || COALESCE(u.last_name, '')), ''), u.username) AS recorder_name
  FROM credit_transactions ct LEFT JOIN customers c ON c.id = ct.customer_id LEFT JOIN users u ON u.id = ct.recorded_by
  WHERE ct.type = 'cheque' AND ct.deleted_at IS NULL`;

export const STORE_CHEQUE_LEDGER_SQL = `${CHEQUES} AND ct.store_id = ? ORDER BY ct.created_at DESC`;

export async function listStoreCheques(storeId: string): Promise<ChequeListRow[]> {
  const rows = await withLocalDb((db) => db.getAllAsync<ChequeLedgerRow>(STORE_CHEQUE_LEDGER_SQL, [storeId]));
  return rows.map(chequeRowFromCreditRow);
}

export async function getChequeListRow(id: string): Promise<ChequeListRow | null> {
  const row = await withLocalDb((db) => db.getFirstAsync<ChequeLedgerRow>(`${CHEQUES} AND ct.id = ?`, [id]));
  return row && chequeRowFromCreditRow(row);
}

export async function countOpenChequesForStore(storeId: string): Promise<number> {
  const rows = await withLocalDb((db) =>
    db.getAllAsync<Pick<ChequeLedgerRow, 'cheque_details'>>(
      `SELECT cheque_details FROM credit_transactions INDEXED BY idx_credit_transactions_cheques
       WHERE type = 'cheque' AND LOWER(store_id) = LOWER(?) AND deleted_at IS NULL`,
      [storeId],
    ),
  );
  return rows.filter((row) => isChequeOpen(chequeStatus(row.cheque_details))).length;
}

/** Newest first. Without a customer, those of the whole outlet. */
export async function listCustomerPendingCheques(storeId: string, customerId?: string): Promise<PendingChequeItem[]> {
  const rows = await withLocalDb((db) =>
    db.getAllAsync<Pick<ChequeLedgerRow, 'id' | 'customer_id' | 'amount_cents' | 'cheque_details'>>(
      `SELECT id, customer_id, amount_cents, cheque_details FROM credit_transactions
       WHERE store_id = ? AND type = 'cheque' AND amount_cents < 0 AND deleted_at IS NULL
         ${customerId ? 'AND customer_id = ?' : ''} ORDER BY created_at DESC, id`,
      customerId ? [storeId, customerId] : [storeId],
    ),
  );
  return rows.flatMap((row): PendingChequeItem[] => {
    const details = parseChequeDetails(row.cheque_details);
    const status = chequeStatus(details);
    if (!isChequeOpen(status)) return [];
    return [
      {
        id: row.id,
        customerId: row.customer_id ?? '',
        amountCents: -signedCents(row.amount_cents),
        chequeNumber: trimmedText(details?.cheque_number),
        dueDate: trimmedText(details?.due_date),
        status: status === 'deposited' ? 'deposited' : 'pending',
      },
    ];
  });
}
