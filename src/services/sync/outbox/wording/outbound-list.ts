import { withLocalDb } from '@/db';
import { BLOCKED_ROW_SQL, HELD_FOR_OUTLET_SQL } from '@/db/push-selection';
import { normalizeId } from '@/lib/ids/normalize-id';
import { type HomeOutboundView, homeOutboundVisible, outletOfChange } from '@/lib/sync/outbox/home-outbound';
import {
  ALLOCATION_PARENT_WAIT_REASON,
  type OutboxEntry,
  type OutboxOperation,
  type OutboxRetryReason,
  type OutboxStatus,
} from '@/lib/sync/outbox/outbox-row';
import { STORE_MISMATCH_REFUSED_BY_KEY } from '@/lib/sync/outbox/payload-keys';
import { parseQueuePayload, type QueuePayload } from '@/lib/sync/outbox/queue-payload';
import { queuedRowOwnerStoreId } from '@/lib/sync/outbox/row-owner';
import { AUTH_REQUIRED_RETRY_REASON, GATE_B_WAITING_REASON } from '@/lib/sync/push/gate-b';
import { isCustomerRemovalPayload } from '@/lib/sync/review/customer-merge';
import { OPEN_ROW_SQL } from '@/services/local-write/open-rows';
import { currentSyncStoreId } from '../owner';
import { summarizeQueuedChange } from './change-summary';
import { lookupOutboundFacts, type OutboundFacts } from './outbound-facts';
import { blockedUploadCopy, explainStoppedUpload, plainLanguagePushError, type StoppedUpload } from './upload-copy';
import { isNeverDiscarded, outboundWillUpload } from './upload-rules';

/** A change on its way to the server, as a person reads it. */
export interface OutboundStatusItem {
  /** The outbox row. */
  id: string;
  /** The outlet that it belongs to. */
  storeId: string | null;
  entityType: string;
  entityId: string;
  operation: OutboxOperation;
  createdAt: string | null;
  syncStatus: OutboxStatus;
  retryCount: number;
  pushAttempts: number;
  retryPolicyReason: OutboxRetryReason | null;
  entityLabel: string;
  /** What changed. */
  updatedHint: string | null;
  /** What changed, and on a line of its own why it is still here. */
  detail: string | null;
  lastError: string | null;
  willUpload: boolean;
  customerRemoval: boolean;
  hold: StoppedUpload | null;
}

export interface OutboundListOptions {
  /** The open outlet; without one the changes of all outlets are listed. */
  scopeStoreId?: string | null;
  homeVisibility?: HomeOutboundView['visibility'];
  homeViewerUserId?: string | null;
  /** Leaves out all others, of which there may be more than fit the list. */
  only?: keyof typeof ONLY_SQL;
}

const ONLY_SQL = {
  /** Sync may not send these by itself. */
  stopped: `(${BLOCKED_ROW_SQL} OR ${HELD_FOR_OUTLET_SQL})`,
  /** The server takes these once somebody has signed in, or another record has arrived. */
  waiting: `retry_policy_reason IN
    ('${GATE_B_WAITING_REASON}', '${AUTH_REQUIRED_RETRY_REASON}', '${ALLOCATION_PARENT_WAIT_REASON}')`,
};

export interface OutboundList {
  items: OutboundStatusItem[];
  /** There are more than are listed, or there may be. */
  truncated: boolean;
}

const DEFAULT_LIMIT = 50;

/** A row with what the rules about uploads need of it. */
interface ListedRow {
  row: OutboxEntry;
  storeId: string | null;
  payload: QueuePayload | null;
  willUpload: boolean;
}

