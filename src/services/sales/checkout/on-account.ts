import type { CashTenderResult } from '@/lib/checkout/cash-tender';
import { type CheckoutSale, namedCustomerOf, storeCreditPlan } from '@/lib/checkout/checkout-sale';
import { type ChequeEntry, parseCollectAmountCents, validateCollectInput } from '@/lib/payments/collect-input';
import type { TenderRecord } from '@/lib/sales/recording/checkout-record';
import type { Ask } from '@/services/sales/online-payments/under-way';
import { checkCreditLimit, NEEDS_DELIVERY_CUSTOMER, record, refused, type TenderOutcome } from './attempt';
import { paidToThisSale } from './cash';

// The tenders that leave the sale on the customer's account.

const needsCustomer = (message: string): TenderOutcome => ({ kind: 'needs-customer', message });

export async function bookCashOnDelivery(asked: CheckoutSale, ask: Ask): Promise<TenderOutcome> {
  // On a visit, goods that are taken now come from the van: these don't.
  const sale: CheckoutSale = { ...asked, fulfillmentMode: 'deliver_later' };
  if (!namedCustomerOf(sale)) return NEEDS_DELIVERY_CUSTOMER;
  const plan = storeCreditPlan(sale, 'cod');
  const metadata = { fulfillmentMode: 'deliver_later', fulfillment_mode: 'deliver_later', isCoD: true } as const;
  return (
    (await checkCreditLimit(sale, plan.balanceDeltaCents, ask)) ??
    record(
      sale,
      { amount: sale.chargeCents, method: 'cod', metadata },
      {
        status: plan.paidByCredit ? 'completed' : 'pending',
        metadata: { ...metadata, creditApplied: plan.creditAppliedCents },
      },
      { otherwise: 'CoD order creation failed' },
    )
  );
}

export async function chargeAccount(sale: CheckoutSale, ask: Ask): Promise<TenderOutcome> {
  if (!namedCustomerOf(sale)) return needsCustomer('Select a named customer to charge On account.');
  const plan = storeCreditPlan(sale, 'on_account');
  return (
    (await checkCreditLimit(sale, sale.chargeCents, ask)) ??
    record(
      sale,
      { amount: sale.chargeCents, method: 'on_account', metadata: { isOnAccount: true } },
      {
        status: plan.paidByCredit ? 'completed' : 'pending',
        metadata: { isOnAccount: true, creditApplied: plan.creditAppliedCents },
      },
      { otherwise: 'On account sale failed' },
    )
  );
}

const CHEQUE_REFUSAL = { otherwise: 'Cheque sale failed' };

/** `cash` was handed over first, and the cheque pays what that left. */
export async function takeCheque(
  sale: CheckoutSale,
  { entry, banksCount, cash }: { entry: ChequeEntry; banksCount: number; cash: CashTenderResult | null },
  ask: Ask,
): Promise<TenderOutcome> {
  if (!namedCustomerOf(sale)) return needsCustomer('Select a named customer to take a cheque.');
  const plan = storeCreditPlan(sale, 'cheque');
  const creditApplied = cash?.creditApplied ?? plan.creditAppliedCents;
  if (plan.paidByCredit && !cash) {
    return record(sale, { amount: 0, method: 'cheque' }, { metadata: { creditApplied } }, CHEQUE_REFUSAL);
  }

  const amountCents = parseCollectAmountCents(entry.amountText);
  const verdict = validateCollectInput({ ...entry, amountCents, banksCount, tender: 'cheque', chequeEnabled: true });
  if (!verdict.ok) return refused(verdict.message);
  // What the cheque leaves over goes on the account like any charge. Beside cash, that was asked with the cash.
  const stop = cash ? null : await checkCreditLimit(sale, sale.chargeCents - (amountCents ?? 0), ask);
  if (stop) return stop;
  const cheque = {
    cheque_number: entry.chequeNumber.trim(),
    amount_cents: amountCents,
    bank_code: entry.bankCode,
    photo_url: entry.photoUrl,
    cheque_date: entry.chequeDate.trim(),
    due_date: entry.dueDate.trim(),
  };
  const cashPart =
    cash &&
    ({
      amountReceived: paidToThisSale(cash),
      debtCleared: cash.debtCleared,
      creditApplied,
    } satisfies TenderRecord);
  return record(
    sale,
    {
      amount: cash?.newCredit ?? sale.chargeCents,
      method: 'cheque',
      metadata: {
        chequeDetails: cheque,
        ...cashPart,
        ...(cash &&
          ({
            isPartial: true,
            splitCashReceivedCents: paidToThisSale(cash),
            salePaidCents: paidToThisSale(cash),
            olderAllocationLines: cash.olderAllocationLines ?? [],
          } satisfies TenderRecord)),
      },
    },
    {
      metadata: {
        cheque_details: { ...cheque, status: 'pending' },
        creditApplied,
        ...(cashPart && { ...cashPart, salePaidCents: cashPart.amountReceived, balanceByCheque: true }),
      },
    },
    CHEQUE_REFUSAL,
  );
}
