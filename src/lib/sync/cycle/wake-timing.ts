// When a sync runs that something other than a person asked for.

export const SOCKET_WAKE_BASE_DELAY_MS = 300;
export const SOCKET_WAKE_JITTER_MAX_MS = 1500;
/** Who asks for less often than this doesn't wait for an answer, and gets no later run either. */
export const TRAILING_SYNC_MAX_THROTTLE_MS = 30_000;
const AFTER_THROTTLE_MS = 50;

/** The server tells all tills of a change at once; they don't come for it at once. */
export function computeSocketWakeDelayMs(random: () => number = Math.random): number {
  const drawn = random();
  const share = Number.isFinite(drawn) ? Math.min(Math.max(drawn, 0), 1) : 0;
  return SOCKET_WAKE_BASE_DELAY_MS + Math.round(share * SOCKET_WAKE_JITTER_MAX_MS);
}

export type TrailingSyncPlan = { schedule: false } | { schedule: true; dueAt: number; waitMs: number };

/** A sync that came too soon after the last one runs once, later. Of several that are asked for the earliest stays. */
export function planTrailingSync(input: {
  now: number;
  lastSyncAt: number;
  throttleMs: number;
  /** When the run is due that is planned already. */
  pendingDueAt: number | null;
  jitterMs: number;
}): TrailingSyncPlan {
  const { now, lastSyncAt, throttleMs, pendingDueAt, jitterMs } = input;
  if (throttleMs > TRAILING_SYNC_MAX_THROTTLE_MS) return { schedule: false };
  const dueAt = lastSyncAt + throttleMs + AFTER_THROTTLE_MS + Math.max(0, jitterMs || 0);
  if (pendingDueAt !== null && pendingDueAt <= dueAt) return { schedule: false };
  return { schedule: true, dueAt, waitMs: Math.max(0, dueAt - now) };
}
