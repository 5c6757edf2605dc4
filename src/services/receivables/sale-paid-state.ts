import type { LocalDb } from '@/db';
import { type QueueToken, withDbTransaction } from '@/db/db-queue';
import type { SaleRow } from '@/db/schema/rows';
import { nowIso } from '@/lib/dates/time';
import { wholeCents } from '@/lib/sales/cents';
import {
  type LinkedLedgerRow,
  type PaidMark,
  type PaidState,
  type PaidStatePlan,
  planPaidState,
  stampedCredit,
  withSettledCredit,
} from '@/lib/sales/sale-paid-state';
import { readRecord } from '@/lib/values/server-row';

/**
 * Brings the paid state of sales in line with the shares that pay them. Only on this device: the server works out its
 * own from the same shares. Ids that name no sale of the outlet are passed over; the caller tells the screens.
 */
export async function refreshSalePaidStateForAllocations(
  storeId: string,
  saleIds: readonly string[],
  { tx }: { tx?: QueueToken } = {},
): Promise<void> {
  if (saleIds.length === 0) return;
  await withDbTransaction((db) => refreshPaidStates(db, storeId, saleIds), `refreshSalePaidState:${saleIds[0]}`, tx);
}

/** The same as a part of the caller's transaction. */
export async function refreshPaidStates(db: LocalDb, storeId: string, saleIds: readonly string[]): Promise<void> {
  const sales = await db.getAllAsync<SaleRow>(
    'SELECT * FROM sales WHERE id IN (SELECT value FROM json_each(?)) AND +store_id = ? AND deleted_at IS NULL',
    [JSON.stringify(saleIds), storeId],
  );
  for (const sale of sales) await refreshSale(db, sale);
}

async function refreshSale(db: LocalDb, sale: SaleRow): Promise<void> {
  const applied = await appliedCreditAndMoneyCents(db, sale);
  const source = readRecord(sale.source) ?? {};
  const stamped = withSettledCredit(source, applied.useCreditCents);
  const mark = await db.getFirstAsync<PaidMark>('SELECT * FROM sale_allocation_paid_marks WHERE sale_id = ?', [
    sale.id,
  ]);
  const ledger = await readLinkedLedger(db, sale);
  const plan = planPaidState(sale, mark, { ...applied, creditCents: stampedCredit(stamped ?? source), ledger });

  const state = plan?.state ?? sale;
  if (!stamped && isSameState(state, sale)) return;
  const now = nowIso();
  await db.runAsync(
    `UPDATE sales SET buyer_payment_status = ?, amount_paid_cents = ?, store_funds_status = ?,
       source = COALESCE(?, source), updated_at = ? WHERE id = ?`,
    [
      state.buyer_payment_status,
      state.amount_paid_cents,
      state.store_funds_status,
      stamped && JSON.stringify(stamped),
      now,
      sale.id,
    ],
  );
  if (plan) await writeMark(db, sale, plan, now);
}

const isSameState = (a: PaidState, b: PaidState): boolean =>
  a.buyer_payment_status === b.buyer_payment_status &&
  a.amount_paid_cents === b.amount_paid_cents &&
  a.store_funds_status === b.store_funds_status;

async function appliedCreditAndMoneyCents(db: LocalDb, { id, store_id, customer_id }: SaleRow) {
  const sumOf = async (table: string) => {
    const row = await db.getFirstAsync<{ cents: number | null }>(
      `SELECT SUM(amount_cents) AS cents FROM ${table}
       WHERE sale_id = ? AND store_id = ? AND customer_id = ? AND status = 'applied' AND deleted_at IS NULL`,
      [id, store_id, customer_id],
    );
    return wholeCents(row?.cents);
  };
  return { useCreditCents: await sumOf('use_credit_allocations'), moneyCents: await sumOf('payment_allocations') };
}

/** A payment whose shares were all taken back stays split: its money is on the account, not on the sale it names. */
function readLinkedLedger(db: LocalDb, sale: SaleRow): Promise<LinkedLedgerRow[]> {
  const hasShareIn = (table: string) =>
    `EXISTS (SELECT 1 FROM ${table} WHERE credit_transaction_id = entry.id AND deleted_at IS NULL)`;
  return db.getAllAsync<LinkedLedgerRow>(
    `SELECT type, amount_cents, cheque_details, notes,
       ${hasShareIn('payment_allocations')} OR ${hasShareIn('payment_balance_allocations')} AS is_split
     FROM credit_transactions entry WHERE transaction_id = ? AND store_id = ? AND deleted_at IS NULL`,
    [sale.id, sale.store_id],
  );
}

/** The mark bears the time of the sale's last change, by which any other is told from it. */
async function writeMark(db: LocalDb, sale: SaleRow, { priorPaidCents }: PaidStatePlan, now: string): Promise<void> {
  if (priorPaidCents === null) return forgetPaidMark(db, sale.id);
  await db.runAsync(
    `INSERT OR REPLACE INTO sale_allocation_paid_marks (sale_id, prior_amount_paid_cents, marked_payment_method, marked_at)
     VALUES (?, ?, ?, ?)`,
    [sale.id, priorPaidCents, sale.payment_method, now],
  );
}

export async function forgetPaidMark(db: LocalDb, saleId: string | null): Promise<void> {
  await db.runAsync('DELETE FROM sale_allocation_paid_marks WHERE sale_id = ?', [saleId]);
}
