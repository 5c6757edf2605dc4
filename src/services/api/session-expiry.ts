import { secureStorage } from '@/lib/access/secure-storage';
import { isSessionTokenExpired } from '@/lib/session/session-token';
import { currentAppState } from '@/platform/app/app-state';
import { useAuthStore } from '@/stores/auth-store';
import { clearSessionPolicyActivity } from '@/stores/last-activity';
import { replaceRoute } from '@/stores/navigation';
import { showNotice } from '@/stores/notices';
import { offerOnlineReconnect, useOnlineReconnectStore } from '@/stores/online-reconnect-store';

export { getSessionTokenExpiryMs, getSessionTokenStoreId, isSessionTokenExpired } from '@/lib/session/session-token';

const DEFAULT_REASON = 'Your session expired. Please sign in again to continue.';
export const SIGN_IN_ROUTE = '/auth/login';

export interface SessionExpiryOptions {
  /** Shown to the person. */
  reason?: string;
  redirectTo?: string;
  showAlert?: boolean;
  /** False where a page reads by itself; the same as `showAlert` where nothing is said. */
  isWaitedFor?: boolean;
  /** Who found the session expired, for the log. */
  source?: string;
}

/** False when the stored token can't be used any more; the session is then over. */
export async function ensureStoredSessionIsActive(options: SessionExpiryOptions = {}): Promise<boolean> {
  if (!isSessionTokenExpired(await secureStorage.getAuthToken())) return true;
  await invalidateSessionAndPrompt(options);
  return false;
}

/**
 * For who was answered 401. False while a token is left: the session could only not be renewed, or the answer was about
 * something else. Whoever is signed out by now has been told.
 */
export async function endSessionWithoutToken(options: SessionExpiryOptions): Promise<boolean> {
  if (await secureStorage.getAuthToken()) return false;
  if (useAuthStore.getState().isAuthenticated) await invalidateSessionAndPrompt(options);
  return true;
}

let running: Promise<void> | null = null;

/** Ends the session and leads to the sign-in screen, or asks for the passcode that gives it one. Whoever finds it expired meanwhile joins, so one notice shows. */
export function invalidateSessionAndPrompt(options: SessionExpiryOptions = {}): Promise<void> {
  running ??= endSession(options).finally(() => {
    running = null;
  });
  return running;
}

async function endSession(options: SessionExpiryOptions): Promise<void> {
  const { redirectTo = SIGN_IN_ROUTE, showAlert = true, source = 'unknown' } = options;
  if (askedForPasscode(options.isWaitedFor ?? showAlert)) return;
  const reason = options.reason?.trim() || DEFAULT_REASON;
  console.warn('[SessionExpiry] Invalidating session', { source, redirectTo, showAlert });
  await useAuthStore.getState().invalidateSession(reason);
  leadToSignIn({ title: 'Session Expired', message: reason, redirectTo, showAlert });
}

/**
 * Whoever signed in without the server never had a session there: they are asked for the passcode, and their work stays
 * open. Where nobody waits for what was refused, the line above the till offers it.
 */
function askedForPasscode(isWaitedFor: boolean): boolean {
  const { isAuthenticated, authMode, requireOnlineLogin } = useAuthStore.getState();
  if (!isAuthenticated || authMode === null || authMode === 'online') return false;
  if (authMode === 'offline') requireOnlineLogin();
  if (isWaitedFor) useOnlineReconnectStore.getState().open();
  else offerOnlineReconnect(true);
  return true;
}

/** Signs out whatever fails: on this device alone when signing out doesn't work. */
export async function logoutOrInvalidate(failure: string, reason?: string): Promise<void> {
  const session = useAuthStore.getState();
  try {
    await session.logout();
  } catch (error) {
    console.warn(failure, error);
    await session.invalidateSession(reason);
    await clearSessionPolicyActivity();
  }
}

/** Tells a person who looks at the till why the session is over; the sign-in screen follows when they have read it. */
export function leadToSignIn(notice: {
  title: string;
  message: string;
  redirectTo?: string;
  showAlert?: boolean;
}): void {
  const { title, message, redirectTo = SIGN_IN_ROUTE, showAlert = true } = notice;
  const goToSignIn = () => {
    try {
      replaceRoute(redirectTo);
    } catch (error) {
      console.error('[SessionExpiry] Failed to navigate after invalidation', error);
    }
  };
  if (!showAlert || currentAppState() !== 'active') goToSignIn();
  else showNotice({ title, message, buttons: [{ text: 'OK', onPress: goToSignIn }], onDismiss: goToSignIn });
}
