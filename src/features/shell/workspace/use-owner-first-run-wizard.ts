import { useRouter, useSegments } from 'expo-router';
import { useEffect, useRef } from 'react';
import { isTillTabsSegment } from '@/lib/navigation/paths';
import { findSetupRoute } from '@/services/session/landing';
import { useAuthStore } from '@/stores/auth-store';

/** An address or a restart opens the workspace past the entry's check: who stands in an outlet that isn't set up is led out. */
export function useOwnerFirstRunWizard(storeId: string): void {
  const router = useRouter();
  const segments = useSegments();
  const place = isTillTabsSegment(segments[0]) ? segments.join('/') : null;
  const userId = useAuthStore((state) => state.user?.id);
  const hydratedStoreId = useRef<string | null>(null);

  useEffect(() => {
    if (!place || !userId) return;
    const check = new AbortController();
    const { signal } = check;
    findSetupRoute(storeId, { hydrate: hydratedStoreId.current !== storeId, signal }).then(
      (route) => {
        if (signal.aborted) return;
        hydratedStoreId.current = storeId;
        if (route) router.replace(route);
      },
      // The next change of screen asks again.
      () => {},
    );
    return () => check.abort();
  }, [place, storeId, userId, router]);
}
