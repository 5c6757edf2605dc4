/*
 * Draws a button that names the current period and opens a menu of the periods on offer.
 * `intervalMenuItems` turns the options into menu rows, and pressing a row hands its id to
 * `onSelect`. The choice is not remembered here: the checkmark and the text move only when the
 * owner passes new props.
 */
import { type StyleProp, StyleSheet, type ViewStyle } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { Text } from '@/components/base/Text';
import { AnchoredMenu, type AnchoredMenuItem } from '@/components/kit/AnchoredMenu';
import { type IntervalOption, intervalSelectLabel } from '@/lib/dates/interval-select';
import { fieldColors, OPACITY, touchSlop } from '@/theme/interaction';
import { KIT_RADIUS } from '@/theme/kit-tokens';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';

/**
 * Has to equal the id of the custom option, and the one that `useDateRangeSelect` tests for before
 * it opens its dialog.
 */
const CUSTOM = 'custom';
/**
 * Serves both the drawn height and the touch slop, so a change here keeps the two in step.
 */
const HEIGHT = { default: 36, outstanding: 32 };

export interface IntervalSelectProps {
  /**
   * For days of one's own this is the bare `custom`, not the range's full id. An id that matches
   * no option leaves the rows without a checkmark.
   */
  selectedId: string;
  options: readonly IntervalOption[];
  /** Choosing the custom range only says so: the dialog for it is the owner's to open. */
  onSelect: (id: string) => void;
  accessibilityLabel?: string;
  /** In place of the option's label, the chosen dates for example. */
  displayLabel?: string;
  /** "outstanding" is smaller. */
  appearance?: 'default' | 'outstanding';
  style?: StyleProp<ViewStyle>;
}

export function intervalMenuItems(
  options: readonly IntervalOption[],
  selectedId: string,
  onSelect: (id: string) => void,
): AnchoredMenuItem[] {
  return options.flatMap(({ id, label }): AnchoredMenuItem[] => {
    // Being chosen is tested first, so a chosen custom range shows the checkmark and not the
    // calendar. With `today` chosen, `today` gets the checkmark, `custom` the calendar and the
    // others nothing.
    const icon = id === selectedId ? 'checkmark' : id === CUSTOM ? 'calendar-outline' : undefined;
    const item: AnchoredMenuItem = { key: id, label, icon, onPress: () => onSelect(id) };
    // One option can become two rows, hence `flatMap`. The separator goes straight before the
    // custom row, wherever that stands among the options.
    return id === CUSTOM ? [{ key: '__custom_separator', label: '', type: 'separator' }, item] : [item];
  });
}

/** The period of a report. */
export function IntervalSelect({
  selectedId,
  options,
  onSelect,
  accessibilityLabel = 'Date range',
  displayLabel,
  appearance = 'default',
  style,
}: IntervalSelectProps) {
  const colors = useThemeColor();
  const isSmall = appearance === 'outstanding';
  // The caller's `style` comes last and so wins over the states before it. An empty `displayLabel`
  // counts as none, and the option's label is shown.
  return (
    <AnchoredMenu items={intervalMenuItems(options, selectedId, onSelect)} scrollable runSingleItemDirectly={false}>
      {({ triggerRef, open, onPress }) => (
        <Pressable
          ref={triggerRef}
          role="button"
          accessibilityLabel={accessibilityLabel}
          accessibilityState={{ expanded: open }}
          hitSlop={touchSlop(HEIGHT[appearance])}
          onPress={onPress}
          style={({ pressed }) => [
            styles.trigger,
            isSmall && styles.small,
            fieldColors(colors),
            open && { borderColor: colors.primary },
            pressed && styles.pressed,
            style,
          ]}
        >
          <Text numberOfLines={1} style={[styles.text, isSmall && styles.smallText, { color: colors.neutralStrong }]}>
            {displayLabel || intervalSelectLabel(selectedId, options)}
          </Text>
          <Icon name={open ? 'chevron-up' : 'chevron-down'} size={14} color={colors.neutral} />
        </Pressable>
      )}
    </AnchoredMenu>
  );
}

const styles = StyleSheet.create({
  trigger: {
    flexDirection: 'row',
    alignItems: 'center',
    alignSelf: 'flex-start',
    gap: 6,
    minHeight: HEIGHT.default,
    maxWidth: '100%',
    paddingHorizontal: 12,
    paddingVertical: 8,
    borderWidth: 1,
    borderRadius: KIT_RADIUS.pill,
  },
  small: { minHeight: HEIGHT.outstanding, paddingHorizontal: 10, paddingVertical: 6, borderRadius: 10 },
  text: { flexShrink: 1, fontSize: FONT_SIZE.sm, fontWeight: '600' },
  smallText: { fontSize: 13 },
  pressed: { opacity: OPACITY.pressed },
});
