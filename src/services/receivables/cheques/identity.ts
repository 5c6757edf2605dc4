import type { ReadDb } from '@/db';
import { jsonKeySql } from '@/db/sale-sql';
import {
  type ChequeFingerprint,
  chequeCreditFingerprint,
  DUPLICATE_CHEQUE_MESSAGE,
} from '@/lib/receivables/cheque-details';
import type { LedgerAmount } from '@/lib/receivables/credit-balance';

const detail = (key: string) => `LOWER(TRIM(${jsonKeySql('cheque_details', key)}))`;

/** One number at one bank is one cheque, whatever its amount. One that was handed back may come again. */
export const findLocalChequeByIdentity = (db: ReadDb, cheque: ChequeFingerprint, excludeId?: string) =>
  db.getFirstAsync<{ id: string }>(
    `SELECT id FROM credit_transactions WHERE type = 'cheque' AND LOWER(store_id) = ?1 AND deleted_at IS NULL
       AND ${jsonKeySql('cheque_details', 'status')} IS NOT 'cancelled'
       AND ${detail('bank_code')} = ?2 AND ${detail('cheque_number')} = ?3 AND id IS NOT ?4
       AND (?5 IS NULL OR customer_id = ?5)`,
    [cheque.storeId, cheque.bankCode, cheque.chequeNumber, excludeId ?? null, cheque.customerId ?? null],
  );

/** Any row that is no cheque passes. */
export async function assertChequeIsNew(db: ReadDb, row: LedgerAmount & { id: string; store_id: string | null }) {
  const cheque = chequeCreditFingerprint(row);
  if (cheque && (await findLocalChequeByIdentity(db, cheque, row.id))) throw new Error(DUPLICATE_CHEQUE_MESSAGE);
}
