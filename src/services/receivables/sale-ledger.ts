/*
 * Gathers, for a list of sales, the ledger rows that name each sale and the sums of its payment
 * shares, spent credit, returns and short supply. Each group of ids goes through two queries, one
 * for the rows and one for the sums, and snapshotOf joins the results into one snapshot per sale.
 * Money that reached a sale both as a linked payment and as a share of it must count once, which
 * is what the allocated mark on the rows is for.
 */
import { type ReadDb, withLocalDb } from '@/db';
import {
  allocationInStoreSql,
  balanceAllocationInStoreSql,
  useCreditInStoreSql as creditShareInStoreSql,
  ledgerRowInOrderStoreSql,
} from '@/db/outlet-scope-sql';
import { jsonKeySql, returnedSaleIdSql, returnsTableSql, standingReturnSql } from '@/db/sale-sql';
import type { CreditTransactionRow } from '@/db/schema/rows';
import { chunkList } from '@/db/sql-helpers';
import {
  linkedCollectionCentsFromRows,
  linkedLedgerBalanceCentsFromRows,
  withoutAllocatedCollections,
} from '@/lib/receivables/sale-debt';
import { wholeCents } from '@/lib/sales/cents';
import type { SaleLedgerSnapshot } from '@/lib/sales/sale-due';
import { UNDO_CREDIT_KEY } from '@/lib/sales/undo/legs';
import { groupBy } from '@/lib/values/group-by';

// What the customer's account says of each sale, read for a whole list at once.

export type SaleLedgers = Map<string, SaleLedgerSnapshot>;

/** Sales of which the account says nothing are missing from the answer. */
export function loadSaleLinkedLedgerBySale(
  saleIds: readonly string[],
  { db }: { db?: ReadDb } = {},
): Promise<SaleLedgers> {
  // A caller that already holds a connection passes it, so the read sees that caller's own
  // uncommitted writes.
  return db ? readSaleLedgers(db, saleIds) : withLocalDb((shared) => readSaleLedgers(shared, saleIds));
}

/** The ids travel as one JSON text, so only the time for which the connection is held sets a limit. */
const SALES_AT_ONCE = 5000;

export async function readSaleLedgers(db: ReadDb, saleIds: readonly string[]): Promise<SaleLedgers> {
  const ledgers: SaleLedgers = new Map();
  // Repeated ids are dropped first: an id given twice would join its ledger rows twice and double
  // the sums made from them.
  for (const group of chunkList([...new Set(saleIds)], SALES_AT_ONCE)) {
    const ids = [JSON.stringify(group)];
    const rowsOfSale = groupBy(await db.getAllAsync<LinkedRow>(LINKED_ROWS, ids), (row) => row.transaction_id);
    // The sums lead the loop because they have a row for each id asked for, even for a sale that
    // no ledger row names.
    for (const sums of await db.getAllAsync<SaleSums>(SALE_SUMS, ids)) {
      const snapshot = snapshotOf(rowsOfSale.get(sums.id) ?? [], sums);
      if (snapshot) ledgers.set(sums.id, snapshot);
    }
  }
  return ledgers;
}

/**
 * SQLite has no booleans, so the mark arrives as 0 or 1.
 */
type LinkedRow = CreditTransactionRow & { allocated: number };

/**
 * IS NOT also lets a share with a null status through as live, where <> would drop it. The share
 * must belong to the same customer as the payment.
 */
const hasLiveShare = (table: string, inStoreSql: string) =>
  `EXISTS (SELECT 1 FROM ${table} share WHERE share.credit_transaction_id = ct.id AND share.deleted_at IS NULL
    AND share.status IS NOT 'reversed' AND share.customer_id = ct.customer_id AND ${inStoreSql})`;

/**
 * CROSS JOIN makes SQLite start from the wanted ids and look up ledger rows for each, instead of
 * walking the whole ledger. The rowid settles the order of rows made at the same time.
 */
const LINKED_ROWS = `
  SELECT ct.*, ${hasLiveShare('payment_allocations', allocationInStoreSql('share'))}
    OR ${hasLiveShare('payment_balance_allocations', balanceAllocationInStoreSql('share'))} AS allocated
  FROM json_each(?) wanted CROSS JOIN credit_transactions ct ON ct.transaction_id = wanted.value
  WHERE ct.deleted_at IS NULL AND ${ledgerRowInOrderStoreSql('ct')} ORDER BY ct.created_at, ct.rowid`;

