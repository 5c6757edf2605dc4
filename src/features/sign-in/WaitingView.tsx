import { ActivityIndicator, StyleSheet, View } from 'react-native';
import { Text } from '@/components/base/Text';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';

/** In the middle of a screen that has nothing else to show yet. */
export function WaitingView({ text }: { text: string }) {
  const colors = useThemeColor();
  return (
    <View style={styles.waiting}>
      <ActivityIndicator size="large" color={colors.primary} aria-hidden />
      <Text role="status" style={[styles.text, { color: colors.neutral }]}>
        {text}
      </Text>
    </View>
  );
}

const styles = StyleSheet.create({
  waiting: { flexGrow: 1, alignItems: 'center', justifyContent: 'center', gap: 16, padding: 24 },
  text: { fontSize: FONT_SIZE.md, fontWeight: '400', textAlign: 'center' },
});
