import { asOldestFirstDebt } from '@/lib/receivables/debt-lines';
import {
  applyPaymentOldestFirst,
  customerOwedCentsForPayment,
  debtsPayableByPayment,
  type OldestFirstPaymentPlan,
  totalUnpaidOrderRemainingCents,
} from '@/lib/sales/allocation/oldest-first';
import { computeChequeClearAllocation } from './cheques/clearance';
import { listCustomerDebtLines } from './debt-lines';

/** A payment from the record-payment form: store credit, money, or both. */
export interface RecordedPayment {
  customerName: string;
  balanceCents: number;
  creditBudgetCents: number;
  moneyCents: number;
  tenderLabel: string;
  /** False for a cheque. */
  moneyMovesBalance: boolean;
  includeCoveredForCredit?: boolean;
}

export interface PaymentToSpread {
  storeId: string;
  customerId: string;
  paymentCents: number;
  /** The customer's balance. */
  dueCents: number;
  allocationPurpose?: 'cheque_clear';
  recordPayment?: RecordedPayment;
}

export interface AllocationPreview {
  plan: OldestFirstPaymentPlan;
  /** The money is a cheque that waits for clearance. */
  isPendingCheque: boolean;
  /** The debt that uncleared cheques cover already. */
  awaitingCents: number;
}

/** How a payment or a clearing cheque would be spread over the customer's debts, oldest first. */
export async function previewAllocation(payment: PaymentToSpread): Promise<AllocationPreview> {
  const { storeId, customerId, dueCents, recordPayment } = payment;
  const { pickable, awaitingCents } = await listCustomerDebtLines(storeId, customerId, {
    includeCoveredForCredit: recordPayment?.includeCoveredForCredit,
  });
  if (payment.allocationPurpose === 'cheque_clear') {
    // The cheque that is being cleared is itself among the uncleared ones.
    const others = Math.max(0, awaitingCents - payment.paymentCents);
    const plan = await computeChequeClearAllocation(payment);
    return { plan, isPendingCheque: false, awaitingCents: others };
  }

  const creditCents = recordPayment?.creditBudgetCents ?? 0;
  const isPendingCheque = recordPayment?.moneyMovesBalance === false && recordPayment.moneyCents > 0;
  const debts = debtsPayableByPayment(pickable, { cheque: isPendingCheque }).map(asOldestFirstDebt);
  const debtRemainingCents = totalUnpaidOrderRemainingCents(debts);
  const plan = applyPaymentOldestFirst({
    debts,
    paymentCents: creditCents + (recordPayment?.moneyCents ?? payment.paymentCents),
    // The balance has the store credit taken off already.
    owedCents: customerOwedCentsForPayment({ debtRemainingCents, dueCents: dueCents + creditCents }),
    reducesDue: !isPendingCheque,
  });
  return { plan, isPendingCheque, awaitingCents };
}
