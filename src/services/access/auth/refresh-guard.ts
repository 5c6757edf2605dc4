import { withSharedKeys } from '@/platform/storage/shared-keys';
import type { SessionRefreshResult } from '@/services/api/session-answers';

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
  inFlight ??= withSharedKeys('pos-auth-refresh', async () =>
    (await alreadyRefreshed()) ? 'refreshed' : refresh(),
  ).finally(() => {
    inFlight = null;
  });
  return inFlight;
}

export function resetSessionRefreshGuardForTests(): void {
  inFlight = null;
}
