import { wholeCents } from '../cents';
import { creditAppliedCentsFromMetadata } from '../part-paid';
import { buyerPaymentStatus } from '../sale-paid-state';
import type { CheckoutMetadata } from '../tenders';

/**
 * How paid a sale leaves the till, by its figures: "completed" in the till's record only says that the checkout went
 * through, also with a rest on the account or on a cheque. Change and store credit are no money paid on the sale.
 */
export function paidStateAtCheckout(sale: { total_cents: number; metadata: CheckoutMetadata }) {
  const [total, credit] = [wholeCents(sale.total_cents), creditAppliedCentsFromMetadata(sale.metadata)];
  const paid = Math.min(wholeCents(sale.metadata.amountReceivedCents), wholeCents(total - credit));
  const status = buyerPaymentStatus(total, paid, credit);
  return {
    buyer_payment_status: status,
    amount_paid_cents: paid,
    store_funds_status: status === 'paid' ? 'received' : 'not_received',
  };
}
