import type { Ref } from 'react';
import { TextInput as Input, type TextInputProps } from 'react-native';

export type TextInput = Input;

/** React Native's own. Its `selectTextOnFocus` waits for a timer in a browser, and would take the first digit with it. */
export function TextInput({ selectTextOnFocus, onFocus, ...input }: TextInputProps & { ref?: Ref<TextInput> }) {
  // A browser doesn't heed "off" in a hidden field: it offers to save a passcode, and types it in for whoever comes next.
  const isSecret = input.secureTextEntry && input.autoComplete === 'off';
  return (
    <Input
      {...input}
      autoComplete={isSecret ? 'one-time-code' : input.autoComplete}
      onFocus={(event) => {
        onFocus?.(event);
        const field: unknown = event.target;
        if (!selectTextOnFocus || !(field instanceof HTMLInputElement)) return;
        field.select();
        // The click that brought the focus ends the selection.
        const again = setTimeout(() => document.activeElement === field && field.select());
        // Not `onChange`, which a "1" typed over a "1" doesn't call.
        field.addEventListener('input', () => clearTimeout(again), { once: true });
      }}
    />
  );
}
