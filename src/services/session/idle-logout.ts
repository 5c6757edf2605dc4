import { isUnsetClock } from '@/lib/dates/time';
import { getIdleLogoutReason, getPosIdleLogoutHours, getPosIdleLogoutMs } from '@/lib/session/session-policy';
import { subscribeToAppState } from '@/platform/app/app-state';
import { leadToSignIn, logoutOrInvalidate } from '@/services/api/session-expiry';
import { useAuthStore } from '@/stores/auth-store';
import { readLastActivityMs, recordMeaningfulActivity } from '@/stores/last-activity';
import { isTypingWork } from '@/stores/typed-work';

const CHECK_INTERVAL_MS = 60_000;

let running: Promise<boolean> | null = null;

/** Signs out whoever has not sold anything for long. True when it did; callers meanwhile share the one sign-out. */
export function enforceIdleLogoutIfDue(now = Date.now()): Promise<boolean> {
  running ??= signOutIfIdle(now).finally(() => {
    running = null;
  });
  return running;
}

async function signOutIfIdle(now: number): Promise<boolean> {
  if (!useAuthStore.getState().isAuthenticated) return false;
  // Another tab, which sees nothing of it, would end the session for this one too.
  if (isTypingWork(now)) await recordMeaningfulActivity(now);
  if (!(await isIdle(now))) return false;
  console.warn('[SessionPolicy] Idle logout due — signing out', { idleHours: getPosIdleLogoutHours() });
  const reason = getIdleLogoutReason();
  await logoutOrInvalidate('[SessionPolicy] logout() failed; invalidating session locally', reason);
  leadToSignIn({ title: 'Signed Out', message: reason });
  return true;
}

async function isIdle(now: number): Promise<boolean> {
  const lastActivityMs = await readLastActivityMs();
  const isKnown = lastActivityMs !== null && lastActivityMs <= now && !isUnsetClock(lastActivityMs);
  if (isKnown) return now - lastActivityMs >= getPosIdleLogoutMs();
  // Nothing was sold in this session yet, or nobody knows when, as the clock was set: its time starts to run here.
  await recordMeaningfulActivity(now);
  return false;
}

/** Checks every minute and whenever somebody comes back to the till, until the returned function is called. */
export function startIdleLogoutChecks(): () => void {
  const check = () => {
    enforceIdleLogoutIfDue().catch((error) => console.warn('[SessionPolicy] Idle check failed', error));
  };
  const timer = setInterval(check, CHECK_INTERVAL_MS);
  const stopWatchingApp = subscribeToAppState((state) => {
    if (state === 'active') check();
  });
  return () => {
    clearInterval(timer);
    stopWatchingApp();
  };
}
