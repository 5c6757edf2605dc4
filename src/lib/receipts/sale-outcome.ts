/*
 * Picks the headline figure of a finished sale and words it. describeSaleOutcome first gathers
 * cash, change and account movements, then tries its cases in a fixed order: change, payment on
 * delivery, on account, cheque, open debt and at last paid. The first match returns, so moving a
 * case changes the answer for sales that fit several.
 */
import { formatCurrencyInFull } from '@/lib/money';
import { fulfillmentModeFromSource } from '@/lib/orders/fulfillment-mode';
import { paidTowardEarlierBalanceLine } from '@/lib/sales/paid-labels';
import { isCodPaymentMethodName, isOnAccountPaymentMethod } from '@/lib/sales/payment-methods';
import { chequeTenderOf, receiptCash } from './figures';
import { displayedSalePaymentMethod } from './payment-labels';
import type { ReceiptTransaction } from './receipt-data';
import { getReceiptAccountMovements } from './receipt-rules';

/** The one figure that a cashier needs once a sale is made. */
export interface SaleOutcome {
  /**
   * Owed covers more than debt: a cheque and a payment on delivery count as well.
   */
  kind: 'change' | 'paid' | 'owed';
  label: string;
  amount: string;
  detail: string;
}

export const saleOutcomeTitle = ({ metadata }: ReceiptTransaction): string =>
  fulfillmentModeFromSource(metadata) === 'deliver_later' ? 'Order booked' : 'Sale complete';

export function describeSaleOutcome(sale: ReceiptTransaction, currencyCode?: string | null): SaleOutcome {
  const money = (cents: number) => formatCurrencyInFull(cents, currencyCode);
  const totalCents = sale.total_amount_cents;
  const total = money(totalCents);
  const { receivedCents, changeCents } = receiptCash(sale);
  const method = sale.payment_method;
  const movements = getReceiptAccountMovements(sale);
  const owed = movements.find(({ kind }) => kind === 'debited' || kind === 'charged_on_account');
  const storeCredit = movements.find(({ kind }) => kind === 'store_credit_applied');
  // A total of 10000 with 3000 of store credit leaves 7000, and credit above the total leaves 0.
  const afterCredit = money(Math.max(0, totalCents - (storeCredit?.amountCents ?? 0)));
  const figures = receivedCents ? `${money(receivedCents)} received · ${total} total` : `${total} total`;

  // Tested before the tender, so change shows even on a sale that is partly owed.
  if (changeCents > 0) return { kind: 'change', label: 'Change due', amount: money(changeCents), detail: figures };
  if (isCodPaymentMethodName(method)) {
    return { kind: 'owed', label: 'To pay on delivery', amount: afterCredit, detail: 'No money is taken now' };
  }
  if (isOnAccountPaymentMethod(method)) {
    // The movement's amount goes first, because it knows a recorded debt and has store credit
    // taken off a whole charge already.
    const amount = owed ? money(owed.amountCents) : afterCredit;
    return { kind: 'owed', label: 'Charged to account', amount, detail: 'No money is taken now' };
  }
  const tender = displayedSalePaymentMethod(method, sale.metadata, sale.total_amount_cents);
  // Comes before the debt case, so the headline is the cheque's amount and whatever stays owed
  // moves into the detail.
  if (method === 'cheque') {
    const { cashCents, chequeCents, restCents } = chequeTenderOf(sale);
    const detail = [
      cashCents > 0 && `${money(cashCents)} in cash`,
      tender,
      restCents > 0 && `${money(restCents)} stays owed`,
    ];
    return {
      kind: 'owed',
      label: 'Taken by cheque',
      amount: money(chequeCents),
      detail: detail.filter(Boolean).join(' · '),
    };
  }
  if (owed) {
    // What was handed over may cover the sale and yet have gone elsewhere.
    const cleared = movements.find(({ kind }) => kind === 'debit_cleared');
    const detail = cleared ? `${paidTowardEarlierBalanceLine(money(cleared.amountCents))} · ${total} total` : figures;
    return { kind: 'owed', label: 'Still owed on this sale', amount: money(owed.amountCents), detail };
  }
  // Only sales without change, cheque or open debt get here, so cash can say that no change is due
  // and other tenders give their name.
  return { kind: 'paid', label: 'Paid', amount: total, detail: method === 'cash' ? 'No change due' : tender };
}
