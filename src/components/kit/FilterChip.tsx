/*
 * Draws a pill-shaped button that shows whether a choice is made. The parent owns the selection: a
 * press only calls the handler, and the colours follow the selected prop. A tone changes the
 * colours of a selected chip only.
 */
import type { ReactNode } from 'react';
import { type StyleProp, StyleSheet, type ViewStyle } from 'react-native';
import { Icon, type IconName } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { Text } from '@/components/base/Text';
import { OPACITY, touchSlop } from '@/theme/interaction';
import { type BadgeTone, KIT_RADIUS, resolveBadgeColors } from '@/theme/kit-tokens';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';

/**
 * Used for the chip's least height and for working out its touch slop, so both change together.
 */
const MIN_HEIGHT = 36;

export interface FilterChipProps {
  label: string;
  /** Where the label alone doesn't say what it belongs to. */
  accessibilityLabel?: string;
  selected?: boolean;
  onPress?: () => void;
  disabled?: boolean;
  /**
   * Comes last in the style list, so it also overrides the pressed and disabled looks.
   */
  style?: StyleProp<ViewStyle>;
  /**
   * Takes precedence over iconName and is drawn as given, so the caller must colour it to suit the
   * selection. An icon chosen by name gets the label's colour.
   */
  icon?: ReactNode;
  iconName?: IconName;
  /** For a choice that warns once it is made. */
  tone?: BadgeTone;
}

export function FilterChip({
  label,
  accessibilityLabel = label,
  selected = false,
  onPress,
  disabled = false,
  style,
  icon,
  iconName,
  tone,
}: FilterChipProps) {
  const colors = useThemeColor();
  // Null for an unselected chip even when a tone is given, so the plain surface colours stay until
  // the choice is made.
  const toned = selected && tone ? resolveBadgeColors(tone, colors) : null;
  // A tone's foreground comes first, then the selected colour, then the neutral one. The tone's
  // foreground also becomes the border further down.
  const foreground = toned?.foreground ?? (selected ? colors.primaryOnSurface : colors.neutral);
  return (
    <Pressable
      role="button"
      accessibilityLabel={accessibilityLabel}
      accessibilityState={{ selected, disabled }}
      disabled={disabled}
      hitSlop={touchSlop(MIN_HEIGHT)}
      onPress={onPress}
      style={({ pressed }) => [
        styles.chip,
        {
          backgroundColor: selected ? colors.primary : colors.surface,
          borderColor: selected ? colors.primary : colors.surfaceBorder,
        },
        toned && { backgroundColor: toned.background, borderColor: toned.foreground },
        pressed && styles.pressed,
        disabled && styles.disabled,
        style,
      ]}
    >
      {icon ?? (iconName ? <Icon name={iconName} size={15} color={foreground} /> : null)}
      <Text style={[styles.label, { color: foreground }]}>{label}</Text>
    </Pressable>
  );
}

const styles = StyleSheet.create({
  chip: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: 5,
    minHeight: MIN_HEIGHT,
    paddingHorizontal: 12,
    paddingVertical: 8,
    borderRadius: KIT_RADIUS.pill,
    borderWidth: 1,
  },
  label: { fontSize: FONT_SIZE.sm, fontWeight: '600' },
  pressed: { opacity: OPACITY.pressed },
  disabled: { opacity: OPACITY.disabled },
});
