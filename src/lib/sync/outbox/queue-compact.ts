import { parseStage, stageRank } from '@/lib/orders/fulfillment-stages';
import { compareText } from '@/lib/text/compare-text';
import { unionChangedFieldsForSupersede } from '../push/product-rebase';
import { BALANCE_ONLY_KEY, withoutLocalQueueKeys } from './payload-keys';
import { parseQueuePayload, type QueuePayload } from './queue-payload';

/** What the planners see of a queued change. */
export interface CompactRow {
  id: string;
  entityId: string;
  operation: string;
  clientTimestamp: string | null;
  syncStatus: string;
  retryPolicyReason: string | null;
  payload?: QueuePayload | null;
}

export interface CompactPlan {
  /** Rows that a later change of the same record makes needless. */
  supersedeIds: string[];
  /** Kept rows that failed and now deserve another try. */
  requeueIds: string[];
  /** Kept rows that take over what only the rows before them said. */
  rewrites: { id: string; operation: string; payload: QueuePayload }[];
}

/** A kept row that stopped for one of these reasons isn't sent again by itself. */
const COMPACT_KEEPER_NO_REQUEUE_REASONS: readonly (string | null)[] = [
  'non_retriable',
  'store_session_mismatch',
  'gate_b_waiting',
];

const STATUS_KEYS = ['fulfillment_status', 'fulfillmentStatus'] as const;

/** Keeps the latest change of each customer. */
export function planCustomerQueueCompact(rows: readonly CompactRow[]): CompactPlan {
  return plan(rows, byTime);
}

/** Keeps each order's change with the furthest delivery stage, whatever was queued later: an order never goes back. */
export function planOrderQueueCompact(rows: readonly CompactRow[]): CompactPlan {
  return plan(rows, (a, b) => payloadStageRank(a.payload) - payloadStageRank(b.payload) || byTime(a, b));
}

/** What a change carries beside the fields of its record. */
const CONFLICT_KEYS = ['version', 'conflict_hint', 'conflict_resolution'];

/** True when the later change sets every field that the older one does. One that can't be read may say anything. */
export function saysNoMoreThan(olderPayload: string | null, laterPayload: string | null): boolean {
  const [older, later] = [parseQueuePayload(olderPayload), parseQueuePayload(laterPayload)];
  if (!older || !later) return false;
  return Object.keys(withoutLocalQueueKeys(older)).every((key) => key in later || CONFLICT_KEYS.includes(key));
}

function plan(rows: readonly CompactRow[], order: (a: CompactRow, b: CompactRow) => number): CompactPlan {
  const result: CompactPlan = { supersedeIds: [], requeueIds: [], rewrites: [] };
  for (const group of updatesByRecord(rows)) {
    const ordered = group.sort(order);
    const keeper = ordered.pop();
    const superseded = ordered.filter((row) => !outlasts(row, keeper));
    if (!keeper || superseded.length === 0) continue;
    result.supersedeIds.push(...superseded.map((row) => row.id));
    if (keeper.syncStatus === 'failed' && !COMPACT_KEEPER_NO_REQUEUE_REASONS.includes(keeper.retryPolicyReason)) {
      result.requeueIds.push(keeper.id);
    }
    const rewrite = takeOver(keeper, superseded);
    if (rewrite) result.rewrites.push(rewrite);
  }
  return result;
}

/**
 * Taking a payment is no edit. The record that it sends may be the server's by then, so an edit that waits for a person to
 * decide goes on waiting.
 */
const outlasts = (row: CompactRow, keeper: CompactRow | undefined): boolean =>
  keeper?.payload?.[BALANCE_ONLY_KEY] === true &&
  row.retryPolicyReason === 'needs_review' &&
  row.payload?.[BALANCE_ONLY_KEY] !== true;

function updatesByRecord(rows: readonly CompactRow[]): Iterable<CompactRow[]> {
  const groups = new Map<string, CompactRow[]>();
  for (const row of rows) {
    const recordId = row.entityId.trim();
    if (!recordId || (row.operation !== 'update' && row.operation !== 'upsert')) continue;
    const group = groups.get(recordId);
    if (group) group.push(row);
    else groups.set(recordId, [row]);
  }
  return groups.values();
}

function byTime(a: CompactRow, b: CompactRow): number {
  return compareText(a.clientTimestamp ?? '', b.clientTimestamp ?? '') || compareText(a.id, b.id);
}

function payloadStageRank(payload: QueuePayload | null | undefined): number {
  const status = STATUS_KEYS.map((key) => payload?.[key]).find((value) => typeof value === 'string');
  return typeof status === 'string' ? stageRank(parseStage(status)) : -1;
}

/**
 * Each change may carry only some of the record's fields: those that the kept one lacks would otherwise never reach the
 * server. And a change that could create the record must stay one that can.
 */
function takeOver(keeper: CompactRow, superseded: readonly CompactRow[]): CompactPlan['rewrites'][number] | null {
  if (!keeper.payload) return null;
  const inherited: QueuePayload = {};
  for (const row of [...superseded].sort(byTime)) Object.assign(inherited, withoutLocalQueueKeys(row.payload));
  delete inherited.conflict_hint;
  if (payloadStageRank(keeper.payload) >= 0) for (const key of STATUS_KEYS) delete inherited[key];

  const payload: QueuePayload = { ...inherited, ...keeper.payload };
  // A payment that follows an edit now carries that edit.
  if (superseded.some((row) => !row.payload?.[BALANCE_ONLY_KEY])) delete payload[BALANCE_ONLY_KEY];
  // Where a list says which fields count, it has to name the inherited ones too; without one they all do.
  const changedFields = unionChangedFieldsForSupersede(
    keeper.payload.changed_fields,
    superseded.map((row) => row.payload),
  );
  if (changedFields) payload.changed_fields = changedFields;
  else delete payload.changed_fields;
  const operation = superseded.some((row) => row.operation === 'upsert') ? 'upsert' : keeper.operation;
  return { id: keeper.id, operation, payload };
}
