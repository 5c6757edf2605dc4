import { useEffect } from 'react';
import { useAuthStore } from '@/stores/auth-store';
import { useSessionLockStore } from '@/stores/session-lock-store';
import { SessionLockScreen } from './SessionLockScreen';

/** Only a session can be locked: one that has ended takes its lock along, or the next person would meet it. */
export function SessionLock() {
  const isLocked = useSessionLockStore((state) => state.isLocked);
  const isSignedIn = useAuthStore((state) => state.isAuthenticated);
  const isLoading = useAuthStore((state) => state.isLoading);

  useEffect(() => {
    if (isLocked && !isSignedIn && !isLoading) useSessionLockStore.getState().unlock();
  }, [isLocked, isSignedIn, isLoading]);

  return isLocked && isSignedIn ? <SessionLockScreen /> : null;
}
