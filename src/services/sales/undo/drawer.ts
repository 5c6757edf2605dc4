import type { ReadDb } from '@/db';
import { returnsTableSql, standingReturnSql } from '@/db/sale-sql';
import type { SaleRow, TransactionRow } from '@/db/schema/rows';
import { sumCents, wholeCents } from '@/lib/sales/cents';
import { cashPaidOutCents, readUndoLegs } from '@/lib/sales/undo/legs';
import { canonicalMethod, cashCountedInDrawer } from '@/lib/sales/undo/tenders';

const PAGE = 200;

/**
 * The cash in the drawer since the last cash-up, counted only up to `enoughCents`: an outlet that never cashes up would
 * otherwise have every sale it ever made read for one refund.
 */
export async function readDrawerCashCents(db: ReadDb, storeId: string, enoughCents: number): Promise<number> {
  const cashUp = await db.getFirstAsync<{ at: string | null }>(
    'SELECT MAX(period_end) AS at FROM cash_ups WHERE store_id = ? AND confirmed_at IS NOT NULL',
    [storeId],
  );
  const period = [storeId, cashUp?.at ?? '1970-01-01'];
  const returns = await db.getAllAsync<TransactionRow>(
    `SELECT total_cents, payment_method, metadata FROM ${returnsTableSql('back')}
     WHERE ${standingReturnSql('back')} AND store_id = ? AND created_at > ?`,
    period,
  );
  let cents = -sumCents(returns, cashOfReturn);
  for (let offset = 0, page = PAGE; cents < enoughCents; offset += page, page *= 2) {
    const sales = await db.getAllAsync<SaleRow>(
      `SELECT payment_method, amount_paid_cents, source FROM sales
       WHERE store_id = ? AND created_at > ? AND deleted_at IS NULL AND total_cents > 0
         AND LOWER(store_funds_status) = 'received' AND lifecycle_status IS NOT 'voided'
       ORDER BY created_at DESC LIMIT ? OFFSET ?`,
      [...period, page, offset],
    );
    cents += sumCents(sales, cashOfSale);
    if (sales.length < page) break;
  }
  return wholeCents(Math.min(cents, enoughCents));
}

function cashOfReturn({ metadata, payment_method, total_cents }: TransactionRow): number {
  const legs = readUndoLegs(metadata);
  if (legs) return cashPaidOutCents(legs);
  return canonicalMethod(payment_method) === 'cash' ? Math.abs(total_cents ?? 0) : 0;
}

/** A cancelled order says itself what was handed back. */
const cashOfSale = ({ payment_method, amount_paid_cents, source }: SaleRow): number =>
  cashCountedInDrawer({ paymentMethod: payment_method, amountPaidCents: amount_paid_cents, source }) -
  cashPaidOutCents(readUndoLegs(source) ?? []);
