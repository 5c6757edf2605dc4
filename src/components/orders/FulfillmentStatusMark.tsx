/*
 * Draws an order's fulfilment status as an icon with an optional label, plain or in a tinted pill.
 * The status is resolved to a visual whose colour is either a fixed hex value or a key of the
 * theme, and the pill's tint depends on which it turns out to be.
 */
import { type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Text } from '@/components/base/Text';
import { withTooltip } from '@/components/base/tooltip';
import { FULFILLMENT_VISUALS, fulfillmentStatusLabel, resolveFulfillmentVisualKey } from '@/lib/orders/status-marks';
import { useThemeColor } from '@/theme/theme-store';

export interface FulfillmentStatusMarkProps {
  status?: string | null;
  /** Wins over `status`. */
  statusKey?: string | null;
  label?: string | null;
  compact?: boolean;
  showLabel?: boolean;
  variant?: 'pill' | 'plain';
  style?: StyleProp<ViewStyle>;
}

/**
 * Gives the icon, the hint and a colour ready to draw: hex values pass through, and names are
 * looked up in the current theme.
 */
export function useFulfillmentVisual(status: string | null | undefined) {
  const colors = useThemeColor();
  const { color, ...visual } = FULFILLMENT_VISUALS[resolveFulfillmentVisualKey(status)];
  return { ...visual, color: isFixed(color) ? color : colors[color] };
}

/**
 * The type guard also narrows the other branch, which lets `colors[color]` compile.
 */
const isFixed = (color: string): color is `#${string}` => color.startsWith('#');

export function FulfillmentStatusMark({
  status,
  statusKey,
  label,
  compact = false,
  showLabel = true,
  variant = 'pill',
  style,
}: FulfillmentStatusMarkProps) {
  const colors = useThemeColor();
  const { color, icon, hint } = useFulfillmentVisual(statusKey || status);
  // A label of blanks alone trims to nothing and falls back to the status's own. An empty
  // `statusKey` likewise gives way to `status`.
  const text = label?.trim() || fulfillmentStatusLabel(statusKey || status);
  // Only a six-digit hex can take two more digits as its opacity: #3366ff becomes #3366ff18, about
  // 9%, for the ground and #3366ff30, about 19%, for the border. Other forms get the theme's
  // surface and a full-strength border.
  const isHex = /^#[0-9a-f]{6}$/i.test(color);
  const pill = {
    backgroundColor: isHex ? `${color}18` : colors.surfaceHighlight,
    borderColor: isHex ? `${color}30` : color,
  };
  // The spoken label holds text and hint even when `showLabel` is false, so the icon alone still
  // says its status.
  return (
    <View
      ref={withTooltip(hint)}
      accessible
      role="img"
      accessibilityLabel={`${text}. ${hint}`}
      style={[styles.mark, variant === 'pill' && [styles.pill, pill], style]}
    >
      <Icon name={icon} size={compact ? 13 : 14} color={color} />
      {showLabel ? (
        // The lighter blues can't be read as small text, nor the darker ones at night.
        <Text numberOfLines={1} style={[styles.text, { color: colors.neutralStrong, fontSize: compact ? 11 : 12 }]}>
          {text}
        </Text>
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({
  mark: { flexDirection: 'row', alignItems: 'center', alignSelf: 'flex-start', gap: 4 },
  pill: { borderRadius: 999, borderWidth: 1, paddingHorizontal: 8, paddingVertical: 2 },
  text: { fontWeight: '600' },
});
