/*
 * Takes a payment for a customer's account in two steps. First the tender, the amount and the use
 * of store credit are entered beside the current balance. Then `isCollected` switches to the
 * wallet sheet for mobile money, or to the preview of the allocation for other tenders, which
 * calls `save` with the plan to record. Cancelling the second step only switches back, and since
 * the input is held here it is still there. Either path ends in `onSaved`.
 */
import { useState } from 'react';
import { PendingChequeNotice } from '@/components/cheques/PendingChequeNotice';
import { CheckRow } from '@/components/kit/CheckRow';
import { FigureRow } from '@/components/payments/FigureRow';
import type { CreditTransactionRow } from '@/db/schema/rows';
import { nowIso } from '@/lib/dates/time';
import { newId } from '@/lib/ids';
import { receivedChequeDetails } from '@/lib/payments/collect-input';
import { customerBalancePillLabel } from '@/lib/receivables/customer-due';
import { paidLaterNote } from '@/lib/receivables/debt-lines';
import {
  type PaymentPlan,
  paymentPlanBreakdown,
  planPayment,
  stillToHandOverText,
  storeCreditBudgetCents,
} from '@/lib/receivables/payment-plan';
import { recordCustomerSettlement } from '@/services/receivables';
import { mayTakeMoney } from '@/services/sales/online-payments/under-way';
import { useAuthStore } from '@/stores/auth-store';
import { askPerson } from '../ask-person';
import { Note } from '../Note';
import { StepSheet } from '../StepSheet';
import { useOutletMoney } from '../use-outlet-money';
import { useWorkWithError } from '../use-work-with-error';
import { CollectFields } from './CollectFields';
import { PaymentAllocationPickScreen } from './PaymentAllocationPickScreen';
import { type CollectTender, useCollectEntry } from './use-collect-entry';
import { usePaymentAccount } from './use-payment-account';
import { WalletSheet } from './WalletSheet';

export interface RecordPaymentSaved {
  /**
   * Here it is “payment” also when only store credit paid, since without an amount nothing counts
   * as a cheque.
   */
  type: 'payment' | 'cheque' | 'mobile_money';
  /** None where only store credit paid, or where the server wrote it. */
  creditTx: CreditTransactionRow | null;
  /**
   * False for mobile money, whatever the entry holds.
   */
  print: boolean;
  /**
   * The money alone. Store credit that was used is not in it, so it can be 0.
   */
  amountCents: number;
  breakdownText: string | null;
  /** For the person at the till alone. */
  toHandOverText?: string | null;
}

export interface RecordCustomerPaymentFormProps {
  customerId: string;
  customerName?: string | null;
  visitId?: string | null;
  preferredTender?: CollectTender;
  onCancel(): void;
  onSaved(saved: RecordPaymentSaved): void;
}

