import { usePathname, useRoute, useRouter } from 'expo-router';
import { type BottomTabBarProps, Tabs } from 'expo-router/js-tabs';
import { useNavigationState } from 'expo-router/react-navigation';
import { type ComponentProps, createContext, useContext, useEffect, useRef, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { useIsInFront } from '@/components/data/in-front';
import { MenuPlacesContext } from '@/components/navigation/frame-menu';
import { withInFront } from '@/components/navigation/InFront';
import { useShowsFloatingTabBar } from '@/components/navigation/tab-bar-clearance';
import { useTillShortcuts, useUnsoldScans } from '@/components/shortcuts';
import { DrawerContext } from '@/components/workspace/drawer';
import { TILL_HOME_HREF } from '@/lib/landing/routes';
import { normalizeNavPath } from '@/lib/navigation/paths';
import { bareTeamMemberMustLeavePath } from '@/lib/navigation/route-tables';
import { noteAddressStands } from '@/platform/screen/opening-address';
import { resolveTabsInitialRouteName } from '@/services/session/landing';
import { getBootstrapMetadata } from '@/services/sync/store/stamps';
import { onboardingData } from '@/stores/onboarding-store';
import { succeedOutletLaunch } from '@/stores/outlet-launch-store';
import { useSyncAttentionStore } from '@/stores/sync-attention-store';
import { useWorkspaceModeStore } from '@/stores/workspace-mode-store';
import { useAppSettingsStore } from '@/theme/app-settings-store';
import { useThemeColor } from '@/theme/theme-store';
import { CustomTabBar } from './CustomTabBar';
import { badgeTotal } from './drawer/drawer-sections';
import { SideNavigation } from './drawer/SideNavigation';
import { SlidingDrawer } from './drawer/SlidingDrawer';
import { FieldWorkspaceUnavailableScreen } from './FieldWorkspaceUnavailableScreen';
import { startPeripherals } from './peripherals';
import { TillRail, useTillMenu } from './TillRail';
import { tabScreenOf } from './tab-screens';
import { useFieldWorkspaceNotice } from './use-field-notice';
import { useMessageWatch } from './use-message-watch';
import { useOpenWorkspace } from './use-open-workspace';
import { useOwnerFirstRunWizard } from './use-owner-first-run-wizard';

/** The frame around every screen of the open outlet. */
export function WorkspaceTabsLayout() {
  const storeId = useOpenWorkspace();
  const isLatest = useIsLatestWorkspace();
  useEffect(() => noteAddressStands(), []);
  return storeId && isLatest ? <Workspace key={storeId} storeId={storeId} /> : <ClosedWorkspace />;
}

/**
 * Each entry into an outlet, and each push of a tab's address from outside the tabs, puts a workspace on the stack.
 * Those below it would go on reading and listening unseen.
 */
function useIsLatestWorkspace(): boolean {
  const { key, name } = useRoute();
  return useNavigationState(({ routes }) => {
    // A workspace that was just pushed isn't listed yet while it is first drawn. Closed for that moment, its navigator
    // would use up the address, and the next one would open Home.
    const own = routes.findIndex((route) => route.key === key);
    return own < 0 || !routes.slice(own + 1).some((route) => route.name === name);
  });
}

/**
 * Where tabs open that have lost their address, as they may on a slow device. Without a name it would be the one with the
 * shortest route, Help, which a deep link takes for the person's own choice; from Home it leads on.
 */
const FALLBACK_TAB = 'home';

/** Nothing of an outlet shows. The navigator alone keeps the address of the tab that is to open. */
function ClosedWorkspace() {
  return (
    <Tabs
      initialRouteName={FALLBACK_TAB}
      screenOptions={{ headerShown: false }}
      tabBar={() => null}
      screenLayout={() => <View />}
    />
  );
}

function Workspace({ storeId }: { storeId: string }) {
  const colors = useThemeColor();
  const pathname = usePathname();
  const showsFloatingBar = useShowsFloatingTabBar();
  const router = useRouter();
  const [isDrawerOpen, setIsDrawerOpen] = useState(false);
  const menu = useTillMenu(storeId);
  const { navigation, select, newOrders, lockedTabs } = menu;
  const fieldNotice = useFieldWorkspaceNotice();
  const screens = useRef<View>(null);

  useTillShortcuts();
  useUnsoldScans();
  useOwnerFirstRunWizard(storeId);
  useMessageWatch(storeId);
  useEffect(() => succeedOutletLaunch(), []);
  useEffect(() => startPeripherals(), []);
  // What a role pack adds stands in their menu.
  const mustLeave =
    menu.isBareTeamMember && bareTeamMemberMustLeavePath(pathname) && !menu.places.has(normalizeNavPath(pathname));
  useEffect(() => {
    if (mustLeave) router.replace(TILL_HOME_HREF);
  }, [mustLeave, router]);

  // Whoever goes back from the last steps of the sign-up stands in an outlet whose data has yet to come.
  const isInFront = useIsInFront();
  useEffect(() => {
    if (!isInFront || onboardingData().createdStoreId !== storeId) return;
    void getBootstrapMetadata(storeId).then((copy) => {
      if (!copy) router.replace('/(auth)/bootstrap');
    });
  }, [isInFront, storeId, router]);

  const openDrawer = () => {
    if (showsFloatingBar) setIsDrawerOpen(true);
    else useAppSettingsStore.getState().toggleSidebarCollapsed();
  };

  return (
    <DrawerContext value={{ openDrawer }}>
      <View style={[styles.frame, { backgroundColor: colors.backgroundSoft }]}>
        {showsFloatingBar ? null : <TillRail menu={menu} screens={screens} />}
        {fieldNotice ? (
          <FieldWorkspaceUnavailableScreen
            notice={fieldNotice}
            onOpenMenu={openDrawer}
            onSignOut={() => select('sign-out')}
            onSwitchStore={() => select('select-outlet')}
          />
        ) : null}
        <View ref={screens} tabIndex={-1} style={fieldNotice ? styles.hidden : styles.screens}>
          <MenuPlacesContext value={menu.places}>
            <TabBarContext
              value={{
                ordersBadge: newOrders,
                drawerBadge: badgeTotal(
                  navigation.sections.flatMap(({ options }) => options).filter(({ key }) => key !== 'orders'),
                ),
                lockedTabs,
                onOpenDrawer: openDrawer,
              }}
            >
              <WorkspaceTabs storeId={storeId} />
            </TabBarContext>
          </MenuPlacesContext>
        </View>
      </View>
      <SlidingDrawer visible={showsFloatingBar && isDrawerOpen} onDismiss={() => setIsDrawerOpen(false)}>
        <SideNavigation
          {...navigation}
          onSelect={(key) => {
            // The theme changes under the open drawer, so that the person sees it. So does a sync that opens no page.
            const isSeenHere = key === 'manual-sync' && !useSyncAttentionStore.getState().hasPendingPull;
            if (key !== 'dark-mode' && !isSeenHere) setIsDrawerOpen(false);
            select(key);
          }}
        />
      </SlidingDrawer>
    </DrawerContext>
  );
}

type TabBarFacts = Omit<ComponentProps<typeof CustomTabBar>, keyof BottomTabBarProps>;

/** Past the navigator: each sale changes a badge, and would draw all of it anew. */
const TabBarContext = createContext<TabBarFacts | null>(null);

function TabBar(props: BottomTabBarProps) {
  const facts = useContext(TabBarContext);
  return useShowsFloatingTabBar() && facts ? <CustomTabBar {...props} {...facts} /> : null;
}

function WorkspaceTabs({ storeId }: { storeId: string }) {
  const colors = useThemeColor();
  const [initialRouteName] = useState(() => {
    const { mode, hydrated } = useWorkspaceModeStore.getState();
    return resolveTabsInitialRouteName({ storeId, workspaceHydrated: hydrated, workspaceField: mode === 'field' });
  });
  return (
    <Tabs
      initialRouteName={initialRouteName ?? FALLBACK_TAB}
      backBehavior="history"
      screenLayout={withInFront}
      tabBar={(props) => <TabBar {...props} />}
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

const styles = StyleSheet.create({
  frame: { flex: 1, flexDirection: 'row' },
  screens: { flex: 1, outlineOffset: -3 },
  hidden: { display: 'none' },
});
