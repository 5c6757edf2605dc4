import { StyleSheet, View } from 'react-native';
import { Text } from '@/components/base/Text';
import { KIT_RADIUS } from '@/theme/kit-tokens';
import { useThemeColor } from '@/theme/theme-store';

/** How many, in the corner of a button. */
export function CountMark({ count }: { count: number }) {
  const colors = useThemeColor();
  if (count === 0) return null;
  return (
    <View style={[styles.count, { backgroundColor: colors.badgeBackground }]}>
      <Text style={[styles.digits, { color: colors.primaryOnSurface }]}>{count}</Text>
    </View>
  );
}

const styles = StyleSheet.create({
  count: {
    position: 'absolute',
    top: -4,
    right: -4,
    minWidth: 20,
    paddingHorizontal: 4,
    borderRadius: KIT_RADIUS.pill,
  },
  digits: { fontSize: 12, lineHeight: 20, fontWeight: '700', textAlign: 'center' },
});
