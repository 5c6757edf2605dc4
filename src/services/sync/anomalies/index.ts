import { markUnverifiedAttempt, readFirstUnverifiedAtMs, readLastVerifiedAtMs } from '@/db/marks/anomaly-marks';
import { triggerThrottledSync } from '@/services/local-write/sync-calls';
import { fetchAnomalyServerCounts, type ServerCounts } from '@/services/sync/server-counts';
import { useSyncAnomalyStore } from '@/stores/sync-anomaly-store';
import { escalateAnomalyIfNeeded } from './escalation';
import { consecutiveMismatchesByStore, judgeOutlet, type VerdictOptions } from './verdict';

// After each cycle the outlet's data is held against the server's counts and digests. What differs is shown, and mended.

export const ANOMALY_VERIFICATION_STALE_MS = 6 * 3_600_000;

const COUNTS_TIMEOUT_MS = 30_000;

interface CycleEnd extends VerdictOptions {
  storeId: string | null | undefined;
  /** What the cycle's pull brought, if it went through. */
  cachedCounts?: ServerCounts;
  /** The server is known to be out of reach. */
  skipCountsRefetchOnFailedPull?: boolean;
}

async function verifyAfterSyncCycle({ storeId, cachedCounts, ...options }: CycleEnd): Promise<void> {
  if (options.signal?.aborted || !storeId) return;
  if (cachedCounts) return reconcilePostSync(storeId, cachedCounts, options);
  const isVerified = !options.skipCountsRefetchOnFailedPull && (await verifyWithoutPull(storeId, options));
  if (!isVerified && !options.signal?.aborted) await flagIfVerificationStale(storeId, options.nowMs);
}

async function verifyWithoutPull(storeId: string, options: VerdictOptions): Promise<boolean> {
  const { signal, nowMs } = options;
  try {
    const counts = await fetchAnomalyServerCounts({ signal, timeoutMs: COUNTS_TIMEOUT_MS });
    if (!counts || signal?.aborted) return false;
    await reconcilePostSync(storeId, counts, options);
    return true;
  } catch (error) {
    if (signal?.aborted) return false;
    console.warn('[AnomalyDetection] Independent counts fetch failed', error);
    await markUnverifiedAttempt(storeId, nowMs);
    return false;
  }
}

/** A till that can't reach the server must not look healthy for ever. */
async function flagIfVerificationStale(storeId: string, nowMs = Date.now()): Promise<void> {
  await markUnverifiedAttempt(storeId, nowMs);
  const lastVerifiedAtMs = await readLastVerifiedAtMs(storeId);
  const since = lastVerifiedAtMs ?? (await readFirstUnverifiedAtMs(storeId)) ?? nowMs;
  if (nowMs - since < ANOMALY_VERIFICATION_STALE_MS) return;
  const verificationStale = { lastVerifiedAtMs, staleAfterMs: ANOMALY_VERIFICATION_STALE_MS };
  await useSyncAnomalyStore.getState().triggerAnomaly({ storeId, verificationStale });
}

async function reconcilePostSync(storeId: string, counts: ServerCounts, options: VerdictOptions = {}): Promise<void> {
  const verdict = await judgeOutlet(storeId, counts, options);
  if (verdict.kind === 'suspected') lookAgainSoon();
  if (verdict.kind !== 'anomaly') return;
  const { ran } = await escalateAnomalyIfNeeded(storeId, verdict.details, counts, options);
  if (ran && useSyncAnomalyStore.getState().isAnomalyActive) lookAgainSoon();
}

/** An idle till's next cycle may be many minutes away. */
const lookAgainSoon = () => void triggerThrottledSync(5000, 'background');

export const anomalyDetectionService = {
  consecutiveMismatchesByStore,
  verifyAfterSyncCycle,
  verifyWithoutPull,
  flagIfVerificationStale,
  reconcilePostSync,
  markUnverifiedAttempt,
};
