import { Redirect } from 'expo-router';
import { TEAM_ROUTE } from '@/lib/staff/team-list';
import { useAuthStore } from '@/stores/auth-store';
import { openStoreIdOf } from '@/stores/session-state';

/** The open outlet's team; without an outlet, the organisation's. Which it is isn't known before the session is. */
export function StoreTeamEntry() {
  const isLoading = useAuthStore((auth) => auth.isLoading);
  const hasOutlet = useAuthStore(openStoreIdOf) !== null;
  return isLoading ? null : <Redirect href={hasOutlet ? TEAM_ROUTE : '/merchant/team'} />;
}
