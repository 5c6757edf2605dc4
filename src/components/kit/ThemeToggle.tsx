/*
 * Flips the stored theme and slides a knob to match. A press only calls the store's `toggleTheme`;
 * the new mode comes back through the subscription, and an effect springs one animated value
 * towards 0 for light or 1 for dark. The track's colour, the knob's colour and its offset are all
 * interpolated from that value and move together, while the icon changes at once with the mode.
 */
import { useEffect, useState } from 'react';
import { Animated, StyleSheet } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { OPACITY } from '@/theme/interaction';
import { useThemeStore } from '@/theme/theme-store';

/**
 * The track's 52, less 2 of padding at each side and the knob's 24, leaves 24. It has to change
 * along with those sizes.
 */
const TRAVEL = 24;

/** Colours on the way from light to dark. */
const NORMAL = { track: ['#E5E7EB', '#374151'], knob: ['#FFFFFF', '#1F2937'], sun: '#F59E0B' };
/**
 * Partly transparent, so that the band shows through.
 */
const ON_DARK = {
  track: ['rgba(148, 163, 184, 0.28)', 'rgba(30, 41, 59, 0.7)'],
  knob: ['rgba(241, 245, 249, 0.85)', 'rgba(15, 23, 42, 0.9)'],
  sun: '#D97706',
};
const MOON = '#FBBF24';

/** `onDark`: it stands on a dark band, whatever the theme. */
export function ThemeToggle({ onDark = false }: { onDark?: boolean }) {
  const isDark = useThemeStore((state) => state.mode === 'dark');
  const toggleTheme = useThemeStore((state) => state.toggleTheme);
  // Made once and kept across renders. It starts at the current mode, so the knob doesn't slide
  // when it first appears.
  const [position] = useState(() => new Animated.Value(isDark ? 1 : 0));

  // Follows the stored mode, so that a change made elsewhere moves it too.
  useEffect(() => {
    // The same value drives background colours as well as the transform, hence no native driver.
    Animated.spring(position, {
      toValue: isDark ? 1 : 0,
      mass: 1,
      damping: 15,
      stiffness: 120,
      useNativeDriver: false,
    }).start();
  }, [isDark, position]);

  const look = onDark ? ON_DARK : NORMAL;
  // Halfway, at 0.5, the knob stands at 12. The spring is underdamped and the range isn't clamped,
  // so the knob swings slightly past its end before it settles.
  const along = (outputRange: string[] | number[]) => position.interpolate({ inputRange: [0, 1], outputRange });
  return (
    <Pressable
      role="switch"
      accessibilityLabel="Dark theme"
      accessibilityState={{ checked: isDark }}
      onPress={toggleTheme}
      style={({ pressed }) => [styles.target, pressed && styles.pressed]}
    >
      <Animated.View style={[styles.track, onDark && styles.bordered, { backgroundColor: along(look.track) }]}>
        <Animated.View
          style={[
            styles.knob,
            onDark && styles.faintKnob,
            { backgroundColor: along(look.knob), transform: [{ translateX: along([0, TRAVEL]) }] },
          ]}
        >
          <Icon name={isDark ? 'moon' : 'sunny'} size={14} color={isDark ? MOON : look.sun} />
        </Animated.View>
      </Animated.View>
    </Pressable>
  );
}

const styles = StyleSheet.create({
  target: { padding: 8, borderRadius: 22 },
  pressed: { opacity: OPACITY.pressedSwitch },
  track: { width: 52, height: 28, borderRadius: 14, padding: 2 },
  bordered: { borderWidth: StyleSheet.hairlineWidth, borderColor: 'rgba(148, 163, 184, 0.28)' },
  knob: {
    width: 24,
    height: 24,
    borderRadius: 12,
    alignItems: 'center',
    justifyContent: 'center',
    boxShadow: '0 1px 1.41px rgba(0, 0, 0, 0.2)',
  },
  faintKnob: { boxShadow: '0 1px 1.41px rgba(0, 0, 0, 0.12)' },
});
