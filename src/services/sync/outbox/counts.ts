import { type ReadDb, withLocalDb } from '@/db';
import { MAX_PUSH_ATTEMPTS, sqlUnresolvedMoneyVersionConflict } from '@/db/outbox-sql';
import { BLOCKED_ROW_SQL, HELD_FOR_OUTLET_SQL, SENDABLE_ROW_SQL } from '@/db/push-selection';
import { normalizeId } from '@/lib/ids/normalize-id';
import type { OutboxStatus } from '@/lib/sync/outbox/outbox-row';
import { QUEUE_OWNER_STORE_SQL } from '@/lib/sync/outbox/row-owner';
import { syncEvents } from '@/stores/sync-events';
import { WAITS_FOR_PARENT_SQL } from './holds/holds';
import { tallyOpenRows } from './outlet-tally';
import { currentSyncStoreId } from './owner';
import { NEEDS_REVIEW_SQL } from './review/needs-review';
import { heldRowsForSyncStore } from './selection';
import { buildSyncQueueDisplayCounts } from './wording/upload-rules';

export interface QueueSummary {
  /** Rows waiting to be sent, with held rows that the syncing outlet may send now. */
  pending: number;
  processing: number;
  failed: number;
  /** Sent, and not yet cleared away. */
  synced: number;
  total: number;
  /** Failed rows that wait for a person's choice. */
  needsReview: number;
}

export interface StoreQueueSummary {
  pending: number;
  processing: number;
  failed: number;
  needsReview: number;
  /** Open rows that don't belong to the outlet. */
  otherOutlets: number;
}

export interface OutletQueueCounts {
  storeId: string;
  pending: number;
  failed: number;
  oldestWaitingAt: string | null;
}

/** Pending rows of every outlet, without those held until their own outlet syncs. */
const ORDINARY_PENDING_SQL = `sync_status = 'pending' AND NOT COALESCE(${HELD_FOR_OUTLET_SQL}, FALSE)`;

async function countRows(db: ReadDb, condition: string, params: readonly string[] = []): Promise<number> {
  const row = await db.getFirstAsync<{ n: number }>(`SELECT COUNT(*) AS n FROM sync_queue WHERE ${condition}`, params);
  return row?.n ?? 0;
}

/** The outbox of the whole device, or, with `syncOutletOnly`, without other outlets' pending rows. */
export function getSummary({ syncOutletOnly = false } = {}): Promise<QueueSummary> {
  return withLocalDb(async (db) => {
    const { processing, failed, synced } = await countByStatus(db);
    const needsReview = await countRows(db, NEEDS_REVIEW_SQL);
    const ordinary = await countRows(db, ORDINARY_PENDING_SQL);
    const elsewhere = syncOutletOnly && ordinary > 0 ? await countPendingElsewhere(db) : 0;
    const released = await heldRowsForSyncStore(db, ['pending']);
    const pending = Math.max(0, ordinary - elsewhere) + released.length;
    return { pending, processing, failed, synced, total: pending + processing + failed + synced, needsReview };
  });
}

async function countByStatus(db: ReadDb): Promise<Record<OutboxStatus, number>> {
  const counts = { pending: 0, processing: 0, failed: 0, synced: 0 };
  const rows = await db.getAllAsync<{ sync_status: string; n: number }>(
    'SELECT sync_status, COUNT(*) AS n FROM sync_queue GROUP BY sync_status',
  );
  for (const row of rows) {
    if (isKnownStatus(row.sync_status)) counts[row.sync_status] = row.n;
    else console.warn('[syncService] Unknown sync status encountered in summary', row);
  }
  return counts;
}

const isKnownStatus = (status: string): status is OutboxStatus =>
  ['pending', 'processing', 'failed', 'synced'].includes(status);

async function countPendingElsewhere(db: ReadDb): Promise<number> {
  const storeId = await currentSyncStoreId();
  if (!storeId) return 0;
  const pendingElsewhere = `sync_status = 'pending' AND ${QUEUE_OWNER_STORE_SQL} <> ?`;
  // Told apart because an index knows the outlets of the sendable rows, and only of them.
  const sendable = await countRows(db, `${SENDABLE_ROW_SQL} AND ${pendingElsewhere}`, [storeId]);
  return sendable + (await countRows(db, `${BLOCKED_ROW_SQL} AND ${pendingElsewhere}`, [storeId]));
}

