import { areGoodsToCome, isPaidLast } from '@/lib/orders/fulfillment-stages';
import { formatShortOrderReference } from '@/lib/orders/order-texts';
import type { OldestFirstDebt } from '@/lib/sales/allocation/oldest-first';
import { signedCents, sumCents, wholeCents } from '@/lib/sales/cents';
import { compareText } from '@/lib/text/compare-text';
import { EARLIER_BALANCE_LINE_ID, isEarlierBalanceLineId } from './earlier-balance';

// What a customer's due is made of: unpaid sales, and an earlier balance for whatever no sale explains.

export const EARLIER_BALANCE_LINE_LABEL = 'Earlier balance (not on an order)';
export const AWAITING_CHEQUE_LINE_LABEL = 'Waiting on cheque';
export const UNFINISHED_LINE_LABEL = 'Unfinished order';

/** What of a due nobody asks for today. */
export interface PaidLater {
  /** For orders whose goods are still to come. */
  unfinishedCents: number;
  /** For goods that never come. It stays on the account until “Undo sale” takes it off. */
  unsuppliedCents: number;
}

type DueText = (later: PaidLater, dueCents: number, formatMoney: (cents: number) => string) => string;

/** Behind a due, in a sentence that its customer may read: nobody thinks that they are to pay all of it today. */
export const paidLaterText: DueText = ({ unfinishedCents, unsuppliedCents }, dueCents, formatMoney) => {
  if (dueCents <= 0) return '';
  const amount = (cents: number) => (cents < dueCents ? formatMoney(cents) : 'all');
  const parts = [
    unfinishedCents > 0 && `${amount(unfinishedCents)} of it for unfinished orders`,
    unsuppliedCents > 0 && `${amount(unsuppliedCents)}${unfinishedCents > 0 ? '' : ' of it'} for goods not supplied`,
  ].filter(Boolean);
  return parts.length > 0 ? `, ${parts.join(' and ')}` : '';
};

/** The same below a due, for the staff. */
export const paidLaterNote: DueText = (later, ...due) => {
  const note = paidLaterText(later, ...due).replace(/^, (all)?/, (_, all) => (all ? 'All' : ''));
  return note && later.unsuppliedCents > 0 ? `${note} (a manager takes it off with “Undo sale”)` : note;
};

/** What nobody asks for today of these debts, once this has been paid on their sales. */
export function paidLaterOf(
  lines: readonly CustomerDebtLine[],
  ...paidOn: readonly ReadonlyMap<string, number>[]
): PaidLater {
  const parts = lines.map(({ saleId, pickable, isPaidLast, unsuppliedCents, remainingCents }): PaidLater => {
    const paidCents = pickable ? sumCents(paidOn, (centsOn) => centsOn.get(saleId) ?? 0) : 0;
    const leftCents = remainingCents - paidCents;
    const neverCents = Math.min(leftCents, unsuppliedCents);
    return { unsuppliedCents: neverCents, unfinishedCents: isPaidLast ? leftCents - neverCents : 0 };
  });
  return {
    unfinishedCents: sumCents(parts, (part) => part.unfinishedCents),
    unsuppliedCents: sumCents(parts, (part) => part.unsuppliedCents),
  };
}

export const paidLaterCentsOf = (lines: readonly CustomerDebtLine[]): number => {
  const { unfinishedCents, unsuppliedCents } = paidLaterOf(lines);
  return unfinishedCents + unsuppliedCents;
};

/** Stands below a due: the till asks nobody for this again. An unfinished order is named as such already. */
export function awaitingChequeNote(
  lines: readonly CustomerDebtLine[],
  dueCents: number,
  formatMoney: (cents: number) => string,
): string {
  const waiting = lines.filter((line) => line.kind === 'awaiting_cheque' && !line.isPaidLast);
  const cents = sumCents(waiting, (line) => line.remainingCents);
  if (cents <= 0 || dueCents <= 0) return '';
  return `${cents < dueCents ? formatMoney(cents) : 'All'} of it waits on a cheque`;
}

interface BreakdownEntry {
  label: string;
  cents: number;
}

