import { isTillTabsSegment } from './paths';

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
  return showFloatingBar && isTillTabsSegment(firstSegment) ? FLOATING_TAB_BAR_CLEARANCE : 0;
}

/** In a browser, what floats over the page takes room that no inset tells of. */
export function tabScreenEndSpacerHeight({ safeBottom, isWeb }: { safeBottom: number; isWeb: boolean }): number {
  return TAB_SCREEN_LIST_PADDING_BOTTOM + Math.max(0, safeBottom) + (isWeb ? FLOATING_TAB_BAR_CLEARANCE : 0);
}

export function globalToastBottomOffset(clearance: number): number {
  return clearance > 0 ? clearance + 16 : 40;
}
