/*
 * Collects what is still owed on one sale, in cash, by cheque or from a wallet, together with a
 * delivery fee where there is one. The sale and its payer are read first, and the form appears
 * only while something is owed. From there a sale on a named customer's account goes through an
 * allocation step, a wallet on a sale that isn't online gets its own sheet, and other payments are
 * recorded straight from the form. The fee is split off from the entered sum before a debt is
 * settled.
 */
import { useState } from 'react';
import { showAlert } from '@/components/overlays/alerts';
import { showSuccessToast } from '@/components/overlays/toast';
import { FigureRow } from '@/components/payments/FigureRow';
import { groupedFieldAmount } from '@/lib/money';
import { formatShortOrderReference } from '@/lib/orders/order-texts';
import { paidLaterNote } from '@/lib/receivables/debt-lines';
import {
  centsBySale,
  notHandedOverText,
  type PaymentPlan,
  paymentPlanBreakdown,
  paymentPlanNote,
  stillToHandOverText,
} from '@/lib/receivables/payment-plan';
import { wholeCents } from '@/lib/sales/cents';
import { deliveryFeeText, NO_PROMPT_MESSAGE } from '@/lib/sales/cod';
import { saleNeedsCashMethodSwitch } from '@/lib/sales/payment-methods';
import { trimmedText } from '@/lib/values/words';
import { noteDeliveryFeeTaken, saveDeliverySettlement } from '@/services/orders/delivery';
import { collectCodPayment } from '@/services/orders/payment';
import { type PaymentAccount, readPaymentAccount } from '@/services/receivables/debtors';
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
import { runningVisitId } from '@/stores/cart';
import { askPerson } from './ask-person';
import { DeliveryFeeTaken } from './DeliveryFeeTaken';
import { Note } from './Note';
import { printFreshPaymentReceipt, printPaidSaleReceipt } from './print-account-receipt';
import { CollectFields } from './record/CollectFields';
import { MayTakePayments } from './record/MayTakePayments';
import { PaymentAllocationPickScreen } from './record/PaymentAllocationPickScreen';
import { type CollectTender, useCollectEntry } from './record/use-collect-entry';
import { useRefreshed } from './record/use-refreshed';
import { MOMO_PAID_TEXT, WalletSheet } from './record/WalletSheet';
import { StepSheet } from './StepSheet';
import { useOutletMoney } from './use-outlet-money';
import { useWorkWithError } from './use-work-with-error';

const TITLE = 'Record payment';
const COLLECT_ALL = 'Enter the full outstanding amount to confirm this payment.';

/** Takes money for a sale that isn't paid in full. Null shows nothing. */
export function RecordSalePayment({ saleId, onClose }: { saleId: string | null; onClose(): void }) {
  // The key mounts everything anew for another sale, so a typed amount, a fee choice or a begun
  // step can't carry over to it.
  return saleId ? (
    <MayTakePayments onClose={onClose}>
      <OpenSale key={saleId} saleId={saleId} onClose={onClose} />
    </MayTakePayments>
  ) : null;
}

function OpenSale({ saleId, onClose }: { saleId: string; onClose(): void }) {
  const { storeId } = useOutletMoney();
  const [step, setStep] = useState<Step>('collect');
  const { data, error, retry, ...refreshed } = useRefreshed(
    `${storeId}:${saleId}`,
    () => loadSaleAndPayer(storeId, saleId),
    { isConfirming: step !== 'collect', failureText: 'This sale could not be read.' },
  );
  if (data?.sale?.outstandingCents)
    return <RecordSalePaymentForm {...{ ...refreshed, ...data, step, setStep, onClose }} sale={data.sale} />;
  const obstacle = data?.sale ? 'Nothing is left to collect on this sale.' : 'Sale not found';
  const again = error ? { title: 'Retry', onPress: retry } : undefined;
  return (
    <StepSheet title={TITLE} action={again} error={error} onBack={onClose}>
      {error ? null : <Note>{data ? obstacle : 'Checking the latest balance…'}</Note>}
    </StepSheet>
  );
}

async function loadSaleAndPayer(storeId: string, saleId: string) {
  const sale = await loadSaleToSettle(saleId);
  // The sale has to be read first because it names the customer. Without one the account is null,
  // and the form has no debts to pick from.
  const account = sale?.customerId ? await readPaymentAccount(storeId, sale.customerId) : null;
  return { sale, account };
}

