/*
 * Draws the screen stack and what lies over it, and runs the hooks that follow the route. Path and
 * segments are read here once and handed on to the guards, offers and prompts. Two answers steer
 * the drawing: mayShow decides whether the stack is seen or a spinner covers it, and mustUpdate
 * puts the update gate in the place of the session lock and takes two other overlays away. The
 * order of the hooks matters where one needs another's answer or must run ahead of a screen.
 */
import { Stack, usePathname, useRouter, useSegments } from 'expo-router';
import { type ReactElement, useEffect, useLayoutEffect } from 'react';
import { StyleSheet, View } from 'react-native';
import { noteGone } from '@/components/base/last-press';
import { withInFront } from '@/components/navigation/InFront';
import { isAuthSegment } from '@/lib/navigation/paths';
import { keepFocusOnButtons } from '@/platform/screen/focus';
import { noteAddressStands } from '@/platform/screen/opening-address';
import { noteObservedPathname, provideNavigation } from '@/stores/navigation';
import { useThemeColor } from '@/theme/theme-store';
import { ElectronQuitConfirmModal } from './desktop/ElectronQuitConfirmModal';
import { useElectronSaleGuard } from './desktop/use-electron-sale-guard';
import { CentredSpinner } from './landing/CentredSpinner';
import { SessionLock } from './lock/SessionLock';
import { useClosedPages } from './navigation/use-closed-pages';
import { useDeepLinkRestore } from './navigation/use-deep-link-restore';
import { useNavigationCheck } from './navigation/use-navigation-check';
import { useNavigationGuard } from './navigation/use-navigation-guard';
import { TopNotices } from './notices/TopNotices';
import { useOnlineOffer } from './notices/use-online-offer';
import { useUpdateOffer } from './notices/use-update-offer';
import { subscribeCrossTabAuthReload } from './overlays/cross-tab-auth';
import { GlobalToast } from './overlays/GlobalToast';
import { IconNameTip } from './overlays/IconNameTip';
import { ImageCropHost } from './overlays/ImageCropHost';
import { MultiInstanceWarning } from './overlays/MultiInstanceWarning';
import { OutletLaunchOverlay } from './overlays/OutletLaunchOverlay';
import { PermissionDeniedModal } from './overlays/PermissionDeniedModal';
import { PrinterSetupPromptHost } from './overlays/PrinterSetupPromptHost';
import { QuickFixHost } from './overlays/QuickFixHost';
import { ReportableErrorDialog } from './overlays/ReportableErrorDialog';
import { WebCameraCaptureHost } from './overlays/WebCameraCaptureHost';
import { OnlineReconnectPrompt } from './passcode/OnlineReconnectPrompt';
import { getInstanceAdapter } from './start-up/instance-adapter';
import { ElectronUpdateChip } from './updates/ElectronUpdateChip';
import { NativeUpdatePrompt } from './updates/NativeUpdatePrompt';
import { UpdateRequiredGate } from './updates/UpdateRequiredGate';
import { useForceUpdateGate } from './updates/use-force-update-gate';
import { BesideTillMenu, keepsTillMenu } from './workspace/BesideTillMenu';
import { useOpenWorkspace } from './workspace/use-open-workspace';

/**
 * A route that keeps the till menu is wrapped twice: the inner wrap holds the page alone, the
 * outer one the menu and page together. Other routes get the outer wrap only.
 */
const screenLayout = ({ route, children }: { route: { name: string }; children: ReactElement }) =>
  withInFront({
    children: keepsTillMenu(route.name) ? <BesideTillMenu>{withInFront({ children })}</BesideTillMenu> : children,
  });

