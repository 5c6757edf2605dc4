/*
 * Shapes, labels, searches and adds up the money collected on visits. toPatternRow turns a loose
 * row of the server into a VisitCollectionRow, with trimmed text, a finite amount and the tender
 * resolved where that is possible. filterVisitCollectionPatternRows then keeps what belongs to a
 * visit, and the labels, the search, the sum and the counts work on the rows they are given. None
 * of those checks for a visit again, so a caller that wants visits alone has to filter first.
 */
import { clockTime } from '@/lib/dates/clock-time';
import { parseStoreInstant } from '@/lib/dates/store-instant';
import { type CollectionTender, collectionTender, isVisitStampedCollection } from '@/lib/field/collections';
import { sumCents } from '@/lib/sales/cents';
import { normalizeVisitId } from '@/lib/sales/sale-origin';
import { textSearch } from '@/lib/values/fold';
import { wordOf } from '@/lib/values/words';

// Money that sales reps took on their visits, as its report lists it.

type VisitChequeStatus = 'pending' | 'cleared' | 'bounced';

export interface VisitCollectionRow {
  id: string;
  visit_id: string | null;
  customer_name: string;
  agent_name: string;
  amount_cents: number;
  /**
   * May hold other text at run time, since toPatternRow casts a tender it can't resolve. Labels
   * and tones therefore look it up through known().
   */
  tender: CollectionTender;
  cheque_status: VisitChequeStatus | null;
  recorded_at: string;
  store_id: string;
  store_name: string;
  business_date: string;
}

const TENDERS: Record<CollectionTender, { label: string; type: string; tone: 'success' | 'warning' | 'primary' }> = {
  cash: { label: 'Cash', type: 'payment', tone: 'success' },
  cheque: { label: 'Cheque', type: 'cheque', tone: 'warning' },
  momo: { label: 'MoMo', type: 'mobile_money', tone: 'primary' },
};

/**
 * Own keys only, so that an inherited name such as "constructor" isn't taken for a tender.
 */
const isTender = (value: string): value is CollectionTender => Object.hasOwn(TENDERS, value);
const known = (tender: string) => (isTender(tender) ? TENDERS[tender] : undefined);

/** From a tender, or from the type of the account's line. */
export function resolveVisitCollectionTender(value: unknown): CollectionTender | null {
  const word = wordOf(value);
  return isTender(word) ? word : collectionTender(word);
}

const CHEQUE_STATUSES: readonly VisitChequeStatus[] = ['pending', 'cleared', 'bounced'];

/**
 * A word outside the list becomes null, the same as no status.
 */
export const resolveVisitChequeStatus = (value: unknown): VisitChequeStatus | null =>
  CHEQUE_STATUSES.find((status) => status === wordOf(value)) ?? null;

export const visitCollectionsTenderLabel = (tender: string): string => known(tender)?.label ?? 'Collection';

export const visitCollectionsKindBadgeTone = (tender: string) => known(tender)?.tone ?? ('neutral' as const);

export const visitCollectionsCustomerName = (row: Pick<VisitCollectionRow, 'customer_name'>): string =>
  row.customer_name.trim() || 'Customer';

export const visitCollectionsAgentName = (row: Pick<VisitCollectionRow, 'agent_name'>): string =>
  row.agent_name.trim() || 'Sales Rep';

const textOf = (value: unknown): string => String(value ?? '').trim();

/** A row of the server's answer. Without an id of its own, the visit and the time name it. */
export function toPatternRow(row: Readonly<Record<string, unknown>>): VisitCollectionRow {
  // The type is asked only when the tender field resolves to nothing.
  const tender = resolveVisitCollectionTender(row.tender) ?? resolveVisitCollectionTender(row.type);
  // A missing amount gives NaN here and is stored as 0, so that it can't spoil a sum.
  const amount = Number(row.amount_cents);
  // Without a collection_id, visit "visit-7" at "2026-05-04 09:15:30" gets the id
  // "visit-7:2026-05-04 09:15:30". Blank parts are dropped before the join, so no stray colon is
  // left.
  return {
    id: textOf(row.collection_id) || [row.visit_id, row.recorded_at].map(textOf).filter(Boolean).join(':'),
    visit_id: normalizeVisitId(row.visit_id),
    customer_name: textOf(row.customer_name),
    agent_name: textOf(row.agent_name),
    amount_cents: Number.isFinite(amount) ? amount : 0,
    // Whatever else it is, the visit's filter leaves it out.
    tender: tender ?? (textOf(row.tender) as CollectionTender),
    cheque_status: resolveVisitChequeStatus(row.cheque_status),
    recorded_at: textOf(row.recorded_at),
    store_id: textOf(row.store_id),
    store_name: textOf(row.store_name),
    business_date: textOf(row.business_date),
  };
}

