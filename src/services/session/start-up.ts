import { getLocalDb, isFirstDatabaseUnderWay } from '@/db';
import { withTimeoutOr } from '@/db/with-timeout';
import type { AuthUser } from '@/lib/access/auth-user';
import { STORAGE_KEYS, secureStorage } from '@/lib/access/secure-storage';
import { isOnline } from '@/lib/network';
import { isQvStaffEmbedRequest } from '@/lib/session/staff-embed';
import { authService } from '@/services/access/auth';
import { triggerForegroundSync } from '@/services/local-write/sync-calls';
import { useAuthStore } from '@/stores/auth-store';
import { NO_OUTLET, type OpenOutlet, type SessionState } from '@/stores/session-state';
import { scheduleSessionCriticalConvergence } from './convergence';
import { persistOpenStoreId, restoreStoreStateForUser } from './open-outlet';
import { enforceLoginAfterUncleanShutdown } from './shutdown-marks';
import { workAtOwnOutlet } from './tab-in-front';
import { outletOfThisTab } from './tab-outlet';

/** After so long the cashier is better off at the sign-in screen, which works without the server. */
const RENEWAL_PATIENCE_MS = 4000;

/** Decides, while the splash screen shows, whether the last session goes on, for whom and at which outlet. */
export async function checkAuth(): Promise<void> {
  // The staff console brings its own session.
  if (isQvStaffEmbedRequest()) return useAuthStore.setState({ isLoading: false });

  console.info('[AuthStore] checkAuth() START');
  await enforceLoginAfterUncleanShutdown();
  const { user: userBefore, selectedStore: openBefore } = useAuthStore.getState();
  // The splash screen doesn't wait for ever: whoever signed in meanwhile stays signed in, and in their own outlet.
  const isCurrent = () => useAuthStore.getState().user === userBefore;
  const finish = (outcome: Outcome) => {
    if (isCurrent()) useAuthStore.setState({ ...outcome, ...SETTLED });
  };
  try {
    useAuthStore.setState({ isLoading: true });
    void openDatabaseAhead();

    const user = (await hasLiveSession()) ? await authService.getCurrentUser() : null;
    // Where the clock is far ahead, a session that was just renewed looks over, and nobody can be told to be here.
    const isLive = user !== null;
    const restored = isLive ? await restoreOutlet(user.id) : NO_OUTLET;
    const outlet: OpenOutlet = openBefore
      ? { ...restored, selectedStore: openBefore, currentStoreId: openBefore.id }
      : restored;

    const isBesideAnother = isLive && (await isOpenInThisTabAlone(user.id, outlet.currentStoreId));
    if (isLive && !isBesideAnother && isCurrent() && (await persistOpenStoreId(outlet.currentStoreId)))
      pullAfterStoreRestored();
    finish({ isAuthenticated: isLive, authMode: isLive ? 'online' : null, user, ...outlet });
    if (isBesideAnother)
      workAtOwnOutlet().catch((error) => console.warn('[AuthStore] Another outlet stays open', error));
    else if (isLive) scheduleSessionCriticalConvergence(outlet.currentStoreId, 'session-restore', user.id);
    logUser(user);
    console.info('[AuthStore] checkAuth() COMPLETE ✓');
  } catch (error) {
    console.error('[AuthStore] checkAuth() FAILED ✗', error);
    finish({ isAuthenticated: false, authMode: null, user: null, ...NO_OUTLET });
  }
}

/** The work of the other tab's outlet is sent first, as whenever the person turns from one to the other. */
async function isOpenInThisTabAlone(userId: string, storeId: string | null): Promise<boolean> {
  const openId = await secureStorage.getCurrentStoreId();
  return storeId !== null && openId !== null && openId !== storeId && outletOfThisTab(userId) === storeId;
}

/** It opens while the session is looked at. Whoever reads from it then hears of a failure. */
async function openDatabaseAhead(): Promise<void> {
  // A new device has no session and nothing to read: its first screen comes first.
  if (!(await isFirstDatabaseUnderWay())) await getLocalDb().catch(() => {});
}

type Outcome = Pick<SessionState, 'isAuthenticated' | 'authMode' | 'user'> & OpenOutlet;

const SETTLED = {
  offlineRecoveryMessage: null,
  lastCriticalConvergenceAt: null,
  criticalConvergenceWarning: null,
  isLoading: false,
} as const;

async function hasLiveSession(): Promise<boolean> {
  // A reload is no way round the change of a passcode.
  if (await secureStorage.getItem(STORAGE_KEYS.PASSCODE_CHANGE_DUE)) return false;
  if (await authService.isAuthenticated()) return true;
  // The renewal goes on behind the sign-in screen: the server may have spent the old refresh token by then, and the new
  // one is of use to the same person later. It signs nobody in, and leaves anybody else's session alone.
  return withTimeoutOr(renewSession(), RENEWAL_PATIENCE_MS, false);
}

async function renewSession(): Promise<boolean> {
  if (!(await isOnline())) return false;
  const session = await authService.ensureActiveServerSession();
  return session === 'active' || session === 'refreshed';
}

async function restoreOutlet(userId: string | null): Promise<OpenOutlet> {
  try {
    return await restoreStoreStateForUser(userId, userId && outletOfThisTab(userId));
  } catch (error) {
    console.error('[AuthStore] Failed to restore store state:', error);
    return NO_OUTLET;
  }
}

export function pullAfterStoreRestored(): void {
  triggerForegroundSync('manual', { userRequested: false }).catch((error) => {
    console.warn('[AuthStore] Store-restore sync failed', error);
  });
}

function logUser(user: AuthUser | null): void {
  console.info('[AuthStore] Session of', {
    id: user?.id ?? 'none',
    username: user?.username ?? 'none',
    email: user?.email || 'none',
    firstName: user?.first_name || 'none',
    lastName: user?.last_name || 'none',
  });
}
