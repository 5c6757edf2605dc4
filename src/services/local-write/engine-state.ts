import type { SyncCycleResult } from '@/lib/sync/cycle/cycle-result';

/** Long enough for the download of a whole outlet on a slow line; every single request ends much sooner. */
export const CYCLE_WATCHDOG_MS = 10 * 60_000;

/** What the one sync engine of this process is doing. A restart begins anew. */
export const engineState: {
  /** The cycle under way. Whoever asks for one meanwhile shares it. */
  inFlight: Promise<SyncCycleResult> | null;
  /** When the last cycle began that counts as recent, in milliseconds; 0 when none did. */
  lastStartMs: number;
  /** Somebody asked since the last cycle began, too late for it or during a pause: another one is owed. */
  isAskedAgain: boolean;
  /** Pauses overlap: a download may run inside a restore. Only the last one to end lets cycles start again. */
  openPauses: number;
} = { inFlight: null, lastStartMs: 0, isAskedAgain: false, openPauses: 0 };
