/*
 * Wraps the kit's text field for passcodes: callers may override its defaults, but each change
 * goes through `digitsOnlyPasscode` before reaching them.
 */
import { TextField, type TextFieldProps } from '@/components/kit/TextField';
import { digitsOnlyPasscode } from '@/lib/access/passcode-rules';

export function PinField({ onChangeText, ...field }: TextFieldProps) {
  return (
    <TextField
      secureTextEntry
      inputMode="numeric"
      autoComplete="off"
      {...field}
      onChangeText={(text) => onChangeText?.(digitsOnlyPasscode(text))}
    />
  );
}
