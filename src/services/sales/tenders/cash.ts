/*
 * Turns a cash checkout into a recorded sale. The work runs inside the write that inCheckout
 * opens: store credit is checked against the customer first, then the figures in the checkout's
 * metadata become ledger rows, and recordTenderedSale takes the sale and those rows together. A
 * throw on the way surfaces to the caller of persistCashSale.
 */
import { signedCents, wholeCents } from '@/lib/sales/cents';
import { cashCheckoutLedgerRows } from '@/lib/sales/recording/ledger-rows';
import { salePaidCentsOf } from '@/lib/sales/recording/tender-metadata';
import type { PaymentRequest } from '@/lib/sales/tenders';
import { assertStoreCreditIsForNamedCustomer, type Checkout, inCheckout, recordTenderedSale } from './checkout-sale';

/** The checkout has counted the cash with the customer: what it says of change, credit and older debts is what happened. */
export function persistCashSale(saleId: string, request: PaymentRequest): Promise<void> {
  return inCheckout(saleId, request, takeCash, 'Cannot persist cash sale: incomplete checkout metadata');
}

async function takeCash(checkout: Checkout): Promise<void> {
  const { metadata } = checkout;
  const creditAppliedCents = wholeCents(metadata.creditApplied);
  const changeToCredit = metadata.changeToCredit === true;
  await assertStoreCreditIsForNamedCustomer(checkout, creditAppliedCents, changeToCredit);

  // What the metadata says was paid for the sale wins, even when it is 0; the checkout's own
  // received amount counts only where the metadata gives null or undefined.
  const amountReceivedCents = salePaidCentsOf(metadata) ?? signedCents(checkout.amountReceivedCents);
  await recordTenderedSale(checkout, {
    paymentMethod: 'cash',
    amountReceivedCents,
    changeDueCents: signedCents(checkout.changeDueCents),
    ledgerRows: cashCheckoutLedgerRows({
      transactionId: checkout.saleId,
      totalCents: checkout.totalCents,
      amountReceivedCents,
      creditAppliedCents,
      changeToCredit,
      isPartial: metadata.isPartial === true,
      newCreditCents: wholeCents(metadata.newCredit),
      debtClearedCents: wholeCents(metadata.debtCleared),
    }),
  });
}
