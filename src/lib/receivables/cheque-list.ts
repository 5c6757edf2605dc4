/*
 * Maps ledger rows to the rows that cheque lists show, then filters, counts and labels them and
 * works out the next steps open to a viewer. chequeRowFromCreditRow comes first, since the
 * filters, the search and the subtitle read its result. Filters and actions normalise the status
 * through statusWord, where a missing one means pending. The date filters get today's date from
 * the caller and share daysUntil.
 */
import { utcMidnight } from '@/lib/dates/calendar-date';
import { signedCents } from '@/lib/sales/cents';
import { textSearch } from '@/lib/values/fold';
import { trimmedText, wordOf } from '@/lib/values/words';
import {
  type ChequeDetails,
  canTransitionChequeStatus,
  chequeLifecycleLabel,
  chequeRowCountsInOpenTotals,
  chequeStatus,
  parseChequeDetails,
} from './cheque-details';
import { isChequeDecidingRole } from './cheque-rights';

// Cheques as lists show them, and the steps that are open to whoever looks.

type Text = string | null | undefined;

export interface ChequeLedgerRow {
  id: string;
  customer_id: string | null;
  store_id: string | null;
  transaction_id: string | null;
  amount_cents: number | null;
  recorded_by: string | null;
  visit_id: string | null;
  created_at: string | null;
  cheque_details: string | null;
  customer_name: string | null;
  recorder_name: string | null;
}

export interface ChequeListRow {
  id: string;
  customerId: string;
  customerName: string;
  amountCents: number;
  storeId: string;
  /** The sale, when the cheque was taken at its checkout. */
  transactionId: string | null;
  recordedById: string | null;
  recordedByName: string;
  visitId: string | null;
  createdAt: string | null;
  chequeDetails: ChequeDetails | null;
  status: string | null;
}

export interface PendingChequeItem {
  id: string;
  customerId: string;
  amountCents: number;
  chequeNumber: string | null;
  dueDate: string | null;
  status: 'pending' | 'deposited';
}

/**
 * The amount loses its sign: -12500 is listed as 12500. A missing customer or outlet becomes empty
 * text, while an empty sale, recorder or visit id becomes null, so those three can be tested for
 * null alone.
 */
export function chequeRowFromCreditRow(row: ChequeLedgerRow): ChequeListRow {
  const chequeDetails = parseChequeDetails(row.cheque_details);
  return {
    id: row.id,
    customerId: row.customer_id ?? '',
    customerName: trimmedText(row.customer_name) ?? 'Customer',
    amountCents: Math.abs(signedCents(row.amount_cents)),
    storeId: row.store_id ?? '',
    transactionId: row.transaction_id || null,
    recordedById: row.recorded_by || null,
    recordedByName: trimmedText(row.recorder_name) ?? 'Staff',
    visitId: row.visit_id || null,
    createdAt: row.created_at,
    chequeDetails,
    status: chequeStatus(chequeDetails),
  };
}

const statusWord = (status: Text): string => wordOf(status) || 'pending';

export const chequeLedgerStatus = (details: unknown): string => statusWord(chequeStatus(details));
export const isChequeOpen = chequeRowCountsInOpenTotals;
export const chequeListStatusLabel = chequeLifecycleLabel;

/**
 * A cheque without a due date falls due on its own date. Null when it has neither.
 */
export const chequeDueDate = (details: ChequeDetails | null): string | null =>
  trimmedText(details?.due_date) ?? trimmedText(details?.cheque_date);

/**
 * Null rather than a bare "#", so that callers can drop it from a joined line.
 */
export function chequeNumberLabel(details: ChequeDetails | null): string | null {
  const number = trimmedText(details?.cheque_number);
  return number && `#${number}`;
}

/**
 * Number 123 taken by Ama gives "#123 · by Ama". The fallback word shows only when no part is
 * left.
 */
export const chequeRowSubtitle = (row: ChequeListRow, leading?: Text): string =>
  [trimmedText(leading), chequeNumberLabel(row.chequeDetails), row.recordedByName && `by ${row.recordedByName}`]
    .filter(Boolean)
    .join(' · ') || 'Cheque';

/**
 * Pending falls through to a warning, and so does a status that isn't named here.
 */
export function chequeTrailingTone(status: Text): 'success' | 'danger' | 'neutral' | 'warning' {
  const word = statusWord(status);
  if (word === 'cleared') return 'success';
  if (word === 'bounced') return 'danger';
  return word === 'cancelled' || word === 'deposited' ? 'neutral' : 'warning';
}

export const CHEQUE_FILTER_CHIPS = [
  { id: 'all', label: 'All' },
  { id: 'open', label: 'Open' },
  { id: 'deposited', label: 'Deposited' },
  { id: 'cleared', label: 'Cleared' },
  { id: 'bounced', label: 'Bounced' },
  { id: 'cancelled', label: 'Cancelled' },
  { id: 'post_dated', label: 'Post-dated' },
  { id: 'due_soon', label: 'Due soon' },
  { id: 'overdue', label: 'Overdue' },
] as const;

