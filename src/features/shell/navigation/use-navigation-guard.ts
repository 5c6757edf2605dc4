import { useRouter } from 'expo-router';
import { useEffect, useEffectEvent, useRef } from 'react';
import { BackHandler } from 'react-native';
import { usePermission } from '@/components/access/use-permission';
import { currentContextualHome, replaceWhenIdle, safeGoBack } from '@/components/navigation/safe-back';
import { isBareTeamMemberRole } from '@/lib/access/job-roles';
import { REGISTER_HREF, TILL_HOME_HREF } from '@/lib/landing/routes';
import { isAtRootDestination, pathsMatch, TAB_ROOT_SCREENS } from '@/lib/navigation/paths';
import { useAuthStore } from '@/stores/auth-store';

const RECOVERY_REARM_MS = 500;

/** Answers the device's own Back, and leads away from a screen that has nothing to show. */
export function useNavigationGuard(segments: readonly string[]): void {
  const router = useRouter();
  const isRecovering = useRef(false);
  const screen = segments.at(-1) ?? '';
  const { role, orgRole } = usePermission();
  // The register would send them straight back.
  const root = isBareTeamMemberRole(role) && !orgRole ? TILL_HOME_HREF : REGISTER_HREF;

  const handleBackPress = useEffectEvent(() => {
    const { isAuthenticated, selectedStore } = useAuthStore.getState();
    // Not answered: the platform then leaves the application.
    if (isAtRootDestination({ segments, isAuthenticated, hasStore: selectedStore !== null })) return false;
    if (segments[0] === '(tabs)' && pathsMatch(`/${screen}`, root)) return false;
    if (segments[0] === '(tabs)' && TAB_ROOT_SCREENS.includes(screen)) router.replace(root);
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
