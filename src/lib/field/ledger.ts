/*
 * Holds the rules by which records of sales, payments and visits become rows of the field ledger,
 * and by which those rows are narrowed. Raw values are first brought to one form, trimmed ids or
 * plain words, and then compared, so callers needn't clean them. Kinds, filters and labels derive
 * from one list, which keeps them in step. A row passes through two independent filters, its kind
 * and its scope, and in both of them a missing restriction lets it through. What a tap opens
 * depends on the kind and on which ids the row has.
 */
import { businessDateInTimezone } from '@/lib/dates/store-timezone';
import { normalizeVisitId } from '@/lib/sales/sale-origin';
import { isRecord } from '@/lib/values/guards';
import { readRecord } from '@/lib/values/server-row';
import { trimmedText, wordOf } from '@/lib/values/words';
import { UNPRODUCTIVE_REASON_LABELS } from './visit-end';

// The words and rules of the field ledger: what the sales reps of an outlet did on a day, each line with its visit.

export const FIELD_LEDGER_ROW_KINDS = ['van_sale', 'booked_order', 'collection', 'stop'] as const;
export type FieldLedgerRowKind = (typeof FIELD_LEDGER_ROW_KINDS)[number];

/**
 * Built from the kinds, so a new kind becomes a filter by itself, and the label table then won't
 * compile until it has a word for it.
 */
export const FIELD_LEDGER_KIND_FILTERS = ['all', ...FIELD_LEDGER_ROW_KINDS] as const;
export type FieldLedgerKindFilter = (typeof FIELD_LEDGER_KIND_FILTERS)[number];

/** A booked order in one of these stages hasn't been handed over yet. */
export const OPEN_TICKET_STATUSES = ['placed', 'processing', 'packing', 'packed', 'shipped'] as const;

/**
 * Just the kind is certain; the ids depend on what the row came from, and code that uses them has
 * to allow for none.
 */
export interface FieldLedgerRow {
  kind: FieldLedgerRowKind;
  visitId?: string | null;
  agentUserId?: string | null;
  saleId?: string | null;
  customerId?: string | null;
}

/** One visit, or one rep's day. */
export interface FieldLedgerScope {
  visitId?: string | null;
  agentUserId?: string | null;
}

const KIND_LABELS: Readonly<Record<FieldLedgerKindFilter, string>> = {
  all: 'All',
  van_sale: 'Van sale',
  booked_order: 'Booked order',
  collection: 'Collection',
  stop: 'Visit',
};

export const fieldLedgerKindLabel = (kind: FieldLedgerRowKind): string => KIND_LABELS[kind];
export const fieldLedgerKindFilterLabel = (filter: FieldLedgerKindFilter): string => KIND_LABELS[filter];

export const collectionTenderLabel = (tender: unknown): string => (tender === 'cheque' ? 'Cheque' : 'Cash');

/**
 * Numbers become text, so 12 and "12" are the same id. Null is caught first, because String(null)
 * would give the word "null" as an id.
 */
export const normalizeLedgerId = (value: unknown): string | null => trimmedText(value == null ? null : String(value));

export const isVisitStamped = (visitId: unknown): boolean => normalizeVisitId(visitId) !== null;

/**
 * Either sign is enough. The mode keeps an order booked after it has left the open stages, and an
 * open stage marks one whose mode is missing. What has neither is a van sale.
 */
export function fieldLedgerSaleKind(sale: {
  fulfillmentMode?: unknown;
  fulfillmentStatus?: unknown;
}): 'booked_order' | 'van_sale' {
  const stage = wordOf(sale.fulfillmentStatus);
  const isBooked =
    wordOf(sale.fulfillmentMode) === 'deliver_later' || OPEN_TICKET_STATUSES.some((open) => open === stage);
  return isBooked ? 'booked_order' : 'van_sale';
}

/**
 * The plain type "payment" stands for cash. Other types give null, which means no tender is known,
 * not that it was cash.
 */
export function fieldLedgerCollectionTender(type: unknown): 'cheque' | 'cash' | null {
  const word = wordOf(type);
  if (word === 'cheque') return 'cheque';
  return word === 'payment' ? 'cash' : null;
}

/** Also one that bounced: its money isn't there. */
export function isChequePending(details: unknown): boolean {
  // An empty status isn't pending. Every other word except "cleared" is, so a status that is new
  // to this code keeps the money out of the sums.
  const status = wordOf(readRecord(details)?.status);
  return status !== '' && status !== 'cleared';
}

