export { AnchoredDateField, ensureAnchoredDateStyles } from './AnchoredDateField';
export { CustomDateRangeModal } from './CustomDateRangeModal';
export { DatePickerField } from './DatePickerField';
export { IntervalSelect } from './IntervalSelect';
export { useStoreTimezone } from './use-store-timezone';
