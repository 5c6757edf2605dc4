import { useState } from 'react';
import { StyleSheet } from 'react-native';
import { Card, EmptyState, TextField } from '@/components/kit';
import { Hint } from '@/components/kit/Words';
import { FigureRow } from '@/components/payments/FigureRow';
import { formatCheckoutMoney } from '@/lib/checkout/checkout-money';
import { namedCustomerOf, storeCreditPlan } from '@/lib/checkout/checkout-sale';
import { paymentTenderLabel } from '@/lib/checkout/tender-steps';
import type { Tender } from '@/services/sales/checkout';
import { StepFrame } from './StepFrame';
import type { PaymentSheet } from './use-payment-sheet';

export function StepNote({ text }: { text: string }) {
  return <Hint>{text}</Hint>;
}

/** In place of a tender that has nothing left to pay. */
export function StoreCreditStep({ sheet, tender }: { sheet: PaymentSheet; tender: Tender }) {
  const { chargeCents, currency } = sheet.sale;
  // The chosen tender is passed on unchanged even though nothing is collected, so the sheet still
  // learns which method the cashier picked.
  const action = { title: 'Use store credit', onPress: () => sheet.take(tender) };
  return (
    <StepFrame sheet={sheet} title={paymentTenderLabel(tender.method)} action={action} focusesAction>
      <Card style={styles.figures}>
        <FigureRow isMain label="From store credit" figure={formatCheckoutMoney(chargeCents, currency)} />
      </Card>
      <StepNote text="Store credit pays the whole sale. There is nothing to collect." />
    </StepFrame>
  );
}

/** In place of a tender that needs an account. */
export function NoCustomerStep({ sheet, method }: { sheet: PaymentSheet; method: string }) {
  // Leads to the same picker as the customer chip in the summary. The step that needed the account
  // shows itself once the sale has a named customer.
  const action = { title: 'Choose customer', onPress: sheet.pickCustomer };
  return (
    <StepFrame sheet={sheet} title={paymentTenderLabel(method)} action={action} focusesAction>
      <EmptyState
        icon="person-outline"
        title="Whose sale is this?"
        description="A walk-in has no account to put it on."
      />
    </StepFrame>
  );
}

/** On account and cash on delivery: nothing is taken now. */
export function AccountStep({ sheet }: { sheet: PaymentSheet }) {
  const { sale, entry } = sheet;
  // A pendingBook names the method of an order to be delivered; without one the sale goes on
  // account. It also decides the button's title and the note below.
  const method = entry.pendingBook ?? 'on_account';
  const customer = namedCustomerOf(sale);
  if (!customer) return <NoCustomerStep sheet={sheet} method={method} />;

  // The last row adds accountDebtCents to what is owed, not the full charge, because store credit
  // may cover part of it. With 2000 owed and 5000 of new debt it shows 7000.
  const { owedCents, creditAppliedCents, accountDebtCents } = storeCreditPlan(sale, method);
  const money = (cents: number) => formatCheckoutMoney(cents, sale.currency);
  const action = { title: entry.pendingBook ? 'Book order' : 'Charge account', onPress: () => sheet.take({ method }) };
  return (
    <StepFrame sheet={sheet} title={paymentTenderLabel(method)} action={action} focusesAction>
      <Card style={styles.figures}>
        <FigureRow label="Owes now" figure={money(owedCents)} />
        <FigureRow label="This sale" figure={money(sale.chargeCents)} />
        {creditAppliedCents > 0 ? (
          <FigureRow label="Store credit applied" figure={`−${money(creditAppliedCents)}`} />
        ) : null}
        <FigureRow isMain label="Will owe" figure={money(owedCents + accountDebtCents)} />
      </Card>
      <StepNote
        text={
          entry.pendingBook
            ? `The goods go to ${customer.name} later, and leave the stock when they are packed.`
            : `${customer.name} takes the goods now and pays later.`
        }
      />
    </StepFrame>
  );
}

export function CardStep({ sheet }: { sheet: PaymentSheet }) {
  const { sale } = sheet;
  // Filled once, when the step mounts; a walk-in, or a customer without an email, starts with an
  // empty field.
  const [email, setEmail] = useState(namedCustomerOf(sale)?.email ?? '');
  const tender = { method: 'card', email } as const;
  const { paidByCredit, tenderCents } = storeCreditPlan(sale, 'card');
  // This return stands below useState because hooks must run in the same order on each render, and
  // paidByCredit can change while the step is open.
  if (paidByCredit) return <StoreCreditStep sheet={sheet} tender={tender} />;

  const charge = () => sheet.take(tender);
  return (
    <StepFrame sheet={sheet} title="Card" action={{ title: 'Charge card', onPress: charge }}>
      <Card>
        <FigureRow isMain label="On the card" figure={formatCheckoutMoney(tenderCents, sale.currency)} />
      </Card>
      <TextField
        label="Email for the card receipt"
        autoFocus
        inputMode="email"
        autoCapitalize="none"
        autoComplete="off"
        placeholder="name@example.com"
        value={email}
        editable={!sheet.isProcessing}
        onChangeText={setEmail}
        onSubmitEditing={charge}
      />
      <StepNote text="A secure checkout window opens, where the customer enters the card." />
    </StepFrame>
  );
}

const styles = StyleSheet.create({ figures: { gap: 12 } });
