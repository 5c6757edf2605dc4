import { useRouter } from 'expo-router';
import { useEffect, useSyncExternalStore } from 'react';
import { isDeviceBlockedAt } from '@/lib/access/device-access';
import { decideNavigation, isSignInScreen } from '@/lib/navigation/check';
import { isQvStaffEmbedRequest } from '@/lib/session/staff-embed';
import { resolveWorkspaceLanding } from '@/services/session/landing';
import { navigateToUnauthenticatedLanding } from '@/services/session/unauthenticated-landing';
import { useAuthStore } from '@/stores/auth-store';
import { isNavigationCheckHeld, subscribeToNavigationHold } from '@/stores/navigation';

/**
 * Whenever the route and the session disagree, leads to the screen that suits the session. False while the route may
 * not show: nobody is signed in, or nobody knows yet.
 */
export function useNavigationCheck(segments: readonly string[], mustUpdate: boolean): boolean {
  const router = useRouter();
  // Nobody signs in for the gallery, and it can't ask for a hold itself: its code arrives after the first check.
  const isGallery = __DEV__ && segments[0] === 'gallery';
  const isHeld = useSyncExternalStore(subscribeToNavigationHold, isNavigationCheckHeld) || isGallery;
  const isLoading = useAuthStore((state) => state.isLoading);
  const isAuthenticated = useAuthStore((state) => state.isAuthenticated);
  const storeId = useAuthStore((state) => state.selectedStore?.id ?? null);
  const role = useAuthStore((state) => state.user?.role);
  const isBlocked = useAuthStore((state) => isDeviceBlockedAt(state.deviceAuthStatus, storeId));
  const route = segments.join('/');

  useEffect(() => {
    if (isLoading || isHeld || isQvStaffEmbedRequest()) return;
    const decision = decideNavigation({
      segments: route === '' ? [] : route.split('/'),
      isAuthenticated,
      hasOpenOutlet: storeId !== null,
      blockedStoreId: isBlocked ? storeId : null,
      role,
      mustUpdate,
    });
    if (decision.type !== 'stay') console.info(`[RootLayoutNav] ${decision.log}`, { route });
    if (decision.type === 'sign-in') void navigateToUnauthenticatedLanding();
    if (decision.type === 'replace') router.replace(decision.href);
    if (decision.type === 'outlet-landing' && storeId) void goToOutletLanding(storeId, router.replace);
  }, [isLoading, isHeld, isAuthenticated, storeId, role, isBlocked, route, mustUpdate, router]);

  // The console's frame says itself that it waits for a session.
  return isAuthenticated || isHeld || isQvStaffEmbedRequest() || isSignInScreen(segments);
}

async function goToOutletLanding(storeId: string, replace: (href: string) => void): Promise<void> {
  try {
    const landing = await resolveWorkspaceLanding(storeId);
    const session = useAuthStore.getState();
    if (session.isAuthenticated && session.selectedStore?.id === storeId) replace(landing);
  } catch (error) {
    console.warn('[RootLayoutNav] The landing could not be found', error);
  }
}
