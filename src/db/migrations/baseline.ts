/*
 * Judges whether the local database file is too old to keep using, and counts its unsent changes
 * so that a caller can tell whether it may be discarded. The last breach found stays in module
 * state for later readers, until the next evaluation or a reset.
 */
import type { LocalDb } from '../driver/types';

/** Files older than this are no longer trusted. */
export const MIN_SUPPORTED_LOCAL_SCHEMA_VERSION = '2026-07-13';

export interface BaselineEvaluation {
  breach: boolean;
  reason: 'below_floor' | 'legacy_unstamped' | null;
  /**
   * Null for an empty file, a version that couldn't be read, or a missing stamp; of these just the
   * missing stamp is a breach.
   */
  storedVersion: string | null;
  /** Changes that haven't reached the server; -1 when they couldn't be counted. */
  pendingQueueCount: number;
}

let currentBreach: BaselineEvaluation | null = null;

export async function evaluateLocalSchemaBaseline(db: LocalDb): Promise<BaselineEvaluation> {
  // Cleared first, so an early return or an error below can't leave an earlier breach standing.
  currentBreach = null;
  const tables = await db.getFirstAsync<{ count: number }>(
    "SELECT COUNT(*) as count FROM sqlite_master WHERE type = 'table' AND name NOT LIKE 'sqlite_%'",
  );
  if (!tables?.count) return { breach: false, reason: null, storedVersion: null, pendingQueueCount: 0 };

  const { getStoredLocalSchemaVersion } = await import('./revision');
  const stored = await getStoredLocalSchemaVersion(db);
  const pendingQueueCount = await countUnsyncedRows(db);
  if (!stored.ok) return { breach: false, reason: null, storedVersion: null, pendingQueueCount };

  const reason = judgeVersion(stored.version);
  const evaluation = { breach: reason !== null, reason, storedVersion: stored.version, pendingQueueCount };
  currentBreach = evaluation.breach ? evaluation : null;
  return evaluation;
}

function judgeVersion(version: string | null): BaselineEvaluation['reason'] {
  if (version === null) return 'legacy_unstamped';
  // Versions are ISO dates, which sort as text: '2026-07-12' is below the floor, '2026-07-13' is
  // not.
  return version < MIN_SUPPORTED_LOCAL_SCHEMA_VERSION ? 'below_floor' : null;
}

async function countUnsyncedRows(db: LocalDb): Promise<number> {
  try {
    const row = await db.getFirstAsync<{ count: number }>(
      "SELECT COUNT(*) as count FROM sync_queue WHERE sync_status IN ('pending', 'processing', 'failed')",
    );
    return row?.count ?? -1;
  } catch {
    return -1;
  }
}

/** Only a file that owes the server nothing may be thrown away. */
export function canAutoHealBaselineBreach(evaluation: BaselineEvaluation): boolean {
  // The count must be exactly 0, so the -1 of a failed count forbids it, as does a file without a
  // stamp.
  return evaluation.breach && evaluation.reason === 'below_floor' && evaluation.pendingQueueCount === 0;
}

export function getLocalSchemaBaselineBreach(): BaselineEvaluation | null {
  return currentBreach;
}

export function resetLocalSchemaBaselineState(): void {
  currentBreach = null;
}
