/*
 * Loads the quick fix sheet once the store asks for it, and tells it whether to hide. A request
 * survives being hidden: the sheet stays mounted and the store stays as it is.
 */
import { type ComponentType, useEffect, useLayoutEffect, useState } from 'react';
import { showErrorToast } from '@/components/overlays/toast';
import { useAuthStore } from '@/stores/auth-store';
import { useOutletLaunchStore } from '@/stores/outlet-launch-store';
import { useQuickFixStore } from '@/stores/quick-fix-store';
import { useSessionLockStore } from '@/stores/session-lock-store';

/** Shows the quick fix that sync or a person asked for, to somebody who is at the till. Its code comes when needed. */
export function QuickFixHost({ isSigningIn }: { isSigningIn: boolean }) {
  const isAskedFor = useQuickFixStore((state) => state.visible);
  const openedAuto = useQuickFixStore((state) => state.openedAuto);
  const isSignedIn = useAuthStore((state) => state.isAuthenticated);
  const isLocked = useSessionLockStore((state) => state.isLocked);
  const isOpeningOutlet = useOutletLaunchStore((state) => state.active);
  // A fix that a person opened hides only for the lock or a missing sign-in. One that opened by
  // itself also waits until signing in and opening the outlet are over.
  const isHidden = !isSignedIn || isLocked || (openedAuto && (isSigningIn || isOpeningOutlet));
  const [Sheet, setSheet] = useState<ComponentType<{ isHidden: boolean }> | null>(null);
  useEffect(() => {
    if (!isAskedFor) return;
    loadSheet().then(
      ({ QuickFixSheet }) => setSheet(() => QuickFixSheet),
      () => {
        // Who asked is read at the time of the failure and before the dismissal. A fix that nobody
        // asked for fails without a toast.
        const { openedAuto: wasUnasked, dismiss } = useQuickFixStore.getState();
        dismiss();
        if (!wasUnasked) showErrorToast('Could not open Quick Fix. Check the connection and try again.');
      },
    );
  }, [isAskedFor]);
  // A layout effect runs before the browser or device paints, so the store can hold the sheet back
  // before it is seen.
  useLayoutEffect(() => {
    if (Sheet && isAskedFor && !isHidden) useQuickFixStore.getState().holdBackIfMidSale();
  }, [Sheet, isAskedFor, isHidden]);
  return Sheet ? <Sheet isHidden={isHidden} /> : null;
}

const loadSheet = () => import('@/features/repair/quick-fix/QuickFixSheet');
