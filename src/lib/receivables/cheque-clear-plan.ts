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
import { asOldestFirstDebt, type CustomerDebtLine, inTurnFor } from './debt-lines';

// A cheque pays the debts that are open when it clears, not those of the day on which it was taken.

export type ChequeClearPlan = OldestFirstPaymentPlan;

export function planChequeClearance(
  open: readonly CustomerDebtLine[],
  paymentCents: number,
  dueCents: number | null | undefined,
  sale?: SaleOfCheque,
): ChequeClearPlan {
  const debts = debtsPayableByPayment(inTurnFor(sale?.id, open, sale?.wasToCome), { cheque: true }).map(
    asOldestFirstDebt,
  );
  const debtRemainingCents = totalUnpaidOrderRemainingCents(debts);
  const owedCents = customerOwedCentsForPayment({ dueCents, debtRemainingCents, trustZero: true });
  return applyPaymentOldestFirst({ debts, paymentCents, owedCents });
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
  if (row?.type !== 'cheque' || row.store_id !== storeId || row.customer_id !== customerId) {
    throw new Error('Cheque not found for this customer and outlet.');
  }
}
