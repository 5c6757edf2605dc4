import { parseStage, stageRank } from '@/lib/orders/fulfillment-stages';
import { compareText } from '@/lib/text/compare-text';
import { unionChangedFieldsForSupersede } from '../push/product-rebase';
import { BALANCE_ONLY_KEY, isLocalQueueKey, withoutLocalQueueKeys } from './payload-keys';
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
  /** Changes go out in the order of these times. */
  queuedAt?: string | null;
}

/** A customer got a phone number. Whoever had it before must have given it up at the server by then. */
export interface NumberGiven {
  customerId: string;
  queuedAt: string;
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

/**
 * Keeps the latest change of each customer. One that others lean on keeps its place in the queue: sent later, a customer
 * who got the number that it gives up would be taken for this one.
 */
export function planCustomerQueueCompact(
  rows: readonly CompactRow[],
  numbersGiven: readonly NumberGiven[] = [],
): CompactPlan {
  return plan(rows, byTime, {
    findKeeper: latestEdit,
    keepsPlace: (row, keeper) => setsOwnTerms(row, keeper) || givesUpNumber(row, keeper, numbersGiven),
  });
}

/** Keeps each order's change with the furthest delivery stage, whatever was queued later: an order never goes back. */
export function planOrderQueueCompact(rows: readonly CompactRow[]): CompactPlan {
  return plan(rows, (a, b) => payloadStageRank(a.payload) - payloadStageRank(b.payload) || byTime(a, b));
}

/** What a change carries beside the fields of its record. */
const CONFLICT_KEYS = ['version', 'conflict_hint', 'conflict_resolution'];

/**
 * What an older change still has to say once a later one of the same record is saved: null when that is nothing. One that
 * can't be read may say anything.
 */
export function leftOfOvertaken(olderPayload: string | null, laterPayload: string | null): QueuePayload | null {
  const [older, later] = [parseQueuePayload(olderPayload), parseQueuePayload(laterPayload)];
  if (!older || !later) return older ?? {};
  const [olderFields, laterFields] = [older, later].map(({ changed_fields: fields }) =>
    Array.isArray(fields) ? fields.map(String) : null,
  );
  const isSaidLater = (key: string) => (laterFields ? laterFields.includes(key) : key in later);
  const said = olderFields ?? Object.keys(withoutLocalQueueKeys(older)).filter((key) => !CONFLICT_KEYS.includes(key));
  const left = said.filter((key) => !isSaidLater(key));
  if (left.length === 0) return null;
  if (olderFields) return { ...older, changed_fields: left };
  return Object.fromEntries(
    Object.entries(older).filter(([key, value]) => isLocalQueueKey(key) || !isSaidLater(key) || value === later[key]),
  );
}

interface KeepingRules {
  /** Of rows in their order, the one that takes over the others; by default the last. */
  findKeeper?: (ordered: readonly CompactRow[]) => CompactRow | undefined;
  keepsPlace?: (row: CompactRow, keeper: CompactRow) => boolean;
}

function plan(
  rows: readonly CompactRow[],
  order: (a: CompactRow, b: CompactRow) => number,
  { findKeeper = (ordered) => ordered.at(-1), keepsPlace = () => false }: KeepingRules = {},
): CompactPlan {
  const result: CompactPlan = { supersedeIds: [], requeueIds: [], rewrites: [] };
  for (const group of updatesByRecord(rows)) {
    const ordered = group.sort(order);
    const keeper = findKeeper(ordered);
    if (!keeper) continue;
    const others = ordered.filter((row) => row !== keeper && !outlasts(row, keeper));
    const standing = new Set(others.filter((row) => keepsPlace(row, keeper)));
    result.rewrites.push(...[...standing].flatMap((row) => withoutOverruled(row, keeper)));
    const superseded = others.filter((row) => !standing.has(row));
    if (superseded.length === 0) continue;
    result.supersedeIds.push(...superseded.map((row) => row.id));
    if (keeper.syncStatus === 'failed' && !COMPACT_KEEPER_NO_REQUEUE_REASONS.includes(keeper.retryPolicyReason)) {
      result.requeueIds.push(keeper.id);
    }
    const rewrite = takeOver(keeper, superseded);
    if (rewrite) result.rewrites.push(rewrite);
  }
  return result;
}

const isEdit = ({ payload }: CompactRow): boolean => payload?.[BALANCE_ONLY_KEY] !== true;

const waitsForPerson = ({ retryPolicyReason: reason }: CompactRow): boolean =>
  reason === 'needs_review' || reason === 'non_retriable';

/**
 * Taking a payment is no edit. The record that it sends may be the server's by then, so an edit that waits for a person to
 * decide goes on waiting.
 */
const outlasts = (row: CompactRow, keeper: CompactRow): boolean =>
  !isEdit(keeper) && waitsForPerson(row) && isEdit(row);

/**
 * What a payment sends along is added to the edit before it. The edit keeps its author, who may have rights that whoever
 * took the payment lacks, and its place before the sales that it made possible.
 */
function latestEdit(ordered: readonly CompactRow[]): CompactRow | undefined {
  const edit = ordered.findLast(isEdit);
  return edit && !waitsForPerson(edit) ? edit : ordered.at(-1);
}

const TERMS = ['credit_limit_cents', 'payment_terms_days'];

/** Sales on account that follow go by them, and not everybody who edits a customer may set them. */
const setsOwnTerms = (row: CompactRow, keeper: CompactRow): boolean =>
  TERMS.some((key) => row.payload?.[key] !== undefined && keeper.payload?.[key] === undefined);

function givesUpNumber(row: CompactRow, keeper: CompactRow, given: readonly NumberGiven[]): boolean {
  const [from, to] = [row.queuedAt ?? '', keeper.queuedAt ?? ''];
  const isBetween = ({ customerId, queuedAt }: NumberGiven) =>
    customerId !== row.entityId.trim() && queuedAt >= from && queuedAt <= to;
  return isEdit(row) && !waitsForPerson(row) && given.some(isBetween);
}

/** A number that this change gives up must be free in its place, whichever the customer gets in the end. */
const TAKEN_FROM_LATER = ['phone', 'version'];

/** The later change may be through before this one is. What it says otherwise must not be undone then. */
function withoutOverruled({ id, operation, payload }: CompactRow, keeper: CompactRow): CompactPlan['rewrites'] {
  const entries = Object.entries(payload ?? {});
  const kept = entries.flatMap((entry) => {
    const [key, value] = entry;
    const later = keeper.payload?.[key];
    if (isLocalQueueKey(key) || later === undefined || later === value) return [entry];
    return TAKEN_FROM_LATER.includes(key) ? [[key, later]] : [];
  });
  const isSame = entries.every((entry, index) => entry === kept[index]);
  return isSame ? [] : [{ id, operation, payload: Object.fromEntries(kept) }];
}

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
  for (const row of superseded) {
    if (isEdit(row) || byTime(row, keeper) < 0) continue;
    // The edit's version tells the server what its author knew.
    Object.assign(payload, withoutLocalQueueKeys(row.payload), { version: keeper.payload.version });
  }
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
