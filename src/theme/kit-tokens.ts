/*
 * Holds the measures of the shared controls and forms, and picks palette colours for buttons,
 * badges and banners. Each resolver takes a variant or tone and the current palette, and returns a
 * new plain object; nothing is stored, so a change of theme needs a new call with the new palette.
 */
import type { Palette } from './palettes';

/**
 * A pill's radius is far more than half of any control height here, so its ends come out fully
 * round.
 */
export const KIT_RADIUS = { control: 12, card: 14, inset: 16, sheet: 16, pill: 999 } as const;
export const KIT_CONTROL_HEIGHT = { sm: 36, md: 44, lg: 52 } as const;
/** From this window width on, list and detail stand side by side. */
export const KIT_WIDE_BREAKPOINT = 768;
/**
 * At the breakpoint of 768 this leaves 448 for the detail beside the list.
 */
export const KIT_MASTER_PANE_WIDTH = 320;
export const FORM_SCREEN_DEFAULT_MAX_WIDTH = 640;
export const FORM_MAX_WIDTH = FORM_SCREEN_DEFAULT_MAX_WIDTH;
export const FORM_SCREEN_SETTINGS_MAX_WIDTH = 720;
export const FORM_SCREEN_WIDE_MAX_WIDTH = 880;

/**
 * Derived from the heights, so a new size is added in `KIT_CONTROL_HEIGHT` alone.
 */
export type ControlSize = keyof typeof KIT_CONTROL_HEIGHT;
export type ButtonVariant = 'primary' | 'secondary' | 'outline' | 'ghost' | 'accent' | 'caution' | 'danger';
export type BadgeTone = 'neutral' | 'success' | 'warning' | 'danger' | 'primary';
export type BannerTone = 'info' | 'success' | 'warning' | 'danger';

export interface ButtonColors {
  background: string;
  border: string;
  text: string;
  spinner: string;
}

/**
 * 'caution' and 'danger' differ in weight: the first is red text on a soft ground, the second a
 * filled button. Filled variants take text and spinner from `primaryOnSurface`. 'primary' is
 * handled by `default`, so a new variant without its own case looks primary and the compiler won't
 * complain.
 */
export function resolveButtonColors(variant: ButtonVariant, c: Palette): ButtonColors {
  switch (variant) {
    case 'secondary':
      return { background: c.backgroundSoft, border: c.surfaceBorder, text: c.neutralStrong, spinner: c.primary };
    case 'outline':
      return { background: 'transparent', border: c.primary, text: c.primary, spinner: c.primary };
    case 'ghost':
      return { background: 'transparent', border: 'transparent', text: c.neutral, spinner: c.primary };
    case 'accent':
      return { background: c.brandGoldSoft, border: c.brandGoldBorder, text: c.brandGold, spinner: c.brandGold };
    case 'caution':
      return { background: c.brandRedSoft, border: c.brandRed, text: c.brandRed, spinner: c.brandRed };
    case 'danger':
      return { background: c.danger, border: c.danger, text: c.primaryOnSurface, spinner: c.primaryOnSurface };
    default:
      return { background: c.primary, border: c.primary, text: c.primaryOnSurface, spinner: c.primaryOnSurface };
  }
}

/**
 * 'neutral' has no case of its own and lands in `default`.
 */
export function resolveBadgeColors(tone: BadgeTone, c: Palette): { background: string; foreground: string } {
  switch (tone) {
    case 'success':
      return { background: c.successSurface, foreground: c.success };
    case 'warning':
      // `warning` itself can't be read on its surface in the light.
      return { background: c.warningSurface, foreground: c.warningStrong };
    case 'danger':
      return { background: c.dangerSurface, foreground: c.danger };
    case 'primary':
      return { background: c.primarySoft, foreground: c.primary };
    default:
      return { background: c.surfaceMuted, foreground: c.neutral };
  }
}

export interface BannerColors {
  background: string;
  border: string;
  foreground: string;
  icon: string;
}

export function resolveBannerColors(tone: BannerTone, c: Palette): BannerColors {
  // Text has the same colour in every tone; surface, border and icon carry the meaning. So
  // 'warning' can use the plain colour for its icon, where the badge needs the stronger one for
  // words.
  const foreground = c.neutralStrong;
  switch (tone) {
    case 'success':
      return { background: c.successSurface, border: c.brandGreenBorder, foreground, icon: c.success };
    case 'warning':
      return { background: c.warningSurface, border: c.warning, foreground, icon: c.warning };
    case 'danger':
      return { background: c.dangerSurface, border: c.brandRedBorder, foreground, icon: c.danger };
    default:
      return { background: c.surfaceAccent, border: c.primaryBorder, foreground, icon: c.primary };
  }
}
