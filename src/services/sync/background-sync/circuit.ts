/*
 * Holds the one circuit breaker of the sync in memory and feeds it with the outcome of cycles.
 * Failures and rate limits replace its state, a success closes it, and whoever plans a sync asks
 * it how long to wait. The rules for the waits lie in pure functions that take the state and the
 * time.
 */
import {
  afterFailedCycle,
  afterRateLimit,
  CLOSED_CIRCUIT,
  circuitWaitMs,
  type SyncCircuitState,
  withBelievableWait,
} from '@/lib/sync/cycle/circuit-breaker';
import { getApiRateLimitWaitMs } from '@/services/api/rate-limits';
import { notificationHistoryService } from '@/services/messages/notification-history';

let circuit: SyncCircuitState = CLOSED_CIRCUIT;

export function getCircuitState(): SyncCircuitState {
  return circuit;
}

export function checkCircuitBreaker(): { isOpen: boolean; waitMs: number } {
  const now = Date.now();
  // The corrected state is stored back, so even a mere check can change the circuit.
  circuit = withBelievableWait(circuit, now);
  const waitMs = circuitWaitMs(circuit, now);
  return { isOpen: waitMs > 0, waitMs };
}

export function recordSyncFailure(): void {
  const { state, opened } = afterFailedCycle(circuit, Date.now());
  circuit = state;
  // Not every failure opens the circuit; until one does, it is only counted.
  if (!opened) return;
  const { baseMs, backoffMs } = opened;
  console.warn(
    `[backgroundSync] Circuit breaker OPEN. Failures: ${state.failures}. Backoff: ${backoffMs}ms (base ${baseMs}ms)`,
  );
  notificationHistoryService.addDebugEvent({
    title: 'sync:circuit_breaker',
    body: `OPEN for ${inSeconds(backoffMs)}s`,
    data: { failures: state.failures, level: state.backoffLevel, baseMs, backoffMs },
  });
}

/** `waitHintMs` is what the refused request itself was told. */
export function recordRateLimitBackoff(waitHintMs = 0): void {
  // The longer wait wins: a hint of 5,000 ms against a known limit of 12,000 ms asks for 12,000.
  const askedWaitMs = Math.max(waitHintMs, getApiRateLimitWaitMs('/sync/push'));
  const { state, waitMs } = afterRateLimit(circuit, Date.now(), askedWaitMs);
  circuit = state;
  console.warn(`[backgroundSync] Rate limited — circuit OPEN for ${inSeconds(waitMs)}s`);
  notificationHistoryService.addDebugEvent({
    title: 'sync:rate_limited',
    body: `OPEN for ${inSeconds(waitMs)}s`,
    data: { waitMs },
  });
}

export function recordSyncSuccess(): void {
  circuit = CLOSED_CIRCUIT;
}

/**
 * Rounds up, so 1,200 ms are told as 2 s and never as less than the real wait.
 */
export const inSeconds = (ms: number): number => Math.ceil(ms / 1000);
