import { Redirect } from 'expo-router';
import { TEAM_ROUTE } from '@/lib/staff/team-list';
import { useAuthStore } from '@/stores/auth-store';
import { useSessionLockStore } from '@/stores/session-lock-store';
import { openStoreIdOf } from '@/stores/session-state';

/**
 * The open outlet's team; without an outlet, the organisation's. Which it is isn't known before the session is: after a
 * reload on a slow device that may be as late as the passcode.
 */
export function StoreTeamEntry() {
  const isKnown = useAuthStore((auth) => !auth.isLoading && auth.user !== null);
  const isLocked = useSessionLockStore((session) => session.isLocked);
  const hasOutlet = useAuthStore(openStoreIdOf) !== null;
  return isKnown && !isLocked ? <Redirect href={hasOutlet ? TEAM_ROUTE : '/merchant/team'} /> : null;
}
