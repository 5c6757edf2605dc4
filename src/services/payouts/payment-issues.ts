/*
 * Lists a store's payment reconciliation issues and sends the resolution of one of them to the
 * server. Request errors aren't caught here, so callers have to handle a rejected promise.
 */
import { apiClient } from '../api';

/** Money that the server received and that belongs to no sale. */
export interface PaymentIssue {
  id: string;
  type?: string;
  state?: string;
  amount_cents?: number;
  payment_ref?: string | null;
  sale_id?: string | null;
  customer_name?: string | null;
  phone?: string | null;
  created_at?: string | null;
}

export interface IssueResolution {
  ok: boolean;
  reason?: string;
  /** The same resolution was recorded before: its answer had been lost. */
  idempotent?: boolean;
}

const issuesPath = (storeId: string) => `/stores/${encodeURIComponent(storeId)}/commerce/reconciliation-issues`;

/**
 * Asks for open issues unless another state is given, and for 100 at most; no further page is
 * requested.
 */
export async function listStoreCommerceReconciliationIssues(storeId: string, state = 'open'): Promise<PaymentIssue[]> {
  const answer = await apiClient.get<{ issues?: PaymentIssue[] }>(
    `${issuesPath(storeId)}?state=${encodeURIComponent(state)}&limit=100`,
  );
  return answer.issues ?? [];
}

/**
 * The key travels in both the body and the header. Repeat a lost attempt with the same key, so
 * that the server can recognise it.
 */
export const resolveStoreCommerceReconciliationIssue = (issue: {
  storeId: string;
  issueId: string;
  reason: string;
  idempotencyKey: string;
}): Promise<IssueResolution> =>
  apiClient.post(
    `${issuesPath(issue.storeId)}/${encodeURIComponent(issue.issueId)}/resolve`,
    { reason: issue.reason, idempotencyKey: issue.idempotencyKey },
    { 'Idempotency-Key': issue.idempotencyKey },
  );
