import { isMoneyRow, isPaymentRow } from '@/lib/receivables/credit-balance';
import { signedCents, sumCents, wholeCents } from '@/lib/sales/cents';
import { saleBalanceDueCents } from '@/lib/sales/part-paid';
import { isCodPaymentMethodName, isOnAccountPaymentMethod } from '@/lib/sales/payment-methods';
import { type ChargeRow, isStoreCreditAppliedDebit, storeCreditLinkedCents } from '@/lib/sales/sale-charge';
import { RETURN_DEBT_REDUCTION_NOTE } from '@/lib/sales/void-rules';
import { wordOf } from '@/lib/values/words';
import { chequeAffectsBalance, chequeStatus, type LedgerAmount } from './credit-balance';
import { isChangeDepositedToStoreCredit } from './running-balance';

// What the ledger rows that name a sale say it still owes.

export type SaleLedgerRow = LedgerAmount &
  ChargeRow & {
    /** The payment is split into shares, and only those count. */
    allocated?: boolean;
  };

/** A sale's ledger rows, with the shares of payments that were put on it. */
export interface SaleDebtFacts {
  rows: readonly SaleLedgerRow[];
  /** Shares of payments that don't name the sale. */
  allocatedOutsideLedgerCents?: number;
  /** Shares of payments that do. */
  linkedAllocatedToSaleCents?: number;
  /** Store credit that settled the sale after the checkout. */
  creditSettledCents?: number;
}

type Rows = readonly SaleLedgerRow[] | null | undefined;

const isCheque = (row: SaleLedgerRow) => wordOf(row.type) === 'cheque';

export const isLinkedCollectionRow = (row: SaleLedgerRow): boolean => isPaymentRow(row);

export const isDebitRow = (row: SaleLedgerRow): boolean =>
  wordOf(row.type) === 'debit' && signedCents(row.amount_cents) > 0;

/** Money received lowers a debt with either sign, a cheque only once it has cleared. */
function debtOf(row: SaleLedgerRow): number {
  if (isCheque(row) && !chequeAffectsBalance(row.cheque_details)) return 0;
  const cents = signedCents(row.amount_cents);
  return isMoneyRow(row) ? -Math.abs(cents) : cents;
}

export const linkedLedgerBalanceCentsFromRows = (rows: Rows): number => sumCents(rows ?? [], debtOf);

export const linkedCollectionCentsFromRows = (rows: Rows): number =>
  sumCents((rows ?? []).filter(isLinkedCollectionRow), (row) => Math.abs(debtOf(row)));

export const withoutAllocatedCollections = <Row extends SaleLedgerRow>(rows: readonly Row[]): Row[] =>
  rows.filter((row) => !(row.allocated && isLinkedCollectionRow(row)));

/** Cheques that the bank hasn't answered yet. */
export function openChequeCents(rows: Rows): number {
  const isWaiting = (row: SaleLedgerRow) =>
    !['cleared', 'bounced', 'cancelled'].includes(chequeStatus(row.cheque_details) ?? '');
  return sumCents((rows ?? []).filter(isCheque).filter(isWaiting), (row) => Math.abs(signedCents(row.amount_cents)));
}

export const isOnAccountMethod = isOnAccountPaymentMethod;
export const isCodMethod = isCodPaymentMethodName;

/** A sale that was meant to be paid at the till: only the ledger knows whether it left a debt. */
export const isLedgerDebtSaleMethod = (method: unknown): boolean => !isOnAccountMethod(method) && !isCodMethod(method);

/** What is owed before any waiting cheque clears. Null when the sale put no debt on the account. */
export function ledgerDebtSaleOwedBeforeChequeCents(sale: SaleDebtFacts | null | undefined): number | null {
  if (!sale?.rows.some((row) => isDebitRow(row) && !isStoreCreditAppliedDebit(row))) return null;
  const sharedCents = wholeCents(sale.allocatedOutsideLedgerCents) + wholeCents(sale.linkedAllocatedToSaleCents);
  const ownRows = withoutAllocatedCollections(sale.rows).filter((row) => !isChangeDepositedToStoreCredit(row));
  const balance = linkedLedgerBalanceCentsFromRows(ownRows);
  return wholeCents(balance - storeCreditLinkedCents(sale.rows) - sharedCents - wholeCents(sale.creditSettledCents));
}

export const ledgerDebtSaleOwedFromSnapshot = ledgerDebtSaleOwedBeforeChequeCents;

export const ledgerDebtSaleChequeWaitingCents = (sale: SaleDebtFacts | null | undefined): number =>
  openChequeCents(sale?.rows);

/** What returns took off the debt. */
export const returnDebtReductionsCents = (rows: Rows): number =>
  wholeCents(
    -sumCents(rows ?? [], (row) =>
      row.type === 'adjustment' && row.notes === RETURN_DEBT_REDUCTION_NOTE ? debtOf(row) : 0,
    ),
  );

export interface SaleTicket {
  totalCents?: number | null;
  amountPaidCents?: number | null;
  creditAppliedCents?: number | null;
  paymentMethod?: string | null;
  storeFundsReceived?: boolean;
  linkedCollectedCents?: number;
  linkedLedgerRows?: Rows;
  allocatedOutsideLedgerCents?: number;
}

/** What a sale still owes for its goods. */
export function saleTicketGoodsDueCents(sale: SaleTicket): number {
  if (sale.storeFundsReceived) return 0;
  const rows = sale.linkedLedgerRows ?? [];
  const credit = Math.max(wholeCents(sale.creditAppliedCents), storeCreditLinkedCents(rows));
  // The sale's own paid figure may hold the collections already.
  const paid = Math.max(wholeCents(sale.amountPaidCents), wholeCents(sale.linkedCollectedCents));
  const due = saleBalanceDueCents(sale.totalCents, paid, credit);
  if (!isOnAccountMethod(sale.paymentMethod) || !rows.some((row) => signedCents(row.amount_cents) !== 0)) return due;

  const debtRows = rows.filter((row) => !isStoreCreditAppliedDebit(row));
  const ledgerOwed = linkedLedgerBalanceCentsFromRows(debtRows) - wholeCents(sale.allocatedOutsideLedgerCents);
  if (ledgerOwed <= 0) return 0;
  return Math.min(wholeCents(sale.totalCents), Math.max(due - returnDebtReductionsCents(rows), ledgerOwed));
}