/** All screens, with what stands over them for the whole run and what watches every change of the route. */
export function RootLayoutNav() {
  // The hooks below must all run on every render, so there is no early return, even when the
  // update gate stands.
  const colors = useThemeColor();
  const router = useRouter();
  const pathname = usePathname();
  const segments = useSegments() as string[];

  // Before any screen's own effects: they may ask where the person is.
  useLayoutEffect(() => noteObservedPathname(pathname), [pathname]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another page stands under the finger
  useLayoutEffect(() => noteGone(), [pathname]);
  // Route groups such as '(tabs)' appear in the segments but not in the pathname, so the path
  // couldn't tell this.
  const hasTabs = segments[0] === '(tabs)';
  // Keyed on the boolean, so going from one screen outside the tabs to another doesn't note it
  // again; leaving the tabs does.
  useEffect(() => (hasTabs ? undefined : noteAddressStands()), [hasTabs]);
  // Gives code outside the components a way to navigate. It replaces the current entry, so going
  // back doesn't return to the page that was left.
  useEffect(() => provideNavigation((href) => router.replace(href)), [router]);
  useEffect(() => subscribeCrossTabAuthReload(), []);
  useEffect(() => keepFocusOnButtons(), []);
  // The rest of the answer is kept together as update and spread into the gate at the end. This
  // comes first because the navigation check needs mustUpdate.
  const { mustUpdate, applyUpdate, ...update } = useForceUpdateGate();
  // While this is false the stack stays mounted, hidden from screen readers and under the spinner.
  // Unmounting it instead would throw away the screens and their state.
  const mayShow = useNavigationCheck(segments, mustUpdate);
  useNavigationGuard(segments);
  useClosedPages(segments);
  useDeepLinkRestore(segments[0]);
  useElectronSaleGuard();
  // Decided by the first segment alone. The quick fix host makes an exception: at '/merchant-home'
  // it is told false even if that segment belongs to signing in.
  const isSigningIn = isAuthSegment(segments[0]);
  // Ahead of the workspace: tabs that open before it is known are built twice, and lose the address they were opened at.
  useOpenWorkspace();
  // The hook stands first on purpose. After the &&, it would be skipped while someone signs in,
  // and React would find a different number of hooks on the next change.
  const offersOnline = useOnlineOffer(pathname) && !isSigningIn;
  const takeUpdate = useUpdateOffer(pathname);

  // Siblings drawn later lie over earlier ones where they overlap, unless styled otherwise, so the
  // lock or gate comes last. The notices wrap the stack instead of following it.
  return (
    <View style={[styles.fill, { backgroundColor: colors.backgroundSoft }]}>
      {getInstanceAdapter().shouldRenderWarning && !isSigningIn ? <MultiInstanceWarning /> : null}
      <TopNotices offersOnline={offersOnline} takeUpdate={takeUpdate}>
        <View aria-hidden={!mayShow} style={styles.fill}>
          <Stack
            screenLayout={screenLayout}
            screenOptions={{
              headerShown: false,
              animation: 'fade',
              contentStyle: { backgroundColor: colors.backgroundSoft },
            }}
          />
        </View>
        {mayShow ? null : (
          <View style={StyleSheet.absoluteFill}>
            <CentredSpinner />
          </View>
        )}
      </TopNotices>
      <GlobalToast />
      <IconNameTip />
      <PermissionDeniedModal />
      <ReportableErrorDialog />
      <PrinterSetupPromptHost />
      <WebCameraCaptureHost />
      <ImageCropHost />
      {mustUpdate ? null : <QuickFixHost isSigningIn={isSigningIn && pathname !== '/merchant-home'} />}
      <OnlineReconnectPrompt />
      <OutletLaunchOverlay />
      <ElectronUpdateChip />
      {mustUpdate ? null : <NativeUpdatePrompt pathname={pathname} />}
      <ElectronQuitConfirmModal />
      {/* Two of them would cover each other, and nobody gets past the gate. */}
      {mustUpdate ? <UpdateRequiredGate {...update} onUpdate={applyUpdate} /> : <SessionLock />}
    </View>
  );
}

/**
 * Shared by the outer view and the one around the stack, so that both take all the height they are
 * given.
 */
const styles = StyleSheet.create({ fill: { flex: 1 } });
