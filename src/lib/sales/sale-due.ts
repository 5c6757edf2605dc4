import {
  isDebitRow,
  isLedgerDebtSaleMethod,
  ledgerDebtSaleOwedFromSnapshot,
  openChequeCents,
  type SaleLedgerRow,
  saleTicketGoodsDueCents,
} from '@/lib/receivables/sale-debt';
import { wordOf } from '@/lib/values/words';
import { wholeCents } from './cents';
import { COD_SHORT_SUPPLY_NOTE } from './cod';
import { isCodPaymentMethodName, isOnAccountPaymentMethod } from './payment-methods';
import { storeCreditLinkedCents } from './sale-charge';

// What a sale still owes is no column: it follows from its totals and from what the customer's ledger says of it.

export { openChequeCents };

export interface SaleLedgerSnapshot {
  /** The ledger rows that name the sale. */
  rows: readonly SaleLedgerRow[];
  /** Shares put on the sale, and linked money that isn't split into shares. */
  collectedCents: number;
  balanceCents: number;
  allocatedOutsideLedgerCents: number;
  linkedAllocatedToSaleCents: number;
  /** Store credit that settled the sale after the checkout. */
  creditSettledCents: number;
  /** The part of it that was paid for goods which came back: money that came in, and pays this sale now. */
  movedFromReturnsCents?: number;
  returnedCents?: number;
  /** The part of it that was paid back for goods which were never supplied. */
  unsuppliedRefundCents?: number;
  shortSupplyCents?: number;
}

export interface FollowUpSale {
  id: string;
  totalCents: number | null;
  amountPaidCents?: number | null;
  paymentMethod?: string | null;
  creditAppliedCents?: number | null;
  storeFundsReceived?: boolean;
}

const ledgerOf = (snapshot: SaleLedgerSnapshot | null | undefined) => ({
  linkedCollectedCents: snapshot?.collectedCents,
  linkedLedgerRows: snapshot?.rows,
  // Store credit that settled the sale later is in no ledger row of it, just as a share is not.
  allocatedOutsideLedgerCents:
    wholeCents(snapshot?.allocatedOutsideLedgerCents) + wholeCents(snapshot?.creditSettledCents),
});

/** All store credit on the sale: spent at the checkout, and put on it later. */
const creditOf = (snapshot: SaleLedgerSnapshot | null | undefined): number =>
  storeCreditLinkedCents(snapshot?.rows) + wholeCents(snapshot?.creditSettledCents);

export function paymentFollowUpDueCents(
  sale: FollowUpSale,
  snapshots?: ReadonlyMap<string, SaleLedgerSnapshot> | null,
): number {
  const snapshot = snapshots?.get(sale.id);
  const total = wholeCents(sale.totalCents);
  const isOnAccount = isOnAccountPaymentMethod(sale.paymentMethod);
  const settledCredit = wholeCents(snapshot?.creditSettledCents);
  const credit = Math.max(creditOf(snapshot), wholeCents(sale.creditAppliedCents));
  const shortSupply = isOnAccount ? 0 : wholeCents(snapshot?.shortSupplyCents);
  const ledgerOwed = isLedgerDebtSaleMethod(sale.paymentMethod) ? ledgerDebtSaleOwedFromSnapshot(snapshot) : null;

  const openCheque = openChequeCents(snapshot?.rows);
  if (openCheque > 0) {
    const due = ledgerOwed ?? total - wholeCents(snapshot?.collectedCents) - credit - shortSupply;
    return wholeCents(Math.min(Math.min(total, openCheque) - settledCredit, due));
  }
  if (ledgerOwed !== null) return Math.min(total, ledgerOwed);

  const isBooked = isCodPaymentMethodName(sale.paymentMethod) && snapshot?.rows.some(isDebitRow);
  const goodsDue = saleTicketGoodsDueCents({
    ...sale,
    // Store credit that was put on a booking later is one of its shares.
    creditAppliedCents: isBooked ? credit - settledCredit : credit,
    ...(isOnAccount && ledgerOf(snapshot)),
  });
  return wholeCents((snapshot && isBooked ? lessPaid(goodsDue, snapshot) : goodsDue) - shortSupply);
}

/** Follow-up takes a waiting cheque's amount for what is owed. This is the whole debt, of which the cheque may be a part. */
export function owedBeforeChequesCents(sale: FollowUpSale, snapshots: ReadonlyMap<string, SaleLedgerSnapshot>): number {
  const snapshot = snapshots.get(sale.id);
  const rows = snapshot?.rows.filter((row) => openChequeCents([row]) === 0) ?? [];
  const withoutCheques = new Map(snapshot && [[sale.id, { ...snapshot, rows }]]);
  return Math.max(...[snapshots, withoutCheques].map((ledgers) => paymentFollowUpDueCents(sale, ledgers)));
}

/**
 * The server's paid figure holds the shares already, and the till's doesn't: the ledger keeps them from counting twice. Neither
 * holds what was collected of an order that costs more since.
 */
function lessPaid(goodsDue: number, snapshot: SaleLedgerSnapshot): number {
  const rows = snapshot.rows.filter((row) => row.notes !== COD_SHORT_SUPPLY_NOTE);
  const bookedCents = ledgerDebtSaleOwedFromSnapshot({ ...snapshot, rows }) ?? 0;
  const paidCents = wholeCents(snapshot.collectedCents) + wholeCents(snapshot.creditSettledCents);
  return Math.min(goodsDue, Math.max(goodsDue - paidCents, bookedCents));
}

/** A sale's money, from both of its records. */
export interface SaleMoneyRow {
  total_cents?: number | null;
  amount_paid_cents?: number | null;
  payment_method?: string | null;
  buyer_payment_status?: string | null;
  /** Of the till's record. */
  payment_status?: string | null;
  short_supply_goods_cents?: number | null;
  short_supply_shipping_cents?: number | null;
}

const PAID_BUYER_STATUSES = ['paid', 'refunded', 'partially_refunded'];
export const PAID_TILL_STATUSES: readonly string[] = [
  'completed',
  'paid',
  'succeeded',
  'settled',
  'success',
  'successful',
];

/** Says nothing of a rest on the customer's account: a part-paid cash sale is "completed" at the till. */
export const isSaleMarkedPaid = (row: SaleMoneyRow): boolean =>
  PAID_BUYER_STATUSES.includes(wordOf(row.buyer_payment_status)) ||
  PAID_TILL_STATUSES.includes(wordOf(row.payment_status));

export const shortSupplyCentsOf = (row: {
  short_supply_goods_cents?: unknown;
  short_supply_shipping_cents?: unknown;
}): number => wholeCents(row.short_supply_goods_cents) + wholeCents(row.short_supply_shipping_cents);

export function outstandingFromSaleRow(row: SaleMoneyRow, snapshot?: SaleLedgerSnapshot | null): number {
  const due = saleTicketGoodsDueCents({
    totalCents: row.total_cents,
    amountPaidCents: row.amount_paid_cents,
    paymentMethod: row.payment_method,
    storeFundsReceived: isSaleMarkedPaid(row),
    creditAppliedCents: creditOf(snapshot),
    ...ledgerOf(snapshot),
  });
  return isOnAccountPaymentMethod(row.payment_method) ? due : wholeCents(due - shortSupplyCentsOf(row));
}