type Step = 'collect' | 'allocate' | 'wallet';

interface FormProps {
  sale: SaleToSettle;
  account: PaymentAccount | null;
  note: string | null;
  /** Reads the sale and the account again, and hands them in here. */
  reread(): ReturnType<typeof loadSaleAndPayer>;
  step: Step;
  setStep(step: Step): void;
  onClose(): void;
}

function settledText(result: SettlementResult, amount: string): string {
  // The cheque is tested first because it leaves the due unchanged, whatever fullySettled says.
  if (result.creditTransaction?.type === 'cheque') return 'Cheque recorded — Due unchanged until it clears';
  if (result.fullySettled)
    return result.creditPaymentRecorded ? 'Payment recorded — customer Due updated' : 'Payment confirmed';
  return `Recorded ${amount} on the customer account. Sale stays unpaid until the rest is collected.`;
}

function RecordSalePaymentForm({ sale, account, note, reread, step, setStep, onClose }: FormProps) {
  const { id: saleId, customerId, outstandingCents, standsOnAccount, isOnline, deliveryFeeCents } = sale;
  const { storeId, money, currencyCode } = useOutletMoney();
  const recordedBy = useAuthStore((auth) => auth.user?.id);
  // Filled in when the wallet sheet creates an attempt, and kept here after that sheet is left, so
  // that a later switch to cash can name the charge to the server.
  const [charge, setCharge] = useState<{ paymentRef: string; cartSessionId: string } | null>(null);
  const { attempt, isBusy, error, setError } = useWorkWithError();
  const [feeChoice, setFeeChoice] = useState<boolean | null>(null);
  const isSplit = standsOnAccount && customerId !== null;
  // A wallet is prompted for what the sale owes, and a cheque may bounce.
  const mayBringFee = (tender: CollectTender) =>
    deliveryFeeCents > 0 && tender !== 'cheque' && (tender === 'cash' || isOnline);
  // Until somebody chooses, feeChoice is null and the fee is counted in only for cash on a sale
  // paid at the door. A chosen no is false, which ?? keeps, so that default can't overrule it.
  const feeAskedWith = (tender: CollectTender) =>
    mayBringFee(tender) && (feeChoice ?? (tender === 'cash' && sale.isPaidAtTheDoor)) ? deliveryFeeCents : 0;
  const debts = account?.debts.pickable ?? [];
  const debt = debts.find((line) => line.saleId === saleId);
  const { unsuppliedCents = 0, isToCome = false } = debt ?? {};
  // With 40.00 outstanding and 15.00 of it for goods not supplied, this is 25.00. A sale that
  // isn't among the pickable debts counts as fully supplied.
  const suppliedCents = wholeCents(outstandingCents - unsuppliedCents);
  // Of a smaller sum older debts take their part first, which leaves this sale asking again, unless its goods are to come.
  const askedCents = isSplit && (isToCome || debts.length === 1) ? suppliedCents : outstandingCents;
  const entry = useCollectEntry({
    proposal: (tender) => groupedFieldAmount(askedCents + feeAskedWith(tender), currencyCode),
    takesCheques: standsOnAccount,
  });
  const { values, amountCents } = entry;
  const notes = trimmedText(values.notes);
  const isCheque = values.tender === 'cheque';
  const isWallet = values.tender === 'mobile_money';
  // What is more than a debt on an account stays there.
  const isChangeGiven = values.tender === 'cash' && !standsOnAccount;
  const debtSums = [askedCents, outstandingCents];
  // The sum must match exactly: with 30.00 owed and a 5.00 fee, 35.00 has the fee in it and 34.00
  // hasn't. Where there is no fee this matches the bare debt, which changes nothing because
  // feeAskedWith gives 0.
  const isWithFee = debtSums.some((cents) => cents + deliveryFeeCents === amountCents);
  // Any other sum than a debt, with or without its fee, is all meant for the account.
  const isAllForAccount = standsOnAccount && !isWithFee && ![0, ...debtSums].includes(amountCents);
  // Off account, debt plus fee is enough, and so is anything above it, since the excess of a cash
  // payment goes back as change.
  const hasFeeIn = standsOnAccount ? isWithFee : amountCents >= outstandingCents + deliveryFeeCents;
  const entered = { cents: amountCents, isFeeTaken: hasFeeIn && feeAskedWith(values.tender) > 0 };
  // What was handed over stays what it was, also when the sale turns out to owe less.
  const [handedOver, setHandedOver] = useState(entered);
  // The entered figures are worked out again whenever the sale is reread, so the allocation step
  // goes by the copy that submit stored.
  const taken = step === 'allocate' ? handedOver : entered;
  const feeCents = taken.isFeeTaken ? deliveryFeeCents : 0;
  const paidCents = taken.cents - feeCents;
  // A 50.00 note for 30.00 owed and a 5.00 fee leaves 45.00 in paidCents and 15.00 as change. With
  // the fee declined the change is 20.00.
  const changeCents = isChangeGiven ? wholeCents(paidCents - outstandingCents) : 0;

  function chooseFee(isTaken: boolean) {
    setFeeChoice(isTaken);
    // The amount follows, but for a large note that change is given of.
    if (standsOnAccount || !hasFeeIn) entry.change({ amountText: undefined });
  }

  async function finish(text: string, toHandOverText?: string | null) {
    // The recording functions below call this after their own write, so a failed payment leaves
    // the fee unnoted. When paidCents is 0, submit has already marked the fee collected and it
    // isn't noted again.
    if (feeCents > 0 && paidCents > 0) await noteDeliveryFeeTaken(saleId);
    onClose();
    if (!toHandOverText) return showSuccessToast(text);
    showAlert('Payment recorded', `${text}\n\n${toHandOverText}`, [{ text: 'Done', style: 'cancel' }]);
  }

  /** The server has to call the card or wallet charge off, or the sale could be paid twice. */
  async function switchToCash() {
    // The server call carries no amount, so a part payment can't be expressed and is refused
    // before anything is sent.
    if (amountCents < outstandingCents) throw new Error(COLLECT_ALL);
    const { paymentRef, cartSessionId } = charge ?? {};
    const visitId = runningVisitId(customerId);
    const answer = await settleSaleWithCash(saleId, storeId, notes, paymentRef, cartSessionId, visitId);
    if (!answer.success) throw new Error(answer.message || 'Could not record cash on this sale.');
    // This waits for the server's yes, or the device would show a sale as paid in cash that the
    // server had refused.
    await applyServerCashSettlementLocally(saleId, notes);
    await finish('Paid in cash — payment method changed to Cash');
    if (values.print) void printPaidSaleReceipt(saleId);
  }

  async function collectOnline() {
    if (amountCents < outstandingCents) throw new Error(COLLECT_ALL);
    const tender = isWallet ? 'mobile_money' : 'cash';
    const expectedOwedCents = outstandingCents;
    await collectCodPayment({ saleId, storeId, isPos: false, tender, expectedOwedCents, actorId: recordedBy });
    await finish('Payment confirmed');
    if (values.print) void printPaidSaleReceipt(saleId);
  }

  // Runs with a plan when the allocation step confirms, and without one when record calls it for a
  // sale that isn't split. Both send paidCents, which leaves the fee out of the debt.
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
      notes,
      amountCents: paidCents,
      shownCents: outstandingCents,
      chequeDetails: isCheque ? cheque : null,
      allocationLines: plan?.money.lines,
    });
    const onThisSale = plan ? (centsBySale(plan.money.lines).get(saleId) ?? 0) : 0;
    // The sale also counts as settled once the goods that came are paid: with 40.00 outstanding
    // and 15.00 of it unsupplied, 25.00 in the plan is enough.
    const fullySettled = result.fullySettled || onThisSale >= suppliedCents;
    const text =
      (plan && paymentPlanNote(plan, saleId, money)) ??
      settledText({ ...result, fullySettled }, money(result.amountCents));
    await finish(text, plan && stillToHandOverText(plan));
    const { creditTransaction: creditTx } = result;
    if (!values.print) return;
    if (!creditTx || !result.customerId) return void printPaidSaleReceipt(saleId);
    // What was handed over has the fee in it, and the account hasn't.
    const fee = feeCents > 0 && `Delivery fee received: ${money(feeCents)}`;
    const breakdownText = [fee, plan && paymentPlanBreakdown(plan, money)].filter(Boolean).join('\n');
    void printFreshPaymentReceipt(result.customerId, { creditTx, breakdownText });
  }

  async function record() {
    if (isOnline) return collectOnline();
    return saleNeedsCashMethodSwitch(sale.paymentMethod) ? switchToCash() : settle();
  }

  const submit = () =>
    attempt(async () => {
      if (entry.problem) return setError(amountCents === 0 ? 'Enter a valid amount' : entry.problem);
      // This step changes before mayTakeMoney is reached, so that question isn't asked here for a
      // wallet.
      if (isWallet && !isOnline) return setStep('wallet');
      if (!(await mayTakeMoney({ storeId, saleId, customerId }, askPerson))) return;
      // Reached when the sale's goods are all still to come: askedCents is 0, a 5.00 fee is the
      // whole proposal, and nothing is left over for the debt.
      if (entered.isFeeTaken && paidCents === 0) {
        // The goods that came are paid.
        await saveDeliverySettlement(saleId, 'store_collect', { markCollected: true });
        if (values.print) void printPaidSaleReceipt(saleId);
        return finish('Delivery fee marked collected', debt?.isToCome ? notHandedOverText([debt]) : null);
      }
      if (isSplit) {
        // Stored before the step changes, because the allocation step reads handedOver. No payment
        // is written yet; settle does that once the plan is confirmed.
        setHandedOver(entered);
        return setStep('allocate');
      }
      // The form gets the fresh sale before the failure is shown, and throwing it again hands it
      // on to attempt.
      await record().catch(async (failure) => {
        // It may owe something else by now.
        await reread();
        throw failure;
      });
    }, 'Failed to record payment. Please try again.');

  if (step === 'wallet') {
    return (
      <WalletSheet
        amountCents={amountCents}
        saleId={saleId}
        customerId={customerId}
        customerPhone={account?.phone}
        isNamedCustomer={isSplit}
        notes={notes}
        onAttemptCreated={setCharge}
        onPaid={() => finish(MOMO_PAID_TEXT)}
        onCancel={() => setStep('collect')}
      />
    );
  }
  // Without an account this falls through to the form. The offer is made from the stored sum, so a
  // debt that shrinks meanwhile leaves more over for the customer and doesn't lower what was
  // received.
  if (step === 'allocate' && account) {
    return (
      <PaymentAllocationPickScreen
        account={account}
        reread={async () => (await reread()).account ?? account}
        offer={{ moneyCents: paidCents, isCheque, useCredit: false }}
        saleId={saleId}
        balanceNote={[note, feeCents > 0 && deliveryFeeText(money, feeCents, 0)].filter(Boolean).join(' ')}
        onConfirm={settle}
        onCancel={() => setStep('collect')}
      />
    );
  }

  const goOn = isSplit || (isWallet && !isOnline) ? 'Continue' : 'Confirm payment';
  return (
    <StepSheet
      title={TITLE}
      backTitle="Cancel"
      action={{ title: goOn, onPress: submit }}
      isBusy={isBusy}
      error={error}
      holds={entry.holds}
      onBack={onClose}
    >
      <FigureRow isMain label={`Due on sale #${formatShortOrderReference(saleId)}`} figure={money(outstandingCents)} />
      <Note>{paidLaterNote({ unfinishedCents: 0, unsuppliedCents }, outstandingCents, money)}</Note>
      {deliveryFeeCents > 0 ? (
        <Note>{deliveryFeeText(money, deliveryFeeCents, sale.isPaidAtTheDoor ? askedCents : 0)}</Note>
      ) : null}
      <Note>{note}</Note>
      <CollectFields entry={entry} disabled={isBusy} onSubmit={submit}>
        {isWallet && isOnline ? <Note>{NO_PROMPT_MESSAGE}</Note> : null}
        {mayBringFee(values.tender) ? (
          <DeliveryFeeTaken taken={feeCents > 0} disabled={isBusy || isAllForAccount} onChange={chooseFee} />
        ) : null}
        {changeCents > 0 ? <FigureRow isMain label="Change" figure={money(changeCents)} /> : null}
      </CollectFields>
    </StepSheet>
  );
}
