import { type DimensionValue, Platform, StatusBar } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';

export type SafeAreaEdge = 'top' | 'right' | 'bottom' | 'left';
export const SCREEN_SAFE_AREA_EDGES: readonly SafeAreaEdge[] = ['top', 'left', 'right', 'bottom'];

const TOP_FLOOR = 24;
const DEFAULT_TOP_FALLBACK = 12;
const DEFAULT_BOTTOM_MINIMUM = 16;
const ANDROID_BROWSER_TOP_FLOOR = 48;
const FILTER_DOCK_HEADER = 16;
const FILTER_DOCK_FOOTER = 14;

const statusBarHeight = () => StatusBar.currentHeight ?? 0;

/** Some Android devices report no top inset at all: the status bar's height stands in, and a floor for both. */
export function resolveTopSafeInset(top: number, fallback = DEFAULT_TOP_FALLBACK): number {
  if (top > 0) return top;
  return statusBarHeight() || Math.max(fallback, TOP_FLOOR);
}

export function useResolvedTopSafeInset(fallback = DEFAULT_TOP_FALLBACK): number {
  return resolveTopSafeInset(useSafeAreaInsets().top, fallback);
}

/** For a filled bar along the top edge: no floor where there is no status bar, or it would look lopsided. */
export function useTopBarPadding(extra: number): number {
  return (useSafeAreaInsets().top || statusBarHeight()) + extra;
}

/** In a browser the page's own safe-area values can still win, so the padding is a CSS length there. */
const browserPadding = (edge: 'top' | 'bottom', floor: number, extra: number) =>
  `max(${floor}px, calc(env(safe-area-inset-${edge}, 0px) + ${extra}px))` as DimensionValue;

export function topSafePadding(top: number, extra = 0, platform: string = Platform.OS): DimensionValue {
  const padding = (top > 0 ? top : statusBarHeight() || TOP_FLOOR) + extra;
  if (platform !== 'web') return padding;
  const androidBrowser = /android/i.test(globalThis.navigator?.userAgent ?? '');
  return browserPadding('top', Math.max(padding, androidBrowser ? ANDROID_BROWSER_TOP_FLOOR : 0), extra);
}

export function bottomSafePadding(bottom: number, extra = 0, platform: string = Platform.OS): DimensionValue {
  return platform === 'web' ? browserPadding('bottom', bottom + extra, extra) : bottom + extra;
}

export function resolveBottomSafeInset(bottom: number, minimum = DEFAULT_BOTTOM_MINIMUM): number {
  return Math.max(bottom, minimum);
}

export function useResolvedBottomSafeInset(minimum = DEFAULT_BOTTOM_MINIMUM): number {
  return resolveBottomSafeInset(useSafeAreaInsets().bottom, minimum);
}

export function useFilterDockSafePadding() {
  const { top, right, bottom, left } = useSafeAreaInsets();
  return {
    panel: { paddingLeft: left, paddingRight: right },
    header: { paddingTop: FILTER_DOCK_HEADER + resolveTopSafeInset(top) },
    footer: { paddingBottom: FILTER_DOCK_FOOTER + resolveBottomSafeInset(bottom) },
  };
}

export function safeAreaEdgesWithoutTop(edges = SCREEN_SAFE_AREA_EDGES): SafeAreaEdge[] {
  return edges.filter((edge) => edge !== 'top');
}
