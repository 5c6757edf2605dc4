import { createStore } from 'zustand';
import { type AiQueue, createAiQueue } from '@/services/catalog/intake/ai-queue';
import { createIntakeCapture, type IntakeCapture } from '@/services/catalog/intake/capture';
import type { KeptDraft } from '@/services/catalog/intake/kept-draft';
import { type Adding, makeAdding } from './adding';
import { type DraftCleanup, makeDraftCleanup } from './cleanup';
import { createCore, type WorkbenchCore } from './core';
import { type Fixes, makeFixes } from './fixes';
import { type Importing, makeImporting } from './importing';
import { makePhotos, type Photos } from './photos';
import { type GivenState, newWorkbenchState, type WorkbenchState } from './state';

/**
 * Everything that can be done to one draft, without the screens that do it: the table and the guided wizard stand on
 * the same object. Its functions never change, and always work on the newest rows. What the screens draw comes from the
 * hooks beside it.
 */
export interface IntakeWorkbench extends WorkbenchCore, Adding, Fixes, DraftCleanup, Photos, Importing {
  capture: IntakeCapture;
  /** The rows, or all that want it. */
  suggestWithAi: AiQueue['suggest'];
  close(): void;
}

export function createIntakeWorkbench(
  place: { merchantId: string; catalogId: string; wizardMode: boolean },
  draft: KeptDraft,
  given: GivenState,
): IntakeWorkbench {
  const store = createStore<WorkbenchState>(() => newWorkbenchState(given));
  const core = createCore(place, draft, store);
  const importing = makeImporting(core);
  const ai = createAiQueue({
    merchantId: place.merchantId,
    storeId: () => store.getState().storeId,
    rows: () => draft.latest().rows,
    setRows: draft.setRows,
    isPublishing: importing.isPublishing,
    say: (aiStatus) => store.setState({ aiStatus }),
  });
  const capture = createIntakeCapture(draft);
  const adding = makeAdding(core, { wizardMode: place.wizardMode, suggestWithAi: ai.suggest });
  return {
    ...core,
    ...adding,
    ...makeFixes(core, adding),
    ...makeDraftCleanup(core, capture),
    ...makePhotos(core, capture, adding),
    ...importing,
    capture,
    suggestWithAi: ai.suggest,
    close: ai.close,
  };
}
