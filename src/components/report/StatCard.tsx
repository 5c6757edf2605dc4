/*
 * Draws one figure with its label as a card: a plain view, or a button when the stat has an
 * onPress. Callers go through renderStatCard, which sets the key; StatCard then builds one look
 * and one content and puts both into whichever wrapper applies. Selection is held by the caller,
 * and the card only shows it.
 */
import { type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';
import { Icon, type IconName } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { Text } from '@/components/base/Text';
import { FittedFigure } from '@/components/money/FittedFigure';
import { OPACITY } from '@/theme/interaction';
import { useTextEnlargement } from '@/theme/use-type-scale';
import { useReportScreenStyles } from './report-styles';

/** A figure above a list, which may also filter it. */
export interface ReportStatCard {
  key: string;
  label: string;
  icon?: IconName;
  /** Six hexadecimal digits: a selected card is tinted with it. */
  iconColor: string;
  value: string;
  valueColor?: string;
  /**
   * One line where it is left out.
   */
  labelLines?: number;
  /**
   * Not shown on a compact card.
   */
  meta?: string;
  /** It filters the list now. */
  selected?: boolean;
  onPress?: () => void;
  /**
   * Spoken for the button in place of the label; a card without onPress doesn't use it.
   */
  accessibilityLabel?: string;
}

interface StatCardProps {
  stat: ReportStatCard;
  style?: StyleProp<ViewStyle>;
  compact?: boolean;
}

/** About 7 % of the colour. */
const TINT = '12';
/**
 * Widths before text enlargement: at a factor of 1.5 a compact card asks for 112 × 1.5 = 168.
 */
const LEAST_WIDTH = { compact: 112, normal: 148 };
const SMALLEST = { compact: 0.55, normal: 0.7 };

/**
 * The key comes from the stat, so keys must be unique among the cards of one row.
 */
export function renderStatCard(stat: ReportStatCard, style?: StyleProp<ViewStyle>, compact?: boolean) {
  return <StatCard key={stat.key} stat={stat} style={style} compact={compact} />;
}

function StatCard({ stat, style, compact = false }: StatCardProps) {
  const styles = useReportScreenStyles();
  const { label, icon, iconColor, value, valueColor, labelLines = 1, meta, selected = false, onPress } = stat;
  const enlarged = useTextEnlargement();
  // Comes after valueColor in the figure's styles, so a selected card shows its figure in
  // iconColor even where valueColor is set.
  const accent = selected ? { color: iconColor } : null;
  // Later entries win: selection goes over the base look, and the caller's style over both. The
  // tint is appended to the colour as two alpha digits, "#336699" becoming "#33669912", so a named
  // or three-digit colour would give an invalid background.
  const look: StyleProp<ViewStyle> = [
    styles.statCard,
    compact && styles.statCardCompact,
    { minWidth: (compact ? LEAST_WIDTH.compact : LEAST_WIDTH.normal) * enlarged },
    selected && (compact ? styles.statCardSelectedCompact : styles.statCardSelected),
    selected && { borderColor: iconColor, backgroundColor: iconColor + TINT },
    style,
  ];
  const content = (
    <>
      <View style={[styles.statHeader, compact && styles.statHeaderCompact]}>
        <Text
          numberOfLines={labelLines}
          style={[styles.statLabel, compact && styles.statLabelCompact, accent, selected && own.selectedLabel]}
        >
          {label}
        </Text>
        {icon ? <Icon name={icon} size={14} color={iconColor} /> : null}
      </View>
      <View style={[styles.statBody, compact && styles.statBodyCompact]}>
        <FittedFigure
          text={value}
          smallest={compact ? SMALLEST.compact : SMALLEST.normal}
          style={[
            styles.statValue,
            compact && styles.statValueCompact,
            valueColor ? { color: valueColor } : null,
            accent,
          ]}
        />
        {meta && !compact ? (
          <Text numberOfLines={2} style={styles.statMeta}>
            {meta}
          </Text>
        ) : null}
      </View>
    </>
  );
  if (!onPress) return <View style={look}>{content}</View>;
  return (
    <Pressable
      role="button"
      accessibilityLabel={stat.accessibilityLabel ?? label}
      accessibilityState={{ selected }}
      onPress={onPress}
      style={({ pressed }) => [look, pressed && own.pressed]}
    >
      {content}
    </Pressable>
  );
}

const own = StyleSheet.create({
  selectedLabel: { fontWeight: '700' },
  pressed: { opacity: OPACITY.pressedSelect },
});
