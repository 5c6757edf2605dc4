import { jitteredBackoffMs } from '@/lib/async/jittered-backoff';

/** How sync fared lately. While the breaker is open, sync that nobody asked for stays away from the server. */
export interface SyncCircuitState {
  /** Failed cycles in close succession. */
  readonly failures: number;
  readonly lastFailure: number;
  /** The breaker is open until then; 0 when it is closed. */
  readonly backoffUntil: number;
  /** The next opening lasts as long as this step says. */
  readonly backoffLevel: number;
}

export const CLOSED_CIRCUIT: SyncCircuitState = { failures: 0, lastFailure: 0, backoffUntil: 0, backoffLevel: 0 };

export const BREAKER_FAILURE_THRESHOLD = 3;
/** A failure that comes later than this after the one before says nothing about it. */
export const BREAKER_FAILURE_WINDOW_MS = 10 * 60_000;
export const BREAKER_BACKOFF_STEPS_MS = [15_000, 30_000, 60_000, 120_000, 300_000, 600_000] as const;
/** No opening lasts longer. A wait beyond it comes from a clock that was set back. */
export const BREAKER_MAX_BACKOFF_MS = 15 * 60_000;

const [FIRST_STEP_MS] = BREAKER_BACKOFF_STEPS_MS;
const LAST_STEP_MS = BREAKER_BACKOFF_STEPS_MS[BREAKER_BACKOFF_STEPS_MS.length - 1] ?? FIRST_STEP_MS;

export function withBelievableWait(state: SyncCircuitState, now: number): SyncCircuitState {
  return state.backoffUntil - now > BREAKER_MAX_BACKOFF_MS ? { ...state, backoffUntil: 0 } : state;
}

/** How long the breaker stays open; 0 when it is closed. */
export function circuitWaitMs({ backoffUntil }: SyncCircuitState, now: number): number {
  return Math.max(0, backoffUntil - now);
}

export interface CircuitOpening {
  baseMs: number;
  backoffMs: number;
}

/** Counts a failed cycle. Every one from the threshold on opens the breaker, each time for longer. */
export function afterFailedCycle(
  state: SyncCircuitState,
  now: number,
  random?: () => number,
): { state: SyncCircuitState; opened: CircuitOpening | null } {
  const isRecent = now - state.lastFailure <= BREAKER_FAILURE_WINDOW_MS;
  const failed = { ...state, failures: (isRecent ? state.failures : 0) + 1, lastFailure: now };
  if (failed.failures < BREAKER_FAILURE_THRESHOLD) return { state: failed, opened: null };

  const baseMs = BREAKER_BACKOFF_STEPS_MS[state.backoffLevel] ?? LAST_STEP_MS;
  const backoffMs = jitteredBackoffMs(baseMs, random);
  return {
    state: { ...failed, backoffUntil: now + backoffMs, backoffLevel: state.backoffLevel + 1 },
    opened: { baseMs, backoffMs },
  };
}

/** The server asked for patience: the breaker opens at once, and one more failure opens it again. */
export function afterRateLimit(
  state: SyncCircuitState,
  now: number,
  askedWaitMs: number,
): { state: SyncCircuitState; waitMs: number } {
  const waitMs = Math.max(askedWaitMs, FIRST_STEP_MS);
  return {
    state: {
      failures: BREAKER_FAILURE_THRESHOLD,
      lastFailure: now,
      backoffUntil: now + waitMs,
      backoffLevel: Math.max(state.backoffLevel, 1),
    },
    waitMs,
  };
}
