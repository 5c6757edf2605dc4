import { deviceDenialReason } from '@/lib/access/device-access';
import { refusedWith } from '@/lib/api/api-error';
import { extractCutoffAtFromPayload } from '@/lib/sync/review/membership-loss';
import { authService } from '@/services/access/auth';
import { provideMembershipAnswer } from '@/services/api/session-answers';
import { useAuthStore } from '@/stores/auth-store';
import { openStoreIdOf } from '@/stores/session-state';
import { drainSyncThenLogout } from './membership-loss';
import { staffService } from './staff';

const isOpenFor = (storeId: string, userId: string): boolean => {
  const session = useAuthStore.getState();
  return session.isAuthenticated && session.user?.id === userId && openStoreIdOf(session) === storeId;
};

let running: Promise<void> | null = null;

/**
 * Signs out whoever lost access to the outlet, once what they sold before is uploaded. No answer changes nothing. Every
 * call that is refused meanwhile leads here, and shares the one run.
 */
export function leaveLostOutlet(storeId: string, userId: string): Promise<void> {
  running ??= confirmAndLeave(storeId, userId).finally(() => {
    running = null;
  });
  return running;
}

provideMembershipAnswer((userId, storeId) => {
  if (isOpenFor(storeId, userId)) void leaveLostOutlet(storeId, userId);
});

async function confirmAndLeave(storeId: string, userId: string): Promise<void> {
  try {
    // After hours away the token has run out, and a refusal for that says nothing about the outlet.
    const session = await authService.ensureActiveServerSession();
    if (session !== 'active' && session !== 'refreshed') return;
    const answer = await staffService.checkMemberStatus(storeId);
    const { status, suspendedAt, revokedAt } = answer;
    if ((status !== 'suspended' && status !== 'revoked') || !isOpenFor(storeId, userId)) return;
    console.log('[usePushNotifications] Access revoked/suspended, draining then logout...');
    const lostAt = status === 'suspended' ? suspendedAt : revokedAt;
    await drainSyncThenLogout({
      reason: status,
      storeId,
      userId,
      cutoffAt: lostAt || extractCutoffAtFromPayload(answer),
    });
  } catch (error) {
    console.warn('[usePushNotifications] Status check failed:', error);
    // A refused device is the sync engine's matter: its user is still on the team.
    if (!refusedWith(error, 403) || deviceDenialReason(error)) return;
    const cutoffAt = extractCutoffAtFromPayload(error.payload ?? error);
    await drainSyncThenLogout({ reason: 'not_member', storeId, userId, cutoffAt });
  }
}
