import { usePathname } from 'expo-router';
import type { RefObject } from 'react';
import { StyleSheet, View } from 'react-native';
import { createStore } from 'zustand';
import { normalizeNavPath } from '@/lib/navigation/paths';
import { enterPage } from '@/platform/screen/focus';
import { useNotificationStore } from '@/stores/notification-store';
import { useAppSettingsStore } from '@/theme/app-settings-store';
import { allDrawerOptions, findRetailDrawerOption } from './drawer/drawer-option';
import type { MenuMemory } from './drawer/expansion';
import { SIDE_NAVIGATION_WIDTH } from './drawer/Flyout';
import { SideNavigation } from './drawer/SideNavigation';
import { useDrawerContent } from './drawer/use-drawer-content';
import { useWorkspaceActions } from './use-workspace-actions';

/** The open outlet's menu: what it shows and where it leads. */
export function useTillMenu(storeId: string) {
  const currentRoute = usePathname();
  const showDescriptions = useAppSettingsStore((state) => state.showNavSubtitles);
  const unreadNotifications = useNotificationStore((state) => state.unreadCount);
  const { utilityOptions, appUpdate, select } = useWorkspaceActions(storeId);
  const { sections, account, ...content } = useDrawerContent(storeId);
  // By way of a text, which stays the same when only a badge of the menu changes: every screen follows the set.
  const paths = allDrawerOptions(sections).flatMap(({ href }) => (href ? normalizeNavPath(href) : []));
  const text = paths.join('\n');
  const places = new Set(text.split('\n'));
  return {
    navigation: { sections, utilityOptions, appUpdate, account, showDescriptions, unreadNotifications, currentRoute },
    select,
    places,
    ...content,
  };
}

interface TillRailProps {
  menu: ReturnType<typeof useTillMenu>;
  /** What stands beside it, where the focus goes with a choice. */
  screens: RefObject<View | null>;
}

const memory: MenuMemory = createStore(() => ({ open: [], top: 0 }));

/** The menu beside the screens of a wide window. */
export function TillRail({ menu: { navigation, select }, screens }: TillRailProps) {
  const isCollapsed = useAppSettingsStore((state) => state.sidebarCollapsed);
  return (
    <View style={[styles.side, { width: SIDE_NAVIGATION_WIDTH[isCollapsed ? 'compact' : 'full'] }]}>
      <SideNavigation
        {...navigation}
        compact={isCollapsed}
        memory={memory}
        onToggleCollapse={useAppSettingsStore.getState().toggleSidebarCollapsed}
        onSelect={(key) => {
          select(key);
          if (findRetailDrawerOption(navigation.sections, key)) enterPage(screens.current);
        }}
      />
    </View>
  );
}

// The rail's tooltips reach over the screen beside it.
const styles = StyleSheet.create({ side: { zIndex: 1 } });
