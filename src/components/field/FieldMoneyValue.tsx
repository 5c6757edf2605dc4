/*
 * Draws an amount in compact form, and in full for a while after a press. The time of the press is
 * the only state: null means compact, and each new time starts a timer that sets it back to null.
 */
import { useEffect, useState } from 'react';
import type { StyleProp, TextStyle } from 'react-native';
import { Pressable } from '@/components/base/Pressable';
import { FittedFigure } from '@/components/money/FittedFigure';
import { formatCurrency, formatCurrencyCompact } from '@/lib/money';

const FULL_AMOUNT_MS = 5000;
const SMALLEST = 0.6;

interface FieldMoneyValueProps {
  cents: number;
  currencyCode?: string | null;
  accessibilityLabel: string;
  style?: StyleProp<TextStyle>;
}

/** An amount in its short form; a tap shows all of it for a moment. */
export function FieldMoneyValue({ cents, currencyCode, accessibilityLabel, style }: FieldMoneyValueProps) {
  // A time and not a flag, so that a second press changes the value and the full amount stays for
  // another 5000 ms.
  const [fullShownAt, setFullShownAt] = useState<number | null>(null);
  useEffect(() => {
    if (fullShownAt === null) return;
    const timer = setTimeout(() => setFullShownAt(null), FULL_AMOUNT_MS);
    // Stops the older timer before a new one starts, and the last one on unmount.
    return () => clearTimeout(timer);
  }, [fullShownAt]);
  const text = (fullShownAt === null ? formatCurrencyCompact : formatCurrency)(cents, currencyCode);
  return (
    <Pressable
      role="button"
      accessibilityLabel={accessibilityLabel}
      accessibilityHint="Shows the full amount for five seconds"
      onPress={() => setFullShownAt(Date.now())}
    >
      <FittedFigure text={text} smallest={SMALLEST} style={style} />
    </Pressable>
  );
}
