/*
 * Turns the draft and the workbench state into the model that the wizard's stages draw from, and
 * holds the two changes that reach beyond a single field. The hook gathers a context, has the list
 * of stages worked out from it, and finds the neighbours of the open stage. Opening a stage and
 * taking a profile both write the wizard state first, then read the latest draft to see whether
 * product names need restyling.
 */
import { applyNameStyle } from '@/lib/intake/name-styles';
import { bulkMappingIssues } from '@/lib/intake/product-list';
import { isBulkRowBlank } from '@/lib/intake/row';
import type { IntakeProfile } from '@/lib/intake/row-problems';
import {
  canLeave,
  primarySource,
  type StageContext,
  stagesFor,
  visitStage,
  type WizardStage,
} from '@/lib/intake/wizard';
import { defaultNameStyleForProfile, namedRows, shouldAutoApplyNameStyleForProfile } from '@/lib/intake/wizard-steps';
import { useOpenDraft, useReviewedDraft, useStockOff, useWorkbench, useWorkbenchState } from '../workbench';
import type { IntakeWorkbench } from '../workbench/workbench';

/** The stage that is open, what leads on from it, and what keeps somebody there. */
export function useIntakeWizard() {
  const workbench = useWorkbench();
  const { draft, review } = useReviewedDraft();
  const { wizard } = useOpenDraft().state;
  const { canAdjustStock } = useWorkbenchState(({ rights }) => rights);
  const businessProfile = useWorkbenchState((state) => state.businessProfile);
  const pending = useWorkbenchState((state) => state.pending);
  const isImporting = useWorkbenchState(({ busy }) => busy);
  const storeId = useWorkbenchState((state) => state.storeId);
  // Blank rows are left out for the stages, so an empty line in the sheet doesn't count as a
  // product. The draft in the model still has them.
  const rows = draft.rows.filter((row) => !isBulkRowBlank(row));
  // The facts that both the list of stages and the check for leaving are judged by. Mapping issues
  // are worked out only while a list is pending, and are undefined otherwise.
  const context: StageContext = {
    rows,
    cleared: draft.imported,
    canAdjustStock,
    openingStockOff: useStockOff(),
    keepsStock: useWorkbenchState((state) => state.keepsStock),
    businessProfile,
    pendingCsvSelection: pending !== null,
    mappingIssues: pending ? bulkMappingIssues(pending.fields, pending.sniff.columns, pending.settled) : undefined,
    source: primarySource(rows),
    catalogId: workbench.catalogId,
    isImporting,
    storeId,
  };
  const entries = stagesFor(wizard.profile, context, wizard, review);
  const at = entries.findIndex(({ stage }) => stage === wizard.stage);
  // Skipped stages are passed over both ways. With A open, B skipped and C to come, next is C, and
  // from C previous is A.
  const isOpen = ({ status }: { status: string }) => status !== 'skipped';
  return {
    wizard,
    rows,
    draft,
    review,
    entries,
    next: entries.slice(at + 1).find(isOpen),
    previous: entries.slice(0, at).findLast(isOpen),
    leave: canLeave(wizard.stage, wizard, context, review),
    // Clears the notice and the error first, since they speak of the stage being left.
    open(stage: WizardStage) {
      workbench.store.setState({ notice: '', error: '' });
      openStage(workbench, stage);
    },
  };
}

export type IntakeWizardModel = ReturnType<typeof useIntakeWizard>;

/** The first stage was never opened by a step, and counts as visited once it is left. */
export function openStage(workbench: IntakeWorkbench, stage: WizardStage): void {
  // Two visits in one update: the stage being left, then the one being opened. The order matters,
  // as the second visit has to start from the state that the first one gives.
  workbench.setWizard((wizard) => visitStage(visitStage(wizard, wizard.stage), stage));
  // Read after the update, so the wizard here is the changed one. The test below goes by identity:
  // the style is set again once applyNameStyle hands back a different object for at least one
  // named row.
  const { rows, nameStyle, wizard } = workbench.draft.latest();
  // Products that came after the style was chosen are still called as in their list.
  if (stage === 'names' && wizard.profile && namedRows(rows).some((row) => applyNameStyle(row, nameStyle) !== row))
    workbench.setNameStyle(nameStyle);
}

/** For this draft. Names that nobody styled yet take the style that suits such products. */
export function takeProfile(workbench: IntakeWorkbench, profile: IntakeProfile): void {
  // Stored whatever happens to the names, so the early return below never loses the choice.
  workbench.setWizard((wizard) => ({ ...wizard, profile }));
  const { nameStyle, rows } = workbench.draft.latest();
  const style = defaultNameStyleForProfile(profile);
  // A style that the rule doesn't allow to be replaced stays, and so does one that already suits
  // the profile.
  if (!shouldAutoApplyNameStyleForProfile(nameStyle) || style === nameStyle) return;
  // With named rows the style has to be applied to them, which setNameStyle does. Without any, it
  // is enough to note it for the products to come.
  if (namedRows(rows).length) workbench.setNameStyle(style);
  else workbench.draft.update(() => ({ nameStyle: style }));
}
