import { formatCurrencyInFull } from '@/lib/money';
import { isCodPaymentMethodName, isOnAccountPaymentMethod } from '@/lib/sales/payment-methods';
import { receiptCash, receiptGrandTotal } from './figures';
import { displayedSalePaymentMethod } from './payment-labels';
import type { ReceiptTransaction } from './receipt-data';
import { getReceiptAccountMovements } from './receipt-rules';

/** The one figure that a cashier needs once a sale is made. */
export interface SaleOutcome {
  kind: 'change' | 'paid' | 'owed';
  label: string;
  amount: string;
  detail: string;
}

export function describeSaleOutcome(sale: ReceiptTransaction, currencyCode?: string | null): SaleOutcome {
  const money = (cents: number) => formatCurrencyInFull(cents, currencyCode);
  const total = money(receiptGrandTotal(sale).cents);
  const { receivedCents, changeCents } = receiptCash(sale);
  const method = sale.payment_method;
  const movements = getReceiptAccountMovements(sale);
  const owed = movements.find(({ kind }) => kind === 'debited' || kind === 'charged_on_account');
  const figures = receivedCents ? `${money(receivedCents)} received · ${total} total` : `${total} total`;

  if (changeCents > 0) return { kind: 'change', label: 'Change due', amount: money(changeCents), detail: figures };
  if (isCodPaymentMethodName(method)) {
    return { kind: 'owed', label: 'To pay on delivery', amount: total, detail: 'No money is taken now' };
  }
  if (isOnAccountPaymentMethod(method)) {
    const amount = owed ? money(owed.amountCents) : total;
    return { kind: 'owed', label: 'Charged to account', amount, detail: 'No money is taken now' };
  }
  const tender = displayedSalePaymentMethod(method, sale.metadata, sale.total_amount_cents);
  if (method === 'cheque') return { kind: 'owed', label: 'Taken by cheque', amount: total, detail: tender };
  if (owed) return { kind: 'owed', label: 'Still owed', amount: money(owed.amountCents), detail: figures };
  return { kind: 'paid', label: 'Paid', amount: total, detail: method === 'cash' ? 'No change due' : tender };
}
