import { type ReactNode, type RefObject, useEffectEvent, useLayoutEffect, useRef, useState } from 'react';
import { ActivityIndicator, StyleSheet, View } from 'react-native';
import { Text } from '@/components/base/Text';
import { TextInput } from '@/components/base/TextInput';
import { PressGround } from '@/components/base/use-meant-press';
import { PasscodeDots } from '@/components/passcode/PasscodeDots';
import { type PasscodeKey, PasscodeKeypad } from '@/components/passcode/PasscodeKeypad';
import { playPasscodeKeyClick } from '@/components/passcode/passcode-feedback';
import { useIsKeypadBeside } from '@/components/passcode/use-is-keypad-beside';
import { digitsOnlyPasscode, PASSCODE_LENGTH } from '@/lib/access/passcode-rules';
import { focusInPlace } from '@/platform/screen/focus';
import { watchKeyPresses } from '@/platform/screen/key-presses';
import { typedByHand } from '@/platform/screen/shortcut-keys';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';
import { useUiDensity } from '@/theme/use-type-scale';

/** Two lines of text, or a button. */
const STATUS_HEIGHT = 56;

interface PasscodeEntryProps {
  digits: string;
  error?: string | null;
  isBusy: boolean;
  /** Never gets more digits than a passcode has, nor a whole one that a scanner typed, and isn't called while busy. */
  onChange: (digits: string) => void;
  /** Enter on a real keyboard. */
  onSubmit?: () => void;
  /** Stands below the dots while nothing is wrong and nothing runs: a text, or a control. */
  hint?: ReactNode;
  /** Stands beside the spinner: a way out of a long wait. */
  whileBusy?: ReactNode;
  /** In a dialog, whose first button would otherwise get the focus and be pressed by Enter. */
  takesFocus?: boolean;
  /** Something else has the person's attention: a real keyboard doesn't type here. */
  isCovered?: boolean;
  /** Draws the rest of the page around the dots: in a low window the pad stands beside all of it. */
  children?: (entry: ReactNode) => ReactNode;
}

/** Dots, what is wrong or under way, and the pad, for fingers and for real keyboards. Nothing moves when that changes. */
export function PasscodeEntry(props: PasscodeEntryProps) {
  const { error, isBusy, takesFocus = false, isCovered = false, children = (alone) => alone } = props;
  const isBeside = useIsKeypadBeside();
  const { spaceScale } = useUiDensity();
  const entry = useRef<View>(null);
  const field = useRef<TextInput>(null);
  const { digits, change, submit } = useTypedDigits(props);

  const press = (key: string) => {
    focusInPlace(field.current);
    change(key === 'backspace' ? digits.slice(0, -1) : digits + key);
  };
  const activeKey = useKeyboard(entry, { isOff: isBusy || isCovered, press, onSubmit: submit });

  const pad = (
    <PressGround value="byHeart">
      <PasscodeKeypad disabled={isBusy} activeKey={activeKey} onKeyPress={press} onDelete={() => press('backspace')} />
    </PressGround>
  );
  const column = (
    <View style={styles.entry}>
      {/* First: a dialog that opens over another one gives the focus to the first that can take it. */}
      {takesFocus ? (
        <TextInput
          ref={field}
          autoFocus
          accessibilityLabel="Passcode"
          value={digits}
          onChangeText={change}
          onSubmitEditing={submit}
          secureTextEntry
          autoComplete="off"
          inputMode="none"
          showSoftInputOnFocus={false}
          blurOnSubmit={false}
          style={styles.field}
        />
      ) : null}
      <PasscodeDots
        length={digits.length}
        error={Boolean(error)}
        style={[styles.dots, isBeside && styles.dotsBeside]}
      />
      <View style={[styles.status, { minHeight: STATUS_HEIGHT * spaceScale }]} aria-live="polite">
        <Status {...props} />
      </View>
      {isBeside ? null : pad}
    </View>
  );

  return (
    <View ref={entry} style={[styles.entry, isBeside && styles.beside]}>
      <View style={isBeside && styles.rest}>{children(column)}</View>
      {isBeside ? pad : null}
    </View>
  );
}

/**
 * The last digit starts the check. An article that is scanned meanwhile is no wrong passcode, of which a few lock somebody
 * out: so that digit is held back until it is known to have been typed.
 */
function useTypedDigits({ digits, isBusy, onChange, onSubmit }: PasscodeEntryProps) {
  const [whole, setWhole] = useState<string | null>(null);
  const held = useRef<string | null>(null);
  const hold = (next: string | null) => {
    held.current = next;
    setWhole(next);
  };
  const pass = (next: string) => {
    hold(null);
    onChange(next);
  };
  const shown = whole ?? digits;
  const change = async (typed: string) => {
    const next = digitsOnlyPasscode(typed);
    if (isBusy || next === shown) return;
    if (next.length < PASSCODE_LENGTH) return pass(next);
    hold(next);
    const isTyped = await typedByHand();
    if (held.current === next) pass(isTyped ? next : '');
  };
  // A scanner's Enter doesn't get here.
  const submit = () => (whole === null ? onSubmit?.() : pass(whole));
  return { digits: shown, change, submit };
}

function Status({ isBusy, error, hint, whileBusy }: PasscodeEntryProps) {
  const colors = useThemeColor();
  if (isBusy) {
    return (
      <View style={styles.busy}>
        <ActivityIndicator color={colors.primary} accessibilityLabel="Checking the passcode" />
        {whileBusy}
      </View>
    );
  }
  if (error) return <Text style={[styles.text, styles.error, { color: colors.danger }]}>{error}</Text>;
  return typeof hint === 'string' ? <Text style={[styles.text, { color: colors.neutral }]}>{hint}</Text> : hint;
}

/** A real keyboard types here wherever the focus has strayed to. Gives the key that is held down. */
function useKeyboard(
  entry: RefObject<View | null>,
  { isOff, press, onSubmit }: { isOff: boolean; press: (key: PasscodeKey) => void; onSubmit?: () => void },
): PasscodeKey | null {
  const [activeKey, setActiveKey] = useState<PasscodeKey | null>(null);
  const take = useEffectEvent((pressed: string) => {
    if (isOff) return false;
    if (pressed === 'Enter') onSubmit?.();
    const key = pressed === 'Backspace' ? 'backspace' : pressed;
    if (!isPasscodeKey(key)) return false;
    playPasscodeKeyClick(key === 'backspace' ? 'delete' : 'digit');
    press(key);
    setActiveKey(key);
    return true;
  });
  // Before it is seen: whoever types at once would lose the first digit.
  useLayoutEffect(
    () => watchKeyPresses({ place: entry.current, onDown: (key) => take(key), onUp: () => setActiveKey(null) }),
    [entry],
  );
  return activeKey;
}

const isPasscodeKey = (key: string): key is PasscodeKey => /^(\d|backspace)$/.test(key);

const styles = StyleSheet.create({
  entry: { alignSelf: 'stretch' },
  beside: { flexDirection: 'row', gap: 16, paddingTop: 8 },
  rest: { flex: 1 },
  dotsBeside: { gap: 16 },
  // It takes the digits without showing.
  field: { position: 'absolute', width: 1, height: 1, opacity: 0 },
  dots: { marginTop: 16, marginBottom: 0 },
  status: { alignItems: 'center', justifyContent: 'center' },
  busy: { flexDirection: 'row', alignItems: 'center', gap: 16 },
  text: { fontSize: FONT_SIZE.sm, fontWeight: '400', lineHeight: 20, textAlign: 'center' },
  error: { fontWeight: '500' },
});
