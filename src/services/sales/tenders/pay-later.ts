/*
 * Saves sales whose money is still to come, on account or on delivery. Both ask loadCheckoutCredit
 * how much store credit covers, turn that part into metadata and ledger rows with spentCredit, and
 * give recordTenderedSale the remainder as accountDebt where an account can carry it. Nothing
 * counts as received, and the sale is completed only when credit pays it all.
 */
import { codBookingDebitIdForSale } from '@/lib/ids/stable-ids';
import { saleChargeNote } from '@/lib/sales/sale-charge';
import type { PaymentRequest } from '@/lib/sales/tenders';
import { inCheckout, loadCheckoutCredit, recordTenderedSale } from './checkout-sale';
import { spentCredit } from './store-credit';

// Nothing is paid now: what store credit doesn't cover goes onto the customer's account.

export function persistOnAccountSale(saleId: string, request: PaymentRequest): Promise<void> {
  return inCheckout(saleId, request, async (checkout) => {
    if (!checkout.customerId) throw new Error('Named customer required for On account');
    if (checkout.totalCents <= 0) throw new Error('Enter a valid amount');
    const plan = await loadCheckoutCredit(checkout, 'on_account');
    const { metadata, ledgerRows } = spentCredit(checkout, plan);
    // This debit has no id of its own, and writeAccount drops it when the plan leaves 0.
    await recordTenderedSale(checkout, {
      paymentMethod: 'on_account',
      paymentStatus: plan.paidByCredit ? 'completed' : 'pending',
      amountReceivedCents: 0,
      metadata: { ...metadata, isOnAccount: true },
      ledgerRows,
      accountDebt: { amountCents: plan.accountDebtCents, notes: saleChargeNote('on_account', saleId) },
    });
  });
}

/** A walk-in has no account: such an order owes its money by itself. */
export function persistCodSale(saleId: string, request: PaymentRequest): Promise<void> {
  return inCheckout(saleId, request, async (checkout) => {
    const plan = await loadCheckoutCredit(checkout, 'cod');
    // Without a named customer, or with a total of 0, neither the debit nor the purchase figures
    // are written.
    const isBooked = plan.named && checkout.totalCents > 0;
    const { metadata, ledgerRows } = spentCredit(checkout, plan);
    const booking = {
      id: codBookingDebitIdForSale(saleId),
      amountCents: plan.accountDebtCents,
      notes: saleChargeNote('cod', saleId),
    };
    // These delivery keys override the checkout's, and recordTenderedSale derives the delivery
    // flags from the merged result.
    await recordTenderedSale(checkout, {
      paymentMethod: 'cod',
      paymentStatus: plan.paidByCredit ? 'completed' : 'pending',
      amountReceivedCents: 0,
      metadata: { ...metadata, fulfillmentMode: 'deliver_later', fulfillment_mode: 'deliver_later', isCoD: true },
      ledgerRows,
      accountDebt: isBooked ? booking : undefined,
      countsAsPurchase: isBooked,
    });
  });
}
