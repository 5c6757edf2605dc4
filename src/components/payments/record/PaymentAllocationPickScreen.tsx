import { useState } from 'react';
import { Banner } from '@/components/kit';
import { confirm } from '@/components/overlays/alerts';
import { usePlace } from '@/components/place';
import { type PaymentOffer, type PaymentPlan, paymentPlanQuestion, planPayment } from '@/lib/receivables/payment-plan';
import { sumLines } from '@/lib/receivables/settlement';
import type { PaymentAccount } from '@/services/receivables/debtors';
import { refreshCustomerDebtsBeforePayment } from '@/services/sync/pre-payment-refresh';
import { Note } from '../Note';
import { StepSheet } from '../StepSheet';
import { useOutletMoney } from '../use-outlet-money';
import { useWorkWithError } from '../use-work-with-error';
import { PlanPreview } from './PlanPreview';
import { debtsChangedText } from './use-payment-account';

interface PickScreenProps {
  account: PaymentAccount;
  /** Reads the account again, and hands it in here. */
  reread(): Promise<PaymentAccount>;
  offer: PaymentOffer;
  /** From which the payment was begun. */
  saleId?: string;
  balanceNote: string | null;
  /** What it throws is shown here. */
  onConfirm(plan: PaymentPlan): Promise<void>;
  onCancel(): void;
}

/** The last look at how a payment is spread over the customer's debts. */
export function PaymentAllocationPickScreen(props: PickScreenProps) {
  const { account, offer, saleId, balanceNote, onConfirm, onCancel } = props;
  const { money } = useOutletMoney();
  const { name: outletName } = usePlace();
  const { attempt, isBusy, error } = useWorkWithError();
  const [hasChanged, setHasChanged] = useState(false);
  // A cheque is split when it clears, so there is nothing to choose today.
  const mayPick = !offer.isCheque || offer.useCredit;
  // Money for an order that is still to come is meant for that one.
  const isMeant = account.debts.pickable.some((debt) => debt.isToCome && debt.saleId === saleId);
  const [firstIds, setFirstIds] = useState<readonly string[]>(isMeant && saleId ? [saleId] : []);
  const planOf = (debts: PaymentAccount) => planPayment(debts, { ...offer, firstIds });
  const plan = planOf(account);
  const chequeCents = sumLines(account.cheques);
  // One that lies with the bank can't be cancelled any more.
  const mayCancel = account.cheques.some(({ status }) => status === 'pending');
  const hasSpareCheque = !offer.isCheque && mayCancel && chequeCents > plan.money.customerStillOwesCents;
  const confirmTitle = offer.isCheque ? 'Record cheque' : 'Confirm payment';

  function pick(saleId: string) {
    if (!isBusy)
      setFirstIds(firstIds.includes(saleId) ? firstIds.filter((id) => id !== saleId) : [...firstIds, saleId]);
  }
  const save = () =>
    attempt(async () => {
      const question = paymentPlanQuestion(plan, money, outletName);
      if (question && !(await confirm('Record this payment?', question, { confirmText: 'Continue' }))) return;
      // A colleague may have been told of this money too.
      await refreshCustomerDebtsBeforePayment();
      const current = await props.reread();
      const currentPlan = planOf(current);
      // Nobody may be here to look again: the page can close with a customer who was merged into another, and the money is
      // in the person's hand. Somebody who pays for a sale may want that one paid first.
      const isMerged = !saleId && current.id !== account.id;
      if (isMerged || JSON.stringify(currentPlan) === JSON.stringify(plan)) await onConfirm(currentPlan);
      else setHasChanged(true);
    }, 'Payment could not be saved. Try again.');

  return (
    <StepSheet
      title={`Payment from ${account.name}`}
      action={{ title: confirmTitle, onPress: save }}
      isBusy={isBusy}
      error={error}
      onBack={onCancel}
    >
      {hasChanged ? <Banner tone="warning">{debtsChangedText(confirmTitle)}</Banner> : null}
      <Note>{balanceNote}</Note>
      <Note>
        {hasSpareCheque &&
          `The customer’s cheques come to ${money(chequeCents)}, more than is still owed. One that is no longer needed must be cancelled in “Cheques”.`}
      </Note>
      <PlanPreview plan={plan} firstIds={firstIds} onPick={mayPick ? pick : undefined} />
    </StepSheet>
  );
}
