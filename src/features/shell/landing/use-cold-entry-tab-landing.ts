/*
 * Works out one address from the outlet, the person and the workspace mode, and keeps it in state
 * for the caller to redirect to. It tries a kept deep link first, then a decision that needs no
 * waiting, and only then an asynchronous lookup. A change in any of these inputs runs the whole
 * order again.
 */
import { useEffect, useState } from 'react';
import { decideColdEntryLandingSync, resolveColdEntryTabLanding } from '@/services/session/landing';
import { useAuthStore } from '@/stores/auth-store';
import { useWorkspaceModeStore } from '@/stores/workspace-mode-store';
import { peekDeepLinkIntent } from '../navigation/deep-link-intent';

/** Where work starts at the open outlet, or null until that is known. A deep link that the page was opened at wins. */
export function useColdEntryTabLanding(storeId: string, memberRole: string | null): string | null {
  const userId = useAuthStore((state) => state.user?.id ?? null);
  const workspaceMode = useWorkspaceModeStore((state) => state.mode);
  const workspaceHydrated = useWorkspaceModeStore((state) => state.hydrated);
  const [href, setHref] = useState<string | null>(null);

  useEffect(() => {
    if (!userId) return setHref(null);
    // Peeks and doesn't take: the intent must outlive this redirect, since the restore hook still
    // reads it.
    const deepLink = peekDeepLinkIntent();
    if (deepLink) return setHref(deepLink);
    const decision = decideColdEntryLandingSync({ storeId, memberRole, workspaceMode, workspaceHydrated });
    if (decision.state === 'ready') return setHref(decision.href);

    // An address found for the previous outlet or person must not be followed while the new one is
    // looked up.
    setHref(null);
    const search = new AbortController();
    resolveColdEntryTabLanding(storeId, { memberRole, userId, signal: search.signal }).then(
      (landing) => {
        if (!search.signal.aborted) setHref(landing);
      },
      (error) => {
        if (!search.signal.aborted) console.warn('[RootIndex] The landing could not be found', error);
      },
    );
    // After a change or an unmount, a late answer finds its signal aborted and is dropped, and so
    // is a late error.
    return () => search.abort();
  }, [storeId, userId, memberRole, workspaceMode, workspaceHydrated]);

  return href;
}
