/*
 * Puts together the payment lines shown for one sale. Four reads run side by side, and each may
 * fail alone: its lines are then missing and the result says it is incomplete. Ledger payments,
 * shares and both kinds of store credit are brought to one line shape, and the sync state of each
 * is added at the end from the ids the lines carry.
 */
import { chequeLedgerStatus } from '@/lib/receivables/cheque-list';
import { getCreditTypeLabel } from '@/lib/receivables/credit-notes';
import { type MoneyRowSyncState, moneyRowSyncState } from '@/lib/receivables/follow-up/money-sync';
import { wordOf } from '@/lib/values/words';
import { loadMoneyRowSyncStates } from '../money-sync-states';
import {
  type LegacySaleLinkedPayment,
  listLegacySaleLinkedLedgerPayments,
  listSalePaymentApplications,
  listSaleStoreCreditApplied,
  listSaleUseCreditApplications,
  type SaleStoreCreditApplied,
} from './read';

export interface SalePaymentLine {
  /**
   * Tells the lines apart. For a share it is the share's own id and not the payment's, since the
   * ledger row behind it is named in ledgerId.
   */
  key: string;
  ledgerId: string;
  amountCents: number;
  at: string | null;
  kind: string;
  /** Which record it is, and who made it. */
  reference: string;
  /**
   * Issued is for a cheque still pending in the ledger, Pending for a share that is.
   */
  tag?: 'Issued' | 'Pending';
  /** Missing when the outbox couldn't be read. */
  sync?: MoneyRowSyncState;
}

const lineOf = (row: SaleStoreCreditApplied, record: string, kind: string): SalePaymentLine => ({
  key: row.creditTransactionId,
  ledgerId: row.creditTransactionId,
  amountCents: row.amountCents,
  at: row.paymentCreatedAt,
  kind,
  reference: [`${record} ${row.creditTransactionId.slice(0, 8)}`, row.recordedByLabel].filter(Boolean).join(' · '),
});

function paymentLine(row: LegacySaleLinkedPayment, tag?: 'Pending'): SalePaymentLine {
  // A pending cheque wins over the tag passed in, so a pending share of such a cheque reads
  // Issued.
  const isIssued = wordOf(row.paymentType) === 'cheque' && chequeLedgerStatus(row.chequeDetails) === 'pending';
  return {
    ...lineOf(row, 'Payment', getCreditTypeLabel(row.paymentType, row.chequeDetails, row.paymentNotes)),
    tag: isIssued ? 'Issued' : tag,
  };
}

const creditLine = (row: SaleStoreCreditApplied) => lineOf(row, 'Ledger', 'Store credit applied');

/** Never fails: what can be read is shown, and the rest is said to be missing. */
export async function loadSalePaymentTrail(
  saleId: string,
): Promise<{ lines: SalePaymentLine[]; isIncomplete: boolean }> {
  let isIncomplete = false;
  // Catches each read by itself; otherwise Promise.all would reject at the first failure and the
  // lines of the other three would be lost.
  const orNone = <Row>(name: string, rows: Promise<Row[]>) =>
    rows.catch((error: unknown): Row[] => {
      console.warn(`[OrderSalePaymentsSection] ${name} trail failed`, error);
      isIncomplete = true;
      return [];
    });
  const [shares, unsplit, creditAtTill, creditLater] = await Promise.all([
    orNone('allocation', listSalePaymentApplications(saleId)),
    orNone('legacy payment', listLegacySaleLinkedLedgerPayments(saleId)),
    orNone('store credit', listSaleStoreCreditApplied(saleId)),
    orNone('store credit', listSaleUseCreditApplications(saleId)),
  ]);
  // Lines stand by kind, and in the order of their query within a kind, not by time across the
  // whole list. Reversed shares are dropped here, as the query returns every status. Later store
  // credit has no ledger row in its result, so its own id serves as both key and ledger id.
  const lines: SalePaymentLine[] = [
    ...creditAtTill.map(creditLine),
    ...unsplit.map((row) => paymentLine(row)),
    ...shares
      .filter(({ status }) => status === 'applied' || status === 'pending')
      .map((row) => ({ ...paymentLine(row, row.status === 'pending' ? 'Pending' : undefined), key: row.allocationId })),
    ...creditLater.map((row) => creditLine({ ...row, creditTransactionId: row.id, paymentCreatedAt: row.createdAt })),
  ];
  // Both ids are asked for because a share and its payment are separate records. If this read
  // fails, the lines go out without a sync state and isIncomplete stays as it was, for no payment
  // is missing.
  const states = await loadMoneyRowSyncStates(lines.flatMap((line) => [line.key, line.ledgerId])).catch(() => null);
  return {
    lines: states
      ? lines.map((line) => ({ ...line, sync: moneyRowSyncState(states, line.key, line.ledgerId) }))
      : lines,
    isIncomplete,
  };
}
