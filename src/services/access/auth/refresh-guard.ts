import { delay } from '@/lib/dates/time';
import { withWebLockAfterOthers } from '@/platform/tabs/web-lock';
import type { SessionRefreshResult } from '@/services/api/session-answers';

/** What another tab has stored is seen here a moment after its turn has ended, on a busy machine up to a second. */
const ARRIVAL_MS = 2000;

let inFlight: Promise<SessionRefreshResult> | null = null;

export function isSessionRefreshGuardEnabled(): boolean {
  return true;
}

/**
 * Renews the session once, however many callers and tabs ask. A refresh token works once, so a tab that waited for
 * its turn first asks whether another one has renewed meanwhile.
 */
export function runGuardedRefresh(
  refresh: () => Promise<SessionRefreshResult>,
  alreadyRefreshed: () => Promise<boolean>,
): Promise<SessionRefreshResult> {
  inFlight ??= withWebLockAfterOthers('pos-auth-refresh', async (isAfter) => {
    const until = Date.now() + (isAfter ? ARRIVAL_MS : 0);
    while (!(await alreadyRefreshed())) {
      if (Date.now() >= until) return refresh();
      await delay(50);
    }
    return 'refreshed';
  }).finally(() => {
    inFlight = null;
  });
  return inFlight;
}

export function resetSessionRefreshGuardForTests(): void {
  inFlight = null;
}
