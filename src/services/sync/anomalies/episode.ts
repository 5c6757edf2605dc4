import { withLocalDb } from '@/db';
import { deleteAppState, readAppState, writeAppState } from '@/db/app-state';
import { withDbTransaction } from '@/db/db-queue';
import { numberOr, readRecord } from '@/lib/values/server-row';

export const ANOMALY_EPISODE_KEY_PREFIX = 'sync:anomaly_episode:';
export const AUTO_BOOTSTRAP_CIRCUIT_MS = 24 * 3_600_000;

const RUNGS = ['targeted_reconcile', 'scoped_refetch', 'auto_bootstrap'] as const;
export type Rung = (typeof RUNGS)[number];

/** How far the repair of one drift has come. Kept over a restart, which must not begin at the bottom again. */
export interface DivergenceEpisode {
  version: 1;
  storeId: string;
  kinds: readonly string[];
  startedAtMs: number;
  lastAttemptAtMs: number;
  lastRung: Rung | 'detect';
  detectAttempts: number;
  targetedReconcileAttempts: number;
  scopedRefetchAttempts: number;
  autoBootstrapAttempts: number;
  /** Of the last one that succeeded, in whichever episode. */
  lastAutoBootstrapAtMs: number | null;
  /** Tables whose changes were put aside, and that no local repair covers. */
  uncoveredTables: readonly string[];
  /** Rungs that failed in a row, and when the last did. */
  failures: number;
  failedAtMs: number;
}

export const anomalyEpisodeKeyForStore = (storeId: string): string => ANOMALY_EPISODE_KEY_PREFIX + storeId;

export function parseDivergenceEpisode(stored: string | null): DivergenceEpisode | null {
  const episode = readRecord(stored);
  if (episode?.version !== 1 || typeof episode.storeId !== 'string') return null;
  const number = (field: keyof DivergenceEpisode) => numberOr(episode[field], 0);
  const texts = (list: unknown) => (Array.isArray(list) ? list.map(String) : []);
  return {
    version: 1,
    storeId: episode.storeId,
    kinds: texts(episode.kinds),
    startedAtMs: number('startedAtMs'),
    lastAttemptAtMs: number('lastAttemptAtMs'),
    lastRung: RUNGS.find((rung) => rung === episode.lastRung) ?? 'detect',
    detectAttempts: number('detectAttempts'),
    targetedReconcileAttempts: number('targetedReconcileAttempts'),
    scopedRefetchAttempts: number('scopedRefetchAttempts'),
    autoBootstrapAttempts: number('autoBootstrapAttempts'),
    lastAutoBootstrapAtMs: number('lastAutoBootstrapAtMs') || null,
    uncoveredTables: texts(episode.uncoveredTables),
    failures: number('failures'),
    failedAtMs: number('failedAtMs'),
  };
}

export async function readDivergenceEpisode(storeId: string): Promise<DivergenceEpisode | null> {
  return parseDivergenceEpisode(await withLocalDb((db) => readAppState(db, anomalyEpisodeKeyForStore(storeId))));
}

export function writeDivergenceEpisode(episode: DivergenceEpisode): Promise<void> {
  const key = anomalyEpisodeKeyForStore(episode.storeId);
  return withDbTransaction((db) => writeAppState(db, key, JSON.stringify(episode)), 'anomaly:episode');
}

export function clearDivergenceEpisode(storeId: string): Promise<void> {
  return withDbTransaction((db) => deleteAppState(db, anomalyEpisodeKeyForStore(storeId)), 'anomaly:episode');
}

/** The next drift begins with the gentlest repair again. When the outlet was last downloaded stays known. */
export async function endDivergenceEpisode(storeId: string): Promise<void> {
  const episode = await readDivergenceEpisode(storeId);
  if (episode?.kinds.length) await writeDivergenceEpisode({ ...episode, kinds: [] });
}

type Sighting = Pick<DivergenceEpisode, 'storeId' | 'kinds' | 'uncoveredTables'>;

export function continueOrBegin(stored: DivergenceEpisode | null, seen: Sighting, nowMs: number): DivergenceEpisode {
  if (stored?.kinds.join() === seen.kinds.join()) {
    return { ...stored, ...seen, lastAttemptAtMs: nowMs, detectAttempts: stored.detectAttempts + 1 };
  }
  return {
    version: 1,
    ...seen,
    startedAtMs: nowMs,
    lastAttemptAtMs: nowMs,
    lastRung: 'detect',
    detectAttempts: 1,
    targetedReconcileAttempts: 0,
    scopedRefetchAttempts: 0,
    autoBootstrapAttempts: 0,
    lastAutoBootstrapAtMs: stored?.lastAutoBootstrapAtMs ?? null,
    failures: 0,
    failedAtMs: 0,
  };
}

export function chooseNextEscalationRung(
  episode: Pick<DivergenceEpisode, 'targetedReconcileAttempts' | 'scopedRefetchAttempts' | 'uncoveredTables'>,
): Rung {
  if (episode.targetedReconcileAttempts === 0 && episode.uncoveredTables.length === 0) return 'targeted_reconcile';
  return episode.scopedRefetchAttempts === 0 ? 'scoped_refetch' : 'auto_bootstrap';
}

/** A time far in the future was noted by a clock that has been set since, and holds nothing up for ever. */
export const isAutoBootstrapCircuitOpen = (
  lastAutoBootstrapAtMs: number | null,
  nowMs: number,
  circuitMs = AUTO_BOOTSTRAP_CIRCUIT_MS,
): boolean => lastAutoBootstrapAtMs !== null && Math.abs(nowMs - lastAutoBootstrapAtMs) < circuitMs;
