/*
 * Provides the number and money inputs of the unit forms. The money field adds the outlet's sign
 * and currency and leaves the rest to the number field, which in turn wraps the kit's text field.
 * Values stay text throughout, and stepping hands its result to the same callback as typing.
 */
import { Platform, StyleSheet, type TextInputProps } from 'react-native';
import { TextField, type TextFieldProps } from '@/components/kit/TextField';
import { useOutletMoney } from '@/components/payments/use-outlet-money';
import { type StepOptions, stepNumericInputValue } from '@/lib/catalog/unit-editing/summaries';
import { layout } from '../parts';

interface NumberFieldProps extends TextFieldProps {
  value: string;
  onChangeText(text: string): void;
  /** With it the arrow keys step the number. */
  stepping?: StepOptions;
}

function numericArrowKeyProps(text: string, onChange: (text: string) => void, options: StepOptions): TextInputProps {
  if (Platform.OS !== 'web') return {};
  return {
    onKeyPress(event) {
      const { key } = event.nativeEvent;
      if (key !== 'ArrowUp' && key !== 'ArrowDown') return;
      // Otherwise the browser would also move the cursor within the text.
      event.preventDefault();
      onChange(stepNumericInputValue(text, key === 'ArrowUp' ? 1 : -1, options));
    },
  };
}

/** Shares a wrapping row with its neighbours. */
export function NumberField({ stepping, containerStyle, ...field }: NumberFieldProps) {
  // The caller's props are spread last, so an onKeyPress of its own replaces the stepping. A field
  // that isn't editable gets no stepping at all.
  return (
    <TextField
      inputMode="decimal"
      selectTextOnFocus
      inputStyle={layout.figure}
      containerStyle={[styles.field, containerStyle]}
      {...(stepping && field.editable !== false && numericArrowKeyProps(field.value, field.onChangeText, stepping))}
      {...field}
    />
  );
}

/** An amount in the money of the outlet that the page is about. */
export function MoneyField({ label, ...field }: NumberFieldProps) {
  const { sign, currencyCode } = useOutletMoney();
  // The label is taken out of the props first, or the spread would put back the one without the
  // sign.
  return <NumberField label={`${label} (${sign})`} currency={currencyCode} {...field} />;
}

export const fieldRow = StyleSheet.create({
  row: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'flex-end', gap: 12 },
}).row;

const styles = StyleSheet.create({ field: { flexGrow: 1, flexShrink: 1, flexBasis: 120, minWidth: 0 } });
