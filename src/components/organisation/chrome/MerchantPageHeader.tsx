import type { ReactNode } from 'react';
import { type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';
import { Text } from '@/components/base/Text';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';
import { useUiDensity } from '@/theme/use-type-scale';

interface MerchantPageHeaderProps {
  eyebrow?: string;
  title: string;
  subtitle?: string;
  right?: ReactNode;
  style?: StyleProp<ViewStyle>;
}

export function MerchantPageHeader({ eyebrow, title, subtitle, right, style }: MerchantPageHeaderProps) {
  const colors = useThemeColor();
  const wraps = useUiDensity().stackTitleAndPrice;
  return (
    <View style={[styles.row, wraps && styles.wraps, style]}>
      <View style={[styles.texts, wraps ? styles.grown : styles.fill]}>
        {eyebrow ? <Text style={[styles.eyebrow, { color: colors.neutral }]}>{eyebrow}</Text> : null}
        <Text role="heading" aria-level={1} numberOfLines={1} style={[styles.title, { color: colors.neutralStrong }]}>
          {title}
        </Text>
        {subtitle ? <Text style={[styles.subtitle, { color: colors.neutral }]}>{subtitle}</Text> : null}
      </View>
      {right ? <View style={styles.right}>{right}</View> : null}
    </View>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  wraps: { flexWrap: 'wrap' },
  fill: { flex: 1 },
  grown: { flexGrow: 1, maxWidth: '100%' },
  texts: { minWidth: 0, gap: 2 },
  eyebrow: { fontSize: 12, fontWeight: '800', textTransform: 'uppercase', letterSpacing: 0.8 },
  title: { fontSize: 24, fontWeight: '700' },
  subtitle: { fontSize: FONT_SIZE.sm, fontWeight: '400', lineHeight: 20 },
  right: { flexShrink: 0 },
});
