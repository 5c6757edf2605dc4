/*
 * Draws a switch whose colour and knob side both follow `value`, and hands the opposite to
 * `onChange` when pressed. It stores nothing, so the knob moves only when the owner renders it
 * with a new value, and then without animation.
 */
import { StyleSheet, View } from 'react-native';
import { Pressable } from '@/components/base/Pressable';
import { OPACITY, touchSlop } from '@/theme/interaction';
import { KIT_RADIUS } from '@/theme/kit-tokens';
import { useThemeColor } from '@/theme/theme-store';

/**
 * The knob and the touch slop derive from it: 24 less the track's padding of 3 above and below
 * leaves a knob of 18.
 */
const HEIGHT = 24;

interface ToggleProps {
  value: boolean;
  onChange: (next: boolean) => void;
  accessibilityLabel: string;
  disabled?: boolean;
}

/** An on/off switch. */
export function Toggle({ value, onChange, accessibilityLabel, disabled = false }: ToggleProps) {
  const colors = useThemeColor();
  return (
    <Pressable
      role="switch"
      accessibilityLabel={accessibilityLabel}
      accessibilityState={{ checked: value, disabled }}
      disabled={disabled}
      hitSlop={touchSlop(HEIGHT)}
      onPress={() => onChange(!value)}
      style={[
        styles.track,
        { backgroundColor: value ? colors.primary : colors.neutralSubtle },
        value && styles.on,
        disabled && styles.disabled,
      ]}
    >
      <View style={[styles.knob, { backgroundColor: colors.primaryOnSurface }]} />
    </Pressable>
  );
}

/**
 * The track is a column, so `alignItems` moves the knob sideways: its left edge goes from 3 to 23,
 * which is 44 less 3 and 18.
 */
const styles = StyleSheet.create({
  track: { width: 44, height: HEIGHT, padding: 3, borderRadius: KIT_RADIUS.pill },
  on: { alignItems: 'flex-end' },
  knob: { width: HEIGHT - 6, height: HEIGHT - 6, borderRadius: KIT_RADIUS.pill },
  disabled: { opacity: OPACITY.disabled },
});
