import type { Ref } from 'react';
import { TextInput as Input, type TextInputProps } from 'react-native';

export type TextInput = Input;

/** React Native's own. Its `selectTextOnFocus` waits for a timer in a browser, and would take the first digit with it. */
export function TextInput({ selectTextOnFocus, onFocus, ...input }: TextInputProps & { ref?: Ref<TextInput> }) {
  return (
    <Input
      {...input}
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
