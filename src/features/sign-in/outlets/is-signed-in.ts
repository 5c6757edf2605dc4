import { useAuthStore } from '@/stores/auth-store';

/** While the application starts, the session may still be on its way. */
export function isSignedIn(): Promise<boolean> {
  const { isLoading, isAuthenticated } = useAuthStore.getState();
  if (!isLoading) return Promise.resolve(isAuthenticated);
  return new Promise((resolve) => {
    const stop = useAuthStore.subscribe((session) => {
      if (session.isLoading) return;
      stop();
      resolve(session.isAuthenticated);
    });
  });
}
