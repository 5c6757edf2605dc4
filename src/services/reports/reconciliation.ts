/*
 * Reads a store's reconciliation report and saves reviews of its issues through the REST client.
 * Both calls build their path from a query of the same form, so a review can be sent with the very
 * filters its report was read with.
 */
import type { ReconciliationReport, ReviewStatus } from '@/lib/reports/reconciliation';
import { apiClient } from '@/services/api';

export type ReconciliationPeriod = 'policy' | 'daily' | 'weekly' | 'monthly';

export interface ReconciliationQuery {
  repId?: string | null;
  from?: string | null;
  to?: string | null;
  /**
   * 'policy' can't be sent: a caller that wants it leaves the period out.
   */
  period?: Exclude<ReconciliationPeriod, 'policy'> | null;
}

export interface ReconciliationReviewRequest {
  /** The same for every try of one save. */
  requestId: string;
  revision: unknown;
  issueKey: string;
  status: ReviewStatus;
  reason: string;
  references: readonly string[];
}

function pathOf(storeId: string, query: ReconciliationQuery, more = ''): string {
  const asked = new URLSearchParams();
  for (const name of ['repId', 'from', 'to', 'period'] as const) {
    const value = query[name];
    // Null, undefined and empty text are all left out of the query.
    if (value) asked.append(name, value);
  }
  const text = asked.toString();
  // With no filters there is no question mark either. Store "s1" with the period "daily" and
  // "/reviews" gives "/stores/s1/reconciliation/reviews?period=daily".
  return `/stores/${encodeURIComponent(storeId)}/reconciliation${more}${text && `?${text}`}`;
}

export const fetchReconciliation = (storeId: string, query: ReconciliationQuery): Promise<ReconciliationReport> =>
  apiClient.get<ReconciliationReport>(pathOf(storeId, query), undefined, { suppressPermissionDenied: true });

export async function saveReconciliationReview(
  storeId: string,
  query: ReconciliationQuery,
  body: ReconciliationReviewRequest,
): Promise<void> {
  await apiClient.post(pathOf(storeId, query, '/reviews'), body);
}