/** Unsent changes: first those that failed, then those on their way, then those that wait, each the oldest first. */
export async function listOutboundStatusItems(
  limit = DEFAULT_LIMIT,
  { scopeStoreId, homeVisibility = 'store', homeViewerUserId, only }: OutboundListOptions = {},
): Promise<OutboundList> {
  const syncStoreId = await currentSyncStoreId();
  const openStoreId = scopeStoreId?.trim();
  // Whose changes they are is known only once they are read.
  const readLimit = openStoreId ? Math.max(limit * 8, 64) : limit;
  const rowsSql = `sync_queue WHERE ${OPEN_ROW_SQL} AND ${only ? ONLY_SQL[only] : 'TRUE'}`;
  return withLocalDb(async (db) => {
    const total = await db.getFirstAsync<{ n: number }>(`SELECT COUNT(*) AS n FROM ${rowsSql}`);
    const rows = await db.getAllAsync<OutboxEntry>(
      `SELECT * FROM ${rowsSql}
       ORDER BY CASE sync_status WHEN 'failed' THEN 0 WHEN 'processing' THEN 1 ELSE 2 END, created_at LIMIT ?`,
      [readLimit],
    );
    const listed = rows.map((row) => toListedRow(row, syncStoreId));
    const view = {
      openStoreId: openStoreId ?? '',
      syncStoreId,
      visibility: homeVisibility,
      viewerUserId: homeViewerUserId,
    };
    const visible = openStoreId
      ? listed.filter(({ row, willUpload }) => homeOutboundVisible(row, willUpload, view))
      : listed;
    const shown = visible.slice(0, limit);

    const facts = await lookupOutboundFacts(
      db,
      shown.map(({ row, payload }) => ({ id: row.id, entityType: row.entity_type, entityId: row.entity_id, payload })),
    );
    return {
      items: shown.map((change) => toItem(change, facts.get(change.row.id))),
      truncated: openStoreId ? visible.length > limit || rows.length >= readLimit : (total?.n ?? 0) > shown.length,
    };
  });
}

function toListedRow(row: OutboxEntry, syncStoreId: string | null): ListedRow {
  const payload = parseQueuePayload(row.payload);
  const isReleased =
    syncStoreId !== null &&
    queuedRowOwnerStoreId(row) === syncStoreId &&
    normalizeId(payload?.[STORE_MISMATCH_REFUSED_BY_KEY]) !== syncStoreId;
  const willUpload = outboundWillUpload({
    syncStatus: row.sync_status,
    retryPolicyReason: row.retry_policy_reason,
    pushAttempts: row.push_attempts,
    heldReleasedForSyncStore: isReleased,
  });
  return { row, storeId: outletOfChange(row, syncStoreId), payload, willUpload };
}

function toItem(
  { row, storeId, payload, willUpload }: ListedRow,
  facts: OutboundFacts | undefined,
): OutboundStatusItem {
  const { entity_type: entityType, operation, last_error: lastError, retry_policy_reason: retryPolicyReason } = row;
  const summary = summarizeQueuedChange({ entityType, operation, payload, lookedUp: facts });
  const change = {
    entityType,
    operation,
    syncStatus: row.sync_status,
    retryPolicyReason,
    pushAttempts: row.push_attempts,
    willUpload,
    customerRemoval: entityType === 'customers' && isCustomerRemovalPayload(operation, payload),
  };
  const plainError = plainLanguagePushError(lastError, retryPolicyReason);
  // What is being sent at this moment has not stopped, whatever became of its last try.
  const whyStopped =
    row.sync_status === 'processing'
      ? null
      : (blockedUploadCopy({ ...change, lastError, errorMessage: lastError }) ?? plainError);
  return {
    id: row.id,
    storeId,
    entityType,
    entityId: row.entity_id,
    operation,
    createdAt: row.created_at,
    syncStatus: row.sync_status,
    retryCount: row.retry_count ?? 0,
    pushAttempts: row.push_attempts ?? 0,
    retryPolicyReason,
    entityLabel: summary.title,
    updatedHint: summary.detail,
    detail: [summary.detail, whyStopped].filter(Boolean).join('\n') || null,
    lastError: plainError ?? lastError,
    willUpload,
    customerRemoval: change.customerRemoval,
    hold: withoutLoss(explainStoppedUpload({ ...change, errorMessage: lastError }), entityType),
  };
}

/** Nobody is offered to give up money that may exist nowhere else. */
function withoutLoss(hold: StoppedUpload | null, entityType: string): StoppedUpload | null {
  if (!hold || !isNeverDiscarded(entityType)) return hold;
  return { ...hold, actions: hold.actions.filter(({ id }) => id !== 'dont_send') };
}
