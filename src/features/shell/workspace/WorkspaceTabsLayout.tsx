import { usePathname, useRoute, useRouter } from 'expo-router';
import { type BottomTabBarProps, Tabs } from 'expo-router/js-tabs';
import { useNavigationState } from 'expo-router/react-navigation';
import { type ComponentProps, createContext, useContext, useEffect, useRef, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { MenuPlacesContext } from '@/components/navigation/frame-menu';
import { withInFront } from '@/components/navigation/InFront';
import { useShowsFloatingTabBar } from '@/components/navigation/tab-bar-clearance';
import { useTillShortcuts } from '@/components/shortcuts';
import { DrawerContext } from '@/components/workspace/drawer';
import { TILL_HOME_HREF } from '@/lib/landing/routes';
import { normalizeNavPath } from '@/lib/navigation/paths';
import { bareTeamMemberMustLeavePath } from '@/lib/navigation/route-tables';
import { enterPage } from '@/platform/screen/focus';
import { resolveTabsInitialRouteName } from '@/services/session/landing';
import { useNotificationStore } from '@/stores/notification-store';
import { succeedOutletLaunch } from '@/stores/outlet-launch-store';
import { useWorkspaceModeStore } from '@/stores/workspace-mode-store';
import { useAppSettingsStore } from '@/theme/app-settings-store';
import { useThemeColor } from '@/theme/theme-store';
import { CustomTabBar } from './CustomTabBar';
import { allDrawerOptions, findRetailDrawerOption } from './drawer/drawer-option';
import { badgeTotal } from './drawer/drawer-sections';
import { SIDE_NAVIGATION_WIDTH } from './drawer/Flyout';
import { SideNavigation } from './drawer/SideNavigation';
import { SlidingDrawer } from './drawer/SlidingDrawer';
import { useDrawerContent } from './drawer/use-drawer-content';
import { FieldWorkspaceUnavailableScreen } from './FieldWorkspaceUnavailableScreen';
import { startPeripherals } from './peripherals';
import { tabScreenOf } from './tab-screens';
import { useFieldWorkspaceNotice } from './use-field-notice';
import { useMessageWatch } from './use-message-watch';
import { useOpenWorkspace } from './use-open-workspace';
import { useOwnerFirstRunWizard } from './use-owner-first-run-wizard';
import { useWorkspaceActions } from './use-workspace-actions';

/** The frame around every screen of the open outlet. */
export function WorkspaceTabsLayout() {
  const storeId = useOpenWorkspace();
  const isLatest = useIsLatestWorkspace();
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

/** Nothing of an outlet shows. The navigator alone keeps the address of the tab that is to open. */
function ClosedWorkspace() {
  return <Tabs screenOptions={{ headerShown: false }} tabBar={() => null} screenLayout={() => <View />} />;
}

function Workspace({ storeId }: { storeId: string }) {
  const colors = useThemeColor();
  const pathname = usePathname();
  const showsFloatingBar = useShowsFloatingTabBar();
  const router = useRouter();
  const showDescriptions = useAppSettingsStore((state) => state.showNavSubtitles);
  const isCollapsed = useAppSettingsStore((state) => state.sidebarCollapsed);
  const [isDrawerOpen, setIsDrawerOpen] = useState(false);
  const { utilityOptions, appUpdate, select } = useWorkspaceActions(storeId);
  const { sections, account, newOrders, isBareTeamMember, lockedTabs } = useDrawerContent(storeId);
  const unreadNotifications = useNotificationStore((state) => state.unreadCount);
  const fieldNotice = useFieldWorkspaceNotice();
  const screens = useRef<View>(null);

  useTillShortcuts();
  useOwnerFirstRunWizard(storeId);
  useMessageWatch(storeId);
  useEffect(() => succeedOutletLaunch(), []);
  useEffect(() => startPeripherals(), []);
  useEffect(() => {
    if (isBareTeamMember && bareTeamMemberMustLeavePath(pathname)) router.replace(TILL_HOME_HREF);
  }, [isBareTeamMember, pathname, router]);

  const openDrawer = () => {
    if (showsFloatingBar) setIsDrawerOpen(true);
    else useAppSettingsStore.getState().toggleSidebarCollapsed();
  };
  const navigation = {
    sections,
    utilityOptions,
    appUpdate,
    account,
    showDescriptions,
    unreadNotifications,
    currentRoute: pathname,
  };

  // By way of a text, which stays the same when only a badge of the menu changes: every screen follows the set.
  const menuPaths = allDrawerOptions(sections).flatMap(({ href }) => (href ? normalizeNavPath(href) : []));
  const menuText = menuPaths.join('\n');
  const menuPlaces = new Set(menuText.split('\n'));
  return (
    <DrawerContext value={{ openDrawer }}>
      <View style={[styles.frame, { backgroundColor: colors.backgroundSoft }]}>
        {showsFloatingBar ? null : (
          <View style={[styles.side, { width: SIDE_NAVIGATION_WIDTH[isCollapsed ? 'compact' : 'full'] }]}>
            <SideNavigation
              {...navigation}
              compact={isCollapsed}
              onToggleCollapse={openDrawer}
              onSelect={(key) => {
                select(key);
                if (findRetailDrawerOption(sections, key)) enterPage(screens.current);
              }}
            />
          </View>
        )}
        {fieldNotice ? (
          <FieldWorkspaceUnavailableScreen
            notice={fieldNotice}
            onOpenMenu={openDrawer}
            onSignOut={() => select('sign-out')}
            onSwitchStore={() => select('select-outlet')}
          />
        ) : null}
        <View ref={screens} tabIndex={-1} style={fieldNotice ? styles.hidden : styles.screens}>
          <MenuPlacesContext value={menuPlaces}>
            <TabBarContext
              value={{
                ordersBadge: newOrders,
                drawerBadge: badgeTotal(
                  sections.flatMap(({ options }) => options).filter(({ key }) => key !== 'orders'),
                ),
                hidesTill: isBareTeamMember,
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
            // The theme changes under the open drawer, so that the person sees it.
            if (key !== 'dark-mode' && key !== 'manual-sync') setIsDrawerOpen(false);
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
      initialRouteName={initialRouteName ?? undefined}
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
  // The rail's tooltips reach over the screen beside it.
  side: { zIndex: 1 },
  screens: { flex: 1, outlineOffset: -3 },
  hidden: { display: 'none' },
});
