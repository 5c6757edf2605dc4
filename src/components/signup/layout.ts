/*
 * Works out the sign-up's padding, card width and room for columns from the window width.
 */
import { useWindowDimensions } from 'react-native';
import { KIT_WIDE_BREAKPOINT } from '@/theme/kit-tokens';

export const SIGNUP_CARD_MAX_WIDTH = 672;
const DESKTOP_FROM = 1024;

export function useSignupLayout() {
  const { width } = useWindowDimensions();
  const isWide = width >= KIT_WIDE_BREAKPOINT;
  const isDesktop = width >= DESKTOP_FROM;
  const horizontalPadding = isDesktop ? 32 : isWide ? 24 : 16;
  // A wide window of 1100 has a padding of 32, and min(1036, 672) gives 672; below the breakpoint
  // the card fills the window.
  const cardMaxWidth = isWide ? Math.min(width - 2 * horizontalPadding, SIGNUP_CARD_MAX_WIDTH) : width;
  return { width, isWide, isDesktop, horizontalPadding, cardMaxWidth, canShowTwoColumns: isWide };
}
