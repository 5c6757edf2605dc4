import { useState } from 'react';
import { confirm } from '@/components/overlays/alerts';
import { type PaymentOffer, type PaymentPlan, paymentPlanQuestion, planPayment } from '@/lib/receivables/payment-plan';
import type { PaymentAccount } from '@/services/receivables/debtors';
import { Note } from '../Note';
import { StepSheet } from '../StepSheet';
import { useAttempt } from '../use-attempt';
import { useOutletMoney } from '../use-outlet-money';
import { PlanPreview } from './PlanPreview';

interface PickScreenProps {
  account: PaymentAccount;
  offer: PaymentOffer;
  balanceNote: string | null;
  /** What it throws is shown here. */
  onConfirm(plan: PaymentPlan): Promise<void>;
  onCancel(): void;
}

/** The last look at how a payment is spread over the customer's debts. */
export function PaymentAllocationPickScreen({ account, offer, balanceNote, onConfirm, onCancel }: PickScreenProps) {
  const { money } = useOutletMoney();
  const { attempt, isBusy, error } = useAttempt();
  const [firstIds, setFirstIds] = useState<readonly string[]>([]);
  const plan = planPayment(account, { ...offer, firstIds });
  // A cheque is split when it clears, so there is nothing to choose today.
  const mayPick = !offer.isCheque || offer.useCredit;

  function pick(saleId: string) {
    if (!isBusy)
      setFirstIds(firstIds.includes(saleId) ? firstIds.filter((id) => id !== saleId) : [...firstIds, saleId]);
  }
  const save = () =>
    attempt(async () => {
      const question = paymentPlanQuestion(plan, money);
      if (!question || (await confirm('Record this payment?', question, { confirmText: 'Continue' })))
        await onConfirm(plan);
    }, 'Payment could not be saved. Try again.');

  return (
    <StepSheet
      title={`Payment from ${account.name}`}
      action={{ title: offer.isCheque ? 'Record cheque' : 'Confirm payment', onPress: save }}
      isBusy={isBusy}
      error={error}
      onBack={onCancel}
    >
      <Note>{balanceNote}</Note>
      <PlanPreview plan={plan} firstIds={firstIds} onPick={mayPick ? pick : undefined} />
    </StepSheet>
  );
}
