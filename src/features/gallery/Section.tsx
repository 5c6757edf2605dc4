import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { Text } from '@/components/base/Text';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';

export function Section({ title, children }: { title: string; children: ReactNode }) {
  const colors = useThemeColor();
  return (
    <View style={[styles.section, { borderColor: colors.surfaceBorder }]}>
      <Text role="heading" aria-level={2} style={[styles.title, { color: colors.neutralStrong }]}>
        {title}
      </Text>
      {children}
    </View>
  );
}

/** Parts side by side, as many as fit. */
export function Row({ children }: { children: ReactNode }) {
  return <View style={styles.row}>{children}</View>;
}

/** A frame for what fills a whole screen. */
export function Window({ height, children }: { height: number; children: ReactNode }) {
  return <View style={[styles.window, { height, borderColor: useThemeColor().surfaceBorderStrong }]}>{children}</View>;
}

const styles = StyleSheet.create({
  section: { gap: 12, paddingTop: 16, borderTopWidth: 1 },
  title: { fontSize: FONT_SIZE.lg, fontWeight: '700' },
  // Out to the page's edges, so that on a phone it is as wide as a real screen.
  window: { marginHorizontal: -16, borderWidth: 1, overflow: 'hidden' },
  row: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 12 },
});
