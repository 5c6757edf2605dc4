import { secureStorage } from '@/lib/access/secure-storage';
import { isSessionTokenExpired } from '@/lib/session/session-token';
import { currentAppState } from '@/platform/app/app-state';
import { useAuthStore } from '@/stores/auth-store';
import { clearSessionPolicyActivity } from '@/stores/last-activity';
import { replaceRoute } from '@/stores/navigation';
import { showNotice } from '@/stores/notices';

export { getSessionTokenExpiryMs, getSessionTokenStoreId, isSessionTokenExpired } from '@/lib/session/session-token';

const DEFAULT_REASON = 'Your session expired. Please sign in again to continue.';
export const SIGN_IN_ROUTE = '/auth/login';

export interface SessionExpiryOptions {
  /** Shown to the person. */
  reason?: string;
  redirectTo?: string;
  showAlert?: boolean;
  /** Who found the session expired, for the log. */
  source?: string;
}

/** False when the stored token can't be used any more; the session is then over. */
export async function ensureStoredSessionIsActive(options: SessionExpiryOptions = {}): Promise<boolean> {
  if (!isSessionTokenExpired(await secureStorage.getAuthToken())) return true;
  await invalidateSessionAndPrompt(options);
  return false;
}

let running: Promise<void> | null = null;

/** Ends the session and leads to the sign-in screen. Whoever finds it expired meanwhile joins, so one notice shows. */
export function invalidateSessionAndPrompt(options: SessionExpiryOptions = {}): Promise<void> {
  running ??= endSession(options).finally(() => {
    running = null;
  });
  return running;
}

async function endSession(options: SessionExpiryOptions): Promise<void> {
  const { redirectTo = SIGN_IN_ROUTE, showAlert = true, source = 'unknown' } = options;
  const reason = options.reason?.trim() || DEFAULT_REASON;
  console.warn('[SessionExpiry] Invalidating session', { source, redirectTo, showAlert });
  await useAuthStore.getState().invalidateSession(reason);
  leadToSignIn({ title: 'Session Expired', message: reason, redirectTo, showAlert });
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