/**
 * Taken from the chips, so a new chip is a valid filter at once. Unless its id is a status word,
 * it needs its own case in chequeFilterMatches.
 */
export type ChequeFilterId = (typeof CHEQUE_FILTER_CHIPS)[number]['id'];

const DAY_MS = 86_400_000;
const DUE_SOON_DAYS = 7;

/** Whole days. NaN without a date, which no comparison lets through. */
function daysUntil(date: Text, today: string): number {
  // Both sides are midnights in UTC, so a change of clocks can't shift the count: 2026-03-12 seen
  // from 2026-03-05 is 7. A missing date puts the word "undefined" into the text, which parses to
  // NaN.
  const day = Date.parse(`${trimmedText(date)?.slice(0, 10)}T00:00:00Z`);
  return Math.round((day - utcMidnight(today).getTime()) / DAY_MS);
}

/** `today` is the outlet's date. */
export function chequeFilterMatches(row: ChequeListRow, filter: ChequeFilterId, today: string): boolean {
  const isOpen = isChequeOpen(row.status);
  switch (filter) {
    case 'all':
      return true;
    case 'open':
      return isOpen;
    // Goes by the date written on the cheque, not the due date. A cheque dated today is no longer
    // post-dated.
    case 'post_dated':
      return isOpen && daysUntil(row.chequeDetails?.cheque_date, today) > 0;
    // Due today gives 0, which is not overdue but due soon.
    case 'overdue':
      return isOpen && daysUntil(chequeDueDate(row.chequeDetails), today) < 0;
    case 'due_soon': {
      // NaN fails both comparisons below, which keeps cheques that aren't open out.
      const days = isOpen ? daysUntil(chequeDueDate(row.chequeDetails), today) : Number.NaN;
      // Both ends count: from today up to and including the seventh day.
      return days >= 0 && days <= DUE_SOON_DAYS;
    }
    // The ids that are left are status words themselves.
    default:
      return statusWord(row.status) === filter;
  }
}

/**
 * The status goes in as its label, so people can search for the word they see on the row.
 */
const searchText = (row: ChequeListRow): string =>
  [
    row.customerName,
    row.recordedByName,
    row.chequeDetails?.cheque_number,
    chequeLifecycleLabel(row.status),
    row.transactionId,
  ]
    .filter(Boolean)
    .join(' ');

export function filterChequeRows(
  rows: readonly ChequeListRow[],
  filter: ChequeFilterId,
  today: string,
  query = '',
): ChequeListRow[] {
  // The matcher is made once for the whole list. An empty query skips it, and no search text is
  // built.
  const isFound = textSearch(query);
  return rows.filter((row) => chequeFilterMatches(row, filter, today) && (!query || isFound(searchText(row))));
}

export type ChequeFilterCounts = Partial<Record<ChequeFilterId, number>>;

/**
 * Counts leave the search query out of account. Chips overlap, so the counts don't add up to the
 * total: an open cheque due in three days counts under all, open and due soon.
 */
export const countChequesByFilter = (rows: readonly ChequeListRow[], today: string): ChequeFilterCounts =>
  Object.fromEntries(CHEQUE_FILTER_CHIPS.map(({ id }) => [id, filterChequeRows(rows, id, today).length]));

/**
 * A count of 0 or a missing one leaves the label bare.
 */
export const chequeFilterChipLabel = (chip: { id: ChequeFilterId; label: string }, counts: ChequeFilterCounts) =>
  counts[chip.id] ? `${chip.label} (${counts[chip.id]})` : chip.label;

/**
 * The first three are statuses to move to. "represent" is a step and not a status, so it can't be
 * checked as a transition.
 */
export type ChequeAction = 'deposited' | 'cleared' | 'bounced' | 'represent';

export const canMarkChequeDeposited = (canProcessPayments: boolean): boolean => canProcessPayments;

export const canConfirmCheque = (canProcessPayments: boolean, role: Text): boolean =>
  canProcessPayments && isChequeDecidingRole(role);

/**
 * Presenting a bounced cheque again takes both rights and is the one step offered for it. For
 * other statuses the rights and the allowed transitions both have to agree: with mayDeposit alone,
 * "deposited" is the most that can come back.
 */
export function nextChequeActions(status: Text, mayDeposit: boolean, mayClear: boolean): ChequeAction[] {
  if (statusWord(status) === 'bounced') return mayDeposit && mayClear ? ['represent'] : [];
  return (['deposited', 'cleared', 'bounced'] as const).filter(
    (step) => (step === 'deposited' ? mayDeposit : mayClear) && canTransitionChequeStatus(status, step),
  );
}

export const formatChequeActionLabel = (action: ChequeAction): string =>
  action === 'represent' ? 'Re-present cheque' : `Mark ${action}`;
