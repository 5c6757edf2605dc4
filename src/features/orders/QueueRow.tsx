import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { Pressable } from '@/components/base/Pressable';
import { OrderText } from '@/components/orders/OrderText';
import { useThemeColor } from '@/theme/theme-store';

interface QueueRowProps {
  title: string;
  figure: string;
  /** Each with what stands at its start and at its end. */
  lines: readonly (readonly [string, string?])[];
  accessibilityLabel?: string;
  isSelected: boolean;
  isMuted?: boolean;
  onPress(): void;
  children?: ReactNode;
}

/** An order in a narrow queue: who it is for and how much, with small facts under that. */
export function QueueRow({ title, figure, lines, isSelected, isMuted, children, ...pressable }: QueueRowProps) {
  const colors = useThemeColor();
  const kind = isMuted ? 'note' : 'strong';
  return (
    <Pressable
      {...pressable}
      role="button"
      aria-current={isSelected}
      style={[
        styles.row,
        { borderColor: colors.surfaceBorder },
        isSelected && { backgroundColor: colors.surfaceHighlight },
      ]}
    >
      <View style={styles.line}>
        <OrderText as={kind} numberOfLines={1} style={styles.fill}>
          {title}
        </OrderText>
        <OrderText as={kind}>{figure}</OrderText>
      </View>
      {lines.map(([start, end]) => (
        <View key={start} style={styles.line}>
          <OrderText as="note" style={styles.fill}>
            {start}
          </OrderText>
          <OrderText as="note">{end}</OrderText>
        </View>
      ))}
      {children}
    </Pressable>
  );
}

const styles = StyleSheet.create({
  row: { gap: 4, paddingHorizontal: 16, paddingVertical: 12, borderBottomWidth: 1, outlineOffset: -3 },
  line: { flexDirection: 'row', gap: 8 },
  fill: { flex: 1 },
});
