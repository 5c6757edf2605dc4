import type { CashTenderResult } from '@/lib/checkout/cash-tender';
import { type CheckoutSale, namedCustomerOf } from '@/lib/checkout/checkout-sale';
import { creditLimitDeltaAfterPaymentCents } from '@/lib/customers/credit-limit';
import type { TenderRecord } from '@/lib/sales/recording/checkout-record';
import type { Ask } from '@/services/sales/online-payments/under-way';
import { checkCreditLimit, record, refused, type TenderOutcome } from './attempt';

export const paidToThisSale = (cash: CashTenderResult): number => cash.appliedToThisSaleCents ?? cash.amountReceived;

export async function takeCash(sale: CheckoutSale, cash: CashTenderResult, ask: Ask): Promise<TenderOutcome> {
  const { amountReceived, creditApplied, newCredit, debtCleared, change, changeToCredit } = cash;
  const isWalkIn = namedCustomerOf(sale) === null;
  const isPartial = paidToThisSale(cash) + creditApplied < sale.chargeCents;
  if (isPartial && isWalkIn) return refused('Partial payments are not allowed for this customer');
  if (isPartial && newCredit > 0) {
    // The balance still holds the store credit that this sale uses up.
    const deltaCents = creditLimitDeltaAfterPaymentCents({
      newCreditCents: newCredit + creditApplied,
      debtClearedCents: debtCleared,
    });
    const stop = await checkCreditLimit(sale, deltaCents, ask);
    if (stop) return stop;
    if (cash.balanceByCheque && sale.chequesAllowed) return { kind: 'rest-by-cheque', cash };
  }

  const fulfillmentStatus = isWalkIn ? 'delivered' : undefined;
  const figures: TenderRecord = {
    amountReceived,
    change,
    isPartial,
    newCredit,
    debtCleared,
    creditApplied,
    changeToCredit,
  };
  return record(
    sale,
    {
      amount: amountReceived,
      method: 'cash',
      metadata: {
        ...figures,
        salePaidCents: paidToThisSale(cash),
        cashTenderCents: cash.cashTenderCents ?? null,
        olderAllocationLines: cash.olderAllocationLines ?? [],
        originalTotal: sale.chargeCents,
        fulfillmentStatus,
        fulfillment_status: fulfillmentStatus,
      },
    },
    {
      metadata: {
        ...figures,
        salePaidCents: paidToThisSale(cash),
        debtAmount: isPartial ? newCredit : 0,
        creditDeposit: isPartial ? 0 : newCredit,
        fulfillmentStatus,
      },
    },
    { otherwise: 'Payment failed', alertTitle: 'Cannot complete sale' },
  );
}
