import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import { AppState, type HostInstance, Keyboard, Pressable, StyleSheet } from 'react-native';
// biome-ignore lint/suspicious/noReactNativeDeepImports: by `TextInput` every list would take the keyboard for open
import * as native from 'react-native/Libraries/Components/TextInput/AndroidTextInputNativeComponent';
// biome-ignore lint/suspicious/noReactNativeDeepImports: `TextInput.State` also names a field that has gone
import TextInputState from 'react-native/Libraries/Components/TextInput/TextInputState';
import { isButtonFocused, noteButtonFocus } from './focus.native';
import { hearEnter, hearKeys, typedOnto } from './shortcut-keys.native';

const { default: AndroidTextInput, Commands } = native;

const WINDOW_OPENS_MS = 300;
const LOOK_MS = 150;

function focusedField(): HostInstance | null {
  const field = TextInputState.currentlyFocusedInput();
  return field && TextInputState.isTextInput(field) ? field : null;
}

/**
 * To Android a counter's scanner is a keyboard, and types into fields alone: where none has the focus, its first digit
 * focuses a button, which the Enter behind the code presses. This unseen field takes the keys whenever no other does. It
 * stands first in its window, as the system by itself gives the focus to the first that can have it.
 */
export function ScanField() {
  const [isOpen, setIsOpen] = useState(false);
  /** In the window below, where it keeps the focus. */
  const [below] = useState(focusedField);
  useEffect(() => {
    let opening: ReturnType<typeof setTimeout>;
    const follow = (state: string) => {
      clearTimeout(opening);
      if (state === 'active') opening = setTimeout(() => setIsOpen(true), WINDOW_OPENS_MS);
      else setIsOpen(false);
    };
    follow('active');
    const subscription = AppState.addEventListener('change', follow);
    return () => {
      clearTimeout(opening);
      subscription.remove();
    };
  }, []);
  // A sheet's own field has the focus before its window does, and until then the system refuses it the keyboard.
  useEffect(() => {
    const asking = [WINDOW_OPENS_MS, 2 * WINDOW_OPENS_MS].map((ms) =>
      setTimeout(() => {
        const field = focusedField();
        if (field && field !== below) Commands.focus(field);
      }, ms),
    );
    return () => asking.forEach(clearTimeout);
  }, [below]);
  // A window that comes to the front with a field in focus opens the keyboard, whatever the field says. Until then a button
  // that does nothing is pressed.
  return isOpen ? <Field below={below} /> : <Pressable importantForAccessibility="no" style={styles.unseen} />;
}

/** One for each window. The last lies on top, and gets the keys. */
const fields: object[] = [];

function Field({ below }: { below: HostInstance | null }) {
  const field = useRef<HostInstance>(null);
  const last = useRef({ text: '', eventCount: 0 });
  const hasFocus = useRef(false);
  const isDue = useRef(true);

  useLayoutEffect(() => {
    const { current } = field;
    if (!current) return;
    let hadKeyboard = false;
    const isFree = () => {
      const other = focusedField();
      return fields.at(-1) === field && (other === null || other === below) && !isButtonFocused();
    };
    const takeFocus = () => {
      if (!isDue.current || !isFree()) return;
      isDue.current = false;
      // First: it closes the keyboard that was opened for another field.
      Commands.blur(current);
      Commands.focus(current);
    };
    // Nothing tells that a field has gone with its screen.
    const look = () => {
      if (fields.at(-1) !== field) return;
      const hasKeyboard = hasFocus.current && Keyboard.isVisible();
      if (!isFree() || (hasKeyboard && !hadKeyboard)) isDue.current = true;
      hadKeyboard = hasKeyboard;
      // After all that a busy phone has still to tell: somebody may have tapped a field meanwhile.
      if (isDue.current && isFree()) setTimeout(takeFocus);
    };
    fields.push(field);
    // What the system had focused by itself.
    noteButtonFocus(false);
    look();
    const looking = setInterval(look, LOOK_MS);
    return () => {
      fields.splice(fields.indexOf(field), 1);
      clearInterval(looking);
      // The system would pass the focus on to the next field. If another has it, this would close its keyboard.
      if (hasFocus.current) Commands.blur(current);
    };
  }, [below]);

  return (
    <AndroidTextInput
      ref={field}
      mostRecentEventCount={0}
      importantForAccessibility="no"
      showSoftInputOnFocus={false}
      submitBehavior="submit"
      autoCapitalize="none"
      autoCorrect={false}
      autoComplete="off"
      caretHidden
      onFocus={() => {
        hasFocus.current = true;
        noteButtonFocus(false);
      }}
      onBlur={() => {
        hasFocus.current = false;
        if (fields.at(-1) !== field) isDue.current = true;
      }}
      onChange={({ nativeEvent, timeStamp }) => {
        hearKeys(typedOnto([last.current.text, ''], nativeEvent.text), timeStamp);
        last.current = nativeEvent;
      }}
      onSubmitEditing={({ timeStamp }) => {
        if (field.current) Commands.setTextAndSelection(field.current, last.current.eventCount, '', 0, 0);
        hearEnter(timeStamp);
      }}
      style={styles.unseen}
    />
  );
}

const styles = StyleSheet.create({ unseen: { position: 'absolute', width: 1, height: 1, opacity: 0 } });
