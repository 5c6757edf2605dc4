/*
 * Draws one explanatory row: an icon in a tinted circle, then a title above a neutral description
 * that is cut off after three lines. Colours come from the theme on each render, measures from the
 * style sheet.
 */
import { StyleSheet, View } from 'react-native';
import { Icon, type IconName } from '@/components/base/Icon';
import { RowText } from '@/components/kit/LongList';
import { useThemeColor } from '@/theme/theme-store';

export function FeatureItem({ icon, text, description }: { icon: IconName; text: string; description: string }) {
  const colors = useThemeColor();
  return (
    <View style={styles.row}>
      <View style={[styles.circle, { backgroundColor: colors.primarySoft }]}>
        <Icon name={icon} size={18} color={colors.primary} />
      </View>
      <View style={styles.words}>
        <RowText weight="medium">{text}</RowText>
        <RowText tone="neutral" numberOfLines={3}>
          {description}
        </RowText>
      </View>
    </View>
  );
}

/**
 * The radius is half of 36, which makes the box round; flex keeps the words in the width left
 * beside it.
 */
const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  circle: { width: 36, height: 36, borderRadius: 18, alignItems: 'center', justifyContent: 'center' },
  words: { flex: 1 },
});
