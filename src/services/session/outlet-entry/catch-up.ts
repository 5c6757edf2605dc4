import { storeService } from '@/services/sync/store';
import { useAuthStore } from '@/stores/auth-store';
import { isOutletLaunchActive, waitForOutletLaunch } from '@/stores/outlet-launch-store';
import { convergeWithServer } from './enter-outlet';

/** Brings the outlet up to date once somebody works in it, so that opening it never waits for that. */
export async function catchUpAfterOutletLaunch(
  storeId: string,
  userId: string | null,
  signal: AbortSignal,
): Promise<void> {
  if (!(await waitForOutletLaunch(storeId, signal))) return;
  const isCurrent = () => {
    const { isAuthenticated, authMode, selectedStore, user } = useAuthStore.getState();
    const isSameSession = isAuthenticated && selectedStore?.id === storeId && (user?.id ?? null) === userId;
    return !signal.aborted && !isOutletLaunchActive() && authMode === 'online' && isSameSession;
  };
  if (!isCurrent()) return;
  try {
    await convergeWithServer(storeId, isCurrent);
  } finally {
    if (isCurrent()) await storeService.catchUpStore(storeId, signal);
  }
}
