import { type ReadDb, withLocalDb } from '@/db';
import { storeCollectableDeliveryCents } from '@/lib/orders/delivery-settlement';
import { signedCents, wholeCents } from '@/lib/sales/cents';
import { isCodPaymentMethodName } from '@/lib/sales/payment-methods';
import { outstandingFromSaleRow } from '@/lib/sales/sale-due';
import { isVoidStatus } from '@/lib/sales/void-rules';
import {
  type CodBookingDebt,
  loadCodBookingDebt,
  NO_BOOKING_DEBT,
  readCodBookings,
} from '@/services/receivables/cod-booking';
import { readNamedAccount } from '../tenders/checkout-sale';
import { readSalePaymentRow, readSalePaymentRows, type SalePaymentRow } from './payment-row';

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
  return row && isGated(row) ? deliveryRemainingOf(row, await loadCodBookingDebt(db, row.id, CLEARED_ONLY)) : null;
}

const CLEARED_ONLY = { includePending: false };

const isGated = (row: SalePaymentRow): boolean =>
  isCodPaymentMethodName(row.payment_method) && ![row.lifecycle_status, row.fulfillment_status].some(isVoidStatus);

const deliveryRemainingOf = (row: SalePaymentRow, booking: CodBookingDebt): number =>
  booking.hasDebit ? booking.openCents : outstandingFromSaleRow(row);

/** What must be collected before the order may be delivered. */
export function codDeliveryRemainingCents(saleId: string): Promise<number | null> {
  return withLocalDb(async (db) => readDeliveryRemaining(db, await readSalePaymentRow(db, saleId)));
}

interface CodAmounts {
  /** The most that a collection may take, for an order that stands on an account. */
  collectCapCents: number | null;
  remainingCents: number | null;
}

/** For a whole list at once. Sales that aren't paid on delivery are missing from the answer. */
export async function readCodAmounts(db: ReadDb, saleIds: readonly string[]): Promise<Map<string, CodAmounts>> {
  if (saleIds.length === 0) return new Map();
  const rows = (await readSalePaymentRows(db, saleIds)).filter((row) => isCodPaymentMethodName(row.payment_method));
  const debtOf = await readCodBookings(db, saleIds);
  const amountsOf = (row: SalePaymentRow): CodAmounts => {
    const { hasDebit, openCents } = debtOf(row.id);
    return {
      collectCapCents: hasDebit ? openCents : null,
      remainingCents: isGated(row) ? deliveryRemainingOf(row, debtOf(row.id, CLEARED_ONLY)) : null,
    };
  };
  return new Map(rows.map((row) => [row.id, amountsOf(row)]));
}

export const codDeliveryRemainingCentsBySale = (saleIds: readonly string[]) => centsBySale(saleIds, 'remainingCents');

export const codCollectCapCentsBySale = (saleIds: readonly string[]) => centsBySale(saleIds, 'collectCapCents');

async function centsBySale(saleIds: readonly string[], figure: keyof CodAmounts): Promise<Map<string, number>> {
  const amounts = await withLocalDb((db) => readCodAmounts(db, saleIds));
  return new Map([...amounts].flatMap(([id, { [figure]: cents }]) => (cents === null ? [] : [[id, cents]])));
}

export const deliveryFeeOf = (row: SalePaymentRow): number =>
  storeCollectableDeliveryCents({
    settlement: row.delivery_settlement,
    paymentStatus: row.delivery_payment_status,
    shippingCents: row.shipping_cents,
  });

export const readDeliveryFees = async (db: ReadDb, saleIds: readonly string[]): Promise<Map<string, number>> =>
  new Map((await readSalePaymentRows(db, saleIds)).map((row) => [row.id, deliveryFeeOf(row)]));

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
  /** Is paid to the shop as well, and is no part of what the order owes. */
  deliveryFeeCents: number;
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
      deliveryFeeCents: deliveryFeeOf(row),
    };
  });
}
