import { ActivityIndicator, StyleSheet, View } from 'react-native';
import { Label } from '@/components/kit/Words';
import { useThemeColor } from '@/theme/theme-store';

export function ProgressLine({ text }: { text: string }) {
  const colors = useThemeColor();
  return (
    <View role="status" style={styles.line}>
      <ActivityIndicator aria-hidden color={colors.primary} />
      <Label style={styles.text}>{text}</Label>
    </View>
  );
}

const styles = StyleSheet.create({
  line: { flexDirection: 'row', alignItems: 'center', gap: 12, minHeight: 48 },
  text: { flex: 1 },
});
