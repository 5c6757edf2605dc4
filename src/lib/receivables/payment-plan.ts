import {
  debtLineTitle,
  formatPaymentBreakdownPlain,
  type MoneyFormatter,
  paymentFromSaleNote,
} from '@/lib/sales/allocation/breakdown-text';
import {
  type AllocationLine,
  applyPaymentOldestFirst,
  buildOldestFirstAllocationLines,
  debtsPayableByPayment,
  type OldestFirstPaymentPlan,
  totalUnpaidOrderRemainingCents,
} from '@/lib/sales/allocation/oldest-first';
import { wholeCents } from '@/lib/sales/cents';
import { planChequeClearance } from './cheque-clear-plan';
import type { SaleOfCheque } from './cheque-details';
import { balanceRemainderConfirmMessage, customerDueCents } from './customer-due';
import {
  asOldestFirstDebt,
  type CustomerDebtLine,
  type CustomerDebtLines,
  inTurnFor,
  type PaidLater,
  paidLaterOf,
} from './debt-lines';
import { sumLines } from './settlement';

// What a payment will do to a customer's debts, before anything is written.

export interface AccountDebts {
  /** Above 0 the customer owes. */
  balanceCents: number;
  debts: CustomerDebtLines;
  /** The same with what unsplit payments have covered, on which store credit may still be put. */
  debtsForCredit: CustomerDebtLines;
}

/** With what of the rest nobody asks for today. */
export interface PaymentPlan extends PaidLater {
  /** Those it could pay, in turn. */
  debts: CustomerDebtLine[];
  creditLines: AllocationLine[];
  money: OldestFirstPaymentPlan;
  /** A cheque that was only taken: it pays nothing yet. */
  isWaiting: boolean;
  /** Debt for which uncleared cheques are set aside. */
  awaitingCents: number;
}

export const openDebtCents = (account: AccountDebts): number =>
  totalUnpaidOrderRemainingCents(account.debtsForCredit.pickable);

/** The balance has set credit against debt already: what the sales ask beyond the due is credit not yet put on them. */
export const storeCreditBudgetCents = (account: AccountDebts): number =>
  wholeCents(openDebtCents(account) - customerDueCents(account.balanceCents));

export interface PaymentOffer {
  moneyCents: number;
  isCheque: boolean;
  useCredit: boolean;
  /** Sales to be paid before the oldest, in this order. */
  firstIds?: readonly string[];
}

export function planPayment(account: AccountDebts, offer: PaymentOffer): PaymentPlan {
  const { lines, pickable, awaitingCents } = offer.useCredit ? account.debtsForCredit : account.debts;
  const debts = debtsPayableByPayment(pickable, { cheque: offer.isCheque });
  const { firstIds = [] } = offer;
  const inTurn = [
    ...firstIds.flatMap((id) => debts.filter((debt) => debt.saleId === id)),
    ...debts.filter((debt) => !firstIds.includes(debt.saleId)),
  ];
  const creditLines = buildOldestFirstAllocationLines(inTurn, offer.useCredit ? storeCreditBudgetCents(account) : 0);
  const creditOn = centsBySale(creditLines);
  const money = applyPaymentOldestFirst({
    debts: inTurn.map((debt) =>
      asOldestFirstDebt({ ...debt, remainingCents: debt.remainingCents - (creditOn.get(debt.saleId) ?? 0) }),
    ),
    paymentCents: offer.moneyCents,
    owedCents: customerDueCents(account.balanceCents),
    reducesDue: !offer.isCheque,
  });
  const paidOn = offer.isCheque ? [creditOn] : [creditOn, centsBySale(money.lines)];
  const later = paidLaterOf(lines, ...paidOn);
  return { debts, creditLines, money, isWaiting: offer.isCheque, awaitingCents, ...later };
}

export function planClearance(
  { debts, balanceCents }: AccountDebts,
  paymentCents: number,
  sale: SaleOfCheque,
): PaymentPlan {
  const money = planChequeClearance(debts.pickable, paymentCents, balanceCents, sale);
  return {
    debts: debtsPayableByPayment(inTurnFor(sale.id, debts.pickable, sale.wasToCome), { cheque: true }),
    creditLines: [],
    money,
    isWaiting: false,
    awaitingCents: debts.awaitingCents,
    ...paidLaterOf(debts.lines, centsBySale(money.lines)),
  };
}

export const centsBySale = (lines: readonly AllocationLine[]): ReadonlyMap<string, number> =>
  new Map(lines.map((line) => [line.saleId, line.amountCents]));

/** What somebody has to agree to before the plan is recorded. */
export function paymentPlanQuestion(
  { money, awaitingCents }: PaymentPlan,
  formatMoney: MoneyFormatter,
  outletName: string,
): string | null {
  if (money.creditCents > 0) return balanceRemainderConfirmMessage(money.creditCents, formatMoney, outletName);
  if (awaitingCents === 0 || money.unallocatedCents === 0) return null;
  const [covered, extra] = [formatMoney(awaitingCents), formatMoney(money.unallocatedCents)];
  return `${covered} is already covered by uncleared cheques. Record the extra ${extra} separately on the account?`;
}

export function paymentPlanBreakdown(plan: PaymentPlan, formatMoney: MoneyFormatter): string {
  const creditOn = centsBySale(plan.creditLines);
  const credit = plan.debts
    .filter((debt) => creditOn.has(debt.saleId))
    .map((debt) => `• ${debtLineTitle(debt)} — ${formatMoney(creditOn.get(debt.saleId) ?? 0)}`);
  return [
    ...(credit.length > 0 ? [`Store credit used: ${formatMoney(sumLines(plan.creditLines))}`, ...credit] : []),
    plan.money.paymentCents > 0
      ? formatPaymentBreakdownPlain(plan.money, formatMoney, { pendingCheque: plan.isWaiting })
      : `Customer still owes: ${formatMoney(plan.money.customerStillOwesCents)}`,
  ].join('\n');
}

/** An order that is paid off looks finished, and its goods may be handed out without leaving the stock. */
export function stillToHandOverText({ debts, creditLines, money, isWaiting }: PaymentPlan): string | null {
  if (isWaiting) return null;
  const [creditOn, moneyOn] = [centsBySale(creditLines), centsBySale(money.lines)];
  const paidOn = ({ saleId }: CustomerDebtLine) => (creditOn.get(saleId) ?? 0) + (moneyOn.get(saleId) ?? 0);
  const isPaidOff = (debt: CustomerDebtLine) =>
    paidOn(debt) > 0 && paidOn(debt) >= debt.remainingCents - debt.unsuppliedCents;
  const orders = debts.filter((debt) => debt.isToCome && isPaidOff(debt));
  return orders.length > 0 ? notHandedOverText(orders) : null;
}

export const notHandedOverText = (orders: readonly CustomerDebtLine[]): string =>
  `Not handed over yet: ${orders.map(debtLineTitle).join(', ')}. “Orders” shows what is left to do.`;

/** For somebody who began the payment from one sale, when older debts took some of it. */
export function paymentPlanNote(plan: PaymentPlan, saleId: string, formatMoney: MoneyFormatter): string | null {
  if (plan.isWaiting) return null;
  const sale = plan.debts.find((debt) => debt.saleId === saleId);
  return paymentFromSaleNote({
    contextSaleId: saleId,
    paymentCents: plan.money.paymentCents,
    debtsOldestFirst: plan.debts,
    applied: plan.money.lines,
    contextRemainingBeforeCents: sale ? sale.remainingCents - sale.unsuppliedCents : 0,
    formatMoney,
  });
}
