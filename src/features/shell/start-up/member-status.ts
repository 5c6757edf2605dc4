/*
 * Asks the server for the member's status at the open outlet and acts on 'revoked' or 'suspended'
 * alone. Then it sends unsent work, signs out and shows why. The user is read before the request
 * and compared after each wait, because somebody else may have signed in during it.
 */
import { showAlert } from '@/components/overlays/alerts';
import { isQvStaffEmbedRequest } from '@/lib/session/staff-embed';
import { withUnsentWork } from '@/services/api/unsent-here';
import { drainSyncThenLogout } from '@/services/session/membership-loss';
import { staffService } from '@/services/session/staff';
import { useAuthStore } from '@/stores/auth-store';

/**
 * Asks the server, once in a run and as soon as somebody is signed in, whether they still belong to the open outlet.
 * The returned function calls that off.
 */
export function checkMemberStatusOnce(): () => void {
  if (isQvStaffEmbedRequest()) return () => {};
  if (useAuthStore.getState().isAuthenticated) {
    void checkMemberStatus();
    return () => {};
  }
  // The listener removes itself before the check starts, so a later sign-in in the same run
  // doesn't ask again.
  const stop = useAuthStore.subscribe(({ isAuthenticated }) => {
    if (!isAuthenticated) return;
    stop();
    void checkMemberStatus();
  });
  return stop;
}

export async function checkMemberStatus(): Promise<void> {
  const { cachedStoreIds, selectedStore, user } = useAuthStore.getState();
  // Without an open outlet, or with one that isn't among the cached ids, the server isn't asked.
  if (!selectedStore || !cachedStoreIds.includes(selectedStore.id)) return;
  try {
    const { status, storeName, suspendedAt, revokedAt } = await staffService.checkMemberStatus(selectedStore.id);
    if (status !== 'revoked' && status !== 'suspended') return;
    const now = useAuthStore.getState();
    // Somebody else has taken over the till meanwhile.
    if (now.user?.id !== user?.id) return;
    // If the same person has moved to another outlet meanwhile, they stay signed in and just read
    // the message about the lost one.
    if (now.selectedStore?.id === selectedStore.id) {
      const cutoffAt = status === 'suspended' ? suspendedAt : revokedAt;
      // Its own alert is turned off, because the message below takes that place.
      await drainSyncThenLogout({ reason: status, storeId: selectedStore.id, cutoffAt, showAlert: false });
      // Or while that went up.
      if (useAuthStore.getState().user) return;
    }
    // The server's name for the outlet comes first, then the one held here, then a plain word.
    const [title, message] = lossOfAccess(status, storeName ?? selectedStore.name ?? 'Outlet');
    showAlert(title, await withUnsentWork(message));
  } catch (error) {
    console.error('[RootLayoutNav] Failed to check member status:', error);
  }
}

function lossOfAccess(status: 'revoked' | 'suspended', storeName: string): [title: string, message: string] {
  const isRevoked = status === 'revoked';
  const loss = isRevoked ? 'permanently revoked' : 'temporarily suspended';
  return [
    isRevoked ? 'Access Revoked' : 'Account Suspended',
    `Your access to the following store has been ${loss}:\n\n${storeName}\n\nPlease contact the store owner for more information.`,
  ];
}
