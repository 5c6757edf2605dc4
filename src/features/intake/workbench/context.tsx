import { createContext, use, useDeferredValue, useEffect, useState } from 'react';
import { useStore } from 'zustand';
import { useCaptureQueue, useDraftView } from '@/components/intake/use-intake-draft';
import type { BulkReview, ReviewOptions } from '@/lib/intake/review';
import { draftReviewOptions } from '@/lib/intake/wizard';
import { subscribeToAppState } from '@/platform/app/app-state';
import type { IntakeDraftState } from '@/services/catalog/intake/draft-state';
import type { DraftView, KeptDraft } from '@/services/catalog/intake/kept-draft';
import { followPhotoJobs } from '@/services/catalog/intake/photo-jobs';
import { settleTyping } from '../kit/late-work';
import { isStockOff } from './core';
import type { IntakeRights, WorkbenchState } from './state';
import { createIntakeWorkbench, type IntakeWorkbench } from './workbench';

export const WorkbenchContext = createContext<IntakeWorkbench | null>(null);

/** What can be done to the draft. It never changes, so a row that holds it isn't drawn anew for it. */
export function useWorkbench(): IntakeWorkbench {
  const workbench = use(WorkbenchContext);
  if (!workbench) throw new Error('This part of the intake stands in no workbench.');
  return workbench;
}

/** The sheet's place, the notices, what is under way. */
export const useWorkbenchState = <T,>(select: (state: WorkbenchState) => T): T =>
  useStore(useWorkbench().store, select);

/** The draft as it is this moment, to show in a control that is being worked. */
export const useOpenDraft = (): DraftView => useDraftView(useWorkbench().draft);

/** Whether the quantities of this list stay out of the import. */
export const useStockOff = (): boolean => {
  const keepsStock = useWorkbenchState((state) => state.keepsStock);
  return isStockOff(useOpenDraft().state, { keepsStock });
};

/** By what rows are reviewed. Asked of the workbench while drawing, the first answer would be remembered. */
export const useReviewOptions = (): ReviewOptions | undefined =>
  draftReviewOptions(useOpenDraft().state.wizard, useStockOff());

/**
 * The draft with its review. Both may be a moment behind while somebody types: reviewing thousands of rows must not hold
 * up a letter.
 */
export function useReviewedDraft(): { draft: IntakeDraftState; review: BulkReview } {
  const workbench = useWorkbench();
  const draft = useDeferredValue(useOpenDraft().state);
  const canAdjustStock = useWorkbenchState(({ rights }) => rights.canAdjustStock);
  const keepsStock = useWorkbenchState((state) => state.keepsStock);
  return { draft, review: workbench.reviewOf(draft, { canAdjustStock, keepsStock }) };
}

/** One workbench for an open draft, with its photos moving on and its products held against the catalog. */
export function useIntakeWorkbench(
  draft: KeptDraft,
  place: {
    merchantId: string;
    catalogId: string;
    storeId: string | null;
    storeName: string | null;
    keepsStock: boolean;
    choosingOutlets: number;
    wizardMode: boolean;
    rights: IntakeRights;
  },
): IntakeWorkbench {
  const { merchantId, storeId, storeName, keepsStock, choosingOutlets, rights } = place;
  const [workbench] = useState(() => createIntakeWorkbench(place, draft, place));
  const { loaded } = useDraftView(draft);
  const { canAdjustStock, canReadMedia, canUploadMedia, canManageBusinessProfile } = rights;

  useEffect(
    () =>
      workbench.store.setState({
        storeId,
        storeName,
        keepsStock,
        choosingOutlets,
        rights: { canAdjustStock, canReadMedia, canUploadMedia, canManageBusinessProfile },
      }),
    [
      workbench,
      storeId,
      storeName,
      keepsStock,
      choosingOutlets,
      canAdjustStock,
      canReadMedia,
      canUploadMedia,
      canManageBusinessProfile,
    ],
  );
  useEffect(() => workbench.close, [workbench]);
  useEffect(
    () =>
      subscribeToAppState((state) => {
        if (state === 'active') return;
        // It may never come back.
        settleTyping();
        draft.flush().catch(() => {});
      }),
    [draft],
  );
  useEffect(() => {
    if (!loaded) return;
    workbench.checkCatalog().catch((error) => console.warn('[intake] The catalog could not be checked', error));
    workbench.readProfile().catch(() => {
      // Asked again before an import that needs it.
    });
  }, [workbench, loaded]);
  useEffect(
    () => followPhotoJobs(draft, { merchantId, storeId }, (photoStatus) => workbench.store.setState({ photoStatus })),
    [workbench, draft, merchantId, storeId],
  );
  useCaptureQueue(workbench.capture, { merchantId, storeId, canUploadMedia, canReadMedia });
  return workbench;
}
