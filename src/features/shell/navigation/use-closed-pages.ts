import { useNavigationContainerRef } from 'expo-router';
import { CommonActions } from 'expo-router/react-navigation';
import { useEffect } from 'react';
import { isSignInScreen } from '@/lib/navigation/check';
import { isAuthSegment } from '@/lib/navigation/paths';
import { useAuthStore } from '@/stores/auth-store';

/**
 * Closes what the last person had open below the sign-in screen: with the next session it would be drawn again, and ask the
 * server in the name of somebody who may not see it.
 */
export function useClosedPages(segments: readonly string[]): void {
  const navigation = useNavigationContainerRef();
  const isSignedOut = useAuthStore(({ isAuthenticated, isLoading }) => !isAuthenticated && !isLoading);
  const isSigningIn = isSignedOut && isSignInScreen(segments);
  useEffect(() => {
    const stack = navigation.getRootState()?.routes[0]?.state;
    if (!isSigningIn || !stack?.key) return;
    const routes = stack.routes.filter(({ name }) => isAuthSegment(name));
    if (routes.length === 0 || routes.length === stack.routes.length) return;
    navigation.dispatch({
      ...CommonActions.reset({ ...stack, routes, index: routes.length - 1 } as Parameters<
        typeof CommonActions.reset
      >[0]),
      target: stack.key,
    });
  }, [isSigningIn, navigation]);
}
