/*
 * Collects digits from an on-screen pad and from a real keyboard and reports them one at a time.
 * It doesn't keep the digits: the parent does, and it also supplies the error and the busy state.
 * Keyboard input goes through a hook that calls the same handlers as the pad and returns the key
 * to light up on it.
 */
import { type ReactNode, useEffect, useEffectEvent, useState } from 'react';
import { ActivityIndicator, StyleSheet, View } from 'react-native';
import { PasscodeDots } from '@/components/PasscodeDots';
import { type PasscodeKey, PasscodeKeypad } from '@/components/PasscodeKeypad';
import { playPasscodeKeyClick } from '@/components/passcode-feedback';
import { Text } from '@/components/Text';
import { watchKeyPresses } from '@/platform/key-presses';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';
import { useUiDensity } from '@/theme/use-type-scale';

/** Two lines of text, or a button. */
const STATUS_HEIGHT = 56;

interface PinEntryProps {
  length: number;
  error?: string | null;
  /**
   * Turns off the pad, makes the keyboard hook ignore presses and puts a spinner in the status
   * area.
   */
  isBusy: boolean;
  /** Something else has the person's attention: a real keyboard doesn't type here. */
  isCovered?: boolean;
  onDigit: (digit: string) => void;
  onDelete: () => void;
  /**
   * Called only for Enter on a real keyboard; the pad isn't given it.
   */
  onEnter?: () => void;
  /** Stands below the dots when there is no error and nothing runs. */
  children?: ReactNode;
}

/** Dots, what is wrong or under way, and the pad, for fingers and for real keyboards. Nothing moves when that changes. */
export function PinEntry(props: PinEntryProps) {
  const { length, error, isBusy, isCovered = false, onDigit, onDelete, children } = props;
  const colors = useThemeColor();
  const { spaceScale } = useUiDensity();
  const activeKey = useKeyboardEntry(props, isCovered);
  // The status area shows one thing at a time: the spinner before an error, an error before the
  // children. Its height is fixed and scales with the density, so the pad below stays where it is.
  return (
    <View>
      <PasscodeDots length={length} error={Boolean(error)} style={styles.dots} />
      <View style={[styles.status, { height: STATUS_HEIGHT * spaceScale }]} aria-live="polite">
        {isBusy ? (
          <ActivityIndicator color={colors.primary} accessibilityLabel="Signing in" />
        ) : error ? (
          <Text style={[styles.error, { color: colors.danger }]}>{error}</Text>
        ) : (
          children
        )}
      </View>
      <PasscodeKeypad disabled={isBusy} activeKey={activeKey} onKeyPress={onDigit} onDelete={onDelete} />
    </View>
  );
}

/**
 * Listens while the entry isn't covered, and returns the key held down, or null.
 */
function useKeyboardEntry({ isBusy, onDigit, onDelete, onEnter }: PinEntryProps, isCovered: boolean) {
  const [activeKey, setActiveKey] = useState<PasscodeKey | null>(null);
  // An effect event sees the latest props on each press. The effect can therefore leave the
  // handlers out of its dependencies and doesn't subscribe again on every render.
  const press = useEffectEvent((key: string) => {
    // Stands before everything else, so a press during a sign-in makes no sound, lights no key and
    // changes no digit.
    if (isBusy) return;
    if (isDigit(key)) {
      playPasscodeKeyClick('digit');
      onDigit(key);
      setActiveKey(key);
    } else if (key === 'Backspace') {
      playPasscodeKeyClick('delete');
      onDelete();
      // The pad spells this key in lower case, unlike the keyboard's 'Backspace'.
      setActiveKey('backspace');
    } else if (key === 'Enter') onEnter?.();
  });
  useEffect(() => {
    // When the entry becomes covered, React first runs the cleanup of the old subscription;
    // returning here means no new one is made.
    if (isCovered) return;
    // The watcher's return value serves as the cleanup. Releasing a key, whichever it is, puts out
    // the light.
    return watchKeyPresses({ onDown: (key) => press(key), onUp: () => setActiveKey(null) });
  }, [isCovered]);
  return activeKey;
}

/**
 * The pattern is anchored at both ends, so '7' passes but 'F1' isn't taken for a 1. The type it
 * narrows to lets the key be used as a key of the pad.
 */
const isDigit = (key: string): key is Exclude<PasscodeKey, 'backspace'> => /^\d$/.test(key);

const styles = StyleSheet.create({
  dots: { marginTop: 16, marginBottom: 0 },
  status: { alignItems: 'center', justifyContent: 'center' },
  error: { fontSize: FONT_SIZE.sm, fontWeight: '500', lineHeight: 20, textAlign: 'center' },
});
