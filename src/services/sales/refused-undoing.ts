import type { CreditTransactionRow } from '@/db/schema/rows';
import { nowIso } from '@/lib/dates/time';
import { cancelRestIdForSale, creditReversalIdForSale, stableUuidFromSeed } from '@/lib/ids/stable-ids';
import { voidLedgerIdSeed } from '@/lib/sales/void-rules';
import type { LocalWrite } from '@/services/local-write';
import { moveBalance } from '@/services/receivables/ledger';
import { setAllocationsStatusForCreditTransaction } from '@/services/receivables/shares/write';
import { dropMovements } from './refused-stock';
import { readLedgerRowsOfSale } from './returns-history';

const reversalOf = (ledgerRowId: string): string => stableUuidFromSeed(voidLedgerIdSeed(ledgerRowId));

/**
 * Drops what a void or a cancel wrote beside the sale itself, once the server has refused it. The cheque that was handed
 * back and the older debts that were paid are refused by themselves.
 */
export async function dropUndoing(write: LocalWrite, storeId: string, saleId: string): Promise<void> {
  const { db } = write;
  const rows = await readLedgerRowsOfSale(db, saleId);
  const reversals = [
    creditReversalIdForSale(saleId),
    cancelRestIdForSale(saleId),
    ...rows.map(({ id }) => reversalOf(id)),
  ];
  const params = [JSON.stringify(reversals)];
  const queued = `FROM sync_queue WHERE entity_type = 'credit_transactions' AND sync_status <> 'synced'
    AND entity_id IN (SELECT value FROM json_each(?))`;
  const ledger = `FROM credit_transactions WHERE id IN (SELECT entity_id ${queued})`;
  const unsent = await db.getAllAsync<CreditTransactionRow>(`SELECT * ${ledger}`, params);
  for (const row of unsent) await moveBalance(db, row.customer_id, 0 - (row.amount_cents ?? 0), nowIso());
  await db.runManyAsync([
    { sql: `DELETE ${ledger}`, params },
    { sql: `DELETE ${queued}`, params },
  ]);
  await dropMovements(db, storeId, { type: 'void', id: saleId });
  // The server may have taken it that they pay nothing any more.
  for (const { id } of rows.filter((row) => rows.some((other) => other.id === reversalOf(row.id))))
    await setAllocationsStatusForCreditTransaction(write, id, 'applied', storeId, { onlyFromStatus: 'reversed' });
}
