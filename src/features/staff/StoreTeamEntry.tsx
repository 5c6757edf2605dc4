import { Redirect } from 'expo-router';
import { TEAM_ROUTE } from '@/lib/staff/team-list';
import { useAuthStore } from '@/stores/auth-store';
import { openStoreIdOf } from '@/stores/session-state';

/** The open outlet's team; without an outlet, the organisation's. */
export const StoreTeamEntry = () => <Redirect href={useAuthStore(openStoreIdOf) ? TEAM_ROUTE : '/merchant/team'} />;
