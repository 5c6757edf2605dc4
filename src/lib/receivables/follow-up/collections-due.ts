export interface CollectionDue {
  customerId: string;
  name: string;
  phone?: string | null;
  dueCents: number;
  /** The time of the customer's oldest debit, paid or not. */
  openSince: string | null;
  /** The time of the oldest debt that still stands. */
  oldestUnpaidAt: string | null;
  ageDays: number | null;
  ageLabel: string;
}

const DAY_MS = 86_400_000;

export function formatCollectionAge(openSince: string | null, now: Date): Pick<CollectionDue, 'ageDays' | 'ageLabel'> {
  const since = Date.parse(openSince ?? '');
  if (Number.isNaN(since)) return { ageDays: null, ageLabel: 'Age unknown' };
  const ageDays = Math.max(0, Math.floor((now.getTime() - since) / DAY_MS));
  return { ageDays, ageLabel: ageDays === 1 ? '1 day' : `${ageDays} days` };
}

export { summarizeCustomerOutstandingRows as summarizeCollections } from './outstanding';