export const isCancelledVisit = (status: unknown): boolean => wordOf(status) === 'cancelled';

/**
 * A written reason is enough, even where productive is true. A productive of null or undefined
 * says nothing and doesn't make it a stop without a sale.
 */
export const isNoSaleStop = (stop: { unproductiveReason?: unknown; productive?: boolean | null }): boolean =>
  trimmedText(stop.unproductiveReason) !== null || stop.productive === false;

/**
 * In a Map just the listed reasons are found; a plain object would also answer to inherited names
 * such as "constructor".
 */
const REASON_LABELS = new Map<string, string>(Object.entries(UNPRODUCTIVE_REASON_LABELS));

/**
 * A reason without a label is shown as it was stored, so it isn't lost.
 */
export const stopReasonLabel = (reason: string | null | undefined): string | null =>
  reason ? (REASON_LABELS.get(reason) ?? reason) : null;

/**
 * The date is that of the store's zone, not the device's, so a sale near midnight can belong to
 * another day than the local clock says. A missing date or an unreadable instant never matches.
 */
export function belongsToOutletDate(
  instant: string | null | undefined,
  date: string | null | undefined,
  zone?: string | null,
): boolean {
  const time = Date.parse(instant ?? '');
  return Boolean(date) && !Number.isNaN(time) && businessDateInTimezone(time, zone) === date;
}

export const matchesFieldLedgerKind = (kind: FieldLedgerRowKind, filter: FieldLedgerKindFilter): boolean =>
  filter === 'all' || kind === filter;

export const filterFieldLedgerRows = <Row extends { kind: FieldLedgerRowKind }>(
  rows: readonly Row[],
  filter: FieldLedgerKindFilter,
): Row[] => rows.filter((row) => matchesFieldLedgerKind(row.kind, filter));

/**
 * Blank ids don't count as a scope, in line with the matching below, which ignores them.
 */
export const hasFieldLedgerScope = (scope: FieldLedgerScope): boolean =>
  normalizeLedgerId(scope.visitId) !== null || normalizeLedgerId(scope.agentUserId) !== null;

/** A visit decides alone, whoever's day it was. */
export function matchesFieldLedgerScope(row: FieldLedgerScope, scope: FieldLedgerScope): boolean {
  const visitId = normalizeLedgerId(scope.visitId);
  // Returns either way, so the agent isn't looked at once a visit is given. The row's id goes
  // through normalizeVisitId, the same reading that decides whether a row is stamped.
  if (visitId) return normalizeVisitId(row.visitId) === visitId;
  const agentUserId = normalizeLedgerId(scope.agentUserId);
  // Without an agent either, the scope is empty and each row matches.
  return !agentUserId || normalizeLedgerId(row.agentUserId) === agentUserId;
}

export const filterFieldLedgerByScope = <Row extends FieldLedgerScope>(
  rows: readonly Row[],
  scope: FieldLedgerScope,
): Row[] => rows.filter((row) => matchesFieldLedgerScope(row, scope));

export const keepVisitStampedRows = <Row extends { visitId?: unknown }>(rows: readonly Row[]): Row[] =>
  rows.filter((row) => isVisitStamped(row.visitId));

/** Of the texts that a sale keeps, the first that can be read says whether it was taken along. */
export function fulfillmentModeFrom(first: unknown, second: unknown): string | null {
  // The second is used if the first can't be read at all, not if it merely lacks a mode.
  const record = readRecord(first) ?? readRecord(second) ?? {};
  const source = isRecord(record.source) ? record.source : {};
  // The record itself goes before its source, and within each the name with an underscore before
  // the other. Only null and undefined move on to the next; an empty text or a number ends the
  // search, and a number then gives null.
  const mode =
    record.fulfillment_mode ?? record.fulfillmentMode ?? source.fulfillment_mode ?? source.fulfillmentMode ?? null;
  return typeof mode === 'string' ? mode : null;
}

export type FieldLedgerTapTarget =
  { kind: 'sales' } | { kind: 'orders'; saleId: string } | { kind: 'customer'; customerId: string };

/**
 * A van sale needs no id, as its target is the list of sales. A booked order without a saleId
 * falls through to its customer, like collections and stops, and null means that there is nothing
 * to open.
 */
export function fieldLedgerTapTarget({ kind, saleId, customerId }: FieldLedgerRow): FieldLedgerTapTarget | null {
  if (kind === 'van_sale') return { kind: 'sales' };
  if (kind === 'booked_order' && saleId) return { kind: 'orders', saleId };
  return customerId ? { kind: 'customer', customerId } : null;
}
