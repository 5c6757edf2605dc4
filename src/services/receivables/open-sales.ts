import type { ReadDb } from '@/db';
import { allocationInStoreSql } from '@/db/outlet-scope-sql';
import { jsonKeySql } from '@/db/sale-sql';
import type { SaleRow } from '@/db/schema/rows';
import type { DebtSale, OpenAmounts } from '@/lib/receivables/debt-lines';
import {
  isLedgerDebtSaleMethod,
  isOnAccountMethod,
  ledgerDebtSaleOwedBeforeChequeCents,
  openChequeCents,
  withoutAllocatedCollections,
} from '@/lib/receivables/sale-debt';
import { compareSalesOldestFirst } from '@/lib/sales/allocation/oldest-first';
import { wholeCents } from '@/lib/sales/cents';
import { isCodPaymentMethodName, ON_ACCOUNT_NAMES } from '@/lib/sales/payment-methods';
import { paymentFollowUpDueCents } from '@/lib/sales/sale-due';
import { type CodBookings, readCodBookings } from './cod-booking';
import { readSaleLedgers, type SaleLedgers } from './sale-ledger';

type OwingSale = DebtSale &
  Pick<SaleRow, 'amount_paid_cents' | 'buyer_payment_status' | 'store_funds_status'> & { pending_cents: number | null };

export type OpenSale = OpenAmounts & {
  sale: DebtSale;
  /** Asked for goods that couldn't be supplied, until somebody undoes that part. */
  unsuppliedCents: number;
};

/** Of a ledger row `ct`: anything but a cheque that hasn't cleared. */
export const IS_REAL_MONEY_SQL = `(ct.type IS NOT 'cheque' OR LOWER(TRIM(${jsonKeySql('ct.cheque_details', 'status')})) = 'cleared')`;

const isNoneOf = (column: string, words: string) => `LOWER(COALESCE(sale.${column}, '')) NOT IN (${words})`;

/** The unary plus keeps the planner on the customer's index, and off the outlet's. */
const SALES_THAT_MAY_OWE = `
  SELECT id, payment_method, buyer_payment_status, store_funds_status, total_cents, amount_paid_cents,
    placed_at, created_at, fulfillment_status,
    (SELECT SUM(pa.amount_cents) FROM payment_allocations pa CROSS JOIN credit_transactions ct ON ct.id = pa.credit_transaction_id
     WHERE pa.sale_id = sale.id AND pa.status = 'pending' AND pa.deleted_at IS NULL AND ct.deleted_at IS NULL
       AND ${IS_REAL_MONEY_SQL} AND ${allocationInStoreSql('pa')}) AS pending_cents
  FROM sales sale WHERE sale.customer_id = ? AND +sale.store_id = ? AND sale.deleted_at IS NULL
    AND (LOWER(TRIM(sale.payment_method)) IN ('${ON_ACCOUNT_NAMES.join("', '")}')
      OR EXISTS (SELECT 1 FROM credit_transactions debit WHERE debit.transaction_id = sale.id AND debit.type = 'debit'))
    AND ${isNoneOf('lifecycle_status', "'cancelled', 'voided', 'returned'")}
    AND ${isNoneOf('fulfillment_status', "'cancelled', 'voided'")} AND ${isNoneOf('buyer_payment_status', "'refunded'")}`;

/** A part-paid cash sale can read "paid" and still stand on the account: only the ledger knows about those. */
const isKnownPaid = (sale: OwingSale) =>
  !isLedgerDebtSaleMethod(sale.payment_method) &&
  (sale.buyer_payment_status === 'paid' || sale.store_funds_status === 'received');

/** The customer's sales that still owe by their own records, in the order in which money pays them. */
export async function readOpenSales(
  db: ReadDb,
  storeId: string,
  customerId: string,
  { chequeClears = false } = {},
): Promise<OpenSale[]> {
  const candidates = await db.getAllAsync<OwingSale>(SALES_THAT_MAY_OWE, [customerId, storeId]);
  const sales = candidates.filter((sale) => !isKnownPaid(sale)).sort(compareSalesOldestFirst);
  const ledgers = await readSaleLedgers(
    db,
    sales.map((sale) => sale.id),
  );
  const booked = sales.filter(
    ({ payment_method: method }) => !isLedgerDebtSaleMethod(method) && !isOnAccountMethod(method),
  );
  const bookings = await readCodBookings(
    db,
    booked.map((sale) => sale.id),
  );
  const open: OpenSale[] = [];
  for (const sale of sales) {
    const { shortSupplyCents = 0, unsuppliedRefundCents = 0 } = ledgers.get(sale.id) ?? {};
    // What was booked for cash on delivery falls by itself.
    const unsuppliedCents = isCodPaymentMethodName(sale.payment_method)
      ? 0
      : wholeCents(shortSupplyCents - unsuppliedRefundCents);
    open.push({ sale, unsuppliedCents, ...openAmountsOf(sale, ledgers, bookings, chequeClears) });
  }
  return open.filter((debt) => debt.pickableCents + debt.awaitingCents > 0);
}

function openAmountsOf(
  sale: OwingSale,
  ledgers: SaleLedgers,
  bookings: CodBookings,
  chequeClears: boolean,
): OpenAmounts {
  const { id, payment_method: paymentMethod } = sale;
  // A cheque that was taken at the till stands on its sale without a share of its own.
  const tillChequeCents = chequeClears ? 0 : openChequeCents(withoutAllocatedCollections(ledgers.get(id)?.rows ?? []));
  const lessPending = (owedCents: number) => {
    const awaitingCents = Math.min(owedCents, wholeCents(sale.pending_cents) + tillChequeCents);
    return { pickableCents: owedCents - awaitingCents, awaitingCents };
  };
  if (isLedgerDebtSaleMethod(paymentMethod)) {
    return lessPending(ledgerDebtSaleOwedBeforeChequeCents(ledgers.get(id)) ?? 0);
  }
  const ticket = { id, paymentMethod, totalCents: sale.total_cents, amountPaidCents: sale.amount_paid_cents };
  const dueCents = paymentFollowUpDueCents(ticket, ledgers);
  if (isOnAccountMethod(paymentMethod)) return lessPending(dueCents);

  // Cash on delivery stands on the account only as far as it was booked there.
  const booked = (includePending: boolean) => Math.min(dueCents, bookings(id, { includePending }).openCents);
  const pickableCents = booked(true);
  return { pickableCents, awaitingCents: wholeCents(booked(false) - pickableCents) };
}

export async function readBalanceCents(db: ReadDb, customerId: string): Promise<number> {
  const customer = await db.getFirstAsync<{ cents: number | null }>(
    'SELECT credit_balance_cents AS cents FROM customers WHERE id = ?',
    [customerId],
  );
  return customer?.cents ?? 0;
}

/** Of a ledger row `ct`. */
export const HAS_LIVE_SHARE_SQL = `(${['payment_allocations', 'payment_balance_allocations']
  .map(
    (table) => `EXISTS (SELECT 1 FROM ${table} share WHERE share.credit_transaction_id = ct.id
      AND share.deleted_at IS NULL AND share.status IS NOT 'reversed')`,
  )
  .join(' OR ')})`;
