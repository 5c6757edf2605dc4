import { useRouter } from 'expo-router';
import { useEffect } from 'react';
import { STORE_SELECTION_HREF } from '@/lib/landing/routes';
import { resolveColdEntryTabLanding } from '@/services/session/landing';
import { navigateToUnauthenticatedLanding } from '@/services/session/unauthenticated-landing';
import { useAuthStore } from '@/stores/auth-store';
import { clearDeepLinkIntent } from '../navigation/deep-link-intent';
import { CentredSpinner } from './CentredSpinner';

const LEAVE_AFTER_MS = 100;

/** A path that leads nowhere: the person is taken to where they belong, without a word about it. */
export function NotFoundScreen() {
  const { replace } = useRouter();
  const isLoading = useAuthStore((state) => state.isLoading);
  useEffect(() => {
    // The page may have been opened here: nobody is to be brought back.
    clearDeepLinkIntent();
    if (isLoading) return;
    const { isAuthenticated, selectedStore, user } = useAuthStore.getState();
    const leave = async () => {
      if (!isAuthenticated) return navigateToUnauthenticatedLanding();
      if (!selectedStore) return replace(STORE_SELECTION_HREF);
      const memberRole = selectedStore.member_role ?? selectedStore.role;
      replace(await resolveColdEntryTabLanding(selectedStore.id, { memberRole, userId: user?.id }));
    };
    const timer = setTimeout(() => {
      leave().catch((error) => console.warn('[NotFound] The landing could not be found', error));
    }, LEAVE_AFTER_MS);
    return () => clearTimeout(timer);
  }, [replace, isLoading]);
  return <CentredSpinner />;
}
