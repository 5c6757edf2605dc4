import { withLocalDb } from '@/db';
import { type HomeOutboundView, homeOutboundVisible } from '@/lib/sync/outbox/home-outbound';
import type { OutboxEntry, OutboxOperation, OutboxRetryReason } from '@/lib/sync/outbox/outbox-row';
import { parseQueuePayload, type QueuePayload } from '@/lib/sync/outbox/queue-payload';
import { isOrphanPaymentReviewItem, type OrphanPaymentDetails } from '@/lib/sync/review/allocation-review';
import { institutionLinkFromConflictHint } from '@/lib/sync/review/conflict-hint';
import { isRecord } from '@/lib/values/guards';
import type { ServerRow } from '@/lib/values/server-row';
import { currentSyncStoreId } from '../owner';
import { friendlyEntityLabel } from '../wording/labels';
import { lookupOutboundFacts, type OutboundFacts } from '../wording/outbound-facts';
import { NEEDS_REVIEW_SQL } from './needs-review';
import { loadOrphanPaymentDetails } from './orphan-payments';

/** A record whose changes wait for a person's choice. */
export interface ReviewItem {
  /** The outbox row that the choice is about. */
  id: string;
  entityType: string;
  entityId: string;
  operation: OutboxOperation;
  lastError: string | null;
  retryPolicyReason: OutboxRetryReason | null;
  lastConflictAt: string | null;
  updatedAt: string | null;
  localPayload: QueuePayload | null;
  /** The server's copy of the record, where it sent one. */
  serverSnapshot: ServerRow | null;
  entityLabel: string;
  /** Further waiting changes of the same record. */
  additionalChanges: number;
  facts?: OutboundFacts;
  /** Only for a payment whose order was never found. */
  orphanPayment?: OrphanPaymentDetails;
}

/** Whose changes are listed. */
export interface ReviewScope {
  /** The open outlet. */
  storeId: string;
  visibility: HomeOutboundView['visibility'];
  viewerUserId?: string | null;
}

/** A record may wait with several changes; so many more rows are read than items are wanted. */
const ROWS_AN_ITEM = 8;

/** The newest conflicts first. */
export async function listNeedsReview(limit = 20, scope?: ReviewScope): Promise<ReviewItem[]> {
  const view = scope && { ...scope, openStoreId: scope.storeId, syncStoreId: await currentSyncStoreId() };
  return withLocalDb(async (db) => {
    const read = await db.getAllAsync<OutboxEntry>(
      `SELECT * FROM sync_queue WHERE ${NEEDS_REVIEW_SQL}
       ORDER BY COALESCE(last_conflict_at, client_timestamp) DESC, id DESC LIMIT ?`,
      [limit * ROWS_AN_ITEM],
    );
    const rows = view ? read.filter((row) => homeOutboundVisible(row, false, view)) : read;
    if (view && read.length >= limit * ROWS_AN_ITEM && rows.length < limit) {
      throw new Error('The scoped review scan is incomplete. Queue status is unknown.');
    }

    const items = foldByRecord(rows.map(toItem)).slice(0, limit);
    const facts = await lookupOutboundFacts(
      db,
      items.map((item) => ({ ...item, payload: { ...item.serverSnapshot, ...item.localPayload } })),
    );
    for (const item of items) {
      item.facts = facts.get(item.id);
      if (isOrphanPaymentReviewItem(item)) {
        item.orphanPayment = await loadOrphanPaymentDetails(db, item.localPayload, item.lastError);
      }
    }
    return items;
  });
}

function toItem(row: OutboxEntry): ReviewItem {
  const localPayload = withoutDeciderToken(parseQueuePayload(row.payload));
  return {
    id: row.id,
    entityType: row.entity_type,
    entityId: row.entity_id,
    operation: row.operation,
    lastError: row.last_error,
    retryPolicyReason: row.retry_policy_reason,
    lastConflictAt: row.last_conflict_at,
    updatedAt: row.client_timestamp,
    localPayload,
    serverSnapshot: institutionLinkFromConflictHint(localPayload),
    entityLabel: friendlyEntityLabel(row.entity_type, row.entity_id),
    additionalChanges: 0,
  };
}

/** The token of whoever decided about a payment is for the server alone. */
function withoutDeciderToken(payload: QueuePayload | null): QueuePayload | null {
  if (!payload || !isRecord(payload.review_decision)) return payload;
  const { author_token: _token, ...decision } = payload.review_decision;
  return { ...payload, review_decision: decision };
}

/** One item a record: its newest change, or the payment that somebody has to decide about. */
function foldByRecord(items: readonly ReviewItem[]): ReviewItem[] {
  const folded = new Map<string, ReviewItem>();
  for (const item of items) {
    const record = `${item.entityType}:${item.entityId}`;
    const shown = folded.get(record);
    const isDecision = isOrphanPaymentReviewItem(item) && !(shown && isOrphanPaymentReviewItem(shown));
    const next = shown && !isDecision ? shown : item;
    folded.set(record, { ...next, additionalChanges: shown ? shown.additionalChanges + 1 : 0 });
  }
  return [...folded.values()];
}
