/*
 * Mends a drift between the device and the server by at most one repair per call, from a local
 * reconcile over a refetch to a full download. A call merges what was seen into the stored
 * episode, picks a rung from its attempt counts, looks for obstacles, climbs, and stores the
 * outcome for the next call to go by. The anomaly store carries the progress shown and, after a
 * fresh judgement, whether the drift is still active.
 */
import { withLocalDb } from '@/db';
import { deleteAppState, readAppState } from '@/db/app-state';
import { withDbTransaction } from '@/db/db-queue';
import { getSyncRecoveryBackoffMs } from '@/db/marks/sync-recovery-state';
import { type AnomalyDetails, hasEscalatableMismatch, listAnomalyKinds } from '@/lib/sync/drift/anomaly';
import { isServerOnlySyncTable } from '@/lib/sync/server-only-tables';
import { scheduleSyncResumeAfterSale } from '@/services/sync/background-sync';
import { reconcilerCoversTable, runLocalDataIntegrity } from '@/services/sync/local-data-integrity';
import { fetchAnomalyServerCounts, type ServerCounts } from '@/services/sync/server-counts';
import { refreshCatalogFromServer, refreshStockFromServer } from '@/services/sync/server-refresh';
import { catalogSwitchKey } from '@/services/sync/sync-apply/store-catalog';
import { useSyncAnomalyStore } from '@/stores/sync-anomaly-store';
import { isMidSale } from '@/stores/till';
import {
  chooseNextEscalationRung,
  clearDivergenceEpisode,
  continueOrBegin,
  type DivergenceEpisode,
  isAutoBootstrapCircuitOpen,
  type Rung,
  readDivergenceEpisode,
  writeDivergenceEpisode,
} from './episode';
import { type HeadlessRefusal, runHeadlessAutoBootstrap } from './headless-bootstrap';
import { judgeOutlet } from './verdict';

type Skipped =
  HeadlessRefusal | 'not_escalatable' | 'circuit_breaker' | 'backing_off' | 'resolved_by_fresh_counts' | 'rung_failed';

export interface EscalationResult {
  /** A rung ran to its end. */
  ran: boolean;
  /**
   * The rung that was chosen, even if an obstacle then held it back. Null only where there was
   * nothing to escalate.
   */
  rung: Rung | null;
  skipped?: Skipped;
  episode: DivergenceEpisode | null;
}

interface Repair {
  episode: DivergenceEpisode;
  details: AnomalyDetails;
  serverCounts: ServerCounts | null;
  nowMs: number;
}

/** Gives what the rung changes in the episode, and why it didn't run to its end. */
type RunRung = (repair: Repair) => Promise<Partial<DivergenceEpisode> & { skipped?: Skipped }>;

const show = useSyncAnomalyStore.getState().setResolutionState;

/** Climbs one rung: the gentlest repair that this drift hasn't had yet, and at the last a download of the outlet. */
export async function escalateAnomalyIfNeeded(
  storeId: string,
  details: AnomalyDetails,
  serverCounts: ServerCounts | null,
  { nowMs = Date.now() } = {},
): Promise<EscalationResult> {
  if (!storeId || !hasEscalatableMismatch(details)) {
    return { ran: false, rung: null, skipped: 'not_escalatable', episode: null };
  }
  const seen = { storeId, kinds: listAnomalyKinds(details), uncoveredTables: await listUncoveredQuarantineTables() };
  const episode = continueOrBegin(await readDivergenceEpisode(storeId), seen, nowMs);
  const repair = { episode, details, serverCounts, nowMs };
  // With no attempts and no uncovered tables this is the targeted reconcile; one uncovered table
  // makes it start at the refetch instead. A rung that threw has raised no count, so it is chosen
  // again.
  const rung = chooseNextEscalationRung(episode);

  const obstacle = await findObstacle(rung, repair);
  const { skipped, ...progress } = obstacle ? { skipped: obstacle } : await climb(rung, repair);
  if (skipped === 'resolved_by_fresh_counts') {
    await clearDivergenceEpisode(storeId);
    show('success');
    return { ran: false, rung, skipped, episode: null };
  }
  // Returns before the write below, so a sale in progress costs the episode neither an attempt nor
  // a failure.
  if (skipped === 'deferred_selling') {
    show('idle');
    // By a cycle, whose figures are fresh and whose push has sent that sale.
    scheduleSyncResumeAfterSale();
    return { ran: false, rung, skipped, episode };
  }
  // Later spreads win, so progress and failures replace the episode's old figures. A held-back
  // rung is written too: the sighting counts, though no attempt was made.
  const after = { ...episode, ...progress, ...countFailures(repair, skipped), lastRung: rung };
  await writeDivergenceEpisode(after);
  if (skipped) {
    show('idle');
    return { ran: false, rung, skipped, episode: after };
  }
  show((await isDriftGone(storeId, serverCounts)) ? 'success' : 'idle');
  return { ran: true, rung, episode: after };
}

