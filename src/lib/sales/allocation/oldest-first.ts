/*
 * Splits a payment over a customer's debts in the order given, then works out what is left over
 * and what is still owed. Nothing here sorts the list: callers put it in order first, for which
 * compareSalesOldestFirst serves, and can filter out debts that a cheque can't pay.
 * applyPaymentOldestFirst takes the bare shares from buildOldestFirstAllocationLines and adds
 * balances and names through shareOf. Amounts are brought to whole cents of at least 0 before they
 * are used, and no input is changed.
 */
import { isPaidLast } from '@/lib/orders/fulfillment-stages';
import { compareDebtLines, type DebtInTurn } from '@/lib/receivables/debt-lines';
import { isEarlierBalanceLineId } from '@/lib/receivables/earlier-balance';
import { numberOr } from '@/lib/values/server-row';
import { trimmedText } from '@/lib/values/words';
import { signedCents, sumCents, wholeCents } from '../cents';
import { isCodPaymentMethodName } from '../payment-methods';

// Money that isn't tied to one sale pays a customer's debts from the oldest on, and unfinished orders last.

/** One share of a payment, on a sale or on the earlier balance. */
export interface AllocationLine {
  saleId: string;
  amountCents: number;
}

export interface OpenDebt {
  saleId: string;
  remainingCents: number;
}

/** What a debt is called by. */
export interface DebtName {
  saleId: string;
  orderNumber?: string | null;
  createdAt?: string | null;
  earlierBalance?: boolean;
}

export interface OldestFirstDebt extends OpenDebt, DebtName {
  paymentMethod?: string | null;
}

export interface AppliedDebtShare extends AllocationLine {
  remainingBeforeCents: number;
  remainingAfterCents: number;
  orderNumber: string | null;
  createdAt: string | null;
  earlierBalance: boolean;
  statusLabel: 'Paid' | 'Partial';
}

/**
 * The lines and unallocatedCents add up to paymentCents. The hold is what remains of the
 * unallocated part after the credit is taken off.
 */
export interface OldestFirstPaymentPlan {
  paymentCents: number;
  lines: AllocationLine[];
  applied: AppliedDebtShare[];
  unallocatedCents: number;
  creditCents: number;
  /** Stays on the account without paying a debt line. */
  accountHoldCents: number;
  customerStillOwesCents: number;
}

interface DatedSale {
  id: string;
  placed_at?: string | null;
  created_at?: string | null;
  fulfillment_status?: unknown;
  payment_method?: unknown;
}

/**
 * The first date that can be parsed wins, so an unreadable placed_at falls back to created_at.
 * With neither, the date is null.
 */
export const saleInTurn = (sale: DatedSale): DebtInTurn => ({
  saleId: sale.id,
  createdAt: [sale.placed_at, sale.created_at].find((text) => Date.parse(text ?? '')) ?? null,
  isPaidLast: isPaidLast(sale.fulfillment_status, sale.payment_method),
});

export const compareSalesOldestFirst = (a: DatedSale, b: DatedSale): number =>
  compareDebtLines(saleInTurn(a), saleInTurn(b));

/** The debts come in the order in which they are to be paid. */
export function buildOldestFirstAllocationLines(debts: readonly OpenDebt[], paymentCents: number): AllocationLine[] {
  const lines: AllocationLine[] = [];
  let left = wholeCents(paymentCents);
  for (const { saleId, remainingCents } of debts) {
    // A payment of 5000 on debts of 3000, 4000 and 1000 gives 3000, 2000 and no line for the last.
    // A negative balance counts as 0, so it can't add to what is left.
    const amountCents = Math.min(left, wholeCents(remainingCents));
    if (amountCents > 0) lines.push({ saleId, amountCents });
    left -= amountCents;
  }
  return lines;
}

export const sumAllocationLineCents = (lines: readonly Pick<AllocationLine, 'amountCents'>[]): number =>
  sumCents(lines, (line) => signedCents(line.amountCents));

export const totalUnpaidOrderRemainingCents = (debts: readonly Pick<OpenDebt, 'remainingCents'>[]): number =>
  sumCents(debts, (debt) => wholeCents(debt.remainingCents));

