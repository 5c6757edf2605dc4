import { type LocalDb, withLocalDb } from '@/db';
import { deleteAppState, readAppState, writeAppState } from '@/db/app-state';
import { withDbTransaction } from '@/db/db-queue';
import {
  LOCAL_SCHEMA_FAULT_RETRY_REASON,
  SCHEMA_FAULT_ATTENTION_RAISED_KEY,
  SCHEMA_FAULT_RECLAIM_WITHOUT_HEAL_KEY,
  SCHEMA_FAULT_SKIP_CYCLE_BUDGET,
  SCHEMA_FAULT_SKIP_CYCLES_KEY,
  SCHEMA_FAULT_SKIP_MAX_MS,
  SCHEMA_FAULT_STUCK_ATTENTION_MESSAGE,
  SCHEMA_FAULT_STUCK_KEY,
  SCHEMA_FAULT_STUCK_SINCE_KEY,
  SCHEMA_LAST_HEAL_AT_KEY,
  sqlHealAppliedSinceRowFailed,
  sqlLastErrorLooksLikeLocalSchemaFault,
} from '@/db/faults/schema-fault';
import { onTurn } from '@/db/on-turn';
import { MAX_PUSH_ATTEMPTS } from '@/db/outbox-sql';
import { isDeviceUpdateAttention, useSyncAttentionStore } from '@/stores/sync-attention-store';

/**
 * Changes that failed because this device's database lacks a table or column. They go out again after the missing piece
 * was added; when that doesn't happen for a long time, the person at the till is told that it needs an update.
 */

/** What the diagnostics show; forgotten at a restart. */
export const schemaFaultDiagnostics = {
  isStuck: false,
  skipCycles: 0,
  reclaimedWithoutHeal: 0,
  deadLettersReclaimed: 0,
};

export async function reclaimLocalSchemaFaultRows(): Promise<number> {
  const isParked = `sync_status = 'failed' AND retry_policy_reason = '${LOCAL_SCHEMA_FAULT_RETRY_REASON}'`;
  const { reclaimed, skipped } = await withDbTransaction(async (db) => {
    await db.runAsync(
      `UPDATE sync_queue SET retry_policy_reason = '${LOCAL_SCHEMA_FAULT_RETRY_REASON}'
       WHERE sync_status IN ('pending', 'failed') AND last_error IS NOT NULL
         AND COALESCE(retry_policy_reason, '') NOT IN ('non_retriable', 'version_conflict')
         AND ${sqlLastErrorLooksLikeLocalSchemaFault()}`,
    );
    const requeued = await db.runAsync(
      `UPDATE sync_queue SET sync_status = 'pending', push_attempts = 0, processing_started_at = NULL
       WHERE ${isParked} AND ${sqlHealAppliedSinceRowFailed()}`,
    );
    // At the limit a row is passed over by every push until it is healed.
    const left = await db.runAsync(
      `UPDATE sync_queue SET push_attempts = MAX(COALESCE(push_attempts, 0), ${MAX_PUSH_ATTEMPTS}) WHERE ${isParked}`,
    );
    const counts = { reclaimed: requeued.changes, skipped: left.changes };
    await updateSchemaFaultSkipLedger(db, counts);
    return counts;
  }, 'outbox:reclaim-schema-faults');
  if (reclaimed > 0) console.log('[syncService] Requeued local-schema-fault outbox rows', { count: reclaimed });
  if (skipped > 0) {
    console.log('[syncService] Skipped schema-fault reclaim (no heal since last fail)', { skipped });
  }
  return reclaimed;
}

/** Keeps count of passes that had to leave rows behind, and raises or takes back the attention. */
export async function updateSchemaFaultSkipLedger(
  db: LocalDb,
  { skipped }: { reclaimed: number; skipped: number },
): Promise<void> {
  const ledger = openLedger(db);
  if (skipped === 0) return endStuckState(ledger);

  const skipCycles = (Number.parseInt((await ledger.read(SCHEMA_FAULT_SKIP_CYCLES_KEY)) ?? '', 10) || 0) + 1;
  const since = (await ledger.read(SCHEMA_FAULT_STUCK_SINCE_KEY)) || new Date().toISOString();
  const isStuck =
    skipCycles >= SCHEMA_FAULT_SKIP_CYCLE_BUDGET || Date.now() - Date.parse(since) >= SCHEMA_FAULT_SKIP_MAX_MS;
  Object.assign(schemaFaultDiagnostics, { isStuck, skipCycles });
  await ledger.write(SCHEMA_FAULT_SKIP_CYCLES_KEY, String(skipCycles));
  await ledger.write(SCHEMA_FAULT_STUCK_SINCE_KEY, since);
  await ledger.write(SCHEMA_FAULT_STUCK_KEY, isStuck ? '1' : '0');
  if (!isStuck) return;

  const known = Number.parseInt((await ledger.read(SCHEMA_FAULT_RECLAIM_WITHOUT_HEAL_KEY)) ?? '', 10) || 0;
  const isBudgetUsedUpNow = skipCycles === SCHEMA_FAULT_SKIP_CYCLE_BUDGET;
  const total = known + (isBudgetUsedUpNow ? skipped : 0);
  schemaFaultDiagnostics.reclaimedWithoutHeal = total;
  if (isBudgetUsedUpNow) {
    await ledger.write(SCHEMA_FAULT_RECLAIM_WITHOUT_HEAL_KEY, String(total));
    const details = { skipCycles, skipped, total };
    console.warn('[syncService] Schema-fault reclaim skipped Nth time with no intervening heal', details);
  }
  if ((await ledger.read(SCHEMA_FAULT_ATTENTION_RAISED_KEY)) !== '1') {
    await ledger.write(SCHEMA_FAULT_ATTENTION_RAISED_KEY, '1');
    raiseSchemaFaultStuckAttention();
  }
}

