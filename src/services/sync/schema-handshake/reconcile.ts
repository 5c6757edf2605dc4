import { getLocalDb, isExclusiveDbAccessActive } from '@/db';
import { withQueuedTransaction } from '@/db/db-queue';
import { withDbTurn } from '@/db/db-turn';
import { runLocalMigrations } from '@/db/migrations';
import { errorText } from '@/db/sql-helpers';
import { isSyncPaused } from '@/services/sync/background-sync';
import { syncService } from '@/services/sync/outbox';
import type { HandshakeDrift } from './answer';
import { findMissingLocalRequiredColumns, type LocalSchemaIntrospection } from './fingerprint';

const COOLDOWN_MS = 5 * 60_000;
/** What so many runs didn't heal needs a new version or a repair. */
const MAX_RUNS_FOR_ONE_DRIFT = 3;

let lastRunAt = 0;
let drift = { key: '', runs: 0 };

export function forgetReconciliationsForTests(): void {
  lastRunAt = 0;
  drift = { key: '', runs: 0 };
}

export interface ReconciliationOptions {
  signal?: AbortSignal;
  ignoreCooldown?: boolean;
}

/** Runs the local migrations again and gives back what failed for want of a table or column. Never fails. */
export async function runLocalSchemaReconciliation(
  reason: string,
  { signal, ignoreCooldown = false }: ReconciliationOptions = {},
): Promise<boolean> {
  if (signal?.aborted) return false;
  if (isExclusiveDbAccessActive()) return standAside('exclusive DB access');
  if (isSyncPaused()) return standAside('sync paused');
  const now = Date.now();
  if (!ignoreCooldown && now - lastRunAt < COOLDOWN_MS) return false;

  const previousRunAt = lastRunAt;
  lastRunAt = now;
  try {
    if (!(await migrateInMaintenanceTurn(signal))) {
      lastRunAt = previousRunAt;
      return standAside('exclusive DB access began while queued');
    }
    await reclaimSchemaFaults(signal);
    if (signal?.aborted) return false;
    console.log('[schemaHandshake] Ran local schema reconciliation', reason);
    return true;
  } catch (error) {
    console.warn('[schemaHandshake] Local schema reconciliation failed:', errorText(error));
    return false;
  }
}

function standAside(why: string): false {
  console.warn(`[schemaHandshake] Skipping local schema reconciliation (${why})`);
  return false;
}

/** False when a restore, a wipe or schema work took the database while the turn was waited for. */
function migrateInMaintenanceTurn(signal?: AbortSignal): Promise<boolean> {
  return withDbTurn('maintenance', 'schema-reconcile', async ({ queueToken }) => {
    if (signal?.aborted) return true;
    if (isExclusiveDbAccessActive()) return false;
    const migrate = async () => {
      // By its stamp the file may count as current; the server says that it is not.
      if (!signal?.aborted) await runLocalMigrations(await getLocalDb(), { force: true });
    };
    await withQueuedTransaction(migrate, 'schema-reconcile', { queueToken });
    return true;
  });
}

async function reclaimSchemaFaults(signal?: AbortSignal): Promise<void> {
  if (signal?.aborted) return;
  await syncService.reclaimLocalSchemaFaultRows().catch((error) => {
    console.warn('[schemaHandshake] Failed to reclaim schema-fault outbox rows', errorText(error));
  });
  if (signal?.aborted) return;
  try {
    const count = await syncService.reclaimLocalSchemaFaultDeadLettersIfHealApplied();
    if (count > 0) console.log('[schemaHandshake] Reclaimed schema-fault pull dead letters', count);
  } catch (error) {
    console.warn('[schemaHandshake] Failed to reclaim schema-fault pull dead letters', errorText(error));
  }
}

/** Mends this device's tables when the server finds them different from the contract and columns are missing here. */
export async function reconcileLocalSchemaIfDrifted(
  reported: HandshakeDrift | null | undefined,
  introspection: LocalSchemaIntrospection | null | undefined,
  signal?: AbortSignal,
): Promise<boolean> {
  if (signal?.aborted || reported?.kind !== 'remote_vs_local') return false;
  const missing = introspection ? findMissingLocalRequiredColumns(introspection) : [];
  const key = missing.map(({ table, column }) => `${table}.${column}`).join(',');
  if (key !== drift.key) drift = { key, runs: 0 };
  if (missing.length === 0 || drift.runs >= MAX_RUNS_FOR_ONE_DRIFT) return false;

  const hasRun = await runLocalSchemaReconciliation('fingerprint drift', { signal });
  if (hasRun) drift.runs += 1;
  return hasRun;
}
