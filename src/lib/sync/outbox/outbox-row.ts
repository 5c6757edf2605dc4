import type { ALLOCATION_MANUAL_RETRY_REASON, ALLOCATION_REVIEW_DECISION_REASON } from '../review/allocation-review';
import { kindsThat } from './kinds';

/** A row is open, that is unsent, until it is "synced". */
export type OutboxStatus = 'pending' | 'processing' | 'failed' | 'synced';

export type OutboxOperation = 'create' | 'update' | 'upsert' | 'delete';

/** A payment allocation whose payment or order isn't on the server yet: sent again after a wait of its own. */
export const ALLOCATION_PARENT_WAIT_REASON = 'allocation_parent_wait';

/** Why a row waits or stopped. An ordinary row has none. */
export type OutboxRetryReason =
  /** Parked until a person decides. */
  | 'needs_review'
  /** Refused for good. */
  | 'non_retriable'
  /** Another device saved a newer version of the record. */
  | 'version_conflict'
  /** Merged after a version conflict, and on its way again. */
  | 'auto_rebase'
  /** Overtaken by a newer local change of the same record. */
  | 'compacted_latest_intent'
  /** Belongs to another outlet than the one that syncs now. */
  | 'store_session_mismatch'
  /** Held by the server until its author or its parent record is known there. */
  | 'gate_b_waiting'
  /** Waits for an active staff sign-in on this till. */
  | 'auth_required'
  /** The server broke, not the change. */
  | 'server_fault'
  /** This device's database lacks a table or column. */
  | 'local_schema_fault'
  | typeof ALLOCATION_PARENT_WAIT_REASON
  | typeof ALLOCATION_MANUAL_RETRY_REASON
  | typeof ALLOCATION_REVIEW_DECISION_REASON
  | 'store_not_selling';

/** A row of `sync_queue` as the table has it. */
export interface OutboxEntry {
  id: string;
  /** The synced table that the change belongs to. */
  entity_type: string;
  /** The record's id; for sales and stock it may be the outlet's id, a colon and the record's id. */
  entity_id: string;
  operation: OutboxOperation;
  payload: string | null;
  client_timestamp: string | null;
  server_timestamp: string | null;
  sync_status: OutboxStatus;
  conflict_resolution: string | null;
  /** How often the row was taken for sending. */
  retry_count: number;
  last_error: string | null;
  last_server_version: number | null;
  last_conflict_at: string | null;
  retry_policy_reason: OutboxRetryReason | null;
  created_at: string | null;
  synced_at: string | null;
  processing_started_at: string | null;
  created_by_user_id: string | null;
  /** How often the server refused it. */
  push_attempts: number | null;
  outbox_author_token: string | null;
}

/** Types whose entity id may be the outlet's id, a colon and the record's id. */
export const OUTLET_SCOPED_ID_TYPES = kindsThat(({ id }) => id === 'outlet');

/** The id of the record that a row is about. */
export function queueRecordId(entityType: string, entityId: string): string {
  if (!OUTLET_SCOPED_ID_TYPES.includes(entityType)) return entityId;
  const colon = entityId.indexOf(':');
  return colon > 0 && colon < entityId.length - 1 ? entityId.slice(colon + 1) : entityId;
}
