// The small decisions of a sync cycle, over plain values. The sync engine and the outlet's download ask them.

const HOUR_MS = 3_600_000;
const DAY_MS = 24 * HOUR_MS;

/** A device that hasn't pulled for longer than this first learns what happened meanwhile, then sends its own work. */
export const MAX_OFFLINE_DAYS = 7;
export const FUTURE_CURSOR_TOLERANCE_MINUTES = 5;
/** How far back a time that can't be trusted is moved: pulling twice does no harm, missing a change does. */
export const CURSOR_SAFETY_WINDOW_HOURS = 14 * 24;

export const NO_STORE_PULL_REASON = 'Open a store on this device before downloading updates.';
export const BOOTSTRAP_SKIP_PULL_REASON =
  'This device was just refreshed from the store, so this check did not download again.';

/** Rows that the server doesn't have yet, whatever keeps them. */
export function unsentQueueDepth(queue: { pending: number; processing: number; failed: number }): number {
  return queue.pending + queue.processing + queue.failed;
}

export function needsPullBeforePush(lastPullAt: string | null | undefined, now = Date.now()): boolean {
  return now - Date.parse(lastPullAt ?? '') > MAX_OFFLINE_DAYS * DAY_MS;
}

export type PullCursorCheck =
  { ok: true; cursor: string } | { ok: false; reason: 'missing' | 'invalid' | 'future'; cursor: string | null };

/** Whether a stored time can be pulled from. `clockOffsetMs` is the device's clock less the server's. */
export function evaluatePullCursor(
  cursor: string | null | undefined,
  now = Date.now(),
  {
    futureToleranceMinutes = FUTURE_CURSOR_TOLERANCE_MINUTES,
    clockOffsetMs,
  }: { futureToleranceMinutes?: number; clockOffsetMs?: number | null } = {},
): PullCursorCheck {
  if (!cursor?.trim()) return { ok: false, reason: 'missing', cursor: cursor ?? null };
  const time = Date.parse(cursor);
  if (Number.isNaN(time)) return { ok: false, reason: 'invalid', cursor };
  // The cursor is the server's time. A device whose clock runs behind must not take it for the future.
  const latestNow = Math.max(now, now - finiteOr(clockOffsetMs, 0));
  if (time > latestNow + futureToleranceMinutes * 60_000) return { ok: false, reason: 'future', cursor };
  return { ok: true, cursor };
}

const finiteOr = (value: number | null | undefined, fallback: number) =>
  typeof value === 'number' && Number.isFinite(value) ? value : fallback;

export function safetyWindowCursorIso(now = Date.now(), hours = CURSOR_SAFETY_WINDOW_HOURS): string {
  return new Date(now - hours * HOUR_MS).toISOString();
}

export function hoursSince(timeMs: number, now = Date.now()): number {
  return (now - timeMs) / HOUR_MS;
}

/** Away for so long that the outlet comes faster as a whole than change by change. */
export function shouldAttemptLongOfflineBootstrap(
  lastSuccessMs: number | null | undefined,
  now: number,
  thresholdHours: number,
): boolean {
  return (
    typeof lastSuccessMs === 'number' &&
    Number.isFinite(lastSuccessMs) &&
    hoursSince(lastSuccessMs, now) >= thresholdHours
  );
}

export type PullDecision = { runPull: true; reason: null } | { runPull: false; reason: string };

export function decideManualPull(input: {
  userRequested: boolean;
  hasActiveStore: boolean;
  /** The outlet was downloaded as a whole a moment ago. */
  bootstrapRefreshed: boolean;
}): PullDecision {
  if (!input.hasActiveStore) return { runPull: false, reason: NO_STORE_PULL_REASON };
  if (input.bootstrapRefreshed && !input.userRequested) return { runPull: false, reason: BOOTSTRAP_SKIP_PULL_REASON };
  return { runPull: true, reason: null };
}

/** Somebody asked for a pull while a cycle ran that then left its pull out: they still get theirs. */
export function shouldFollowUpUserPull(input: {
  userRequested: boolean;
  inflightStatus: string;
  inflightPullRan?: boolean;
}): boolean {
  return input.userRequested && input.inflightStatus === 'skipped' && input.inflightPullRan !== true;
}

/** A cycle that found no outlet did nothing: it must not hold back the one that follows the opening of an outlet. */
export function countsAsRecentSync(result: { status: string; errorMessage?: string | null }): boolean {
  return !(result.status === 'skipped' && result.errorMessage === NO_STORE_PULL_REASON);
}

/** How a freshly downloaded outlet catches up with what happened during its download. */
export function decideCatchUpAction(status: {
  incremental_ok?: unknown;
  snapshot_required?: unknown;
}): 'incremental' | 'snapshot' | 'none' {
  if (status.incremental_ok) return 'incremental';
  return status.snapshot_required ? 'snapshot' : 'none';
}
