/*
 * Draws the tab bar from the navigator's state and turns taps into navigation. Routes lose the
 * locked ones, `shownTabs` arranges the rest for the workspace mode, and each becomes a
 * `TabButton` with its badge. A tap is first announced to the navigator's listeners, who may stop
 * it; after that it opens the drawer, returns to a customer visit or changes the tab. Cart, mode
 * and sync state are read from stores, so the bar follows them without help from its host.
 */
import { useRouter } from 'expo-router';
import type { BottomTabBarProps } from 'expo-router/js-tabs';
import { useEffect, useRef, useSyncExternalStore } from 'react';
import { Animated, StyleSheet, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useScreenExists } from '@/components/navigation/use-screen-exists';
import { useNetworkStatus } from '@/components/status/use-network-status';
import { FIELD_SELL_HUB_HREF, resolveFieldCustomersTabHref } from '@/lib/field/field-selling';
import { useIsKeyboardOpen } from '@/platform/screen/keyboard-cover';
import { useSyncAttentionStore } from '@/stores/sync-attention-store';
import { getTill, subscribeToTill } from '@/stores/till';
import { useWorkspaceModeStore } from '@/stores/workspace-mode-store';
import { ELEVATION } from '@/theme/elevation';
import { ON_ANIMATION_THREAD } from '@/theme/interaction';
import { bottomSafePadding } from '@/theme/safe-area';
import { useThemeColor } from '@/theme/theme-store';
import { TabButton } from './TabButton';
import { shownTabs, tabBarFrostFill } from './tab-screens';

interface CustomTabBarProps extends BottomTabBarProps {
  /**
   * Gives way to a number that the screen sets itself as `tabBarBadge`.
   */
  ordersBadge: number;
  /** What the drawer's other entries count together. */
  drawerBadge: number;
  /** Those that would only refuse this person. */
  lockedTabs: readonly string[];
  /**
   * Called in place of navigation: the drawer has a route among the tabs, but a tap on it doesn't
   * go there.
   */
  onOpenDrawer: () => void;
}

const CART_HREF = '/cart';

/**
 * Returns a plain number, which `useSyncExternalStore` can compare between reads; a new array or
 * object each time would render without end. With no till, or one without lines, it is 0.
 */
const countCartLines = () => getTill()?.lines?.().length ?? 0;

