/*
 * Chooses between the full and the short form of an amount by comparing the width of the full text
 * with the room there is. The caller must draw the returned probe inside the limiting box.
 */
import type { ReactElement } from 'react';
import { type StyleProp, StyleSheet, type TextStyle } from 'react-native';
import { useTextProbe } from '@/components/base/use-text-probe';
import { estimateMoneyTextWidth, moneyCompactCandidate, pickFittingMoneyDisplay } from '@/lib/money/fitting-money';

const DEFAULT_FONT_SIZE = 15;

export interface FittingMoney {
  shown: string;
  showingCompact: boolean;
  /** Goes inside the box whose width limits the amount. */
  probe: ReactElement | null;
}

/** An amount in full where it fits, else in its short form. */
export function useFittingMoney(
  full: string,
  compact: string | null | undefined,
  style?: StyleProp<TextStyle>,
): FittingMoney {
  const { available, measured, probe } = useTextProbe(full, style);
  // Nothing shorter to offer, so no measuring is needed. The hook above still runs first, as React
  // wants the same hooks at each render.
  if (moneyCompactCandidate(full, compact) === full) return { shown: full, showingCompact: false, probe: null };

  const fontSize = StyleSheet.flatten(style)?.fontSize;
  const estimate = estimateMoneyTextWidth(full, fontSize && fontSize > 0 ? fontSize : DEFAULT_FONT_SIZE);
  // A measured width of 0 gives way to the estimate.
  const shown = pickFittingMoneyDisplay(full, compact, measured || estimate, available);
  return { shown, showingCompact: shown !== full, probe };
}
