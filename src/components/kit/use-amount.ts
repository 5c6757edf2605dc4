import { useState } from 'react';
import type { TextInputProps } from 'react-native';
import { isCfaFranc, ungroupedFrancs } from '@/lib/money';

type AmountInput = Pick<TextInputProps, 'value' | 'placeholder' | 'onChangeText'>;

const withoutHundredths = (text?: string) => text?.replace(/\.00$/, '');

/**
 * What a field shows of an amount, and hands on of what is typed. Francs open whole: behind ".00", one more digit would
 * make thousands. Once typed, "18.00" stays: it stands on the way to "18.000".
 */
export function useAmount(currency: string | null | undefined, input: AmountInput): AmountInput {
  const [typed, setTyped] = useState<string>();
  if (!isCfaFranc(currency)) return input;
  const { value, placeholder, onChangeText } = input;
  return {
    value: value === typed ? value : withoutHundredths(value),
    placeholder: withoutHundredths(placeholder),
    onChangeText(text) {
      const kept = ungroupedFrancs(text, currency);
      setTyped(kept);
      onChangeText?.(kept);
    },
  };
}
