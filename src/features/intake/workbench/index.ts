export {
  useIntakeWorkbench,
  useOpenDraft,
  useReviewedDraft,
  useReviewOptions,
  useStockOff,
  useWorkbench,
  useWorkbenchState,
  WorkbenchContext,
} from './context';
export type { IntakeCsvSelection, IntakeRights, RowField } from './state';
export type { IntakeWorkbench } from './workbench';
