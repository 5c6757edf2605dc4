/*
 * Words the split of a payment over debts, either from a freshly computed plan or from stored
 * allocation rows. Both ways build their bullet lines from the same title and status helpers, so a
 * share reads alike in each. The stored way also adds a note when money meant for one sale went to
 * older debts. Amounts are in cents, and the caller passes in the function that prints them.
 */
import { MONTHS } from '@/lib/dates/date-only';
import { formatShortOrderReference } from '@/lib/orders/order-texts';
import { trimmedText, wordOf } from '@/lib/values/words';
import { sumCents, wholeCents } from '../cents';
import {
  type AllocationLine,
  type AppliedDebtShare,
  type DebtName,
  isEarlierBalance,
  type OldestFirstPaymentPlan,
} from './oldest-first';

// Where a payment went, in words.

export type MoneyFormatter = (cents: number) => string;

/** "5 Mar", by the day that the text itself names. */
export function formatDebtDay(date: string | null | undefined): string | null {
  // The day is cut out of the text and no Date is built, so no time zone can shift it:
  // "2025-03-05T23:30:00Z" stays the 5th. Text that doesn't match leaves month undefined, the
  // lookup below finds no name, and the result is null.
  const [, month, day] = /^\d{4}-(\d{2})-(\d{2})/.exec(date?.trim() ?? '') ?? [];
  const monthName = MONTHS[Number(month) - 1];
  return monthName && Number(day) > 0 ? `${Number(day)} ${monthName}` : null;
}

/**
 * The order number goes before the short reference made from the sale id. An earlier balance is
 * titled as such even if it has a number. Order number 1042 of 2025-03-05 gives "Sale #1042 (5
 * Mar)".
 */
export function debtLineTitle(debt: DebtName): string {
  const reference = trimmedText(debt.orderNumber) ?? formatShortOrderReference(debt.saleId);
  const saleLabel = reference ? `Sale #${reference}` : 'Sale';
  const label = isEarlierBalance(debt) ? 'Earlier balance' : saleLabel;
  const day = formatDebtDay(debt.createdAt);
  return day ? `${label} (${day})` : label;
}

function statusText(leftCents: number, formatMoney: MoneyFormatter, isPending: boolean): string {
  // Pending comes first: until clearance the remaining amount says nothing about this payment, so
  // it isn't shown.
  if (isPending) return 'After clearance';
  return leftCents > 0 ? `now Partial, ${formatMoney(leftCents)} left` : 'now Paid';
}

export function debtShareStatusText(
  share: AppliedDebtShare,
  formatMoney: MoneyFormatter,
  pendingCheque = false,
): string {
  // A share labelled "Paid" counts as having nothing left, whatever its remaining amount says.
  return statusText(share.statusLabel === 'Paid' ? 0 : share.remainingAfterCents, formatMoney, pendingCheque);
}

/** Tells somebody who meant to pay one sale that older debts came first. Null when none did. */
export function paymentFromSaleNote(payment: {
  contextSaleId?: string | null;
  paymentCents: number;
  debtsOldestFirst: readonly { saleId: string }[];
  applied: readonly AllocationLine[];
  contextRemainingBeforeCents: number;
  formatMoney: MoneyFormatter;
}): string | null {
  const { debtsOldestFirst: debts, applied, formatMoney } = payment;
  const saleId = trimmedText(payment.contextSaleId);
  if (!saleId) return null;
  // The debts must come oldest first, since "older" means placed before this sale in the list.
  // With debts A, B, C and a payment meant for B, only A is older. If the sale isn't in the list,
  // all the debts in it count as older.
  const place = debts.findIndex((debt) => debt.saleId === saleId);
  const olderIds = new Set((place < 0 ? debts : debts.slice(0, place)).map((debt) => debt.saleId));
  const olderCents = sumCents(applied, (share) => (olderIds.has(share.saleId) ? wholeCents(share.amountCents) : 0));
  if (olderCents === 0) return null;

  // For example, 8000 is paid, 6000 goes to older debt and 2000 to this sale, which had 5000 open:
  // 3000 is left on it. wholeCents keeps the rest from falling below 0.
  const saleCents = sumCents(applied, (share) => (share.saleId === saleId ? wholeCents(share.amountCents) : 0));
  const leftCents = wholeCents(payment.contextRemainingBeforeCents - saleCents);
  const [paid, left] = [formatMoney(wholeCents(payment.paymentCents)), formatMoney(leftCents)];
  if (saleCents === 0) {
    // With nothing known to be left, the sentence is dropped, and the note only says that older
    // debt came first.
    const unpaid = leftCents > 0 ? ` This sale is still unpaid: ${left} left.` : '';
    return `Paid ${paid} — applied to older debt first.${unpaid}`;
  }
  const ending = leftCents > 0 ? `${left} left on this sale.` : 'This sale is now Paid.';
  return `Paid ${paid} — ${formatMoney(olderCents)} to older debt, ${formatMoney(saleCents)} to this sale. ${ending}`;
}

