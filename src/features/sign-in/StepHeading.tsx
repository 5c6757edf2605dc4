import { StyleSheet, View } from 'react-native';
import { Icon } from '@/components/Icon';
import { Pressable } from '@/components/Pressable';
import { Text } from '@/components/Text';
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
    <View style={styles.heading}>
      {onBack ? (
        <Pressable accessibilityRole="button" accessibilityLabel="Go back" onPress={onBack} style={styles.back}>
          <Icon name="arrow-back" size={24} color={colors.neutralStrong} />
        </Pressable>
      ) : null}
      <Text role="heading" style={[styles.title, align, { color: colors.neutralStrong }]}>
        {title}
      </Text>
      {subtitle ? <Text style={[styles.subtitle, align, { color: colors.neutral }]}>{subtitle}</Text> : null}
    </View>
  );
}

const styles = StyleSheet.create({
  heading: { gap: 6 },
  back: { width: 44, height: 44, marginLeft: -10, alignItems: 'center', justifyContent: 'center' },
  title: { fontSize: FONT_SIZE.xl, fontWeight: '700' },
  subtitle: { fontSize: FONT_SIZE.md, fontWeight: '400', lineHeight: 22 },
  centred: { textAlign: 'center' },
});
