import { applyLinkedPaymentMoney, orderMoneyFigures } from '@/lib/orders/linked-money';
import type { SaleLedgerSnapshot } from '@/lib/sales/sale-due';
import { saleCanBeVoided } from '@/lib/sales/void-rules';
import { wordOf } from '@/lib/values/words';
import type { ReceiptTransaction } from './receipt-data';
import { getReceiptAccountMovements, OWED_MOVEMENTS } from './receipt-rules';

// A receipt that is printed later is a proof: it says what has been paid since, and not what was owed at the checkout.

const stands = ({ record }: ReceiptTransaction): boolean =>
  record !== undefined &&
  record.totalCents > 0 &&
  saleCanBeVoided(record.lifecycleStatus) &&
  !wordOf(record.paymentStatus).includes('refunded') &&
  !wordOf(record.fulfillmentStatus).startsWith('cancel');

/** A copy with what is paid and due today, for a sale that didn't leave the checkout wholly paid. */
export function withStanding(
  transaction: ReceiptTransaction,
  ledgers: ReadonlyMap<string, SaleLedgerSnapshot>,
): ReceiptTransaction {
  const { record } = transaction;
  if (!record || !stands(transaction)) return transaction;
  // What was handed over includes the change.
  const sale = applyLinkedPaymentMoney({ ...record, amountReceivedCents: null }, ledgers, true);
  const { owedCents: dueCents, receivedCents: paidCents } = orderMoneyFigures(sale);
  const wasOwed =
    ['cod', 'cheque'].includes(wordOf(transaction.payment_method)) ||
    getReceiptAccountMovements(transaction).some(({ kind }) => OWED_MOVEMENTS.includes(kind));
  if (dueCents === 0 && !wasOwed) return transaction;
  const status = dueCents === 0 && transaction.status === 'pending' ? 'completed' : transaction.status;
  return { ...transaction, status, standing: { paidCents, dueCents } };
}