const shareLine = (share: DebtName & AllocationLine, status: string, formatMoney: MoneyFormatter) =>
  `• ${debtLineTitle(share)} — ${formatMoney(wholeCents(share.amountCents))} → ${status}`;

export function formatPaymentBreakdownPlain(
  plan: OldestFirstPaymentPlan,
  formatMoney: MoneyFormatter,
  { pendingCheque = false }: { pendingCheque?: boolean } = {},
): string {
  const { creditCents, accountHoldCents } = plan;
  // Conditions that don't hold leave false in the list, which filter(Boolean) removes before the
  // lines are joined.
  return [
    `Payment received: ${formatMoney(plan.paymentCents)}`,
    ...plan.applied.map((share) =>
      shareLine(share, debtShareStatusText(share, formatMoney, pendingCheque), formatMoney),
    ),
    creditCents > 0 && `• ${formatMoney(creditCents)} added to customer credit`,
    accountHoldCents > 0 &&
      `• ${formatMoney(accountHoldCents)} stays on the account. Uncleared cheques still hold debt.`,
    `Customer still owes: ${formatMoney(plan.customerStillOwesCents)}`,
  ]
    .filter(Boolean)
    .join('\n');
}

export interface StoredAllocationRow extends DebtName, AllocationLine {
  /**
   * The balance after this payment, not before it.
   */
  remainingNowCents: number;
  /** "applied" (also when missing), "pending" or "reversed". */
  status?: string | null;
}

export function formatStoredPaymentBreakdown(payment: {
  rows: readonly StoredAllocationRow[];
  paymentCents: number;
  openDebtCents: number;
  contextSaleId?: string | null;
  formatMoney: MoneyFormatter;
}): { lines: string[]; note: string | null } {
  const { contextSaleId, formatMoney } = payment;
  // Reversed shares and shares of nothing are left out before any sum, so they count neither as
  // applied nor as older debt.
  const rows = payment.rows.filter((row) => wordOf(row.status) !== 'reversed' && wholeCents(row.amountCents) > 0);
  const sharedCents = sumCents(rows, (row) => wholeCents(row.amountCents));
  // The payment is taken to be at least the sum of its shares: a recorded 0 with shares of 3000
  // becomes 3000. The leftover further down can't turn negative then.
  const paymentCents = Math.max(wholeCents(payment.paymentCents), sharedCents);
  const context = rows.find((row) => row.saleId === contextSaleId?.trim());
  // The rows serve as both the debts and the shares, so they too must come oldest first. The
  // balance before the payment is rebuilt, because the note subtracts the share again: 1500 left
  // now plus a share of 2000 was 3500. A sale that received nothing has no row here, so its
  // balance counts as 0 and the note names no rest.
  const note = paymentFromSaleNote({
    contextSaleId,
    paymentCents,
    debtsOldestFirst: rows,
    applied: rows,
    contextRemainingBeforeCents: context ? wholeCents(context.remainingNowCents) + wholeCents(context.amountCents) : 0,
    formatMoney,
  });

  const lines = [`Payment received: ${formatMoney(paymentCents)}`];
  for (const row of rows) {
    const status = statusText(wholeCents(row.remainingNowCents), formatMoney, wordOf(row.status) === 'pending');
    lines.push(shareLine(row, status, formatMoney));
  }
  // What no share covers is either held on the account, while the customer has open debt, or
  // counted as credit.
  if (paymentCents > sharedCents) {
    const where = wholeCents(payment.openDebtCents) > 0 ? 'stays on the account' : 'added to customer credit';
    lines.push(`• ${formatMoney(paymentCents - sharedCents)} ${where}`);
  }
  if (note) lines.push(note);
  // The note is returned separately and is also in the lines, so a caller that shows both would
  // repeat it.
  return { lines: [...lines, 'Applied to debt'], note };
}
