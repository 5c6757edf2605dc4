import { StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { ScreenWrapper } from '@/components/base/ScreenWrapper';
import { AppText } from '@/components/base/Text';
import { useThemeColor } from '@/theme/theme-store';

const WAYS_TO_HELP = [
  'Searchable knowledge base',
  'Video tutorials and guides',
  'FAQs and troubleshooting',
  'Live chat support',
  'Submit support tickets',
  'Feature request submission',
  'Contact sales team',
  'Training resources',
];

export function HelpScreen() {
  const colors = useThemeColor();
  const ink = { color: colors.neutralStrong };
  return (
    <ScreenWrapper scrollable includeTopSafeArea={false} contentContainerStyle={styles.content}>
      <View style={[styles.circle, { backgroundColor: colors.primarySoft }]}>
        <Icon name="help-circle-outline" size={64} color={colors.primary} />
      </View>
      <AppText role="heading" variant="xl" weight="bold" style={ink}>
        Help & Support
      </AppText>
      <View style={[styles.card, { backgroundColor: colors.backgroundStrong }]}>
        {WAYS_TO_HELP.map((way) => (
          <View key={way} style={styles.line}>
            <Icon name="checkmark-circle" size={20} color={colors.success} />
            <AppText style={[styles.words, ink]}>{way}</AppText>
          </View>
        ))}
      </View>
    </ScreenWrapper>
  );
}

const styles = StyleSheet.create({
  content: { alignItems: 'center', gap: 24, paddingHorizontal: 24, paddingTop: 64 },
  circle: { width: 120, height: 120, borderRadius: 60, alignItems: 'center', justifyContent: 'center' },
  card: { width: '100%', maxWidth: 500, gap: 16, padding: 20, borderRadius: 16 },
  line: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  words: { flex: 1 },
});
