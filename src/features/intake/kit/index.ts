export { REVIEW_BUCKET_LABELS } from '@/lib/intake/buckets';
export { CatalogFix } from './CatalogFix';
export { IntakeDialog } from './IntakeDialog';
export { ReadingChips } from './ReadingChips';
export { makeWorkbenchStyles, useWorkbenchStyles, type WorkbenchStyles } from './styles';
export { UnitChoice } from './UnitChoice';
export { WorkbenchButton } from './WorkbenchButton';
export { WorkbenchField, type WorkbenchFieldProps } from './WorkbenchField';
export { useIsWide, WORKBENCH_WIDE } from './wide';