interface Ledger {
  read(key: string): Promise<string | null>;
  write(key: string, value: string | null): Promise<void>;
}

/** The ledger only informs: failing to keep it must not stop the rows. */
function openLedger(db: LocalDb): Ledger {
  return {
    read: (key) => readAppState(db, key).catch(() => null),
    write: (key, value) => (value === null ? deleteAppState(db, key) : writeAppState(db, key, value)).catch(() => {}),
  };
}

async function endStuckState(ledger: Ledger): Promise<void> {
  const wasStuck =
    schemaFaultDiagnostics.isStuck ||
    (await ledger.read(SCHEMA_FAULT_STUCK_KEY)) === '1' ||
    (await ledger.read(SCHEMA_FAULT_ATTENTION_RAISED_KEY)) === '1';
  Object.assign(schemaFaultDiagnostics, { isStuck: false, skipCycles: 0 });
  await ledger.write(SCHEMA_FAULT_SKIP_CYCLES_KEY, '0');
  await ledger.write(SCHEMA_FAULT_STUCK_SINCE_KEY, null);
  await ledger.write(SCHEMA_FAULT_STUCK_KEY, '0');
  await ledger.write(SCHEMA_FAULT_ATTENTION_RAISED_KEY, null);
  if (wasStuck) clearSchemaFaultStuckAttention();
}

function raiseSchemaFaultStuckAttention(): void {
  try {
    const { hasPendingPull, reason, markPendingPull } = useSyncAttentionStore.getState();
    if (hasPendingPull && isDeviceUpdateAttention(reason)) return;
    markPendingPull('client_upgrade_required', SCHEMA_FAULT_STUCK_ATTENTION_MESSAGE);
  } catch (error) {
    console.warn('[syncService] Failed to raise schema-fault device-health attention', error);
  }
}

/** Takes back only its own word: the server may meanwhile have asked for an update too. */
function clearSchemaFaultStuckAttention(): void {
  const { reason, upgradeMessage, clearPendingPull } = useSyncAttentionStore.getState();
  if (reason === 'client_upgrade_required' && upgradeMessage === SCHEMA_FAULT_STUCK_ATTENTION_MESSAGE) {
    clearPendingPull();
  }
}

export async function isLocalSchemaFaultStuck(): Promise<boolean> {
  if (!schemaFaultDiagnostics.isStuck) {
    const stored = await withLocalDb((db) => readAppState(db, SCHEMA_FAULT_STUCK_KEY)).catch(() => null);
    schemaFaultDiagnostics.isStuck = stored === '1';
  }
  return schemaFaultDiagnostics.isStuck;
}

/** Lets changes of the server be tried again that this device couldn't take in for want of a table or column. */
export async function reclaimLocalSchemaFaultDeadLetters(): Promise<number> {
  const table = await withLocalDb((db) =>
    db.getFirstAsync("SELECT 1 FROM sqlite_master WHERE type = 'table' AND name = 'sync_dead_letters'"),
  );
  if (!table) return 0;
  const { changes } = await onTurn('outbox:reclaim-dead-letters', (db) =>
    db.runAsync(
      `UPDATE sync_dead_letters SET replay_count = 0, support_reported_at = NULL
       WHERE ${sqlLastErrorLooksLikeLocalSchemaFault('error_message')}`,
    ),
  );
  schemaFaultDiagnostics.deadLettersReclaimed = changes;
  if (changes > 0) console.log('[syncService] Reclaimed local-schema-fault pull dead letters', { count: changes });
  return changes;
}

/** The same, but only on a device whose schema was ever repaired. */
export async function reclaimLocalSchemaFaultDeadLettersIfHealApplied(): Promise<number> {
  const healedAt = await withLocalDb((db) => readAppState(db, SCHEMA_LAST_HEAL_AT_KEY));
  return healedAt?.trim() ? reclaimLocalSchemaFaultDeadLetters() : 0;
}
