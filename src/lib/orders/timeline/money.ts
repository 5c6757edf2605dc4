/*
 * Works out the payment summary of a sale: what was payable, what was paid by tender, and what is
 * owed or was cancelled. Figures from the ledger and from the timeline's payment lines meet in
 * buildOrderTimelineMoneyPresentation, which picks the ones to show and reports whether they
 * agree. Waiting cheques travel beside these sums and never reduce what is owed. The two lookups
 * at the end lead from a summary line back to its timeline step.
 */
import { parseChequeDetails } from '@/lib/receivables/cheque-details';
import { sumCents, wholeCents } from '@/lib/sales/cents';
import { MONEY_KINDS } from '@/lib/sales/tenders';
import { trimmedText } from '@/lib/values/words';
import { isEscrowStep } from './escrow-steps';
import { isWaitingCheque, type LedgerRows, sizeOf } from './ledger';
import { joinFacts, type OrderTimelineEvent, type PaidTenderLine } from './records';
import { EXTRA_PAID_TENDER_KEYS, isStandingPayment, paidBreakdownShortLabel } from './tender-steps';

export interface PendingChequeLine {
  /** The cheque's ledger row. */
  id: string;
  label: string;
  cents: number;
}

export const pendingChequeLine = (
  id: string,
  cheque: { chequeDetails: unknown; amountCents: number },
): PendingChequeLine => ({
  id,
  label: joinFacts('Cheque (pending)', trimmedText(parseChequeDetails(cheque.chequeDetails)?.cheque_number)),
  cents: sizeOf(cheque),
});

export const pendingChequeLinesFromLedger = (rows: LedgerRows): PendingChequeLine[] =>
  rows.filter((row) => isWaitingCheque(row) && sizeOf(row) > 0).map((row) => pendingChequeLine(row.id, row));

/**
 * The order here is the order in the summary, with store credit after the money kinds.
 */
const PAID_TENDER_ROWS = [...MONEY_KINDS, 'store_credit'].map((key) => ({
  key,
  label: key === 'cheque' ? 'Cheque (cleared)' : paidBreakdownShortLabel(key),
}));

interface MoneyInput {
  totalCents: number;
  ledgerOwedCents: number;
  paidByTender: readonly { key: string; cents: number }[];
  /** What no longer has to be paid: goods that came back, or never left. */
  takenOffRows?: readonly PaidTenderLine[];
  clearedPaidCents?: number | null;
  orderCancelled?: boolean;
  allocationsIncomplete?: boolean;
  allocationsIncompleteMessage?: string | null;
  pendingChequeRows?: readonly PendingChequeLine[];
}

const centsOf = ({ cents }: { cents: number }) => wholeCents(cents);

/**
 * Lines that share a key are added into one row, and rows of 0 are dropped. A key in neither list
 * gets no row, and a key in both would be counted twice, so the lists must not overlap.
 */
function paidRowsOf(paid: MoneyInput['paidByTender']): PaidTenderLine[] {
  const extra = EXTRA_PAID_TENDER_KEYS.map((key) => ({ key, label: paidBreakdownShortLabel(key) }));
  return [...PAID_TENDER_ROWS, ...extra.sort((a, b) => a.label.localeCompare(b.label))]
    .map((row) => ({ ...row, cents: sumCents(paid, (line) => (line.key === row.key ? centsOf(line) : 0)) }))
    .filter(centsOf);
}

export function buildOrderTimelineMoneyPresentation(sale: MoneyInput) {
  const { orderCancelled = false, allocationsIncomplete = false, takenOffRows = [] } = sale;
  const [totalCents, ledgerOwedCents] = [wholeCents(sale.totalCents), wholeCents(sale.ledgerOwedCents)];
  const payableCents = wholeCents(totalCents - sumCents(takenOffRows, centsOf));
  const paidRows = paidRowsOf(sale.paidByTender);
  const clearedPaidCents = sale.clearedPaidCents == null ? null : wholeCents(sale.clearedPaidCents);
  // The larger figure wins: 5000 cleared against lines of 4200 gives 5000 paid.
  const paidTotalCents = Math.max(clearedPaidCents ?? 0, sumCents(paidRows, centsOf));
  const remaining = wholeCents(payableCents - paidTotalCents);
  // With 3500 remaining, a ledger debt of 4000 shows as 3500, one of 3000 as 3000, and one of 0 as
  // 3500. Incomplete allocations make the paid side unreliable, so the ledger's figure then stands
  // as it is.
  const open = allocationsIncomplete ? ledgerOwedCents : Math.min(ledgerOwedCents || remaining, remaining);
  // A cancelled order moves its unpaid rest to cancelledCents, which keeps the equation below
  // balanced while nothing is owed.
  const [owedCents, cancelledCents] = orderCancelled ? [0, remaining] : [open, 0];
  const pendingChequeRows = (sale.pendingChequeRows ?? [])
    .map((line) => ({ ...line, cents: centsOf(line) }))
    .filter(centsOf);
  // A payable of 8500 with 5000 paid and 3000 owed fails the first check, and one failure is
  // enough to make sumsAlign false.
  const checks = {
    displayEquationHolds: payableCents === paidTotalCents + cancelledCents + owedCents,
    ledgerMatchesDisplayOwed: orderCancelled || ledgerOwedCents === owedCents,
    clearedPaidMatchesLines: clearedPaidCents === null || clearedPaidCents === paidTotalCents,
  };
  return {
    totalCents,
    takenOffRows,
    payableCents,
    owedCents,
    cancelledCents,
    orderCancelled,
    pendingChequeRows,
    pendingChequeCents: sumCents(pendingChequeRows, centsOf),
    paidRows,
    paidTotalCents,
    sumsAlign: Object.values(checks).every(Boolean),
    checks: { ...checks, ledgerOwedCents, clearedPaidCents },
    allocationsIncomplete,
    allocationsIncompleteMessage: sale.allocationsIncompleteMessage ?? null,
  };
}

export type OrderTimelineMoneyPresentation = ReturnType<typeof buildOrderTimelineMoneyPresentation>;

/** The tender's largest payment. */
export function timelineEventIdForPaidTender(events: readonly OrderTimelineEvent[], tenderKey: string): string | null {
  const ofTender = events.filter((event) => event.tenderKey === tenderKey);
  // filter returns a new array, so sorting leaves the caller's events in order. Payments of equal
  // size keep that order, and the earlier one wins.
  const [largest] = ofTender.filter(isStandingPayment).sort((a, b) => sizeOf(b) - sizeOf(a));
  return (largest ?? ofTender.find(isEscrowStep))?.id ?? null;
}

/**
 * The hyphen that closes the last prefix keeps row 12 from matching a step of row 123.
 */
export const timelineEventIdForPendingCheque = (events: readonly OrderTimelineEvent[], rowId: string): string | null =>
  events.find(
    ({ id, chequeCreditTransactionId }) =>
      chequeCreditTransactionId === rowId || id === `tender-${rowId}` || id.startsWith(`tender-ch-${rowId}-`),
  )?.id ?? null;
