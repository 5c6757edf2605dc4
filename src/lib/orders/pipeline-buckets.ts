import { wordOf } from '@/lib/values/words';

/** Placed, and not yet taken up. */
export const NEW_FULFILMENT_STATUSES: readonly string[] = ['placed', 'pending'];

/** Somewhere between approval and the customer's door. */
export const PROCESSING_FULFILMENT_STATUSES: readonly string[] = [
  'approved',
  'processing',
  'assigned',
  'packing',
  'packed',
  'ready',
  'ready_for_delivery',
  'shipped',
  'out_for_delivery',
];

export function fulfilmentPipelineBucket(status: string | null | undefined): 'new' | 'processing' | null {
  const word = wordOf(status).replaceAll('-', '_');
  if (NEW_FULFILMENT_STATUSES.includes(word)) return 'new';
  return PROCESSING_FULFILMENT_STATUSES.includes(word) ? 'processing' : null;
}

/** The same test in SQL. Never give it text that came from outside. */
export function fulfilmentStatusInSql(expression: string, statuses: readonly string[]): string {
  const list = statuses.map((status) => `'${status}'`).join(', ');
  return `LOWER(REPLACE(TRIM(COALESCE(${expression}, '')), '-', '_')) IN (${list})`;
}
