/*
 * Picks out the collections made on a visit, names how the money was given, and reads the state of
 * a cheque. A row passes when it has both a visit id and one of the listed types; an unknown
 * tender or cheque state comes back as null.
 */
import { readRecord } from '@/lib/values/server-row';
import { wordOf } from '@/lib/values/words';

// Which money of a customer's account a sales rep took on a visit.

export const VISIT_COLLECTION_TYPES = ['payment', 'cheque', 'mobile_money'] as const;

export const VISIT_COLLECTIONS_COPY = {
  title: 'Visit collections',
  hint: 'Cash, cheques and mobile money taken on customer visits.',
} as const;

export type CollectionTender = 'cash' | 'cheque' | 'momo';

export const isVisitStampedCollection = (row: { visit_id?: unknown; type?: unknown }): boolean =>
  wordOf(row.visit_id) !== '' && VISIT_COLLECTION_TYPES.some((type) => type === wordOf(row.type));

export const filterVisitCollections = <Row extends { visit_id?: unknown; type?: unknown }>(
  rows: readonly Row[] | null | undefined,
): Row[] => (rows ?? []).filter(isVisitStampedCollection);

/**
 * The keys are the types of VISIT_COLLECTION_TYPES; one added only there would pass the filter but
 * have no tender.
 */
const TENDERS = new Map<string, CollectionTender>([
  ['payment', 'cash'],
  ['cheque', 'cheque'],
  ['mobile_money', 'momo'],
]);

export const collectionTender = (type: unknown): CollectionTender | null => TENDERS.get(wordOf(type)) ?? null;

const CHEQUE_STATUSES = ['pending', 'cleared', 'bounced'] as const;

export function chequeStatusFromDetails(details: unknown): (typeof CHEQUE_STATUSES)[number] | null {
  const status = wordOf(readRecord(details)?.status);
  return CHEQUE_STATUSES.find((known) => known === status) ?? null;
}