async function findObstacle(rung: Rung, { episode, nowMs }: Repair): Promise<Skipped | null> {
  // Holds for each rung, not just the download. The distance is absolute, so a failure noted by a
  // clock that ran far ahead doesn't block repairs until that time comes.
  const { storeId, failures, failedAtMs, lastAutoBootstrapAtMs } = episode;
  // A line that is too weak for the download must not carry it again after every sale.
  if (failures > 0 && Math.abs(nowMs - failedAtMs) < getSyncRecoveryBackoffMs(failures)) return 'backing_off';
  if (rung !== 'auto_bootstrap') return null;
  if (isMidSale()) return 'deferred_selling';
  // A switched catalog lifts only the daily limit, not the back-off or the wait for a sale. After
  // a download five hours ago the answer is 'circuit_breaker', but with the mark set it is null.
  const hasSwitchedCatalog = (await withLocalDb((db) => readAppState(db, catalogSwitchKey(storeId)))) === '1';
  return !hasSwitchedCatalog && isAutoBootstrapCircuitOpen(lastAutoBootstrapAtMs, nowMs) ? 'circuit_breaker' : null;
}

/**
 * Only a failed import or a thrown rung lengthens the streak: from 2, 'import_failed' makes 3,
 * 'pushable_outbox' leaves 2, and a rung that ran to its end makes 0.
 */
function countFailures({ episode, nowMs }: Repair, skipped: Skipped | undefined): Partial<DivergenceEpisode> {
  if (skipped === 'import_failed' || skipped === 'rung_failed') {
    return { failures: episode.failures + 1, failedAtMs: nowMs };
  }
  return skipped ? {} : { failures: 0 };
}

async function climb(rung: Rung, repair: Repair): ReturnType<RunRung> {
  show('in_progress');
  // A throw becomes a result here, so that the caller still writes the episode and the back-off
  // has a failure to count from.
  try {
    return await RUNGS[rung](repair);
  } catch (error) {
    console.warn('[AnomalyEscalation] Rung failed', rung, error);
    return { skipped: 'rung_failed' };
  }
}

const RUNGS: Record<Rung, RunRung> = {
  async targeted_reconcile({ episode, serverCounts }) {
    await runLocalDataIntegrity({ trigger: 'post_sync', storeId: episode.storeId, serverCounts });
    return { targetedReconcileAttempts: episode.targetedReconcileAttempts + 1 };
  },

  async scoped_refetch({ episode, details, serverCounts }) {
    const { storeId } = episode;
    await refreshCatalogFromServer(storeId, { serverCounts });
    // The catalog is refetched whatever differs, stock only if its figures do. If the catalog call
    // throws, stock isn't reached and the attempt isn't counted.
    const isStockWrong = details.inventoryMismatch || details.locationBalanceMismatch;
    if (isStockWrong) await refreshStockFromServer(storeId, { serverCounts });
    return { scopedRefetchAttempts: episode.scopedRefetchAttempts + 1 };
  },

  async auto_bootstrap({ episode, nowMs }) {
    const { storeId } = episode;
    // Null leaves no earlier counts to fall back on: only fresh ones can call the download off,
    // and if they can't be fetched it goes ahead.
    if (await isDriftGone(storeId, null)) return { skipped: 'resolved_by_fresh_counts' };
    show('in_progress');
    const download = await runHeadlessAutoBootstrap(storeId);
    const autoBootstrapAttempts = episode.autoBootstrapAttempts + 1;
    // The attempt counts, but the download time is left as it was, so a refusal doesn't start the
    // daily limit.
    if (!download.ok) return { autoBootstrapAttempts, skipped: download.skipped };
    // Comes after the success check, so a failed download keeps its exemption from the daily
    // limit.
    await consumeCatalogSwitchBootstrap(storeId);
    return { autoBootstrapAttempts, lastAutoBootstrapAtMs: nowMs };
  },
};

/** By what the server says now, else by what it said before. */
async function isDriftGone(storeId: string, earlier: ServerCounts | null): Promise<boolean> {
  show('checking');
  const fresh = await fetchAnomalyServerCounts().catch((error: unknown) => {
    console.warn('[AnomalyEscalation] Fresh server_counts fetch failed (non-fatal)', error);
    return null;
  });
  const counts = fresh ?? earlier;
  if (!counts) return false;
  // Must be awaited before the next line, which takes the answer from the store and not from the
  // verdict returned.
  await judgeOutlet(storeId, counts);
  return !useSyncAnomalyStore.getState().isAnomalyActive;
}

/** An outlet that has moved to another catalog may be downloaded once more within the day. */
function consumeCatalogSwitchBootstrap(storeId: string): Promise<void> {
  return withDbTransaction((db) => deleteAppState(db, catalogSwitchKey(storeId)), 'anomaly:catalog-switch');
}

export async function listUncoveredQuarantineTables(): Promise<string[]> {
  const rows = await withLocalDb((db) =>
    db.getAllAsync<{ name: string }>(
      `SELECT DISTINCT TRIM(table_name) AS name FROM sync_dead_letters
       WHERE error_message = 'CATCHUP_QUARANTINE_UNKNOWN_TABLE'`,
    ),
  );
  // Blank names are dropped. What remains steers the episode past the targeted reconcile, which
  // couldn't mend these tables.
  return rows
    .map(({ name }) => name)
    .filter((name) => name && !reconcilerCoversTable(name) && !isServerOnlySyncTable(name));
}
