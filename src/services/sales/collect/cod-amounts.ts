import { type ReadDb, withLocalDb } from '@/db';
import { signedCents, wholeCents } from '@/lib/sales/cents';
import { isCodPaymentMethodName } from '@/lib/sales/payment-methods';
import { outstandingFromSaleRow } from '@/lib/sales/sale-due';
import { isVoidStatus } from '@/lib/sales/void-rules';
import { loadCodBookingDebt, NO_BOOKING_DEBT } from '@/services/receivables/cod-booking';
import { readNamedAccount } from '../tenders/checkout-sale';
import { readSalePaymentRow, type SalePaymentRow } from './payment-row';

// What is still to be collected on a cash-on-delivery order.

/** `bookedCents` is what of it stands on the customer's account. Shares of a cheque that hasn't cleared count as paid here. */
export async function readCollectable(
  db: ReadDb,
  row: SalePaymentRow,
): Promise<{ owedCents: number; bookedCents: number }> {
  const booking = isCodPaymentMethodName(row.payment_method) ? await loadCodBookingDebt(db, row.id) : NO_BOOKING_DEBT;
  return {
    owedCents: booking.hasDebit ? booking.openCents : outstandingFromSaleRow(row),
    bookedCents: booking.openCents,
  };
}

/** Here they don't: the goods wait until the cheque has cleared. Null for a sale that has no such gate. */
export async function readDeliveryRemaining(db: ReadDb, row: SalePaymentRow | null): Promise<number | null> {
  if (!row || !isCodPaymentMethodName(row.payment_method)) return null;
  if ([row.lifecycle_status, row.fulfillment_status].some(isVoidStatus)) return null;
  const booking = await loadCodBookingDebt(db, row.id, { includePending: false });
  return booking.hasDebit ? booking.openCents : outstandingFromSaleRow(row);
}

/** What must be collected before the order may be delivered. */
export function codDeliveryRemainingCents(saleId: string): Promise<number | null> {
  return withLocalDb(async (db) => readDeliveryRemaining(db, await readSalePaymentRow(db, saleId)));
}

export const codDeliveryRemainingCentsBySale = (saleIds: readonly string[]) =>
  centsBySale(saleIds, readDeliveryRemaining);

/** The most that a collection may take, for the orders that stand on an account. */
export function codCollectCapCentsBySale(saleIds: readonly string[]): Promise<Map<string, number>> {
  return centsBySale(saleIds, async (db, row) => {
    const booking = isCodPaymentMethodName(row.payment_method) ? await loadCodBookingDebt(db, row.id) : NO_BOOKING_DEBT;
    return booking.hasDebit ? booking.openCents : null;
  });
}

function centsBySale(
  saleIds: readonly string[],
  read: (db: ReadDb, row: SalePaymentRow) => Promise<number | null>,
): Promise<Map<string, number>> {
  return withLocalDb(async (db) => {
    const amounts = new Map<string, number>();
    for (const saleId of new Set(saleIds)) {
      const row = await readSalePaymentRow(db, saleId);
      const cents = row && (await read(db, row));
      if (cents !== null) amounts.set(saleId, cents);
    }
    return amounts;
  });
}

export interface CodCollectQuote {
  saleId: string;
  customerId: string | null;
  /** Can be collected now. */
  owedCents: number;
  deliveryRemainingCents: number;
  /** Waits on a cheque. */
  pendingCents: number;
  /** What the collection takes off the customer's account. */
  bookingCreditCents: number;
  /** Null without a named customer. */
  customerBalanceCents: number | null;
  /** What the customer owes besides this order. */
  olderDebtCents: number;
}

export function loadCodCollectQuote(saleId: string): Promise<CodCollectQuote | null> {
  return withLocalDb(async (db) => {
    const row = await readSalePaymentRow(db, saleId);
    if (!row) return null;
    const { owedCents, bookedCents } = await readCollectable(db, row);
    const account = isCodPaymentMethodName(row.payment_method) ? await readNamedAccount(db, row.customer_id) : null;
    const customerBalanceCents = account && signedCents(account.credit_balance_cents);
    const deliveryRemainingCents = (await readDeliveryRemaining(db, row)) ?? owedCents;
    return {
      saleId,
      customerId: row.customer_id,
      owedCents,
      deliveryRemainingCents,
      pendingCents: wholeCents(deliveryRemainingCents - owedCents),
      bookingCreditCents: account ? bookedCents : 0,
      customerBalanceCents,
      olderDebtCents: wholeCents((customerBalanceCents ?? 0) - bookedCents),
    };
  });
}
