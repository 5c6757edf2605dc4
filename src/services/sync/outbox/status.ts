/*
 * Keeps the history of sync cycles in audit_logs and the latest state as key and value rows in
 * app_state. A finished cycle goes through logSyncAudit, which adds the log row, trims the log and
 * writes the status derived by statusAfter, all in one transaction. Schedule changes and loose
 * entries take their own turn on the database, but end in the same writeEntries. Values are stored
 * as text, and null stands for "not known", so getAppStateValues leaves such keys out.
 */
import { type LocalDb, withLocalDb } from '@/db';
import { withDbTransaction } from '@/db/db-queue';
import { onTurn } from '@/db/on-turn';
import { sqliteInPlaceholders } from '@/db/sql-helpers';
import { sqliteExactTimestampSql } from '@/db/timestamps';
import { newId } from '@/lib/ids';
import { SYNC_STATUS_KEYS as KEYS } from '@/lib/sync/cycle/status-keys';

/** One finished sync cycle. */
export interface SyncAuditEntry {
  trigger: string;
  /**
   * 'failed', 'success' and 'partial' change the failure and push entries; with any other word
   * those stay as they were.
   */
  outcome: string;
  queueDepthBefore: number;
  queueDepthAfter: number;
  processed: number;
  succeeded: number;
  failed: number;
  durationMs: number;
  /**
   * Becomes the log row's created_at, so it also decides how long the row is kept.
   */
  timestamp: string;
  errorMessage?: string | null;
  /**
   * When it is missing, the stored server timestamp is cleared, not kept from the cycle before.
   */
  serverTimestamp?: string | null;
  clockSkewMs?: number | null;
  cadenceIntervalMinutes?: number | null;
  cadenceReason?: string | null;
  overrideIntervalMinutes?: number | null;
  overrideReason?: string | null;
}

/** How often the device syncs by itself. */
export interface ScheduleState {
  intervalMinutes: number | null;
  reason: string | null;
  overrideIntervalMinutes: number | null;
  overrideReason: string | null;
}

/**
 * Only fields named here reach the JSON in new_values, so a new field of SyncAuditEntry has to be
 * added to be remembered. The timestamp is left out because it has its own column.
 */
const AUDIT_FIELDS = [
  'trigger',
  'outcome',
  'queueDepthBefore',
  'queueDepthAfter',
  'processed',
  'succeeded',
  'failed',
  'durationMs',
  'errorMessage',
  'serverTimestamp',
  'clockSkewMs',
  'cadenceIntervalMinutes',
  'cadenceReason',
  'overrideIntervalMinutes',
  'overrideReason',
] as const;

/** A day or two of a busy till. */
const KEPT_AUDIT_ROWS = 500;

/** Newest first; rows without a time count as the oldest. */
export const NEWEST_AUDIT_ROWS_SQL = `${sqliteExactTimestampSql("COALESCE(created_at, '1970-01-01T00:00:00Z')")} DESC, id DESC`;

/** Remembers a cycle for the sync status screens and for support. */
export function logSyncAudit(entry: SyncAuditEntry): Promise<void> {
  // Missing fields become null because JSON.stringify would drop undefined ones; a 0 stays 0.
  const details = Object.fromEntries(AUDIT_FIELDS.map((field) => [field, entry[field] ?? null]));
  return withDbTransaction(async (db) => {
    await db.runAsync(
      `INSERT INTO audit_logs (id, entity_type, action, new_values, created_at) VALUES (?, 'sync', ?, ?, ?)`,
      [newId(), entry.outcome, JSON.stringify(details), entry.timestamp],
    );
    // Runs after the insert so that the new row counts: with 500 rows present the insert makes
    // 501, and the last in order goes.
    await db.runAsync(
      `DELETE FROM audit_logs WHERE id NOT IN
         (SELECT id FROM audit_logs ORDER BY ${NEWEST_AUDIT_ROWS_SQL} LIMIT ${KEPT_AUDIT_ROWS})`,
    );
    // Written in the same transaction, so the log and the status can't tell different stories.
    await writeEntries(db, statusAfter(entry));
  }, 'sync:audit');
}

type StatusEntries = Record<string, string | number | null | undefined>;

/**
 * Works out which status entries a cycle overwrites. A key that is left out keeps its stored
 * value, while a key set to null or undefined loses it.
 */
function statusAfter(entry: SyncAuditEntry): StatusEntries {
  const { outcome, timestamp } = entry;
  const common = {
    [KEYS.LAST_PUSH_STATUS]: outcome,
    [KEYS.LAST_QUEUE_DEPTH]: entry.queueDepthAfter,
    [KEYS.LAST_SERVER_TIMESTAMP]: entry.serverTimestamp,
    ...scheduleEntries({
      intervalMinutes: entry.cadenceIntervalMinutes ?? null,
      reason: entry.cadenceReason ?? null,
      overrideIntervalMinutes: entry.overrideIntervalMinutes ?? null,
      overrideReason: entry.overrideReason ?? null,
    }),
  };
  // The time and duration of the last push are left out here, so they still tell of the last cycle
  // that went through.
  if (outcome === 'failed') {
    const reason = entry.errorMessage || 'Sync failed';
    return { ...common, [KEYS.LAST_FAILURE_REASON]: reason, [KEYS.LAST_FAILURE_AT]: timestamp };
  }
  if (outcome !== 'success' && outcome !== 'partial') return common;
  // A partly successful cycle counts as a push too, and clears the earlier failure.
  return {
    ...common,
    [KEYS.LAST_PUSH_AT]: timestamp,
    [KEYS.LAST_PUSH_DURATION_MS]: entry.durationMs,
    [KEYS.LAST_FAILURE_REASON]: null,
    [KEYS.LAST_FAILURE_AT]: null,
  };
}

const scheduleEntries = (state: ScheduleState): StatusEntries => ({
  [KEYS.LAST_SCHEDULE_INTERVAL]: state.intervalMinutes,
  [KEYS.LAST_SCHEDULE_REASON]: state.reason,
  [KEYS.OVERRIDE_INTERVAL]: state.overrideIntervalMinutes,
  [KEYS.OVERRIDE_REASON]: state.overrideReason,
});

/**
 * Replaces all four schedule values together; a null clears the stored one, so callers must pass
 * the complete state.
 */
export async function updateScheduleState(state: ScheduleState): Promise<void> {
  await onTurn('sync:schedule', (db) => writeEntries(db, scheduleEntries(state)));
}

/** What has no value reads as absent. */
async function writeEntries(db: LocalDb, entries: StatusEntries): Promise<void> {
  // Numbers turn into text, so a depth of 0 is stored as '0' and doesn't get lost as empty.
  const rows = Object.entries(entries).map(([key, value]) => [key, value?.toString() ?? null]);
  await db.runRowsAsync('INSERT OR REPLACE INTO app_state (key, value) VALUES (?, ?)', rows);
}

/**
 * Where a key comes twice, the last value wins, because the entries pass through an object first.
 */
export async function setAppStateEntries(entries: readonly { key: string; value: string | null }[]): Promise<void> {
  const values = Object.fromEntries(entries.map(({ key, value }) => [key, value]));
  await onTurn('sync:app-state', (db) => writeEntries(db, values));
}

export async function getAppStateValues(keys: readonly string[]): Promise<Map<string, string>> {
  const rows = await withLocalDb((db) =>
    db.getAllAsync<{ key: string; value: string }>(
      `SELECT key, value FROM app_state WHERE value IS NOT NULL AND key IN (${sqliteInPlaceholders(keys.length)})`,
      [...keys],
    ),
  );
  return new Map(rows.map(({ key, value }) => [key, value]));
}