export interface CustomerDebtLine {
  /** Or the earlier balance's line id. */
  saleId: string;
  orderNumber: string | null;
  createdAt: string | null;
  totalCents: number;
  paidCents: number;
  /** What this line asks to be paid. */
  remainingCents: number;
  paymentMethod: string | null;
  kind: 'order' | 'awaiting_cheque' | 'earlier_balance';
  /** An order that isn't marked as handed over. Money that is taken for it pays it first. */
  isToCome: boolean;
  /** Other money pays it after all other debts. */
  isPaidLast: boolean;
  /** Of the sale, what is for goods that couldn't be supplied. */
  unsuppliedCents: number;
  lineKey: string;
  pickable: boolean;
  /** What payments that were never split have paid of this sale. */
  coveredCents: number;
  breakdown?: BreakdownEntry[];
}

export interface CustomerDebtLines extends PaidLater {
  dueCents: number;
  /** In the order in which money pays them. */
  lines: CustomerDebtLine[];
  pickable: CustomerDebtLine[];
  /** What the customer owes of those. */
  owed: CustomerDebtLine[];
  awaitingCents: number;
  coveredByEarlierPaymentsCents: number;
}

export interface OpenAmounts {
  pickableCents: number;
  /** Set aside for money that hasn't been applied yet. */
  awaitingCents: number;
}

export const openCentsOf = (debts: readonly OpenAmounts[]): number =>
  sumCents(debts, (debt) => wholeCents(debt.pickableCents) + wholeCents(debt.awaitingCents));

/** The due is the authority. What the sales claim beyond it was paid without saying for what: the first ones were. */
export function applyCustomerDueCover<Debt extends OpenAmounts>(
  debts: readonly Debt[],
  capCents: number,
): (Debt & { coveredCents: number })[] {
  let excess = Math.max(0, openCentsOf(debts) - Math.max(0, Math.round(capCents)));
  return debts.map((debt) => {
    const [pickable, awaiting] = [wholeCents(debt.pickableCents), wholeCents(debt.awaitingCents)];
    const coveredCents = Math.min(excess, pickable + awaiting);
    const ofAwaiting = Math.min(coveredCents, awaiting);
    excess -= coveredCents;
    const pickableCents = pickable - (coveredCents - ofAwaiting);
    return { ...debt, pickableCents, awaitingCents: awaiting - ofAwaiting, coveredCents };
  });
}

export interface DebtSale {
  id: string;
  payment_method: string | null;
  total_cents: number | null;
  placed_at: string | null;
  created_at: string | null;
  fulfillment_status: string | null;
}

export function saleDebtLines(
  debt: OpenAmounts & { sale: DebtSale; coveredCents: number; unsuppliedCents: number },
): CustomerDebtLine[] {
  const { sale, pickableCents, awaitingCents, coveredCents, unsuppliedCents } = debt;
  const totalCents = signedCents(sale.total_cents);
  const order: CustomerDebtLine = {
    saleId: sale.id,
    orderNumber: formatShortOrderReference(sale.id),
    createdAt: sale.placed_at ?? sale.created_at,
    totalCents,
    paidCents: wholeCents(totalCents - pickableCents - awaitingCents),
    remainingCents: pickableCents,
    paymentMethod: sale.payment_method,
    kind: 'order',
    isToCome: areGoodsToCome(sale.fulfillment_status),
    isPaidLast: isPaidLast(sale.fulfillment_status, sale.payment_method),
    unsuppliedCents,
    lineKey: `sale:${sale.id}`,
    pickable: true,
    coveredCents,
  };
  return [order, waitingLine(order, sale.id, awaitingCents, wholeCents(totalCents - awaitingCents))].filter(isOpen);
}

const isOpen = (line: CustomerDebtLine) => line.remainingCents > 0;

/** Store credit that nobody has put on a sale yet sets off the first ones, though they still ask for their money. */
export const owedOf = (lines: readonly CustomerDebtLine[], dueCents: number): CustomerDebtLine[] =>
  applyCustomerDueCover(
    lines.map((line) => ({ ...line, pickableCents: line.remainingCents, awaitingCents: 0 })),
    dueCents,
  )
    .map(({ pickableCents, awaitingCents: _, ...line }) => ({ ...line, remainingCents: pickableCents }))
    .filter(isOpen);

