import type { ReactNode } from 'react';
import { StyleSheet } from 'react-native';
import { Text } from '@/components/base/Text';
import { Card } from '@/components/kit';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';

export function SectionCard({ title, children }: { title: string; children: ReactNode }) {
  const colors = useThemeColor();
  return (
    <Card style={styles.card}>
      <Text role="heading" style={[styles.title, { color: colors.neutralStrong }]}>
        {title}
      </Text>
      {children}
    </Card>
  );
}

const styles = StyleSheet.create({
  card: { gap: 12 },
  title: { fontSize: FONT_SIZE.lg, fontWeight: '600' },
});
