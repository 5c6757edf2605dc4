import { useEffect, useRef, useState } from 'react';
import { AppState, type HostInstance, StyleSheet } from 'react-native';
// biome-ignore lint/suspicious/noReactNativeDeepImports: by `TextInput` every list would take the keyboard for open
import * as native from 'react-native/Libraries/Components/TextInput/AndroidTextInputNativeComponent';
// biome-ignore lint/suspicious/noReactNativeDeepImports: `TextInput.State` also names a field that has gone
import TextInputState from 'react-native/Libraries/Components/TextInput/TextInputState';
import { isButtonFocused, noteButtonFocus } from './focus.native';
import { hearEnter, hearKeys, typedOnto } from './shortcut-keys.native';

const { default: AndroidTextInput, Commands } = native;

/** A window that comes to the front with a field in focus opens the keyboard, whatever the field says. */
const WINDOW_OPENS_MS = 300;
const LOOK_MS = 150;

function focusedField(): HostInstance | null {
  const field = TextInputState.currentlyFocusedInput();
  return field && TextInputState.isTextInput(field) ? field : null;
}

/** One in each window. The last lies on top, and gets the keys. */
const fields: object[] = [];

/**
 * To Android a counter's scanner is a keyboard, and types into fields alone: where none has the focus, its first digit
 * focuses a button, which the Enter behind the code presses. This field takes the keys whenever no other does. It stands
 * first in its window, as the system by itself gives the focus to the first that can have it.
 */
export function ScanField() {
  const field = useRef<HostInstance>(null);
  const last = useRef({ text: '', eventCount: 0 });
  const hasFocus = useRef(false);
  /** In the window below, where it keeps the focus. */
  const [below] = useState(focusedField);
  /** Something else has had it since. */
  const isDue = useRef(false);

  useEffect(() => {
    fields.push(field);
    // Nothing tells that a field has gone with its screen.
    const looking = setInterval(() => {
      if (fields.at(-1) !== field || !field.current) return;
      const other = focusedField();
      if ((other && other !== below) || isButtonFocused()) isDue.current = true;
      else if (isDue.current) {
        isDue.current = false;
        // First: it closes the keyboard that such a field has left open.
        Commands.blur(field.current);
        Commands.focus(field.current);
      }
    }, LOOK_MS);

    let opening: ReturnType<typeof setTimeout>;
    const open = () => {
      opening = setTimeout(() => {
        isDue.current = true;
      }, WINDOW_OPENS_MS);
    };
    open();
    const subscription = AppState.addEventListener('change', (state) => {
      if (state === 'active') open();
      else if (field.current && hasFocus.current) Commands.blur(field.current);
    });
    return () => {
      fields.splice(fields.indexOf(field), 1);
      clearInterval(looking);
      clearTimeout(opening);
      subscription.remove();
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
      style={styles.field}
    />
  );
}

const styles = StyleSheet.create({ field: { position: 'absolute', width: 1, height: 1, opacity: 0 } });
