import { type ReadDb, withLocalDb } from '@/db';
import { balanceAllocationInStoreSql, saleStoreSql } from '@/db/outlet-scope-sql';
import type { CreditTransactionRow } from '@/db/schema/rows';
import { type DebtsBesideCheques, debtsBesideCheques } from '@/lib/receivables/cheque-clear-plan';
import { parseChequeDetails, saleOfCheque } from '@/lib/receivables/cheque-details';
import { customerDueCents } from '@/lib/receivables/customer-due';
import {
  applyCustomerDueCover,
  type CustomerDebtLine,
  type CustomerDebtLines,
  compareDebtLines,
  type EarlierBalanceRow,
  earlierBalanceLines,
  openCentsOf,
  owedOf,
  paidLaterOf,
  saleDebtLines,
} from '@/lib/receivables/debt-lines';
import { ADDED_TO_CREDIT_NOTE } from '@/lib/receivables/payment-notes';
import { openChequeCents } from '@/lib/receivables/sale-debt';
import { sumCents } from '@/lib/sales/cents';
import { HAS_LIVE_SHARE_SQL, IS_REAL_MONEY_SQL, readBalanceCents, readOpenSales } from './open-sales';

export interface DebtLineOptions {
  /** The open transaction, for whoever goes on to pay these lines. */
  db?: ReadDb;
  /** Offers again what unsplit payments have covered, so that store credit can be put on those sales. */
  includeCoveredForCredit?: boolean;
  /** A cheque is about to clear: what waits for one taken at the till can be paid by it. */
  chequeClears?: boolean;
}

export async function listCustomerDebtLines(
  storeId: string,
  customerId: string,
  options: DebtLineOptions = {},
): Promise<CustomerDebtLines> {
  const { db, includeCoveredForCredit } = options;
  if (!db) return withLocalDb((shared) => listCustomerDebtLines(storeId, customerId, { ...options, db: shared }));

  const dueCents = customerDueCents(await readBalanceCents(db, customerId));
  const open = await readOpenSales(db, storeId, customerId, options);
  const isCapped = openCentsOf(open) > dueCents && (await customersNeedingDueCover(db, [customerId])).size > 0;
  const debts = applyCustomerDueCover(open, isCapped ? dueCents : Number.POSITIVE_INFINITY).map((debt) =>
    includeCoveredForCredit ? { ...debt, pickableCents: debt.pickableCents + debt.coveredCents } : debt,
  );
  const earlier = await readEarlierBalanceLines(db, storeId, customerId, dueCents - openCentsOf(debts));
  const lines = [...debts.flatMap(saleDebtLines), ...earlier].sort(compareDebtLines);
  const pickable = lines.filter((line) => line.pickable);
  const awaiting = lines.filter((line) => !line.pickable);
  const awaitingCents = sumCents(awaiting, (line) => line.remainingCents);
  const owed = owedOf(pickable, dueCents - awaitingCents);
  return {
    dueCents,
    lines,
    pickable,
    owed,
    awaitingCents,
    ...paidLaterOf([...owed, ...awaiting]),
    coveredByEarlierPaymentsCents: sumCents(debts, (debt) => debt.coveredCents),
  };
}

export async function listUnpaidCustomerOrders(
  storeId: string,
  customerId: string,
  { includeWaiting, ...options }: DebtLineOptions & { includeWaiting?: boolean } = {},
): Promise<CustomerDebtLine[]> {
  const { lines, pickable } = await listCustomerDebtLines(storeId, customerId, options);
  return includeWaiting ? lines : pickable;
}

