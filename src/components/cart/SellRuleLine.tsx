/*
 * Draws one row with a unit's selling rule in words and a ½ badge for a unit that supports
 * fractions. Two helpers read the same source, and either part is left out by itself when its
 * helper has nothing to say.
 */
import { type StyleProp, StyleSheet, type TextStyle, View, type ViewStyle } from 'react-native';
import { AppText } from '@/components/base/Text';
import { getSellRuleSummary, isPosFractionalQuantitySupported } from '@/lib/cart/sell-quantity';
import type { SellUnit } from '@/lib/cart/unit-quantity';
import { KIT_RADIUS } from '@/theme/kit-tokens';
import { useThemeColor } from '@/theme/theme-store';

interface SellRuleLineProps {
  source: SellUnit | null;
  style?: StyleProp<ViewStyle>;
  textStyle?: StyleProp<TextStyle>;
}

/** The least and the most of a unit, and whether it sells in fractions. */
export function SellRuleLine({ source, style, textStyle }: SellRuleLineProps) {
  const colors = useThemeColor();
  const summary = getSellRuleSummary(source);
  const isFractional = isPosFractionalQuantitySupported(source);
  // A unit without a summary that sells in fractions still gets the row, with the badge alone.
  // With neither, null spares the parent an empty View, which would still take part in its layout
  // and its gaps.
  if (!summary && !isFractional) return null;
  return (
    <View style={[styles.line, style]}>
      {summary ? (
        <AppText variant="sm" numberOfLines={1} style={[{ color: colors.neutral }, textStyle]}>
          {summary}
        </AppText>
      ) : null}
      {isFractional ? (
        <View
          role="img"
          accessibilityLabel="Fractions allowed"
          style={[styles.badge, { backgroundColor: colors.primarySoft }]}
        >
          <AppText variant="sm" weight="semiBold" style={{ color: colors.primary }}>
            ½
          </AppText>
        </View>
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({
  line: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  badge: { paddingHorizontal: 8, borderRadius: KIT_RADIUS.pill },
});
