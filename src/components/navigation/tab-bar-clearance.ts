import { useSegments } from 'expo-router';
import { type ContextType, createContext, use, useState, useSyncExternalStore } from 'react';
import { type DimensionValue, Platform } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { LayerContext } from '@/components/overlays/layer-context';
import { FLOATING_TAB_BAR_CLEARANCE, floatingTabBarClearancePx } from '@/lib/navigation/tab-bar-clearance';
import { useFullHeight, useIsKeyboardOpen } from '@/platform/screen/keyboard-cover';
import { isInDialog, watchModals } from '@/platform/screen/open-modals';
import { useWorkspaceModeStore } from '@/stores/workspace-mode-store';
import { useIsLowWithoutKeyboard, useResponsive } from '@/theme/responsive';
import { bottomSafePadding } from '@/theme/safe-area';

export {
  FLOATING_TAB_BAR_CLEARANCE,
  globalToastBottomOffset,
  TAB_SCREEN_LIST_PADDING_BOTTOM,
  TAB_SCREEN_SCROLL_END_PADDING,
  tabScreenEndSpacerHeight,
} from '@/lib/navigation/tab-bar-clearance';

export function tabBarSafePadding(
  bottomInset: number,
  clearance: number,
  extra = 0,
  platform: string = Platform.OS,
): DimensionValue {
  return bottomSafePadding(bottomInset, Math.max(0, clearance) + extra, platform);
}

/** On a wide window the side navigation takes the bar's place, except on the road. */
export function useShowsFloatingTabBar(): boolean {
  const { isDesktop } = useResponsive();
  const isField = useWorkspaceModeStore((state) => state.mode === 'field');
  return !isDesktop || isField;
}

/**
 * What an outlet's screen has of the window's height. A keyboard changes nothing: typing doesn't turn over the page. Nor
 * does a window that changes under an open sheet, which may belong to a part of the page that would go.
 */
export function useTabScreenHeight(): number {
  const height = useFullHeight() - (useShowsFloatingTabBar() ? FLOATING_TAB_BAR_CLEARANCE : 0);
  const [held, setHeld] = useState(height);
  const shown = useSyncExternalStore(watchModals, () => (isInDialog() ? held : height));
  if (shown !== held) setHeld(shown);
  return shown;
}

/**
 * What the bar takes of the current screen's bottom. What lies over the page, as a sheet does, covers the bar too, and it
 * makes way for the keyboard.
 */
export function useFloatingTabBarClearance(): number {
  const { isDesktop } = useResponsive();
  const [firstSegment] = useSegments() as string[];
  const isKeyboardOpen = useIsKeyboardOpen();
  const isCovered = isKeyboardOpen || use(LayerContext) !== null;
  const showFloatingBar = useShowsFloatingTabBar() && !isCovered;
  return floatingTabBarClearancePx({ isDesktop, firstSegment, showFloatingBar });
}

/** The layer on which something ends above the bar as a whole, so that nothing in it has to. A sheet opened from there has. */
export const ClearOfTabBarContext = createContext<ContextType<typeof LayerContext> | undefined>(undefined);

export function useTabBarSafePadding(extra = 0, { includeTabBar = true } = {}): DimensionValue {
  const { bottom } = useSafeAreaInsets();
  const clearance = useFloatingTabBarClearance();
  if (use(ClearOfTabBarContext) === use(LayerContext)) return 0;
  return tabBarSafePadding(bottom, includeTabBar ? clearance : 0, extra);
}

/**
 * A low window has no room for rows between a page's head and the tab bar: figures and filters scroll along, and the rows
 * pass behind the bar.
 */
export function useIsLowOverTabBar(): boolean {
  const isLow = useIsLowWithoutKeyboard();
  const hasBar = useShowsFloatingTabBar();
  return isLow && hasBar;
}

/** A list's card ends above the tab bar; where that leaves no room, and without a card, the last row does. */
export function useListEnd({ bare = false } = {}) {
  const endsAboveBar = !useIsLowOverTabBar() && !bare;
  const marginBottom = useTabBarSafePadding(12);
  const paddingBottom = useTabBarSafePadding();
  return endsAboveBar
    ? { card: { marginBottom }, rows: null }
    : { card: { marginBottom: 12 }, rows: { paddingBottom } };
}
