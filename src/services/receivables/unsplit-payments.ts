/*
 * Works out which open sales are covered by payments that have no recorded shares. The payments
 * are read from the ledger and spread in memory over the open sales, within one use of the local
 * database. The result is then given for one payment or summed for each sale, and both rest on the
 * same spread.
 */
import { type ReadDb, withLocalDb } from '@/db';
import type { CreditTransactionRow } from '@/db/schema/rows';
import { customerDueCents } from '@/lib/receivables/customer-due';
import { openCentsOf } from '@/lib/receivables/debt-lines';
import {
  collectPoolCents,
  isPlainCollection,
  spreadUnsplitPayments,
  type UnallocatedCollectCredit,
} from '@/lib/receivables/unsplit-payments';
import type { AllocationLine } from '@/lib/sales/allocation/oldest-first';
import { HAS_LIVE_SHARE_SQL, readBalanceCents, readOpenSales } from './open-sales';

// For display only: nothing here writes a share or moves a balance.

async function readUnsplit(db: ReadDb, storeId: string, customerId: string): Promise<UnallocatedCollectCredit[]> {
  // The plus before store_id keeps SQLite from choosing an index on that column, so the customer
  // narrows the search. Rows tied to a sale or with a live share are left out, as their cover is
  // already known.
  const rows = await db.getAllAsync<CreditTransactionRow>(
    `SELECT * FROM credit_transactions ct WHERE ct.customer_id = ? AND +ct.store_id = ? AND ct.deleted_at IS NULL
       AND ct.transaction_id IS NULL AND NOT ${HAS_LIVE_SHARE_SQL} ORDER BY ct.created_at, ct.id`,
    [customerId, storeId],
  );
  return rows
    .filter((row) => isPlainCollection(row.type, row.notes))
    .map((row) => ({ id: row.id, createdAt: row.created_at, poolCents: collectPoolCents(row) }))
    .filter((payment) => payment.poolCents > 0);
}

export const listUnallocatedCollectCredits = (storeId: string, customerId: string) =>
  withLocalDb((db) => readUnsplit(db, storeId, customerId));

function readSplits(storeId: string, customerId: string): Promise<Map<string, AllocationLine[]>> {
  return withLocalDb(async (db) => {
    const payments = await readUnsplit(db, storeId, customerId);
    if (payments.length === 0) return new Map();
    const open = await readOpenSales(db, storeId, customerId);
    // openCentsOf takes a list; given one debt at a time, it yields the open amount of that sale
    // alone.
    const debts = open.map((debt) => ({ saleId: debt.sale.id, remainingCents: openCentsOf([debt]) }));
    return spreadUnsplitPayments(payments, debts, customerDueCents(await readBalanceCents(db, customerId)));
  });
}

export const inferLegacyDisplayAllocationsForCredit = async (storeId: string, customerId: string, paymentId: string) =>
  (await readSplits(storeId, customerId)).get(paymentId) ?? [];

/**
 * Payments that cover 300 and 200 of the same sale give 500 for it. A sale without cover is absent
 * from the map, not 0.
 */
export async function legacyVirtualCoverCentsBySale(storeId: string, customerId: string): Promise<Map<string, number>> {
  const cover = new Map<string, number>();
  for (const { saleId, amountCents } of [...(await readSplits(storeId, customerId)).values()].flat()) {
    cover.set(saleId, (cover.get(saleId) ?? 0) + amountCents);
  }
  return cover;
}
