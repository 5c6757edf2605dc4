/*
 * Draws the drawer's utility actions as buttons and reports the pressed one by its key. Without
 * `compact` they share one row and carry labels; with it they are icons alone, stacked in a tall
 * window and two to a line in a short one. A single key in state says whose tooltip is open, so
 * two never show together. A long press sets that key, as does hovering over a labelled button,
 * and letting go or leaving clears it.
 */
import { useState } from 'react';
import { ActivityIndicator, StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { Text } from '@/components/base/Text';
import { rowHighlight, TOUCH_TARGET } from '@/theme/interaction';
import { KIT_RADIUS } from '@/theme/kit-tokens';
import { useIsShortWindow } from '@/theme/responsive';
import { useThemeColor } from '@/theme/theme-store';
import type { UtilityOption } from './drawer-option';
import { iconForm } from './NavIcon';

interface UtilityButtonsProps {
  options: readonly UtilityOption[];
  compact: boolean;
  onSelect: (key: string) => void;
}

export function UtilityButtons({ options, compact, onSelect }: UtilityButtonsProps) {
  const colors = useThemeColor();
  const isShort = useIsShortWindow();
  const [tooltipKey, setTooltipKey] = useState<string | null>(null);
  // Clears the tooltip only while it still belongs to this button. If the pointer goes from A to B
  // and B's hover-in lands first, A's late hover-out finds B's key and leaves it.
  const hideTooltip = (key: string) => setTooltipKey((shown) => (shown === key ? null : shown));
  const colorOf = ({ key, destructive }: UtilityOption) => {
    // Asked before `destructive`, so this entry is lit while the dark theme is on and otherwise
    // takes the usual colours.
    if (key === 'dark-mode' && colors.mode === 'dark') return colors.primary;
    return destructive ? colors.danger : colors.neutralStrong;
  };
  // Looked up on each render, so the text follows the option's present label, and a key whose
  // option has gone shows nothing.
  const tooltip = options.find(({ key }) => key === tooltipKey);
  // A false style is ignored, which leaves the View's default column for compact buttons in a tall
  // window. The tooltip beside that stack counts rows by the option's index: the third icon, index
  // 2, puts it two `TOUCH_TARGET`s down.
  return (
    <View style={(!compact || isShort) && [styles.row, compact && styles.pairs]}>
      {options.map((option) => (
        <Pressable
          key={option.key}
          role="button"
          accessibilityLabel={option.label}
          accessibilityHint={option.description}
          delayLongPress={250}
          onPress={() => onSelect(option.key)}
          onLongPress={() => setTooltipKey(option.key)}
          // An icon alone is named under the pointer like any other.
          onHoverIn={compact ? undefined : () => setTooltipKey(option.key)}
          onPressOut={() => hideTooltip(option.key)}
          onHoverOut={() => hideTooltip(option.key)}
          style={({ pressed, hovered }) => [
            styles.button,
            compact ? isShort && styles.half : styles.share,
            (pressed || hovered) && rowHighlight(colors),
          ]}
        >
          {option.isLoading ? (
            <ActivityIndicator aria-hidden size={18} color={colors.primary} />
          ) : (
            <Icon name={iconForm(option.icon, 'filled')} size={18} color={colorOf(option)} />
          )}
          {compact ? null : (
            <Text numberOfLines={1} style={[styles.text, { color: colors.neutral }]}>
              {option.label}
            </Text>
          )}
        </Pressable>
      ))}
      {tooltip ? (
        <View
          aria-hidden
          style={[
            styles.tooltipPlace,
            compact ? [styles.beside, { top: options.indexOf(tooltip) * TOUCH_TARGET }] : styles.above,
          ]}
        >
          <Text style={[styles.text, styles.tooltip, { backgroundColor: colors.neutralStrong, color: colors.surface }]}>
            {[tooltip.label, tooltip.description].filter(Boolean).join(': ')}
          </Text>
        </View>
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row' },
  button: { minHeight: TOUCH_TARGET, alignItems: 'center', justifyContent: 'center', borderRadius: KIT_RADIUS.control },
  // Two beside each other leave the menu above them room for two more entries.
  pairs: { flexWrap: 'wrap', marginHorizontal: -8 },
  half: { width: '50%' },
  share: { flex: 1, gap: 2, paddingVertical: 4 },
  text: { fontSize: 12, fontWeight: '500' },
  tooltipPlace: { position: 'absolute', pointerEvents: 'none', justifyContent: 'center' },
  beside: { left: 72, width: 240, height: TOUCH_TARGET, alignItems: 'flex-start' },
  above: { left: 0, right: 0, bottom: '100%', alignItems: 'center', paddingBottom: 4 },
  tooltip: { paddingHorizontal: 8, paddingVertical: 4, borderRadius: 8, overflow: 'hidden' },
});
