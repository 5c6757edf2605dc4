/*
 * Lists pairs of a name and a value, one to a row. Numbers are formatted as counts, while strings
 * such as a size or a placeholder appear as they are given.
 */
import { StyleSheet, View } from 'react-native';
import { Text } from '@/components/base/Text';
import { formatCount } from '@/lib/text/count';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';

/** Names on the left, values on the right. */
export function FactList({ facts }: { facts: readonly (readonly [name: string, value: string | number])[] }) {
  const colors = useThemeColor();
  // The name is also the row's key, so names must differ within one list.
  return (
    <View style={styles.list}>
      {facts.map(([name, value]) => (
        <View key={name} style={styles.fact}>
          <Text style={[styles.name, { color: colors.neutral }]}>{name}</Text>
          <Text style={[styles.value, { color: colors.neutralStrong }]}>
            {typeof value === 'number' ? formatCount(value) : value}
          </Text>
        </View>
      ))}
    </View>
  );
}

/**
 * A long value may shrink and wrap at the right edge, and digits of equal width keep the numbers
 * aligned from row to row.
 */
const styles = StyleSheet.create({
  list: { gap: 8 },
  fact: { flexDirection: 'row', justifyContent: 'space-between', gap: 16 },
  name: { fontSize: FONT_SIZE.md, fontWeight: '400' },
  value: {
    fontSize: FONT_SIZE.md,
    fontWeight: '600',
    flexShrink: 1,
    textAlign: 'right',
    fontVariant: ['tabular-nums'],
  },
});
