import type { OutboxEntry, OutboxOperation } from '@/lib/sync/outbox/outbox-row';
import type { PushResult } from '@/lib/sync/push/push-result';

/** One outbox row on the wire. */
export interface PushOperation {
  /** The row's id: the server answers by it, and knows by it an operation that it has carried out already. */
  id: string;
  entity_type: string;
  entity_id: string;
  operation: OutboxOperation;
  payload: unknown;
  client_timestamp: string | null;
  retry_count: number;
  queued_by_user_id: string | null;
  queued_at: string | null;
  outbox_author_token: string | null;
  /** Of a change that the server had taken once and has lost: when that was. */
  taken_at?: unknown;
  /** Of a customer whom a payment sends along. */
  balance_only?: unknown;
}

/** What one push of selected rows brought. */
export interface PushOutcome {
  results: PushResult[];
  /** Rows that were not sent, since the upload was cut off after others had arrived. */
  unsent?: { ids: string[]; error: string };
  /** The server takes only what was done before the membership ended. */
  drain_only?: boolean;
  membership_status?: string;
  cutoff_at?: string;
}

/** A sent row with what the server said of it. */
export interface AnsweredRow {
  row: OutboxEntry;
  result: PushResult;
}

/** What all push rounds of one cycle did. */
export interface PushReport {
  /** Rows that went out, and what the server did with them. */
  processed: number;
  succeeded: number;
  failed: number;
  /** Why the upload broke off; the rows that are left go with the next cycle. */
  failure: Error | null;
  /** More rows wait than one cycle has time for. */
  isTimeUp: boolean;
  /** The newest time that the server reported. */
  serverTimestamp?: string;
  /** The user's membership of the outlet ended then. */
  membershipCutoffAt?: string;
}

/** What became of a row that the server didn't save. */
export type Settlement =
  | 'refused'
  /** It goes again by itself, once what it waits for is there. */
  | 'waiting'
  | 'rebased'
  /** The server's word stands, and there is nothing left to send. */
  | 'closed'
  /** The record has an id that the server doesn't take. */
  | 'needs_new_id';
