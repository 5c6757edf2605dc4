/*
 * Draws the digit pad of a passcode page and reports each press to the caller, digits through
 * `onKeyPress` and the backspace through `onDelete`. It keeps no state, so the pressed look of a
 * physical key has to come in as `activeKey`. The layout is read from a table of rows, while the
 * size of the keys follows the window on every render, from the hooks for its height and for the
 * layout beside the page.
 */
import { type StyleProp, StyleSheet, useWindowDimensions, View, type ViewStyle } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { AppText } from '@/components/base/Text';
import { OPACITY } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';
import { playPasscodeKeyClick } from './passcode-feedback';
import { useIsKeypadBeside } from './use-is-keypad-beside';

export type PasscodeKey = '0' | '1' | '2' | '3' | '4' | '5' | '6' | '7' | '8' | '9' | 'backspace';

/**
 * The null keeps an empty place as wide as a key, so that 0 stands under 8. Each joined row is
 * also its React key and must stay unique.
 */
const ROWS: readonly (readonly (PasscodeKey | null)[])[] = [
  ['1', '2', '3'],
  ['4', '5', '6'],
  ['7', '8', '9'],
  [null, '0', 'backspace'],
];

interface PasscodeKeypadProps {
  onKeyPress: (digit: string) => void;
  onDelete: () => void;
  disabled?: boolean;
  /** Drawn as if pressed: the key of a physical keyboard that is held down. */
  activeKey?: PasscodeKey | null;
  onDark?: boolean;
  style?: StyleProp<ViewStyle>;
}

/**
 * `light` and `dark` are looked up by the theme's mode, so their names must match its values.
 * `onDark` overrules both.
 */
const KEY_COLORS = {
  light: { fill: '#EEF1F6', border: 'rgba(15, 23, 42, 0.08)', active: '#E2E8F0' },
  dark: { fill: 'rgba(255, 255, 255, 0.12)', border: 'rgba(255, 255, 255, 0.14)', active: 'rgba(255, 255, 255, 0.2)' },
  onDark: {
    fill: 'rgba(226, 232, 240, 0.88)',
    border: 'rgba(255, 255, 255, 0.2)',
    active: 'rgba(203, 213, 225, 0.92)',
  },
} as const;

/** Only types: the caller keeps the digits, and acts on the last one. */
export function PasscodeKeypad({ onKeyPress, onDelete, disabled, activeKey, onDark, style }: PasscodeKeypadProps) {
  const colors = useThemeColor();
  const look = KEY_COLORS[onDark ? 'onDark' : colors.mode];
  const color = onDark ? '#334155' : colors.neutralStrong;
  const { height } = useWindowDimensions();
  const isBeside = useIsKeypadBeside();
  // The layout beside the page goes first, whatever the height. Otherwise a window 667 high gets
  // keys of 60, and one of exactly 680 already gets 72.
  const size = isBeside ? LOW_KEY : height < SMALL_WINDOW ? SMALL_KEY : KEY;
  const round = { width: size, height: size, borderRadius: size / 2 };
  // The tick comes before the callback and catches its own failure, so a device that can't vibrate
  // still gets the key through.
  const press = (key: PasscodeKey) => {
    playPasscodeKeyClick(key === 'backspace' ? 'delete' : 'digit');
    if (key === 'backspace') onDelete();
    else onKeyPress(key);
  };
  return (
    <View style={[styles.pad, isBeside && styles.beside, style]}>
      {ROWS.map((row) => (
        <View key={row.join()} style={styles.row}>
          {row.map((key) =>
            key ? (
              <Pressable
                key={key}
                accessibilityRole="button"
                accessibilityLabel={key === 'backspace' ? 'Delete' : key}
                disabled={disabled}
                onPress={() => press(key)}
                style={({ pressed }) => [
                  styles.key,
                  round,
                  { backgroundColor: key === activeKey ? look.active : look.fill, borderColor: look.border },
                  pressed && styles.pressed,
                ]}
              >
                {key === 'backspace' ? (
                  <Icon name="backspace-outline" size={28} color={color} />
                ) : (
                  <AppText variant="xl" weight="semiBold" style={{ color }}>
                    {key}
                  </AppText>
                )}
              </Pressable>
            ) : (
              <View key="empty" style={round} />
            ),
          )}
        </View>
      ))}
    </View>
  );
}

/**
 * The sizes and styles stand below the component that uses them. That works because they are read
 * only when it renders, after the whole module has run.
 */
const KEY = 72;
/** For small phones, where the last row would lie below the edge. */
const SMALL_KEY = 60;
const SMALL_WINDOW = 680;
/** Fits a phone on its side, too. */
const LOW_KEY = 52;

/**
 * 252 is just three keys of 72 with two gaps of 18, so a larger KEY or gap needs a larger
 * `maxWidth`. Beside the page the pad shrinks to its keys: 3 × 52 + 2 × 18 = 192.
 */
const styles = StyleSheet.create({
  pad: { width: '100%', maxWidth: 252, alignSelf: 'center', gap: 10 },
  beside: { width: 'auto', alignSelf: 'flex-start', gap: 8 },
  row: { flexDirection: 'row', justifyContent: 'center', gap: 18 },
  key: {
    borderWidth: StyleSheet.hairlineWidth,
    alignItems: 'center',
    justifyContent: 'center',
  },
  pressed: { opacity: OPACITY.pressedIcon },
});