/** What the customer is asked for, and what waits on a cheque. One whose sale was voided is no longer counted on. */
export function listDebtsBesideCheques(storeId: string, customerId: string): Promise<DebtsBesideCheques> {
  return withLocalDb(async (db) => {
    const debts = await listCustomerDebtLines(storeId, customerId, { db, chequeClears: true });
    const cheques = await db.getAllAsync<CreditTransactionRow>(
      `SELECT * FROM credit_transactions ct WHERE customer_id = ? AND +store_id = ? AND type = 'cheque' AND deleted_at IS NULL
         AND NOT EXISTS (SELECT 1 FROM sales WHERE sales.id = ct.transaction_id AND lifecycle_status = 'voided')
       ORDER BY created_at, id`,
      [customerId, storeId],
    );
    return debtsBesideCheques(
      debts,
      cheques.map((cheque) => ({
        cents: openChequeCents([cheque]),
        // One from the checkout is for its own sale first.
        sale: cheque.transaction_id
          ? { id: cheque.transaction_id, wasToCome: true }
          : saleOfCheque(null, parseChequeDetails(cheque.cheque_details)),
      })),
    );
  });
}

const unsplitMoneySql = (customerId: string) =>
  `SELECT 1 FROM credit_transactions ct WHERE ct.customer_id = ${customerId} AND ct.deleted_at IS NULL
     AND ct.amount_cents < 0 AND ct.transaction_id IS NULL AND ${IS_REAL_MONEY_SQL}
     AND instr(LOWER(COALESCE(ct.notes, '')), '${ADDED_TO_CREDIT_NOTE}') = 0 AND NOT ${HAS_LIVE_SHARE_SQL}`;

/** Some payment of the customer has no shares on this device. */
export const hasUnsplitMoney = async (customerId: string): Promise<boolean> =>
  Boolean(await withLocalDb((db) => db.getFirstAsync(`${unsplitMoneySql('?')} LIMIT 1`, [customerId])));

/** Those whose money was never split onto sales, or onto one that was undone since: their sales claim more than they owe. */
export async function customersNeedingDueCover(db: ReadDb, customerIds: readonly string[]): Promise<Set<string>> {
  const customers = await db.getAllAsync<{ id: string }>(
    `SELECT wanted.value AS id FROM json_each(?) wanted WHERE EXISTS (${unsplitMoneySql('wanted.value')})
     OR EXISTS (
       SELECT 1 FROM sales undone CROSS JOIN payment_allocations share ON share.sale_id = undone.id
       WHERE undone.customer_id = wanted.value AND undone.lifecycle_status IN ('voided', 'cancelled', 'returned')
         AND share.status = 'applied' AND share.deleted_at IS NULL)`,
    [JSON.stringify(customerIds.map((id) => id.trim()))],
  );
  return new Set(customers.map(({ id }) => id));
}

async function readEarlierBalanceLines(db: ReadDb, storeId: string, customerId: string, totalCents: number) {
  if (totalCents <= 0) return [];
  const rows = await db.getAllAsync<EarlierBalanceRow>(
    `SELECT notes, amount_cents, created_at, COALESCE(${saleStoreSql('ct.transaction_id')}, ct.store_id) IS NOT ?2 AS other_outlet
     FROM credit_transactions ct WHERE ct.customer_id = ?1 AND ct.deleted_at IS NULL AND ct.amount_cents > 0
       AND ${IS_REAL_MONEY_SQL} AND (ct.transaction_id IS NULL OR other_outlet) ORDER BY ct.created_at, ct.id`,
    [customerId, storeId],
  );
  const pending = await db.getFirstAsync<{ cents: number | null }>(
    `SELECT SUM(pba.amount_cents) AS cents FROM credit_transactions ct
     CROSS JOIN payment_balance_allocations pba ON pba.credit_transaction_id = ct.id
     WHERE ct.customer_id = ?1 AND ct.deleted_at IS NULL AND ${IS_REAL_MONEY_SQL} AND pba.customer_id = ?1
       AND pba.store_id = ?2 AND pba.status = 'pending' AND pba.deleted_at IS NULL AND ${balanceAllocationInStoreSql('pba')}`,
    [customerId, storeId],
  );
  return earlierBalanceLines(totalCents, rows, pending?.cents ?? 0);
}
