import { SHORT_PICK_DECIDED } from '@/lib/orders/short-pick';
import { isRecord } from '@/lib/values/guards';
import type { ServerRow } from '@/lib/values/server-row';

/** What the server answers for one queued change. Fields of another type than these count as missing. */
export interface PushResult {
  /** The outbox row that is answered. */
  id: string;
  success?: boolean;
  /** False beside `success`: taken in, but not saved. */
  applied?: boolean;
  code?: string;
  /** For people to read. */
  error?: string;
  reason?: string;
  /** The same change is expected to succeed later. */
  retriable?: boolean;
  /** False asks for a person. */
  retryable?: boolean;
  needs_review?: boolean;
  non_retriable?: boolean;
  server_timestamp?: string;
  /** The server had this change already. */
  idempotent_hit?: boolean;
  server_inventory?: ServerRow;
  server_location_balance?: ServerRow;
  /** The record as the server saved it. */
  row?: ServerRow;
  /** The product that has the pushed one's barcode or SKU. */
  existing_name?: string;
  /** The customer that a pushed one was merged into. */
  winner_id?: string;
  /** The server's copy of a payment's share that it refused. */
  server_row?: ServerRow;
  /** By table, the records of a sale that was to be voided or cancelled, and of what came back of it. */
  sale_records?: ServerRow;
  conflicts?: PushConflict[];
  /** What makes an allocation's payment land elsewhere than the till said. */
  correction?: ServerRow;
  released_by?: string;
  author_user_id?: string;
  parent_entity_type?: string;
  parent_entity_id?: string;
  /** Only on the result that the device makes itself when a request was refused for one row's sake. */
  request_status?: number;
}

/** Another device saved a newer version of the record. */
export interface PushConflict {
  /** The outbox row. */
  id?: string;
  entity_id?: string;
  server: ServerRow | null;
  client: ServerRow | null;
  message: string | null;
}

const text = (value: unknown): string | undefined =>
  typeof value === 'string' || typeof value === 'number' ? String(value) : undefined;
const flag = (value: unknown): boolean | undefined => (typeof value === 'boolean' ? value : undefined);
const record = (value: unknown): ServerRow | undefined => (isRecord(value) ? value : undefined);

export function readPushResult(value: unknown): PushResult | null {
  if (!isRecord(value)) return null;
  const id = text(value.id);
  if (id === undefined) return null;
  return {
    id,
    success: flag(value.success),
    applied: flag(value.applied),
    code: text(value.code),
    error: text(value.error),
    reason: text(value.reason),
    retriable: flag(value.retriable),
    retryable: flag(value.retryable),
    needs_review: flag(value.needs_review) || flag(value.needsReview),
    non_retriable: flag(value.non_retriable),
    server_timestamp: text(value.server_timestamp),
    idempotent_hit: flag(value.idempotent_hit),
    server_inventory: record(value.server_inventory),
    server_location_balance: record(value.server_location_balance),
    row: record(value.row),
    existing_name: text(value.existing_name),
    winner_id: text(value.winner_id),
    server_row: record(value.server_row),
    sale_records: record(value.sale_records),
    conflicts: readPushConflicts(value.conflicts),
    correction: record(value.correction),
    released_by: text(value.released_by),
    author_user_id: text(value.author_user_id),
    parent_entity_type: text(value.parent_entity_type),
    parent_entity_id: text(value.parent_entity_id),
  };
}

export function readPushConflicts(value: unknown): PushConflict[] {
  if (!Array.isArray(value)) return [];
  return value.filter(isRecord).map((conflict) => ({
    id: text(conflict.id),
    entity_id: text(conflict.entity_id),
    server: record(conflict.server) ?? null,
    client: record(conflict.client) ?? null,
    message: text(conflict.message) ?? null,
  }));
}

/**
 * A change of a record that the server has deleted has arrived as well: nothing is left to change. Nor is there where it
 * knows already what an order gets.
 */
export function pushResultStoredOnServer({ success, applied, code, error = '' }: PushResult): boolean {
  return (success === true && applied !== false) || code === 'DELETED_ON_SERVER' || SHORT_PICK_DECIDED.test(error);
}

/** How a cycle's uploads went. Excluded rows are none of its successes and none of its failures. */
export function pushCycleStatus(succeeded: number, total: number, excluded: number): 'success' | 'partial' | 'failed' {
  if (succeeded === total - excluded) return 'success';
  return succeeded > 0 ? 'partial' : 'failed';
}

/** What to tell when the server put a payment on other sales than the till did; null when there is nothing to tell. */
export function splitCorrectionNotice(correction: unknown): string | null {
  if (!isRecord(correction) || correction.kind === 'duplicate') return null;
  const note = typeof correction.note === 'string' ? correction.note.trim() : '';
  if (!note) return null;
  return `A payment was re-applied on sync. ${note} The customer's Account History shows the split.`;
}