/** A pill that floats over the outlet's screens. It glows while a sync runs. */
export function CustomTabBar({
  state,
  descriptors,
  navigation,
  ordersBadge,
  drawerBadge,
  lockedTabs,
  onOpenDrawer,
}: CustomTabBarProps) {
  const colors = useThemeColor();
  const router = useRouter();
  const insets = useSafeAreaInsets();
  const mode = useWorkspaceModeStore((store) => store.mode);
  const { isOnline } = useNetworkStatus();
  const isSyncing = useSyncAttentionStore((store) => store.isSyncing);
  const glow = useGlow(isSyncing);
  const fill = tabBarFrostFill({ isDark: colors.mode === 'dark', isOnline, solid: true });
  // `state.index` counts in the full list of routes. Used on the filtered `routes` below, it would
  // point at the wrong tab as soon as an earlier one is locked, so focus is compared by key.
  const focusedKey = state.routes[state.index]?.key;
  const screenExists = useScreenExists();
  const isKeyboardOpen = useIsKeyboardOpen();
  const cartLines = useSyncExternalStore(subscribeToTill, countCartLines);
  // On the register itself the cart's own bar says it.
  const badges: Record<string, number> = {
    store: state.routes[state.index]?.name === 'store' ? 0 : cartLines,
    orders: ordersBadge,
    drawer: drawerBadge,
  };
  const routes = state.routes.filter(({ name }) => !lockedTabs.includes(name));

  // A long press on the register is a shortcut to the cart and sends no event. Where the cart
  // screen doesn't exist, it does nothing.
  const longPress = ({ name, key }: (typeof state.routes)[number]) => {
    if (name !== 'store') navigation.emit({ type: 'tabLongPress', target: key });
    else if (screenExists(CART_HREF)) router.navigate(CART_HREF);
  };

  const press = (route: (typeof state.routes)[number]) => {
    // Comes before every other step, so that a listener can prevent the drawer and the visit as
    // well as a plain change of tab.
    const event = navigation.emit({ type: 'tabPress', target: route.key, canPreventDefault: true });
    if (event.defaultPrevented) return;
    if (route.name === 'drawer') return onOpenDrawer();
    // A rep who is with a customer goes on there, from whatever tab.
    const visit = mode === 'field' && route.name === 'customers' ? getTill()?.activeVisit?.() : null;
    // Stands before the comparison with the focused tab, so it also works from the customers tab
    // itself. A visit that resolves to another address falls through to the ordinary change of
    // tab.
    if (visit && resolveFieldCustomersTabHref(visit) === FIELD_SELL_HUB_HREF)
      return router.replace(FIELD_SELL_HUB_HREF);
    // A tap on the focused tab ends with the event above, which a screen may use for itself.
    if (route.key !== focusedKey) navigation.navigate(route.name, route.params);
  };

  // Above the keyboard it would lie over what somebody types in, or finds.
  if (isKeyboardOpen) return null;
  // The register sets its cart in the bar's place.
  if (focusedKey && descriptors[focusedKey]?.options.tabBarStyle) return null;

  // Both early returns stand below the hooks, which have to run in the same order whether or not
  // the bar shows.
  return (
    <View style={[styles.place, { paddingBottom: bottomSafePadding(insets.bottom, 12) }]}>
      <View
        style={[
          styles.fade,
          { backgroundColor: colors.backgroundSoft, boxShadow: `0 0 24px 16px ${colors.backgroundSoft}` },
        ]}
      />
      <View role="tablist" style={[styles.pill, { backgroundColor: fill, borderColor: colors.surfaceBorderStrong }]}>
        <Animated.View
          style={[styles.glow, { borderColor: colors.primary, boxShadow: `0 0 21px ${colors.primary}`, opacity: glow }]}
        />
        {shownTabs(routes, mode).map(({ route, isProminent, hideLabel }) => {
          // A numeric `tabBarBadge` wins even when it is 0; a text is passed over for the count in
          // `badges`. With three cart lines and no such option, the register's tab shows 3 from
          // any other tab.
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
              badgeCount={typeof options.tabBarBadge === 'number' ? options.tabBarBadge : (badges[route.name] ?? 0)}
              onPress={() => press(route)}
              onLongPress={() => longPress(route)}
            />
          );
        })}
      </View>
    </View>
  );
}

/** From 0 to 1 while a sync runs, and back. */
function useGlow(isSyncing: boolean): Animated.Value {
  // The ref keeps one value across renders. A new one would drop the glow back to 0 in the middle
  // of its change.
  const strength = useRef(new Animated.Value(0)).current;
  useEffect(() => {
    // The opacity stops at 0.6, so the border stays partly see-through at its brightest.
    const toValue = isSyncing ? 0.6 : 0;
    const change = Animated.timing(strength, { toValue, duration: 400, useNativeDriver: ON_ANIMATION_THREAD });
    change.start();
    // Stops a change that is still running. The next one starts from the strength reached so far,
    // so a short sync fades out without a jump.
    return () => change.stop();
  }, [isSyncing, strength]);
  return strength;
}

/**
 * `box-none` lets touches that miss the children of `place` reach the screen below. The glow lies
 * over the whole pill and takes no touches, and its radius has to follow the pill's.
 */
const styles = StyleSheet.create({
  place: {
    position: 'absolute',
    left: 0,
    right: 0,
    bottom: 0,
    alignItems: 'center',
    paddingHorizontal: 12,
    pointerEvents: 'box-none',
  },
  // The rows below end softly here. Through the pill alone, their figures would show behind its icons.
  fade: { position: 'absolute', left: 0, right: 0, bottom: 0, height: 36 },
  pill: {
    flexDirection: 'row',
    alignItems: 'center',
    width: '100%',
    maxWidth: 440,
    height: 64,
    borderRadius: 32,
    paddingHorizontal: 4,
    borderWidth: 1,
    boxShadow: ELEVATION.menu,
  },
  glow: { ...StyleSheet.absoluteFill, borderRadius: 32, borderWidth: 2, pointerEvents: 'none' },
});
