import { cashCheckoutLedgerRows } from '@/lib/sales/recording/ledger-rows';
import { resolvedTenderCents, type TenderCreditPlan } from '@/lib/sales/recording/store-credit';
import { isTenderId, type PaymentRequest, TENDERS, type TenderId, tenderKindForMethod } from '@/lib/sales/tenders';
import { type Checkout, inCheckout, loadCheckoutCredit, recordTenderedSale } from './checkout-sale';

/** How a sale and the customer's account show the store credit that the sale uses up. */
export function spentCredit(
  { saleId }: Checkout,
  { creditAppliedCents }: Pick<TenderCreditPlan, 'creditAppliedCents'>,
) {
  return {
    metadata: { creditApplied: creditAppliedCents },
    ledgerRows: cashCheckoutLedgerRows({ transactionId: saleId, creditAppliedCents }),
  };
}

const storedMethod = (method: string, otherwise: TenderId) =>
  isTenderId(method) && TENDERS[method].leaves !== 'debt' ? method : otherwise;

export function persistCreditCoveredSale(saleId: string, request: PaymentRequest): Promise<void> {
  return inCheckout(saleId, request, async (checkout) => {
    const plan = await loadCheckoutCredit(checkout, tenderKindForMethod(request.method));
    if (!plan.paidByCredit) throw new Error('Store credit does not cover this sale.');
    await recordTenderedSale(checkout, {
      paymentMethod: storedMethod(request.method, 'cash'),
      amountReceivedCents: 0,
      ...spentCredit(checkout, plan),
    });
  });
}

/**
 * Store credit pays a part, and another tender has paid the rest. Gives that rest. The money is there: what has become of
 * the credit since it was asked for changes neither part.
 */
export function persistTenderRemainderSale(saleId: string, request: PaymentRequest): Promise<number> {
  return inCheckout(saleId, request, async (checkout) => {
    const { named } = await loadCheckoutCredit(checkout, tenderKindForMethod(request.method));
    const tenderCents = resolvedTenderCents(checkout.totalCents, request.amount);
    await recordTenderedSale(checkout, {
      paymentMethod: storedMethod(request.method, 'card'),
      amountReceivedCents: tenderCents,
      ...spentCredit(checkout, { creditAppliedCents: named ? checkout.totalCents - tenderCents : 0 }),
    });
    return tenderCents;
  });
}
