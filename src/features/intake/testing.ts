/*
 * Opens an intake draft for tests and builds a workbench on it with full rights. openUpload waits
 * for the draft to load first, so a test can read its rows at once.
 */
import { type KeptDraft, keepIntakeDraft } from '@/services/catalog/intake/kept-draft';
import { TINY } from '../../../server/testing';
import { createIntakeWorkbench, type IntakeWorkbench } from './workbench/workbench';

const { merchantId, storeId, catalogId } = TINY;
const rights = { canAdjustStock: true, canReadMedia: true, canUploadMedia: true, canManageBusinessProfile: true };

const whenLoaded = (draft: KeptDraft) =>
  new Promise<void>((resolve) => {
    const look = () => draft.view().loaded && resolve();
    draft.subscribe(look);
    // Looks once by hand after subscribing, for a draft that had loaded before. Later calls do
    // nothing more, since a promise settles once.
    look();
  });

interface Upload {
  catalogId?: string;
  wizardMode?: boolean;
  currency?: string;
}

/** A bulk upload as its page opens it. Its name keeps it apart from those of other tests. */
export async function openUpload(
  name: string,
  { currency, ...place }: Upload = {},
): Promise<{ draft: KeptDraft; workbench: IntakeWorkbench }> {
  const draft = keepIntakeDraft(name, currency);
  await whenLoaded(draft);
  const at = { merchantId, catalogId, wizardMode: false, ...place };
  return { draft, workbench: createIntakeWorkbench(at, draft, { storeId, storeName: null, rights }) };
}
