/*
 * Shows an icon beside a small label with its value below, both coloured from the current theme.
 */
import { StyleSheet, View } from 'react-native';
import { Icon, type IconName } from '@/components/base/Icon';
import { AppText } from '@/components/base/Text';
import { useThemeColor } from '@/theme/theme-store';

/** One fact about somebody. */
export function InfoRow({ icon, label, value }: { icon: IconName; label: string; value: string }) {
  const colors = useThemeColor();
  return (
    <View style={styles.row}>
      <Icon name={icon} size={20} color={colors.neutral} />
      <View style={styles.words}>
        <AppText variant="sm" weight="bold" uppercase style={{ color: colors.neutral }}>
          {label}
        </AppText>
        <AppText style={{ color: colors.neutralStrong }}>{value}</AppText>
      </View>
    </View>
  );
}

/**
 * The words take the width that the icon leaves. Without `flex: 1` a long value would run past the
 * edge of the row instead of wrapping.
 */
const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  words: { flex: 1, gap: 2 },
});
