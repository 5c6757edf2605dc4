import type { ReactNode } from 'react';
import { ScrollView, StyleSheet } from 'react-native';
import { Card } from '@/components/kit/Card';
import { useTabBarSafePadding } from '@/components/navigation/tab-bar-clearance';

/** The detail of a row, on a card that scrolls. */
export function DetailCard({ children }: { children: ReactNode }) {
  const paddingBottom = useTabBarSafePadding(16);
  return (
    <ScrollView
      tabIndex={0}
      keyboardShouldPersistTaps="handled"
      style={styles.fill}
      contentContainerStyle={[styles.page, { paddingBottom }]}
    >
      <Card>{children}</Card>
    </ScrollView>
  );
}

const styles = StyleSheet.create({
  fill: { flex: 1 },
  page: { width: '100%', maxWidth: 760, alignSelf: 'center', padding: 16 },
});
