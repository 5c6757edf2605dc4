import { useWindowDimensions } from 'react-native';
import { useFullHeight } from '@/platform/screen/keyboard-cover';
import { FONT_SIZE } from './type-scale';

export type DeviceType = 'mobile' | 'tablet' | 'desktop';

const TABLET_FROM = 768;
const DESKTOP_FROM = 1024;
const MAX_CONTENT_WIDTH = 1440;

const COLUMNS: Record<DeviceType, number> = { mobile: 2, tablet: 3, desktop: 4 };
const GRID_GAP: Record<DeviceType, number> = { mobile: 8, tablet: 12, desktop: 16 };
const SPACING = { xs: 3, sm: 6, md: 12, lg: 18, xl: 24 };
const DESKTOP_SPACING = { xs: 4, sm: 8, md: 16, lg: 24, xl: 32 };
const ROLE_SIZES = { small: FONT_SIZE.sm, normal: FONT_SIZE.md, large: FONT_SIZE.lg, title: FONT_SIZE.xl };

function deviceTypeOfWidth(width: number): DeviceType {
  if (width >= DESKTOP_FROM) return 'desktop';
  return width >= TABLET_FROM ? 'tablet' : 'mobile';
}

export function useResponsive() {
  const { width, height } = useWindowDimensions();
  const deviceType = deviceTypeOfWidth(width);
  return {
    width,
    height,
    deviceType,
    isMobile: deviceType === 'mobile',
    isTablet: deviceType === 'tablet',
    isDesktop: deviceType === 'desktop',
    columns: COLUMNS[deviceType],
    gridGap: GRID_GAP[deviceType],
    fontSize: ROLE_SIZES,
    spacing: deviceType === 'desktop' ? DESKTOP_SPACING : SPACING,
  };
}

/** The value for this window's device class; a class without a value of its own takes the mobile one. */
export function useResponsiveValue<T>(values: { mobile: T; tablet?: T; desktop?: T }): T {
  const { deviceType } = useResponsive();
  return values[deviceType] ?? values.mobile;
}

export function useResponsiveColumns(overrides: Partial<Record<DeviceType, number>> = {}): number {
  const { deviceType } = useResponsive();
  return overrides[deviceType] ?? COLUMNS[deviceType];
}

export function useMinWidth(minWidth: number): boolean {
  return useWindowDimensions().width >= minWidth;
}

export function useMaxContentWidth(): number {
  const { width, isDesktop } = useResponsive();
  return isDesktop ? Math.min(width, MAX_CONTENT_WIDTH) : width;
}

/** A phone on its side, a page that is much enlarged, an open keyboard: what stays in view leaves the rest a slit. */
export const useIsLowWindow = (): boolean => useWindowDimensions().height < 500;

/** A keyboard changes nothing: what moved as it comes or goes would close the menu that was just opened in it. */
export const useIsLowWithoutKeyboard = (): boolean => useFullHeight() < 500;

/** A laptop's, say: what stands beside or below a list takes its room. */
export const useIsShortWindow = (): boolean => useWindowDimensions().height < 900;

/** Explanatory copy for windows with room for it. */
export function pageContextCopy(text: unknown, show: boolean): string | undefined {
  const trimmed = String(text ?? '').trim();
  return show && trimmed ? trimmed : undefined;
}
