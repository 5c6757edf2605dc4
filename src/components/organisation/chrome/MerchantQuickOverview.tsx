/*
 * Shows a heading and a wrapping grid of figures, each with an icon, a label and a line of detail.
 * The parent hands over finished texts and colours; nothing is calculated or formatted here. A
 * metric with an onPress becomes a button, and one without is plain content, both built from the
 * same inner part.
 */
import { type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';
import { Icon, type IconName } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { Text } from '@/components/base/Text';
import { OPACITY } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';
import { isMerchantDark, MERCHANT_RADIUS } from './tokens';

export interface MerchantMetric {
  /**
   * Has to be unique within the list, as React tells the cards apart by it.
   */
  key: string;
  label: string;
  value: string;
  sublabel: string;
  icon: IconName;
  iconColor: string;
  /**
   * The parent gives both well colours and the card picks one by theme, while iconColor stays the
   * same and so has to be readable on either.
   */
  iconBgLight: string;
  iconBgDark: string;
  onPress?: () => void;
}

interface MerchantQuickOverviewProps {
  metrics: readonly MerchantMetric[];
  /** Otherwise the cards share their row. */
  cardWidth?: number;
  style?: StyleProp<ViewStyle>;
}

export function MerchantQuickOverview({ metrics, cardWidth, style }: MerchantQuickOverviewProps) {
  const { neutralStrong } = useThemeColor();
  return (
    <View style={[styles.section, style]}>
      <Text role="heading" aria-level={2} style={[styles.heading, { color: neutralStrong }]}>
        Quick overview
      </Text>
      <View style={styles.grid}>
        {metrics.map((metric) => (
          <MetricCard key={metric.key} metric={metric} width={cardWidth} />
        ))}
      </View>
    </View>
  );
}

function MetricCard({ metric, width }: { metric: MerchantMetric; width?: number }) {
  const theme = useThemeColor();
  const { label, value, sublabel, icon, iconColor, iconBgLight, iconBgDark, onPress } = metric;
  // A given width fixes the card. Otherwise cards start at 150 and grow to fill the row: with gaps
  // of 12, two fit from 312 (150 + 12 + 150) and three from 474; below 312 they stand one under
  // another.
  const card = [
    styles.card,
    width === undefined ? styles.sharing : { width },
    { backgroundColor: theme.surface, borderColor: theme.surfaceBorder },
  ];
  // Read aloud in place of the separate texts, label first: "Orders" with "12" gives "Orders: 12".
  const spoken = `${label}: ${value}`;
  const content = (
    <>
      <View style={[styles.well, { backgroundColor: isMerchantDark(theme) ? iconBgDark : iconBgLight }]}>
        <Icon name={icon} size={22} color={iconColor} />
      </View>
      <View style={styles.texts}>
        <Text numberOfLines={1} style={[styles.value, { color: theme.neutralStrong }]}>
          {value}
        </Text>
        <Text numberOfLines={1} style={[styles.label, { color: theme.neutralStrong }]}>
          {label}
        </Text>
        <Text numberOfLines={2} style={[styles.sublabel, { color: theme.neutral }]}>
          {sublabel}
        </Text>
      </View>
    </>
  );
  // Without an action the card must not announce itself as a button. It is a heading of level 3,
  // below the section's own level 2, so a screen reader can step from figure to figure.
  if (!onPress) {
    return (
      <View role="heading" aria-level={3} aria-label={spoken} style={card}>
        {content}
      </View>
    );
  }
  // The card's styles go in as a nested array, which React Native flattens; the pressed opacity
  // comes last.
  return (
    <Pressable
      role="button"
      accessibilityLabel={spoken}
      onPress={onPress}
      style={({ pressed }) => [card, pressed && styles.pressed]}
    >
      {content}
    </Pressable>
  );
}

const styles = StyleSheet.create({
  section: { gap: 10 },
  heading: { fontSize: FONT_SIZE.md, fontWeight: '700' },
  grid: { flexDirection: 'row', flexWrap: 'wrap', gap: 12 },
  card: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    padding: 14,
    borderWidth: 1,
    borderRadius: MERCHANT_RADIUS.card,
  },
  sharing: { flexGrow: 1, flexBasis: 150, minWidth: 150 },
  well: { width: 44, height: 44, borderRadius: 22, alignItems: 'center', justifyContent: 'center' },
  texts: { flex: 1, minWidth: 0 },
  value: { fontSize: 22, fontWeight: '800', fontVariant: ['tabular-nums'] },
  label: { fontSize: FONT_SIZE.sm, fontWeight: '600' },
  sublabel: { fontSize: 12, fontWeight: '400' },
  pressed: { opacity: OPACITY.pressedCard },
});
