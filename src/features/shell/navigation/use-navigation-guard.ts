import { useRouter } from 'expo-router';
import { useEffect, useEffectEvent, useRef } from 'react';
import { BackHandler } from 'react-native';
import { usePermission } from '@/components/access/use-permission';
import { currentContextualHome, replaceWhenIdle, safeGoBack } from '@/components/navigation/safe-back';
import { isBareTeamMemberRole } from '@/lib/access/job-roles';
import { REGISTER_HREF, TILL_HOME_HREF } from '@/lib/landing/routes';
import { isAtRootDestination, TAB_ROOT_SCREENS } from '@/lib/navigation/paths';
import { useAuthStore } from '@/stores/auth-store';
import { useWorkspaceModeStore } from '@/stores/workspace-mode-store';

const RECOVERY_REARM_MS = 500;

/** Answers the device's own Back, and leads away from a screen that has nothing to show. */
export function useNavigationGuard(segments: readonly string[]): void {
  const router = useRouter();
  const isRecovering = useRef(false);
  const screen = segments.at(-1) ?? '';
  const { role, orgRole } = usePermission();
  const isOnTheRoad = useWorkspaceModeStore((state) => state.mode === 'field');
  // The register sends who has no job straight back. Sales reps are there at a customer's, with goods in the cart.
  const startsAtHome = (isBareTeamMemberRole(role) && !orgRole) || isOnTheRoad;
  const firstTab = startsAtHome ? TILL_HOME_HREF : REGISTER_HREF;

  const handleBackPress = useEffectEvent(() => {
    const { isAuthenticated, selectedStore } = useAuthStore.getState();
    const isInTabs = segments[0] === '(tabs)';
    if (isAtRootDestination({ segments, isAuthenticated, hasStore: selectedStore !== null, firstTab })) {
      // Unanswered, the press goes to the router. From the sign-in that leads to the welcome, but from here to the last tab.
      if (isInTabs) BackHandler.exitApp();
      return isInTabs;
    }
    if (isInTabs && TAB_ROOT_SCREENS.includes(screen)) router.replace(firstTab);
    else safeGoBack();
    return true;
  });

  useEffect(() => {
    const subscription = BackHandler.addEventListener('hardwareBackPress', () => handleBackPress());
    return () => subscription.remove();
  }, []);

  // The router's own list of routes is for developers.
  useEffect(() => {
    if (screen !== '_sitemap' || isRecovering.current) return;
    isRecovering.current = true;
    const home = currentContextualHome();
    console.warn('[NavigationGuard] Recovering from blank screen, navigating to:', home);
    replaceWhenIdle(home, () => {
      setTimeout(() => {
        isRecovering.current = false;
      }, RECOVERY_REARM_MS);
    });
  }, [screen]);
}
