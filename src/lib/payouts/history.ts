/*
 * Turns loosely typed server answers about transfers and events into records with fixed fields,
 * and puts their statuses into words. An answer goes through pickEscrowHistoryRows first, then
 * each row through one of the two normalizers, which share recordOf. The labels and the paid-out
 * test work on the normalized values. The ledger builds its totals and its view of unfinished
 * payouts on these same events and labels.
 */
import { groupBy } from '@/lib/values/group-by';
import { isRecord } from '@/lib/values/guards';
import { trimmedText, wordOf } from '@/lib/values/words';

// What the server tells of money that it held for an outlet: transfers to the payout number, and every event on the way.

type Wire = Record<string, unknown>;
type Text = string | null;

type EscrowKind = 'goods' | 'collect' | 'batch';

/** One payment in a transfer or an event. */
export interface EscrowBatchItem {
  type: 'goods' | 'collect';
  id: string;
  amountCents: number;
  currency: Text;
  status: string;
}

/**
 * What transfers and events have in common, as recordOf fills it. Texts that are absent are null.
 */
interface EscrowRecord {
  id: string;
  kind: EscrowKind;
  actorId: Text;
  actorName: Text;
  createdAt: Text;
  paymentRef: Text;
  saleId: Text;
  providerError: Text;
  itemCount: number;
  items: EscrowBatchItem[];
}

export interface EscrowTransfer extends EscrowRecord {
  amountCents: number;
  currency: Text;
  status: string;
  destination: Text;
  providerReference: Text;
}

export interface EscrowActivityEvent extends EscrowRecord {
  eventType: string;
  /** Not every event moves money. */
  amountCents: number | null;
  summary: Text;
  errorCode: Text;
}

export interface EscrowHistoryResult<Row> {
  success: boolean;
  rows: Row[];
  /** There is more than the answer holds. */
  partial?: boolean;
  message?: string;
}

/** Numbers count as text: references may be either. */
const textOf = (value: unknown): Text => (value === null || value === undefined ? null : trimmedText(String(value)));
/**
 * Anything that isn't a number, or is missing, becomes 0. Where "no amount" must differ from 0,
 * test for it first, as normalizeEscrowActivity does.
 */
const centsOf = (value: unknown) => Number(value) || 0;

/**
 * Answers a list of one or none, so that flatMap drops an unusable item without a second pass.
 */
function itemOf(item: Wire): EscrowBatchItem[] {
  const [type, id] = [item.type, textOf(item.id)];
  // An item without a known type or an id can't be tied to a payment, so it is left out.
  if ((type !== 'goods' && type !== 'collect') || !id) return [];
  const status = wordOf(item.status) || 'unknown';
  return [{ type, id, amountCents: centsOf(item.amount_cents), currency: textOf(item.currency), status }];
}

function recordOf(wire: Wire, id: string): EscrowRecord {
  // Whatever isn't a list counts as no items, and entries that aren't objects are skipped before
  // itemOf reads them.
  const items = Array.isArray(wire.items) ? wire.items.filter(isRecord).flatMap(itemOf) : [];
  const { kind } = wire;
  return {
    id: textOf(wire.id) ?? id,
    kind: kind === 'collect' || kind === 'batch' ? kind : 'goods',
    actorId: textOf(wire.actor_id),
    actorName: textOf(wire.actor_name),
    createdAt: textOf(wire.created_at),
    paymentRef: textOf(wire.payment_ref),
    saleId: textOf(wire.sale_id),
    providerError: textOf(wire.provider_error),
    itemCount: centsOf(wire.item_count) || items.length,
    items,
  };
}

/**
 * `place` is the row's position and makes a stand-by id, such as "transfer-3", when the server
 * gave none. That id is distinct within one list and may name another row in the next answer.
 */
export const normalizeEscrowTransfer = (wire: Wire, place: number): EscrowTransfer => ({
  ...recordOf(wire, `transfer-${place}`),
  amountCents: centsOf(wire.amount_cents),
  currency: textOf(wire.currency),
  status: wordOf(wire.status) || 'queued',
  destination: textOf(wire.destination),
  providerReference: textOf(wire.provider_reference),
});

