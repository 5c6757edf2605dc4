import { tillBusinessRange } from '@/lib/reports/business-range';

/** The business dates of a chosen period; none of them for all time. */
export function fieldPeriodOf(rangeId: string, timezone: string): { fromDate: string; toDate: string } {
  if (rangeId === 'all') return { fromDate: '', toDate: '' };
  const { start, end } = tillBusinessRange(rangeId, timezone);
  return { fromDate: start, toDate: end };
}
