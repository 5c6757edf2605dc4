import { AnchoredDateField } from './AnchoredDateField';
import { type DatePickerFieldProps, LabelledDate } from './date-field-label';

export type { DatePickerFieldProps } from './date-field-label';

/** A labelled date. A browser has no date picker but that of its own input. */
export function DatePickerField({ label, placeholder = 'Select Date', ...field }: DatePickerFieldProps) {
  return (
    <LabelledDate label={label}>
      <AnchoredDateField {...field} placeholder={placeholder} ariaLabel={label} />
    </LabelledDate>
  );
}
