/*
 * Gives the Control Centre's components their shared corner sizes, shadow and gradient, all
 * derived from the palette passed in.
 */
import type { ViewStyle } from 'react-native';
import { darkColors, type Palette } from '@/theme/palettes';

/** The corners of the Control Centre. */
export const MERCHANT_RADIUS = { card: 18, panel: 20, button: 999, iconWell: 14, input: 12 } as const;

/** 7 % of the strong neutral. */
const SHADOW_ALPHA = '12';

/**
 * The alpha is two hex digits put after the colour (hex 12 is 18 of 255), so neutralStrong has to
 * be in the form #RRGGBB.
 */
export const merchantSoftShadow = (theme: Palette): ViewStyle => ({
  boxShadow: `0 6px 14px ${theme.neutralStrong}${SHADOW_ALPHA}`,
});

/**
 * Recognises the dark palette by this one colour, so the light palette must not use the same
 * value.
 */
export const isMerchantDark = (theme: Palette): boolean => theme.backgroundSoft === darkColors.backgroundSoft;

/** From left to right. */
export const merchantGradientColors = (theme: Palette, dark: boolean): readonly [string, string] =>
  dark ? [theme.primary, theme.primaryStrong] : [theme.primaryStrong, theme.primary];