/** A time without a zone is the outlet's own, and reads as it was written. */
export function visitCollectionsClockLabel(value: unknown): string {
  const text = String(value ?? '').trim();
  if (!text) return '—';
  // Matches a day, a space and a time, and cuts out the hours and minutes: "2026-05-04 09:15:30"
  // gives "09:15" with no shift of zone. Other forms, such as one with a "T", are parsed as an
  // instant below.
  const written = /^\d{4}-\d\d-\d\d (\d\d:\d\d)/.exec(text)?.[1];
  if (written) return written;
  const at = parseStoreInstant(text);
  return at ? clockTime(at) : text;
}

export function visitCollectionsStatusLabel({ tender, cheque_status }: VisitCollectionRow): string {
  const label = visitCollectionsTenderLabel(tender);
  return tender === 'cheque' && cheque_status ? `${label} · ${cheque_status}` : label;
}

export function visitCollectionsTrailingTone({ tender, cheque_status }: VisitCollectionRow) {
  // A cleared cheque is as settled as cash. Of the rest, a bounced one is "danger", and both a
  // pending one and one without a status are "warning".
  if (tender !== 'cheque' || cheque_status === 'cleared') return 'neutral';
  return cheque_status === 'bounced' ? 'danger' : 'warning';
}

export const visitCollectionsRowSubtitle = (row: VisitCollectionRow): string =>
  [visitCollectionsClockLabel(row.recorded_at), visitCollectionsAgentName(row), visitCollectionsStatusLabel(row)]
    .filter(Boolean)
    .join(' · ');

/**
 * The outlet goes in front, so equal ids from two outlets stay apart.
 */
export const visitCollectionsRowKey = ({ store_id, id }: VisitCollectionRow): string => `${store_id}:${id}`;

/**
 * Passes on the account's type for the tender, not the tender itself: "momo" goes as
 * "mobile_money", and an unknown tender as undefined. Null or missing rows give an empty list.
 */
export const filterVisitCollectionPatternRows = (rows?: readonly VisitCollectionRow[] | null): VisitCollectionRow[] =>
  (rows ?? []).filter(({ visit_id, tender }) => isVisitStampedCollection({ visit_id, type: known(tender)?.type }));

/**
 * Holds the words as they are shown, so a row with a blank customer is found by "Customer". The
 * amount isn't among them.
 */
const searchedText = (row: VisitCollectionRow): string =>
  [
    visitCollectionsCustomerName(row),
    visitCollectionsAgentName(row),
    visitCollectionsStatusLabel(row),
    row.store_name,
    row.visit_id,
    row.recorded_at,
  ]
    .map((text) => text ?? '')
    .join(' ');

export function filterVisitCollectionsBySearch(
  rows: readonly VisitCollectionRow[],
  query: string,
): VisitCollectionRow[] {
  // Made once for the query, then asked for each row.
  const isFound = textSearch(query);
  return rows.filter((row) => isFound(searchedText(row)));
}

/** A cheque counts once it is cleared: one that bounced brought nothing. */
export const visitCollectionsSumCents = (rows: readonly VisitCollectionRow[]): number =>
  sumCents(
    rows.filter(({ tender, cheque_status }) => tender !== 'cheque' || cheque_status === 'cleared'),
    ({ amount_cents }) => amount_cents,
  );

export function visitCollectionsKpiCounts(rows: readonly VisitCollectionRow[]) {
  // A pending cheque is counted under both cheque and pending, so the figures aren't meant to add
  // up to all. A row with an unknown tender is in all alone.
  const count = (isCounted: (row: VisitCollectionRow) => boolean) => rows.filter(isCounted).length;
  return {
    all: rows.length,
    cash: count(({ tender }) => tender === 'cash'),
    cheque: count(({ tender }) => tender === 'cheque'),
    momo: count(({ tender }) => tender === 'momo'),
    pending: count(({ tender, cheque_status }) => tender === 'cheque' && cheque_status === 'pending'),
  };
}