export function applyPaymentOldestFirst(payment: {
  debts: readonly OldestFirstDebt[];
  paymentCents: number;
  owedCents: number;
  /** False for a cheque, which pays nothing until it clears. */
  reducesDue?: boolean;
}): OldestFirstPaymentPlan {
  const { debts, reducesDue = true } = payment;
  const [paymentCents, owedCents] = [wholeCents(payment.paymentCents), wholeCents(payment.owedCents)];
  const lines = buildOldestFirstAllocationLines(debts, paymentCents);
  // Keyed by sale id, so each id may stand in the debts only once; otherwise one amount would be
  // reported for several debts.
  const paidOn = new Map(lines.map((line) => [line.saleId, line.amountCents]));
  const unallocatedCents = paymentCents - sumAllocationLineCents(lines);
  // Credit is measured against the whole amount owed, not against the listed debts. Paying 10000
  // with 6000 in debts and 8000 owed leaves 4000 unallocated: 2000 is credit, 2000 is held, and
  // nothing is owed. With reducesDue false there is no credit, all 4000 is held, and 8000 is still
  // owed.
  const creditCents = reducesDue ? wholeCents(paymentCents - owedCents) : 0;
  return {
    paymentCents,
    lines,
    applied: debts.map((debt) => shareOf(debt, paidOn.get(debt.saleId) ?? 0)).filter((share) => share.amountCents > 0),
    unallocatedCents,
    creditCents,
    accountHoldCents: wholeCents(unallocatedCents - creditCents),
    customerStillOwesCents: reducesDue ? wholeCents(owedCents - paymentCents) : owedCents,
  };
}

function shareOf(debt: OldestFirstDebt, amountCents: number): AppliedDebtShare {
  // Cleaned the same way as when the amount was worked out, so the share can't exceed it.
  const remainingBeforeCents = wholeCents(debt.remainingCents);
  const remainingAfterCents = wholeCents(remainingBeforeCents - amountCents);
  return {
    saleId: debt.saleId,
    amountCents,
    remainingBeforeCents,
    remainingAfterCents,
    orderNumber: trimmedText(debt.orderNumber),
    createdAt: debt.createdAt ?? null,
    earlierBalance: isEarlierBalance(debt),
    statusLabel: remainingAfterCents === 0 ? 'Paid' : 'Partial',
  };
}

/**
 * Either sign is enough: the flag, or an id of the kind given to earlier balances.
 */
export const isEarlierBalance = (debt: DebtName): boolean =>
  Boolean(debt.earlierBalance) || isEarlierBalanceLineId(debt.saleId);

/** What a payment screen shows as owed. A due of 0 may only not have loaded yet, unless `trustZero` says otherwise. */
export function customerOwedCentsForPayment(account: {
  debtRemainingCents: number;
  dueCents?: number | null;
  trustZero?: boolean;
}): number {
  const debt = wholeCents(account.debtRemainingCents);
  // NaN as the fallback tells a missing due from a real 0; wholeCents on the next line turns both
  // into 0.
  const isDueKnown = !Number.isNaN(numberOr(account.dueCents, Number.NaN));
  const due = wholeCents(account.dueCents);
  // With debts of 3000, a due of 0 still shows 3000 unless it is trusted, and then 0. Otherwise
  // the larger figure wins, so a due of 5000 shows 5000. trustZero has no effect on a due that is
  // missing or above 0.
  return isDueKnown && due === 0 && account.trustZero ? 0 : Math.max(due, debt);
}

type PayableDebt = Pick<OldestFirstDebt, 'paymentMethod'>;

/** A cheque can't pay a cash-on-delivery order. */
export function debtsPayableByPayment<Debt extends PayableDebt>(
  debts: readonly Debt[],
  { cheque }: { cheque?: boolean } = {},
): Debt[] {
  // Without a cheque every debt is kept. The type parameter lets callers get back their own,
  // richer debt type.
  return debts.filter((debt) => !(cheque && isCodPaymentMethodName(debt.paymentMethod)));
}

export function codDebtsSkippedByCheque<Debt extends PayableDebt>(
  debts: readonly Debt[],
  { cheque }: { cheque?: boolean } = {},
): Debt[] {
  // The exact counterpart of debtsPayableByPayment: with the same options, each debt is in one of
  // the two results.
  return debts.filter((debt) => cheque && isCodPaymentMethodName(debt.paymentMethod));
}
