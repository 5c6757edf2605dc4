/*
 * Turns the cheque details on a ledger row into timeline steps, one for each status the cheque has
 * been through, and drops steps that would tell the same cheque twice. The statuses come from the
 * recorded history or, where there is none, from the separate date stamps. The id prefixes tie the
 * two jobs together: the steps built here start with `tender-ch-`, and that is how the dedupe
 * knows that the ledger already tells a cheque.
 */
import { type ChequeDetails, chequeStatus, parseChequeDetails } from '@/lib/receivables/cheque-details';
import { chequeListStatusLabel } from '@/lib/receivables/cheque-list';
import { isRecord } from '@/lib/values/guards';
import { trimmedText, wordOf } from '@/lib/values/words';
import { sizeOf } from './ledger';
import {
  type FormatDate,
  joinFacts,
  type LedgerTimelineRow,
  type OrderTimelineEvent,
  type TimelineTone,
} from './records';
import { settledAs } from './settlement-modes';

/**
 * Works on the text alone, so the time stays in the zone it was written in.
 */
export const defaultTimelineDate: FormatDate = (instant) => instant.trim().replace('T', ' ').slice(0, 16);

export const chequeStepTitle = (status?: string | null): string =>
  `Cheque · ${chequeListStatusLabel(status || 'pending')}`;

interface LifecycleEntry {
  status: string;
  at: string;
  by_name?: string | null;
}

/**
 * The pending step is made even without a received date, since each cheque starts there; the other
 * statuses need a stamp of their own.
 */
function entriesFromStamps(details: ChequeDetails | null, fallbackAt: string): LifecycleEntry[] {
  const stamps = [
    { status: 'pending', at: trimmedText(details?.received_at) ?? fallbackAt },
    { status: 'deposited', at: details?.deposited_at },
    { status: 'cleared', at: details?.cleared_at },
    { status: 'bounced', at: details?.bounced_at },
    { status: 'cancelled', at: details?.cancelled_at, by_name: details?.cancelled_by_name },
  ];
  const stamped = stamps.flatMap(({ at, ...entry }) =>
    at || entry.status === 'pending' ? [{ ...entry, at: at ?? '' }] : [],
  );
  // The present status goes last, so that one without a stamp still gets a step. Where a stamp
  // told it already, chequeLifecycleEntries keeps the earlier entry, which has the real time.
  return [...stamped, { status: chequeStatus(details) ?? 'pending', at: fallbackAt }];
}

/**
 * Stored details can hold anything, so what isn't a list gives no history, and entries that aren't
 * records are left out before their fields are read.
 */
export const chequeHistoryOf = (details: ChequeDetails | null): LifecycleEntry[] =>
  Array.isArray(details?.status_history) ? details.status_history.filter((entry) => isRecord(entry)) : [];

/** The first time that the cheque came to each status. */
export function chequeLifecycleEntries(details: ChequeDetails | null, fallbackAt: string): LifecycleEntry[] {
  const history = chequeHistoryOf(details);
  // History and stamps are never mixed. Statuses are normalised before they are compared, as
  // spellings of one status would otherwise make two steps: pending, deposited, pending gives
  // pending, deposited.
  return (history.length > 0 ? history : entriesFromStamps(details, fallbackAt))
    .map((entry) => ({ ...entry, status: wordOf(entry.status) || 'pending' }))
    .filter((entry, index, all) => all.findIndex(({ status }) => status === entry.status) === index);
}

function chequeFactLines(details: ChequeDetails | null, status: string, formatDate: FormatDate): string[] {
  if (status === 'cancelled') {
    const [reason, by, at] = [details?.cancel_reason, details?.cancelled_by_name, details?.cancelled_at].map(
      trimmedText,
    );
    return [joinFacts(reason ? `Cancelled: ${reason}` : 'Cancelled', by && `by ${by}`, at && formatDate(at))];
  }
  if (status !== 'pending') return [];
  // Cut to the day, so that a due date that differs from the cheque's date just in its time isn't
  // told again.
  const [dated, due] = [details?.cheque_date, details?.due_date].map((date) => trimmedText(date)?.slice(0, 10));
  return [...(dated ? [`Dated on cheque ${dated}`] : []), ...(due && due !== dated ? [`Due ${due}`] : [])];
}

/**
 * A status that isn't named here is shown as still open, not as a success.
 */
export function chequeTone(status: string): TimelineTone {
  if (status === 'cleared') return 'success';
  return status === 'bounced' || status === 'cancelled' ? 'danger' : 'warning';
}

export function buildChequeTenderTimelineEvents(
  row: Pick<LedgerTimelineRow, 'id' | 'createdAt' | 'amountCents' | 'chequeDetails' | 'actorName'>,
  formatDate = defaultTimelineDate,
): OrderTimelineEvent[] {
  const details = parseChequeDetails(row.chequeDetails);
  const named = joinFacts(details?.cheque_number && `#${details.cheque_number}`, details?.bank_code);
  // One row gives several steps, so the index is part of the id. The row's own time and actor fill
  // in for an entry that lacks them.
  return chequeLifecycleEntries(details, row.createdAt).map(({ status, at, by_name }, index) => {
    const facts = chequeFactLines(details, status, formatDate);
    return {
      ...settledAs('ledger.cheque'),
      id: `tender-ch-${row.id}-${index}`,
      at: trimmedText(at) ?? row.createdAt,
      title: chequeStepTitle(status),
      detail: named || (sizeOf(row) > 0 ? 'Cheque on this order' : 'Cheque'),
      detailLines: facts.length > 0 ? facts : null,
      chequeStatus: status,
      tone: chequeTone(status),
      amountCents: sizeOf(row),
      actorName: trimmedText(by_name) ?? row.actorName,
      creditTransactionId: row.id,
      chequeCreditTransactionId: row.id,
      chequeDetails: row.chequeDetails,
    };
  });
}

/**
 * Undefined for a step that isn't a cheque payment, which lets the dedupe pass it through.
 */
const chequeOf = (event: OrderTimelineEvent) =>
  event.kind === 'tender_payment' && event.tenderKey === 'cheque'
    ? (event.chequeCreditTransactionId ?? event.creditTransactionId)
    : undefined;

/** A cheque that the sale's own ledger tells is not told by its share as well. */
export function dedupeChequeTenderTimelineEvents(events: readonly OrderTimelineEvent[]): OrderTimelineEvent[] {
  // Collected before the filter runs, so a share is dropped even when it stands ahead of the
  // ledger's steps.
  const onLedger = new Set(events.filter(({ id }) => id.startsWith('tender-ch-')).map(chequeOf));
  const seen = new Set<string>();
  return events.filter((event) => {
    const cheque = chequeOf(event);
    if (!cheque) return true;
    if (event.id.startsWith('tender-alloc-')) return !onLedger.has(cheque);
    // The title carries the status, so pending and cleared steps of one cheque both stay; a repeat
    // needs the same cheque, title and time.
    const key = `${cheque}|${event.title.trim()}|${event.at.trim()}`;
    return !seen.has(key) && seen.add(key);
  });
}
