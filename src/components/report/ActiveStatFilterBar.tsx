/*
 * Draws a bar with the active filter's label and value in a pill, and a button at the far end that
 * takes the filter off. It keeps no state of its own: the filter belongs to the parent, and the
 * bar stays until the parent stops drawing it.
 */
import { StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { Text } from '@/components/base/Text';
import { OPACITY, TOUCH_TARGET, touchSlop } from '@/theme/interaction';
import { KIT_RADIUS } from '@/theme/kit-tokens';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';
import { useUiDensity } from '@/theme/use-type-scale';

/**
 * Both texts are shown as they come: label "Unpaid" and value "12" give "Unpaid (12)" in the pill,
 * and both are spoken in the group's label.
 */
export interface ActiveStatFilterBarProps {
  label: string;
  value: string;
  onClear: () => void;
}

/** Says which stat card filters the list, and takes the filter off. */
export function ActiveStatFilterBar({ label, value, onClear }: ActiveStatFilterBarProps) {
  const colors = useThemeColor();
  // Large text would leave nothing of the filter's name in one line.
  const wraps = useUiDensity().stackTitleAndPrice;
  return (
    <View
      role="group"
      accessibilityLabel={`Active stat filter: ${label} ${value}`}
      style={[
        styles.bar,
        wraps && styles.wrapped,
        { borderColor: colors.primaryBorder, backgroundColor: colors.primarySoft },
      ]}
    >
      <Icon name="filter" size={16} color={colors.primary} />
      <Text numberOfLines={1} style={[styles.title, { color: colors.neutral }]}>
        Active Stat Filter:
      </Text>
      <View style={[styles.pill, { backgroundColor: colors.surface }]}>
        <Text numberOfLines={1} style={[styles.strong, { color: colors.primary }]}>
          {`${label} (${value})`}
        </Text>
      </View>
      <Pressable
        role="button"
        accessibilityLabel="Clear stat filter"
        hitSlop={touchSlop(FONT_SIZE.lg)}
        onPress={onClear}
        style={({ pressed }) => [styles.clear, pressed && styles.pressed]}
      >
        <Text style={[styles.strong, { color: colors.primary }]}>Clear Filter</Text>
        <Icon name="close" size={14} color={colors.primary} />
      </Pressable>
    </View>
  );
}

/**
 * Missing width is shared out by `flexShrink` times own width. If title and pill are 120 wide each
 * and 30 is missing, the title gives up about 29.997 and the pill 0.003. When the bar wraps, parts
 * move to a next line instead.
 */
const styles = StyleSheet.create({
  bar: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
    minHeight: TOUCH_TARGET,
    paddingHorizontal: 12,
    paddingVertical: 8,
    borderWidth: 1,
    borderRadius: KIT_RADIUS.card,
  },
  wrapped: { flexWrap: 'wrap' },
  // Gives way first, and alone: a pill that is a hair too narrow cuts its figure.
  title: { flexShrink: 10_000, fontSize: FONT_SIZE.sm, fontWeight: '600' },
  pill: { flexShrink: 1, borderRadius: KIT_RADIUS.pill, paddingHorizontal: 8, paddingVertical: 3 },
  strong: { fontSize: FONT_SIZE.sm, fontWeight: '700' },
  clear: { flexDirection: 'row', alignItems: 'center', gap: 4, marginLeft: 'auto' },
  pressed: { opacity: OPACITY.pressedIcon },
});