/**
 * Keeps a missing amount as null instead of 0, so an export can leave the cell empty.
 */
export const normalizeEscrowActivity = (wire: Wire, place: number): EscrowActivityEvent => ({
  ...recordOf(wire, `activity-${place}`),
  eventType: textOf(wire.event_type) ?? 'unknown',
  amountCents: textOf(wire.amount_cents) === null ? null : centsOf(wire.amount_cents),
  summary: textOf(wire.summary),
  errorCode: textOf(wire.error_code),
});

/** The list in an answer, under the first of its names. */
export function pickEscrowHistoryRows(answer: unknown, keys: readonly string[]): Wire[] {
  // Tries the keys in the given order and takes the first that holds a list; a key with any other
  // value is passed over. An answer that is itself a list needs no key.
  const list = Array.isArray(answer)
    ? answer
    : isRecord(answer)
      ? keys.map((key) => answer[key]).find(Array.isArray)
      : [];
  return (list ?? []).filter(isRecord);
}

const TRANSFER_LABELS: Record<string, string> = {
  queued: 'Queued',
  submitting: 'Submitting',
  processing: 'Processing',
  unknown: 'Status unknown',
  paid: 'Paid',
  failed: 'Failed',
};

/**
 * A status without a label is made readable: "on_hold" becomes "On hold".
 */
export function escrowTransferStatusLabel(status: Text | undefined): string {
  if (!status) return 'Unknown';
  return TRANSFER_LABELS[status] ?? status.charAt(0).toUpperCase() + status.slice(1).replaceAll('_', ' ');
}

const INGRESS = ['escrow_opened', 'escrow_created', 'collect_hold_opened'];

/** Money came in. */
export const isEscrowActivityIngressEvent = (eventType: string): boolean => INGRESS.includes(eventType.toLowerCase());

/**
 * The first match wins, so the order matters: "refund_failed" fits both of the first two and reads
 * as Reversed. The ledger compares these very labels in payoutEventsUnderWay, so a changed word
 * here has to change there too.
 */
const EVENT_LABELS: readonly [RegExp, string][] = [
  [/revers|refund/, 'Reversed'],
  [/fail/, 'Failed'],
  [/paid|released|succeeded/, 'Paid'],
  [/queue/, 'Queued'],
  [/unknown/, 'Status unknown'],
  [/processing|submitting/, 'Processing'],
  [/release_held/, 'Held back'],
];

/**
 * The patterns go first, then the events for money that came in. Any other type is shown as it
 * came, with spaces for underscores.
 */
export function escrowActivityLabel(eventType: string): string {
  const [, label] = EVENT_LABELS.find(([words]) => words.test(eventType.toLowerCase())) ?? [];
  return label ?? (isEscrowActivityIngressEvent(eventType) ? 'Paid in' : eventType.replaceAll('_', ' '));
}

/** Compared exactly: a batch's own event beside those of its payments must not count twice. */
const PAID_OUT = ['payout_batch_paid', 'payout_released', 'collect_payout_paid'];
export const isPaidOutEvent = ({ eventType }: EscrowActivityEvent): boolean => PAID_OUT.includes(eventType);

/**
 * Events without an amount add 0.
 */
export const sentCentsFromActivity = (events: readonly EscrowActivityEvent[]): number =>
  events.filter(isPaidOutEvent).reduce((sum, { amountCents }) => sum + (amountCents ?? 0), 0);

export type MoneyText = (cents: number, currency?: Text) => string;

/** "2 goods · ₵12.50 + 1 collect · ₵5.00" */
export function escrowBatchAllocationSummary(items: readonly EscrowBatchItem[], money: MoneyText): string {
  // Each type gets one sum, written in the currency of its first item, so the items of a type are
  // expected to share one. No items give ''.
  const groups = groupBy(items, ({ type }) => type);
  return [...groups]
    .map(([type, group]) => {
      const cents = group.reduce((sum, { amountCents }) => sum + amountCents, 0);
      return `${group.length} ${type} · ${money(cents, group[0]?.currency)}`;
    })
    .join(' + ');
}
