/*
 * Takes a previewed allocation to the point where the host records it. An unusual plan is put to
 * the person first, then a cheque clearance is worked out again from refreshed debts, and only
 * then does the host's onConfirm get the lines and their text. What stops it comes back as a
 * message, with the new due where the preview has to be remade.
 */
import { confirm } from '@/components/overlays/alerts';
import { showWarningToast } from '@/components/overlays/toast';
import { formatCurrency } from '@/lib/money';
import { ChequeClearPlanChangedError, chequeClearPlanFingerprint } from '@/lib/receivables/cheque-clear-plan';
import { balanceRemainderConfirmMessage } from '@/lib/receivables/customer-due';
import { formatPaymentBreakdownPlain } from '@/lib/sales/allocation/breakdown-text';
import type { AllocationLine } from '@/lib/sales/allocation/oldest-first';
import { messageOr } from '@/lib/values/error-message';
import { customerService } from '@/services/customers';
import { computeChequeClearAllocation } from '@/services/receivables';
import type { AllocationPreview, PaymentToSpread } from '@/services/receivables/allocation-preview';
import { refreshCustomerDebtsBeforePayment } from '@/services/sync/pre-payment-refresh';

const DEBTS_CHANGED =
  'Debts changed since this preview — another payment or sync updated the account. Review the updated breakdown, then tap Confirm clearance again.';

export interface ConfirmedAllocation {
  lines: AllocationLine[];
  breakdownText: string;
  /** Only a payment that was begun from one sale has one. */
  contextNote: string | null;
  chequeClearFingerprint?: string;
}

export interface AllocationHost extends PaymentToSpread {
  currencyCode: string;
  /** What it throws is shown. */
  onConfirm(allocation: ConfirmedAllocation): void | Promise<void>;
}

/** Why nothing was written. With `dueCents` the preview is made anew from that. */
export interface AllocationStop {
  message: string;
  dueCents?: number;
}

/** Asks what is unusual, tests a clearance against the newest debts, and hands the plan on. Never fails. */
export async function confirmAllocation(
  host: AllocationHost,
  preview: AllocationPreview,
): Promise<AllocationStop | null> {
  const { plan, isPendingCheque } = preview;
  const money = (cents: number) => formatCurrency(cents, host.currencyCode);
  const question = questionOn(preview, money);
  // A declined question gives null, as a recorded payment does: null means that there is no
  // message to show, not that something was written.
  if (question && !(await confirm('Record this payment?', question, { confirmText: 'Continue' }))) return null;
  if (host.recordPayment && host.recordPayment.creditBudgetCents <= 0 && host.recordPayment.moneyCents <= 0) {
    showWarningToast('Nothing to record');
    return null;
  }

  const fingerprint = host.allocationPurpose === 'cheque_clear' ? chequeClearPlanFingerprint(plan) : undefined;
  // This comes after the question, so debts that change while the person is deciding are noticed
  // too. Other purposes have no fingerprint and skip it.
  const stop = fingerprint ? await recheckClearance(host, fingerprint) : null;
  if (stop) return stop;
  try {
    const breakdownText = formatPaymentBreakdownPlain(plan, money, { pendingCheque: isPendingCheque });
    await host.onConfirm({ lines: plan.lines, breakdownText, contextNote: null, chequeClearFingerprint: fingerprint });
    return null;
  } catch (error) {
    // The debts can still change between the recheck and the write. The due from this error lets
    // the preview be made anew, which an ordinary failure doesn't ask for.
    if (error instanceof ChequeClearPlanChangedError) return { message: error.message, dueCents: error.dueCents };
    return { message: messageOr(error, 'Payment could not be saved. Try again.') };
  }
}

function questionOn({ plan, isPendingCheque, awaitingCents }: AllocationPreview, money: (cents: number) => string) {
  // Credit is asked about first, and a plan gets one question at most. A pending cheque skips this
  // one but can still meet the next.
  if (plan.creditCents > 0 && !isPendingCheque) return balanceRemainderConfirmMessage(plan.creditCents);
  if (awaitingCents <= 0 || plan.unallocatedCents <= 0) return null;
  return `${money(awaitingCents)} is already covered by uncleared cheques. Record the extra ${money(plan.unallocatedCents)} separately on the account?`;
}

async function recheckClearance(cheque: PaymentToSpread, shown: string): Promise<AllocationStop | null> {
  try {
    // The order matters: the refresh brings in the newest debts, the due is read from them, and
    // the plan is computed from that due. A customer who isn't found counts as owing 0.
    await refreshCustomerDebtsBeforePayment();
    const dueCents = (await customerService.getCustomerById(cheque.customerId))?.credit_balance_cents ?? 0;
    const plan = await computeChequeClearAllocation({ ...cheque, dueCents });
    return chequeClearPlanFingerprint(plan) === shown ? null : { message: DEBTS_CHANGED, dueCents };
  } catch (error) {
    return { message: messageOr(error, 'Could not verify debts before clearance.') };
  }
}
