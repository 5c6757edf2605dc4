import type { ReadDb } from '@/db';
import { readAppState, writeAppState } from '@/db/app-state';
import { withDbTransaction } from '@/db/db-queue';
import { nowIso } from '@/lib/dates/time';
import type { ServerRow } from '@/lib/values/server-row';

export interface RefreshOptions {
  /** Loads whether or not the figures differ, and however lately it was done. */
  force?: boolean;
  /** The server's figures for the outlet, to compare the device's with. */
  serverCounts?: ServerRow | null;
}

export type SkipReason =
  | 'no_store'
  | 'offline'
  | 'pending_outbox'
  | 'no_drift'
  | 'throttled'
  | 'empty_server_snapshot'
  | 'incomplete_envelope';

export interface RefreshResult {
  /** Rows written or removed. */
  applied: number;
  skipped: boolean;
  skipReason?: SkipReason;
}

export const skipped = (skipReason: SkipReason): RefreshResult => ({ applied: 0, skipped: true, skipReason });

/** Figures that go on differing must not bring a download after every cycle. */
const THROTTLE_MS = 5 * 60_000;

/** `key` holds the time of the last refresh. One in the future was noted by a clock that has been set since. */
export async function isThrottled(db: ReadDb, key: string): Promise<boolean> {
  const sinceMs = Date.now() - Date.parse((await readAppState(db, key)) ?? '');
  return sinceMs >= 0 && sinceMs < THROTTLE_MS;
}

export function stampRefresh(key: string): Promise<void> {
  return withDbTransaction((db) => writeAppState(db, key, nowIso()), 'serverRefresh:stamp');
}
