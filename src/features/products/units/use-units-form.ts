import { type ReactNode, type Ref, useImperativeHandle, useState } from 'react';
import { useOneAtATime } from '@/components/data/use-one-at-a-time';
import { useLeaveQuestion } from '@/components/navigation/use-leave-question';
import { confirm, showError } from '@/components/overlays/alerts';
import type { TierSaveResult } from '@/lib/catalog/tier-save';
import { type FormProblem, findDraftProblem } from '@/lib/catalog/unit-editing/draft-problems';
import { cardsOf, dearerTiers, hasNewPrices, type UnitsDraft } from '@/lib/catalog/unit-editing/units-draft';
import { messageOr } from '@/lib/values/error-message';
import { UNSAVED_UNITS } from './unless-unsaved';

export interface UnitsEditorHandle {
  hasUnsavedChanges(): boolean;
  /** Not one that was removed and is still stored. */
  hasUnit(uomId: string): boolean;
  /** Tells the person itself what went wrong. */
  save(): Promise<void>;
}

export interface UnitsFormProps {
  handle?: Ref<UnitsEditorHandle>;
  /** Only read when the form opens: what a sync brings meanwhile takes nothing from under the person's hands. */
  initialDraft: UnitsDraft;
  onSave(draft: UnitsDraft): Promise<TierSaveResult>;
  /** Before a save with other prices. False goes back to the form. */
  onNewPrices?(): Promise<boolean>;
  onSaved?(result: TierSaveResult): void;
  onCancel?(): void;
  /** While nothing is unsaved. */
  doneLabel?: string;
  /** Stands above the units. */
  children?: ReactNode;
}

/** What the editor and the guided setup share: the typed form, whether it is saved, and its save. */
export function useUnitsForm<Form>(
  { handle, onSave, onNewPrices, onSaved, onCancel, doneLabel }: UnitsFormProps,
  initial: () => Form,
  rules: { findProblem?(form: Form, draft: UnitsDraft): FormProblem | null; toDraft(form: Form): UnitsDraft },
) {
  const [form, setForm] = useState(initial);
  const [openedForm] = useState(form);
  // It compares with the units that the form was opened with. Those read since hold what a colleague has changed.
  const [openedSave] = useState(() => onSave);
  const [savedForm, setSavedForm] = useState<Form | null>(null);
  const [isSaving, run] = useOneAtATime();
  const isChanged = form !== (savedForm ?? openedForm);

  async function saveForm() {
    const draft = rules.toDraft(form);
    const problem = rules.findProblem?.(form, draft) ?? findDraftProblem(draft);
    if (problem) return showError(problem.title, problem.message);
    const before = rules.toDraft(savedForm ?? openedForm);
    const dearer = dearerTiers(before, draft).join('\n');
    if (dearer && !(await confirm('Is the bulk price right?', dearer, { confirmText: 'Save anyway' }))) return;
    if (onNewPrices && hasNewPrices(before, draft) && !(await onNewPrices())) return;
    const result = await openedSave(draft);
    if (result.status === 'rejected')
      return showError('Bulk prices not saved', `The units were saved. ${result.message}`);
    setSavedForm(form);
    onSaved?.(result);
  }

  const save = () =>
    run(saveForm).catch((error) => {
      console.error('[units] save failed', error);
      showError('Could not save', messageOr(error, 'Failed to save unit settings.'));
    });
  useLeaveQuestion({ isAsked: isChanged, message: UNSAVED_UNITS });
  const hasUnit = (uomId: string) => cardsOf(rules.toDraft(form)).some(({ unit }) => unit.id === uomId);
  useImperativeHandle(handle, () => ({ hasUnsavedChanges: () => isChanged, hasUnit, save }));

  return {
    form,
    setForm,
    openedForm,
    hasSaved: savedForm !== null,
    footer: { isSaving, isChanged, onSave: () => void save(), onCancel, doneLabel },
  };
}
