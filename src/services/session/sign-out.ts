/*
 * Ends a session in two ways, by request or because it is no longer valid. Both take the user id
 * first, since later steps wipe the places it is read from, and pass it to the cleanup at the end.
 * logout stops at the first failure and rethrows it, whereas invalidateSession gives up the
 * session in the store even when clearing the stored values fails.
 */
import { secureStorage } from '@/lib/access/secure-storage';
import { messageOr } from '@/lib/values/error-message';
import { authService } from '@/services/access/auth';
import { clearServerSession } from '@/services/access/auth/session-tokens';
import { useAuthStore } from '@/stores/auth-store';
import { clearSessionPolicyActivity } from '@/stores/last-activity';
import { useOnboardingStore } from '@/stores/onboarding-store';
import { actionStarted, invalidated, signedOut } from '@/stores/session-state';
import { clearWeakPasscodeHint } from '@/stores/weak-passcode-hint-store';
import { clearSessionStateOnLogout } from './cleanup';

/** Read before the session is forgotten: an open sale waits for whoever rang it up. */
const readUserId = async (): Promise<string | null> => useAuthStore.getState().user?.id ?? secureStorage.getUserId();

export async function logout(): Promise<void> {
  useAuthStore.setState({ ...actionStarted, isSigningOut: true });
  clearWeakPasscodeHint();
  const userId = await readUserId();
  try {
    await authService.logout();
    await clearSessionPolicyActivity();
    useOnboardingStore.getState().reset();
    // Set before the cleanup, so a cleanup that rejects still finds the user signed out; the catch
    // then only adds the error text.
    useAuthStore.setState(signedOut);
    await clearSessionStateOnLogout(userId);
  } catch (error) {
    useAuthStore.setState({ isLoading: false, error: messageOr(error, 'Logout failed') });
    throw error;
  } finally {
    useAuthStore.setState({ isSigningOut: false });
  }
}

export async function invalidateSession(reason = 'Session expired'): Promise<void> {
  clearWeakPasscodeHint();
  const userId = await readUserId();
  try {
    await Promise.all([
      clearServerSession(),
      secureStorage.clearUserId(),
      secureStorage.clearUsername(),
      secureStorage.clearLegacyGlobalStoreId(),
    ]);
  } finally {
    // Nobody works on in a session that is over because the key store refused.
    useAuthStore.setState((state) => invalidated(state, reason));
    // Also runs after a rejected clear, whose error still reaches the caller afterwards.
    await clearSessionStateOnLogout(userId);
  }
}
