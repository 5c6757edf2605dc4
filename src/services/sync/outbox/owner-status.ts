/*
 * Gathers what the sync status screen shows: outbox figures, rows waiting to go out, recent cycles
 * and when the outlet last heard from the server. The code here only reads, mostly from the local
 * database; the open outlet's id from secure storage decides which stored times apply. One
 * function starts all the parts together and joins them, and several parts can be called alone.
 * Downloads that haven't arrived can't be listed, so the pull part gives times and a note instead.
 */
import { withLocalDb } from '@/db';
import { secureStorage } from '@/lib/access/secure-storage';
import { nowIso } from '@/lib/dates/time';
import {
  SYNC_STATUS_KEYS as KEYS,
  lastPullAtKeyForStore,
  lastSuccessfulPullAtKeyForStore,
  lastSuccessfulSyncAtKeyForStore,
} from '@/lib/sync/cycle/status-keys';
import { filledText, readRecord } from '@/lib/values/server-row';
import { getSummary, type QueueSummary } from './counts';
import { getProcessingDiagnostics, type ProcessingDiagnostics } from './reclaim';
import { getAppStateValues, NEWEST_AUDIT_ROWS_SQL } from './status';
import { listOutboundStatusItems, type OutboundStatusItem } from './wording/outbound-list';

/** One past sync cycle. */
export interface SyncActivityEntry {
  id: string;
  timestamp: string;
  outcome: string;
  trigger: string | null;
  /**
   * Null when the cycle's details hold no usable number, which is not the same as zero.
   */
  processed: number | null;
  succeeded: number | null;
  failed: number | null;
  durationMs: number | null;
  queueDepthAfter: number | null;
  errorMessage: string | null;
}

/** Something told this device that the server has news for it. */
export interface PendingPullSignal {
  hasPendingPullSignal: boolean;
  pendingPullReason: string | null;
  pendingPullMessage: string | null;
}

export interface PullStatusSnapshot extends PendingPullSignal {
  lastPullAt: string | null;
  lastSuccessfulSyncAt: string | null;
  /**
   * Unlike the two times above, this has no fallback to a time shared between outlets.
   */
  lastSuccessfulPullAt: string | null;
  lastPushAt: string | null;
  lastPushStatus: string | null;
  lastFailureMessage: string | null;
  lastFailureAt: string | null;
  /** For the person who reads it. */
  note: string;
}

export interface OwnerSyncStatusSnapshot {
  summary: QueueSummary;
  outbound: OutboundStatusItem[];
  /**
   * True when the list was cut at its limit, so outbound doesn't hold everything that waits.
   */
  outboundTruncated: boolean;
  pull: PullStatusSnapshot;
  activity: SyncActivityEntry[];
  generatedAt: string;
  processingDiagnostics: ProcessingDiagnostics;
  /** Sales that look unsent, but were not made on this device. */
  unconfirmedLocalOrphans: number;
}

const RECENT_CYCLES = 20;
/**
 * Also used when the full snapshot is asked for without a signal, since it passes undefined on and
 * the default applies.
 */
const NO_SIGNAL: PendingPullSignal = { hasPendingPullSignal: false, pendingPullReason: null, pendingPullMessage: null };
const PULL_NOTE =
  'This device cannot list every online change that has not arrived yet. After Sync now, waiting downloads clear when the last successful sync time updates.';
const PENDING_PULL_NOTE =
  'This device may be behind the server. Tap Sync now, or open Quick Fix if a device update is required.';

/** All that the sync status screen shows. */
export async function getOwnerSyncStatusSnapshot(signal?: PendingPullSignal): Promise<OwnerSyncStatusSnapshot> {
  // If one part fails, the whole snapshot fails. The parts are separate reads, so a row that
  // changes meanwhile may be counted in one and look different in another.
  const [summary, outbound, activity, pull, processingDiagnostics, unconfirmedLocalOrphans] = await Promise.all([
    getSummary(),
    listOutboundStatusItems(),
    listRecentSyncActivity(),
    getPullStatusSnapshot(signal),
    getProcessingDiagnostics(),
    countUnconfirmedLocalOrphans(),
  ]);
  return {
    summary,
    outbound: outbound.items,
    outboundTruncated: outbound.truncated,
    pull,
    activity,
    generatedAt: nowIso(),
    processingDiagnostics,
    unconfirmedLocalOrphans,
  };
}

