import { useRef } from 'react';
import { StyleSheet, TextInput, View } from 'react-native';
import { PasscodeDots } from '@/components/PasscodeDots';
import { PasscodeKeypad } from '@/components/PasscodeKeypad';
import { AppText } from '@/components/Text';
import { useThemeColor } from '@/theme/theme-store';
import type { PasscodeCheck } from './use-passcode-check';

interface PasscodeEntryProps {
  check: PasscodeCheck;
  /** Stands where a problem would. */
  hint: string;
}

/** Dots, words and pad, for fingers and for a real keyboard. Nothing moves when the words change. */
export function PasscodeEntry({ check, hint }: PasscodeEntryProps) {
  const colors = useThemeColor();
  const { passcode, problem, isBusy, enter, submit } = check;
  const keyboard = useRef<TextInput>(null);
  const pressKey = (digits: string) => {
    keyboard.current?.focus();
    enter(digits);
  };
  return (
    <View style={styles.entry}>
      {/* First: a dialog that opens over another one gives the focus to the first that can take it. */}
      <TextInput
        ref={keyboard}
        autoFocus
        accessibilityLabel="Passcode"
        value={passcode}
        onChangeText={enter}
        onSubmitEditing={submit}
        secureTextEntry
        autoComplete="off"
        inputMode="none"
        showSoftInputOnFocus={false}
        submitBehavior="submit"
        style={styles.keyboard}
      />
      <PasscodeDots length={passcode.length} error={problem !== null} style={styles.dots} />
      <AppText
        variant="sm"
        aria-live="polite"
        style={[styles.message, { color: problem ? colors.danger : colors.neutral }]}
      >
        {problem ?? hint}
      </AppText>
      <PasscodeKeypad
        disabled={isBusy}
        onKeyPress={(digit) => pressKey(passcode + digit)}
        onDelete={() => pressKey(passcode.slice(0, -1))}
      />
    </View>
  );
}

const styles = StyleSheet.create({
  entry: { alignSelf: 'stretch', alignItems: 'center' },
  dots: { marginTop: 16, marginBottom: 12 },
  message: { minHeight: 40, lineHeight: 20, textAlign: 'center' },
  // For a real keyboard: it takes the digits without showing.
  keyboard: { position: 'absolute', width: 1, height: 1, opacity: 0 },
});
