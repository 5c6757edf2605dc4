/*
 * Starts the critical convergence of an outlet at login or when a session is restored, and records
 * the outcome in the auth store. The scheduling function returns at once and only logs a failure,
 * so signing in never waits for the sync. Once the store service has answered, the session is read
 * afresh, since the person may have left or changed outlets meanwhile.
 */
import { isOnline } from '@/lib/network';
import type { CriticalConvergenceResult } from '@/services/sync/store';
import { useAuthStore } from '@/stores/auth-store';

export type ConvergenceReason = 'login' | 'session-restore';

export async function ensureSessionCriticalConvergence(
  storeId: string | null,
  reason: ConvergenceReason,
): Promise<{ result: CriticalConvergenceResult | null; warning: string | null }> {
  if (!storeId || !(await isOnline())) return { result: null, warning: null };
  const { getCriticalConvergenceWarning, storeService } = await import('@/services/sync/store');
  const result = await storeService.ensureCriticalConvergence(storeId);
  return { result, warning: getCriticalConvergenceWarning(result, reason) };
}

/** Brings the outlet and the server together in the background, and says so when that didn't finish. */
export function scheduleSessionCriticalConvergence(
  storeId: string | null,
  reason: ConvergenceReason,
  userId: string | null | undefined,
  fallbackMessage: string | null = null,
): void {
  if (!storeId) return;
  converge(storeId, reason, userId, fallbackMessage).catch((error) => {
    console.warn('[AuthStore] Async critical convergence failed (non-fatal):', error);
  });
}

async function converge(
  storeId: string,
  reason: ConvergenceReason,
  userId: string | null | undefined,
  fallbackMessage: string | null,
): Promise<void> {
  const { result, warning } = await ensureSessionCriticalConvergence(storeId, reason);
  const { isAuthenticated, currentStoreId, user } = useAuthStore.getState();
  // The outlet has to match in every case; the person is compared only when the caller gave a
  // userId.
  if (!isAuthenticated || currentStoreId !== storeId || (userId && user?.id !== userId)) return;
  // A null warning clears criticalConvergenceWarning but leaves an earlier recovery message
  // standing; the fallback shows only when there is neither.
  useAuthStore.setState((state) => ({
    offlineRecoveryMessage: warning ?? state.offlineRecoveryMessage ?? fallbackMessage,
    lastCriticalConvergenceAt: result?.lastCriticalConvergenceAt ?? state.lastCriticalConvergenceAt,
    criticalConvergenceWarning: warning,
  }));
}
