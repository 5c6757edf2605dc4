import { endingOf } from '@/lib/orders/report/row';
import { unsuppliedMoneyOf } from '@/lib/orders/tickets/money';
import { type SalesTicketCover, salesTicketOwedByBuyerCents, salesTicketParts } from '@/lib/sales/cover';
import { openChequeCents, owedBeforeChequesCents, type SaleLedgerSnapshot } from '@/lib/sales/sale-due';
import { wordOf } from '@/lib/values/words';
import { receiptGrandTotal, STILL_DUE } from './figures';
import type { ReceiptTransaction } from './receipt-data';
import { getReceiptAccountMovements, metadataOf, OWED_MOVEMENTS } from './receipt-rules';

// A receipt that is printed later is a proof: it says what became of the sale since, and not what was owed at the checkout.

interface Accounts {
  ledgers: ReadonlyMap<string, SaleLedgerSnapshot>;
  covers: ReadonlyMap<string, SalesTicketCover>;
}

const wasOwed = (transaction: ReceiptTransaction): boolean =>
  ['cod', 'cheque'].includes(wordOf(transaction.payment_method)) ||
  getReceiptAccountMovements(transaction).some(({ kind }) => OWED_MOVEMENTS.includes(kind));

/** A fee that the shop collects is owed with the goods, and has a state of its own. */
function feeOf(transaction: ReceiptTransaction) {
  const { delivery, includesDelivery } = receiptGrandTotal(transaction);
  const feeCents = includesDelivery && delivery ? delivery.cents : 0;
  const isCollected = metadataOf(transaction).deliveryPaymentStatus === 'collected';
  return { paidCents: isCollected ? feeCents : 0, dueCents: isCollected ? 0 : feeCents };
}

/** A copy with what is paid and due today of an earlier sale. What left the checkout wholly paid says only what came back. */
export function withStanding(transaction: ReceiptTransaction, { ledgers, covers }: Accounts): ReceiptTransaction {
  const { record } = transaction;
  if (!record || record.totalCents <= 0) return transaction;
  const ending = endingOf(record, record.fulfillmentStatus ?? '');
  if (ending) return { ...transaction, status: ending.label.toLowerCase(), standing: [] };

  const { totalCents, returnedCents, notSuppliedCents } = salesTicketParts(record, ledgers, covers);
  const takenOff = [
    { label: 'Returned', cents: returnedCents },
    { label: 'Not supplied', cents: notSuppliedCents },
  ].filter(({ cents }) => cents > 0);
  if (returnedCents === totalCents) return { ...transaction, status: 'returned', standing: takenOff };

  const fee = feeOf(transaction);
  const goodsDueCents =
    openChequeCents(ledgers.get(record.id)?.rows) > 0
      ? owedBeforeChequesCents(record, ledgers)
      : salesTicketOwedByBuyerCents(record, ledgers, covers);
  const dueCents = goodsDueCents + fee.dueCents;
  const paidCents = totalCents - returnedCents - notSuppliedCents - goodsDueCents + fee.paidCents;
  const { unsuppliedRefundCents } = ledgers.get(record.id) ?? {};
  const { unsuppliedOnAccountCents } = unsuppliedMoneyOf(record, {
    accountOwedCents: goodsDueCents,
    unsuppliedRefundCents,
  });
  const money = [
    { label: 'Paid', cents: paidCents },
    { label: STILL_DUE, cents: dueCents },
    ...(unsuppliedOnAccountCents > 0
      ? [{ label: 'Of it for goods not supplied', cents: unsuppliedOnAccountCents }]
      : []),
  ];
  return {
    ...transaction,
    status: dueCents > 0 ? 'pending' : 'completed',
    standing: dueCents > 0 || wasOwed(transaction) ? [...takenOff, ...money] : takenOff,
  };
}
