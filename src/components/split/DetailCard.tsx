/*
 * Frames a detail in a centred column at most 760 wide. DetailCard scrolls its content as a whole
 * and can keep a footer in view below it; DetailFrame leaves the scrolling to its children and
 * gives them a card that fills the height there is. Both keep their distance from the tab bar
 * through padding at the bottom.
 */
import type { ReactNode } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';
import { Card } from '@/components/kit/Card';
import { useTabBarSafePadding } from '@/components/navigation/tab-bar-clearance';
import { useToastAbove } from '@/components/overlays/use-toast-above';
import { useThemeColor } from '@/theme/theme-store';

interface DetailCardProps {
  children: ReactNode;
  /** Stays in view under the card: a `FootRow`. */
  footer?: ReactNode;
}

/** The detail of a row, on a card that scrolls. */
export function DetailCard({ children, footer }: DetailCardProps) {
  const colors = useThemeColor();
  const bar = useToastAbove();
  // Goes to whichever part stands lowest: the footer if there is one, otherwise the end of the
  // scrolled content. Given to both, the gap would show twice.
  const clearance = useTabBarSafePadding(footer ? 12 : 16);
  return (
    <View style={styles.fill}>
      <ScrollView
        tabIndex={0}
        keyboardShouldPersistTaps="handled"
        style={styles.fill}
        contentContainerStyle={[styles.page, !footer && { paddingBottom: clearance }]}
      >
        <Card>{children}</Card>
      </ScrollView>
      {footer ? (
        <View
          ref={bar}
          style={[
            styles.footer,
            { paddingBottom: clearance, backgroundColor: colors.surface, borderColor: colors.surfaceBorder },
          ]}
        >
          {footer}
        </View>
      ) : null}
    </View>
  );
}

/** The same for a detail that has lists of its own, which scroll in it. */
export function DetailFrame({ children }: { children: ReactNode }) {
  const paddingBottom = useTabBarSafePadding(16);
  return (
    <View style={[styles.fill, styles.page, { paddingBottom }]}>
      <Card padded={false} style={[styles.fill, styles.cut]}>
        {children}
      </Card>
    </View>
  );
}

/**
 * The cut style keeps lists that scroll inside DetailFrame from showing past the card's corners.
 */
const styles = StyleSheet.create({
  fill: { flex: 1 },
  page: { width: '100%', maxWidth: 760, alignSelf: 'center', padding: 16 },
  cut: { overflow: 'hidden' },
  footer: { paddingTop: 12, paddingHorizontal: 16, borderTopWidth: 1 },
});
