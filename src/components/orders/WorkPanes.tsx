import type { ReactNode } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';
import { KIT_RADIUS } from '@/components/kit';
import { useTabBarSafePadding } from '@/components/navigation/tab-bar-clearance';
import { useToastAbove } from '@/components/overlays/use-toast-above';
import { PATTERN_B_MASTER_WIDTH } from '@/components/split';
import { useThemeColor } from '@/theme/theme-store';

/** A queue beside the one order that is being worked on. Either may stand alone. */
export function WorkPanes({
  queue,
  work,
  hasTabBar = true,
}: {
  queue?: ReactNode;
  work?: ReactNode;
  hasTabBar?: boolean;
}) {
  const colors = useThemeColor();
  const paddingBottom = useTabBarSafePadding(8, { includeTabBar: hasTabBar });
  const card = [styles.card, { backgroundColor: colors.surface, borderColor: colors.surfaceBorder }];
  return (
    <View style={[styles.panes, { paddingBottom }]}>
      {queue ? <View style={[card, work ? styles.beside : null]}>{queue}</View> : null}
      {work ? <View style={card}>{work}</View> : null}
    </View>
  );
}

/** The next step stays in view while the lines scroll. */
export function WorkPage({ footer, children }: { footer?: ReactNode; children: ReactNode }) {
  const colors = useThemeColor();
  const bar = useToastAbove();
  return (
    <View style={styles.fill}>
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
  row: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 8 },
  apart: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', justifyContent: 'space-between', gap: 8 },
  shrink: { flexShrink: 1 },
  fill: { flex: 1 },
});

const styles = StyleSheet.create({
  panes: { flex: 1, flexDirection: 'row', gap: 12 },
  card: { flex: 1, minWidth: 0, borderWidth: 1, borderRadius: KIT_RADIUS.card, overflow: 'hidden' },
  beside: { maxWidth: PATTERN_B_MASTER_WIDTH },
  fill: { flex: 1 },
  page: { gap: 20, padding: 16 },
  footer: { gap: 8, padding: 12, borderTopWidth: 1 },
});
