import type { ReactNode } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';
import { useTabBarSafePadding } from '@/components/navigation/tab-bar-clearance';
import { useToastAbove } from '@/components/overlays/use-toast-above';
import { useThemeColor } from '@/theme/theme-store';

/** The next step stays in view while the lines scroll. */
export function WorkPage({ footer, children }: { footer?: ReactNode; children: ReactNode }) {
  const colors = useThemeColor();
  const bar = useToastAbove();
  const paddingBottom = useTabBarSafePadding();
  return (
    <View style={[styles.fill, { backgroundColor: colors.surface, paddingBottom }]}>
      <ScrollView tabIndex={0} keyboardShouldPersistTaps="handled" contentContainerStyle={styles.page}>
        {children}
      </ScrollView>
      {footer ? (
        <View ref={bar} style={[styles.footer, { borderColor: colors.surfaceBorder }]}>
          {footer}
        </View>
      ) : null}
    </View>
  );
}

export const workStyles = StyleSheet.create({
  section: { gap: 8 },
  head: { gap: 4 },
  row: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 8 },
  apart: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', justifyContent: 'space-between', gap: 8 },
  shrink: { flexShrink: 1 },
  fill: { flex: 1 },
});

const styles = StyleSheet.create({
  fill: { flex: 1 },
  page: { gap: 20, padding: 16 },
  footer: { gap: 8, padding: 12, borderTopWidth: 1 },
});
