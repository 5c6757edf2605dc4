import { withLocalDb } from '@/db';
import { stampLastVerifiedAt } from '@/db/marks/anomaly-marks';
import { compareOplogCursors, getOplogCursor, isOplogCursorString } from '@/db/marks/oplog-cursor';
import { secureStorage } from '@/lib/access/secure-storage';
import { type AnomalyDetails, listAnomalyCountDiffs, listAnomalyKinds } from '@/lib/sync/drift/anomaly';
import { engineState } from '@/services/local-write/engine-state';
import type { ServerCounts } from '@/services/sync/server-counts';
import { readSnapshotId } from '@/services/sync/sync-apply/pull-position';
import { useSyncAnomalyStore } from '@/stores/sync-anomaly-store';
import { compareWithServer } from './compare';
import { endDivergenceEpisode } from './episode';

/** Another till's sale may fall between the server's figures and the look at ours. Twice in a row is no chance. */
const MISMATCHES_TO_RAISE = 2;

export const consecutiveMismatchesByStore = new Map<string, number>();

/** "suspected": it differed this once. "unknown": nothing can be said, and what was known stands. */
export type Verdict = { kind: 'healthy' | 'suspected' | 'unknown' } | { kind: 'anomaly'; details: AnomalyDetails };

export interface VerdictOptions {
  nowMs?: number;
  signal?: AbortSignal;
}

/** Compares the outlet with the server's figures, and raises or clears the anomaly. */
export async function judgeOutlet(
  storeId: string,
  counts: ServerCounts,
  { nowMs = Date.now(), signal }: VerdictOptions = {},
): Promise<Verdict> {
  // Whoever opens the outlet downloads it; until then everything differs.
  if (!(await withLocalDb((db) => readSnapshotId(db, storeId)))) {
    return { kind: 'unknown' };
  }
  const cycleStart = engineState.lastStartMs;
  const comparison = await withLocalDb((db) => compareWithServer(db, storeId, counts)).catch((error: unknown) => {
    console.warn('[AnomalyDetection] The local data could not be read', error);
    return null;
  });
  // A cycle that began meanwhile has moved one side or both.
  const isOvertaken = engineState.lastStartMs !== cycleStart;
  if (signal?.aborted || isOvertaken || (await secureStorage.getCurrentStoreId()) !== storeId)
    return { kind: 'unknown' };

  const drift = comparison?.drift ?? { localQueryFailed: true };
  const differs = listAnomalyKinds(drift).length > 0;
  if (comparison && differs && (await isBehind(storeId, counts))) return { kind: 'unknown' };
  const mismatches = differs ? (consecutiveMismatchesByStore.get(storeId) ?? 0) + 1 : 0;
  consecutiveMismatchesByStore.set(storeId, mismatches);
  if (comparison) await stampLastVerifiedAt(storeId, nowMs);
  if (comparison?.isWhole && mismatches === 0) await endDivergenceEpisode(storeId);

  const confirmed = mismatches >= MISMATCHES_TO_RAISE ? drift : {};
  const details = { ...confirmed, storeId, pendingErrorsCount: comparison?.failingUploads };
  const { triggerAnomaly, clearAnomaly } = useSyncAnomalyStore.getState();
  if (listAnomalyKinds(details).length === 0) {
    clearAnomaly();
    return { kind: mismatches > 0 ? 'suspected' : 'healthy' };
  }
  console.warn('[AnomalyDetection] This device differs from the server', storeId, listAnomalyCountDiffs(details));
  await triggerAnomaly(details);
  return { kind: 'anomaly', details };
}

/** Figures that hold changes which no pull has brought yet differ for a good reason. Not every server says so. */
export async function isBehind(storeId: string, { cursor }: ServerCounts): Promise<boolean> {
  return isOplogCursorString(cursor) && compareOplogCursors(cursor, await getOplogCursor(storeId)) > 0;
}
