/*
 * Draws a card of labelled facts, the label on the left and the value with an optional second line
 * on the right. The caller decides the order and leaves out facts it doesn't want shown.
 */
import { StyleSheet, View } from 'react-native';
import { Card } from '@/components/kit';
import { RowText, type TextTone } from '@/components/kit/LongList';
import { useThemeColor } from '@/theme/theme-store';

export interface Fact {
  /**
   * Also serves as the React key of the row, so it must be unique within one card.
   */
  label: string;
  value: string;
  /** A second line. */
  more?: string | null;
  /**
   * Colours the value alone; the label and the second line stay neutral.
   */
  tone?: TextTone;
  /** What the person came for. */
  isMain?: boolean;
}

/** What there is to know of one thing, a line each. */
export function FactCard({ facts }: { facts: readonly Fact[] }) {
  // The border sits on top of each row but the first, so three facts get two dividing lines.
  const { surfaceBorder } = useThemeColor();
  return (
    <Card padded={false}>
      {facts.map(({ label, value, more, tone, isMain }, at) => (
        <View key={label} style={[styles.fact, at > 0 && { borderTopWidth: 1, borderColor: surfaceBorder }]}>
          <RowText uppercase tone="neutral" weight="semiBold">
            {label}
          </RowText>
          <View style={styles.values}>
            <RowText
              variant={isMain ? 'xl' : 'md'}
              weight="semiBold"
              tone={tone}
              numberOfLines={2}
              style={styles.value}
            >
              {value}
            </RowText>
            {more ? <RowText tone="neutral">{more}</RowText> : null}
          </View>
        </View>
      ))}
    </Card>
  );
}

const styles = StyleSheet.create({
  fact: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
    gap: 16,
    minHeight: 52,
    paddingHorizontal: 16,
    paddingVertical: 8,
  },
  values: { flex: 1, alignItems: 'flex-end', gap: 2 },
  value: { textAlign: 'right' },
});
