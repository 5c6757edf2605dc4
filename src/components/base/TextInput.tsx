import { type Ref, useRef } from 'react';
import { TextInput as Input, type TextInputProps } from 'react-native';

export type TextInput = Input;

/** React Native's own. Its `selectTextOnFocus` waits for a timer in a browser, and would take the first digit with it. */
export function TextInput({
  selectTextOnFocus,
  onFocus,
  onChange,
  ...input
}: TextInputProps & { ref?: Ref<TextInput> }) {
  const again = useRef<ReturnType<typeof setTimeout>>(undefined);
  return (
    <Input
      {...input}
      onFocus={(event) => {
        onFocus?.(event);
        const field: unknown = event.target;
        if (!selectTextOnFocus || !(field instanceof HTMLInputElement)) return;
        field.select();
        // In Safari the click that brought the focus ends the selection.
        again.current = setTimeout(() => document.activeElement === field && field.select());
      }}
      onChange={(event) => {
        clearTimeout(again.current);
        onChange?.(event);
      }}
    />
  );
}
