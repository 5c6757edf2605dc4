/*
 * Works out how much of an order is paid, from sources that can each be incomplete: the ledger or
 * its snapshot with store credit, the sale's own payment method, the amount still owed, and
 * payments allocated outside the ledger. The sources overlap, so the largest reading is used and
 * not their sum, and it is capped at the total. Waiting cheques are told apart from cleared ones
 * on the way.
 */
import { chequeStatus, isMoneyRow } from '@/lib/receivables/credit-balance';
import {
  changeDepositedToStoreCreditCents,
  isChangeDepositedToStoreCreditAllocationCounterpart,
} from '@/lib/receivables/running-balance';
import type { SalePaymentApplication } from '@/lib/receivables/sale-payments';
import { sumCents, wholeCents } from '@/lib/sales/cents';
import { creditAppliedCentsFromMetadata } from '@/lib/sales/part-paid';
import type { SaleLedgerSnapshot } from '@/lib/sales/sale-due';
import { wordOf } from '@/lib/values/words';
import { saleHeaderPaidTowardOrderCents } from './escrow-steps';
import {
  clearedPaidCentsFromLedger,
  isWaitingCheque,
  type LedgerRows,
  linkedLedgerRowIds,
  sizeOf,
  storeCreditAppliedCentsFromRows,
} from './ledger';
import type { SaleMetadata } from './totals';

interface ClearedPaidInput {
  totalCents: number;
  ledgerRows: LedgerRows;
  ledgerSnapshot: SaleLedgerSnapshot | null;
  applications: readonly SalePaymentApplication[];
  useCreditAllocCents?: number;
  metadata?: SaleMetadata;
  paymentMethod?: string | null;
  owedCents?: number;
  /** In none of the sale's ledger rows: paid at the checkout, or covered by other payments. */
  offLedgerCents?: number;
}

const shareCents = (share: SalePaymentApplication) => wholeCents(share.amountCents);
const isOfCheque = (share: SalePaymentApplication) => wordOf(share.paymentType) === 'cheque';

/**
 * For a cheque, being applied to the sale isn't enough: its details must say cleared. Other
 * payments go by their type.
 */
const hasCleared = (share: SalePaymentApplication) =>
  share.status === 'applied' &&
  (isOfCheque(share) ? chequeStatus(share.chequeDetails) === 'cleared' : isMoneyRow({ type: share.paymentType }));

export const isWaitingChequeShare = (share: SalePaymentApplication): boolean =>
  isOfCheque(share) && ['pending', 'applied'].includes(share.status) && !hasCleared(share);

function collectedCents({ totalCents, ledgerRows, ledgerSnapshot, applications }: ClearedPaidInput): number {
  // A snapshot replaces both the rows and the shares. Change kept as store credit is taken off, as
  // it didn't pay for this order.
  if (ledgerSnapshot) return wholeCents(ledgerSnapshot.collectedCents - changeDepositedToStoreCreditCents(ledgerRows));
  // A share whose payment is linked from one of the sale's rows is counted with that row; adding
  // it here would count it twice.
  const linked = linkedLedgerRowIds(ledgerRows);
  const shares = applications.filter(
    (share) =>
      hasCleared(share) &&
      !linked.has(share.creditTransactionId) &&
      !isChangeDepositedToStoreCreditAllocationCounterpart({ amountCents: share.amountCents, ledgerRows }),
  );
  return clearedPaidCentsFromLedger(totalCents, ledgerRows) + sumCents(shares, shareCents);
}

/** How much of the order counts as paid, with no cheque that could still bounce. */
export function clearedPaidCentsForOrderTimeline(sale: ClearedPaidInput): number {
  const { ledgerRows, ledgerSnapshot: snapshot, metadata } = sale;
  const [total, owed] = [wholeCents(sale.totalCents), wholeCents(sale.owedCents)];
  // Three records of the same settled credit, so the largest is used: 500 in each of them is 500,
  // not 1500.
  const settled = [sale.useCreditAllocCents, snapshot?.creditSettledCents, metadata?.useCreditSettledCents];
  const credit = Math.max(
    creditAppliedCentsFromMetadata(metadata),
    storeCreditAppliedCentsFromRows(ledgerRows) + Math.max(...settled.map(wholeCents)),
  );
  // Taken off the header's figure alone, since that one can be the whole total. A total of 10000
  // with a waiting cheque of 4000 and no cleared money gives 6000 there.
  const waiting =
    sumCents(sale.applications.filter(isWaitingChequeShare), shareCents) +
    sumCents(ledgerRows.filter(isWaitingCheque), sizeOf);
  // An owed amount of 0 proves no payment and gives 0 here, while 2500 owed of 10000 gives 7500.
  const paid = Math.max(
    collectedCents(sale) + credit + wholeCents(sale.offLedgerCents),
    saleHeaderPaidTowardOrderCents(sale) - waiting,
    owed > 0 ? total - owed : 0,
    wholeCents(snapshot?.allocatedOutsideLedgerCents),
  );
  return Math.min(total, paid);
}
