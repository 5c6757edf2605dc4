import { creditRowBalanceAmount, isMoneyRow, type LedgerAmount } from '@/lib/receivables/credit-balance';
import { wordOf } from '@/lib/values/words';
import { wholeCents } from './cents';
import { creditAppliedCentsFromMetadata } from './part-paid';
import { type ChargeRow, isStoreCreditAppliedDebit } from './sale-charge';

// What a sale says of its payment, given the money that was put on it after the checkout.

/** A sale's `source`: where it came from, with the store credit stamped on it. */
export type SaleSource = Readonly<Record<string, unknown>>;

export const stampedCredit = (source: SaleSource): number => creditAppliedCentsFromMetadata(source);

/** The stamp holds the credit spent at the till and what was settled with credit later. Null when it is right as it is. */
export function withSettledCredit(source: SaleSource, settledCents: number): SaleSource | null {
  const [credit, settled] = [stampedCredit(source), wholeCents(source.useCreditSettledCents)];
  const creditApplied = Math.max(0, credit - settled) + settledCents;
  if (creditApplied === credit && settledCents === settled) return null;
  return { ...source, creditApplied, useCreditSettledCents: settledCents };
}

/** All store credit on a sale. The server's copy doesn't stamp what settled it later. */
export const creditWithSettled = (source: SaleSource, settledCents: unknown): number =>
  stampedCredit(withSettledCredit(source, wholeCents(settledCents)) ?? source);

export function buyerPaymentStatus(totalCents: number, paidCents: number, creditCents: number): string {
  if (totalCents - paidCents - creditCents <= 0) return 'paid';
  return paidCents > 0 ? 'partially_paid' : 'unpaid';
}

export interface PaidState {
  buyer_payment_status: string | null;
  amount_paid_cents: number | null;
  store_funds_status: string | null;
}

export interface PayableSale extends PaidState {
  total_cents: number | null;
  payment_method: string | null;
  lifecycle_status: string | null;
  updated_at: string | null;
}

/** Left when shares made a sale paid, so that this can be undone. */
export interface PaidMark {
  prior_amount_paid_cents: number | null;
  marked_payment_method: string | null;
  marked_at: string | null;
}

/** A ledger row that names the sale. Of a payment that is split into shares, only the shares count. */
export type LinkedLedgerRow = LedgerAmount & ChargeRow & { is_split: number };

export interface SaleMoney {
  /** Applied shares of payments. */
  moneyCents: number;
  /** Store credit that settled the sale later. */
  useCreditCents: number;
  /** All store credit on the sale, at the till and later. */
  creditCents: number;
  ledger: readonly LinkedLedgerRow[];
}

export const saleRowMarkedPaid = (sale: PaidState): boolean =>
  wordOf(sale.store_funds_status) === 'received' || wordOf(sale.buyer_payment_status) === 'paid';

/** False once a person or the server has said something else about the sale's payment. */
export function saleStillAsMarked(sale: PayableSale, mark: PaidMark): boolean {
  return (
    wordOf(sale.buyer_payment_status) === 'paid' &&
    // Shares never leave money in escrow: that a wallet has paid, only the server says.
    wordOf(sale.store_funds_status) === 'received' &&
    wholeCents(sale.amount_paid_cents) === wholeCents(sale.total_cents) &&
    (!mark.marked_payment_method || mark.marked_payment_method === sale.payment_method) &&
    // Earlier counts as well as later: the server's clock may be behind this device's.
    !(Math.abs(Date.parse(sale.updated_at ?? '') - Date.parse(mark.marked_at ?? '')) > 0)
  );
}

const OWING_STATUSES = ['', 'pending', 'unpaid', 'partially_paid'];
const ENDED_LIFECYCLES = ['cancelled', 'voided', 'returned'];

export interface PaidStatePlan {
  state: PaidState;
  /** What was paid before the shares, while it is they that make the sale paid. */
  priorPaidCents: number | null;
}

/** Null for a sale that shares have no say in: paid otherwise, refunded, or cancelled. */
export function planPaidState(sale: PayableSale, mark: PaidMark | null, money: SaleMoney): PaidStatePlan | null {
  const ownMark = mark && saleStillAsMarked(sale, mark) ? mark : null;
  const status = wordOf(sale.buyer_payment_status);
  const isOwing = !saleRowMarkedPaid(sale) && OWING_STATUSES.includes(status);
  if (!ownMark && (!isOwing || ENDED_LIFECYCLES.includes(wordOf(sale.lifecycle_status)))) return null;

  const total = wholeCents(sale.total_cents);
  const paid = wholeCents(ownMark ? ownMark.prior_amount_paid_cents : sale.amount_paid_cents);
  const shares = money.moneyCents + money.useCreditCents;
  const owed = stillOwedCents(total, paid, money);
  if (shares > 0 && owed <= 0) {
    const state = { buyer_payment_status: 'paid', amount_paid_cents: total, store_funds_status: 'received' };
    return { state, priorPaidCents: paid };
  }
  const nothingPaid = status === 'pending' ? status : 'unpaid';
  const state = {
    // Shares that were paid back, and are owed again, pay nothing.
    buyer_payment_status: paid > 0 || (shares > 0 && owed < total) ? 'partially_paid' : nothingPaid,
    amount_paid_cents: paid,
    store_funds_status: ownMark ? 'not_received' : sale.store_funds_status,
  };
  return { state, priorPaidCents: null };
}

/**
 * The ledger knows best what a sale left open. Without a debt there, the sale's own figure is all there is, and in the
 * server's copy that may hold the shares already: adding the two could call a half-paid sale paid.
 */
function stillOwedCents(totalCents: number, paidCents: number, money: SaleMoney): number {
  const rows = money.ledger.filter((row) => !row.is_split && !isStoreCreditAppliedDebit(row));
  const hasBookingDebit = rows.some((row) => wordOf(row.type) === 'debit' && Number(row.amount_cents) > 0);
  if (!hasBookingDebit) return totalCents - Math.max(paidCents, money.moneyCents + money.creditCents);
  return rows.reduce((owed, row) => owed + debtOf(row), 0) - money.moneyCents - money.useCreditCents;
}

/** Money received counts as such with either sign. */
function debtOf(row: LinkedLedgerRow): number {
  const cents = creditRowBalanceAmount(row);
  return isMoneyRow(row) ? -Math.abs(cents) : cents;
}
