import { type ReadDb, withLocalDb } from '@/db';
import { allocationInStoreSql, ledgerRowInOrderStoreSql } from '@/db/outlet-scope-sql';
import type { CreditTransactionRow, SaleRow } from '@/db/schema/rows';
import { codShortSupplyCreditIdForSale } from '@/lib/ids/stable-ids';
import { isDebitRow, linkedLedgerBalanceCentsFromRows } from '@/lib/receivables/sale-debt';
import { signedCents, sumCents, wholeCents } from '@/lib/sales/cents';
import { codShortSupplyTargetCents } from '@/lib/sales/cod';
import { isCodPaymentMethodName } from '@/lib/sales/payment-methods';
import { storeCreditLinkedCents } from '@/lib/sales/sale-charge';
import { isVoidStatus } from '@/lib/sales/void-rules';
import { groupBy } from '@/lib/values/group-by';
import { wordOf } from '@/lib/values/words';

// A cash-on-delivery sale stands on a named customer's account from its booking until the money is collected.

export interface CodBookingDebt {
  hasDebit: boolean;
  openCents: number;
}

export const NO_BOOKING_DEBT: CodBookingDebt = { hasDebit: false, openCents: 0 };

interface BookingOptions {
  /** False counts the shares of cheques that haven't cleared as unpaid. */
  includePending?: boolean;
}

export async function loadCodBookingDebt(
  db: ReadDb,
  saleId: string,
  options?: BookingOptions,
): Promise<CodBookingDebt> {
  return (await readCodBookings(db, [saleId]))(saleId, options);
}

interface Share {
  sale_id: string;
  payment_id: string | null;
  status: string | null;
  amount_cents: number | null;
}

const WANTED = '(SELECT value FROM json_each(?1))';

const SHARES = `
  SELECT pa.sale_id, pa.credit_transaction_id AS payment_id, pa.status, pa.amount_cents
  FROM json_each(?1) wanted CROSS JOIN payment_allocations pa ON pa.sale_id = wanted.value
  CROSS JOIN sales sale ON sale.id = pa.sale_id AND sale.store_id = pa.store_id AND sale.customer_id = pa.customer_id
  WHERE pa.deleted_at IS NULL AND ${allocationInStoreSql('pa')}
  UNION ALL SELECT sale_id, NULL, status, amount_cents FROM use_credit_allocations
  WHERE sale_id IN ${WANTED} AND deleted_at IS NULL`;

export type CodBookings = Awaited<ReturnType<typeof readCodBookings>>;

/** Reads a whole list in three statements, and then answers for each of its sales. */
export async function readCodBookings(db: ReadDb, saleIds: readonly string[]) {
  const ids = [JSON.stringify([...new Set(saleIds)])];
  const rows = groupBy(await readLinkedRows(db, saleIds), (row) => row.transaction_id);
  const shares = groupBy(await db.getAllAsync<Share>(SHARES, ids), (share) => share.sale_id);
  const sales = groupBy(
    await db.getAllAsync<SaleRow>(`SELECT * FROM sales WHERE id IN ${WANTED}`, ids),
    ({ id }) => id,
  );
  return (id: string, options: BookingOptions = {}) =>
    bookingDebtOf(sales.get(id)?.[0], rows.get(id) ?? [], shares.get(id) ?? [], options);
}

function bookingDebtOf(
  sale: SaleRow | undefined,
  rows: readonly CreditTransactionRow[],
  shares: readonly Share[],
  { includePending = true }: BookingOptions,
): CodBookingDebt {
  if (!rows.some(isDebitRow)) return NO_BOOKING_DEBT;
  const counted = includePending ? ['applied', 'pending'] : ['applied'];
  const sharedCents = sumCents(shares, (share) =>
    counted.includes(wordOf(share.status)) ? wholeCents(share.amount_cents) : 0,
  );
  const unshared = rows.filter((row) => !shares.some((share) => share.payment_id === row.id));
  // Store credit that was spent on the sale is a debit too, but one that is paid: it must not be collected at the door.
  const bookedCents = linkedLedgerBalanceCentsFromRows(unshared) - storeCreditLinkedCents(rows);
  const plan = shortSupplyPlanOf(sale, rows);
  const uncreditedCents = plan ? plan.targetCents - plan.currentCents : 0;
  return { hasDebit: true, openCents: wholeCents(bookedCents - sharedCents - uncreditedCents) };
}

export async function openLinkedBookingDebtCents(
  saleId: string,
  { db, ...options }: BookingOptions & { db?: ReadDb } = {},
): Promise<number> {
  const read = (handle: ReadDb) => loadCodBookingDebt(handle, saleId, options);
  return (await (db ? read(db) : withLocalDb(read))).openCents;
}

function readLinkedRows(db: ReadDb, saleIds: readonly string[]): Promise<CreditTransactionRow[]> {
  return db.getAllAsync(
    `SELECT ct.* FROM json_each(?) wanted CROSS JOIN credit_transactions ct ON ct.transaction_id = wanted.value
     WHERE ct.deleted_at IS NULL AND ${ledgerRowInOrderStoreSql('ct')}`,
    [JSON.stringify([...new Set(saleIds)])],
  );
}

/** What the one ledger row for undelivered goods takes off the debt, and what it should. */
export interface ShortSupplyPlan {
  id: string;
  customerId: string;
  storeId: string;
  targetCents: number;
  currentCents: number;
  existing: CreditTransactionRow | null;
}

export async function planShortSupply(db: ReadDb, saleId: string): Promise<ShortSupplyPlan | null> {
  const sale = await db.getFirstAsync<SaleRow>('SELECT * FROM sales WHERE id = ?', [saleId]);
  return shortSupplyPlanOf(sale, await readLinkedRows(db, [saleId]));
}

function shortSupplyPlanOf(
  sale: SaleRow | null | undefined,
  rows: readonly CreditTransactionRow[],
): ShortSupplyPlan | null {
  if (!sale?.customer_id || !sale.store_id || !isCodPaymentMethodName(sale.payment_method)) return null;
  if (isVoidStatus(sale.lifecycle_status)) return null;
  const debitCents = sumCents(rows.filter(isDebitRow), (row) => wholeCents(row.amount_cents));
  if (debitCents === 0) return null;

  const id = codShortSupplyCreditIdForSale(sale.id);
  const existing = rows.find((row) => row.id === id) ?? null;
  const targetCents = codShortSupplyTargetCents({
    debitCents,
    shortSupplyGoodsCents: sale.short_supply_goods_cents,
    shortSupplyShippingCents: sale.short_supply_shipping_cents,
  });
  const currentCents = 0 - signedCents(existing?.amount_cents);
  return { id, customerId: sale.customer_id, storeId: sale.store_id, targetCents, currentCents, existing };
}
