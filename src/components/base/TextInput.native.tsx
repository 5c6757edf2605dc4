import { type Ref, useRef } from 'react';
import { TextInput as Input, type TextInputProps } from 'react-native';
import { hearEnter, hearKeys, typedOnto } from '@/platform/screen/shortcut-keys.native';

export type TextInput = Input;

/** Names, notes and searches may hold a code. Amounts, phone numbers and passcodes never do. */
const mayHoldCode = ({ inputMode, keyboardType = 'default', secureTextEntry }: TextInputProps): boolean =>
  !secureTextEntry && (inputMode ? ['text', 'search', 'url'].includes(inputMode) : keyboardType === 'default');

/** React Native's own, which also hears a counter's scanner: to a phone that is a keyboard. */
export function TextInput(input: TextInputProps & { ref?: Ref<TextInput> }) {
  const { value = '', maxLength, selectTextOnFocus, onFocus, onChange, onChangeText, onSubmitEditing } = input;
  const holdsCodes = mayHoldCode(input);
  const field = useRef({
    /** What the phone has there. What the screen has put there since, it refuses if a newer key has come. */
    text: value,
    /** The next key replaces this. */
    selected: null as string | null,
    onChangeText,
  });
  return (
    <Input
      {...input}
      // A code is longer than an amount, and the phone would keep the rest of it to itself.
      maxLength={holdsCodes ? maxLength : undefined}
      onFocus={(event) => {
        if (selectTextOnFocus) field.current.selected = value;
        onFocus?.(event);
      }}
      onChange={(event) => {
        const { text } = event.nativeEvent;
        const stood = field.current.selected === value ? [] : [field.current.text, value];
        Object.assign(field.current, { text, selected: null, onChangeText });
        hearKeys(typedOnto(stood, text), event.timeStamp, field, () => field.current.onChangeText?.(value));
        onChange?.(event);
      }}
      onChangeText={(text) => {
        if (holdsCodes || text.length <= (maxLength ?? text.length)) onChangeText?.(text);
      }}
      onSubmitEditing={(event) => {
        field.current.onChangeText = onChangeText;
        const isScanned = hearEnter(event.timeStamp, { text: event.nativeEvent.text, mayHoldCode: holdsCodes });
        if (!isScanned) onSubmitEditing?.(event);
      }}
    />
  );
}
