/*
 * Takes a cheque for a sale, or for the part that cash did not cover. What the cashier typed is
 * laid over a default entry worked out on each render, and the merged entry goes into the one
 * tender handed to sheet.take. Two early returns replace the form: one when no customer is named,
 * one when store credit already pays.
 */
import { useState } from 'react';
import { ChequeFields, newChequeEntry, useChequeBanks } from '@/components/payments';
import { amountText, formatCheckoutMoney } from '@/lib/checkout/checkout-money';
import { namedCustomerOf, storeCreditPlan } from '@/lib/checkout/checkout-sale';
import { type ChequeEntry, parseCollectAmountCents } from '@/lib/payments/collect-input';
import { NoCustomerStep, StepNote, StoreCreditStep } from './ConfirmSteps';
import { StepFrame } from './StepFrame';
import type { PaymentSheet } from './use-payment-sheet';

export function ChequeStep({ sheet }: { sheet: PaymentSheet }) {
  const { sale, cashPart } = sheet;
  const banks = useChequeBanks();
  const plan = storeCreditPlan(sale, 'cheque');
  // Holds just the fields that were edited, so an untouched amount keeps following the plan when
  // the total changes.
  const [typed, setTyped] = useState<Partial<ChequeEntry>>({});
  const entry = { ...newChequeEntry(amountText(cashPart?.newCredit ?? plan.tenderCents, sale.currency)), ...typed };
  const tender = { method: 'cheque', entry, banksCount: banks.length, cash: cashPart } as const;

  if (!namedCustomerOf(sale)) return <NoCustomerStep sheet={sheet} method="cheque" />;
  if (plan.paidByCredit && !cashPart) return <StoreCreditStep sheet={sheet} tender={tender} />;
  // Text that does not parse counts as 0. With 5000 to cover and 3000 on the cheque, 2000 is left
  // and named in the note; at 0 or below nothing is added.
  const restCents = (cashPart?.newCredit ?? plan.tenderCents) - (parseCollectAmountCents(entry.amountText) ?? 0);
  const rest = restCents > 0 ? ` ${formatCheckoutMoney(restCents, sale.currency)} more stays owed on the account.` : '';
  const inCash = cashPart ? `${formatCheckoutMoney(cashPart.amountReceived, sale.currency)} is taken in cash. ` : '';
  return (
    <StepFrame sheet={sheet} title="Cheque" action={{ title: 'Record cheque', onPress: () => sheet.take(tender) }}>
      <ChequeFields
        values={entry}
        banks={banks}
        disabled={sheet.isProcessing}
        onChange={(changes) => setTyped((earlier) => ({ ...earlier, ...changes }))}
      />
      <StepNote text={`${inCash}The cheque's amount stays due until it clears.${rest}`} />
    </StepFrame>
  );
}
