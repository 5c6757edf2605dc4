/*
 * Lists the products that still have a problem, each with a way to mend it. Every reason is mapped
 * to a stage: one that belongs to this stage gets the catalog choices in place, the others get a
 * button that leads to their stage. The list is cut at a cap, and what lies beyond it is reached
 * through the table. With no reasons left, the page just says that import can follow.
 */
import { Hint } from '@/components/kit/Words';
import type { ReasonCode } from '@/lib/intake/review';
import { WIZARD_STAGE_LABELS, type WizardStage } from '@/lib/intake/wizard';
import { CHECK_LIST_CAP, wizardStageForReason } from '@/lib/intake/wizard-steps';
import { formatCount } from '@/lib/text/count';
import { CatalogFix, WorkbenchButton } from '../../kit';
import { useWorkbench, useWorkbenchState } from '../../workbench';
import { ReasonButtons, RowCard } from '../BucketRowList';
import { StagePage } from '../StagePage';
import type { IntakeWizardModel } from '../use-intake-wizard';

interface WizardCheckStageProps {
  model: IntakeWizardModel;
  onGoToStage: (stage: WizardStage) => void;
  onOpenTable: (code?: ReasonCode) => void;
  onEditRow: (rowId: string) => void;
}

export function WizardCheckStage({ model: { review }, onGoToStage, onOpenTable, onEditRow }: WizardCheckStageProps) {
  const { include, clearMatchedCodes } = useWorkbench();
  const busy = useWorkbenchState((state) => state.busy);
  const { reasons } = review;
  const listed = reasons.slice(0, CHECK_LIST_CAP);
  // Negative when the list is shorter than the cap, hence the test for more than zero before the
  // button is drawn. Three reasons over the cap read "Open 3 more in table".
  const further = reasons.length - CHECK_LIST_CAP;
  if (!reasons.length)
    return (
      <StagePage title="Check">
        <Hint aria-live="polite">No problems left. Continue to import when you are ready.</Hint>
      </StagePage>
    );
  return (
    <StagePage
      title="Check"
      hint={`${formatCount(reasons.length)} product${reasons.length === 1 ? '' : 's'} still need a fix before import.`}
    >
      {listed.some(({ code, row }) => code === 'catalog' && row.catalogMatch?.by === 'name') ? (
        <Hint>“Include anyway” imports a product a second time, beside the one in your catalog.</Hint>
      ) : null}
      {listed.map((reason) => {
        // The cards are keyed by row id, which needs the review to give no more than one reason
        // for a row.
        const { row, code, message } = reason;
        // Decides which fix is offered, so a reason mapped to "check" must be one that CatalogFix
        // can settle; any other sends the user to the stage named on the button.
        const stage = wizardStageForReason(reason);
        const label = WIZARD_STAGE_LABELS[stage];
        // Stands in for a blank name in the spoken labels, so that a button reads "Fix this
        // product in" and the stage, not a gap.
        const title = row.name.trim() || 'this product';
        return (
          <RowCard key={row.id} row={row} message={message}>
            <ReasonButtons name={row.name} onEdit={() => onEditRow(row.id)} onOpenTable={() => onOpenTable(code)}>
              {stage === 'check' ? (
                <CatalogFix
                  row={row}
                  title={title}
                  busy={busy}
                  onInclude={include}
                  onClear={(ids, by) => void clearMatchedCodes(ids, by)}
                />
              ) : (
                <WorkbenchButton
                  variant="secondary"
                  title={`Fix in ${label}`}
                  accessibilityLabel={`Fix ${title} in ${label}`}
                  onPress={() => onGoToStage(stage)}
                />
              )}
            </ReasonButtons>
          </RowCard>
        );
      })}
      {further > 0 ? (
        <WorkbenchButton
          variant="ghost"
          title={`Open ${formatCount(further)} more in table`}
          onPress={() => onOpenTable()}
        />
      ) : null}
    </StagePage>
  );
}
