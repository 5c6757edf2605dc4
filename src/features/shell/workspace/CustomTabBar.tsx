import { useRouter } from 'expo-router';
import type { BottomTabBarProps } from 'expo-router/js-tabs';
import { useEffect, useRef } from 'react';
import { Animated, StyleSheet } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useNetworkStatus } from '@/components/use-network-status';
import { FIELD_SELL_HUB_HREF, resolveFieldCustomersTabHref } from '@/lib/field-selling';
import { useSyncAttentionStore } from '@/stores/sync-attention-store';
import { getTill } from '@/stores/till';
import { useWorkspaceModeStore } from '@/stores/workspace-mode-store';
import { bottomSafePadding } from '@/theme/safe-area';
import { useThemeColor } from '@/theme/theme-store';
import { TabButton } from './TabButton';
import { shownTabs, tabBarFrostFill } from './tab-screens';

interface CustomTabBarProps extends BottomTabBarProps {
  onOpenDrawer: () => void;
}

/** A pill that floats over the outlet's screens. It glows while a sync runs. */
export function CustomTabBar({ state, descriptors, navigation, onOpenDrawer }: CustomTabBarProps) {
  const colors = useThemeColor();
  const router = useRouter();
  const insets = useSafeAreaInsets();
  const mode = useWorkspaceModeStore((store) => store.mode);
  const { isOnline } = useNetworkStatus();
  const isSyncing = useSyncAttentionStore((store) => store.isSyncing);
  const glow = useGlow(isSyncing);
  const focusedKey = state.routes[state.index]?.key;

  const press = (route: (typeof state.routes)[number]) => {
    const event = navigation.emit({ type: 'tabPress', target: route.key, canPreventDefault: true });
    if (event.defaultPrevented) return;
    if (route.name === 'drawer') return onOpenDrawer();
    // A rep who is with a customer goes on there, from whatever tab.
    const visit = mode === 'field' && route.name === 'customers' ? getTill()?.activeVisit?.() : null;
    if (visit && resolveFieldCustomersTabHref(visit) === FIELD_SELL_HUB_HREF)
      return router.replace(FIELD_SELL_HUB_HREF);
    if (route.key !== focusedKey) navigation.navigate(route.name, route.params);
  };

  return (
    <Animated.View style={[styles.place, { paddingBottom: bottomSafePadding(insets.bottom, 12) }]}>
      <Animated.View
        role="tablist"
        style={[
          styles.pill,
          {
            backgroundColor: tabBarFrostFill({ isDark: colors.mode === 'dark', isOnline, solid: true }),
            borderColor: isSyncing ? `${colors.primary}99` : colors.surfaceBorder,
            borderWidth: isSyncing ? 2 : 1,
            shadowColor: isSyncing ? colors.primary : colors.neutralStrong,
            shadowRadius: isSyncing ? 21 : 12,
            shadowOpacity: glow,
            elevation: isSyncing ? 12 : 8,
          },
        ]}
      >
        {shownTabs(state.routes, mode).map(({ route, isProminent, hideLabel }) => {
          const options = descriptors[route.key]?.options ?? {};
          return (
            <TabButton
              key={route.key}
              name={route.name}
              options={options}
              isFocused={route.key === focusedKey}
              isProminent={isProminent}
              hideLabel={hideLabel}
              focusUsesPrimary={mode === 'till'}
              badgeCount={typeof options.tabBarBadge === 'number' ? options.tabBarBadge : 0}
              onPress={() => press(route)}
              onLongPress={() => navigation.emit({ type: 'tabLongPress', target: route.key })}
            />
          );
        })}
      </Animated.View>
    </Animated.View>
  );
}

const RESTING_SHADOW = 0.12;

function useGlow(isSyncing: boolean): Animated.Value {
  const opacity = useRef(new Animated.Value(RESTING_SHADOW)).current;
  useEffect(() => {
    const toValue = isSyncing ? 0.55 : RESTING_SHADOW;
    const change = Animated.timing(opacity, { toValue, duration: 400, useNativeDriver: false });
    change.start();
    return () => change.stop();
  }, [isSyncing, opacity]);
  return opacity;
}

const styles = StyleSheet.create({
  place: {
    position: 'absolute',
    left: 0,
    right: 0,
    bottom: 0,
    alignItems: 'center',
    paddingHorizontal: 16,
    pointerEvents: 'box-none',
  },
  pill: {
    flexDirection: 'row',
    alignItems: 'center',
    width: '100%',
    maxWidth: 440,
    height: 64,
    borderRadius: 32,
    paddingHorizontal: 8,
    shadowOffset: { width: 0, height: 4 },
  },
});
