import { useEffect } from 'react';
import { resolveColdEntryTabLanding } from '@/services/session/landing';
import { useAuthStore } from '@/stores/auth-store';
import { useWorkspaceModeStore } from '@/stores/workspace-mode-store';

/** The open outlet, as soon as it is known how the person works there: after a reload only this device can tell. */
export function useOpenWorkspace(): string | null {
  const storeId = useAuthStore((state) => (state.isAuthenticated ? (state.selectedStore?.id ?? null) : null));
  const isModeKnown = useWorkspaceModeStore((state) => state.hydrated);
  useEffect(() => {
    if (!storeId || isModeKnown) return;
    resolveColdEntryTabLanding(storeId).catch((error) => {
      console.warn('[Workspace] The workspace mode could not be found out', error);
    });
  }, [storeId, isModeKnown]);
  return isModeKnown ? storeId : null;
}
