/*
 * Compares local stock tables with their ledgers, heals what differs and keeps a report of the
 * last pass. A pass settles the store and the server counts, runs the reconcilers one by one,
 * tells the screens if rows were healed, and stores the report in the app state. It starts either
 * from the startup timer or after a sync cycle, and the second way may first fetch counts from the
 * server. A reconciler that throws becomes an entry in the report and doesn't end the pass.
 */
import { type LocalDb, type ReadDb, scheduleStartupIntegrityScan, setStartupIntegrityPass, withLocalDb } from '@/db';
import { readAppState, writeAppState } from '@/db/app-state';
import { withDbTransaction } from '@/db/db-queue';
import { errorText } from '@/db/sql-helpers';
import {
  checkFloorTotals,
  checkLocationBalances,
  type LedgerCheck,
  type ReconcileResult,
  reconcileAllFloorInventoryFromLedger,
  reconcileLocationBalancesFromLedger,
} from '@/db/stock';
import { getDeviceMetadata } from '@/lib/access/device-utils';
import { secureStorage } from '@/lib/access/secure-storage';
import { localDataEvents } from '@/stores/local-data-events';
import { fetchAnomalyServerCounts, getLastPullServerCounts, isServerCounts, type ServerCounts } from './server-counts';

const REPORT_KEY = 'local_integrity:last_report';
/**
 * Applies only when the caller gives a signal; without one the request is made with no options.
 */
const COUNTS_TIMEOUT_MS = 30_000;

export type IntegrityTrigger = 'startup' | 'post_sync';

interface ReconcilerContext {
  db: ReadDb;
  storeId: string | null;
  trigger: IntegrityTrigger;
  serverCounts: ServerCounts | null;
  /** What the reconcilers before this one did in the same pass. */
  priorResults: readonly ReconcilerResult[];
}

/** Finds and heals one kind of drift between the local tables, or from the server. */
interface Reconciler {
  /**
   * Must be unique: touchedTables uses it to find the reconciler that a result belongs to.
   */
  id: string;
  label: string;
  /** The tables it may write. */
  tables: readonly string[];
  /** Why it has nothing to do for a trigger. */
  skipReason?: (trigger: IntegrityTrigger) => string | null;
  /** Gives the number of rows healed. */
  run: (context: ReconcilerContext) => Promise<number>;
}

/**
 * One of three outcomes: skipped with a reason, run with the number healed, or failed with an
 * error. A failure has healed 0 and skipped false, so only `error` sets it apart from a run that
 * found nothing.
 */
interface ReconcilerResult {
  id: string;
  label: string;
  healed: number;
  skipped: boolean;
  skipReason?: string;
  error?: string;
}

/**
 * Stored as JSON and read back with a cast, so its fields must be plain values that survive the
 * trip. The start is therefore ISO text and not a Date.
 */
export interface IntegrityReport {
  trigger: IntegrityTrigger;
  storeId: string | null;
  runtime: string;
  startedAt: string;
  durationMs: number;
  results: ReconcilerResult[];
  tablesTouched: string[];
  totalHealed: number;
  serverCounts: ServerCounts | null;
}

/** They run in this order, one after the other. */
const RECONCILERS: readonly Reconciler[] = [
  {
    id: 'floor-stock-ledger',
    label: 'Floor stock',
    tables: ['inventory', 'products'],
    run: (context) => healFromLedger(context, checkFloorTotals, reconcileAllFloorInventoryFromLedger),
  },
  {
    id: 'location-balances-ledger',
    label: 'Stock by place',
    tables: ['inventory_balances'],
    run: (context) => healFromLedger(context, checkLocationBalances, reconcileLocationBalancesFromLedger),
  },
];

/**
 * Looks first, and takes a turn to write only when something is wrong. The reconcile then looks again in its own
 * transaction: a sale may have been recorded in between.
 */
