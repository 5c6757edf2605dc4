/*
 * Picks the way on from "/" by what the auth store holds, and redirects again when that changes.
 * The checks go from session to outlet, each relying on the one before. With an outlet open, the
 * landing has to be looked up, which is left to a component of its own, so that the lookup hook
 * runs only with a store id.
 */
import { Redirect } from 'expo-router';
import { resolveNoOutletLanding } from '@/lib/landing/post-login';
import { useAuthStore } from '@/stores/auth-store';
import { UnauthenticatedLandingRedirect } from './UnauthenticatedLandingRedirect';
import { useColdEntryTabLanding } from './use-cold-entry-tab-landing';

/** What opens at "/": nothing of its own, only the way to where the person belongs. */
export function RootIndex() {
  const isLoading = useAuthStore((state) => state.isLoading);
  const isAuthenticated = useAuthStore((state) => state.isAuthenticated);
  const accountRole = useAuthStore((state) => state.user?.role);
  const storeId = useAuthStore((state) => state.selectedStore?.id);
  const memberRole = useAuthStore(({ selectedStore }) => selectedStore?.member_role ?? selectedStore?.role ?? null);

  // Must come first: until loading ends, a person with a session could be taken for signed out.
  if (isLoading) return null;
  if (!isAuthenticated) return <UnauthenticatedLandingRedirect />;
  if (!storeId) return <Redirect href={resolveNoOutletLanding(accountRole)} />;
  return <AuthenticatedOutletLanding storeId={storeId} memberRole={memberRole} />;
}

function AuthenticatedOutletLanding({ storeId, memberRole }: { storeId: string; memberRole: string | null }) {
  const href = useColdEntryTabLanding(storeId, memberRole);
  return href ? <Redirect href={href} /> : null;
}
