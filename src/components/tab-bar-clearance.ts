import { useSegments } from 'expo-router';
import { type DimensionValue, Platform } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { isTabsSegment } from '@/lib/navigation/paths';
import { useWorkspaceModeStore } from '@/stores/workspace-mode-store';
import { useResponsive } from '@/theme/responsive';
import { bottomSafePadding } from '@/theme/safe-area';

// The tab bar floats over the outlet's screens, so each leaves room for it at the end of what it scrolls.

export const FLOATING_TAB_BAR_CLEARANCE = 88;
export const TAB_SCREEN_LIST_PADDING_BOTTOM = 240;
export const TAB_SCREEN_SCROLL_END_PADDING = 24;

export function floatingTabBarClearancePx(screen: {
  isDesktop: boolean;
  firstSegment?: string;
  showFloatingBar?: boolean;
}): number {
  const { isDesktop, firstSegment, showFloatingBar = !isDesktop } = screen;
  return showFloatingBar && isTabsSegment(firstSegment) ? FLOATING_TAB_BAR_CLEARANCE : 0;
}

/** In a browser, what floats over the page takes room that no inset tells of. */
export function tabScreenEndSpacerHeight({ safeBottom, isWeb }: { safeBottom: number; isWeb: boolean }): number {
  return TAB_SCREEN_LIST_PADDING_BOTTOM + Math.max(0, safeBottom) + (isWeb ? FLOATING_TAB_BAR_CLEARANCE : 0);
}

export function tabBarSafePadding(
  bottomInset: number,
  clearance: number,
  extra = 0,
  platform: string = Platform.OS,
): DimensionValue {
  return bottomSafePadding(bottomInset, Math.max(0, clearance) + extra, platform);
}

export function globalToastBottomOffset(clearance: number): number {
  return clearance > 0 ? clearance + 16 : 40;
}

/** On a wide window the side navigation takes the bar's place, except on the road. */
export function useShowsFloatingTabBar(): boolean {
  const { isDesktop } = useResponsive();
  const isField = useWorkspaceModeStore((state) => state.mode === 'field');
  return !isDesktop || isField;
}

/** What the bar takes of the current screen's bottom. */
export function useFloatingTabBarClearance(): number {
  const { isDesktop } = useResponsive();
  const [firstSegment] = useSegments() as string[];
  return floatingTabBarClearancePx({ isDesktop, firstSegment, showFloatingBar: useShowsFloatingTabBar() });
}

export function useTabBarSafePadding(extra = 0, { includeTabBar = true } = {}): DimensionValue {
  const { bottom } = useSafeAreaInsets();
  const clearance = useFloatingTabBarClearance();
  return tabBarSafePadding(bottom, includeTabBar ? clearance : 0, extra);
}