async function healFromLedger(
  { db, storeId }: ReconcilerContext,
  check: (db: ReadDb, scope: { storeId: string | null }) => Promise<LedgerCheck>,
  reconcile: (db: LocalDb, storeId: string | null) => Promise<ReconcileResult>,
): Promise<number> {
  // This check uses the connection of the pass, outside any write transaction, so a pass that
  // finds nothing wrong doesn't hold up other writers.
  const { wrong } = await check(db, { storeId });
  if (wrong.length === 0) return 0;
  // The count comes from the reconcile and not from `wrong`, so it can differ from what the first
  // look found. A null store is labelled 'all'.
  const { healed } = await withDbTransaction((tx) => reconcile(tx, storeId), `integrity:${storeId ?? 'all'}`);
  return healed;
}

/**
 * Goes by the declared tables, whether or not a pass has ever healed them.
 */
export function reconcilerCoversTable(table: string): boolean {
  return RECONCILERS.some((reconciler) => reconciler.tables.includes(table));
}

export async function runLocalDataIntegrity(options: {
  trigger: IntegrityTrigger;
  /** The open outlet when missing; null means all. */
  storeId?: string | null;
  serverCounts?: unknown;
}): Promise<IntegrityReport> {
  const { trigger } = options;
  const started = new Date();
  // Tested against undefined on purpose: `??` would also replace null, and a pass over all outlets
  // would shrink to the open one.
  const storeId = options.storeId === undefined ? await secureStorage.getCurrentStoreId() : options.storeId;
  // Counts given by the caller win over those of the last pull. If they have the wrong shape the
  // result is null; the last pull is not tried instead.
  const serverCounts = usableCounts(options.serverCounts ?? lastPullCounts(trigger, storeId));

  const results = await withLocalDb((db) => runReconcilers({ db, storeId, trigger, serverCounts }));
  const report: IntegrityReport = {
    trigger,
    storeId,
    runtime: getDeviceMetadata().runtime,
    startedAt: started.toISOString(),
    durationMs: Date.now() - started.getTime(),
    results,
    tablesTouched: touchedTables(results),
    totalHealed: results.reduce((total, { healed }) => total + healed, 0),
    serverCounts,
  };
  // The screens are told before the report is stored, since the rows are already healed and the
  // report may fail to be written.
  if (report.totalHealed > 0) announce(report);
  await storeReport(report);
  return report;
}

async function runReconcilers(context: Omit<ReconcilerContext, 'priorResults'>): Promise<ReconcilerResult[]> {
  const results: ReconcilerResult[] = [];
  for (const { id, label, skipReason, run } of RECONCILERS) {
    // A reconciler without a skipReason, or whose answer is null, runs.
    const reason = skipReason?.(context.trigger);
    if (reason) {
      results.push({ id, label, healed: 0, skipped: true, skipReason: reason });
      continue;
    }
    try {
      // Passes a copy, so the list that a reconciler received doesn't grow when later results are
      // pushed.
      const healed = await run({ ...context, priorResults: [...results] });
      results.push({ id, label, healed, skipped: false });
    } catch (error) {
      // Caught inside the loop, so the next reconciler still runs. Moving the try around the loop
      // would let one broken table stop all the healing after it.
      console.error(`[localDataIntegrity] ${id} failed`, error);
      results.push({ id, label, healed: 0, skipped: false, error: errorText(error) });
    }
  }
  return results;
}

/**
 * Gives the declared tables of each reconciler that healed something, not the rows' actual tables.
 * With floor stock healed 1 and balances 0 the result is inventory and products. The Set keeps a
 * table single if two reconcilers should share it.
 */
function touchedTables(results: readonly ReconcilerResult[]): string[] {
  const healed = new Set(results.filter((result) => result.healed > 0).map(({ id }) => id));
  return [...new Set(RECONCILERS.filter(({ id }) => healed.has(id)).flatMap(({ tables }) => tables))];
}