export async function listRecentSyncActivity(limit = RECENT_CYCLES): Promise<SyncActivityEntry[]> {
  const rows = await withLocalDb((db) =>
    db.getAllAsync<{ id: string; action: string | null; new_values: string | null; created_at: string | null }>(
      `SELECT id, action, new_values, created_at FROM audit_logs WHERE entity_type = 'sync'
       ORDER BY ${NEWEST_AUDIT_ROWS_SQL} LIMIT ?`,
      [limit],
    ),
  );
  return rows.map(({ id, action, new_values, created_at }) => {
    // Details that are missing or can't be read become an empty record: the cycle is still listed,
    // with nulls for its figures.
    const details = readRecord(new_values) ?? {};
    return {
      id,
      timestamp: created_at ?? nowIso(),
      outcome: action ?? filledText(details.outcome) ?? 'unknown',
      trigger: filledText(details.trigger),
      processed: finiteOrNull(details.processed),
      succeeded: finiteOrNull(details.succeeded),
      failed: finiteOrNull(details.failed),
      durationMs: finiteOrNull(details.durationMs),
      queueDepthAfter: finiteOrNull(details.queueDepthAfter),
      errorMessage: filledText(details.errorMessage),
    };
  });
}

/**
 * The details are stored text and may hold anything: 80 stays 80 and 0 stays 0, but '80' in quotes
 * becomes null.
 */
const finiteOrNull = (value: unknown): number | null =>
  typeof value === 'number' && Number.isFinite(value) ? value : null;

/** When the open outlet last heard from the server. */
export async function getPullStatusSnapshot(signal: PendingPullSignal = NO_SIGNAL): Promise<PullStatusSnapshot> {
  const storeId = await secureStorage.getCurrentStoreId();
  // With an outlet open its own keys come first, so that switching outlets doesn't show the times
  // of the one before while this one has its own.
  const ownKeys = {
    pullAt: storeId ? lastPullAtKeyForStore(storeId) : KEYS.LAST_PULL_AT,
    syncAt: storeId ? lastSuccessfulSyncAtKeyForStore(storeId) : KEYS.LAST_SUCCESSFUL_SYNC_AT,
    successfulPullAt: storeId ? lastSuccessfulPullAtKeyForStore(storeId) : '',
  };
  // One call fetches the outlet's keys and the shared ones, so the fallbacks below need no second
  // read.
  const stored = await getAppStateValues([...Object.values(ownKeys), ...Object.values(KEYS)]);
  const read = (key: string) => stored.get(key) ?? null;
  return {
    ...signal,
    lastPullAt: read(ownKeys.pullAt) ?? read(KEYS.LAST_PULL_AT),
    lastSuccessfulSyncAt: read(ownKeys.syncAt) ?? read(KEYS.LAST_SUCCESSFUL_SYNC_AT),
    lastSuccessfulPullAt: read(ownKeys.successfulPullAt),
    lastPushAt: read(KEYS.LAST_PUSH_AT),
    lastPushStatus: read(KEYS.LAST_PUSH_STATUS),
    lastFailureMessage: read(KEYS.LAST_FAILURE_REASON),
    lastFailureAt: read(KEYS.LAST_FAILURE_AT),
    note: signal.hasPendingPullSignal ? signal.pendingPullMessage || PENDING_PULL_NOTE : PULL_NOTE,
  };
}

/** The outbox never sends these: a pull must have left them unmarked. */
export async function countUnconfirmedLocalOrphans(): Promise<number> {
  // A missing flag counts as 0. The queue may file a sale as outlet:sale or by the sale's id
  // alone, so both are compared, and a row of any status takes the sale out of the count. The
  // alias is needed because a bare id inside the subquery would mean the queue row's own.
  const row = await withLocalDb((db) =>
    db.getFirstAsync<{ n: number }>(
      `SELECT COUNT(*) AS n FROM transactions sale
       WHERE deleted_at IS NULL AND COALESCE(synced, 0) = 0 AND COALESCE(upload_intent, 0) = 0
         AND NOT EXISTS (SELECT 1 FROM sync_queue WHERE entity_type = 'transactions'
           AND entity_id IN (sale.store_id || ':' || sale.id, sale.id))`,
    ),
  );
  return row?.n ?? 0;
}