interface SaleSums {
  id: string;
  shared: number | null;
  /** The part of the shares whose payments name the sale. */
  shared_linked: number | null;
  credit: number | null;
  /** The part of it that returns of other sales left. */
  moved: number | null;
  returned: number | null;
  unsupplied_refund: number | null;
  short_supply: number | null;
}

/**
 * Ends inside its WHERE clause so that a further AND can be added to it. A negative amount counts
 * as 0, and a sale without shares gives null.
 */
const APPLIED_SHARES = `SELECT SUM(MAX(0, pa.amount_cents)) FROM payment_allocations pa
  WHERE pa.sale_id = wanted.value AND pa.status = 'applied' AND pa.deleted_at IS NULL AND ${allocationInStoreSql('pa')}`;

const SPENT_CREDIT = `SELECT SUM(MAX(0, uca.amount_cents)) FROM use_credit_allocations uca WHERE uca.sale_id = wanted.value
      AND uca.status = 'applied' AND uca.deleted_at IS NULL AND ${creditShareInStoreSql('uca')}`;

/**
 * Ties a return to the wanted sale; both sums over returns use it, so they cover the same returns.
 */
const RETURNED = `${returnedSaleIdSql('back')} = wanted.value AND ${standingReturnSql('back')}`;

/**
 * Returned totals are taken without their sign, so -2500 and 2500 both add 2500. The refund for
 * goods not supplied is summed from the lines of those returns.
 */
const SALE_SUMS = `
  SELECT wanted.value AS id, (${APPLIED_SHARES}) AS shared,
    (${APPLIED_SHARES} AND EXISTS (SELECT 1 FROM credit_transactions payment WHERE payment.id = pa.credit_transaction_id
      AND payment.transaction_id = wanted.value AND payment.deleted_at IS NULL)) AS shared_linked,
    (${SPENT_CREDIT}) AS credit, (${SPENT_CREDIT} AND uca.idempotency_key LIKE '${UNDO_CREDIT_KEY}%') AS moved,
    (SELECT SUM(ABS(COALESCE(back.total_amount_cents, back.total_cents))) FROM ${returnsTableSql('back')}
      WHERE ${RETURNED}) AS returned,
    (SELECT SUM(${jsonKeySql('line.metadata', 'valueCents')}) FROM ${returnsTableSql('back')}
      CROSS JOIN transaction_items line ON line.transaction_id = back.id
      WHERE ${RETURNED} AND line.deleted_at IS NULL AND ${jsonKeySql('line.metadata', 'notSupplied')}) AS unsupplied_refund,
    (SELECT MAX(0, COALESCE(short_supply_goods_cents, 0)) + MAX(0, COALESCE(short_supply_shipping_cents, 0))
      FROM sales WHERE sales.id = wanted.value) AS short_supply
  FROM json_each(?) wanted`;

function snapshotOf(linked: readonly LinkedRow[], sums: SaleSums): SaleLedgerSnapshot | null {
  // Null and 0 both count as nothing. The linked shares and the moved credit needn't be asked
  // about, as each is part of a sum that is.
  if (linked.length === 0 && !sums.shared && !sums.credit && !sums.returned && !sums.short_supply) return null;
  const rows = linked.map((row) => ({ ...row, allocated: row.allocated === 1 }));
  // A payment with a live share is left out here because the share already stands for it. A linked
  // payment of 5000 with a share of 5000 gives 5000 collected, not 10000.
  const unshared = withoutAllocatedCollections(rows);
  // With shares of 5000 and 2000, where only the first one's payment names the sale, 5000 is
  // linked and 2000 came from outside its ledger rows.
  const [shared, sharedLinked] = [wholeCents(sums.shared), wholeCents(sums.shared_linked)];
  return {
    rows,
    collectedCents: shared + linkedCollectionCentsFromRows(unshared),
    balanceCents: linkedLedgerBalanceCentsFromRows(unshared),
    allocatedOutsideLedgerCents: shared - sharedLinked,
    linkedAllocatedToSaleCents: sharedLinked,
    creditSettledCents: wholeCents(sums.credit),
    ...(sums.moved ? { movedFromReturnsCents: wholeCents(sums.moved) } : {}),
    ...(sums.returned ? { returnedCents: wholeCents(sums.returned) } : {}),
    ...(sums.unsupplied_refund ? { unsuppliedRefundCents: wholeCents(sums.unsupplied_refund) } : {}),
    ...(sums.short_supply ? { shortSupplyCents: wholeCents(sums.short_supply) } : {}),
  };
}
