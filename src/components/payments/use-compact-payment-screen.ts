/*
 * Chooses between a small and a full value for each measure of the payment screens, by the
 * window's size or the caller's wish. It follows the window, so turning or resizing the device
 * recalculates them all.
 */
import { useWindowDimensions } from 'react-native';
import { FONT_SIZE } from '@/theme/type-scale';

export const COMPACT_PAYMENT_MAX_HEIGHT = 700;
export const COMPACT_PAYMENT_MAX_WIDTH = 360;
export const PAYMENT_TABLET_MIN_WIDTH = 768;

/**
 * Either side alone is enough, and the limits themselves are not compact: 360 by 700 is full size,
 * 400 by 699 is compact.
 */
export const isCompactPaymentScreen = (width: number, height: number): boolean =>
  height < COMPACT_PAYMENT_MAX_HEIGHT || width < COMPACT_PAYMENT_MAX_WIDTH;

/** The sizes that all payment screens share, so that they keep the same proportions. */
export function useCompactPaymentScreen(forceCompact = false) {
  const { width, height } = useWindowDimensions();
  const compact = forceCompact || isCompactPaymentScreen(width, height);
  // Can be true together with `compact`, as at 1024 by 690. The small value then wins, and the
  // tablet's factor for the band amount has no effect.
  const isTablet = width >= PAYMENT_TABLET_MIN_WIDTH;
  const size = (small: number, full: number) => (compact ? small : full);
  return {
    compact,
    isTablet,
    windowHeight: height,
    windowWidth: width,
    bandAmountFontSize: FONT_SIZE.xl * size(1, isTablet ? 2 : 1.5),
    tenderTileMinHeight: size(56, 72),
    amountRowMinHeight: size(52, 68),
    inputMinHeight: size(52, 68),
    momoTileMinHeight: size(56, 96),
    momoTileWideMinHeight: size(72, 128),
    momoPhoneMinHeight: size(52, 68),
    momoPromptMinHeight: size(56, 72),
    momoBackMinHeight: size(48, 56),
    resultIconBadgeSize: size(96, 160),
    resultIconSize: size(56, 96),
    resultWaitingRingSize: size(110, 180),
    resultWaitingIconSize: size(56, 88),
    resultAmountFontSize: FONT_SIZE.xl * size(1.25, 2),
    walletNameFontSize: size(FONT_SIZE.lg, FONT_SIZE.xl),
    photoButtonMinHeight: size(52, 64),
    actionButtonMinHeight: size(52, 64),
  };
}

export type CompactPaymentMetrics = ReturnType<typeof useCompactPaymentScreen>;
