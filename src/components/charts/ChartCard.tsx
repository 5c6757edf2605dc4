/*
 * Gives the charts their common frame and their common parts. A component that needs its own size
 * puts onLayout on a View and gets the rounded size back as state after layout. The card paints
 * theme colours around its children, and the empty notice grows to fill whatever card holds it.
 */
import { useState } from 'react';
import { type LayoutChangeEvent, StyleSheet, View, type ViewProps } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Text } from '@/components/base/Text';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';

/** In whole points, 0 by 0 until the first layout. A screen that goes behind another keeps its size. */
export function useMeasuredSize() {
  const [size, setSize] = useState({ width: 0, height: 0 });
  const onLayout = ({ nativeEvent: { layout } }: LayoutChangeEvent) => {
    const [width, height] = [Math.round(layout.width), Math.round(layout.height)];
    // Handing back the known object when nothing changed lets React skip the render, so a layout
    // event can't start a loop of renders. Fractions count for nothing: 359.6 and 360.2 are both
    // 360. A width of 0 is ignored.
    if (width > 0) setSize((known) => (known.width === width && known.height === height ? known : { width, height }));
  };
  return [size, onLayout] as const;
}

export function ChartCard({ fill = false, style, ...props }: ViewProps & { fill?: boolean }) {
  const colors = useThemeColor();
  const look = { backgroundColor: colors.surface, borderColor: colors.surfaceBorder };
  // The caller's style comes last and so wins over the card's own. Props are spread before it, or
  // they would replace the whole array.
  return <View {...props} style={[styles.card, look, fill && styles.grows, style]} />;
}

export function EmptyChart({ label = 'No data for this period' }: { label?: string }) {
  const colors = useThemeColor();
  return (
    <View style={styles.empty}>
      <Icon name="analytics-outline" size={32} color={colors.neutral} />
      <Text style={[styles.emptyLabel, { color: colors.neutral }]}>{label}</Text>
    </View>
  );
}

export const Swatch = ({ color }: { color: string }) => <View style={[styles.swatch, { backgroundColor: color }]} />;

const styles = StyleSheet.create({
  card: { width: '100%', borderWidth: 1, borderRadius: 12, overflow: 'hidden' },
  grows: { flexGrow: 1 },
  empty: { flexGrow: 1, minHeight: 118, alignItems: 'center', justifyContent: 'center', gap: 8, padding: 16 },
  emptyLabel: { fontSize: FONT_SIZE.sm, fontWeight: '400', textAlign: 'center' },
  swatch: { width: 12, height: 12, borderRadius: 3 },
});
