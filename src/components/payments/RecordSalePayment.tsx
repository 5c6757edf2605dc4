import { useState } from 'react';
import { Loaded, useLocalData } from '@/components/data';
import { showSuccessToast } from '@/components/overlays/toast';
import { FigureRow } from '@/components/payments/FigureRow';
import { formatAmount } from '@/lib/money';
import { formatShortOrderReference } from '@/lib/orders/order-texts';
import { type PaymentPlan, paymentPlanBreakdown, paymentPlanNote } from '@/lib/receivables/payment-plan';
import { saleNeedsCashMethodSwitch } from '@/lib/sales/payment-methods';
import { trimmedText } from '@/lib/values/words';
import {
  applyServerCashSettlementLocally,
  loadSaleToSettle,
  type SaleToSettle,
  type SettlementResult,
  settleOutstandingSalePayment,
} from '@/services/sales/collect';
import { settleSaleWithCash } from '@/services/sales/online-payments';
import { mayTakeMoney } from '@/services/sales/online-payments/under-way';
import { useAuthStore } from '@/stores/auth-store';
import { askPerson } from './ask-person';
import { Note } from './Note';
import { printFreshPaymentReceipt, printPaidSaleReceipt } from './print-account-receipt';
import { CollectFields } from './record/CollectFields';
import { MayTakePayments } from './record/MayTakePayments';
import { PaymentAllocationPickScreen } from './record/PaymentAllocationPickScreen';
import { useCollectEntry } from './record/use-collect-entry';
import { usePaymentAccount } from './record/use-payment-account';
import { MOMO_PAID_TEXT, WalletSheet } from './record/WalletSheet';
import { StepSheet } from './StepSheet';
import { useAttempt } from './use-attempt';
import { useOutletMoney } from './use-outlet-money';
import { useRunningVisitId } from './use-running-visit';

const TITLE = 'Record payment';

/** Takes money for a sale that isn't paid in full. Null shows nothing. */
export function RecordSalePayment({ saleId, onClose }: { saleId: string | null; onClose(): void }) {
  return saleId ? (
    <MayTakePayments onClose={onClose}>
      <OpenSale key={saleId} saleId={saleId} onClose={onClose} />
    </MayTakePayments>
  ) : null;
}

function OpenSale({ saleId, onClose }: { saleId: string; onClose(): void }) {
  const read = useLocalData(saleId, [], () => loadSaleToSettle(saleId));
  if (read.status === 'loading') return null;
  if (read.data?.outstandingCents) return <RecordSalePaymentForm sale={read.data} onClose={onClose} />;
  return (
    <StepSheet title={TITLE} onBack={onClose}>
      <Loaded from={read} what="this sale">
        {(sale) => <Note>{sale ? 'Nothing is left to collect on this sale.' : 'Sale not found'}</Note>}
      </Loaded>
    </StepSheet>
  );
}

function settledText(result: SettlementResult, amount: string): string {
  if (result.creditTransaction?.type === 'cheque') return 'Cheque recorded — Due unchanged until it clears';
  if (result.fullySettled)
    return result.creditPaymentRecorded ? 'Payment recorded — customer Due updated' : 'Payment confirmed';
  return `Recorded ${amount} on the customer account. Sale stays unpaid until the rest is collected.`;
}