/** Money that a customer brings for their account. One opening records one payment, however often it is saved. */
export function RecordCustomerPaymentForm(props: RecordCustomerPaymentFormProps) {
  const { customerId, visitId, onCancel, onSaved } = props;
  const { storeId, currencyCode, money } = useOutletMoney();
  const recordedBy = useAuthStore((auth) => auth.user?.id);
  // React calls newId once, when the form opens. A key made inside `save` would differ on each
  // try, and a retry after a lost answer could record the money twice.
  const [idempotencyKey] = useState(newId);
  const [isCollected, setIsCollected] = useState(false);
  // Null until the person touches the box. Up to then the default follows the balance, even when
  // that is read anew.
  const [creditChoice, setCreditChoice] = useState<boolean | null>(null);
  // Keeps the problem with the input off the screen until somebody has tried to go on.
  const [wasRefused, setWasRefused] = useState(false);
  const { account, reread, note, error, retry } = usePaymentAccount(
    customerId,
    isCollected,
    'Customer account is unavailable.',
  );
  const entry = useCollectEntry({ tender: props.preferredTender });
  const { values, amountCents } = entry;
  const { attempt, isBusy, error: failure } = useWorkWithError();

  const isWallet = values.tender === 'mobile_money';
  // Needs an amount, so a cheque tender left at 0 is treated as a payment from store credit alone.
  const isCheque = values.tender === 'cheque' && amountCents > 0;
  const budgetCents = account && !isWallet ? storeCreditBudgetCents(account) : 0;
  // Ticked by itself only while the customer is in credit: at -5000 it starts on, at 2000 owed it
  // starts off but can be chosen. Without a budget it is off, whatever was chosen before.
  const useCredit = budgetCents > 0 && (creditChoice ?? (account?.balanceCents ?? 0) < 0);
  // An empty amount is a mistake only when no store credit is used; otherwise the credit is the
  // payment.
  const problem = amountCents === 0 && useCredit ? null : entry.problem;

  const goOn = () =>
    attempt(async () => {
      // Set anew on each press, so an error goes away once the input is put right.
      setWasRefused(problem !== null);
      const isAsked = !isWallet && problem === null;
      // Asked before the money is shown as collected. On a no the form stays at this step with its
      // input. Mobile money skips the question here.
      if (isAsked && !(await mayTakeMoney({ storeId, customerId }, askPerson))) return;
      setIsCollected(problem === null);
    }, 'Please try again.');

  // Runs inside the preview's own attempt, so what it throws is shown there and the preview stays
  // open for another try. `onSaved` is reached only after the settlement was recorded.
  async function save(plan: PaymentPlan) {
    const type = isCheque ? 'cheque' : 'payment';
    const chequeDetails = isCheque ? receivedChequeDetails(values, amountCents, nowIso()) : null;
    // Store credit and money go in one call under one key, so a retry repeats both together.
    const { moneyTx } = await recordCustomerSettlement({
      customerId,
      storeId,
      idempotencyKey,
      recordedBy,
      visitId,
      userNotes: values.notes,
      creditLines: plan.creditLines,
      money: { amountCents, type, chequeDetails, lines: plan.money.lines },
    });
    onSaved({
      type,
      creditTx: moneyTx,
      print: values.print,
      amountCents,
      breakdownText: paymentPlanBreakdown(plan, money),
      toHandOverText: stillToHandOverText(plan),
    });
  }

  // Waits for the account too, because both second steps are drawn from it.
  if (account && isCollected) {
    return isWallet ? (
      <WalletSheet
        amountCents={amountCents}
        customerId={customerId}
        customerPhone={account.phone}
        isNamedCustomer
        notes={values.notes}
        onPaid={() => {
          // The server spreads the money over the same debts.
          const plan = planPayment(account, { moneyCents: amountCents, isCheque: false, useCredit: false });
          // There is no local row to hand on, and no receipt is asked for. The plan above serves
          // only to tell which orders are still to be handed over.
          const written = { creditTx: null, print: false, breakdownText: null };
          onSaved({ type: 'mobile_money', amountCents, ...written, toHandOverText: stillToHandOverText(plan) });
        }}
        onCancel={() => setIsCollected(false)}
      />
    ) : (
      <PaymentAllocationPickScreen
        account={account}
        reread={reread}
        offer={{ moneyCents: amountCents, isCheque, useCredit }}
        balanceNote={note}
        onConfirm={save}
        onCancel={() => setIsCollected(false)}
      />
    );
  }

  const balanceCents = account?.balanceCents ?? 0;
  // A cheque lowers nothing until it clears. With 9000 owed and 2000 entered, cash shows what is
  // left of 7000, and a cheque still 9000. Store credit isn't taken off, as the balance counts it
  // already.
  const afterCents = balanceCents - (isCheque ? 0 : amountCents);
  const after = afterCents === 0 ? 'Settled' : customerBalancePillLabel(afterCents, currencyCode);
  // While the account can't be read, the button offers a retry in place of going on. Enter in a
  // field goes past the button, so `onSubmit` checks for the account itself.
  return (
    <StepSheet
      title="Record payment"
      backTitle="Cancel"
      action={
        error ? { title: 'Retry', onPress: retry } : { title: 'Continue', onPress: goOn, loading: !account || isBusy }
      }
      error={error ?? failure ?? (wasRefused ? problem : null)}
      holds={entry.holds}
      onBack={onCancel}
    >
      <FigureRow
        isMain
        label={`${props.customerName?.trim() || account?.name || 'Customer'} ${balanceCents < 0 ? 'has credit' : 'owes'}`}
        figure={account ? money(Math.abs(balanceCents)) : '…'}
      />
      <Note>{account && paidLaterNote(account.debts, balanceCents, money)}</Note>
      <Note>{note}</Note>
      <CollectFields entry={entry} onSubmit={() => account && goOn()}>
        <FigureRow label={isCheque ? 'Until it clears' : 'After this payment'} figure={account ? after : '…'} />
        {budgetCents > 0 ? (
          <CheckRow
            label={`Use store credit (${money(budgetCents)})`}
            hint="Marks open sales as paid. The balance counts it already."
            checked={useCredit}
            onChange={setCreditChoice}
          />
        ) : null}
      </CollectFields>
      <PendingChequeNotice cheques={account?.cheques ?? []} />
    </StepSheet>
  );
}
