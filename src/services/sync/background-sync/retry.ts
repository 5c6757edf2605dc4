import { createSingleTimer } from '@/lib/async/single-timer';
import { computeSocketWakeDelayMs } from '@/lib/sync/cycle/wake-timing';
import { getApiRateLimitWaitMs } from '@/services/api/rate-limits';
import { triggerThrottledSync } from '@/services/local-write/sync-calls';
import { useAuthStore } from '@/stores/auth-store';
import { checkCircuitBreaker } from './circuit';

/** The first failures leave the breaker shut. */
const SHORTEST_WAIT_MS = 10_000;

const retry = createSingleTimer();

/**
 * After a cycle that broke off: a till on which nobody does anything more gets its changes through all the same, as soon as the
 * breaker allows it.
 */
export function planRetry(): void {
  const waitMs = Math.max(checkCircuitBreaker().waitMs, getApiRateLimitWaitMs('/sync/push'), SHORTEST_WAIT_MS);
  retry.arm(waitMs + computeSocketWakeDelayMs(), () => {
    // Without a session only the passcode helps.
    if (useAuthStore.getState().authMode === 'reauth_required') return;
    // Somebody else's attempt may have opened the breaker for longer.
    if (checkCircuitBreaker().isOpen) planRetry();
    else void triggerThrottledSync(SHORTEST_WAIT_MS, 'background');
  });
}

export const cancelRetry = retry.disarm;