function announce(report: IntegrityReport): void {
  const { trigger, runtime, storeId, totalHealed, serverCounts, results, tablesTouched } = report;
  console.info('[localDataIntegrity] Healed local drift', {
    trigger,
    runtime,
    storeId,
    totalHealed,
    serverCounts,
    results: results.filter(({ healed }) => healed > 0),
  });
  localDataEvents.emit({
    source: 'background-sync',
    reason: `local-integrity:${trigger}`,
    tables: tablesTouched,
  });
}

/**
 * A failed write is only logged: the healing has been committed by then, and the caller still gets
 * its report.
 */
async function storeReport(report: IntegrityReport): Promise<void> {
  try {
    await withDbTransaction((db) => writeAppState(db, REPORT_KEY, JSON.stringify(report)), 'integrity:report');
  } catch (error) {
    console.warn('[localDataIntegrity] Failed to persist integrity report', error);
  }
}

/**
 * Null stands for no report yet, a damaged one and a database that can't be read alike.
 */
export async function getLastLocalIntegrityReport(): Promise<IntegrityReport | null> {
  try {
    const stored = await withLocalDb((db) => readAppState(db, REPORT_KEY));
    // Only this module writes the key.
    return stored ? (JSON.parse(stored) as IntegrityReport) : null;
  } catch {
    return null;
  }
}

/** Runs the pass with the server's counts of the cycle; asks for them when the cycle brought none. */
export async function runIntegrityAfterSyncCycle(options: {
  storeId: string | null | undefined;
  pullSuccess: boolean;
  serverCounts?: unknown;
  signal?: AbortSignal;
}): Promise<IntegrityReport | null> {
  const { storeId, pullSuccess, signal } = options;
  // A pass for all outlets can't be started from here: a null store ends it, though
  // runLocalDataIntegrity would accept one.
  if (signal?.aborted || !storeId) return null;
  let { serverCounts } = options;
  // After a successful pull nothing is fetched. Missing counts are then looked up by
  // runLocalDataIntegrity among those that the pull left for this store.
  if (!pullSuccess && !serverCounts) {
    try {
      serverCounts = await fetchAnomalyServerCounts(signal ? { signal, timeoutMs: COUNTS_TIMEOUT_MS } : {});
    } catch (error) {
      console.warn('[localDataIntegrity] GET /sync/counts failed; skipping post_sync heal', error);
    }
    // The signal is looked at again because it may have been aborted during the request. Without
    // counts after a failed pull there is no pass at all, and the stored report stays that of an
    // earlier one.
    if (signal?.aborted || !serverCounts) return null;
  }
  return runLocalDataIntegrity({ trigger: 'post_sync', storeId, serverCounts });
}

/** On the one timer there is for it. Gives a function that takes the pass back, unless it was scheduled anew since. */
export function scheduleStartupLocalDataIntegrity({
  delayMs,
  onError,
}: {
  delayMs?: number;
  onError?: (error: unknown) => void;
} = {}): () => void {
  // No store is given, so the outlet is read when the timer fires and not when the pass is
  // scheduled.
  const pass = () => runLocalDataIntegrity({ trigger: 'startup' });
  // The outer function only hands over the pass and doesn't run it. With onError a rejection goes
  // to that handler and the pass resolves; without it the rejection reaches whoever runs the pass.
  setStartupIntegrityPass(async () => (onError ? () => pass().catch(onError) : pass));
  return scheduleStartupIntegrityScan(delayMs);
}

/**
 * A startup pass has no pull behind it, so it gets undefined, which usableCounts turns into null.
 */
function lastPullCounts(trigger: IntegrityTrigger, storeId: string | null): unknown {
  return trigger === 'post_sync' ? getLastPullServerCounts({ storeId }) : undefined;
}

function usableCounts(counts: unknown): ServerCounts | null {
  return isServerCounts(counts) ? counts : null;
}