/** Recounts the rows of the outlet that syncs and tells the health state. */
export async function publishQueueSummaryToEvents(): Promise<QueueSummary> {
  const summary = await getSummary({ syncOutletOnly: true });
  const shown = buildSyncQueueDisplayCounts(summary);
  syncEvents.updateHealth({
    pendingCount: shown.pending + shown.processing,
    failedCount: shown.failed,
    needsReviewCount: shown.needsReview,
  });
  return summary;
}

export async function getSummaryForStore(storeId: string | null | undefined): Promise<StoreQueueSummary> {
  const summary = { pending: 0, processing: 0, failed: 0, needsReview: 0, otherOutlets: 0 };
  const wanted = normalizeId(storeId);
  if (!wanted) return summary;
  for (const tally of await withLocalDb(tallyOpenRows)) {
    if (tally.storeId !== wanted) {
      summary.otherOutlets += tally.open;
      continue;
    }
    summary.pending += tally.open - tally.processing - tally.failed;
    summary.processing += tally.processing;
    summary.failed += tally.failed;
    summary.needsReview += tally.needsReview;
  }
  return summary;
}

/** Unsent rows by outlet, in the order in which the outlets' first rows were queued. */
export async function listQueueCountsByOutlet(): Promise<OutletQueueCounts[]> {
  const outlets = new Map<string, OutletQueueCounts>();
  for (const { storeId, open, failed, oldestAt } of await withLocalDb(tallyOpenRows)) {
    if (!storeId) continue;
    const outlet = outlets.get(storeId) ?? { storeId, pending: 0, failed: 0, oldestWaitingAt: null };
    outlets.set(storeId, outlet);
    outlet.pending += open - failed;
    outlet.failed += failed;
    outlet.oldestWaitingAt ??= oldestAt;
  }
  return [...outlets.values()];
}

export async function listUnsentWorkByOutlet(): Promise<(OutletQueueCounts & { storeName: string | null })[]> {
  const outlets = await listQueueCountsByOutlet();
  if (outlets.length === 0) return [];
  const names = await readStoreNames().catch(() => new Map<string | null, string | null>());
  return outlets.map((outlet) => ({ ...outlet, storeName: names.get(outlet.storeId) ?? null }));
}

/** What sync passes over: it waits until its own outlet is open. */
export async function listWorkWaitingElsewhere(): Promise<{ name: string; changes: number }[]> {
  const storeId = await currentSyncStoreId();
  const outlets = await listUnsentWorkByOutlet();
  return outlets.flatMap((outlet) =>
    outlet.pending > 0 && outlet.storeId !== storeId
      ? { name: outlet.storeName ?? 'Another outlet', changes: outlet.pending }
      : [],
  );
}

async function readStoreNames(): Promise<Map<string | null, string | null>> {
  const stores = await withLocalDb((db) =>
    db.getAllAsync<{ id: string; name: string | null }>('SELECT id, name FROM stores'),
  );
  return new Map(stores.map((store) => [normalizeId(store.id), store.name]));
}

export interface UnsentOptions {
  /** Only what sync would send by itself, now or soon. */
  sendableOnly?: boolean;
  /** Also money that waits for a person's decision: a new download of the outlet must not run over it. */
  protectMoneyReview?: boolean;
}

const STILL_SENDABLE_SQL = `
  COALESCE(retry_policy_reason, '') NOT IN ('store_session_mismatch', 'gate_b_waiting', 'non_retriable', 'needs_review')
  AND COALESCE(push_attempts, 0) < ${MAX_PUSH_ATTEMPTS} AND NOT ${WAITS_FOR_PARENT_SQL}`;

/** How many changes of the outlet the server doesn't have yet. */
export async function countUnsentForStore(
  storeId: string | null | undefined,
  { sendableOnly = false, protectMoneyReview = false }: UnsentOptions = {},
): Promise<number> {
  const wanted = normalizeId(storeId);
  if (!wanted) return 0;
  const sendable = protectMoneyReview
    ? `(${STILL_SENDABLE_SQL}) OR ${sqlUnresolvedMoneyVersionConflict()}`
    : STILL_SENDABLE_SQL;
  const options = { only: sendableOnly ? sendable : undefined, tracesPayments: protectMoneyReview };
  const tallies = await withLocalDb((db) => tallyOpenRows(db, options));
  return tallies.reduce((unsent, tally) => unsent + (tally.storeId === wanted ? tally.open : 0), 0);
}