export const waitingLine = (of: CustomerDebtLine, key: string, cents: number, paidCents: number): CustomerDebtLine => ({
  ...of,
  paidCents,
  remainingCents: cents,
  kind: 'awaiting_cheque',
  lineKey: `awaiting:${key}`,
  pickable: false,
  coveredCents: 0,
  unsuppliedCents: 0,
});

/** A ledger row that raised the due, and that no sale of this outlet carries. */
export interface EarlierBalanceRow {
  notes: string | null;
  other_outlet: number | null;
  amount_cents: number | null;
  created_at: string | null;
}

export function earlierBalanceLines(
  totalCents: number,
  rows: readonly EarlierBalanceRow[],
  pendingCents: number,
): CustomerDebtLine[] {
  const waitingCents = Math.min(totalCents, wholeCents(pendingCents));
  const balance: CustomerDebtLine = {
    saleId: EARLIER_BALANCE_LINE_ID,
    orderNumber: null,
    createdAt: rows[0]?.created_at ?? null,
    totalCents,
    paidCents: waitingCents,
    remainingCents: totalCents - waitingCents,
    paymentMethod: null,
    kind: 'earlier_balance',
    isToCome: false,
    isPaidLast: false,
    unsuppliedCents: 0,
    lineKey: 'balance',
    pickable: true,
    coveredCents: 0,
  };
  const explained = { ...balance, breakdown: breakdownOf(totalCents, rows) };
  return [explained, waitingLine(balance, 'balance', waitingCents, 0)].filter(isOpen);
}

function originOf({ notes, other_outlet }: EarlierBalanceRow): string {
  if (/^\s*compensate rejected return/i.test(notes ?? '')) return 'Return reversed';
  if (other_outlet === 1) return 'Other outlet';
  return /opening/i.test(notes ?? '') ? 'Opening balance' : 'Adjustment';
}

/** Always adds up to the total. */
function breakdownOf(totalCents: number, rows: readonly EarlierBalanceRow[]): BreakdownEntry[] {
  const sums = new Map<string, number>();
  for (const row of rows) sums.set(originOf(row), (sums.get(originOf(row)) ?? 0) + wholeCents(row.amount_cents));
  const rest = totalCents - sumCents([...sums.values()], (cents) => cents);
  if (rest !== 0) sums.set(rest < 0 ? 'Less earlier payments' : 'From before tracking', rest);
  return [...sums].map(([label, cents]) => ({ label, cents }));
}

/** What decides when a debt is paid. */
export interface DebtInTurn {
  /** Or the earlier balance's line id. */
  saleId: string;
  /** Undated, it is older than any other. */
  createdAt: string | number | null;
  isPaidLast: boolean;
}

/** The order in which money pays debts, at every till and at the server. */
export function compareDebtLines(a: DebtInTurn, b: DebtInTurn): number {
  const time = (debt: DebtInTurn) => new Date(debt.createdAt ?? '').getTime() || Number.MIN_SAFE_INTEGER;
  const rank = (debt: DebtInTurn) => Number(!isEarlierBalanceLineId(debt.saleId));
  const byTurn = Number(a.isPaidLast) - Number(b.isPaidLast);
  return byTurn || time(a) - time(b) || rank(a) - rank(b) || compareText(a.saleId, b.saleId);
}

/** Money that was taken for an order whose goods were still to come pays that one before all others. */
export function inTurnFor<Debt extends Pick<CustomerDebtLine, 'saleId' | 'isToCome'>>(
  saleId: string | null | undefined,
  debts: readonly Debt[],
  wasToCome = false,
): Debt[] {
  const isMeant = (debt: Debt) => (wasToCome || debt.isToCome) && debt.saleId === saleId;
  return [...debts.filter(isMeant), ...debts.filter((debt) => !isMeant(debt))];
}

export const asOldestFirstDebt = (line: CustomerDebtLine): OldestFirstDebt => ({
  ...line,
  earlierBalance: line.kind === 'earlier_balance',
});
