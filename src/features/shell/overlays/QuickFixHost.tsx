import { type ComponentType, useEffect, useState } from 'react';
import { showErrorToast } from '@/components/overlays/toast';
import { useAuthStore } from '@/stores/auth-store';
import { useQuickFixStore } from '@/stores/quick-fix-store';
import { useSessionLockStore } from '@/stores/session-lock-store';

/** Shows the quick fix that sync or a person asked for, to somebody who is at the till. Its code comes when needed. */
export function QuickFixHost() {
  const isAskedFor = useQuickFixStore((state) => state.visible);
  const isSignedIn = useAuthStore((state) => state.isAuthenticated);
  const isLocked = useSessionLockStore((state) => state.isLocked);
  const [Sheet, setSheet] = useState<ComponentType<{ isHidden: boolean }> | null>(null);
  useEffect(() => {
    if (!isAskedFor) return;
    loadSheet().then(
      ({ QuickFixSheet }) => setSheet(() => QuickFixSheet),
      () => {
        useQuickFixStore.getState().dismiss();
        showErrorToast('Could not open Quick Fix. Check the connection and try again.');
      },
    );
  }, [isAskedFor]);
  return Sheet ? <Sheet isHidden={!isSignedIn || isLocked} /> : null;
}

const loadSheet = () => import('@/features/repair/quick-fix/QuickFixSheet');
