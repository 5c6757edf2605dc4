import { secureStorage } from '@/lib/secure-storage';
import { authService } from '@/services/auth';
import { clearServerSession } from '@/services/auth/session-tokens';
import { useAuthStore } from '@/stores/auth-store';
import { clearSessionPolicyActivity } from '@/stores/last-activity';
import { useOnboardingStore } from '@/stores/onboarding-store';
import { actionStarted, invalidated, signedOut } from '@/stores/session-state';
import { clearWeakPasscodeHint } from '@/stores/weak-passcode-hint-store';
import { clearSessionStateOnLogout } from './cleanup';

export async function logout(): Promise<void> {
  useAuthStore.setState(actionStarted);
  clearWeakPasscodeHint();
  try {
    await authService.logout();
    await clearSessionPolicyActivity();
    useOnboardingStore.getState().reset();
    useAuthStore.setState(signedOut);
    await clearSessionStateOnLogout();
  } catch (error) {
    const message = (error instanceof Error && error.message) || 'Logout failed';
    useAuthStore.setState({ isLoading: false, error: message });
    throw error;
  }
}

export async function invalidateSession(reason = 'Session expired'): Promise<void> {
  const before = useAuthStore.getState();
  clearWeakPasscodeHint();
  await Promise.all([
    clearServerSession(),
    secureStorage.clearUserId(),
    secureStorage.clearUsername(),
    secureStorage.clearLegacyGlobalStoreId(),
  ]);
  useAuthStore.setState(invalidated(before, reason));
  await clearSessionStateOnLogout();
}
