/*
 * Works out which debts a cheque pays, both for a clearance that somebody is about to confirm and
 * for cheques that still wait. Waiting cheques run through the same planning as a real clearance,
 * so the two views agree on who pays what. The fingerprint sorts its lines by sale, so two plans
 * that pay the same amounts compare equal whatever their order. Nothing here writes: callers get a
 * plan, a split of the debts, or an error.
 */
import {
  applyPaymentOldestFirst,
  customerOwedCentsForPayment,
  debtsPayableByPayment,
  type OldestFirstPaymentPlan,
  totalUnpaidOrderRemainingCents,
} from '@/lib/sales/allocation/oldest-first';
import { signedCents } from '@/lib/sales/cents';
import { compareText } from '@/lib/text/compare-text';
import type { SaleOfCheque } from './cheque-details';
import {
  asOldestFirstDebt,
  type CustomerDebtLine,
  type CustomerDebtLines,
  inTurnFor,
  type PaidLater,
  paidLaterCentsOf,
  waitingLine,
} from './debt-lines';

// A cheque pays the debts that are open when it clears, not those of the day on which it was taken.

export type ChequeClearPlan = OldestFirstPaymentPlan;

export function planChequeClearance(
  open: readonly CustomerDebtLine[],
  paymentCents: number,
  dueCents: number | null | undefined,
  sale?: SaleOfCheque,
): ChequeClearPlan {
  // The turn is set before the payable debts are picked, because the payment later runs through
  // them in this order.
  const debts = debtsPayableByPayment(inTurnFor(sale?.id, open, sale?.wasToCome), { cheque: true }).map(
    asOldestFirstDebt,
  );
  const debtRemainingCents = totalUnpaidOrderRemainingCents(debts);
  const owedCents = customerOwedCentsForPayment({ dueCents, debtRemainingCents, trustZero: true });
  return applyPaymentOldestFirst({ debts, paymentCents, owedCents });
}

export interface WaitingCheque {
  cents: number;
  sale: SaleOfCheque;
}

export interface DebtsBesideCheques extends PaidLater {
  owed: CustomerDebtLine[];
  /** Nobody is asked for these: a cheque is to pay them. */
  awaiting: CustomerDebtLine[];
}

/** Each cheque covers what it would pay if it cleared now. */
export function debtsBesideCheques(
  { owed, lines, unfinishedCents, unsuppliedCents }: CustomerDebtLines,
  cheques: readonly WaitingCheque[],
): DebtsBesideCheques {
  // Cents covered so far for each sale, by all the cheques already handled.
  const coveredOn = new Map<string, number>();
  const coveredCents = ({ saleId }: CustomerDebtLine) => coveredOn.get(saleId) ?? 0;
  for (const { cents, sale } of cheques) {
    // Every cheque sees the debts less what earlier ones cover, so no cent is covered twice. With
    // debts of 5000 and 3000 paid in that order, a cheque of 6000 covers 5000 and 1000; a next one
    // of 1000 finds 0 and 2000 open and takes 1000 of the second debt.
    const open = owed.map((debt) => ({ ...debt, remainingCents: debt.remainingCents - coveredCents(debt) }));
    for (const { saleId, amountCents } of planChequeClearance(open, cents, null, sale).lines)
      coveredOn.set(saleId, (coveredOn.get(saleId) ?? 0) + amountCents);
  }
  // What nobody asks for today anyway keeps its name.
  const waitingCents = (debt: CustomerDebtLine) =>
    Math.min(coveredCents(debt), debt.remainingCents - paidLaterCentsOf([debt]));
  // Each debt is split and not reduced: what leaves "owed" turns up in "awaiting". Of 5000 with
  // 2000 to be paid later, a cover of 4000 moves only 3000, and 2000 stays owed. A debt that is
  // covered in full remains in "owed" with 0.
  return {
    owed: owed.map((debt) => ({ ...debt, remainingCents: debt.remainingCents - waitingCents(debt) })),
    awaiting: [
      ...lines.filter((line) => !line.pickable),
      ...owed.map((debt) => waitingLine(debt, debt.saleId, waitingCents(debt), 0)),
    ],
    unfinishedCents,
    unsuppliedCents,
  };
}

/** What a person confirms of a plan. */
export const chequeClearPlanFingerprint = (
  plan: Pick<ChequeClearPlan, 'lines' | 'creditCents' | 'customerStillOwesCents'>,
): string =>
  JSON.stringify({
    lines: plan.lines
      .map(({ saleId, amountCents }) => ({ saleId, amountCents: signedCents(amountCents) }))
      .sort((a, b) => compareText(a.saleId, b.saleId)),
    creditCents: signedCents(plan.creditCents),
    customerStillOwesCents: signedCents(plan.customerStillOwesCents),
  });

/**
 * Carries the new due, so that the caller can build a fresh preview instead of clearing against
 * amounts that nobody confirmed.
 */
export class ChequeClearPlanChangedError extends Error {
  override name = 'ChequeClearPlanChangedError';

  /** The due from which to preview again. */
  constructor(readonly dueCents: number) {
    super('Debts changed since this preview. Review the updated breakdown, then confirm clearance again.');
  }
}

export function assertChequeClearScope(
  row: { type: string | null; store_id: string | null; customer_id: string | null } | null,
  storeId: string,
  customerId: string,
): void {
  // A null row already fails the first test, so the later ones can read its fields. The message is
  // the same for every mismatch and doesn't reveal that the cheque exists elsewhere.
  if (row?.type !== 'cheque' || row.store_id !== storeId || row.customer_id !== customerId) {
    throw new Error('Cheque not found for this customer and outlet.');
  }
}
