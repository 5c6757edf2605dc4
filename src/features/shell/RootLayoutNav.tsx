import { Stack, usePathname, useRouter, useSegments } from 'expo-router';
import { useEffect, useLayoutEffect } from 'react';
import { StyleSheet, View } from 'react-native';
import { isAuthSegment } from '@/lib/navigation/paths';
import { noteObservedPathname, provideNavigation } from '@/stores/navigation';
import { useThemeColor } from '@/theme/theme-store';
import { SessionLock } from './lock/SessionLock';
import { useDeepLinkRestore } from './navigation/use-deep-link-restore';
import { useNavigationCheck } from './navigation/use-navigation-check';
import { useNavigationGuard } from './navigation/use-navigation-guard';
import { subscribeCrossTabAuthReload } from './overlays/cross-tab-auth';
import { GlobalToast } from './overlays/GlobalToast';
import { MultiInstanceWarning } from './overlays/MultiInstanceWarning';
import { OutletLaunchOverlay } from './overlays/OutletLaunchOverlay';
import { PermissionDeniedModal } from './overlays/PermissionDeniedModal';
import { getInstanceAdapter } from './start-up/instance-adapter';
import { ElectronUpdateChip } from './updates/ElectronUpdateChip';
import { UpdateRequiredGate } from './updates/UpdateRequiredGate';
import { useForceUpdateGate } from './updates/use-force-update-gate';

/** All screens, with what stands over them for the whole run and what watches every change of the route. */
export function RootLayoutNav() {
  const colors = useThemeColor();
  const router = useRouter();
  const pathname = usePathname();
  const segments = useSegments() as string[];

  // Before any screen's own effects: they may ask where the person is.
  useLayoutEffect(() => noteObservedPathname(pathname), [pathname]);
  useEffect(() => provideNavigation((href) => router.replace(href)), [router]);
  useEffect(() => subscribeCrossTabAuthReload(), []);
  const { mustUpdate, applyUpdate, ...update } = useForceUpdateGate();
  useNavigationCheck(segments, mustUpdate);
  useNavigationGuard(segments);
  useDeepLinkRestore(segments[0]);

  return (
    <View style={[styles.fill, { backgroundColor: colors.backgroundSoft }]}>
      {getInstanceAdapter().shouldRenderWarning && !isAuthSegment(segments[0]) ? <MultiInstanceWarning /> : null}
      <View style={styles.fill}>
        <Stack
          screenOptions={{
            headerShown: false,
            animation: 'fade',
            contentStyle: { backgroundColor: colors.backgroundSoft },
          }}
        />
      </View>
      <GlobalToast />
      <PermissionDeniedModal />
      <OutletLaunchOverlay />
      <ElectronUpdateChip />
      <SessionLock />
      {mustUpdate ? <UpdateRequiredGate {...update} onUpdate={applyUpdate} /> : null}
    </View>
  );
}

const styles = StyleSheet.create({ fill: { flex: 1 } });
