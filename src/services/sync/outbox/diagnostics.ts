import { type ReadDb, withLocalDb } from '@/db';
import { readAppState } from '@/db/app-state';
import {
  SCHEMA_FAULT_RECLAIM_WITHOUT_HEAL_KEY,
  SCHEMA_FAULT_SKIP_CYCLES_KEY,
  SCHEMA_FAULT_STUCK_KEY,
  SCHEMA_LAST_HEAL_AT_KEY,
  sqlLastErrorLooksLikeLocalSchemaFault,
} from '@/db/faults/schema-fault';
import { unsentQueueDepth } from '@/lib/sync/cycle/cycle-plan';
import { SYNC_STATUS_KEYS as KEYS } from '@/lib/sync/cycle/status-keys';
import { getSummary, type QueueSummary } from './counts';
import { schemaFaultDiagnostics } from './holds/schema-faults';
import { getAppStateValues } from './status';

/** What support sees of this device's sync. */
export interface SyncDiagnosticsSnapshot {
  summary: QueueSummary;
  queueDepth: number;
  pendingCount: number;
  failedCount: number;
  maxRetryCount: number;
  oldestPendingAt: string | null;
  lastFailureMessage: string | null;
  lastFailureAt: string | null;
  lastPushAt: string | null;
  lastPushStatus: string | null;
  lastPushDurationMs: number | null;
  lastServerTimestamp: string | null;
  /** The server's time less this device's, at the last push. */
  clockSkewMs: number | null;
  scheduleIntervalMinutes: number | null;
  scheduleReason: string | null;
  overrideIntervalMinutes: number | null;
  overrideReason: string | null;
  /** Pulled rows that this device gave up for want of a table or column, and those that were given another chance. */
  dlqSchemaFaultExhausted: number;
  dlqSchemaFaultReclaimed: number;
  schemaLastHealAt: string | null;
  schemaFaultSkipCycles: number;
  schemaFaultStuck: boolean;
  schemaFaultReclaimWithoutHeal: number;
}

/** A dead letter that failed this often is not tried again. */
const EXHAUSTED_REPLAYS = 6;

export async function getDiagnosticsSnapshot(): Promise<SyncDiagnosticsSnapshot> {
  const summary = await getSummary();
  const { queue, failure, exhausted, schema } = await withLocalDb(async (db) => ({
    queue: await db.getFirstAsync<{ maxRetryCount: number; oldestPendingAt: string | null }>(
      `SELECT MAX(0, COALESCE(MAX(retry_count), 0)) AS maxRetryCount,
         MIN(CASE WHEN sync_status IN ('pending', 'failed') THEN created_at END) AS oldestPendingAt
       FROM sync_queue`,
    ),
    failure: await db.getFirstAsync<{ last_error: string | null; created_at: string | null }>(
      `SELECT last_error, created_at FROM sync_queue
       WHERE sync_status = 'failed' OR last_error IS NOT NULL ORDER BY created_at DESC LIMIT 1`,
    ),
    exhausted: await countExhaustedSchemaFaults(db),
    schema: await readSchemaFaultMarks(db),
  }));
  const stored = await getAppStateValues(Object.values(KEYS));
  const text = (key: string) => stored.get(key) ?? null;
  const number = (key: string) => finiteOrNull(stored.get(key));
  const lastPushAt = text(KEYS.LAST_PUSH_AT);
  const lastServerTimestamp = text(KEYS.LAST_SERVER_TIMESTAMP);
  return {
    summary,
    queueDepth: unsentQueueDepth(summary),
    pendingCount: summary.pending,
    failedCount: summary.failed,
    maxRetryCount: queue?.maxRetryCount ?? 0,
    oldestPendingAt: queue?.oldestPendingAt ?? null,
    lastFailureMessage: failure?.last_error ?? text(KEYS.LAST_FAILURE_REASON),
    lastFailureAt: failure?.created_at ?? text(KEYS.LAST_FAILURE_AT),
    lastPushAt,
    lastPushStatus: text(KEYS.LAST_PUSH_STATUS),
    lastPushDurationMs: number(KEYS.LAST_PUSH_DURATION_MS),
    lastServerTimestamp,
    clockSkewMs: finiteOrNull(Date.parse(lastServerTimestamp ?? '') - Date.parse(lastPushAt ?? '')),
    scheduleIntervalMinutes: number(KEYS.LAST_SCHEDULE_INTERVAL),
    scheduleReason: text(KEYS.LAST_SCHEDULE_REASON),
    overrideIntervalMinutes: number(KEYS.OVERRIDE_INTERVAL),
    overrideReason: text(KEYS.OVERRIDE_REASON),
    dlqSchemaFaultExhausted: exhausted,
    dlqSchemaFaultReclaimed: schemaFaultDiagnostics.deadLettersReclaimed,
    ...schema,
  };
}

function finiteOrNull(value: string | number | null | undefined): number | null {
  const isGiven = typeof value === 'number' || Boolean(value?.trim());
  return isGiven && Number.isFinite(Number(value)) ? Number(value) : null;
}

/** A file that lacks the table is just what these figures are about. */
async function countExhaustedSchemaFaults(db: ReadDb): Promise<number> {
  try {
    const row = await db.getFirstAsync<{ n: number }>(
      `SELECT COUNT(*) AS n FROM sync_dead_letters
       WHERE ${sqlLastErrorLooksLikeLocalSchemaFault('error_message')} AND COALESCE(replay_count, 0) >= ?`,
      [EXHAUSTED_REPLAYS],
    );
    return row?.n ?? 0;
  } catch {
    return 0;
  }
}

type SchemaFaultMarks = Pick<
  SyncDiagnosticsSnapshot,
  'schemaLastHealAt' | 'schemaFaultSkipCycles' | 'schemaFaultStuck' | 'schemaFaultReclaimWithoutHeal'
>;

async function readSchemaFaultMarks(db: ReadDb): Promise<SchemaFaultMarks> {
  const read = (key: string) => readAppState(db, key).catch(() => null);
  const count = async (key: string, inMemory: number) => {
    const stored = Number.parseInt((await read(key)) ?? '', 10);
    return Number.isNaN(stored) ? inMemory : stored;
  };
  const { isStuck, skipCycles, reclaimedWithoutHeal } = schemaFaultDiagnostics;
  return {
    schemaLastHealAt: await read(SCHEMA_LAST_HEAL_AT_KEY),
    schemaFaultSkipCycles: await count(SCHEMA_FAULT_SKIP_CYCLES_KEY, skipCycles),
    schemaFaultStuck: isStuck || (await read(SCHEMA_FAULT_STUCK_KEY)) === '1',
    schemaFaultReclaimWithoutHeal: await count(SCHEMA_FAULT_RECLAIM_WITHOUT_HEAL_KEY, reclaimedWithoutHeal),
  };
}