function RecordSalePaymentForm({ sale, onClose }: { sale: SaleToSettle; onClose(): void }) {
  const { id: saleId, customerId, outstandingCents, standsOnAccount } = sale;
  const { storeId, money } = useOutletMoney();
  const recordedBy = useAuthStore((auth) => auth.user?.id);
  const visitId = useRunningVisitId(customerId);
  const [step, setStep] = useState<'collect' | 'allocate' | 'wallet'>('collect');
  const [charge, setCharge] = useState<{ paymentRef: string; cartSessionId: string } | null>(null);
  const { attempt, isBusy, error, setError } = useAttempt();
  const payer = usePaymentAccount(customerId, step !== 'collect', 'Customer account is unavailable.');
  const entry = useCollectEntry({ amountText: formatAmount(outstandingCents), takesCheques: standsOnAccount });
  const { values, amountCents } = entry;
  const notes = trimmedText(values.notes);
  const isCheque = values.tender === 'cheque';
  const isSplit = standsOnAccount && customerId !== null;

  function finish(text: string) {
    showSuccessToast(text);
    onClose();
  }

  /** The server has to call the card or wallet charge off, or the sale could be paid twice. */
  async function switchToCash() {
    if (amountCents < outstandingCents) throw new Error('Enter the full outstanding amount to confirm this payment.');
    const { paymentRef, cartSessionId } = charge ?? {};
    const answer = await settleSaleWithCash(saleId, storeId, notes, paymentRef, cartSessionId, visitId);
    if (!answer.success) throw new Error(answer.message || 'Could not record cash on this sale.');
    await applyServerCashSettlementLocally(saleId, notes);
    finish('Paid in cash — payment method changed to Cash');
    if (values.print) void printPaidSaleReceipt(saleId);
  }

  async function settle(plan?: PaymentPlan) {
    const cheque = {
      cheque_number: values.chequeNumber.trim(),
      bank_code: values.bankCode,
      photo_url: values.photoUrl,
      cheque_date: values.chequeDate,
      due_date: values.dueDate,
    };
    const result = await settleOutstandingSalePayment({
      saleId,
      storeId,
      recordedBy,
      visitId,
      notes,
      amountCents,
      chequeDetails: isCheque ? cheque : null,
      allocationLines: plan?.money.lines,
    });
    finish((plan && paymentPlanNote(plan, saleId, money)) ?? settledText(result, money(result.amountCents)));
    const { creditTransaction: creditTx } = result;
    if (!values.print) return;
    if (!creditTx || !result.customerId) return void printPaidSaleReceipt(saleId);
    void printFreshPaymentReceipt(result.customerId, {
      creditTx,
      breakdownText: plan && paymentPlanBreakdown(plan, money),
    });
  }

  const submit = () =>
    attempt(async () => {
      if (entry.problem) return setError(amountCents === 0 ? 'Enter a valid amount' : entry.problem);
      if (values.tender === 'mobile_money') return setStep('wallet');
      if (!(await mayTakeMoney({ storeId, saleId, customerId }, askPerson))) return;
      if (!isCheque && saleNeedsCashMethodSwitch(sale.paymentMethod)) return switchToCash();
      return isSplit ? setStep('allocate') : settle();
    }, 'Failed to record payment. Please try again.');

  if (step === 'wallet') {
    return (
      <WalletSheet
        amountCents={amountCents}
        saleId={saleId}
        customerId={customerId}
        customerPhone={payer.account?.phone}
        isNamedCustomer={isSplit}
        notes={notes}
        onAttemptCreated={setCharge}
        onPaid={() => finish(MOMO_PAID_TEXT)}
        onCancel={() => setStep('collect')}
      />
    );
  }
  if (step === 'allocate' && payer.account) {
    return (
      <PaymentAllocationPickScreen
        account={payer.account}
        offer={{ moneyCents: amountCents, isCheque, useCredit: false }}
        balanceNote={payer.note}
        onConfirm={settle}
        onCancel={() => setStep('collect')}
      />
    );
  }

  const isWaiting = isSplit && !payer.account;
  const failure = isSplit ? payer.error : null;
  const goOn = isSplit || values.tender === 'mobile_money' ? 'Continue' : 'Confirm payment';
  return (
    <StepSheet
      title={TITLE}
      backTitle="Cancel"
      action={
        failure
          ? { title: 'Retry', onPress: payer.retry }
          : { title: goOn, onPress: submit, loading: isBusy || isWaiting }
      }
      isBusy={isBusy}
      error={failure ?? error}
      onBack={onClose}
    >
      <FigureRow isMain label={`Due on sale #${formatShortOrderReference(saleId)}`} figure={money(outstandingCents)} />
      <Note>{payer.note}</Note>
      <CollectFields entry={entry} disabled={isBusy} onSubmit={() => isWaiting || submit()} />
    </StepSheet>
  );
}
