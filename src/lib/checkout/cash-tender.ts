import type { AllocationLine } from '@/lib/sales/allocation/oldest-first';
import { wholeCents } from '@/lib/sales/cents';
import { checkoutDueAfterPaymentCents, splitCheckoutCashOldestFirst } from '@/lib/sales/recording/cash-split';
import { customerOwesCents, storeCreditCheckoutLines } from '@/lib/sales/recording/store-credit';
import { likelyCashAmounts } from './change';

export interface OlderDebt {
  saleId: string;
  remainingCents: number;
}

/** A sale at the cash step. All money here is in minor units. */
export interface CashSale {
  chargeCents: number;
  isNamed: boolean;
  /** Its goods are handed over later. */
  isOrder?: boolean;
  /** Above 0 the customer owes, below 0 they have store credit. */
  balanceCents: number;
  /** Oldest first. */
  olderDebts: readonly OlderDebt[];
  /** What of the balance isn't paid today: what waits for a cheque, unfinished orders, and goods that never came. */
  laterCents?: number;
  formatMoney: (cents: number) => string;
}

export interface CashTenderResult {
  amountReceived: number;
  /** Absent when no older debts were listed. */
  appliedToThisSaleCents?: number;
  creditApplied: number;
  /** What stays owed of this sale, or the change that is kept as store credit. */
  newCredit: number;
  debtCleared: number;
  change: number;
  changeToCredit: boolean;
  cashTenderCents?: number;
  olderAllocationLines?: AllocationLine[];
  balanceByCheque?: boolean;
}

export interface CashChangePreview extends CashTenderResult {
  /** What is left to pay after store credit. */
  cashDue: number;
  /** The part of that which the cash doesn't pay. */
  saleUnpaid: number;
  remainingDebt: number;
  remainingCredit: number;
  isPartialPayment: boolean;
  isOverpayment: boolean;
  allocationNote?: string | null;
}

const creditOn = (sale: CashSale) =>
  storeCreditCheckoutLines({ saleTotalCents: sale.chargeCents, balanceCents: sale.balanceCents, named: sale.isNamed });

const payableDebtOf = (sale: CashSale): number =>
  wholeCents(customerOwesCents(sale.balanceCents, sale.isNamed) - wholeCents(sale.laterCents));

/**
 * What the cash handed over does: listed debts first, then this sale, then any other debt, and only then change. An order
 * comes before all debts.
 */
export function previewCash(sale: CashSale, receivedCents: number, keepChange = false): CashChangePreview {
  const { appliedCents, leftToPayCents: cashDue, creditLeftCents } = creditOn(sale);
  const owedCents = customerOwesCents(sale.balanceCents, sale.isNamed);
  const split =
    sale.isNamed && sale.olderDebts.length > 0
      ? splitCheckoutCashOldestFirst({
          olderDebts: sale.olderDebts,
          saleRemainingCents: cashDue,
          isOrder: sale.isOrder,
          cashCents: receivedCents,
          formatMoney: sale.formatMoney,
        })
      : null;
  const over = Math.max(0, receivedCents - cashDue);
  const debtCleared = split?.olderCents ?? Math.min(over, payableDebtOf(sale));
  const rest = split?.changeCents ?? over - debtCleared;
  const saleUnpaid = Math.max(0, cashDue - (split?.thisSaleCents ?? receivedCents));
  const changeToCredit = keepChange && sale.isNamed && rest > 0;
  const newDebt = sale.isNamed ? saleUnpaid : 0;
  return {
    amountReceived: receivedCents,
    cashDue,
    saleUnpaid,
    creditApplied: appliedCents,
    debtCleared,
    changeToCredit,
    change: changeToCredit ? 0 : rest,
    newCredit: changeToCredit ? rest : newDebt,
    remainingDebt: checkoutDueAfterPaymentCents({
      dueBeforeCents: owedCents,
      // Change that is kept lowers the same balance.
      olderClearedCents: debtCleared + (changeToCredit ? rest : 0),
      saleUnpaidCents: newDebt,
    }),
    remainingCredit: creditLeftCents + (changeToCredit ? rest : 0),
    isPartialPayment: newDebt > 0 && (split !== null || receivedCents > 0),
    isOverpayment: sale.isNamed && (split ? rest : over) > 0,
    ...(split && {
      appliedToThisSaleCents: split.thisSaleCents,
      olderAllocationLines: split.olderLines,
      allocationNote: split.note,
      cashTenderCents: receivedCents,
    }),
  };
}

/** Only the bill is taken of what was handed over. The rest goes back, whatever the customer owes from before. */
export function previewWithChange(sale: CashSale, receivedCents: number): CashChangePreview {
  const taken = previewCash(sale, creditOn(sale).leftToPayCents);
  return {
    ...taken,
    amountReceived: receivedCents,
    change: receivedCents - taken.cashDue,
    ...(taken.cashTenderCents !== undefined && { cashTenderCents: receivedCents }),
  };
}

export interface QuickAmount {
  kind: 'exact' | 'clear_debt' | 'use_credit' | 'note';
  amountCents: number;
  label: string;
  description?: string;
}

export function quickAmounts(sale: CashSale, currency: string): QuickAmount[] {
  const { formatMoney, chargeCents } = sale;
  const { appliedCents, leftToPayCents: due } = creditOn(sale);
  if (due === 0 && appliedCents > 0) return [{ kind: 'use_credit', amountCents: 0, label: 'Store credit pays all' }];

  const owed = payableDebtOf(sale);
  const listed = sale.olderDebts.reduce((sum, debt) => sum + debt.remainingCents, 0);
  const amounts: QuickAmount[] = [{ kind: 'exact', amountCents: due, label: 'Exact', description: describeExact() }];
  if (owed > 0) {
    const description = `Bill ${formatMoney(chargeCents)} + debit ${formatMoney(owed)}`;
    amounts.push({ kind: 'clear_debt', amountCents: due + owed, label: 'Bill and debt', description });
  }
  const notes = likelyCashAmounts(due + owed, currency, owed > 0 ? 2 : 3);
  return [...amounts, ...notes.map((amountCents): QuickAmount => ({ kind: 'note', amountCents, label: 'Round up' }))];

  function describeExact() {
    if (listed > 0 && !sale.isOrder) return `${formatMoney(Math.min(listed, due))} goes to older debt first`;
    return appliedCents > 0 ? 'Pay remaining in cash' : undefined;
  }
}
