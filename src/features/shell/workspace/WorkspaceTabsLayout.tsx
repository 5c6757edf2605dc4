import { usePathname, useRoute } from 'expo-router';
import { Tabs } from 'expo-router/js-tabs';
import { useNavigationState } from 'expo-router/react-navigation';
import { useEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { usePermission } from '@/components/access/use-permission';
import { Icon } from '@/components/base/Icon';
import { withInFront } from '@/components/navigation/InFront';
import { useShowsFloatingTabBar } from '@/components/navigation/tab-bar-clearance';
import { useFiscalInboxOffered } from '@/components/receipts/use-fiscal-inbox-offered';
import { DrawerContext } from '@/components/workspace/drawer';
import { resolveTabsInitialRouteName } from '@/services/session/landing';
import { useAuthStore } from '@/stores/auth-store';
import { succeedOutletLaunch } from '@/stores/outlet-launch-store';
import { useWorkspaceModeStore } from '@/stores/workspace-mode-store';
import { useAppSettingsStore } from '@/theme/app-settings-store';
import { useThemeColor } from '@/theme/theme-store';
import { CustomTabBar } from './CustomTabBar';
import { sideMenuFooterLabel } from './chrome-rules';
import { buildDrawerSections } from './drawer-sections';
import { startPeripherals } from './peripherals';
import { SIDE_NAVIGATION_WIDTH, SideNavigation } from './SideNavigation';
import { SlidingDrawer } from './SlidingDrawer';
import { tabScreenOf } from './tab-screens';
import { useOpenWorkspace } from './use-open-workspace';
import { useWorkspaceActions } from './use-workspace-actions';

/** The frame around every screen of the open outlet. */
export function WorkspaceTabsLayout() {
  const storeId = useOpenWorkspace();
  const isLatest = useIsLatestWorkspace();
  return storeId && isLatest ? <Workspace key={storeId} storeId={storeId} /> : <ClosedWorkspace />;
}

/** Each entry into an outlet puts a workspace on the stack. Those below it would go on reading and listening unseen. */
function useIsLatestWorkspace(): boolean {
  const { key, name } = useRoute();
  return useNavigationState(({ routes }) => (routes.findLast((route) => route.name === name)?.key ?? key) === key);
}

/** Nothing of an outlet shows. The navigator alone keeps the address of the tab that is to open. */
function ClosedWorkspace() {
  return <Tabs screenOptions={{ headerShown: false }} tabBar={() => null} screenLayout={() => <View />} />;
}

function Workspace({ storeId }: { storeId: string }) {
  const colors = useThemeColor();
  const pathname = usePathname();
  const showsFloatingBar = useShowsFloatingTabBar();
  const isField = useWorkspaceModeStore((state) => state.mode === 'field');
  const isCollapsed = useAppSettingsStore((state) => state.sidebarCollapsed);
  const [isDrawerOpen, setIsDrawerOpen] = useState(false);
  const { utilityOptions, select } = useWorkspaceActions();
  const viewer = useViewer();
  const hasFiscalInbox = useFiscalInboxOffered();

  useEffect(() => succeedOutletLaunch(), []);
  useEffect(() => startPeripherals(), []);

  const openDrawer = () => {
    if (showsFloatingBar) setIsDrawerOpen(true);
    else useAppSettingsStore.getState().toggleSidebarCollapsed();
  };
  const navigation = {
    sections: buildDrawerSections({ role: viewer.memberRole, isField, hasFiscalInbox }),
    utilityOptions,
    currentRoute: pathname,
    account: viewer.account,
  };

  return (
    <DrawerContext value={{ openDrawer }}>
      <View style={[styles.frame, { backgroundColor: colors.backgroundSoft }]}>
        {showsFloatingBar ? null : (
          <View style={{ width: SIDE_NAVIGATION_WIDTH[isCollapsed ? 'compact' : 'full'] }}>
            <SideNavigation {...navigation} compact={isCollapsed} onSelect={select} />
          </View>
        )}
        <View style={styles.screens}>
          <WorkspaceTabs storeId={storeId} showsBar={showsFloatingBar} onOpenDrawer={openDrawer} />
        </View>
      </View>
      <SlidingDrawer visible={showsFloatingBar && isDrawerOpen} onDismiss={() => setIsDrawerOpen(false)}>
        <SideNavigation
          {...navigation}
          onSelect={(key) => {
            // The theme changes under the open drawer, so that the person sees it.
            if (key !== 'dark-mode' && key !== 'manual-sync') setIsDrawerOpen(false);
            select(key);
          }}
        />
      </SlidingDrawer>
    </DrawerContext>
  );
}

function useViewer() {
  const user = useAuthStore((state) => state.user);
  const outletName = useAuthStore((state) => state.selectedStore?.name);
  const memberRole = usePermission().role;
  const account = sideMenuFooterLabel({ workspaceName: outletName, sessionUser: user, membershipRole: memberRole });
  return { memberRole: memberRole ?? user?.role, account };
}

interface WorkspaceTabsProps {
  storeId: string;
  showsBar: boolean;
  onOpenDrawer: () => void;
}

function WorkspaceTabs({ storeId, showsBar, onOpenDrawer }: WorkspaceTabsProps) {
  const colors = useThemeColor();
  const [initialRouteName] = useState(() => {
    const { mode, hydrated } = useWorkspaceModeStore.getState();
    return resolveTabsInitialRouteName({ storeId, workspaceHydrated: hydrated, workspaceField: mode === 'field' });
  });
  return (
    <Tabs
      initialRouteName={initialRouteName ?? undefined}
      backBehavior="history"
      screenLayout={withInFront}
      tabBar={(props) => (showsBar ? <CustomTabBar {...props} onOpenDrawer={onOpenDrawer} /> : null)}
      screenOptions={({ route }) => {
        const screen = tabScreenOf(route.name);
        return {
          headerShown: false,
          sceneStyle: { backgroundColor: colors.backgroundSoft },
          title: screen?.title ?? route.name,
          tabBarIcon: ({ color, size }) =>
            screen ? <Icon name={screen.icon} size={size} color={String(color)} /> : null,
        };
      }}
    />
  );
}

const styles = StyleSheet.create({ frame: { flex: 1, flexDirection: 'row' }, screens: { flex: 1 } });
