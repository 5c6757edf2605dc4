import { StyleSheet, View } from 'react-native';
import { FocusedHeading } from '@/components/base/FocusedHeading';
import { Text } from '@/components/base/Text';
import { BackButton } from '@/components/navigation/BackButton';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';

interface StepHeadingProps {
  title: string;
  subtitle?: string;
  onBack?: () => void;
  centred?: boolean;
}

export function StepHeading({ title, subtitle, onBack, centred }: StepHeadingProps) {
  const colors = useThemeColor();
  const align = centred && styles.centred;
  return (
    <View style={styles.row}>
      {onBack ? <BackButton onPress={onBack} /> : null}
      <View style={styles.texts}>
        <FocusedHeading level={1}>
          <Text style={[styles.title, align, { color: colors.neutralStrong }]}>{title}</Text>
        </FocusedHeading>
        {subtitle ? <Text style={[styles.subtitle, align, { color: colors.neutral }]}>{subtitle}</Text> : null}
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'flex-start', gap: 12 },
  texts: { flex: 1, gap: 6 },
  title: { fontSize: FONT_SIZE.xl, fontWeight: '700' },
  subtitle: { fontSize: FONT_SIZE.md, fontWeight: '400', lineHeight: 22 },
  centred: { textAlign: 'center' },
});
