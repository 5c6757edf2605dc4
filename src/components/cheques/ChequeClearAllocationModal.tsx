import { useState } from 'react';
import { ActivityIndicator } from 'react-native';
import { Banner } from '@/components/kit';
import { confirm, showAlert } from '@/components/overlays/alerts';
import { showSuccessToast } from '@/components/overlays/toast';
import { Note } from '@/components/payments/Note';
import { PlanPreview } from '@/components/payments/record/PlanPreview';
import { debtsChangedText, usePaymentAccount } from '@/components/payments/record/use-payment-account';
import { StepSheet } from '@/components/payments/StepSheet';
import { useOutletMoney } from '@/components/payments/use-outlet-money';
import { useWorkWithError } from '@/components/payments/use-work-with-error';
import { usePlace } from '@/components/place';
import { ChequeClearPlanChangedError, chequeClearPlanFingerprint } from '@/lib/receivables/cheque-clear-plan';
import { chequePresentationAttempt, saleOfCheque } from '@/lib/receivables/cheque-details';
import {
  type PaymentPlan,
  paymentPlanQuestion,
  planClearance,
  stillToHandOverText,
} from '@/lib/receivables/payment-plan';
import { updateChequeStatus } from '@/services/receivables';
import { refreshCustomerDebtsBeforePayment } from '@/services/sync/pre-payment-refresh';
import type { ChequeDialogProps } from './ChequeCorrections';

const CONFIRM = 'Confirm clearance';

/** Shows what the cheque's money will pay, and clears it only while that still holds. */
export function ChequeClearAllocationModal({ cheque, rights, onClose }: ChequeDialogProps) {
  const { id, storeId, customerId, amountCents } = cheque;
  const { money } = useOutletMoney();
  const { name: outletName } = usePlace();
  const [attemptId] = useState(chequePresentationAttempt(cheque.chequeDetails));
  const [hasChanged, setHasChanged] = useState(false);
  const { attempt, isBusy, error } = useWorkWithError();
  const payer = usePaymentAccount(customerId, isBusy, 'Could not load this customer.', true);
  const plan =
    payer.account &&
    planClearance(payer.account, amountCents, saleOfCheque(cheque.transactionId, cheque.chequeDetails));

  async function clear(shown: PaymentPlan) {
    const question = paymentPlanQuestion(shown, money, outletName);
    if (question && !(await confirm('Clear this cheque?', question, { confirmText: 'Continue' }))) return;
    await refreshCustomerDebtsBeforePayment();
    const fingerprint = chequeClearPlanFingerprint(shown.money);
    try {
      await updateChequeStatus(id, 'cleared', rights.actor(), { storeId, customerId, fingerprint, attemptId });
    } catch (failure) {
      if (!(failure instanceof ChequeClearPlanChangedError)) throw failure;
      await payer.reread();
      return setHasChanged(true);
    }
    onClose();
    const toHandOverText = stillToHandOverText(shown);
    if (!toHandOverText) return showSuccessToast('Cheque cleared');
    showAlert('Cheque cleared', toHandOverText, [{ text: 'Done', style: 'cancel' }]);
  }

  const confirmation = {
    title: CONFIRM,
    disabled: !plan,
    onPress: () => plan && attempt(() => clear(plan), 'Could not verify debts before clearance.'),
  };
  return (
    <StepSheet
      title={`Clear cheque from ${cheque.customerName}`}
      action={payer.error ? { title: 'Retry', onPress: payer.retry } : confirmation}
      isBusy={isBusy}
      error={payer.error ?? error}
      onBack={onClose}
    >
      {hasChanged ? <Banner tone="warning">{debtsChangedText(CONFIRM)}</Banner> : null}
      {attemptId ? <Note>This cheque was presented again. It pays what is open today.</Note> : null}
      <Note>{payer.note}</Note>
      {plan ? <PlanPreview plan={plan} /> : null}
      {plan || payer.error ? null : (
        <>
          <Note>Loading debts…</Note>
          <ActivityIndicator accessibilityLabel="Loading debts" />
        </>
      )}
    </StepSheet>
  );
}
