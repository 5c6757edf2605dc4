export { AnchoredDateField, type AnchoredDateFieldProps, ensureAnchoredDateStyles } from './AnchoredDateField';
export { CustomDateRangeModal, type CustomDateRangeModalProps } from './CustomDateRangeModal';
export { DatePickerField, type DatePickerFieldProps } from './DatePickerField';
export { IntervalSelect, type IntervalSelectProps } from './IntervalSelect';
export { useStoreTimezone } from './use-store-timezone';
