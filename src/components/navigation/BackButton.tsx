/*
 * Draws an arrow button that leaves the going back itself to the caller's `onPress`, and fades
 * while it is pressed.
 */
import { StyleSheet } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { OPACITY, touchSlop } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';

const GLYPH = 22;
/**
 * Counts twice, in the style and in the touch area: 22 + 2 * 4 = 30 is the size from which
 * `touchSlop` works out the slop.
 */
const PADDING = 4;

/** Stands before the title of a page that was opened from another. */
export function BackButton({ onPress, label = 'Go back' }: { onPress: () => void; label?: string }) {
  return (
    <Pressable
      role="button"
      accessibilityLabel={label}
      hitSlop={touchSlop(GLYPH + 2 * PADDING)}
      onPress={onPress}
      style={({ pressed }) => [styles.button, pressed && styles.pressed]}
    >
      <Icon name="arrow-back" size={GLYPH} color={useThemeColor().neutralStrong} />
    </Pressable>
  );
}

const styles = StyleSheet.create({
  button: { padding: PADDING },
  pressed: { opacity: OPACITY.pressedIcon },
});
